#pragma once
#include "client/shell/remembered_logins.h"
#include "engine/component.h"
#include "engine/signal.h"

// The remembered logins as a list to pick from. The first row of its "Content" is the pattern.
class SavedLoginList : public Component {
 public:
  RememberedLogins logins;
  Signal<const SavedLogin&> picked, removed;

  void Refresh();

 private:
  void AddRow(Object& pattern, const SavedLogin& login);
  void Remove(const SavedLogin& login);
};
