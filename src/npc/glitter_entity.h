#pragma once
#include "net/net_component.h"

// Something valuable that floats on the sea.
class GlitterEntity : public NetComponent {};
