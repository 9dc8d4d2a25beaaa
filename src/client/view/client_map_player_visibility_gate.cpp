/*
 * Hides a ship by scaling it to nothing, and again in each late update in case something else has
 * scaled it since.
 */
#include "client/view/client_map_player_visibility_gate.h"

#include "engine/object.h"

void ClientMapPlayerVisibilityGate::SetHiddenByMap(bool hidden) {
  // Hiding twice would otherwise store the zero scale as the one to restore.
  if (hidden == isHidden) return;
  isHidden = hidden;
  if (hidden) visibleScale = GetObject().LocalScale();
  GetObject().SetLocalScale(hidden ? Vec3() : visibleScale);
}

void ClientMapPlayerVisibilityGate::OnLateUpdate() {
  if (isHidden) GetObject().SetLocalScale({});
}
