/*
 * Requests are posted with libcurl on a small pool of their own, and web addresses are handed to
 * SDL to open. PostJson moves the request and its callback into a piece of work; there Send makes
 * the transfer and turns its outcome into a text, empty for success, which goes to the callback.
 * One static Post holds the library's set-up, the pool and the flag that breaks off transfers at
 * the end.
 */
#include "engine/web_request.h"

#include <SDL_misc.h>
#include <curl/curl.h>

#include <algorithm>
#include <atomic>
#include <memory>
#include <utility>

#include "engine/text.h"
#include "engine/worker_pool.h"

namespace {
// curl takes any other count than the one offered as a write error and ends the transfer.
size_t DropAnswer(char*, size_t size, size_t count, void*) { return size * count; }

// Threads of their own, since each request may hang. The end of the program waits for none; they
// end before the TLS library does, because that is there first.
struct Post {
  // This runs before the members are destroyed, so the flag is up when the pool, declared last and
  // destroyed first, joins its threads.
  ~Post() { isEnding = true; }

  const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
  std::atomic<bool> isEnding = false;
  WorkerPool threads{4};
};
Post& ThePost() {
  static Post post;
  return post;
}
// curl calls this during a transfer and aborts it on anything but 0.
int IsEnding(void*, curl_off_t, curl_off_t, curl_off_t, curl_off_t) { return ThePost().isEnding; }

std::string Send(const WebRequest& request) {
  std::unique_ptr<CURL, void (*)(CURL*)> curl(curl_easy_init(), curl_easy_cleanup);
  if (ThePost().ready != CURLE_OK || !curl) return "web requests are not available";

  curl_slist* list = curl_slist_append(nullptr, "Content-Type: application/json");
  for (auto& header : request.headers) {
    // A line break would smuggle in a header of its own.
    if (header.find_first_of("\r\n") == header.npos) list = curl_slist_append(list, header.c_str());
  }
  std::unique_ptr<curl_slist, void (*)(curl_slist*)> headers(list, curl_slist_free_all);

  char reason[CURL_ERROR_SIZE] = "";
  // curl doesn't copy the body or the error buffer, so `request` and `reason` must outlast the
  // transfer.
  auto set = [&](CURLoption option, auto value) { curl_easy_setopt(curl.get(), option, value); };
  set(CURLOPT_URL, request.address.c_str());
  set(CURLOPT_PROTOCOLS_STR, "http,https");
  set(CURLOPT_HTTPHEADER, headers.get());
  set(CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(request.json.size()));
  set(CURLOPT_POSTFIELDS, request.json.c_str());
  set(CURLOPT_TIMEOUT, 10L);
  set(CURLOPT_NOSIGNAL, 1L);
  set(CURLOPT_QUICK_EXIT, 1L);
  set(CURLOPT_NOPROGRESS, 0L);
  set(CURLOPT_XFERINFOFUNCTION, IsEnding);
  set(CURLOPT_WRITEFUNCTION, DropAnswer);
  set(CURLOPT_ERRORBUFFER, reason);

  CURLcode result = curl_easy_perform(curl.get());
  // The buffer may hold more detail than the general text for the code, but can stay empty.
  if (result != CURLE_OK) return *reason ? reason : curl_easy_strerror(result);
  long status = 0;
  curl_easy_getinfo(curl.get(), CURLINFO_RESPONSE_CODE, &status);
  return status >= 200 && status < 300 ? "" : Concat("the server answered ", status);
}
}  // namespace

void PostJson(WebRequest request, std::function<void(std::string error)> done) {
  ThePost().threads.Run(
      [request = std::move(request), done = std::move(done)] { done(Send(request)); });
}

bool OpenInBrowser(const std::string& address) {
  bool isWeb =
      StartsWithIgnoreCase(address, "http://") || StartsWithIgnoreCase(address, "https://");
  // Spaces and control characters are refused. As a signed char, a byte above 127 would be
  // negative and be refused too.
  bool isPlain =
      std::all_of(address.begin(), address.end(), [](unsigned char c) { return c > ' '; });
  return isWeb && isPlain && SDL_OpenURL(address.c_str()) == 0;
}
