#pragma once
#include <cmath>

#include "engine/cooldown.h"
#include "net/net_call.h"
#include "net/net_identity.h"
#include "net/synced.h"
#include "persistence/player_save.h"
#include "persistence/player_snapshot.h"

class NpcShip;
struct Color;

// A player ship's cannons. The owner's client asks for one volley at a time, which the server
// decides on and lets everybody near see. With repair cannons and their ammunition a volley mends a
// ship or a tower. On the owner's client, FireControl aims them.
class NpcClickAttack : public NetComponent, public SavedPart {
 public:
  static constexpr char RepairAmmoId[] = "ammo_repair_l1";
  static constexpr char RepairCannonId[] = "cannon_repair_l1";

  // What the player reads instead of a volley.
  static constexpr char RepairWrongAmmoWarning[] =
      "You cant shoot with these ammo's, when you have repair cannons!";
  static constexpr char RepairNpcWarning[] = "You cant repair NPC!";
  static constexpr char RepairTargetFullWarning[] = "Player is full hp, you cant repair him!";
  static constexpr char RepairTowerFullWarning[] = "Tower is full hp, you cant repair it!";
  static constexpr char GuildTowerAttackWarning[] = "You cant attack you'r island!";
  static constexpr char PvpDisabledInPveWarning[] = "PvP is disabled in maps 1-1 and 1-2.";

  Synced<std::string> savedAmmoId{this};  // the player's choice, also after the next login

  float fallbackRange = 5;            // of cannons that have none of their own
  float critMultiplier = 2;           // of the damage that a critical volley does
  double lastCombatTime = -INFINITY;  // on the server's clock
  Cooldown reloading;                 // on the server

  // On both sides. Only repair cannons fire repair ammunition, and nothing else.
  int CountCannonsFor(std::string_view ammoId) const;
  bool Reaches(const NetIdentity& target, std::string_view ammoId) const;
  bool IsPvpBlockedInPveMap(const NetIdentity& target) const;

  // On the owner's client, each may be none.
  NpcShip* SelectedNpc() const;
  NetIdentity* SelectedPlayer() const;
  NpcShip* AttackingNpc() const;
  NetIdentity* AttackingPlayer() const;
  bool IsAutoAttacking() const;
  bool IsRepairAmmoSelected() const;

  void DeselectOnly();  // and fires on
  void StopAutoAttackPublic();
  void ClearAllTargets();
  void StartEquipmentChangeCharge(float seconds = 0.8f);

  Command<Ref<NetIdentity>, std::string> CmdAttackNpc{this, &NpcClickAttack::AttackNpc};
  Command<Ref<NetIdentity>, std::string> CmdAttackPlayer{this, &NpcClickAttack::AttackPlayer};
  Command<std::string> CmdChangeSelectedAmmo{this, &NpcClickAttack::ChangeSelectedAmmo};
  void LoadBotTryAttackPlayer(NetIdentity& target, const std::string& ammoId);

  void AddTo(PlayerSavePayload& player) const override { player.selectedAmmo = savedAmmoId; }

  void Fields(FieldVisitor& field) override;
  void OnCreate() override { syncToOwnerOnly = true; }
  void OnLocalPlayerStart() override;

 private:
  struct Volley {
    int rounds = 0;
    int effect = 0;  // damage or healing; 0: nothing hits
    bool isCrit = false, hasGunpowder = false;
  };

  void AttackNpc(Connection& player, Ref<NetIdentity> target, std::string ammoId);
  void AttackPlayer(Connection& player, Ref<NetIdentity> target, std::string ammoId);
  void RepairNpc(NpcShip& tower, Connection& player);
  void RepairPlayer(NetIdentity& target);
  void ChangeSelectedAmmo(std::string ammoId);

  bool MayFire(const std::string& targetMapId, const std::string& ammoId) const;
  bool IsReadyToHit(const NetIdentity& target, std::string_view ammoId);
  int Load(const std::string& ammoId);
  Volley Fire(const std::string& ammoId, float islandBonus);
  Volley FireRepairShot();
  void UseGunpowder(Volley& volley);

  void ShowAccepted(float reload);
  void ShowReloading(float remaining);
  void ShowOutOfRange();
  void ShowWarning(std::string text);
  void ShowPvpBlocked() { ShowWarning(PvpDisabledInPveWarning); }
  void ShowAttackOn(Ref<NetIdentity> victim);
  void ShowRepairOf(Ref<NetIdentity> repaired);
  void ShowEquipmentChange();
  void ShowVolley(Vec3 from, Ref<NetIdentity> target, bool isCrit, int damage, int count,
                  std::string ammoId, bool hasGunpowder, std::string mapId);
  void ShowPvpVolley(Vec3 from, Ref<NetIdentity> target, bool isCrit, int damage, int count,
                     std::string ammoId, bool hasGunpowder, bool hasArmor, std::string mapId);
  void ShowRepair(Ref<NetIdentity> target, int healAmount, bool hasGunpowder, std::string mapId);

  ToClient<float> TargetServerAttackAccepted{this, &NpcClickAttack::ShowAccepted};
  ToClient<float> TargetServerAttackCooldownRemaining{this, &NpcClickAttack::ShowReloading};
  ToClient<> TargetServerAttackOutOfRange{this, &NpcClickAttack::ShowOutOfRange};
  ToClient<std::string> TargetShowActionWarning{this, &NpcClickAttack::ShowWarning};
  ToClient<> TargetPvpBlockedInPveMap{this, &NpcClickAttack::ShowPvpBlocked};
  ToClient<Ref<NetIdentity>> TargetPvpAttacking{this, &NpcClickAttack::ShowAttackOn};
  ToClient<Ref<NetIdentity>> TargetPvpRepairing{this, &NpcClickAttack::ShowRepairOf};
  ToClient<> TargetShowEquipmentChangeCharge{this, &NpcClickAttack::ShowEquipmentChange};

  ToObservers<Vec3, Ref<NetIdentity>, bool, int, int, std::string, bool, std::string>
      RpcShowCannonball{this, &NpcClickAttack::ShowVolley};
  ToObservers<Vec3, Ref<NetIdentity>, bool, int, int, std::string, bool, bool, std::string>
      RpcShowPvpCannonball{this, &NpcClickAttack::ShowPvpVolley};
  ToObservers<Ref<NetIdentity>, int, bool, std::string> RpcShowRepairNpc{
      this, &NpcClickAttack::ShowRepair};
  ToObservers<Ref<NetIdentity>, int, bool, std::string> RpcShowRepairGain{
      this, &NpcClickAttack::ShowRepair};

  Cooldown changingAmmo;  // on the server
};
