#pragma once
#include <cstdint>
#include <stdexcept>
#include <string>
#include <type_traits>
#include <unordered_map>
#include <vector>

#include "engine/object.h"

// A value read from a scene file.
class Json {
 public:
  explicit Json(const void* node) : node(node) {}
  bool IsMissing() const { return !node; }
  bool IsList() const;
  bool AsBool() const;
  double AsNumber() const;
  int64_t AsInteger() const;
  std::string AsText() const;
  size_t Size() const;
  Json operator[](int index) const;
  Json operator[](const char* name) const;  // missing when there is no such member

 private:
  const void* node;
};

// What became of each object of a subtree that is being copied.
using Copies = std::unordered_map<const Object*, Object*>;
Component* CopyOf(const Component& original, const Copies& copies);

// How a scene names another object ("Grid", "HudCanvas/MiniMapUi"): looked up when all objects of
// the file exist, nearest first: below the object that names it, then below each one above.
void ReadReference(const Json& json, void* field, void (*assign)(void* field, Object& target));

// Reading of one field. A type of a layer above brings its own ReadField beside its class.
inline void ReadField(const Json& json, bool& value) { value = json.AsBool(); }
template <class T>
requires(std::is_arithmetic_v<T>) void ReadField(const Json& json, T& value) {
  if constexpr (std::is_integral_v<T>)
    value = T(json.AsInteger());
  else
    value = T(json.AsNumber());
}
template <class T>
requires std::is_enum_v<T>
void ReadField(const Json& json, T& value) { value = T(json.AsInteger()); }
inline void ReadField(const Json& json, std::string& value) { value = json.AsText(); }
void ReadField(const Json& json, Vec2& value);   // [x, y]
void ReadField(const Json& json, Vec3& value);   // [x, y] or [x, y, z]
void ReadField(const Json& json, Color& value);  // "#RRGGBB", "#RRGGBBAA" or [r, g, b, a]
template <class T>
void ReadField(const Json& json, Ref<T>& value) {
  ReadReference(json, &value, [](void* field, Object& target) {
    auto& reference = *static_cast<Ref<T>*>(field);
    if constexpr (std::is_same_v<T, Object>)
      reference = target;
    else if (!(reference = target.template Get<T>()))
      throw std::runtime_error("refers to \"" + target.name + "\", which has no " +
                               std::string(ClassNameOf<T>()));
  });
}
template <class T>
requires requires(T value, class FieldVisitor& fields) { value.Fields(fields); }
void ReadField(const Json& json, T& value);  // a record that names its fields
template <class T>
void ReadField(const Json& json, std::vector<T>& value) {
  value.clear();
  value.resize(json.Size());
  for (size_t i = 0; i < value.size(); ++i) ReadField(json[int(i)], value[i]);
}

// After a copy: references into the copied subtree lead to the copies.
template <class T>
void Repoint(T&, const Copies&) {}
template <class T>
void Repoint(Ref<T>& value, const Copies& copies) {
  if (!value) return;
  if constexpr (std::is_same_v<T, Object>) {
    if (auto found = copies.find(value.Get()); found != copies.end()) value = found->second;
  } else if (Component* copy = CopyOf(*value, copies)) {
    value = dynamic_cast<T*>(copy);
  }
}
template <class T>
void Repoint(std::vector<T>& values, const Copies& copies) {
  for (auto& value : values) Repoint(value, copies);
}

// What can be done with a field without knowing its type.
struct FieldType {
  void (*read)(const Json& json, void* field);
  void (*copy)(const void* from, void* to);
  void (*repoint)(void* field, const Copies& copies);

  template <class T>
  static const FieldType& Of() {
    static constexpr FieldType type{
        [](const Json& json, void* field) { ReadField(json, *static_cast<T*>(field)); },
        [](const void* from, void* to) { *static_cast<T*>(to) = *static_cast<const T*>(from); },
        [](void* field, const Copies& copies) { Repoint(*static_cast<T*>(field), copies); }};
    return type;
  }
};

// Passed to a component's Fields function, which names its data once for scenes, clones and
// debugging:
//   void Fields(FieldVisitor& field) override { field("speed", speed); field("grid", grid); }
// A record whose members depend on each other gets an empty name and reads the whole component.
class FieldVisitor {
 public:
  template <class T>
  void operator()(const char* name, T& value) {
    Visit(name, &value, FieldType::Of<T>());
  }

 protected:
  ~FieldVisitor() = default;
  virtual void Visit(const char* name, void* field, const FieldType& type) = 0;
};

class FieldReader final : public FieldVisitor {
 public:
  explicit FieldReader(const Json& json) : json(json) {}

 private:
  void Visit(const char* name, void* field, const FieldType& type) override;
  Json json;
};

template <class T>
requires requires(T value, class FieldVisitor& fields) { value.Fields(fields); }
void ReadField(const Json& json, T& value) {
  FieldReader reader(json);
  value.Fields(reader);
}
