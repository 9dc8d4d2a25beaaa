/*
 * Reads a connection string into the settings for a session. The constructor goes from one equals
 * sign to the next, takes the key before it and lets TakeValue cut the value off the front, so the
 * remaining text shrinks with each pair. Settings that aren't named keep their defaults, and text
 * where a number belongs throws.
 */
#include "persistence/database_settings.h"

#include <algorithm>
#include <stdexcept>
#include <string_view>

#include "engine/numbers.h"
#include "engine/text.h"

namespace {

// Takes one value off the front of the text, together with the semicolon behind it.
std::string TakeValue(std::string_view& text) {
  // The min turns "nothing found" into the full length, so blank text becomes empty.
  text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
  const char quote = text.empty() ? 0 : text[0];
  const bool quoted = quote == '"' || quote == '\'';
  std::string value;
  if (quoted) {
    for (text.remove_prefix(1); !text.empty(); text.remove_prefix(1)) {
      if (text[0] == quote) {
        text.remove_prefix(1);
        // For 'a''b' the first inner quote is dropped and the second is added below, which gives
        // a'b.
        if (!text.starts_with(quote)) break;  // a doubled quote stands for one
      }
      value += text[0];
    }
  }
  // After a quoted value, whatever stands before the next semicolon is skipped.
  const auto end = std::min(text.find(';'), text.size());
  if (!quoted) value = Trim(text.substr(0, end));
  text.remove_prefix(std::min(end + 1, text.size()));
  return value;
}

}  // namespace

DatabaseSettings::DatabaseSettings(const std::string& connectionString) {
  std::string_view text = connectionString;
  for (size_t equals; (equals = text.find('=')) != text.npos;) {
    const auto pair = text.substr(0, equals);
    // Drops leftovers without an equals sign: "abc;Port" gives "port".
    const auto key = ToLower(Trim(pair.substr(pair.rfind(';') + 1)));
    text.remove_prefix(equals + 1);
    const auto value = TakeValue(text);
    const auto is = [&](auto... names) { return ((key == names) || ...); };
    const auto number = [&](unsigned& target) {
      const auto parsed = ParseNumber<unsigned>(value);
      if (!parsed) throw std::runtime_error("connection string: " + key + " must be a number");
      target = *parsed;
    };

    if (is("server", "host", "data source", "address"))
      host = value;
    else if (is("port"))
      number(port);
    else if (is("database", "initial catalog"))
      database = value;
    else if (is("user id", "userid", "uid", "user", "username", "user name"))
      user = value;
    else if (is("password", "pwd"))
      password = value;
    else if (is("connection timeout", "connect timeout", "connectiontimeout"))
      number(connectSeconds);
    else if (is("default command timeout", "command timeout", "defaultcommandtimeout"))
      number(commandSeconds);
    else if (is("sslca", "ssl-ca"))
      sslCa = value;
    else if (is("sslmode", "ssl mode", "ssl-mode")) {
      // "required" encrypts without checking the server; any other unlisted mode turns both flags
      // off, even after an earlier pair set them.
      const auto mode = ToLower(value);
      verifyServer = mode == "verifyca" || mode == "verifyfull";
      useTls = verifyServer || mode == "required";
    }
  }
}
