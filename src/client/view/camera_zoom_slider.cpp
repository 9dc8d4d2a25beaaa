/*
 * Keeps the chosen zoom level apart from the camera's present size. The slider changes and saves
 * the level; OnUpdate eases the camera towards it and then has the camera's controller fit the
 * result to the sea. At start the size is set directly, so the first view does not glide.
 */
#include "client/view/camera_zoom_slider.h"

#include <algorithm>
#include <cmath>

#include "client/view/camera_wasd_return_to_ship.h"
#include "client/view/viewport_frame_controller.h"
#include "engine/draw/camera.h"
#include "engine/fields.h"
#include "engine/input.h"
#include "engine/ui/value_controls.h"
#include "engine/world.h"

static const Registered<CameraZoomSlider> registered;
static constexpr const char* levelKey = "CameraZoomLevel";

void CameraZoomSlider::Fields(FieldVisitor& field) {
  field("minZoom", minZoom);
  field("maxZoom", maxZoom);
  field("startZoom", startZoom);
  field("zoomSpeed", zoomSpeed);
}

void CameraZoomSlider::OnStart() {
  const KeyValueStore& settings = GetWorld().settings;
  // On large screens, ships begin larger.
  const float usual = startZoom / std::max(Input::Get().ScreenSize().y / 1080, 1.f);
  // A saved level wins over the usual one. On a screen 2160 high the usual level is 7 / 2 = 3.5;
  // on one 4320 high, 1.75 is raised to minZoom.
  targetZoom = std::clamp(settings.GetFloat(levelKey, usual), minZoom, maxZoom);
  camera = Camera::Main();
  if (camera) camera->halfHeight = targetZoom * ViewportFrameController::ViewportScale();
  if (auto* slider = Get<Slider>()) {
    // Range and value are set before the handler is added, so setting up the slider cannot save a
    // level that the player never chose.
    slider->SetRange(minZoom, maxZoom);
    slider->SetValue(targetZoom);
    slider->changed.Add(*this, [this](float value) { OnSliderChanged(value); });
  }
}

void CameraZoomSlider::OnUpdate() {
  if (!camera) return;
  float& size = camera->halfHeight;
  const float wanted = targetZoom * ViewportFrameController::ViewportScale();
  if (std::abs(size - wanted) <= 1e-6f * wanted) return;
  // The cap keeps a long frame from overshooting: 0.3 seconds at speed 5 would be 1.5 times the
  // way.
  size += (wanted - size) * std::min(float(GetWorld().deltaTime) * zoomSpeed, 1.f);
  // Easing alone only creeps closer, so the last thousandth is skipped.
  if (std::abs(size - wanted) <= 0.001f) size = wanted;
  if (auto* controller = camera->Get<CameraWASD_ReturnToShip>()) controller->ClampCamera();
}

void CameraZoomSlider::OnSliderChanged(float value) {
  targetZoom = value;
  GetWorld().settings.SetFloat(levelKey, value);
  GetWorld().settings.Save();
}
