/*
 * Keeps login requests in order of arrival and starts them one by one, at most three under way at
 * once. Waiting requests are owned here; after TakeNext only a weak pointer remains, so a place
 * becomes free when the last holder lets its request go.
 */
#include "server/login_queue.h"

#include <algorithm>

#include "engine/text.h"
#include "net/connection.h"
#include "net/record.h"
#include "protocol/login_messages.h"

static constexpr size_t mostUnderWay = 3;
static constexpr double pauseAfterStart = 0.15;

static bool IsHere(const LoginRequest& request) {
  return request.client && request.client->IsOpen();
}

bool LoginQueue::HasAny(auto&& matches) const {
  // A finished login locks to null and a closed connection no longer counts, so neither blocks a
  // new attempt.
  const auto isMatch = [&](const std::shared_ptr<const LoginRequest>& request) {
    return request && IsHere(*request) && matches(*request);
  };
  return std::any_of(waiting.begin(), waiting.end(), isMatch) ||
         std::any_of(underWay.begin(), underWay.end(),
                     [&](const auto& request) { return isMatch(request.lock()); });
}

bool LoginQueue::HasLoginOf(const Connection& client) const {
  return HasAny([&](const LoginRequest& request) { return request.client == &client; });
}
bool LoginQueue::HasLoginAs(std::string_view username) const {
  return HasAny(
      [&](const LoginRequest& request) { return EqualsIgnoreCase(request.username, username); });
}

void LoginQueue::Add(LoginRequest request) {
  waiting.push_back(std::make_shared<const LoginRequest>(std::move(request)));
  const size_t length = waiting.size();
  waiting.back()->client->Send(LoadingProgressMessage{
      0, length > 1 ? Concat("In queue: ", length) : std::string("Connecting...")});
}

size_t LoginQueue::CountUnderWay() const {
  return size_t(std::count_if(underWay.begin(), underWay.end(),
                              [](const auto& request) { return !request.expired(); }));
}

std::shared_ptr<const LoginRequest> LoginQueue::TakeNext() {
  // Requests of departed clients go first, so they use up no turn. The cooldown is asked last, so
  // it starts only when a login really can.
  std::erase_if(waiting, [](const auto& request) { return !IsHere(*request); });
  std::erase_if(underWay, [](const auto& request) { return request.expired(); });
  if (waiting.empty() || underWay.size() >= mostUnderWay || !starting.TryBegin(pauseAfterStart))
    return nullptr;
  const auto next = waiting.front();
  waiting.pop_front();
  underWay.push_back(next);
  return next;
}

void LoginQueue::TellPositions() const {
  const auto length = float(waiting.size());
  // With four waiting, the first is told 0.3 and the last 0.1125. An empty queue never reaches the
  // division.
  for (size_t i = 0; i < waiting.size(); ++i)
    if (IsHere(*waiting[i]))
      waiting[i]->client->Send(
          LoadingProgressMessage{0.05f + 0.25f * (length - float(i)) / length,
                                 Concat("In queue: ", i + 1, " / ", waiting.size())});
}
