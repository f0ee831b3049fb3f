#pragma once
// What a name must be like before others see it, for players, guilds and teams alike.

#include "core/containers.h"

// Refuses a name that nobody sees (`emptyCode`), and one with blanks around it, which looks like another's
// (`illegalCode`). Length and forbidden words are for the caller.
void RequireVisibleName(const Text& name, int32_t emptyCode, int32_t illegalCode);
