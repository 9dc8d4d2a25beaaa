#pragma once
#include <string>
#include <string_view>

class Deal;

// Codes that operators put into the database, each with a list of rewards. Every player may claim a
// code once, while it is valid, until it has been claimed often enough.

struct VoucherClaim {
  bool isGranted = false;  // the claim stands, even if none of its rewards could be granted
  std::string message;     // for the player
};

std::string NormalizeVoucherCode(std::string_view typed);

// Gives the player the rewards of a normalized code, or throws a Refusal.
VoucherClaim TryClaimVoucher(Deal& deal, int playerId, const std::string& code);
