/*
 * Gives the match code its shared vocabulary of enumerations, and one plain record for the camera.
 * Enumerators without a number of their own count on from the one before, so an insertion in the
 * middle renumbers those after it. AiStrategyType leaves gaps against this: its monster group runs
 * from 100 to 105 and its guide group from 200 to 204, whatever is appended to the first group.
 */
#pragma once
// Kinds and small parts that the settings, entities and messages of a match have in common.

#include "protocol/serializable.h"

ENUM(GameType, TeamNormal, TeamArena, MonsterDefence, TeamC4, FreeFight, TrainingNovice, TeamStar, TeamMine, Chiji,
     Guide, TeamBall, Boss, SoloInTurn, GuildInTurn, ChijiRelive)
ENUM(GameCompleteType, Normal, Chiji, Guide, Solo, Boss, GuildInTurn, SoloInTurn)
ENUM(VoiceMsgType, AssembleA, AssembleB, PickupBomb, DisposeBomb, LetMeCure, IAmMT, Danger, CrossRiver, CoverMe,
     SaveMe1, Hide, Run, LetMeDrive, FindACar, GetOnCar, PoisonComing, SaveMe2, GiveYouSth, NoticeTime, KeepUp, CureMe,
     Attack, CareGrass, FollowMe, Assemble, GoodJob, DontBeAfraid, InstallBomb, Football_Defence, Football_Defence2,
     Football_GiveMeball, Football_Run, Football_Run2, Count)
ENUM(RecordPlayerBehaviour, Operate, Attack, CatchCharacter, Offline, Online, ActionStart, ActionEnd, StartGame,
     EndGame)
ENUM(RoleType, None, CT, T)  // in the bomb mode
ENUM(GridTerrainType, None, Oil, Fire, Water, Ice, Grass, GrassFire, GrassAsh, WaterDeep, Fall, GrassNoFade)
ENUM(HitType, Damage, Cure, Status)
ENUM(PhyShapeType, None, Circle, Polygon, Rect)
ENUM(AiStrategyType, None, Attack, FindItem, FindWeapon, Roam, FindStore, C4Place, C4Help, C4Defence, C4Dispose,
     RiverPick, RiverCross, RiverAttack, RiverRoam, FindStoreInType, ChijiAttackBox, ChijiRoam, Blind, ChijiAttack,
     ManualStore, KeepAttack, Follow, RiverKeepAttack, FootballHoldBall, FootballNoBallDefence, FootballNoBallAttack,
     FootballGoalKeeper, MonsterAttack = 100, MonsterPartol, MonsterRoam, MonsterEscape, MonsterIdle, MonsterCrab,
     GuideFollow = 200, GuideMove, GuideThrow, GuideTurn, GuideAttack)

// Where the camera stands.
struct GameCameraSetting : MySerializable {
  // A setting that nobody fills in is all zeros; distScale below starts at 0 as well, not at 1.
  float roll = 0, dist = 0, fov = 0, yaw = 0, offsetX = 0, offsetY = 0, offsetZ = 0, maxPosX = 0, minPosX = 0;
  float distScale = 0, maxDist = 0;
  // Names the base and then all eleven fields; a new field must be added here too to belong to the
  // record.
  RECORD(GameCameraSetting, MySerializable, roll, dist, fov, yaw, offsetX, offsetY, offsetZ, maxPosX, minPosX,
         distScale, maxDist)
};
