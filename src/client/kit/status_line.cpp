/*
 * Shows a translated message in its Text and empties that after some seconds, or at once when the
 * component is disabled.
 */
#include "client/kit/status_line.h"

#include "client/shell/localization_manager.h"
#include "engine/fields.h"
#include "engine/ui/text.h"

static const Registered<StatusLine> registered;

void StatusLine::Fields(FieldVisitor& field) { field("seconds", seconds); }

void StatusLine::Tell(std::string_view english, Color color) {
  Text& text = *Get<Text>();
  text.color = color;
  LocalizationManager::Show(text, english);
  // The wait of the message before would otherwise clear this one too early.
  end.Stop();
  end = After(seconds, [&text] { text.SetText(""); });
}

// An old answer must not greet whoever opens the window again.
void StatusLine::OnDisable() {
  if (Text* text = Get<Text>()) text->SetText("");
}
