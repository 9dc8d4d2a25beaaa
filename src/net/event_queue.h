#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "net/transport.h"

// What is to happen, or has happened, on many connections, in order. Emptying it keeps the memory.
class EventQueue {
 public:
  enum class Kind : uint8_t { Open, Message, Close };
  using Bytes = std::span<const uint8_t>;
  struct Event {
    ConnectionId connection;
    Kind kind;
    Channel channel;
    size_t start, size;
  };

  void AddMessage(std::span<const ConnectionId> connections, Channel channel, Bytes message) {
    if (connections.empty()) return;
    for (ConnectionId connection : connections)
      events.push_back({connection, Kind::Message, channel, bytes.size(), message.size()});
    bytes.insert(bytes.end(), message.begin(), message.end());
  }
  void Add(Kind kind, ConnectionId connection, const std::string& text) {
    events.push_back({connection, kind, Channel::Reliable, bytes.size(), text.size()});
    bytes.insert(bytes.end(), text.begin(), text.end());
  }
  // Puts everything behind what the other queue holds.
  void MoveTo(EventQueue& other) {
    if (other.IsEmpty()) {
      std::swap(*this, other);
      return;
    }
    for (Event event : events) {
      event.start += other.bytes.size();
      other.events.push_back(event);
    }
    other.bytes.insert(other.bytes.end(), bytes.begin(), bytes.end());
    Clear();
  }
  void Clear() { events.clear(), bytes.clear(), next = 0; }

  // The next event to deal with. After the last one the queue is empty.
  const Event* Next() {
    if (next < events.size()) return &events[next++];
    Clear();
    return nullptr;
  }
  bool IsEmpty() const { return events.empty(); }
  Bytes Message(const Event& event) const { return Bytes(bytes).subspan(event.start, event.size); }
  std::string Text(const Event& event) const {
    return {bytes.begin() + event.start, bytes.begin() + event.start + event.size};
  }

 private:
  std::vector<Event> events;
  std::vector<uint8_t> bytes;
  size_t next = 0;
};
