#pragma once
// What a player has earned for his hero outside of matches: its level, its skills' levels and his blueprints.

struct CharacterEntity;
struct Player;

namespace sim {

void AddGrowth(CharacterEntity& hero, const Player& player, bool onTrial);  // a hero on trial has the last level

}  // namespace sim
