/*
 * Keeps a server's encrypted connections apart from the program: the two sides meet only where
 * queues are moved under the mutex. Send and Close fill `written`, Flush passes it to toNetwork,
 * and Exchange gives that to the endpoint and brings arrivals back to toProgram, from which Poll
 * calls the program's functions. Exchange runs on the thread, or within Flush and Poll without
 * one.
 */
#include "net/server_transport.h"

#include <chrono>

namespace {
// Long enough to serve many clients in one go, short beside a frame.
constexpr auto serviceInterval = std::chrono::milliseconds(4);
constexpr auto longestFarewell = std::chrono::seconds(15);
}  // namespace

SecureServerTransport::~SecureServerTransport() {
  // Stop ends in TellClosed, which would otherwise call into the program during destruction.
  onClose = nullptr;
  Stop("The server has stopped");
}

void SecureServerTransport::Start(const std::string& address, uint16_t wantedPort) {
  Stop("The server starts anew");
  key = parts.loadKey();
  auto host = parts.makeHost();
  host->Listen(address, wantedPort);
  port = host->Port();
  endpoint.emplace(std::move(host), key, parts.maxConnections);
  isStopping = false;
  // Comes last, since the thread uses the endpoint and isStopping at once.
  if (parts.hasThread) thread = std::thread([this] { Serve(); });
}

void SecureServerTransport::Stop(const std::string& reason) {
  if (!endpoint) return;
  while (!open.empty()) Close(*open.begin(), reason);
  Flush();
  if (thread.joinable()) {
    {
      std::lock_guard lock(mutex);
      isStopping = true;
    }
    wake.notify_one();
    thread.join();
  }
  endpoint.reset();
  port = 0;
  for (auto* queue : {&toNetwork, &toProgram, &arrived, &delivering}) queue->Clear();
  // By now all is torn down, so onClose may call Start again.
  TellClosed();
}

void SecureServerTransport::Serve() {
  using Clock = std::chrono::steady_clock;
  pthread_setname_np(pthread_self(), "Network");
  std::optional<Clock::time_point> deadline;
  for (;;) {
    Exchange();
    std::unique_lock lock(mutex);
    if (isStopping) {
      if (!deadline) deadline = Clock::now() + longestFarewell;
      // Even past the deadline toNetwork must be empty, so the queued farewells have reached the
      // endpoint before the thread ends.
      if (toNetwork.IsEmpty() && (!endpoint->Host().HasPeers() || Clock::now() > *deadline)) return;
    }
    wake.wait_for(lock, serviceInterval, [this] { return !toNetwork.IsEmpty(); });
  }
}

void SecureServerTransport::Exchange() {
  {
    std::lock_guard lock(mutex);
    toNetwork.MoveTo(sending);
    if (toProgram.IsEmpty()) endpoint->StartRound();
  }
  // The network work runs without the lock, so the program can swap queues meanwhile.
  endpoint->Send(sending);
  endpoint->Receive(arrived);
  if (arrived.IsEmpty()) return;
  std::lock_guard lock(mutex);
  arrived.MoveTo(toProgram);
}

void SecureServerTransport::Flush() {
  if (!endpoint) return;
  if (!written.IsEmpty()) {
    {
      std::lock_guard lock(mutex);
      written.MoveTo(toNetwork);
    }
    wake.notify_one();
  }
  if (!parts.hasThread) Exchange();
}

void SecureServerTransport::Poll() {
  if (!endpoint) return;
  if (!parts.hasThread) Exchange();
  TellClosed();
  {
    std::lock_guard lock(mutex);
    toProgram.MoveTo(delivering);
  }
  while (auto* event = delivering.Next()) {
    switch (event->kind) {
      case EventQueue::Kind::Open:
        open.insert(event->connection);
        if (onOpen) onOpen(event->connection, delivering.Text(*event));
        break;
      case EventQueue::Kind::Message:
        // The program may have closed the connection while this message was queued.
        if (IsOpen(event->connection) && onMessage)
          onMessage(event->connection, event->channel, delivering.Message(*event));
        break;
      case EventQueue::Kind::Close:
        // If the program closed it, erase returns 0 and TellClosed reports it instead, so onClose
        // runs once.
        if (open.erase(event->connection) && onClose)
          onClose(event->connection, delivering.Text(*event));
        break;
    }
  }
}

void SecureServerTransport::TellClosed() {
  // The list is emptied first, because onClose may call Close, whose push_back would otherwise
  // invalidate this loop.
  for (auto& [connection, reason] : std::exchange(closed, {}))
    if (onClose) onClose(connection, reason);
}

void SecureServerTransport::Send(std::span<const ConnectionId> receivers, Channel channel,
                                 Message message) {
  SecureChannel::CheckSize(channel, message.size(), false);
  if (endpoint) written.AddMessage(receivers, channel, message);
}

void SecureServerTransport::Close(ConnectionId connection, const std::string& reason) {
  if (!open.erase(connection)) return;
  written.Add(EventQueue::Kind::Close, connection, reason);
  closed.push_back({connection, reason});
}
