#pragma once
#include "engine/cooldown.h"
#include "net/net_call.h"
#include "net/synced.h"

// Pirates board the nearest ship that has lowered its sails. If they are stronger than its own,
// they bring a tenth of its gold, and nobody boards that ship again for an hour. Both crews use up
// their equipment in any case.
class PirateCaptureSystem : public NetComponent {
 public:
  Synced<float> lastCapturedTime{this, -9999};  // on the server's clock

  Command<> CmdAttemptCapture{this, &PirateCaptureSystem::AttemptCapture};
  bool HasVictim() const { return FindVictim(false); }  // on both sides

  void ProtectAsBefore(int playerId);  // who logs in again is still protected
  void OnLocalPlayerStart() override;

 private:
  PirateCaptureSystem* FindVictim(bool isProtected) const;
  bool IsDefenceless() const;
  bool IsProtected() const;

  void AttemptCapture();
  void Capture(PirateCaptureSystem& victim);
  void TellOfCapture(PirateCaptureSystem& victim, int gold, int fallen) const;
  void FailToCapture(PirateCaptureSystem& victim);

  void ShowNotice(std::string text);
  ToClient<std::string> TargetCaptureNotify{this, &PirateCaptureSystem::ShowNotice};

  Cooldown attempt;
};
