#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Files that artists and translators edit, asked for by a path without extension, such as
// "Projectiles/Blood/3". They stand below `resources` in the assets folder, templates below
// `templates`. Whatever is missing, or would lie outside these folders, is "none" and no error.
// Usable on any thread.

enum class ResourceKind { Text, Picture, Sound, Font, Template, SpriteSet };

// The resource's file, or an empty text. Asking again for a missing one costs only a look-up.
std::string FindResource(ResourceKind kind, std::string_view path);

std::optional<std::string> ReadResource(ResourceKind kind, std::string_view path);

// Paths of a folder's own resources, ordered by the number that all digits of a name form.
std::vector<std::string> ListResources(ResourceKind kind, std::string_view folder);

// The folder "assets" of the working directory, or else the nearest one at or above the program.
std::string AssetsFolder();
void SetAssetsFolder(std::string folder);
