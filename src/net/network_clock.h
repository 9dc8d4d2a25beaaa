#pragma once
#include <array>
#include <cstddef>

// A client's estimate of the server's clock. Each question to the server bounds the difference
// between the two clocks: the answer was given after the question left and before the answer came.
// The estimate is the middle of what all recent bounds leave open, so the quickest answers decide.
// It is approached by a slightly faster or slower clock.
class NetworkClock {
 public:
  // The next answer sets the clock at once; until then it goes on. Used after a freeze.
  void Reset() { answers = 0; }
  void Advance(double seconds);
  // An answer that the server gave at `serverTime` to a question of `asked`, both clocks in
  // seconds.
  void AddAnswer(double asked, double serverTime, double now);
  // The first word of the server, without a question: better than nothing until an answer comes.
  void AddNotice(double serverTime, double now);

  double Difference() const { return difference; }  // server's clock minus own
  bool IsSettled() const { return answers >= recent.size(); }

 private:
  struct Bounds {
    double low, high, at;
  };
  std::array<Bounds, 16> recent{};
  size_t answers = 0;
  double difference = 0, target = 0;
};
