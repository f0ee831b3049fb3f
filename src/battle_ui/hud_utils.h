#pragma once
// Small steps that the screens of a match have in common.

#include "core/containers.h"
#include "engine/node.h"
#include "model/game_entity_manager.h"
#include "ui/parts.h"

class Weapon;
struct Sprite;

// A shown copy, placed within its parent as it was authored.
Node& AddCopy(const Node& prefab, Node& parent);

void ShowNumber(const Weak<Label>& label, int64_t number);  // nothing happens if the template has no such label

// How much of the whole the part is; 0 if the whole is 0 or less.
inline float Fraction(double part, double whole) { return whole > 0 ? static_cast<float>(part / whole) : 0; }

// A name in the colour of that faction, for a label with markup.
Text FactionName(std::string_view name, int32_t faction);

Ref<Sprite> GameSprite(const EntityInfo& info);  // the icon in a match, which for some weapons isn't that of the lobby
Ref<Sprite> WeaponSprite(const Weapon& weapon);  // the same in the skin that the weapon wears
