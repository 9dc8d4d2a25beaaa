#include <cstdlib>

// Tests need no sound card, and nobody hears them.
static const int silence = setenv("SDL_AUDIODRIVER", "dummy", true);
