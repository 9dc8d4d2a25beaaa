#pragma once
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <variant>

// A user's settings: named whole numbers, numbers and texts, kept in one file or only in memory.
// A value is read back with the type it was set with; any other type reads as missing.
class KeyValueStore {
 public:
  KeyValueStore();  // in memory: for load-test clients and tests
  explicit KeyValueStore(std::string file);
  ~KeyValueStore();  // writes what was saved

  bool Has(std::string_view key) const { return values.find(key) != values.end(); }
  int GetInt(std::string_view key, int missing = 0) const;
  float GetFloat(std::string_view key, float missing = 0) const;
  std::string GetString(std::string_view key, std::string_view missing = "") const;

  void SetInt(std::string_view key, int value);
  void SetFloat(std::string_view key, float value);
  void SetString(std::string_view key, std::string_view value);
  void Delete(std::string_view key);

  // Asks for the file to be written; it costs nothing until the frame calls Flush at its end.
  void Save() { saveAsked = true; }

  // Writes the file in the background if a save was asked for.
  void Flush();

 private:
  using Value = std::variant<int, float, std::string>;
  class File;

  void Load();
  template <class T>
  const T* Find(std::string_view key) const;
  void Set(std::string_view key, Value value);
  std::string ToJson() const;

  std::map<std::string, Value, std::less<>> values;
  std::shared_ptr<File> file;  // none in memory
  bool saveAsked = false;
};

// The settings file of the user who runs the program.
std::string UserSettingsFile();
