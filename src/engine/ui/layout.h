#pragma once
#include "engine/component.h"
#include "engine/draw/text_layout.h"
#include "engine/ui/rect_transform.h"

// The wishes of one element for the list or grid that holds it. Below 0 = as its content would
// like.
class LayoutElement : public Component {
 public:
  bool ignored = false;  // takes no place and stays where it is
  Vec2 minimum{-1, -1}, preferred{-1, -1}, flexible{-1, -1};

  // After a change of the fields above, unless the element is new.
  void Changed();
  void Fields(FieldVisitor& field) override;
  void OnEnable() override { Changed(); }
  void OnDisable() override { Changed(); }
};

// Arranges the children of its object. It works only after something has changed, so that children
// moved by hand stay. Hidden children take no place.
class LayoutGroup : public Component {
 public:
  struct Margins {
    float left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const Margins&) const = default;
  };
  struct Settings {
    Margins margins;
    Vec2 spacing;
    TextAlign align = TextAlign::TopLeft;
    // Whether the list sets the children's sizes to what they would like, and whether it shares out
    // the room that is left.
    bool controlWidth = false, controlHeight = false, expandWidth = false, expandHeight = false;
    bool operator==(const Settings&) const = default;
  };
  const Settings& GetSettings() const { return settings; }
  void SetSettings(const Settings& next);

  virtual Vec2 PreferredSize(float width) const = 0;  // width 0 = any

  void Fields(FieldVisitor& field) override;
  void OnEnable() override { dirty = true; }

  // Something inside or above this object changed that its layouts depend on.
  static void MarkChanged(const Object& object);
  // All that has changed, at once; sizes can be read afterwards.
  static void LayOutNow();

 protected:
  virtual void Arrange(Vec2 size) = 0;
  std::vector<RectTransform*> Arranged() const;
  static void Put(RectTransform& child, Vec2 topLeft, Vec2 size);

  Settings settings;

 private:
  friend class ContentSizeFitter;
  Vec2 arrangedSize{-1, -1};
  bool dirty = true;
};

// One below the other. Children get the list's width unless told otherwise.
class VerticalLayout : public LayoutGroup {
 public:
  VerticalLayout();
  Vec2 PreferredSize(float width) const override;

 protected:
  void Arrange(Vec2 size) override;
};

// One beside the other. Children get the list's height unless told otherwise.
class HorizontalLayout : public LayoutGroup {
 public:
  HorizontalLayout();
  Vec2 PreferredSize(float width) const override;

 protected:
  void Arrange(Vec2 size) override;
};

// Cells of one size, row by row.
class GridLayout : public LayoutGroup {
 public:
  Vec2 cellSize{100, 100};
  int columns = 0;  // 0 = as many as fit

  Vec2 PreferredSize(float width) const override;
  void Fields(FieldVisitor& field) override;

 protected:
  void Arrange(Vec2 size) override;

 private:
  int ColumnsIn(float width) const;
};

// Gives its object the size that its layout or text would like.
class ContentSizeFitter : public Component {
 public:
  bool width = false, height = true;

  void Fields(FieldVisitor& field) override;
  void OnEnable() override;
  void Fit();
};

// What an element would like to have in a layout.
Vec2 PreferredSizeOf(const Object& object, float width = 0);
