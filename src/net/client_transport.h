/*
 * Declares the client's side of a connection, whose state is one server id, a flag and two queues.
 */
#pragma once
#include "net/secure_endpoint.h"

// A client over any packet host, served within the calls of the program.
class SecureClientTransport : public ClientTransport {
 public:
  SecureClientTransport(std::unique_ptr<PacketHost> host, KnownServers servers)
      : endpoint(std::move(host), std::move(servers)) {}
  ~SecureClientTransport() override;

  void Connect(const std::string& host, uint16_t port) override;
  void Disconnect() override;
  void Poll() override;
  void Flush() override;
  void Send(Channel channel, Message message) override;
  bool IsActive() const override { return server != 0; }
  bool IsConnected() const override { return isConnected; }
  double RoundTripTime() const override;
  uint64_t BytesReceived() const override { return endpoint.Host().BytesReceived(); }

 private:
  SecureEndpoint endpoint;
  // Zero means none. It is set from Connect on, while isConnected waits for the Open event.
  ConnectionId server = 0;
  bool isConnected = false;
  // Calls of Disconnect that onClose has yet to hear of.
  int untoldDisconnects = 0;
  EventQueue written, delivering;
};
