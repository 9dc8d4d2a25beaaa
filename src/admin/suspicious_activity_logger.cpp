/*
 * Keeps a daily text file of cheating alerts, blocked addresses, kicks and bans. The Log functions
 * each shape one record and pass it to Write, which adds the time and appends it to a buffer in
 * memory. The first line in an empty buffer starts a timer, and FlushBuffer then hands everything
 * collected to the writer, which appends it to the file. Quitting and destruction flush as well,
 * so lines still waiting for the timer are not left behind.
 */
#include "admin/suspicious_activity_logger.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "engine/clock.h"
#include "engine/fields.h"
#include "engine/log.h"
#include "engine/numbers.h"
#include "engine/process.h"
#include "engine/world.h"

static const Registered<SuspiciousActivityLogger> registered;

static std::string LogDirectory() { return DataDirectory() + "/Logs"; }
// Worked out anew on each call, so a server that runs past midnight, local time, moves on to a new
// file by itself.
static std::string TodaysFile() {
  return Concat(LogDirectory(), "/suspicious_activity_",
                FormatLocalTime(UtcSeconds(), YearMonthDay), ".log");
}

void SuspiciousActivityLogger::Fields(FieldVisitor& field) {
  field("flushInterval", flushInterval);
  field("mirrorToLog", mirrorToLog);
}

void SuspiciousActivityLogger::OnCreate() {
  std::error_code ignored;  // writing will tell
  std::filesystem::create_directories(LogDirectory(), ignored);
  // A quitting world may not wait for the timer, so what is buffered goes out here.
  GetWorld().quitting.Add(*this, [this] { FlushBuffer(); });
  Log("SuspiciousActivityLogger initialized. Log file: ", TodaysFile());
}

void SuspiciousActivityLogger::OnDestroy() { FlushBuffer(); }

// Can be called from anywhere, as it finds the logger in the current world. Without one the record
// is dropped silently.
void SuspiciousActivityLogger::Write(const std::string& record) {
  auto* logger = World::Current().FindFirst<SuspiciousActivityLogger>();
  if (!logger) return;
  // The time is that of the event, not of the later flush.
  const std::string line = Concat('[', FormatLocalTime(UtcSeconds(), DateAndTime), "] ", record);
  // Tested before the line is added, so that only the first line of a batch starts a timer. With a
  // flushInterval of 5, lines written at 0, 1 and 3 s go out together at 5 s. The interval is
  // never shorter than 0.1 s.
  if (logger->buffer.empty())
    logger->After(std::max(logger->flushInterval, 0.1f), [logger] { logger->FlushBuffer(); });
  logger->buffer += line + '\n';
  if (logger->mirrorToLog) Log("[ANTI-CHEAT] ", line);
}

void SuspiciousActivityLogger::FlushBuffer() {
  // The timer may find the buffer already emptied by another flush; then no file is opened.
  if (buffer.empty()) return;
  // The job owns its path and text and touches no member of the logger. Emptying the buffer in the
  // same step means no line is written twice and the next record starts a new timer. The path is
  // that of the flush: a line stamped just before midnight can end up in the next day's file.
  writer.Run([path = TodaysFile(), lines = std::exchange(buffer, {})] {
    std::ofstream file(path, std::ios::app);
    // Flushed here so that a full disk shows up in this test and not unseen in the destructor. A
    // file that could not be opened fails the same test. The lines have left the buffer by then,
    // so a failure is reported but not retried.
    if (!(file << lines).flush())
      LogError("Failed to flush log buffer: ", path, ": ", std::strerror(errno));
  });
}

void SuspiciousActivityLogger::LogSpeedHack(const std::string& playerName, int playerId,
                                            float speed, float maxSpeed, int violations) {
  // Speeds are rounded to two decimals: 12.3456 is written as 12.35.
  Write(Format("SPEED_HACK | Player: {0} (ID:{1}) | Speed: {2} (max: {3}) | Violations: {4}",
               playerName, playerId, FormatFixed(speed, 2), FormatFixed(maxSpeed, 2), violations));
}

