#pragma once
// What a player has earned for his hero outside of matches: its level, its skills' levels and his blueprints.

struct CharacterEntity;
struct Player;

namespace sim {

// A hero on trial has the last level.
void AddGrowth(CharacterEntity& hero, const Player& player, const Map<int32_t, int32_t>& heroExp, bool onTrial);

}  // namespace sim
