#pragma once
#include <filesystem>

// The folder that holds scenes, templates and resources: TIDEWAKE_ASSETS, else `assets` in the
// working directory or in one above the program's own.
const std::filesystem::path& AssetRoot();
void SetAssetRoot(std::filesystem::path root);  // for tests; empty = the usual one again
