#pragma once
#include <string>

// A gain of gold or pearls that is too large or too fast to pass unseen. Events go into the table
// `admin_suspicions`, which an administration tool reads.
struct CurrencySuspicionEvent {
  int playerId = 0;
  std::string username;  // empty while the player is away
  std::string kind, currency;
  int amountDelta = 0, currentAmount = 0;
  std::string details;
};

// Stores the event, or keeps it until the world has a database.
void ReportCurrencySuspicion(CurrencySuspicionEvent event);
