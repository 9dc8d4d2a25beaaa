#pragma once
#include <memory>

#include "engine/component.h"

class Texture;

// The mouse pointer becomes a sight over what one can aim at or collect.
class TargetCursor : public Component {
 public:
  void OnStart() override;
  void OnUpdate() override;
  void OnDisable() override { Show(false); }

 private:
  void Show(bool isSight);

  std::shared_ptr<Texture> sight;
  bool isShown = false;
};
