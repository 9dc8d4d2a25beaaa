#pragma once
#include <string_view>

#include "client/kit/palette.h"
#include "engine/component.h"

// A text that answers the player for a few seconds, in his language.
//   status->Tell("Not enough gold!", Palette::red);
class StatusLine : public Component {
 public:
  void Tell(std::string_view english, Color color = Palette::cream);

  float seconds = 4;

  void Fields(FieldVisitor& field) override;
  void OnDisable() override;

 private:
  RoutineHandle end;
};
