/*
 * Wraps an object that may be missing, so that calls can be chained without checks. Each setter
 * acts only if the object or the component it needs is there, and returns the element either way.
 * Looking up a part by name logs one that is missing and gives an empty element.
 */
#include "client/kit/element.h"

#include "client/shell/localization_manager.h"
#include "engine/log.h"
#include "engine/text.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"

Element Element::operator()(std::string_view name) const {
  if (!object) return nullptr;
  Object* part = object->FindBelow(name);
  if (!part) LogError("The scene's \"", object->name, "\" lacks \"", name, "\"");
  return part;
}

const Element& Element::Say(std::string_view english) const {
  if (Text* text = Get<Text>()) LocalizationManager::Show(*text, english);
  return *this;
}

const Element& Element::Write(std::string_view written) const {
  // Not translated, unlike the text in Say.
  if (Text* text = Get<Text>()) text->SetText(AsWritten(written));
  return *this;
}

const Element& Element::Picture(const Sprite& sprite) const {
  if (Image* image = Get<Image>()) {
    image->sprite = sprite;
    // Without a sprite the image is switched off; a later one switches it on again.
    image->SetEnabled(bool(sprite));
  }
  return *this;
}

const Element& Element::Click(Component& owner, std::function<void()> action) const {
  if (Button* button = Get<Button>()) {
    // A new action replaces all earlier ones, other owners' included, so setting it twice does not
    // make one click act twice.
    button->clicked.RemoveAll();
    button->clicked.Add(owner, std::move(action));
  }
  return *this;
}

const Element& Element::Hint(std::function<Tip()> tip) const {
  if (object) object->GetOrAdd<Tooltip>().SetTip(std::move(tip));
  return *this;
}

const Element& Element::Allow(bool isAllowed) const {
  if (Selectable* control = Get<Selectable>()) control->interactable = isAllowed;
  return *this;
}

const Element& Element::Show(bool isShown) const {
  if (object) object->SetActive(isShown);
  return *this;
}

const Element& Element::Select(bool isSelected) const {
  // A missing mark is passed over without a log entry.
  if (Object* mark = object ? object->Child("Selected") : nullptr) mark->SetActive(isSelected);
  return *this;
}
