#pragma once
#include <string>
#include <string_view>

// What the server keeps of a password: the Argon2id string of the base hash that the client made.
// Hashing is slow on purpose and is done for one login at a time; keep it off the main thread.

std::string ComputeArgon2Hash(std::string_view baseHash);
bool VerifyArgon2Hash(std::string_view baseHash, std::string_view stored);

// Whether a stored string was made with other parameters than new ones are.
bool Argon2NeedsRehash(std::string_view stored);

// Compares two texts of hexadecimal digits in any case, in constant time. Nothing equals an empty
// one.
bool FixedTimeHexEquals(std::string_view a, std::string_view b);
