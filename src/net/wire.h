#pragma once
#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "engine/digest.h"
#include "engine/vector.h"

// How values travel: in order, without names or tags. Writer and Reader know numbers, text, vectors
// and arrays; net/record.h adds plain aggregates. Any other type brings its own pair of functions:
//   void WriteValue(Writer& out, const Wind& wind) { out.WriteFixed(wind.strength); }
//   void ReadValue(Reader& in, Wind& wind) { wind.strength = in.ReadFixed<uint16_t>(); }

static_assert(std::endian::native == std::endian::little,
              "numbers are copied as they lie in memory");

// A value that cannot be sent, or bytes that no honest writer has written.
struct WireError : std::runtime_error {
  using runtime_error::runtime_error;
};

inline constexpr size_t longestText = 65534, longestArray = 16777216;

template <class T>
concept Number = std::is_arithmetic_v<T>;

namespace wire {
template <class T>
inline constexpr bool isArray = false;
template <class T>
inline constexpr bool isArray<std::vector<T>> = true;
template <class T>
inline constexpr bool isOptional = false;
template <class T>
inline constexpr bool isOptional<std::optional<T>> = true;
template <class T>
inline constexpr bool isByteBlock = false;
template <size_t N>
inline constexpr bool isByteBlock<std::array<uint8_t, N>> = true;
template <class T>
concept Text = std::is_convertible_v<const T&, std::string_view>;

// Size of a variable length number, told by its first byte.
constexpr size_t VariableSize(uint8_t first) {
  return first <= 240 ? 1 : first <= 248 ? 2 : first == 249 ? 3 : first - 246;
}
}  // namespace wire

class Writer {
 public:
  std::span<const uint8_t> Bytes() const { return bytes; }
  size_t Size() const { return bytes.size(); }
  // Forgets everything behind the first `size` bytes. The memory is kept for the next message.
  void Truncate(size_t size) { bytes.resize(std::min(size, bytes.size())); }
  void Clear() { bytes.clear(); }

  template <class T>
  void Write(const T& value) {
    if constexpr (std::is_enum_v<T>) {
      Write(std::underlying_type_t<T>(value));
    } else if constexpr (std::is_floating_point_v<T> || (Number<T> && sizeof(T) == 1)) {
      WriteFixed(value);
    } else if constexpr (std::is_integral_v<T> && std::is_signed_v<T>) {
      WriteVariable(uint64_t(int64_t(value)) << 1 ^ uint64_t(int64_t(value) >> 63));
    } else if constexpr (std::is_integral_v<T>) {
      WriteVariable(value);
    } else if constexpr (wire::Text<T>) {
      WriteText(value);
    } else if constexpr (wire::isArray<T>) {
      WriteArray(value);
    } else if constexpr (wire::isByteBlock<T>) {
      WriteBytes(value);
    } else if constexpr (wire::isOptional<T>) {
      if (value)
        Write(*value);
      else if constexpr (wire::Text<typename T::value_type>)
        WriteFixed(uint16_t(0));
      else {
        static_assert(wire::isArray<typename T::value_type>, "only text and arrays can be missing");
        WriteVariable(0);
      }
    } else {
      WriteValue(*this, value);
    }
  }

  template <Number T>
  void WriteFixed(T value) {
    std::memcpy(Grow(sizeof value), &value, sizeof value);
  }
  void WriteBytes(std::span<const uint8_t> data) {
    if (!data.empty()) std::memcpy(Grow(data.size()), data.data(), data.size());
  }
  void WriteVariable(uint64_t value);
  // Puts the length of what `write` writes in front of it. Reader::ReadBlock reads it.
  template <class F>
  void WriteBlock(F&& write) {
    size_t start = bytes.size();
    write();
    WriteLengthBefore(start);
  }

 private:
  uint8_t* Grow(size_t size) {
    bytes.resize(bytes.size() + size);
    return bytes.data() + bytes.size() - size;
  }
  void WriteText(std::string_view text);
  void WriteLengthBefore(size_t start);
  template <class T>
  void WriteArray(const std::vector<T>& items) {
    if (items.size() > longestArray) throw WireError("array too long to send");
    WriteVariable(items.size() + 1);
    if constexpr (std::is_same_v<T, uint8_t>)
      WriteBytes(items);
    else
      for (const T& item : items) Write(item);
  }

