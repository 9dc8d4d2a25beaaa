/*
 * Keeps a player's name, guild and badges alike on the server and its clients. Each setter does
 * nothing off the server; there it stores the value, corrected where needed, and sends the stored
 * one through its Rpc member to the matching Show method of the observers. WriteIdentity and
 * ReadIdentity carry the same fields as one block.
 */
#include "world/ship_identity.h"

#include <algorithm>

#include "engine/object.h"
#include "persistence/player_save.h"

int ShipIdentity::PlayerIdOf(const Component& ship) {
  const auto* identity = ship.Get<ShipIdentity>();
  return identity ? identity->playerId : 0;
}

void ShipIdentity::SetPlayerInfo(const std::string& name, int id) {
  if (!ServerOnly()) return;
  playerName = name;
  playerId = id;
  // The id must be set first, as IsEarlyPlayer reads it: 100 may keep the badge, 101 loses it. A
  // visible badge then hides the medal.
  if (!IsEarlyPlayer()) earlyPirateBadgeVisible = false;
  if (earlyPirateBadgeVisible) bpMedalVisible = false;
  RpcSetPlayerInfo(name, id, registrationDate, guildTag, medalIndex, bpMedalVisible,
                   earlyPirateBadgeVisible);
}

void ShipIdentity::SetRegistrationDate(const std::string& date) {
  if (ServerOnly()) RpcSetRegistrationDate(registrationDate = date);
}

void ShipIdentity::SetGuildTag(const std::string& tag) {
  if (ServerOnly()) RpcSetGuildTag(guildTag = tag);
}

void ShipIdentity::SetMedalIndex(int medal) {
  if (ServerOnly()) RpcSetMedalIndex(medalIndex = std::clamp(medal, 0, 18));
}

void ShipIdentity::SetBpMedalSpriteId(int spriteId) {
  if (!ServerOnly()) return;
  bpMedalSpriteId = spriteId >= 101 && spriteId <= 161 ? spriteId : 0;
  RpcSetBpMedalSpriteId(bpMedalSpriteId);
}

void ShipIdentity::SetBpMedalVisible(bool visible) {
  if (ServerOnly()) RpcSetBpMedalVisible(bpMedalVisible = visible);
}

void ShipIdentity::SetEarlyPirateBadgeVisible(bool visible) {
  if (!ServerOnly()) return;
  // Until SetPlayerInfo has given an id from 1 to 100, a request to show the badge is stored and
  // sent as false.
  earlyPirateBadgeVisible = visible && IsEarlyPlayer();
  RpcSetEarlyPirateBadgeVisible(earlyPirateBadgeVisible);
}

void ShipIdentity::AddTo(PlayerSavePayload& player) const {
  player.bpMedalVisible = bpMedalVisible;
  player.earlyPirateBadgeVisible = earlyPirateBadgeVisible;
}

// Parameters follow the order of the call in SetPlayerInfo; the last two are both bool, so
// swapping them would still compile.
void ShipIdentity::ShowPlayerInfo(std::string name, int id, std::string date, std::string tag,
                                  int medal, bool bpVisible, bool earlyVisible) {
  playerName = std::move(name);
  playerId = id;
  registrationDate = std::move(date);
  guildTag = std::move(tag);
  medalIndex = medal;
  bpMedalVisible = bpVisible;
  earlyPirateBadgeVisible = earlyVisible;
}

void ShipIdentity::WriteIdentity(Writer& out) const {
  out.Write(playerName);
  out.WriteFixed(playerId);
  out.Write(registrationDate);
  out.Write(guildTag);
  out.WriteFixed(medalIndex);
  out.WriteFixed(bpMedalSpriteId);
  out.Write(bpMedalVisible);
  out.Write(earlyPirateBadgeVisible);
}

// Reads in the order of WriteIdentity. Data that ends early leaves the remaining fields as they
// were, so a new field belongs at the end of both.
void ShipIdentity::ReadIdentity(Reader& in) {
  if (in.BytesLeft()) in.Read(playerName);
  if (in.BytesLeft()) playerId = in.ReadFixed<int>();
  if (in.BytesLeft()) in.Read(registrationDate);
  if (in.BytesLeft()) in.Read(guildTag);
  if (in.BytesLeft()) medalIndex = in.ReadFixed<int>();
  if (in.BytesLeft()) bpMedalSpriteId = in.ReadFixed<int>();
  if (in.BytesLeft()) in.Read(bpMedalVisible);
  if (in.BytesLeft()) in.Read(earlyPirateBadgeVisible);
}
