// The processor time that a server and its clients spend on the network alone, over loopback:
//   transport [--clients 500] [--rate 20] [--seconds 5]
// Each client sends that many messages a second, and gets 400 bytes 20 times a second.
#include "net/transport.h"

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <thread>
#include <vector>

#include "arguments.h"

namespace {
constexpr int frames = 60, sendRate = 20;

// User and system time together, for the whole process or only the calling thread, as who tells.
double ProcessorSeconds(int who) {
  rusage usage;
  getrusage(who, &usage);
  return usage.ru_utime.tv_sec + usage.ru_stime.tv_sec +
         (usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6;
}

// Runs `frame` 60 times a second and returns the percentage of a core that the process took.
template <class F>
double Run(int seconds, F&& frame) {
  // Each wake-up is planned from the last planned one and not from now, so a late frame shortens
  // the next sleep and the rate holds.
  auto next = std::chrono::steady_clock::now();
  double before = ProcessorSeconds(RUSAGE_SELF);
  for (int i = 0; i < seconds * frames; ++i) {
    frame(i);
    std::this_thread::sleep_until(next += std::chrono::microseconds(1000000 / frames));
  }
  // Half a second of processor time in 5 s gives 10.
  return (ProcessorSeconds(RUSAGE_SELF) - before) / seconds * 100;
}

void RunClients(int count, int rate, int seconds, uint16_t port) {
  std::vector<std::unique_ptr<ClientTransport>> clients(count);
  long received = 0;
  for (auto& client : clients) {
    client = MakeClientTransport({});
    client->onMessage = [&](Channel, auto) { ++received; };
    client->Connect("127.0.0.1", port);
  }
  std::vector<uint8_t> message(30);
  auto frame = [&](int i) {
    for (int k = 0; k < count; ++k) {
      clients[k]->Poll();
      // Sends when the scaled count passes a whole number. At rate 20 that is every third frame:
      // for i + k = 2, 40 / 60 is 0 and 60 / 60 is 1. Adding k spreads the clients over the
      // frames.
      if ((i + k) * rate / frames != (i + k + 1) * rate / frames)
        clients[k]->Send(Channel::Reliable, message);
      clients[k]->Flush();
    }
  };
  // Three seconds for connecting, whose messages the next line takes out of the count.
  Run(3, frame);
  received = 0;
  double share = Run(seconds, frame), roundTrip = 0;
  int connected = 0;
  for (auto& client : clients) {
    connected += client->IsConnected();
    roundTrip += client->RoundTripTime() / count;
  }
  std::printf("clients: %d connected, %.1f%% of a core, %ld messages/s, round trip %.0f ms\n",
              connected, share, received / seconds, roundTrip * 1000);
  std::fflush(stdout);
  // The farewell needs a Flush() of its own, as no frame follows.
  for (auto& client : clients) client->Disconnect(), client->Flush();
}
}  // namespace

int main(int, char** argv) {
  int count = 500, rate = 20, seconds = 5;
  ReadArguments(argv, {{"--clients", &count}, {"--rate", &rate}, {"--seconds", &seconds}});

  // Brings the port from the server's process to the clients'. Two processes keep their processor
  // times apart.
  int pipes[2];
  if (pipe(pipes) != 0) return 1;
  if (fork() == 0) {  // before the server has its thread
    uint16_t port;
    // Blocks until the server listens. The clients measure from about second 3 to 10 and the
    // server from 4 to 9, so the server's span lies within theirs.
    if (read(pipes[0], &port, sizeof port) == sizeof port)
      RunClients(count, rate, seconds + 2, port);
    // Leaves without flushing stdio, which is why RunClients() flushes its line itself.
    _exit(0);
  }

  char folder[] = "/tmp/transport_bench_XXXXXX";
  std::string keyFile = std::string(mkdtemp(folder)) + "/key";
  auto server = MakeServerTransport(keyFile, count);
  std::vector<ConnectionId> connections;
  long received = 0;
  server->onOpen = [&](ConnectionId id, auto&) { connections.push_back(id); };
  server->onMessage = [&](ConnectionId, Channel, auto) { ++received; };
  server->Start("127.0.0.1", 0);
  // The folder has to be empty before rmdir() can remove it, so the key file goes first.
  unlink(keyFile.c_str()), rmdir(folder);
  uint16_t port = server->Port();
  if (write(pipes[1], &port, sizeof port) != sizeof port) return 1;

  std::vector<uint8_t> message(400);
  auto frame = [&](int i) {
    server->Poll();
    // 60 / 20 makes every third frame one in which all connections get their message.
    if (i % (frames / sendRate) == 0)
      for (ConnectionId id : connections) server->Send(id, Channel::Reliable, message);
    server->Flush();
  };
  Run(4, frame);
  received = 0;
  // This thread's share alone. Run() counts the whole process, so the difference is the work of
  // its other threads.
  double before = ProcessorSeconds(RUSAGE_THREAD);
  double share = Run(seconds, frame);
  double programShare = (ProcessorSeconds(RUSAGE_THREAD) - before) / seconds * 100;
  std::printf(
      "server: %zu connected, %.1f%% of a core, %.1f%% of it held the frame, %ld messages/s\n",
      connections.size(), share, programShare, received / seconds);
  std::fflush(stdout);
  // Keeps the server answering until the clients have finished their longer measurement and said
  // goodbye.
  Run(3, frame);
  wait(nullptr);
}