  std::vector<uint8_t> bytes;
};

// Reads what a Writer wrote and throws a WireError where the bytes cannot be that. Numbers from a
// client must also be finite.
class Reader {
 public:
  explicit Reader(std::span<const uint8_t> bytes, bool fromClient = false)
      : bytes(bytes), fromClient(fromClient) {}

  size_t BytesLeft() const { return bytes.size(); }

  template <class T>
  T Read() {
    T value{};
    Read(value);
    return value;
  }
  template <class T>
  void Read(T& value) {
    if constexpr (std::is_enum_v<T>) {
      value = T(Read<std::underlying_type_t<T>>());
    } else if constexpr (std::is_floating_point_v<T> || (Number<T> && sizeof(T) == 1)) {
      value = ReadFixed<T>();
    } else if constexpr (std::is_integral_v<T>) {
      uint64_t raw = ReadVariable();
      if (raw > std::make_unsigned_t<T>(-1)) throw WireError("number out of range");
      if constexpr (std::is_signed_v<T>)
        value = T(raw >> 1 ^ (~(raw & 1) + 1));
      else
        value = T(raw);
    } else if constexpr (std::is_same_v<T, std::string>) {
      if (!ReadText(value)) value.clear();
    } else if constexpr (wire::isArray<T>) {
      if (!ReadArray(value)) value.clear();
    } else if constexpr (wire::isByteBlock<T>) {
      std::memcpy(value.data(), ReadBytes(value.size()).data(), value.size());
    } else if constexpr (wire::isOptional<T>) {
      if (!value) value.emplace();
      bool present;
      if constexpr (wire::Text<typename T::value_type>)
        present = ReadText(*value);
      else
        present = ReadArray(*value);
      if (!present) value.reset();
    } else {
      ReadValue(*this, value);
    }
  }

  template <Number T>
  T ReadFixed() {
    if constexpr (std::is_same_v<T, bool>) {
      return ReadFixed<uint8_t>() != 0;  // a bool that holds 77 is undefined
    } else {
      T value;
      std::memcpy(&value, ReadBytes(sizeof value).data(), sizeof value);
      if constexpr (std::is_floating_point_v<T>)
        if (fromClient && !std::isfinite(value)) throw WireError("number is not finite");
      return value;
    }
  }
  // The bytes stay where they are: valid as long as the message itself.
  std::span<const uint8_t> ReadBytes(size_t size) {
    if (size > bytes.size()) throw WireError("message too short");
    auto taken = bytes.first(size);
    bytes = bytes.subspan(size);
    return taken;
  }
  uint64_t ReadVariable();
  Reader ReadBlock() { return Reader(ReadBytes(ReadVariable()), fromClient); }

 private:
  bool ReadText(std::string& text);
  template <class T>
  bool ReadArray(std::vector<T>& items) {
    uint64_t count = ReadVariable();
    if (count-- == 0) return false;
    if (count > longestArray || count > bytes.size())
      throw WireError("array longer than its message");
    items.clear();
    if constexpr (std::is_same_v<T, uint8_t>) {
      auto data = ReadBytes(count);
      items.assign(data.begin(), data.end());
    } else {
      // The count is only a claim: memory grows with the items that are really there.
      while (count-- > 0) items.push_back(Read<T>());
    }
    return true;
  }

  std::span<const uint8_t> bytes;
  bool fromClient;
};

inline void WriteValue(Writer& out, Vec2 v) { out.Write(v.x), out.Write(v.y); }
inline void WriteValue(Writer& out, Vec3 v) { out.Write(v.x), out.Write(v.y), out.Write(v.z); }
inline void WriteValue(Writer& out, Cell c) { out.Write(c.x), out.Write(c.y), out.Write(c.z); }
inline void WriteValue(Writer& out, const Guid& id) { out.Write(id.bytes); }
inline void ReadValue(Reader& in, Vec2& v) { in.Read(v.x), in.Read(v.y); }
inline void ReadValue(Reader& in, Vec3& v) { in.Read(v.x), in.Read(v.y), in.Read(v.z); }
inline void ReadValue(Reader& in, Cell& c) { in.Read(c.x), in.Read(c.y), in.Read(c.z); }
inline void ReadValue(Reader& in, Guid& id) { in.Read(id.bytes); }
