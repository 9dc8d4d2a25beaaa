#pragma once
#include <vector>

#include "engine/component.h"
#include "net/network.h"
#include "net/wire.h"

class Connection;
class NetCall;
class NetField;
class NetIdentity;

// A component whose data and calls cross the network. Its object has a NetIdentity and comes from a
// template; one that is added to an object at run time stays local. It names what it shares as
// members, which both sides address by their order:
//
//   class PlayerHealth : public NetComponent {
//    public:
//     Synced<int> hp{this, 100, &PlayerHealth::OnHpChanged};                // net/synced.h
//     SyncedList<InventoryItemData> cannons{this};                          // net/synced_list.h
//     Command<int> CmdRepair{this, &PlayerHealth::ServerRepair};            // net/net_call.h
//     ToObservers<int, std::string> RpcSunk{this, &PlayerHealth::ShowSunk};
//     ToClient<float> TargetCooldown{this, &PlayerHealth::SetCooldown};
//   };
class NetComponent : public Component {
 public:
  ~NetComponent();

  uint32_t NetId() const;      // 0 while the object isn't spawned
  Connection* Owner() const;   // on the server: whose player object this is, or none
  bool IsLocalPlayer() const;  // on a client: the object is its own player's
  NetIdentity* Identity() const { return identity; }

  // The steps of a spawned object, all before its start step. When the client's come, its fields
  // and its spawn payload have arrived and their hooks have run.
  virtual void OnServerStart() {}
  virtual void OnServerStop() {}
  virtual void OnClientStart() {}
  virtual void OnLocalPlayerStart() {}  // after OnClientStart, on the owner's client
  virtual void OnClientStop() {}

  // Data that a client gets with the object and never again, unless the whole state is sent anew.
  // The writer may still change fields. The reader asks BytesLeft() before each item.
  virtual void WriteSpawnPayload(Writer&) {}
  virtual void ReadSpawnPayload(Reader&) {}

 protected:
  // Set these by the end of OnCreate.
  bool syncToOwnerOnly = false;
  double syncInterval = 0;  // least seconds between two sends of changed fields; 0 = every send

 private:
  friend class NetCall;
  friend class NetClient;
  friend class NetField;
  friend class NetIdentity;
  friend class NetServer;
  void WriteState(Writer& out, Writer& payload);
  void WriteChanges(Writer& out) const;
  void ForgetChanges();
  void ReadState(Reader& in);
  void ReadChanges(Reader& in);
  void RunHooks();
  void MarkChanged(uint64_t field);
  void ComplainIfLeftOut();  // once, if it was added to a spawned object

  NetIdentity* identity = nullptr;
  uint8_t place = 0;       // among the object's net components
  bool isSending = false;  // spawned on a server
  bool hasComplained = false;
  uint64_t changed = 0;  // a bit per field
  double nextSend = 0;
  std::vector<NetField*> fields;
  std::vector<NetCall*> calls;
};

// A member of a NetComponent whose value the server shares with clients.
class NetField {
 public:
  NetField(const NetField&) = delete;

 protected:
  explicit NetField(NetComponent& owner);
  ~NetField() = default;
  void MarkChanged() {
    if (owner.isSending)
      owner.MarkChanged(bit);
    else if (!owner.identity)
      owner.ComplainIfLeftOut();
  }
  bool IsSending() const { return owner.isSending; }

  NetComponent& owner;

 private:
  friend class NetComponent;
  virtual void WriteState(Writer& out) const = 0;
  virtual void WriteChange(Writer& out) const = 0;
  virtual void ForgetChange() {}
  virtual void ReadState(Reader& in) = 0;
  virtual void ReadChange(Reader& in) = 0;
  virtual void RunHook() = 0;  // if the last reading changed the value

  const uint64_t bit;
};
