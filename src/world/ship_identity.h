#pragma once
#include <string>

#include "net/net_call.h"
#include "persistence/player_snapshot.h"

// Who sails a ship: name, guild and badges, as labels, menus and chat show them. Only the server
// changes them, through the setters; every client that observes the ship hears of it. Who comes
// later gets them with the ship.
class ShipIdentity : public NetComponent, public SavedPart {
 public:
  std::string playerName;
  int playerId = 0;  // the account; 0 before the login is complete, negative for bots
  std::string registrationDate;
  std::string guildTag;     // empty without a guild
  int medalIndex = 0;       // of the hall of fame: 1 to 18, or 0
  int bpMedalSpriteId = 0;  // of the battle points: 101 to 161, or 0
  bool bpMedalVisible = true;
  bool earlyPirateBadgeVisible = false;  // only the first hundred players have it

  static int PlayerIdOf(const Component& ship);  // 0 if it is no player's

  void SetPlayerInfo(const std::string& name, int id);
  void SetRegistrationDate(const std::string& date);
  void SetGuildTag(const std::string& tag);
  void SetMedalIndex(int medal);
  void SetBpMedalSpriteId(int spriteId);
  void SetBpMedalVisible(bool visible);
  void SetEarlyPirateBadgeVisible(bool visible);

  void AddTo(PlayerSavePayload& player) const override;

 protected:
  void WriteIdentity(Writer& out) const;
  void ReadIdentity(Reader& in);

 private:
  bool IsEarlyPlayer() const { return playerId >= 1 && playerId <= 100; }

  void ShowPlayerInfo(std::string name, int id, std::string date, std::string tag, int medal,
                      bool bpVisible, bool earlyVisible);
  void ShowRegistrationDate(std::string date) { registrationDate = std::move(date); }
  void ShowGuildTag(std::string tag) { guildTag = std::move(tag); }
  void ShowMedalIndex(int medal) { medalIndex = medal; }
  void ShowBpMedalSpriteId(int spriteId) { bpMedalSpriteId = spriteId; }
  void ShowBpMedalVisible(bool visible) { bpMedalVisible = visible; }
  void ShowEarlyPirateBadgeVisible(bool visible) { earlyPirateBadgeVisible = visible; }

  ToObservers<std::string, int, std::string, std::string, int, bool, bool> RpcSetPlayerInfo{
      this, &ShipIdentity::ShowPlayerInfo};
  ToObservers<std::string> RpcSetRegistrationDate{this, &ShipIdentity::ShowRegistrationDate};
  ToObservers<std::string> RpcSetGuildTag{this, &ShipIdentity::ShowGuildTag};
  ToObservers<int> RpcSetMedalIndex{this, &ShipIdentity::ShowMedalIndex};
  ToObservers<int> RpcSetBpMedalSpriteId{this, &ShipIdentity::ShowBpMedalSpriteId};
  ToObservers<bool> RpcSetBpMedalVisible{this, &ShipIdentity::ShowBpMedalVisible};
  ToObservers<bool> RpcSetEarlyPirateBadgeVisible{this, &ShipIdentity::ShowEarlyPirateBadgeVisible};
};
