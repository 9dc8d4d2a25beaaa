/*
 * Translates labels and remembers, by object id, the English source and the text last shown. Code
 * passes text through T, TLines or Show; labels that came with a scene are found by ApplyToOpenUi,
 * which runs on a change of language and twice after a scene has loaded. IsByPlayer keeps names
 * and chat out of this. OnUpdate looks regularly for an old wording and replaces it. The one
 * instance of a world is made on demand and outlives its scenes.
 */
#include "client/shell/localization_manager.h"

#include <algorithm>
#include <regex>

#include "engine/scene.h"
#include "engine/text.h"
#include "engine/ui/input_field.h"
#include "engine/ui/text.h"
#include "engine/world.h"

static const Registered<LocalizationManager> registered;
static const StartupFunction bootstrap(StartupFunction::BeforeScene, 0, [] {
  if (!World::Current().headless) LocalizationManager::EnsureExists();
});

namespace {
constexpr char languageKey[] = "language";

bool ContainsOneOf(std::string_view text, std::initializer_list<const char*> parts) {
  return std::ranges::any_of(parts, [&](auto part) { return ContainsIgnoreCase(text, part); });
}
bool IsOneOf(std::string_view text, std::initializer_list<const char*> others) {
  return std::ranges::any_of(others, [&](auto other) { return EqualsIgnoreCase(text, other); });
}

bool IsNameCaption(std::string_view text) {
  return IsOneOf(
      text, {"USERNAME:", "NOM:", "NOME:", "NAZWA:", "BENUTZERNAME:", "KULLANICI ADI:", "EMRI:"});
}
bool IsNameLabel(std::string_view text) {
  return IsOneOf(text,
                 {"Username", "Nom", "Nome", "Nazwa", "Benutzername", "Kullanici adi", "Emri"});
}

bool IsAmongPlayers(std::string_view name) {
  return ContainsOneOf(name, {"Chat", "Guild", "HallOfFame", "BattlePoints", "Leaderboard",
                              "ShipOverview", "CombatTarget", "Spy"});
}

// Whether a player wrote it: a name, a chat line, something being typed.
bool IsByPlayer(const Text& label) {
  const Object& object = label.GetObject();
  if (EqualsIgnoreCase(object.name, "ChatHistory")) return true;
  // Only the label that holds the typed text counts. Other labels below the same field can still
  // be translated.
  if (auto* field = object.GetAbove<InputField>(); field && field->text == &label) return true;

  const std::string text = SingleSpaced(label.GetText());
  // Must come before the tests by object name: a label whose object is called "Username" may hold
  // just the caption, which has to be translated.
  if (IsNameCaption(text) || IsNameLabel(text) || IsOneOf(text, {"Player", "Name"})) return false;
  if (ContainsOneOf(object.name, {"PlayerName", "Username", "SenderName", "HighestName"}))
    return true;
  // These object names are too common to prove anything alone. They count only if the object, a
  // parent or one of their components belongs to a place where players are listed.
  const bool isName = IsOneOf(object.name, {"NameText", "Name"});
  for (const Object* at = &object; at; at = at->Parent()) {
    if (isName && IsAmongPlayers(at->name)) return true;
    for (auto& component : at->Components()) {
      if (component->ClassName() == "PlayerNameDisplay") return true;
      if (isName && IsAmongPlayers(component->ClassName())) return true;
    }
  }
  return false;
}

// The English text behind old wordings.
std::string SourceOf(const std::string& shown) {
  const std::string text = SingleSpaced(shown);
  if (EqualsIgnoreCase(text, "Pirate Dem")) return "Pirates";
  if (IsNameCaption(text)) return "USERNAME:";
  if (IsNameLabel(text)) return "Username";
  return shown;
}
}  // namespace

static const PerWorld<Ref<LocalizationManager>> instance;

LocalizationManager& LocalizationManager::EnsureExists() {
  if (!*instance) {
    Object& object = World::Current().Create("LocalizationManager");
    object.survivesSceneChange = true;
    *instance = object.Add<LocalizationManager>();
  }
  return **instance;
}

