/*
 * Links each button to its index and keeps the chosen one in current, from which Show derives the
 * marked button and the one active page. Listeners of chosen hear of it after that.
 */
#include "client/kit/tabs.h"

#include "client/kit/element.h"
#include "engine/fields.h"
#include "engine/ui/selectable.h"

static const Registered<Tabs> registered;

void Tabs::Fields(FieldVisitor& field) {
  field("buttons", buttons);
  field("pages", pages);
}

void Tabs::OnCreate() {
  for (int tab = 0; tab < int(buttons.size()); ++tab)
    buttons[size_t(tab)]->clicked.Add(*this, [this, tab] { Choose(tab); });
  // Not Choose: the first tab appears without a signal.
  Show();
}

void Tabs::Choose(int tab) {
  current = tab;
  Show();
  chosen(tab);
}

void Tabs::Offer(int tab, bool isOffered) {
  buttons[size_t(tab)]->GetObject().SetActive(isOffered);
}

void Tabs::Show() {
  for (int tab = 0; tab < int(buttons.size()); ++tab)
    Element(buttons[size_t(tab)]->GetObject()).Select(tab == current);
  for (int page = 0; page < int(pages.size()); ++page)
    pages[size_t(page)]->SetActive(page == current);
}
