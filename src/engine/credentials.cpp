/*
 * Runs the blocking libsecret calls on one worker thread, so that a caller waits a second at most.
 * Each public function hands a lambda to the one Keyring, which queues it and returns its answer,
 * or none if that is late or an earlier question is still open. User names are lowered before they
 * become the key, so that storing, searching and clearing meet at the same entry.
 */
#include "engine/credentials.h"

#include <libsecret/secret.h>

#include <atomic>
#include <chrono>
#include <functional>
#include <future>
#include <memory>
#include <utility>

#include "engine/text.h"
#include "engine/worker_pool.h"

namespace {
const SecretSchema schema = {
    "tidewake.Login", SECRET_SCHEMA_NONE, {{"user", SECRET_SCHEMA_ATTRIBUTE_STRING}}};

// One thread keeps the calls in order. While one is overdue, later ones queue up behind it and
// nobody waits for them.
class Keyring {
 public:
  // Cancels first, so that a call still waiting for the keyring can give up. The thread is
  // declared last and so destroyed first, while the counter its tasks use still exists.
  ~Keyring() { g_cancellable_cancel(cancel); }

  using Answer = std::optional<std::string>;  // none if there is no telling

  Answer Ask(std::function<Answer(GCancellable*)> question) {
    // Shared with the task, because a caller that gives up leaves before the value is set.
    auto answer = std::make_shared<std::promise<Answer>>();
    auto future = answer->get_future();
    // With one question open the count goes from 1 to 2, and this caller returns without waiting.
    // Its task is queued all the same.
    bool overdue = unanswered++ > 0;
    thread.Run([this, answer, question = std::move(question)] {
      Answer text = question(cancel);
      // Counted down before the answer is handed over: a caller that wakes and asks again at once
      // would otherwise look overdue.
      --unanswered;
      answer->set_value(std::move(text));
    });
    if (overdue || future.wait_for(std::chrono::seconds(1)) != std::future_status::ready) return {};
    return future.get();
  }

 private:
  GCancellable* const cancel = g_cancellable_new();
  std::atomic<int> unanswered = 0;
  WorkerPool thread{1};
};

Keyring& GetKeyring() {
  static Keyring keyring;
  return keyring;
}

// What lies in a locked collection is not found either.
bool HasLockedCollection(GCancellable* cancel) {
  SecretService* service =
      secret_service_get_sync(SECRET_SERVICE_LOAD_COLLECTIONS, cancel, nullptr);
  if (!service) return false;
  GList* collections = secret_service_get_collections(service);
  bool isLocked = false;
  for (GList* at = collections; at; at = at->next)
    isLocked |= bool(secret_collection_get_locked(SECRET_COLLECTION(at->data)));
  g_list_free_full(collections, g_object_unref);
  g_object_unref(service);
  return isLocked;
}
}  // namespace

bool HasKeyring() {
  const auto answer = GetKeyring().Ask([](GCancellable* cancel) {
    SecretService* service = secret_service_get_sync(SECRET_SERVICE_OPEN_SESSION, cancel, nullptr);
    if (service) g_object_unref(service);
    return service ? "yes" : "no";
  });
  return answer != "no";  // one that is slow to answer exists
}

std::optional<std::string> RecallPassword(std::string_view user) {
  return GetKeyring().Ask([key = ToLower(user)](GCancellable* cancel) -> Keyring::Answer {
    // A search, unlike a plain look-up, does not ask the player to unlock the keyring.
    GError* error = nullptr;
    GList* found = secret_password_search_sync(&schema, SECRET_SEARCH_LOAD_SECRETS, cancel, &error,
                                               "user", key.c_str(), nullptr);
    if (error) {
      g_error_free(error);
      return {};
    }
    // Empty text means that no password was found; a locked collection may still hold one, so the
    // answer is then none.
    if (!found) return HasLockedCollection(cancel) ? Keyring::Answer() : "";
    Keyring::Answer password;
    auto* item = SECRET_RETRIEVABLE(found->data);
    // Only the first match counts. The answer stays none if its secret cannot be read or is not
    // text.
    if (SecretValue* value = secret_retrievable_retrieve_secret_sync(item, cancel, nullptr)) {
      if (const char* text = secret_value_get_text(value)) password = text;
      secret_value_unref(value);
    }
    g_list_free_full(found, g_object_unref);
    return password;
  });
}

void RememberPassword(std::string_view user, std::string_view password) {
  GetKeyring().Ask([key = ToLower(user), secret = std::string(password)](GCancellable* cancel) {
    // Storing again for the same user replaces the earlier item, since the attributes match.
    secret_password_store_sync(&schema, SECRET_COLLECTION_DEFAULT,
                               Concat("Tidewake: ", key).c_str(), secret.c_str(), cancel, nullptr,
                               "user", key.c_str(), nullptr);
    return std::string();
  });
}

void ForgetPassword(std::string_view user) {
  GetKeyring().Ask([key = ToLower(user)](GCancellable* cancel) {
    secret_password_clear_sync(&schema, cancel, nullptr, "user", key.c_str(), nullptr);
    return std::string();
  });
}
