#pragma once
#include <cstdint>
#include <string_view>

#include "engine/component_type.h"
#include "net/wire.h"

// A message is any plain aggregate: send it, and install a function that handles it on the other
// side. Include net/record.h beside its definition.

// The first byte of everything that travels.
enum class PacketKind : uint8_t { Message, Spawn, Remove, Changes, Call };

constexpr uint32_t MessageIdOf(std::string_view name) {
  uint32_t hash = 2166136261u;
  for (char letter : name) hash = (hash ^ uint8_t(letter)) * 16777619u;
  return hash;
}

// Both sides tell message types apart by an id made from the name. Two types with the same id end
// the program before it starts.
uint32_t NewMessageId(std::string_view name);
template <class M>
struct MessageType {
  static inline const uint32_t id = NewMessageId(ClassNameOf<M>());
};

// The bytes stay valid until `scratch` is used again.
template <class M>
std::span<const uint8_t> EncodeMessage(Writer& scratch, const M& message) {
  scratch.Clear();
  scratch.Write(PacketKind::Message);
  scratch.WriteFixed(MessageType<M>::id);
  scratch.Write(message);
  return scratch.Bytes();
}
