#pragma once
#include <string>

#include "client/kit/rows.h"

class Window;

// The log of what happened to the player: what the notices told, each with its time, the newest
// first. Texts are English; names in them are marked with AsWritten.
class LookbookUI : public Component {
 public:
  static void LogLoot(const std::string& text);
  static void LogAnnouncement(const std::string& text);

  void Toggle();

  void OnCreate() override;

 private:
  struct Entry {
    size_t number;
    std::string time, text;
    bool operator==(const Entry&) const = default;
  };
  struct List {
    std::vector<Entry> entries;
    Rows<Entry> rows;
    void Show() { rows.Show(entries); }
  };
  static void Add(List LookbookUI::*list, const std::string& text);

  List announcements, loot;
  size_t entryCount = 0;
  Ref<Window> window;
};
