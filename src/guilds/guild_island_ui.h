#pragma once
#include <map>
#include <string>
#include <vector>

#include "client/kit/rows.h"
#include "engine/component.h"
#include "protocol/guild_island_messages.h"

class Toggle;

// What a player learns of the guild islands: news of captures and attacks, whose they are on the
// world map, and in a tab of the guilds' window the towers of his own guild's islands, for which he
// gives his orders there. Every rule is the server's.
class GuildIslandUI : public Component {
 public:
  static GuildIslandUI* Instance();

  void Build(Object& tab);
  void OnTabOpened();
  void OnTabClosed();

  const std::string& OwnerOf(const std::string& islandId) const;  // its tag; empty: nobody's

  void OnStart() override;
  void OnUpdate() override;

 private:
  // A tower as its cell shows it.
  struct Cell {
    uint8_t slot = 0, level = 0, upgradeTargetLevel = 0;
    float health = 0;  // 0 to 1
    bool isAfloat = false, isRepairing = false, isUpgrading = false, isHit = false;
    bool isSelected = false;
    bool operator==(const Cell&) const = default;
  };
  struct Island {
    std::string islandId;
    int64_t capturedAtUnix = 0;
    std::vector<Cell> towers;
    bool operator==(const Island&) const = default;
  };
  struct Estimate {  // of a tower after an upgrade
    int minDamage, maxDamage, hp;
    float reload;
  };

  void HandleNews();
  void SetOwner(const std::string& islandId, const std::string& tag);
  void Forget();

  void RefreshTab();
  void FillIsland(const Element& row, const Island& island);
  void FillTower(const Element& cell, const std::string& islandId, const Cell& tower);
  void SelectTower(const std::string& islandId, uint8_t slot);
  const GuildIslandTowerEntry* SelectedTower() const;
  void UpdateSelectedDetails();
  std::string BuildText(const GuildIslandTowerEntry& tower, int64_t rebuildWait) const;
  static std::string Describe(const GuildIslandTowerEntry& tower, int64_t rebuildWait);
  static std::optional<Estimate> EstimateStats(const GuildIslandTowerEntry& tower, int level);
  std::string Preview(const GuildIslandTowerEntry& tower) const;
  template <class M>
  void OrderForSelected(M order);

  std::map<std::string, std::string> ownerTagByIsland;

  Ref<Object> tab;
  Ref<Toggle> notifyToggle;
  Rows<Island> islands;
  GuildIslandSnapshotMessage lastSnapshot;
  std::string selectedIslandId;  // empty: no tower is selected
  uint8_t selectedSlot = 0;
  double nextRefresh = 0;
  RoutineHandle freshSnapshot;
};
