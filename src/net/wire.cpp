/*
 * Packs integers into one to nine bytes, the first of which tells the size, and puts a two-byte
 * length before texts.
 */
#include "net/wire.h"

namespace {
using VariableBytes = std::array<uint8_t, 9>;

// Small numbers, by far the most frequent, take one byte.
size_t EncodeVariable(uint64_t value, VariableBytes& out) {
  if (value <= 240) {
    out[0] = uint8_t(value);
    return 1;
  }
  if (value <= 2287) {
    // 1000 becomes 243, 248: 760 / 256 is 2, and the second byte keeps the remaining 248. Reading
    // gives 240 + 256 * 2 + 248.
    out[0] = uint8_t(241 + (value - 240) / 256);
    out[1] = uint8_t(value - 240);
    return 2;
  }
  if (value <= 67823) {
    out[0] = 249;
    out[1] = uint8_t((value - 2288) / 256);
    out[2] = uint8_t(value - 2288);
    return 3;
  }
  size_t size = std::max<size_t>(3, (std::bit_width(value) + 7) / 8);
  // First bytes 250 to 255 announce 3 to 8 more, lowest first.
  out[0] = uint8_t(247 + size);
  std::memcpy(&out[1], &value, size);
  return 1 + size;
}
}  // namespace

void Writer::WriteVariable(uint64_t value) {
  VariableBytes encoded;
  WriteBytes(std::span(encoded).first(EncodeVariable(value, encoded)));
}

void Writer::WriteLengthBefore(size_t start) {
  VariableBytes encoded;
  size_t size = EncodeVariable(bytes.size() - start, encoded);
  // Inserted afterwards, as the prefix's own size depends on the finished length.
  bytes.insert(bytes.begin() + start, encoded.begin(), encoded.begin() + size);
}

void Writer::WriteText(std::string_view text) {
  if (text.size() > longestText) throw WireError("text too long to send");
  // One is added because 0 marks a missing text; longestText keeps the sum within 16 bits.
  WriteFixed(uint16_t(text.size() + 1));
  WriteBytes({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}

uint64_t Reader::ReadVariable() {
  uint8_t first = ReadFixed<uint8_t>();
  auto rest = ReadBytes(wire::VariableSize(first) - 1);
  if (first <= 240) return first;
  if (first <= 248) return 240 + 256 * (first - 241) + rest[0];
  if (first == 249) return 2288 + 256 * rest[0] + rest[1];
  uint64_t value = 0;
  std::memcpy(&value, rest.data(), rest.size());
  return value;
}

bool Reader::ReadText(std::string& text) {
  uint16_t size = ReadFixed<uint16_t>();
  // `text` stays untouched here; Read then clears it or resets the optional.
  if (size == 0) return false;
  auto data = ReadBytes(size - 1);
  text.assign(data.begin(), data.end());
  return true;
}
