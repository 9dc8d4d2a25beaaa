#pragma once
#include <functional>
#include <string_view>

#include "client/kit/tooltip.h"
#include "engine/draw/sprite.h"
#include "engine/object.h"

// Something on a screen, for the code that fills it. Parts are found by their names:
//   Element shop(window);
//   shop("Title").Say("Shop");
//   shop("Owner").Write(player.name);
//   shop("BuyBtn").Click(*this, [this] { Buy(); });
// A part that the scene lacks is reported once it is asked for, and then ignored. Looking for parts
// takes time: do it when something changes, not in every frame.
class Element {
 public:
  Element(Object& object) : object(object) {}
  Element(Object* object) : object(object) {}

  Element operator()(std::string_view name) const;  // somewhere below
  explicit operator bool() const { return bool(object); }
  Object* Get() const { return object.Get(); }
  template <class T>
  T* Get() const {  // here or below
    return object ? object->GetBelow<T>(true) : nullptr;
  }

  // An English text of the game, shown in the player's language also after he changes that. Names
  // inside it are marked with AsWritten.
  const Element& Say(std::string_view english) const;
  const Element& Write(std::string_view text) const;   // what a player wrote: never translated
  const Element& Picture(const Sprite& sprite) const;  // none: the picture is hidden
  const Element& Click(Component& owner, std::function<void()> action) const;  // instead of others
  const Element& Hint(std::function<Tip()> tip) const;
  const Element& Allow(bool isAllowed) const;  // the player may press it
  const Element& Show(bool isShown) const;
  const Element& Select(bool isSelected) const;  // shows its part "Selected"

 private:
  Ref<Object> object;
};
