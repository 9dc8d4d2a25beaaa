#pragma once
#include <vector>

#include "engine/signal.h"
#include "net/net_component.h"

// A list of numbers or records that the server edits and the observers of its object receive. Only
// the edits travel, and what was edited in one frame arrives together.
template <class T>
class SyncedList final : public NetField {
 public:
  explicit SyncedList(NetComponent* owner) : NetField(*owner) {}

  // On clients, after edits have arrived and all fields of the object are up to date.
  Signal<> changed;

  size_t Size() const { return items.size(); }
  bool IsEmpty() const { return items.empty(); }
  const T& operator[](size_t index) const { return items.at(index); }
  auto begin() const { return items.begin(); }
  auto end() const { return items.end(); }
  const std::vector<T>& Items() const { return items; }

  void Add(const T& item) { Insert(items.size(), item); }
  void Insert(size_t index, const T& item) { Edit(EditKind::Insert, index, &item); }
  void Set(size_t index, const T& item) { Edit(EditKind::Set, index, &item); }
  void RemoveAt(size_t index) { Edit(EditKind::Remove, index, nullptr); }
  void Clear() {
    if (!items.empty()) Edit(EditKind::Clear, 0, nullptr);
  }
  // Makes the list equal to another one. Only the places that differ travel.
  void Assign(const std::vector<T>& next) {
    while (items.size() > next.size()) RemoveAt(items.size() - 1);
    for (size_t i = 0; i < next.size(); ++i)
      if (i == items.size())
        Add(next[i]);
      else if (!(items[i] == next[i]))
        Set(i, next[i]);
  }

 private:
  enum class EditKind : uint8_t { Insert, Set, Remove, Clear };

  void Apply(EditKind kind, size_t index, const T* item) {
    if (kind != EditKind::Clear && index >= items.size() + (kind == EditKind::Insert))
      throw std::out_of_range("no such place in the list");
    const auto place = items.begin() + ptrdiff_t(index);
    switch (kind) {
      case EditKind::Insert:
        items.insert(place, *item);
        break;
      case EditKind::Set:
        *place = *item;
        break;
      case EditKind::Remove:
        items.erase(place);
        break;
      case EditKind::Clear:
        items.clear();
        break;
    }
  }

  void Edit(EditKind kind, size_t index, const T* item) {
    Apply(kind, index, item);
    ++editCount;
    if (!IsSending()) return;
    edits.Write(kind);
    edits.Write(uint32_t(index));
    if (item) edits.Write(items[index]);  // `item` may have been one of the list's own
    ++waitingEdits;
    MarkChanged();
  }

  void WriteState(Writer& out) const override {
    out.Write(editCount);
    out.Write(items);
  }
  void ReadState(Reader& in) override {
    in.Read(editCount);
    isHookDue |= !items.empty();
    in.Read(items);
    isHookDue |= !items.empty();
  }

  void WriteChange(Writer& out) const override {
    out.Write(editCount - waitingEdits);
    out.Write(waitingEdits);
    out.WriteBytes(edits.Bytes());
  }
  void ForgetChange() override {
    edits.Clear();
    waitingEdits = 0;
  }
  void ReadChange(Reader& in) override {
    uint32_t number = in.Read<uint32_t>();
    for (uint32_t left = in.Read<uint32_t>(); left > 0; --left) {
      const auto kind = in.Read<EditKind>();
      const uint32_t index = in.Read<uint32_t>();
      T item{};
      if (kind == EditKind::Insert || kind == EditKind::Set) in.Read(item);
      // A state that was sent in between already holds the older edits.
      if (number++ != editCount) continue;
      ++editCount;
      Apply(kind, index, &item);
      isHookDue = true;
    }
  }
  void RunHook() override {
    if (std::exchange(isHookDue, false)) changed();
  }

  std::vector<T> items;
  uint32_t editCount = 0, waitingEdits = 0;
  Writer edits;  // those that wait for the next send
  bool isHookDue = false;
};
