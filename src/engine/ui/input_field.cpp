/*
 * Edits one line of UTF-8 text and mirrors it in a Text. Typed text and keys come in through Type
 * and Press; edits go through Replace, caret moves through MoveCaret, and both end in
 * ScrollToCaret. The caret and the anchor are byte offsets into the value that stand at the start
 * of a character, while the layout counts glyphs, so CaretX and CaretUnder translate between the
 * two. Focus opens an edit and EndEdit closes it.
 */
#include "engine/ui/input_field.h"

#include <algorithm>
#include <cmath>

#include "engine/draw/painter.h"
#include "engine/fields.h"
#include "engine/text.h"
#include "engine/ui/ui.h"
#include "engine/world.h"

static const Registered<InputField> registered;

static constexpr std::string_view kMask = "*";

void InputField::Fields(FieldVisitor& field) {
  Selectable::Fields(field);
  field("value", value);
  field("text", text);
  field("placeholder", placeholder);
  field("masked", masked);
  field("wholeNumber", wholeNumber);
  field("characterLimit", characterLimit);
  field("action", action);
}

void InputField::OnCreate() {
  FindPart(*this, "Text", text);
  FindPart(*this, "Placeholder", placeholder);
  if (text) {
    text->editor = *this;
    TextStyle style = text->Style();
    // With tags or wrapping, the glyphs would no longer match the characters one for one, which
    // CaretX and CaretUnder count on.
    style.tags = style.wrap = false;
    style.overflow = TextOverflow::Show;
    text->SetStyle(style);
  }
  Show();
}

// Ends the edit first, so that a field hidden while in use still puts the keyboard away and tells
// its listeners.
void InputField::OnDisable() {
  EndEdit();
  Selectable::OnDisable();
}

static size_t CharacterCount(std::string_view text) {
  size_t count = 0;
  for (; !text.empty(); ++count) TakeCharacter(text);
  return count;
}

void InputField::Show() {
  if (placeholder) placeholder->GetObject().SetActive(value.empty());
  if (!text) return;
  if (masked) {
    std::string stars;
    for (size_t i = CharacterCount(value); i-- > 0;) stars += kMask;
    text->SetText(stars);
  } else {
    text->SetText(value);
  }
}

// The cut comes before the comparison: a text that is too long but cuts down to the present value
// changes nothing and notifies nobody.
void InputField::SetText(std::string_view next, bool notify) {
  if (characterLimit > 0) next = CutToUtf16Length(next, size_t(characterLimit));
  if (value == next) return;
  value = next;
  caret = anchor = value.size();
  Show();
  if (focused) ScrollToCaret();
  if (notify) changed(value);
}

// May refuse, so a caller has to look at `focused` afterwards.
void InputField::Focus() {
  if (!IsInteractable() || !IsRunning()) return;
  Ui::Get().Select(&GetObject());
  focused = true;
  caret = anchor = value.size();
  Input::Get().ShowKeyboard(true);
  ScrollToCaret();
}

void InputField::EndEdit() {
  // The flag falls before the listeners run, so a second call, even from one of them, returns here
  // and `ended` fires once for each edit.
  if (!std::exchange(focused, false)) return;
  anchor = caret;
  if (text) text->scrolled = 0;
  Input::Get().ShowKeyboard(false);
  ended(value);
}

// Puts `with` in place of the bytes from `from` up to `to`; an empty `with` deletes them. Needs
// from <= to <= value.size().
void InputField::Replace(size_t from, size_t to, std::string_view with) {
  const std::string rest = value.substr(0, from) + value.substr(to);
  if (characterLimit > 0) {
    // What is replaced frees its room: with a limit of 10 and 8 units of which 3 are selected, 5
    // are used and 5 may come in. The comparison keeps the unsigned difference from wrapping
    // round.
    const size_t used = Utf16Length(rest), limit = size_t(characterLimit);
    with = CutToUtf16Length(with, limit > used ? limit - used : 0);
  }
  std::string next = rest.substr(0, from);
  next += with;
  next += rest.substr(from);
  // Set before the listeners run, so that a SetText from one of them has the last word on the
  // caret.
  caret = anchor = from + with.size();
  if (next != value) {
    value = std::move(next);
    Show();
    changed(value);
  }
  ScrollToCaret();
}

// Also takes pasted text. Line breaks and other control characters drop out, which keeps the value
// on one line; if nothing is left, the selection stays.
void InputField::Type(std::string_view typed) {
  const size_t from = std::min(caret, anchor), to = std::max(caret, anchor);
  std::string taken;
  while (!typed.empty()) {
    const std::string_view before = typed;
    const char32_t character = TakeCharacter(typed);
    if (character < ' ' || character == 0x7f) continue;
    if (wholeNumber && (character < '0' || character > '9')) continue;
    // Copies the bytes that TakeCharacter has just consumed, the difference of the two lengths.
    taken += before.substr(0, before.size() - typed.size());
  }
  if (!taken.empty()) Replace(from, to, taken);
}

// One character to the left or right.
static size_t PreviousIndex(const std::string& text, size_t at) {
  // Bytes of the form 10xxxxxx continue a character, so the step goes on to its first byte: behind
  // a two-byte "é" at the start, 2 leads to 1 and then to 0.
  if (at > 0) --at;
  while (at > 0 && (text[at] & 0xc0) == 0x80) --at;
  return at;
}
static size_t NextIndex(const std::string& text, size_t at) {
  if (at < text.size()) ++at;
  while (at < text.size() && (text[at] & 0xc0) == 0x80) ++at;
  return at;
}

void InputField::MoveCaret(size_t to, bool selecting) {
  caret = to;
  if (!selecting) anchor = to;
  ScrollToCaret();
}

