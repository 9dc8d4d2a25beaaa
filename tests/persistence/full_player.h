/*
 * Fills and compares a PlayerState member by member through Boost.PFR, so a member added later
 * takes part without a change here. One running counter supplies the numbers and texts, so that
 * two members that were swapped show up too.
 */
#pragma once
#include <gtest/gtest.h>

#include <boost/pfr.hpp>

#include "engine/text.h"
#include "persistence/player_state.h"

template <class T>
void FillWithNew(T& value, int& last) {
  if constexpr (std::is_same_v<T, bool>) {
    value = !value;
  } else if constexpr (std::is_arithmetic_v<T>) {
    // With last at 100 an int becomes 101 and a double 10000000101.5. In types of more than four
    // bytes the large part reveals a cut to 32 bits, and the half reveals a lost fraction.
    value = T((sizeof(T) > 4 ? 1e10 : 0) + ++last + 0.5);
  } else if constexpr (std::is_same_v<T, std::string>) {
    value = Concat("text ", ++last);
  } else if constexpr (requires { value.resize(2); }) {
    // Strings can be resized too, so they must be caught before this branch. Two entries also show
    // whether more than the first one is kept.
    value.resize(2);
    for (auto& item : value) FillWithNew(item, last);
  } else {
    boost::pfr::for_each_field(value, [&](auto& field) { FillWithNew(field, last); });
  }
}

// One who has nothing as a new player has it, whatever the members of PlayerState are.
inline PlayerState FullPlayer() {
  PlayerState player;
  int last = 100;
  FillWithNew(player, last);
  return player;
}

inline void ExpectSame(const PlayerState& now, const PlayerState& before) {
  boost::pfr::for_each_field(
      before, [&, fields = boost::pfr::structure_tie(now)](auto& value, auto i) {
        EXPECT_EQ(std::get<i>(fields), value)
            << "Member " << i + 1 << " of PlayerState got lost. docs/architecture.md tells what a "
            << "saved value needs.";
      });
}
