#pragma once
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <initializer_list>
#include <string>
#include <variant>

#include "engine/numbers.h"
#include "engine/text.h"

struct Option {
  const char* name;
  std::variant<int*, double*> value;  // holds what is taken otherwise
};

// What a measurement may be told, each behind its name; whoever tells it anything else reads that:
//   int players = 200;
//   double seconds = 20;
//   ReadArguments(argv, {{"--players", &players}, {"--seconds", &seconds}});
inline void ReadArguments(char** argv, std::initializer_list<Option> options) {
  std::string usage = Concat("Usage: ", *argv);
  for (const auto& [name, value] : options)
    std::visit([&](auto* taken) { usage += Concat(" [", name, ' ', *taken, ']'); }, value);

  const auto read = [](const char* text, auto* value) {
    const auto number = ParseNumber<std::remove_pointer_t<decltype(value)>>(text);
    if (number) *value = *number;
    return number.has_value();
  };
  for (++argv; *argv; argv += 2) {
    const auto* option = std::ranges::find(options, std::string_view(*argv), &Option::name);
    if (option != options.end() && argv[1] &&
        std::visit([&](auto* value) { return read(argv[1], value); }, option->value))
      continue;
    std::fprintf(stderr, "%s\n", usage.c_str());
    std::exit(2);
  }
}
