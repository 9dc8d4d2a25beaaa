/*
 * Gives the folder set by SetAssetRoot while that is not empty, else one that is searched for once
 * and then kept.
 */
#include "engine/assets.h"

#include <cstdlib>

static std::filesystem::path chosenRoot;
void SetAssetRoot(std::filesystem::path root) { chosenRoot = std::move(root); }

const std::filesystem::path& AssetRoot() {
  if (!chosenRoot.empty()) return chosenRoot;
  // Runs at the first call that needs it; later changes to the environment or working directory
  // have no effect.
  static const std::filesystem::path root = [] {
    namespace fs = std::filesystem;
    if (const char* chosen = std::getenv("TIDEWAKE_ASSETS")) return fs::path(chosen);
    std::error_code error;
    if (fs::is_directory("assets", error)) return fs::path("assets");
    // The topmost folder is its own parent, which ends the climb. An unreadable link gives an
    // empty path, which also equals its parent, so the loop is skipped.
    for (fs::path at = fs::read_symlink("/proc/self/exe", error); at != at.parent_path();
         at = at.parent_path())
      if (fs::is_directory(at / "assets", error)) return at / "assets";
    return fs::path("assets");
  }();
  return root;
}
