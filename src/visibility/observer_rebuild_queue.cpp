#include "visibility/observer_rebuild_queue.h"

#include <algorithm>

#include "engine/server_spike_diagnostics.h"
#include "engine/text.h"
#include "engine/world.h"
#include "net/net_server.h"

static const Registered<ObserverRebuildQueue> registered;

void ObserverRebuildQueue::Enqueue(NetIdentity& identity) {
  if (!identity.NetId()) return;
  World& world = World::Current();
  auto* waiting = world.FindFirst<ObserverRebuildQueue>();
  if (!waiting) {
    Object& object = world.Create("ObserverRebuildQueue");
    object.survivesSceneChange = true;
    waiting = &object.Add<ObserverRebuildQueue>();
  }
  auto& queue = waiting->queue;
  if (std::find(queue.begin(), queue.end(), &identity) == queue.end()) queue.push_back(identity);
}

void ObserverRebuildQueue::OnUpdate() {
  if (queue.empty() || !IsServerActive()) return;
  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  const size_t queuedBefore = queue.size();
  int rebuilt = 0;
  size_t taken = 0;
  while (taken < queue.size() && rebuilt < MaxRebuildsPerFrame) {
    NetIdentity* identity = queue[taken++].Get();
    if (!identity || !identity->NetId()) continue;
    NetServer::Current().RebuildObservers(*identity);
    ++rebuilt;
  }
  queue.erase(queue.begin(), queue.begin() + ptrdiff_t(taken));
  if (sample)
    ServerSpikeDiagnostics::RecordSample(
        "ObserverRebuildQueue", sample,
        Concat("queuedBefore=", queuedBefore, " remaining=", queue.size()), rebuilt);
}
