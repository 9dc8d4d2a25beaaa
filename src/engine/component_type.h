#pragma once
#include <cstdint>
#include <string>
#include <string_view>

class Component;

// What the engine knows of a component's class: its name in scenes, how to make one, and which
// steps it overrides, so that a component costs nothing in a step that it doesn't have.
struct ComponentType {
  std::string name;
  uint32_t index;
  Component* (*make)();
  bool updates, lateUpdates;
  int startNumber, lateNumber;

  static const ComponentType* Find(std::string_view name);
  template <class T>
  static const ComponentType& Of();

 private:
  static const ComponentType& Add(ComponentType type);
};

// Makes a class known to scenes and templates, in its .cpp file:
//   static const Registered<ShipRouteMove> registered;
template <class T>
struct Registered {
  Registered() { ComponentType::Of<T>(); }
};

template <class T>
constexpr std::string_view ClassNameOf() {
  std::string_view signature = __PRETTY_FUNCTION__;  // "... [with T = Name; ...]"
  auto begin = signature.find("T = ") + 4;
  auto name = signature.substr(begin, signature.find_first_of(";]", begin) - begin);
  auto scope = name.rfind("::");
  return scope == name.npos ? name : name.substr(scope + 2);
}

// A class may set its place among the others:  static constexpr int startNumber = -100;
template <class T>
const ComponentType& ComponentType::Of() {
  static const ComponentType& type = [&]() -> const ComponentType& {
    ComponentType made{std::string(ClassNameOf<T>()), 0, nullptr, false, false, 0, 0};
    made.make = [] { return static_cast<Component*>(new T); };
    made.updates = !std::is_same_v<decltype(&T::OnUpdate), void (Component::*)()>;
    made.lateUpdates = !std::is_same_v<decltype(&T::OnLateUpdate), void (Component::*)()>;
    if constexpr (requires { T::startNumber; }) made.startNumber = T::startNumber;
    if constexpr (requires { T::lateNumber; }) made.lateNumber = T::lateNumber;
    return Add(std::move(made));
  }();
  return type;
}
