#pragma once
// What a name must be like before others see it, for players, guilds and teams alike; and the language of the names
// that this server gives.

#include "core/containers.h"

// Refuses a name that nobody sees (`emptyCode`), and one with blanks around it, which looks like another's
// (`illegalCode`). Length and forbidden words are for the caller.
void RequireVisibleName(const Text& name, int32_t emptyCode, int32_t illegalCode);

// Chooses what sample players are called, and what they write. No request tells a player's language, so they go by that
// in which ./play was started, and else speak English.
const char* InServersLanguage(const char* english, const char* chinese);
