/*
 * Keeps settings in a map and mirrors them to a JSON file. Loading happens once, on construction;
 * setters change only the map. Save sets a flag, and Flush then turns the map into text on the
 * calling thread and hands it to a worker. The File object is shared with that worker, so it can
 * outlive the store, and its two locks keep writes in order.
 */
#include "engine/key_value_store.h"

#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <mutex>
#include <nlohmann/json.hpp>
#include <optional>
#include <utility>

#include "engine/log.h"
#include "engine/process.h"
#include "engine/worker_pool.h"

namespace {
// The old file stays whole until the new one is safely on the disk. Each writer has a temporary
// file of its own, for the player may have started the game twice.
bool ReplaceFile(const std::string& path, std::string_view text) {
  // The temporary file sits beside the target because rename replaces a file in one step only
  // within one file system.
  std::string temporary = path + ".XXXXXX";
  int file = mkstemp(temporary.data());
  if (file < 0) return false;
  // The content must reach the disk before the rename, or a power cut could leave the new name on
  // an incomplete file.
  bool written = write(file, text.data(), text.size()) == ssize_t(text.size()) && fsync(file) == 0;
  // close comes first in the condition so that it runs even after a failed write.
  written = close(file) == 0 && written;
  if (written && rename(temporary.c_str(), path.c_str()) == 0) return true;
  // unlink may overwrite errno, which the caller still needs for its warning.
  int error = errno;
  unlink(temporary.c_str());
  errno = error;
  return false;
}
}  // namespace

// Waiting for the disk would be felt in the game, so a worker writes; the newest content wins.
class KeyValueStore::File {
 public:
  explicit File(std::string path) : path(std::move(path)) {}

  // Takes only the content lock, which is never held during disk work, so the game does not wait
  // for a write in progress.
  void SetContent(std::string text) {
    std::lock_guard lock(contentMutex);
    content = std::move(text);
  }

  void Write() {
    // Held until the file is replaced, so an older text cannot land on top of a newer one.
    std::lock_guard oneWriter(writeMutex);
    std::optional<std::string> text;
    {
      std::lock_guard lock(contentMutex);
      // Taking the text out leaves nothing for later calls. If two flushes come before the worker
      // runs, the first Write stores the second text and the second Write does nothing.
      text = std::exchange(content, {});
    }
    if (text && !ReplaceFile(path, *text))
      LogWarning("Cannot write ", path, ": ", std::strerror(errno));
  }

  const std::string path;

 private:
  std::mutex writeMutex, contentMutex;
  std::optional<std::string> content;
};

KeyValueStore::KeyValueStore() = default;
KeyValueStore::KeyValueStore(std::string path) : file(std::make_shared<File>(std::move(path))) {
  Load();
}

KeyValueStore::~KeyValueStore() {
  if (!file) return;
  if (saveAsked) file->SetContent(ToJson());
  // Writes here whatever no worker has picked up yet, and waits on the write lock if one is at
  // work.
  file->Write();
}

void KeyValueStore::Load() {
  std::ifstream stream(file->path);
  if (!stream) return;
  // With exceptions turned off, broken JSON yields a discarded value, which the object check below
  // rejects.
  auto json = nlohmann::json::parse(stream, nullptr, false);
  if (!json.is_object()) {
    LogWarning("Ignoring ", file->path, ": it holds no settings");
    return;
  }
  // Entries of other kinds, such as bools, null and nested objects, are skipped, so the next
  // written file no longer has them.
  for (auto& [key, value] : json.items()) {
    if (value.is_number_float())
      values[key] = value.get<float>();
    else if (value.is_number_integer())
      values[key] = value.get<int>();
    else if (value.is_string())
      values[key] = value.get<std::string>();
  }
}

template <class T>
const T* KeyValueStore::Find(std::string_view key) const {
  auto found = values.find(key);
  // get_if gives null for another type, so a wrong type and an absent key look alike to the
  // getters.
  return found == values.end() ? nullptr : std::get_if<T>(&found->second);
}

int KeyValueStore::GetInt(std::string_view key, int missing) const {
  auto* value = Find<int>(key);
  return value ? *value : missing;
}

float KeyValueStore::GetFloat(std::string_view key, float missing) const {
  auto* value = Find<float>(key);
  return value ? *value : missing;
}

std::string KeyValueStore::GetString(std::string_view key, std::string_view missing) const {
  auto* value = Find<std::string>(key);
  return value ? *value : std::string(missing);
}

void KeyValueStore::SetInt(std::string_view key, int value) { Set(key, value); }
void KeyValueStore::SetFloat(std::string_view key, float value) { Set(key, value); }
void KeyValueStore::SetString(std::string_view key, std::string_view value) {
  Set(key, std::string(value));
}
void KeyValueStore::Set(std::string_view key, Value value) {
  values.insert_or_assign(std::string(key), std::move(value));
}

void KeyValueStore::Delete(std::string_view key) {
  if (auto found = values.find(key); found != values.end()) values.erase(found);
}

void KeyValueStore::Flush() {
  if (!std::exchange(saveAsked, false) || !file) return;
  file->SetContent(ToJson());
  // The task holds the File and not the store, which may be destroyed before the task runs.
  Workers().Run([file = file] { file->Write(); });
}

std::string KeyValueStore::ToJson() const {
  // An explicit object makes an empty store write {} instead of null, which Load would reject.
  auto json = nlohmann::json::object();
  for (auto& [key, value] : values) std::visit([&](auto& plain) { json[key] = plain; }, value);
  // Text that is not valid UTF-8 gets replacement characters; by default dump would throw.
  return json.dump(2, ' ', false, nlohmann::json::error_handler_t::replace) + "\n";
}

std::string UserSettingsFile() { return ConfigDirectory() + "/settings.json"; }
