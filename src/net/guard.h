#pragma once
#include "engine/signal.h"

// Runs foreign code: whatever it throws is logged, and the caller goes on.
template <class F>
void Guard(const Component* where, const char* step, F&& action) {
  try {
    action();
  } catch (...) {
    ReportException(where, step);
  }
}
