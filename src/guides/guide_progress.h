#pragma once
#include "core/describe.h"

// How far a new player has come in the training match.
ENUM(GuideGameProgressType, Start, Move, MoveEnd, TakeWeapon, TakeWeaponEnd, Attack, AttackEnd, FightJerk, FightJerkEnd,
     Throw, ThrowEnd, TakeWeapon2, TakeWeapon2End, Boom, BoomEnd, FightBoss, FightBossEnd, Complete)
