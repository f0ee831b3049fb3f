#pragma once
// What the staff has decided, for other services.

#include "server/local_server.h"

// Whether the staff has taken a spray off the wall. Its author goes on having it.
bool IsOffWall(LocalServer& server, const Text& fileName);
