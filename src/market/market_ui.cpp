#include "market/market_ui.h"

#include "engine/fields.h"
#include "engine/world.h"
#include "persistence/database_manager.h"
#include "persistence/table_rows.h"

static const Registered<MarketUI> registered;

static PerWorld<bool> cannonDefsSeededThisRun;

void MarketUI::Fields(FieldVisitor& field) {
  field("seedCannonDefsOnServerStart", seedCannonDefsOnServerStart);
}

static void SaveCannonDefs(DatabaseConnection& db) {
  std::vector<DatabaseParameters> rows;
  for (const auto& def : ItemCatalogue::marketItems)
    rows.push_back({{"item_id", def.itemId},
                    {"display_name", def.displayName},
                    {"gold_cost", def.goldCost},
                    {"pearls_cost", def.pearlsCost},
                    {"damage", def.damage},
                    {"attack_range", def.range},
                    {"crit_chance", def.critChance},
                    {"reload_time", def.reloadTime},
                    {"hit_probability", def.hitProbability}});
  Upsert(db, "cannon_defs", rows);
}

void MarketUI::OnServerStart() {
  if (!seedCannonDefsOnServerStart || *cannonDefsSeededThisRun) return;
  auto* database = GetWorld().FindFirst<DatabaseManager>();
  if (!database) return;
  *cannonDefsSeededThisRun = true;
  database->Ask("SaveCannonDefs: ", SaveCannonDefs,
                [](bool isSaved) { *cannonDefsSeededThisRun = isSaved; });
}
