/*
 * Once at the start, and only on an active server with the switch on, this puts the logger, the
 * ban list, the detection and the console into the world and logs a banner about them. The
 * template function Add() does the creating, one object for each system.
 */
#include "admin/anti_cheat_setup.h"

#include "admin/admin_console.h"
#include "admin/anti_cheat_system.h"
#include "admin/ban_list.h"
#include "admin/suspicious_activity_logger.h"
#include "engine/fields.h"
#include "engine/log.h"
#include "engine/process.h"
#include "engine/world.h"
#include "net/net_server.h"

static const Registered<AntiCheatSetup> registered;

template <class System>
static void Add(World& world, const char* object, const char* addition = "") {
  // A system that the world already has stays the only one, and then nothing is logged for it.
  if (world.FindFirst<System>(true)) return;
  world.Create(object).Add<System>();
  Log("[+] Added: ", ComponentType::Of<System>().name, addition);
}

void AntiCheatSetup::Fields(FieldVisitor& field) { field("autoSetupEnabled", autoSetupEnabled); }

void AntiCheatSetup::OnStart() {
  // With the switch off, or in a world that isn't serving, neither objects nor log lines appear.
  if (!autoSetupEnabled || !IsServerActive()) return;
  const std::string rule(40, '=');
  Log(rule);
  Log("ANTI-CHEAT AUTO-SETUP STARTING...");
  Log(rule);
  Add<SuspiciousActivityLogger>(GetWorld(), "[AntiCheat] Logger");
  Add<BanSystem>(GetWorld(), "[AntiCheat] BanSystem");
  Add<AntiCheatSystem>(GetWorld(), "[AntiCheat] Detection");
  Add<DedicatedServerConsole>(GetWorld(), "[AntiCheat] DedicatedConsole", " (stdin)");
  Log(rule);
  Log("[OK] ANTI-CHEAT SYSTEM READY!");
  Log(rule);
  Log("");
  Log("VPS/CONSOLE ADMIN:");
  Log("  Type 'help' in console for commands");
  Log("");
  Log("DETECTION: Speed, Teleport, Gold, Pearl, Health hacks");
  Log("PROTECTION: Connection flood, Brute-force login, Rate limiting");
  Log("");
  Log("LOGS: ", DataDirectory(), "/Logs");
  Log(rule);
}
