/*
 * Wraps OpenSSL, Argon2 and libsodium in functions on standard containers that keep nothing
 * between calls. A digest or password hash that the library refuses ends in an exception, while
 * undecodable Base64 gives an empty optional.
 */
#include "engine/digest.h"

#include <argon2.h>
#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <sodium.h>
#include <sys/mman.h>

#include <stdexcept>

namespace {
// The size must be the digest length of the given kind, since EVP_Digest writes that many bytes
// without being told how much room there is.
template <size_t size>
std::array<uint8_t, size> Digest(std::string_view text, const EVP_MD* kind) {
  std::array<uint8_t, size> digest;
  if (EVP_Digest(text.data(), text.size(), digest.data(), nullptr, kind, nullptr) != 1)
    throw std::runtime_error("the system refuses a digest");
  return digest;
}
}  // namespace

std::array<uint8_t, 32> Sha256(std::string_view text) { return Digest<32>(text, EVP_sha256()); }
std::array<uint8_t, 16> Md5(std::string_view text) { return Digest<16>(text, EVP_md5()); }

std::vector<uint8_t> Argon2id(std::string_view password, std::span<const uint8_t> salt,
                              Argon2Cost cost, size_t length) {
  std::vector<uint8_t> hash(length);
  // The context wants pointers to mutable bytes. Its flags stay zero, so Argon2 does not wipe the
  // password and the caller's text is unchanged.
  auto bytes = [](auto* data) { return reinterpret_cast<uint8_t*>(const_cast<char*>(data)); };
  argon2_context context{};
  context.out = hash.data();
  context.outlen = uint32_t(length);
  context.pwd = bytes(password.data());
  context.pwdlen = uint32_t(password.size());
  context.salt = const_cast<uint8_t*>(salt.data());
  context.saltlen = uint32_t(salt.size());
  context.t_cost = cost.iterations;
  context.m_cost = cost.memoryKb;
  context.lanes = context.threads = cost.parallelism;
  context.version = ARGON2_VERSION_13;
  // From the system and back to it: the heap would keep 19 MB for each thread that ever got here.
  context.allocate_cbk = [](uint8_t** memory, size_t size) -> int {
    // mmap reports failure as MAP_FAILED, not null. Argon2 looks for null, and its error becomes
    // the exception below.
    void* got = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    *memory = got == MAP_FAILED ? nullptr : static_cast<uint8_t*>(got);
    return *memory ? ARGON2_OK : ARGON2_MEMORY_ALLOCATION_ERROR;
  };
  context.free_cbk = [](uint8_t* memory, size_t size) { munmap(memory, size); };
  if (int error = argon2id_ctx(&context)) throw std::runtime_error(argon2_error_message(error));
  return hash;
}

bool EqualInConstantTime(std::span<const uint8_t> a, std::span<const uint8_t> b) {
  return a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}

std::string ToHex(std::span<const uint8_t> bytes) {
  std::string text;
  for (uint8_t byte : bytes) {
    text += "0123456789abcdef"[byte >> 4];
    text += "0123456789abcdef"[byte & 15];
  }
  return text;
}

std::string ToBase64(std::span<const uint8_t> bytes) {
  // The length counts a closing zero: 3 bytes need 5 characters here and leave 4 in the result.
  std::string text(sodium_base64_ENCODED_LEN(bytes.size(), sodium_base64_VARIANT_ORIGINAL), 0);
  sodium_bin2base64(text.data(), text.size(), bytes.data(), bytes.size(),
                    sodium_base64_VARIANT_ORIGINAL);
  text.pop_back();  // its closing zero
  return text;
}

std::optional<std::vector<uint8_t>> FromBase64(std::string_view text) {
  std::vector<uint8_t> bytes(text.size());  // more than it needs
  if (text.empty()) return bytes;
  size_t size = 0;
  // With no ignored characters and no end pointer given, a space, a line break or anything left
  // over makes the whole text fail.
  if (sodium_base642bin(bytes.data(), bytes.size(), text.data(), text.size(), nullptr, &size,
                        nullptr, sodium_base64_VARIANT_ORIGINAL) != 0)
    return {};
  bytes.resize(size);
  return bytes;
}

std::string Guid::ToText() const {
  std::string text;
  // Each -1 stands for a hyphen, which gives groups of 8, 4, 4, 4 and 12 digits, 36 characters in
  // all.
  for (int at : {3, 2, 1, 0, -1, 5, 4, -1, 7, 6, -1, 8, 9, -1, 10, 11, 12, 13, 14, 15})
    text += at < 0 ? "-" : ToHex({&bytes[size_t(at)], 1});
  return text;
}
