#pragma once
#include <boost/pfr.hpp>

#include "net/wire.h"

// Plain aggregates travel as their fields, in declaration order. Include this where messages are
// sent or handled; a type with a WriteValue and ReadValue of its own keeps them.

template <class T>
concept Record = std::is_aggregate_v<T> && std::is_class_v<T>;

template <Record T>
void WriteValue(Writer& out, const T& record) {
  boost::pfr::for_each_field(record, [&](const auto& field) { out.Write(field); });
}
template <Record T>
void ReadValue(Reader& in, T& record) {
  boost::pfr::for_each_field(record, [&](auto& field) { in.Read(field); });
}
