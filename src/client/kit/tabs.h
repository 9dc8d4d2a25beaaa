#pragma once
#include <vector>

#include "engine/component.h"
#include "engine/signal.h"

class Button;
class Object;

// Buttons of which one is chosen, each with a page that only it shows. In scenes:
//   "Tabs": {"buttons": ["TabSearch", "TabCreate"], "pages": ["SearchContent", "CreateContent"]}
// Without pages the code that listens changes what is seen.
class Tabs : public Component {
 public:
  Signal<int> chosen;  // also when it was already

  int Current() const { return current; }
  void Choose(int tab);
  void Offer(int tab, bool isOffered);  // whether its button is there

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;

 private:
  void Show();

  std::vector<Ref<Button>> buttons;
  std::vector<Ref<Object>> pages;
  int current = 0;
};
