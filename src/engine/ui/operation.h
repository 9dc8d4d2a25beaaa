#pragma once
#include <string>

#include "engine/world.h"

class Json;

// An operation of a component that scenes can name, in the component's .cpp file:
//   static const OfferedOperation login("LoginManager.Login", &LoginManager::Login);
// It runs on the nearest such component at or above the caller, else on the world's first.
struct OfferedOperation {
  using Run = std::function<void(Object& caller)>;

  template <class T>
  OfferedOperation(const char* name, void (T::*operation)()) {
    Add(name, [operation](Object& caller) {
      T* target = caller.GetAbove<T>();
      if (!target) target = caller.GetWorld().FindFirst<T>(true);
      if (target) (target->*operation)();
    });
  }

 private:
  static void Add(const char* name, Run run);
};

// The operation that a scene named, or none. A name that nobody offers is an error of the scene.
struct NamedOperation {
  const OfferedOperation::Run* run = nullptr;
  void operator()(Object& caller) const {
    if (run) (*run)(caller);
  }
};
void ReadField(const Json& json, NamedOperation& operation);
