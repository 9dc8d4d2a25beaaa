/*
 * Maps names that scenes use to the operations components offer.
 */
#include "engine/ui/operation.h"

#include <map>
#include <stdexcept>

#include "engine/fields.h"

// Built on the first call, since static objects in other .cpp files add to it.
static std::map<std::string, OfferedOperation::Run>& Table() {
  static std::map<std::string, OfferedOperation::Run> table;
  return table;
}

void OfferedOperation::Add(const char* name, Run run) { Table()[name] = std::move(run); }

void ReadField(const Json& json, NamedOperation& operation) {
  const std::string name = json.AsText();
  auto found = Table().find(name);
  if (found == Table().end()) throw std::runtime_error("no component offers " + name);
  // Later additions to a std::map leave this pointer valid.
  operation.run = &found->second;
}
