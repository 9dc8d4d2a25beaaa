#include "engine/sound/limiter.h"

#include <algorithm>
#include <cmath>

static constexpr float loudest = 0.95f;
static constexpr float recovery = 0.02f;  // of the full gain, each block

void Limiter::Process(std::span<float, kBlock * 2> block) {
  float peak = 0;
  for (float sample : block) peak = std::max(peak, std::abs(sample));
  const float bears = peak > loudest ? loudest / peak : 1;
  // Between two blocks the gain is one that both of them bear.
  const float next = std::min({heldBears, bears, gain + recovery});
  const float step = (next - gain) / kBlock;
  std::swap_ranges(block.begin(), block.end(), held);
  for (int i = 0; i < kBlock * 2; ++i) block[size_t(i)] *= gain + step * float(i / 2);
  heldBears = bears;
  gain = next;
}
