#pragma once
#include <string>
#include <vector>

// What the console's commands do. Each gets the words of its line, the command's name first, and
// at least as many as the table in admin_console.cpp demands.
using Words = std::vector<std::string>;

// console_listings.cpp: what goes on
void ListPlayers(const Words&);
void ShowPlayerInfo(const Words&);
void ShowServerStats(const Words&);
void ShowMapStats(const Words&);
void ListPlayerQuests(const Words&);
void ShowAntiCheat(const Words&);

// console_moderation.cpp: who may play
void KickPlayer(const Words&);
void KickAll(const Words&);
void BanPlayer(const Words&);
void UnbanPlayer(const Words&);
void ToggleAutoKick(const Words&);
void SetMaxSpeed(const Words&);
void SetMaxGold(const Words&);

// console_changes.cpp: changes to a player who is online
void GiveGold(const Words&);
void GivePearls(const Words&);
void GiveExp(const Words&);
void GiveElitePoints(const Words&);
void AddQuestProgress(const Words&);
void SetLevel(const Words&);
void SetPlayerHp(const Words&);
void SetPlayerMaxHp(const Words&);
void HealPlayer(const Words&);
void KillPlayer(const Words&);
void RespawnPlayer(const Words&);
void ToggleGodMode(const Words&);
void SetPlayerSpeed(const Words&);
void TeleportPlayer(const Words&);
void TeleportPlayerTo(const Words&);
