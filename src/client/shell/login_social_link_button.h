/*
 * Turns a pointer click into Open, which other code can call as well; the address can be replaced
 * while the game runs.
 */
#pragma once
#include <string>

#include "engine/component.h"
#include "engine/ui/pointer.h"

// Leads to the players' community in the web.
class LoginSocialLinkButton : public Component, public ClickReceiver {
 public:
  const std::string& Url() const { return url; }
  void SetUrl(const std::string& newUrl) { url = newUrl; }
  void Open();

  void OnPointerClick(const PointerEvent&) override { Open(); }
  void Fields(FieldVisitor& field) override;

 private:
  std::string url;
};
