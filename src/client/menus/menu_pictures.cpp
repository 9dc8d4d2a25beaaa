#include "client/menus/ship_overview.h"
#include "engine/draw/stage.h"
#include "engine/draw/texture.h"
#include "engine/routine.h"
#include "market/elite_def.h"
#include "market/item.h"

namespace {

// Brings the pictures that the player's menus will show to the graphics card while he still logs
// in, one a frame. A menu that had to do so would open with a jolt.
class MenuPictures : public Component {
 public:
  void OnStart() override { Start(Prepare()); }

 private:
  Routine Prepare() {
    Prepare(Sprites::Load("UI/evening"));
    for (const ItemKind kind : {ItemKind::Cannon, ItemKind::Sail, ItemKind::Pirate, ItemKind::Crew,
                                ItemKind::Elite, ItemKind::Booster}) {
      for (const Item& item : Item::All(kind)) {
        co_await NextFrame{};
        Prepare(Sprites::Load(item.iconSpritePath));
        if (kind == ItemKind::Pirate) Prepare(Sprites::Load(item.iconSpritePath + "_portrait"));
      }
    }
    for (const int ship : {EliteDef::NewPlayerLevel, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10}) {
      co_await NextFrame{};
      Prepare(ShipOverview::PortraitOf(ship));
    }
  }
  static void Prepare(const Sprite& picture) {
    const Screen* screen = Stage::Get().GetScreen();
    if (picture && picture->texture && screen) picture->texture->OnCard(*screen, 1);
  }
};

const Registered<MenuPictures> registered;

}  // namespace
