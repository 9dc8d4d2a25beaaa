#include "market/market_ui.h"

#include "engine/fields.h"
#include "engine/log.h"
#include "engine/world.h"
#include "persistence/database_manager.h"

static const Registered<MarketUI> registered;

static PerWorld<bool> cannonDefsSeededThisRun;

void MarketUI::Fields(FieldVisitor& field) {
  field("seedCannonDefsOnServerStart", seedCannonDefsOnServerStart);
}

void MarketUI::OnServerStart() {
  if (!seedCannonDefsOnServerStart || *cannonDefsSeededThisRun) return;
  auto* database = GetWorld().FindFirst<DatabaseManager>();
  if (!database) return;
  try {
    database->SaveCannonDefs(marketItems);
    *cannonDefsSeededThisRun = true;
  } catch (const std::exception& error) {
    LogError("SaveCannonDefs: ", error.what());
  }
}
