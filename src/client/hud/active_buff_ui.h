#pragma once
#include <array>
#include <string>

#include "engine/component.h"

class Image;
class Text;
class Tooltip;

// Shows what helps or hampers the own ship at the moment, and for how long. What began last stands
// last, and the others close up when something ends.
class ActiveBuffUI : public Component {
 public:
  void OnStart() override;
  void OnUpdate() override;
  void OnDestroy() override;

 private:
  struct Icon {
    Ref<Object> object;
    Ref<Image> picture;
    Ref<Text> time;
    Ref<Tooltip> tip;
  };
  static constexpr size_t count = 9;
  std::array<Icon, count> icons;  // as the table of buffs
};