void InputField::Copy() {
  const size_t from = std::min(caret, anchor);
  // Hidden text stays out of the clipboard, and without a selection the clipboard keeps what it
  // has.
  if (caret != anchor && !masked)
    Input::Get().SetClipboard(value.substr(from, std::max(caret, anchor) - from));
}

void InputField::Press(const Input::Event& event) {
  const int key = event.code;
  const bool shift = event.shift;
  const size_t from = std::min(caret, anchor), to = std::max(caret, anchor);
  if (event.control) {
    if (key == Key::A) {
      anchor = 0;
      MoveCaret(value.size(), true);
    }
    if (key == Key::A + ('c' - 'a') || key == Key::A + ('x' - 'a')) Copy();
    if (key == Key::A + ('x' - 'a')) Replace(from, to, "");
    if (key == Key::A + ('v' - 'a')) Type(Input::Get().Clipboard());
    return;
  }
  switch (key) {
    case Key::Backspace:
      return Replace(from == to ? PreviousIndex(value, from) : from, to, "");
    case Key::Delete:
      return Replace(from, from == to ? NextIndex(value, to) : to, "");
    case Key::Left:
      // Without shift, a selection collapses to its near end: with 2 to 5 selected, Left leads to
      // 2 and Right to 5.
      return MoveCaret(from != to && !shift ? from : PreviousIndex(value, caret), shift);
    case Key::Right:
      return MoveCaret(from != to && !shift ? to : NextIndex(value, caret), shift);
    case Key::Home:
    case Key::Up:
      return MoveCaret(0, shift);
    case Key::End:
    case Key::Down:
      return MoveCaret(value.size(), shift);
    case Key::Return:
    case Key::KeypadEnter: {
      const Ref<InputField> self = *this;  // a listener may end the field
      // Passes a copy, so that a listener may change the value and still read what was submitted.
      submitted(std::string(value));
      if (self) action(GetObject());
      if (self) EndEdit();
      return;
    }
    case Key::Escape:
      return EndEdit();
  }
}

// The text shows a character for a character, so their numbers lead from one to the other.
float InputField::CaretX(size_t at) {
  // Needs `text`. In "añb" the offset 3 lies behind two characters, so the left edge of the third
  // glyph counts; at the end it is the right edge of the last one. Stars work alike, one for each
  // character.
  const TextLayout& layout = text->Layout();
  const auto glyphs = layout.Glyphs();
  const size_t number = CharacterCount(std::string_view(value).substr(0, at));
  if (glyphs.empty()) return layout.TextBounds().x;
  return number < glyphs.size() ? glyphs[number].x : glyphs.back().x + glyphs.back().width;
}

size_t InputField::CaretUnder(Vec2 screen) {
  const float x = text->ToLayout(screen).x;
  size_t at = 0;
  for (const auto& glyph : text->Layout().Glyphs()) {
    // The middle of a glyph decides: for one at 10 with a width of 8, x = 13 puts the caret before
    // it and x = 15 behind it.
    if (x < glyph.x + glyph.width / 2) break;
    at = NextIndex(value, at);
  }
  return at;
}

// The text lies still while the caret moves inside the box.
void InputField::ScrollToCaret() {
  // Restarts the blinking, so the caret shows right after each move.
  shownSince = GetWorld().time;
  if (!text || GetWorld().headless) return;
  const float x = CaretX(caret), width = text->Layout().Box().x;
  const float end = CaretX(value.size()), start = std::min(CaretX(0), 0.f);
  float& scrolled = text->scrolled;
  // Keeps the caret, 2 wide, in the box: with a width of 100 and the caret at 150, a scroll of 0
  // becomes 52.
  scrolled = std::clamp(scrolled, x - width + 2, x);
  // Leaves no needless gap behind the text; one that fits goes back to its start.
  scrolled = std::clamp(scrolled, start, std::max(end - width + 2, start));
}

void InputField::OnPointerDown(const PointerEvent& event) {
  Selectable::OnPointerDown(event);
  if (event.button != PointerButton::Left) return;
  if (!text) return Focus();
  const size_t at = CaretUnder(event.position);  // before the focus scrolls to the end
  const float scrolled = text->scrolled;
  selectsAll = wholeNumber && !focused;  // or a 5 before the 0 would be a 50
  if (!focused) Focus();
  if (!focused) return;
  if (selectsAll) {
    // Focus has put the caret at the end, so this selects everything.
    anchor = 0;
    return;
  }
  // Focus scrolled to the end; going back keeps the clicked character under the pointer.
  text->scrolled = scrolled;
  MoveCaret(at, false);
}

void InputField::OnDrag(const PointerEvent& event) {
  if (focused && text && !selectsAll && event.button == PointerButton::Left)
    MoveCaret(CaretUnder(event.position), true);
}

void InputField::DrawCaret(Painter& painter, const Affine& place, const Color& shade) {
  if (!focused) return;
  const TextLayout& layout = text->Layout();
  const float height = layout.Ascender() - layout.Descender();
  // The alignments count row by row, three to a row, so this is 0 for top, 0.5 for middle and 1
  // for bottom. As y points up, a height of 20 in a box of 30 starts at 10, 5 or 0.
  const float down = float(int(layout.Style().align) / 3) / 2;
  const float bottom = (layout.Box().y - height) * (1 - down);
  const float from = CaretX(std::min(caret, anchor)), to = CaretX(std::max(caret, anchor));
  if (from != to) painter.Fill({from, bottom, to - from, height}, place, {0.45f, 0.6f, 0.8f, 0.5f});
  const double phase = std::fmod(GetWorld().time - shownSince, 1.0);
  if (phase < 0.5) painter.Fill({CaretX(caret), bottom, 2, height}, place, shade);
}
