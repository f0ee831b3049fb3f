#pragma once
// How the game server's AI plays, as the configuration tells it. The local server's robots (server/game/robot.h) have
// one way of thinking for all modes, so they go without AiPreType, and without DistError and FootballSmart.

#include "model/match_types.h"

ENUM(CharacterAiType, None, Robot, Monster, Guide)
ENUM(AiStrategyPreType, Def, C4, River, Chiji, Guide, Demon, Football, None)

struct AIStrategyInfo {
  AiStrategyType StrategyType{};
  float WeightFactor = 1;
  DESCRIBE(AIStrategyInfo, StrategyType, WeightFactor)
};
// How a robot or monster fights. The factors raise or lower what its strength gives (server/game/robot.h).
struct AIInfo {
  CharacterAiType AiType{};
  float AimFactor = 1, DelayFactor = 1, ThrowFactor = 1, CatchFactor = 1, SwitchFactor = 1, AttackFactor = 1;
  float MoveFactor = 1, DistError = 1, RollFactor = 1;
  float EnemyVisualRange = 0;     // how far it sees, in world units
  float EnemyMaxFollowRange = 0;  // how far it follows whom it sees
  float FootballSmart = 1;
  AiStrategyPreType AiPreType{};
  List<AIStrategyInfo> StrategyInfoList = Empty;
  DESCRIBE(AIInfo, AiType, AimFactor, DelayFactor, ThrowFactor, CatchFactor, SwitchFactor, AttackFactor, MoveFactor,
           DistError, RollFactor, EnemyVisualRange, EnemyMaxFollowRange, FootballSmart, AiPreType, StrategyInfoList)
};
// Places on a match's map that robots know.
struct GameAiInfo {
  List<Vector3> RoamPosList = Empty, HidePosList = Empty;
  DESCRIBE(GameAiInfo, RoamPosList, HidePosList)
};
