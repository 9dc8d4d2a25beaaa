/*
 * Builds a joystick from two tinted circles and turns a finger's place on it into a deflection
 * that others poll through CameraMove. MobileJoystickDrag on the base hands pointer events to its
 * owner, where BeginJoystick notes the finger, UpdateJoystick follows it and EndJoystick lets go.
 * OnUpdate hides the base and drops the finger while a window covers it.
 */
#include "client/view/mobile_hud_controls.h"

#include <algorithm>

#include "client/hud/pinned_to_corner.h"
#include "client/kit/window.h"
#include "client/shell/ui_configurator.h"
#include "engine/draw/texture.h"
#include "engine/input.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"
#include "engine/world.h"

static const Registered<MobileHudControls> registered;

static constexpr float baseSize = 130, knobSize = 54;  // in units of the canvas
static constexpr Vec2 fromCorner{170, 185};

static Sprite Circle() {
  constexpr int size = 64;
  auto texture = Texture::Create(size, size);
  auto pixels = texture->EditPixels();
  for (int y = 0; y < size; ++y)
    for (int x = 0; x < size; ++x) {
      const float distance = Distance({float(x), float(y)}, {31.5f, 31.5f});
      // The middle of 64 pixels lies at 31.5. The opacity falls from 1 to 0 within one pixel to
      // smooth the rim: at distance 31.5 it is 0.72, from 32.22 on it is 0.
      pixels[size_t(y * size + x)] = Color{1, 1, 1, std::clamp(32.22f - distance, 0.f, 1.f)};
    }
  return Sprite(texture);
}

static RectTransform& AddCircle(Object& parent, const char* name, const Sprite& circle, float size,
                                float opacity) {
  Object& object = parent.GetWorld().Create(name, &parent);
  auto& image = object.Add<Image>();
  image.sprite = circle;
  image.color = {0, 0, 0, opacity};
  auto& place = object.GetOrAdd<RectTransform>();
  place.SetSizeDelta({size, size});
  return place;
}

// Without a joystick in the world this is zero, so callers need not ask whether there is one.
Vec2 MobileHudControls::CameraMove() {
  const auto* controls = World::Current().FindFirst<MobileHudControls>();
  return controls ? controls->deflection : Vec2();
}

Rect MobileHudControls::Place() {
  const auto* controls = World::Current().FindFirst<MobileHudControls>();
  return controls ? controls->base->ScreenBounds() : Rect();
}

void MobileHudControls::OnCreate() {
  Object& hud = GetWorld().Create("MobileHudControls", &GetObject());
  auto& canvas = hud.Add<Canvas>();
  canvas.order = 15;  // with the HUD, behind all windows
  canvas.insideSafeArea = true;
  const Sprite circle = Circle();
  base = AddCircle(hud, "MobileJoystickBase", circle, baseSize, 0.38f);
  base->GetObject().Add<MobileJoystickDrag>().owner = *this;
  knob = AddCircle(base->GetObject(), "Knob", circle, knobSize, 0.72f);
  // Pointers pass through the knob, so a press on it reaches the base, which has the
  // MobileJoystickDrag.
  knob->Get<Image>()->pointerTarget = false;
  base->SetAnchors({0, 0});
  base->SetAnchoredPosition(fromCorner);
  base->GetObject().Add<PinnedToCorner>();  // larger, it would reach the chat
}

void MobileHudControls::OnUpdate() {
  // Who arranges his HUD sees what he can't cover.
  const bool isFree = UIConfigurator::IsActive() || !Window::LiesOver(base->ScreenBounds());
  // Only the base is switched off, not this component's own object, so OnUpdate goes on running
  // and can show it again. Letting go resets the finger, so a drag begun before the window came
  // has no effect afterwards.
  base->GetObject().SetActive(isFree);
  if (!isFree) LetGo();
}

void MobileHudControls::OnDisable() { deflection = {}; }

void MobileHudControls::BeginJoystick(const PointerEvent& event) {
  // A later press simply replaces the number, after which events of the former finger fail the
  // comparison in UpdateJoystick and EndJoystick.
  finger = event.pointer;
  UpdateJoystick(event);
}

void MobileHudControls::UpdateJoystick(const PointerEvent& event) {
  if (event.pointer != finger) return;
  constexpr float radius = baseSize / 2;
  // The radius is 65, so a finger 39 to the right and 52 up gives (0.6, 0.8), just length 1.
  // Farther out the direction stays and the length is cut to 1, which keeps the knob's middle on
  // the rim.
  deflection = base->ToLocal(event.position) / radius;
  if (const float length = deflection.Length(); length > 1) deflection = deflection / length;
  knob->SetAnchoredPosition(deflection * radius);
}

void MobileHudControls::EndJoystick(const PointerEvent& event) {
  if (event.pointer == finger) LetGo();
}

void MobileHudControls::LetGo() {
  finger.reset();
  deflection = {};
  knob->SetAnchoredPosition({});
}

void MobileJoystickDrag::OnPointerDown(const PointerEvent& event) {
  if (owner) owner->BeginJoystick(event);
}
void MobileJoystickDrag::OnPointerUp(const PointerEvent& event) {
  if (owner) owner->EndJoystick(event);
}
void MobileJoystickDrag::OnDrag(const PointerEvent& event) {
  if (owner) owner->UpdateJoystick(event);
}
