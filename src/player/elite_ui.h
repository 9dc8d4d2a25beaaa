#pragma once
#include <string>

#include "engine/cooldown.h"
#include "net/net_call.h"

class Sprite;

// The first way to choose elite ships, in Albanian. Its window is no longer shown, but the server
// still takes its orders, one after the other and as many as come.
class EliteUI : public NetComponent {
 public:
  Command<int> CmdEquipElite{this, &EliteUI::OnEquipElite};  // the stats
  Command<int> CmdWearElite{this, &EliteUI::OnWearElite};    // the look

  // On the owner's client.
  const std::string& StatusMessage() const;  // the last answer, for some seconds
  static Sprite GetEliteIcon(int level);     // none for an unknown ship

 private:
  using Change = std::string (EliteUI::*)(int level);
  void OnEquipElite(int level) { ChangeElite(&EliteUI::Equip, level); }
  void OnWearElite(int level) { ChangeElite(&EliteUI::Wear, level); }
  void ChangeElite(Change change, int level);
  Routine ChangeAtRest(Change change, int level);
  std::string Equip(int level);
  std::string Wear(int level);

  void ShowResult(std::string message);
  ToClient<std::string> TargetEliteResult{this, &EliteUI::ShowResult};

  std::string status;
  Cooldown statusTime;
};
