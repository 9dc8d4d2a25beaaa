#include "client/view/coordinate_hud_overlay.h"

#include "engine/fields.h"

static const Registered<CoordinateHUD_Overlay> registered;

void CoordinateHUD_Overlay::Fields(FieldVisitor& field) {
  field("seaTopLeftAnchor", seaTopLeftAnchor);
  field("cellSize", cellSize);
}
