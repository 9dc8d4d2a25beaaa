#pragma once
#include "net/interest.h"

// Shows players every object of their map, however far away.
class MatchInterestManagement : public InterestManager {};
