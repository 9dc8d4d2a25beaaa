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
  struct Settings {
    TextStyle::Margins margins;
    float spacing = 0;
    TextAlign align = TextAlign::TopLeft;
    // Whether the list sets the children's sizes to what they would like, and whether it shares out
    // the room that is left.
    bool controlWidth = false, controlHeight = false, expandWidth = false, expandHeight = false;
    bool operator==(const Settings&) const = default;
  };
  void SetSettings(const Settings& next);

  virtual Vec2 PreferredSize(float width) const = 0;  // width 0 = any

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnEnable() override { dirty = true; }

  // The size, content or presence of an element changed: the layouts around it may do so too.
  static void MarkChanged(const Object& element);
  // All that has changed, at once; sizes can be read afterwards.
  static void LayOutNow();

 protected:
  virtual void Arrange(Vec2 size) = 0;
  std::vector<RectTransform*> Arranged() const;                   // the children that take a place
  void Put(RectTransform& child, Vec2 topLeft, Vec2 size) const;  // from the upper left corner
  Vec2 MarginSize() const;

  Settings settings;

 private:
  bool Update();

  Vec2 arrangedSize{-1, -1};
  bool dirty = true;
};

// Children in a row, one way or the other.
class LayoutList : public LayoutGroup {
 public:
  Vec2 PreferredSize(float width) const override;

 protected:
  explicit LayoutList(float Vec2::*along) : along(along) {}
  void Arrange(Vec2 size) override;

 private:
  float Vec2::*const along;
};

// One below the other. Children get the list's width unless told otherwise.
class VerticalLayout : public LayoutList {
 public:
  VerticalLayout() : LayoutList(&Vec2::y) { settings.controlWidth = settings.expandWidth = true; }
};

// One beside the other. Children get the list's height unless told otherwise.
class HorizontalLayout : public LayoutList {
 public:
  HorizontalLayout() : LayoutList(&Vec2::x) {
    settings.controlHeight = settings.expandHeight = true;
  }
};

// Cells of one size, row by row.
class GridLayout : public LayoutGroup {
 public:
  Vec2 cellSize{100, 100};
  float rowSpacing = -1;  // below 0 = like the other
  int columns = 0;        // 0 = as many as fit

  Vec2 PreferredSize(float width) const override;
  void Fields(FieldVisitor& field) override;

 protected:
  void Arrange(Vec2 size) override;

 private:
  int ColumnsIn(float width) const;
  float RowSpacing() const { return rowSpacing < 0 ? settings.spacing : rowSpacing; }
};

// Gives its object the size that its layout or text would like.
class ContentSizeFitter : public Component {
 public:
  bool width = false, height = true;

  void Fields(FieldVisitor& field) override;
  void OnEnable() override { dirty = true; }

 private:
  friend class LayoutGroup;
  bool Update();

  float fittedWidth = -1;
  bool dirty = true;
};

// What an element would like to have in a layout: its own size if it has no wish.
Vec2 PreferredSizeOf(const RectTransform& element, float width = 0);
