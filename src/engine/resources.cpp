/*
 * Turns resource paths into files below the assets folder, and remembers each answer, including
 * that a file is missing. FindResource checks the path, tries the extensions of its kind and keeps
 * the result in the store; ReadResource builds on it, while ListResources reads the folder anew
 * each time. One mutex guards the assets folder and the remembered answers, and it is not held
 * during the search for a resource on disk.
 */
#include "engine/resources.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <mutex>
#include <utility>

#include "engine/numbers.h"
#include "engine/text.h"

namespace fs = std::filesystem;

namespace {
struct KindFiles {
  const char* folder;
  std::vector<const char*> extensions;
};
// Indexed by the enum's value, so the rows must stay in the order of ResourceKind, and
// Store::found needs as many maps as there are kinds.
const KindFiles& FilesOf(ResourceKind kind) {
  static const KindFiles files[] = {
      {"/resources/", {".txt"}},         {"/resources/", {".png", ".jpg"}},
      {"/resources/", {".ogg", ".wav"}}, {"/resources/", {".ttf", ".otf"}},
      {"/templates/", {".json"}},        {"/resources/", {".json"}},
  };
  return files[size_t(kind)];
}

struct Store {
  std::mutex mutex;
  std::string assets;
  std::map<std::string, std::string, std::less<>> found[6];  // missing ones with an empty file
};
Store& GetStore() {
  static Store store;
  return store;
}

// If the link to the program cannot be read, its path is empty, the climb is skipped and the plain
// relative name remains.
std::string FindAssetsFolder() {
  std::error_code error;
  if (fs::is_directory("assets", error)) return "assets";
  fs::path program = fs::read_symlink("/proc/self/exe", error);
  for (fs::path folder = program.parent_path(); !folder.empty(); folder = folder.parent_path()) {
    if (fs::is_directory(folder / "assets", error)) return folder / "assets";
    // The parent of the root is the root itself, so the climb would not end without this.
    if (folder == folder.root_path()) break;
  }
  return "assets";
}

// Each part between slashes must be a real name: "a/b" passes, while "/a", "a//b", "a/" and
// "a/../b" fail. The view's length of 2 is given so that the zero byte counts among the refused
// characters.
bool StaysInside(std::string_view path) {
  if (path.empty() || path.find_first_of(std::string_view("\\\0", 2)) != path.npos) return false;
  while (true) {
    size_t end = std::min(path.find('/'), path.size());
    std::string_view part = path.substr(0, end);
    if (part.empty() || part == "." || part == "..") return false;
    if (end == path.size()) return true;
    path.remove_prefix(end + 1);
  }
}

// Joins the digits wherever they stand: "hit2_03" gives 203. A name for which ParseNumber yields
// nothing counts as 0.
int NumberOf(std::string_view name) {
  std::string digits;
  std::copy_if(name.begin(), name.end(), std::back_inserter(digits),
               [](char c) { return c >= '0' && c <= '9'; });
  return ParseNumber<int>(digits).value_or(0);
}
}  // namespace

std::string AssetsFolder() {
  Store& store = GetStore();
  std::lock_guard lock(store.mutex);
  if (store.assets.empty()) store.assets = FindAssetsFolder();
  return store.assets;
}

void SetAssetsFolder(std::string folder) {
  Store& store = GetStore();
  std::lock_guard lock(store.mutex);
  store.assets = std::move(folder);
  // What was found or missed in the old folder says nothing about the new one.
  for (auto& files : store.found) files.clear();
}

std::string FindResource(ResourceKind kind, std::string_view path) {
  Store& store = GetStore();
  auto& found = store.found[size_t(kind)];
  {
    // Released before the search, because AssetsFolder locks the same mutex, which must not be
    // locked twice by one thread.
    std::lock_guard lock(store.mutex);
    if (auto known = found.find(path); known != found.end()) return known->second;
  }
  std::string file;
  if (StaysInside(path)) {
    std::string start = Concat(AssetsFolder(), FilesOf(kind).folder, path);
    std::error_code error;
    // The order of the extensions decides: a .png hides a .jpg of the same name.
    for (const char* extension : FilesOf(kind).extensions) {
      if (!fs::is_regular_file(start + extension, error)) continue;
      file = start + extension;
      break;
    }
  }
  std::lock_guard lock(store.mutex);
  // Another thread may have stored the same path meanwhile; emplace then keeps the earlier entry.
  found.emplace(path, file);
  return file;
}

std::optional<std::string> ReadResource(ResourceKind kind, std::string_view path) {
  std::string file = FindResource(kind, path);
  if (file.empty()) return {};
  std::ifstream stream(file, std::ios::binary);
  if (!stream) return {};
  return std::string(std::istreambuf_iterator<char>(stream), {});
}

std::vector<std::string> ListResources(ResourceKind kind, std::string_view folder) {
  // StaysInside would refuse the empty part after a closing slash.
  if (folder.ends_with('/')) folder.remove_suffix(1);
  if (!StaysInside(folder)) return {};
  std::vector<std::pair<int, std::string>> numbered;
  std::error_code error;
  const auto& [root, extensions] = FilesOf(kind);
  for (auto& entry : fs::directory_iterator(Concat(AssetsFolder(), root, folder), error)) {
    const fs::path& file = entry.path();
    if (std::find(extensions.begin(), extensions.end(), file.extension()) == extensions.end())
      continue;
    std::string name = file.stem();
    numbered.emplace_back(NumberOf(name), Concat(folder, '/', name));
  }
  // Pairs compare by number first, so "2" comes before "10"; equal numbers fall back to the order
  // of the paths.
  std::sort(numbered.begin(), numbered.end());
  std::vector<std::string> paths;
  for (auto& [number, path] : numbered) paths.push_back(std::move(path));
  return paths;
}
