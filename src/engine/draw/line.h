#pragma once
#include <vector>

#include "engine/draw/curve.h"
#include "engine/draw/painter.h"
#include "engine/draw/visual.h"

// A line through points: a range around a ship, lightning. Its edges are soft; width and colours
// may change along it.
class Line : public Visual {
 public:
  std::vector<Vec2> points;
  bool isClosed = false;
  bool inWorld = false;        // the points are places of the world and not of the object's space
  Curve<float> width = 0.05f;  // units
  Curve<Color> color = Color();
  Curve<float> opacity = 1;  // multiplies the colour's own

 private:
  Affine ToWorld() const override { return inWorld ? Affine() : Visual::ToWorld(); }
  Rect LocalBox() const override;
  void Draw(Painter& painter, const Affine& toScreen) const override;
  void AddAcross(Vec2 at, Vec2 aside, float along, float scale) const;

  struct Joint {
    Vec2 at;       // on the screen
    float passed;  // pixels of the line before it
  };
  mutable std::vector<Joint> joints;
  mutable std::vector<Vertex> corners;
  mutable std::vector<int> triangles;
};

// The way that its object took in the last moments. It begins at the object.
class Trail : public Line {
 public:
  Trail() { inWorld = true; }

  float seconds = 0.22f;
  float step = 0.02f;  // the least distance between two points

  void Clear();  // before its object appears somewhere else

  void OnLateUpdate() override;
  void OnDisable() override;

 private:
  std::vector<double> passed;  // when the object was at each point
};
