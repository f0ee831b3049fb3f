#pragma once
// What those who aim a skill need to know about it.

#include "model/skill_info.h"

class MyCharacter;
class Weapon;

Ptr<const SkillInfo> FindSkillInfo(int32_t classId);  // null if the class is no skill
// The character's properties, with the kits of the weapon if there is one.
PropMap PropsWithKits(const MyCharacter& character, const Weak<Weapon>& weapon);
