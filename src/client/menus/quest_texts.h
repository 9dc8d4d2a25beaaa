#pragma once
#include <string>

#include "engine/draw/sprite.h"

struct QuestData;
struct QuestProgress;

// What dialog and log tell about a quest on parchment, in the player's language.
namespace QuestTexts {
std::string Coloured(const char* color, std::string_view text);
inline constexpr char green[] = "#2C6A22", red[] = "#9C2B18", amber[] = "#8C4A00";

// A line for each objective; full ones are green.
std::string Objectives(const QuestData& quest, const QuestProgress& progress);

// The captain of a map, or the picture at another path if the map has none.
Sprite Captain(const std::string& mapId, const std::string& otherPath);
}  // namespace QuestTexts
