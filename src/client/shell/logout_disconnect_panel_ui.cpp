/*
 * Fills one reusable panel with new texts and button actions each time it is shown. The references
 * have to be set through Fields before the first Show.
 */
#include "client/shell/logout_disconnect_panel_ui.h"

#include "client/shell/localization_manager.h"
#include "engine/fields.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"

static const Registered<LogoutDisconnectPanelUI> registered;

void LogoutDisconnectPanelUI::Fields(FieldVisitor& field) {
  field("titleText", titleText);
  field("noteText", noteText);
  field("loginAgainButton", loginAgainButton);
  field("closeButton", closeButton);
}

void LogoutDisconnectPanelUI::Show(std::string_view title, std::string_view note,
                                   std::function<void()> onLoginAgain,
                                   std::function<void()> onClose) {
  LocalizationManager::Show(*titleText, title);
  LocalizationManager::Show(*noteText, note);
  // Handlers of an earlier Show must go first, or one press would run the old action as well as
  // the new one.
  loginAgainButton->clicked.RemoveAll();
  loginAgainButton->clicked.Add(*this, std::move(onLoginAgain));
  closeButton->clicked.RemoveAll();
  closeButton->clicked.Add(*this, std::move(onClose));
  GetObject().SetActive(true);
}
