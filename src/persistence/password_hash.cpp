/*
 * Makes and checks salted Argon2id hashes of a base hash supplied by the caller. The stored text
 * carries its own cost and salt, so VerifyArgon2Hash can read them back through StoredHash and
 * repeat the computation, while Argon2NeedsRehash compares that cost with the current one.
 */
#include "persistence/password_hash.h"

#include <algorithm>
#include <array>
#include <mutex>
#include <span>
#include <vector>

#include "engine/digest.h"
#include "engine/numbers.h"
#include "engine/random.h"
#include "engine/text.h"

namespace {

// The order is iterations, memory in KB, parallelism. After a change here, older hashes still
// verify with their own cost but are reported by Argon2NeedsRehash.
constexpr Argon2Cost currentCost{2, 19456, 1};
constexpr size_t saltBytes = 16, hashBytes = 32;

using Bytes = std::vector<uint8_t>;

std::vector<std::string_view> Split(std::string_view text, char separator) {
  std::vector<std::string_view> pieces;
  for (size_t end; (end = text.find(separator)) != text.npos; text.remove_prefix(end + 1))
    pieces.push_back(text.substr(0, end));
  pieces.push_back(text);
  return pieces;
}

Bytes Decode(std::string_view field) {
  // Stored fields may lack padding: 16 bytes of salt take 22 characters and get "==" to reach 24.
  std::string padded(Trim(field));
  while (padded.size() % 4) padded += '=';
  return FromBase64(padded).value_or(Bytes());
}

// $argon2id$v=19$m=19456,t=2,p=1$salt$hash
struct StoredHash {
  StoredHash(std::string_view text, Argon2Cost missing) : cost(missing) {
    const auto pieces = Split(text, '$');
    // The leading $ yields an empty first piece, so five fields make six pieces. Other text leaves
    // salt and hash empty, which verification refuses.
    if (pieces.size() != 6 || pieces[1] != "argon2id") return;
    for (const auto item : Split(pieces[3], ',')) {
      const auto pair = Split(item, '=');
      if (pair.size() != 2) continue;
      const auto value = ParseNumber<unsigned>(pair[1]).value_or(0);
      if (pair[0] == "m") cost.memoryKb = value;
      if (pair[0] == "t") cost.iterations = value;
      if (pair[0] == "p") cost.parallelism = value;
    }
    salt = Decode(pieces[4]);
    hash = Decode(pieces[5]);
    known = true;
  }

  bool known = false;
  Argon2Cost cost;
  Bytes salt, hash;
};

// Each computation takes 19 MB and a core, so a burst of logins waits here in a row.
Bytes ComputeOneAtATime(std::string_view baseHash, std::span<const uint8_t> salt, Argon2Cost cost,
                        size_t length) {
  static std::mutex gate;
  std::lock_guard lock(gate);
  return Argon2id(baseHash, salt, cost, length);
}

}  // namespace

std::string ComputeArgon2Hash(std::string_view baseHash) {
  std::array<uint8_t, saltBytes> salt;
  // A fresh salt gives the same input a different text each time, so results can't be compared as
  // strings.
  FillSecure(salt);
  const auto hash = ComputeOneAtATime(baseHash, salt, currentCost, hashBytes);
  return Format("$argon2id$v=19$m={0},t={1},p={2}${3}${4}", currentCost.memoryKb,
                currentCost.iterations, currentCost.parallelism, ToBase64(salt), ToBase64(hash));
}

bool VerifyArgon2Hash(std::string_view baseHash, std::string_view stored) {
  const StoredHash expected(stored, currentCost);
  // The computed length follows the stored hash, so an empty one would leave nothing to compare.
  if (baseHash.empty() || expected.salt.empty() || expected.hash.empty()) return false;
  // A cost that can't be read was stored as 0 and is raised to the least that Argon2 accepts.
  const Argon2Cost cost{std::max(expected.cost.iterations, 1u),
                        std::max(expected.cost.memoryKb, 8u),
                        std::max(expected.cost.parallelism, 1u)};
  return EqualInConstantTime(ComputeOneAtATime(baseHash, expected.salt, cost, expected.hash.size()),
                             expected.hash);
}

bool Argon2NeedsRehash(std::string_view stored) {
  // Starting from zeros makes a missing parameter count as outdated.
  const StoredHash hash(stored, {0, 0, 0});
  return !hash.known || hash.cost.iterations != currentCost.iterations ||
         hash.cost.memoryKb != currentCost.memoryKb ||
         hash.cost.parallelism != currentCost.parallelism;
}

bool FixedTimeHexEquals(std::string_view a, std::string_view b) {
  const auto bytes = [](const std::string& text) {
    return std::span(reinterpret_cast<const uint8_t*>(text.data()), text.size());
  };
  // The lowered copies live until the end of the full expression, so the spans stay valid during
  // the comparison.
  return !a.empty() && EqualInConstantTime(bytes(ToLower(a)), bytes(ToLower(b)));
}