std::string LocalizationManager::T(std::string_view text) {
  // Returns before EnsureExists, so a headless world doesn't get a manager through this call.
  if (World::Current().headless || text.empty()) return std::string(text);
  return EnsureExists().translations.Translate(text);
}

std::string LocalizationManager::TLines(std::string_view text) {
  if (World::Current().headless || text.empty()) return std::string(text);
  return EnsureExists().translations.TranslateLines(text);
}

void LocalizationManager::Show(Text& label, std::string_view text) {
  if (World::Current().headless) return label.SetText(text);
  Label& known = EnsureExists().labels[label.GetObject().id];
  // Both must match. If other code has written on the label since, the same source is put on it
  // again.
  if (known.source == text && known.shown == label.GetText()) return;
  label.SetText(TLines(text));
  known = {std::string(text), label.GetText()};
}

void LocalizationManager::RefreshOpenUi() {
  if (!World::Current().headless) EnsureExists().ApplyToOpenUi();
}

void LocalizationManager::OnCreate() {
  SetLanguage(GetWorld().settings.GetString(languageKey, "en"), false);
  GetWorld().sceneLoaded.Add(*this, [this] { Start(RefreshNewScene()); });
}

// The start-up code of a scene adds labels of its own.
Routine LocalizationManager::RefreshNewScene() {
  ApplyToOpenUi();
  // The second pass two frames later catches what start-up code has added by then.
  co_await NextFrame{};
  co_await NextFrame{};
  ApplyToOpenUi();
}

void LocalizationManager::SetLanguage(std::string_view code, bool save) {
  currentLanguage = Translations::NormalizeLanguageCode(code);
  // Must precede ApplyToOpenUi, which translates with what is loaded here.
  translations.Load(currentLanguage);
  if (save) {
    GetWorld().settings.SetString(languageKey, currentLanguage);
    GetWorld().settings.Save();
  }
  ApplyToOpenUi();
}

void LocalizationManager::ApplyToOpenUi() {
  // Records are moved into a new map as their labels are found, so those of destroyed objects drop
  // out.
  std::unordered_map<uint32_t, Label> open;
  GetWorld().ForEach<Text>(
      [&](Text& text) {
        const uint32_t id = text.GetObject().id;
        const auto known = labels.find(id);
        // A label still showing what was recorded for it is known to be ours, even if its name
        // looks like that of a player's text.
        const bool isShown = known != labels.end() && known->second.shown == text.GetText();
        if (text.GetText().empty() || (!isShown && IsByPlayer(text))) return;
        Apply(text, open[id] = std::move(labels[id]));
      },
      true);
  labels = std::move(open);
}

void LocalizationManager::Apply(Text& text, Label& label) {
  const std::string& current = text.GetText();
  // The source stays while the label shows its last translation or the English itself; anything
  // else is new text. With source "Pirates" and "Piraten" shown, a change to French translates
  // "Pirates", not the German word.
  if (label.source.empty() || (current != label.shown && current != label.source))
    label.source = SourceOf(current);
  label.shown = translations.TranslateLines(label.source);
  text.SetText(label.shown);
}

void LocalizationManager::OnUpdate() {
  if (GetWorld().time < nextScrub) return;
  nextScrub = GetWorld().time + 0.15;
  ScrubOldLabels();
}

void LocalizationManager::ScrubOldLabels() {
  GetWorld().ForEach<Text>(
      [&](Text& text) {
        const std::string& shown = text.GetText();
        // A cheap test that spares most labels the regular expression.
        if (!ContainsIgnoreCase(shown, "Pirate") || !ContainsIgnoreCase(shown, "Dem")) return;
        if (shown.find(writtenBegins) != shown.npos) return;
        static const std::regex oldWording(R"(\bPirate\s+Dem\b)", std::regex::icase);
        const std::string source = std::regex_replace(shown, oldWording, "Pirates");
        // Both words may occur without forming the old wording, as in "Demolish 3 Pirates"; then
        // nothing was replaced.
        if (source == shown || IsByPlayer(text)) return;
        const std::string& pirates = translations.Translate("Pirates");
        text.SetText(std::regex_replace(shown, oldWording, pirates));
        // Recorded with its English source, so that the next change of language translates it
        // properly.
        labels[text.GetObject().id] = {source, text.GetText()};
      },
      true);
}
