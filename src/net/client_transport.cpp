/*
 * Queues what the program sends and passes on what arrives, all on the caller's thread. Send and
 * Disconnect only add to `written`, which Flush hands to the endpoint; Poll fetches events and
 * raises the callbacks.
 */
#include "net/client_transport.h"

#include <chrono>
#include <thread>

SecureClientTransport::~SecureClientTransport() {
  Disconnect();
  Flush();
  // Keeps the endpoint going until the peers are gone, for at most 1000 rounds of at least 1 ms.
  // What arrives is no longer passed on.
  for (int i = 0; i < 1000 && endpoint.Host().HasPeers(); ++i) {
    endpoint.Receive(delivering);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
}

void SecureClientTransport::Connect(const std::string& host, uint16_t port) {
  Disconnect();
  server = endpoint.Connect(host, port);
}

void SecureClientTransport::Disconnect() {
  if (!IsActive()) return;
  written.Add(EventQueue::Kind::Close, server, "");
  server = 0;
  isConnected = false;
  ++untoldDisconnects;
}

void SecureClientTransport::Poll() {
  // The count is zeroed first, so a Disconnect made within onClose is told by the next Poll.
  for (int count = std::exchange(untoldDisconnects, 0); count > 0; --count)
    if (onClose) onClose("Disconnected");

  endpoint.Receive(delivering);
  while (auto* event = delivering.Next()) {
    if (event->connection != server) continue;  // the program has left it meanwhile
    switch (event->kind) {
      case EventQueue::Kind::Open:
        isConnected = true;
        if (onOpen) onOpen();
        break;
      case EventQueue::Kind::Message:
        if (onMessage) onMessage(event->channel, delivering.Message(*event));
        break;
      case EventQueue::Kind::Close:
        // Cleared before onClose, so that the callback may call Connect at once.
        server = 0;
        isConnected = false;
        if (onClose) onClose(delivering.Text(*event));
        break;
    }
  }
}

void SecureClientTransport::Flush() {
  if (written.IsEmpty()) return;
  endpoint.Send(written);
  endpoint.Host().Flush();
}

void SecureClientTransport::Send(Channel channel, Message message) {
  SecureChannel::CheckSize(channel, message.size(), true);
  // Messages sent before the connection opens are dropped, not kept for later.
  if (isConnected) written.AddMessage({&server, 1}, channel, message);
}

double SecureClientTransport::RoundTripTime() const {
  return isConnected ? endpoint.Host().RoundTripTime(server) : 0;
}
