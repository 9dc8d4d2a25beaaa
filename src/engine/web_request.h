#pragma once
#include <functional>
#include <string>
#include <vector>

struct WebRequest {
  std::string address;
  std::string json;                  // the body
  std::vector<std::string> headers;  // "Name: value", besides the content type
};

// Sends one POST in the background; it may take 10 seconds. `done` runs on a background thread with
// an empty text after success and the reason after a failure; an answer other than 2xx is a
// failure. Let it push to an ActionQueue. The end of the program breaks off what is still under
// way.
void PostJson(WebRequest request, std::function<void(std::string error)> done);

// Shows a web address in the player's browser. Anything but http and https is refused.
bool OpenInBrowser(const std::string& address);
