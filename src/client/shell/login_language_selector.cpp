/*
 * Binds the language list of the login panel to the languages known here. EnsureExists finds a
 * selector or makes one from the template, then BindExistingUi adds missing rows, places them and
 * connects the clicks. Picking a row hands the code to LocalizationManager, which saves it, and
 * RefreshLabel then reads the current language back to mark its row.
 */
#include "client/shell/login_language_selector.h"

#include "client/kit/way_inside.h"
#include "client/shell/flag_pictures.h"
#include "client/shell/localization_manager.h"
#include "client/shell/login_manager.h"
#include "engine/input.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "engine/world.h"

static const Registered<LoginLanguageSelector> registered;

namespace {
struct Language {
  const char *code, *name;
};
// The order here is the order of the rows. The code also forms the row's object name, by which
// BindExistingUi and RefreshLabel find it.
constexpr Language languages[] = {{"en", "English"},   {"it", "Italiano"}, {"de", "Deutsch"},
                                  {"fr", "Francais"},  {"tr", "Turkce"},   {"br", "Brasil"},
                                  {"pt", "Portugues"}, {"pl", "Polski"},   {"es", "Espanol"}};
constexpr float rowHeight = 25;
constexpr float scaleForFinger = 2.5f;

void Listen(Object& button, LoginLanguageSelector& selector, std::function<void()> action) {
  auto& clicked = button.Get<Button>()->clicked;
  // BindExistingUi may run again on the same selector. Without this, one click would toggle the
  // list twice and leave it as it was.
  clicked.RemoveAll();
  clicked.Add(selector, std::move(action));
}
}  // namespace

void LoginLanguageSelector::EnsureExists() {
  World& world = World::Current();
  auto* selector = world.FindFirst<LoginLanguageSelector>(true);
  if (!selector) {
    Object* panel = LoginManager::FindInScene("LOGIN/REGISTERSYSTEM");
    Object* layout = world.Template("language_selector");
    // Without a login panel or a template there is nothing to bind, and the scene goes without a
    // selector.
    if (!panel || !layout) return;
    selector = world.Instantiate(*layout, panel).Get<LoginLanguageSelector>();
  }
  selector->BindExistingUi();
}

void LoginLanguageSelector::OnUpdate() {
  auto& place = *Get<RectTransform>();
  place.SetScreenPosition(place.ScreenPosition() +
                          WayInside(place.ScreenBounds(), Input::Get().SafeArea()));
}

void LoginLanguageSelector::BindExistingUi() {
  // Sets the scale instead of multiplying it, so binding again doesn't enlarge it further.
  if (Input::Get().IsMobile()) GetObject().SetLocalScale({scaleForFinger, scaleForFinger, 1});
  Object* list = GetObject().Child("LanguageList");
  Listen(*GetObject().Child("CurrentLanguage"), *this, [this] { ToggleList(); });
  for (size_t i = 0; i < std::size(languages); ++i) {
    const auto [code, name] = languages[i];
    const std::string rowName = std::string("Language_") + code;
    Object* row = list->Child(rowName);
    // A row that the scene already holds keeps its own flag and text.
    if (!row) {
      row = &GetWorld().Instantiate(*GetWorld().Template("language_row"), list);
      row->name = rowName;
      row->Child("Flag")->Get<Image>()->sprite = GetFlagSprite(code);
      row->Child("Text")->Get<Text>()->SetText(name);
    }
    // Rows hang down from the top edge: the third, with i = 2, stands at -3 - 50 = -53. The nine
    // rows need a frame of 4 + 225 = 229.
    row->Get<RectTransform>()->SetAnchoredPosition({0, -3 - rowHeight * float(i)});
    Listen(*row, *this, [this, code = std::string(code)] { SetLanguage(code); });
  }
  auto* frame = list->Get<RectTransform>();
  frame->SetSizeDelta({frame->SizeDelta().x, 4 + rowHeight * float(std::size(languages))});
  RefreshLabel();
}

void LoginLanguageSelector::ToggleList() {
  Object* list = GetObject().Child("LanguageList");
  list->SetActive(!list->IsActiveSelf());
}

void LoginLanguageSelector::SetLanguage(const std::string& code) {
  // Must come before RefreshLabel, which asks the manager for the current language.
  LocalizationManager::EnsureExists().SetLanguage(code, true);
  ToggleList();
  RefreshLabel();
}

void LoginLanguageSelector::RefreshLabel() {
  const std::string& current = LocalizationManager::EnsureExists().CurrentLanguage();
  for (auto [code, name] : languages) {
    const bool isSelected = code == current;
    // Expects a row for each language, so BindExistingUi calls this only after its loop.
    Object* row = GetObject().Child(std::string("LanguageList/Language_") + code);
    row->Get<Image>()->color =
        isSelected ? Color{0.16f, 0.12f, 0.025f, 0.96f} : Color{0.035f, 0.031f, 0.018f, 0.78f};
    row->Get<Outline>()->color =
        isSelected ? Color{0.95f, 0.7f, 0.05f, 0.75f} : Color{0.35f, 0.25f, 0.02f, 0.35f};
    // If the current code isn't in the table, no row is marked and the label keeps its former name
    // and flag.
    if (!isSelected) continue;
    GetObject().Child("CurrentLanguage/Label")->Get<Text>()->SetText(name);
    GetObject().Child("CurrentLanguage/Flag")->Get<Image>()->sprite = GetFlagSprite(code);
  }
}
