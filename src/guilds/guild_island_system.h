#pragma once
#include "engine/component.h"

// Who owns the guild islands, and how strong their towers are.
class GuildIslandSystem : public Component {};
