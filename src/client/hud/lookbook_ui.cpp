/*
 * Keeps two logs and shows them on two pages of one panel. The static Log calls find the
 * LookbookUI of the current world and add to its lists even before there is a panel, which is
 * found or made at the first Toggle. While the window is closed new entries don't touch the rows,
 * so Toggle shows both lists after opening.
 */
#include "client/hud/lookbook_ui.h"

#include "client/kit/window.h"
#include "client/shell/login_manager.h"
#include "engine/clock.h"
#include "engine/ui/operation.h"
#include "engine/ui/scroll_view.h"
#include "engine/world.h"

static const Registered<LookbookUI> registered;
static const OfferedOperation toggle("LookbookUI.Toggle", &LookbookUI::Toggle);

static constexpr size_t entriesPerList = 200;

void LookbookUI::OnCreate() {
  // Another player starts with empty logs. The entryCount goes on, so no number comes twice.
  LoginManager::PlayerChanged().Add(*this, [this] {
    announcements.entries.clear();
    loot.entries.clear();
  });
}

void LookbookUI::LogLoot(const std::string& text) { Add(&LookbookUI::loot, text); }
void LookbookUI::LogAnnouncement(const std::string& text) { Add(&LookbookUI::announcements, text); }

void LookbookUI::Add(List LookbookUI::*list, const std::string& text) {
  auto* log = World::Current().FindFirst<LookbookUI>();
  // Without a log in the world, or without a text, the entry is dropped.
  if (!log || text.empty()) return;
  auto& entries = (log->*list).entries;
  // Both lists share the counter. The number is the key given to Rows, as each insertion at the
  // front shifts the positions.
  entries.insert(entries.begin(),
                 {++log->entryCount, FormatLocalTime(UtcSeconds(), DateAndTime) + ":", text});
  // One entry comes per call, so taking one off is enough: the 201st pushes out the oldest, at the
  // back.
  if (entries.size() > entriesPerList) entries.pop_back();
  if (log->window && log->window->IsOpen()) (log->*list).Show();
}

void LookbookUI::Toggle() {
  if (!window) {
    World& world = GetWorld();
    Object* panel = world.FindAny("LookbookPanel");
    if (!panel)
      panel = world.Instantiate(*world.Template("screens/message_log")).Child("LookbookPanel");
    window = panel->Get<Window>();
    for (auto [list, page] :
         {std::pair{&announcements, "PanelAnnouncements"}, {&loot, "PanelLoot"}})
      list->rows.Setup(Element(panel)(page)("Content"), "Entry", &Entry::number,
                       [](const Element& row, const Entry& entry) {
                         row.Say(entry.text);
                         row("Time").Write(entry.time);
                       });
  }
  window->Toggle();
  // The toggle may just have closed the window, and then there is nothing to fill.
  if (!window->IsOpen()) return;
  announcements.Show();
  loot.Show();
  for (auto* list : window->GetObject().GetAllBelow<ScrollView>(true)) list->SetPosition(1);
}
