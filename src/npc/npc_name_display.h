#pragma once
#include <string>

#include "engine/component.h"
#include "engine/vector.h"

class WorldText;

// The name under a computer ship or sea animal, as long as it lives.
class NpcNameDisplay : public Component {
 public:
  Vec3 nameOffset{0, -0.55f};  // in units of the labels

  void SetVisible(bool visible) { isVisible = visible; }

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnUpdate() override;
  void OnLateUpdate() override;

 private:
  Ref<WorldText> name;
  std::string shownName;
  bool isVisible = true;
  float scale = 0;
};
