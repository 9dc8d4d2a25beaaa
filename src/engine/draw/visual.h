#pragma once
#include "engine/component.h"
#include "engine/draw/shapes.h"

class Painter;

Affine WorldPlace(const Object& object);  // from the object's own space to the world

// Whatever stands in the world to be seen. Visuals with a higher order are drawn over lower ones;
// equal orders draw in creation order, but what stands upright covers what stands behind it.
class Visual : public Component {
 public:
  bool isUpright = false;  // like a ship on the sea
  float opacity = 1;       // on top of its tint's, for what fades as a whole

  int Order() const { return order; }
  void SetOrder(int value);
  const Color& Tint() const { return tint; }
  void SetTint(const Color& value) { tint = value; }

  Bounds WorldBounds() const;
  bool IsVisible() const;  // within a camera's view

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;

 protected:
  // From the space it draws in, the object's own unless it says otherwise, to the world.
  virtual Affine ToWorld() const { return WorldPlace(GetObject()); }
  virtual Rect LocalBox() const = 0;  // all it may draw, in that space
  virtual void Draw(Painter& painter, const Affine& toScreen) const = 0;

 private:
  friend class Stage;
  bool DrawsBefore(const Visual& other) const {
    return order != other.order ? order < other.order : number < other.number;
  }

  Color tint;
  int order = 0;
  uint64_t number = 0;  // of its creation
};
