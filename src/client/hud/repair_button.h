#pragma once
#include "engine/component.h"

class Image;
class Object;

// The repair button of the combat bar and its key. While the own ship mends itself, a clock on the
// button runs to the next gain of hit points, and one hears the hammers.
class RepairButton : public Component {
 public:
  void OnStart() override;
  void OnUpdate() override;
  void OnDestroy() override;

 private:
  void Show(bool isRepairing);

  Ref<Image> button, clock;
  Ref<Object> frame;
  bool isShown = false;
  double began = 0;
};
