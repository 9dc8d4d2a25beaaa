/*
 * Runs the spy panel: it sends an id or a name to the server and writes the answer as text. The
 * panel is fetched or built at the first opening, while the handlers are there from creation on,
 * so they have to check for the window first.
 */
#include "social/ship_spy_ui.h"

#include "client/kit/window.h"
#include "client/shell/login_manager.h"
#include "engine/text.h"
#include "engine/ui/input_field.h"
#include "engine/ui/operation.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "net/network.h"
#include "net/record.h"
#include "protocol/chat_messages.h"

static const Registered<ShipSpyUI> registered;
static const OfferedOperation toggle("ShipSpyUI.TogglePanel", &ShipSpyUI::TogglePanel);

// Longer than the server's pause: on an uneven line two searches may arrive closer than they left.
static constexpr double pauseBetweenSearches = 3.5;

void ShipSpyUI::OnCreate() {
  NetClient::Current().Handle<ShipSpyResponseMessage>(
      *this, [this](ShipSpyResponseMessage& answer) { Show(answer); });
  // The next player should not find the query and result of the one before.
  LoginManager::PlayerChanged().Add(*this, [this] {
    if (!window) return;
    panel.Get<InputField>()->SetText("");
    ShowResult("");
  });
}

void ShipSpyUI::TogglePanel() {
  // This runs once, as the window is kept, so the button and the field do not get their handlers
  // twice.
  if (!window) {
    World& world = GetWorld();
    panel = world.FindAny("ShipSpyPanel");
    if (!panel)
      panel = world.Instantiate(*world.Template("screens/ship_spy")).Child("ShipSpyPanel");
    window = panel.Get<Window>();
    panel("Title").Write("Spy");
    panel("Placeholder").Write("ID...");
    // This price is only text; the server charges its own pearlCost, so the two have to change
    // together.
    panel("CostText").Write("◆ 1.000");
    panel("SearchBtn").Click(*this, [this] { Search(); });
    panel.Get<InputField>()->submitted.Add(*this, [this](auto&) { Search(); });
  }
  window->Toggle();
}

void ShipSpyUI::Search() {
  if (!IsClientConnected()) return;
  const std::string query(Trim(panel.Get<InputField>()->GetText()));
  if (query.empty()) return ShowResult("Enter ID or player name.");
  // The pause is tried last, so an empty query does not use it up.
  if (!searching.TryBegin(pauseBetweenSearches)) return ShowResult("Wait a moment...");
  ShowResult("Searching...");
  NetClient::Current().Send(ShipSpyRequestMessage{query});
}

void ShipSpyUI::Show(const ShipSpyResponseMessage& answer) {
  if (!window || !window->IsOpen()) return;
  // An answer without any flag set is shown as "Player not found."
  if (answer.found)
    ShowResult(Format("ID: {0}   Map: {1}\nCoordinat: {2}", answer.playerId,
                      answer.mapId.value_or(""), answer.coordinate.value_or("")));
  else if (answer.notEnoughPearls)
    ShowResult("Not enough pearls!");
  else
    ShowResult(answer.selfTargetBlocked ? "You cannot spy yourself." : "Player not found.");
}
