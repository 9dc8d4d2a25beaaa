#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "persistence/database.h"

// A statement with "?" for its "@name" parameters, and what fills each of them.
struct PositionalSql {
  struct Place {
    size_t parameter, element;  // the element counts for a list only

    const DatabaseValue& In(const DatabaseParameters& parameters) const {
      const auto& value = parameters.at(parameter).value;
      auto* list = std::get_if<DatabaseValue::List>(&value.held);
      return list ? list->at(element) : value;
    }
  };

  PositionalSql(std::string_view sql, const DatabaseParameters& parameters);

  std::string text;
  std::vector<Place> places;

 private:
  void AddParameter(std::string_view name, const DatabaseParameters& parameters);
};
