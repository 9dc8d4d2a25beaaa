#include "client/menus/ship_overview.h"
#include "engine/draw/stage.h"
#include "engine/draw/texture.h"
#include "engine/routine.h"
#include "market/elite_def.h"
#include "market/item.h"

namespace {

constexpr ItemKind shownKinds[] = {ItemKind::Cannon, ItemKind::Sail,  ItemKind::Pirate,
                                   ItemKind::Crew,   ItemKind::Elite, ItemKind::Booster};
constexpr int shipsWithPortrait[] = {EliteDef::NewPlayerLevel, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10};

std::vector<std::string> PathsOfIcons() {
  std::vector<std::string> paths{"UI/evening"};
  for (const ItemKind kind : shownKinds)
    for (const Item& item : Item::All(kind)) {
      paths.push_back(item.iconSpritePath);
      if (kind == ItemKind::Pirate) paths.push_back(item.iconSpritePath + "_portrait");
    }
  return paths;
}

void BringToCard(const Sprite& picture) {
  const Screen* screen = Stage::Get().GetScreen();
  if (picture && picture->texture && screen) picture->texture->OnCard(*screen, 1);
}

// Brings the pictures that the player's menus will show to the graphics card while he still logs
// in, one a frame. A menu that had to do so would open with a jolt.
class MenuPictures : public Component {
 public:
  void OnStart() override { Start(Prepare()); }

 private:
  Routine Prepare() {
    const std::vector<std::string> paths = PathsOfIcons();
    for (const std::string& path : paths) {
      BringToCard(Sprites::Load(path));
      co_await NextFrame{};
    }
    for (const int ship : shipsWithPortrait) {
      BringToCard(ShipOverview::PortraitOf(ship));
      co_await NextFrame{};
    }
  }
};

const Registered<MenuPictures> registered;

}  // namespace
