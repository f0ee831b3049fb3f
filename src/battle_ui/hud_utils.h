#pragma once
// Small steps that the screens of a match have in common. Parts that a template may leave out may be none.

#include "core/containers.h"
#include "engine/node.h"
#include "model/game_entity_manager.h"
#include "ui/parts.h"

class Weapon;
struct Sprite;

// A shown copy, placed within its parent as it was authored.
Node& AddCopy(const Node& prefab, Node& parent);

void ShowNumber(const Weak<Label>& label, int64_t number);

// 0 when there is no whole.
inline float Fraction(double part, double whole) { return whole > 0 ? static_cast<float>(part / whole) : 0; }

// What a player has written, for a label with markup.
Text WithoutMarkup(std::string_view text);
Text FactionName(std::string_view name, int32_t faction);  // the same in the faction's colour

Ref<Sprite> GameSprite(const EntityInfo& info);  // weapons have one of their own for matches
Ref<Sprite> WeaponSprite(const Weapon& weapon);  // in the skin that it wears
