#pragma once
#include "engine/component.h"
#include "engine/cooldown.h"
#include "engine/ref.h"

class InputField;

// Where the player types a voucher's code, a page of the shop's window.
class VoucherPanel : public Component {
 public:
  void OnCreate() override;

 private:
  void Redeem();

  Ref<InputField> code;
  Cooldown redeeming;
};
