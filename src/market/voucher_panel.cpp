/*
 * Sends the typed code to the server as a command, whether the player submits the field or clicks
 * the button; both ways end in Redeem, which reads the field itself.
 */
#include "market/voucher_panel.h"

#include "client/kit/element.h"
#include "engine/text.h"
#include "engine/ui/input_field.h"
#include "market/market_ui.h"
#include "net/net_identity.h"

static const Registered<VoucherPanel> registered;

void VoucherPanel::OnCreate() {
  const Element panel(GetObject());
  code = panel("VoucherInput").Get<InputField>();
  code->submitted.Add(*this, [this](const std::string&) { Redeem(); });
  panel("VoucherRedeemBtn").Click(*this, [this] { Redeem(); });
}

void VoucherPanel::Redeem() {
  const NetIdentity* player = LocalPlayer();
  if (!player) return;
  if (IsBlank(code->GetText()))
    return MarketUI::ShowVoucherNotification("Enter a voucher code.", true);
  // Tried only after the blank check, so an empty field doesn't start the cooldown and the player
  // can type a code at once.
  if (!redeeming.TryBegin(MarketUI::VoucherCooldown))
    return MarketUI::ShowVoucherNotification("Please wait before trying another voucher code.",
                                             true);
  player->Get<MarketUI>()->CmdRedeemVoucher(code->GetText());
}
