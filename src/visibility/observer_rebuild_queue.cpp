/*
 * Collects objects whose observers must be worked out anew and rebuilds a limited number per
 * frame, in order of arrival. The list by net id keeps an object from waiting twice.
 */
#include "visibility/observer_rebuild_queue.h"

#include <vector>

#include "engine/per_world.h"
#include "engine/server_spike_diagnostics.h"
#include "net/net_server.h"

namespace {
struct Waiting {
  std::vector<Ref<NetIdentity>> objects;  // the oldest first
  std::vector<bool> isListed;             // by net id
};
const PerWorld<Waiting> waiting;
}  // namespace

void ObserverRebuildQueue::Enqueue(NetIdentity& identity) {
  const uint32_t id = identity.NetId();
  // Net id 0 marks an object that is not spawned.
  if (!id) return;
  auto& [objects, isListed] = *waiting;
  if (id >= isListed.size()) isListed.resize(id + 1);
  if (isListed[id]) return;
  isListed[id] = true;
  objects.push_back(identity);
}

void ObserverRebuildQueue::Process() {
  auto& [objects, isListed] = *waiting;
  if (objects.empty()) return;
  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  int rebuilt = 0;
  size_t taken = 0;
  while (taken < objects.size() && rebuilt < MaxRebuildsPerFrame) {
    NetIdentity* identity = objects[taken++].Get();
    // Objects that have gone meanwhile do not count towards the limit.
    if (!identity || !identity->NetId()) continue;
    // Cleared first, so the object can be queued again from here on.
    isListed[identity->NetId()] = false;
    NetServer::Current().RebuildObservers(*identity);
    ++rebuilt;
  }
  objects.erase(objects.begin(), objects.begin() + ptrdiff_t(taken));
  ServerSpikeDiagnostics::RecordSample("ObserverRebuildQueue", sample, {}, rebuilt);
}
