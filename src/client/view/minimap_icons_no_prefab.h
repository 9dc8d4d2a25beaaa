#pragma once
#include <string>
#include <vector>

#include "client/view/sea_squares.h"
#include "engine/colliders.h"
#include "engine/component.h"
#include "world/map_followers.h"

class RawImage;
class RectTransform;
class Text;

// Where a place of the sea lies on the minimap, counted from the middle of its area.
Vec2 WorldToMinimap(Vec2 place, const Bounds& sea, Vec2 minimapSize);

// What moves on the minimap: a dot for the own ship and for each ship, drifting treasure and quest
// giver near it. Also the sea behind them, the map's name and the own ship's square.
class MinimapIcons_NoPrefab : public Component, public MapView {
 public:
  void UpdateSeaBounds(BoxCollider& sea) override;

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnUpdate() override;

 private:
  // The dots of one kind of thing. The list of dots only grows.
  struct Dots {
    const char* name;
    float size;
    Color color;
    std::vector<Ref<Object>> things = {};
    std::vector<Ref<RectTransform>> dots = {};
  };
  void RefreshAll();
  void AddMissingDots(Dots& kind) const;
  void Place(Dots& kind, auto&& isShown) const;
  void Move(RectTransform& dot, const Object& thing) const;
  void ShowSeaPicture(const Object& map) const;

  Ref<RectTransform> iconsRoot, playerDot;
  Ref<RawImage> minimapBackgroundRaw;
  Ref<Text> hartaTxt, cordTxt;  // the map's name, the own ship's square
  float playerSize = 40;
  Color playerColor{0, 1, 0, 1};
  Dots players{"OtherPlayerDot", 30, {1, 0, 0, 1}}, npcs{"NPCDot", 30, {1, 0.55f, 0, 1}},
      glitters{"GlitterDot", 30, {1, 0.92156863f, 0.015686275f, 1}},
      quests{"QuestPirateDot", 4, {1, 1, 1, 1}};
  float npcVisibleRadius = 30, glitterVisibleRadius = 15;  // around the own ship
  float refreshEvery = 3;  // seconds between two looks at all there is

  Ref<BoxCollider> seaBounds;
  SeaSquares squares;
  double nextRefresh = 0;
};
