#pragma once
#include <string>

#include "engine/component.h"
#include "engine/worker_pool.h"

// The server's record of cheating, attacks and what administrators did about them: one text file a
// day in the folder Logs of the data directory. Lines are gathered for some seconds and written
// together, off the main thread. Without a logger in the world they are dropped.
class SuspiciousActivityLogger : public Component {
 public:
  static void LogSpeedHack(const std::string& playerName, int playerId, float speed, float maxSpeed,
                           int violations);
  static void LogTeleport(const std::string& playerName, int playerId, float distance,
                          float maxDistance, int violations);
  static void LogGoldManipulation(const std::string& playerName, int playerId, int goldGain,
                                  int maxGain, int violations);
  static void LogPearlManipulation(const std::string& playerName, int playerId, int pearlGain,
                                   int maxGain, int violations);
  static void LogExpManipulation(const std::string& playerName, int playerId, int expGain,
                                 int maxGain, int violations);
  static void LogHealthHack(const std::string& playerName, int playerId, int hpGain,
                            int violations);
  static void LogConnectionFlood(const std::string& ip, int attempts, int maxAllowed);
  static void LogBruteForce(const std::string& ip, int failedAttempts);
  static void LogKick(const std::string& playerName, int playerId, const std::string& reason);
  static void LogBan(const std::string& playerName, int playerId, const std::string& reason,
                     const std::string& duration, const std::string& bannedBy);
  static void LogUnban(const std::string& playerName, const std::string& unbannedBy);

  float flushInterval = 5;   // seconds that the first line of a batch waits
  bool mirrorToLog = false;  // shows each line in the server's log too

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnDestroy() override;

 private:
  static void Write(const std::string& record);
  void FlushBuffer();

  std::string buffer;
  WorkerPool writer{1};  // one thread keeps the batches in order
};
