#include "server/server_login_system.h"

static const Registered<ServerLoginSystem> registered;