void SuspiciousActivityLogger::LogTeleport(const std::string& playerName, int playerId,
                                           float distance, float maxDistance, int violations) {
  Write(Format("TELEPORT | Player: {0} (ID:{1}) | Distance: {2} (max: {3}) | Violations: {4}",
               playerName, playerId, FormatFixed(distance, 2), FormatFixed(maxDistance, 2),
               violations));
}

// Shared by gold, pearls and experience so that their records differ only in the first word, as in
// "GOLD_MANIPULATION | Player: Player1 (ID:7) | Gain: 5000 (max: 1000) | Violations: 2".
static std::string Manipulation(std::string_view what, const std::string& playerName, int playerId,
                                int gain, int maxGain, int violations) {
  return Format("{0}_MANIPULATION | Player: {1} (ID:{2}) | Gain: {3} (max: {4}) | Violations: {5}",
                what, playerName, playerId, gain, maxGain, violations);
}

void SuspiciousActivityLogger::LogGoldManipulation(const std::string& playerName, int playerId,
                                                   int goldGain, int maxGain, int violations) {
  Write(Manipulation("GOLD", playerName, playerId, goldGain, maxGain, violations));
}

void SuspiciousActivityLogger::LogPearlManipulation(const std::string& playerName, int playerId,
                                                    int pearlGain, int maxGain, int violations) {
  Write(Manipulation("PEARL", playerName, playerId, pearlGain, maxGain, violations));
}

void SuspiciousActivityLogger::LogExpManipulation(const std::string& playerName, int playerId,
                                                  int expGain, int maxGain, int violations) {
  Write(Manipulation("EXP", playerName, playerId, expGain, maxGain, violations));
}

// Has no maximum to show, unlike the records above; the fixed text in brackets gives the reason
// instead.
void SuspiciousActivityLogger::LogHealthHack(const std::string& playerName, int playerId,
                                             int hpGain, int violations) {
  Write(
      Format("HEALTH_HACK | Player: {0} (ID:{1}) | HP Gain: {2} (no repair/respawn) | "
             "Violations: {3}",
             playerName, playerId, hpGain, violations));
}

// Names an address rather than a player. BLOCKED is fixed text: this function blocks nobody, so it
// should be called only where the caller does.
void SuspiciousActivityLogger::LogConnectionFlood(const std::string& ip, int attempts,
                                                  int maxAllowed) {
  Write(Format("CONNECTION_FLOOD | IP: {0} | Attempts: {1} (max: {2}) | BLOCKED", ip, attempts,
               maxAllowed));
}

void SuspiciousActivityLogger::LogBruteForce(const std::string& ip, int failedAttempts) {
  Write(Format("BRUTE_FORCE | IP: {0} | Failed Login Attempts: {1} | BLOCKED", ip, failedAttempts));
}

// The reason is free text and stands last, so a '|' inside it can't shift the other parts of the
// record.
void SuspiciousActivityLogger::LogKick(const std::string& playerName, int playerId,
                                       const std::string& reason) {
  Write(Format("KICK | Player: {0} (ID:{1}) | Reason: {2}", playerName, playerId, reason));
}

// The duration comes as finished text, not as a number of days, and is written unchanged.
void SuspiciousActivityLogger::LogBan(const std::string& playerName, int playerId,
                                      const std::string& reason, const std::string& duration,
                                      const std::string& bannedBy) {
  Write(Format("BAN | Player: {0} (ID:{1}) | Reason: {2} | Duration: {3} | By: {4}", playerName,
               playerId, reason, duration, bannedBy));
}

// Carries no player ID, only the name by which the ban was lifted.
void SuspiciousActivityLogger::LogUnban(const std::string& playerName,
                                        const std::string& unbannedBy) {
  Write(Format("UNBAN | Player: {0} | By: {1}", playerName, unbannedBy));
}
