#pragma once
// Which templates a match, a weapon, a kit, a skin and a character need, so that the client can load them before they
// are seen (startup/dependence_config.h). The lists follow from what the settings name: a weapon its skills, a skill
// its effects and actions, an action its effects …

#include <map>
#include <string>

// The files with these lists, by path as the assets. Throws for an action or effect that something names and nobody has
// made.
std::map<std::string, std::string> ListDependences(const std::map<std::string_view, std::string_view>& assets);
