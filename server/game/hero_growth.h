#pragma once
// What a player has earned for his heroes outside of matches: their levels, the levels of their skills, and blueprints.

struct CharacterEntity;
struct Player;

namespace sim {

// Adds to a hero's properties what its player has earned for it. `heroExp` is the experience of his heroes by their
// class id. A hero that a card lends him (`onTrial`) has the highest level.
void AddGrowth(CharacterEntity& hero, const Player& player, const Map<int32_t, int32_t>& heroExp, bool onTrial);

}  // namespace sim
