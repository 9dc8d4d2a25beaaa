#pragma once
#include <array>
#include <compare>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Digests, password hashes and the ids made from them. They need no world and run on any thread.

std::array<uint8_t, 32> Sha256(std::string_view text);
std::array<uint8_t, 16> Md5(std::string_view text);

struct Argon2Cost {
  uint32_t iterations, memoryKb, parallelism;
};
// The Argon2id hash of a password, `length` bytes. Slow on purpose: keep it off the main thread.
// Throws std::runtime_error for parameters that the function refuses.
std::vector<uint8_t> Argon2id(std::string_view password, std::span<const uint8_t> salt,
                              Argon2Cost cost, size_t length);

// Takes the same time wherever the first difference stands.
bool EqualInConstantTime(std::span<const uint8_t> a, std::span<const uint8_t> b);

std::string ToHex(std::span<const uint8_t> bytes);  // lower case
std::string ToBase64(std::span<const uint8_t> bytes);
std::optional<std::vector<uint8_t>> FromBase64(std::string_view text);  // padded standard form

// A 128-bit id; all zero means none.
struct Guid {
  std::array<uint8_t, 16> bytes{};

  explicit operator bool() const { return *this != Guid{}; }
  auto operator<=>(const Guid&) const = default;

  // The usual text form, which writes the bytes of the first three groups in reverse:
  // 18b8556d... reads 6d55b818-...
  std::string ToText() const;
};

template <>
struct std::hash<Guid> {
  size_t operator()(const Guid& id) const noexcept {
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(id.bytes.data()), 16});
  }
};
