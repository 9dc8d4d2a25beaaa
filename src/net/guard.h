#pragma once
#include "engine/signal.h"

// Runs code that may fail on its own account: what it throws is logged, and the caller goes on.
// False if it threw.
template <class F>
bool Guard(const Component* where, const char* step, F&& action) {
  try {
    action();
    return true;
  } catch (...) {
    ReportException(where, step);
    return false;
  }
}
