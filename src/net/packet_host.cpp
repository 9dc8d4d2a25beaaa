/*
 * Hands out connection ids from 1, distinct across threads too.
 */
#include "net/packet_host.h"

#include <atomic>

ConnectionId PacketHost::NewConnectionId() {
  static std::atomic<ConnectionId> last = 0;
  return ++last;
}
