#pragma once
#include <concepts>
#include <iosfwd>
#include <string>
#include <type_traits>

#include "net/net_component.h"

class Json;

// A value that the server sets and the observers of its object receive: a bool, number, text or
// vector. It is read and assigned like the value itself; assigning an equal one costs a comparison.
//
//   Synced<int> hp{this, 100, &PlayerHealth::OnHpChanged};
//
// The hook, void OnHpChanged(const int& before, const int& now), runs on clients only, once all
// fields of the object have arrived. A client may write its own copy; the next value from the
// server replaces it.
template <class T>
class Synced final : public NetField {
 public:
  explicit Synced(NetComponent* owner, T initial = {}) : NetField(*owner), value(initial) {}
  template <class C>
  Synced(NetComponent* owner, T initial, void (C::*hook)(const T& before, const T& now))
      : NetField(*owner), value(initial), hook(static_cast<Hook>(hook)) {}

  const T& Get() const { return value; }
  operator const T&() const { return value; }
  const T* operator->() const { return &value; }

  Synced& operator=(const T& next) {
    if (!(value == next)) {
      value = next;
      MarkChanged();
    }
    return *this;
  }
  Synced& operator=(const Synced& other) { return *this = other.value; }
  Synced& operator+=(const T& more) { return *this = T(value + more); }
  Synced& operator-=(const T& less) { return *this = T(value - less); }

  // Numbers compare by themselves.
  bool operator==(const T& other) const requires(!std::is_arithmetic_v<T>) {
    return value == other;
  }

 private:
  using Hook = void (NetComponent::*)(const T&, const T&);

  void WriteState(Writer& out) const override { out.Write(value); }
  void WriteChange(Writer& out) const override { out.Write(value); }
  void ReadState(Reader& in) override { ReadChange(in); }
  void ReadChange(Reader& in) override {
    if (!hook) return in.Read(value);
    T next{};
    in.Read(next);
    if (next == value) return;
    if (!isHookDue) before = std::move(value);
    value = std::move(next);
    isHookDue = true;
  }
  void RunHook() override {
    if (!isHookDue) return;
    isHookDue = false;
    (owner.*hook)(before, value);
  }

  T value, before{};
  Hook hook = nullptr;
  bool isHookDue = false;
};

// Numbers print by themselves.
template <std::same_as<std::string> T>
std::ostream& operator<<(std::ostream& out, const Synced<T>& text) {
  return out << text.Get();
}

// Scenes set the value like a plain field.
template <class T>
void ReadField(const Json& json, Synced<T>& field) {
  T value = field;
  ReadField(json, value);
  field = value;
}
