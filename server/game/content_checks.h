#pragma once
// Finds what the files of the matches name in vain, below Config/Entity and Config/Game: skills, actions, things,
// tracks and scenes that don't exist, parameters of weapon kits that change nothing, and entries of the lobby whose
// game is in no list. The local server logs them when it starts, so that an author needn't find out in a match.

#include "core/containers.h"

namespace sim {

// A line for each, with its file. Effects are looked for only with `effectExists`, as the server has no templates.
List<Text> FindVainNames(const std::function<bool(int32_t effectId)>& effectExists = {});

}  // namespace sim
