/*
 * Makes the model's records known to the serializer, in one call that has to run before the first
 * of them is sent or read. RegisterModelRecords first calls four functions for other groups of
 * records, then registers the structs that records.h defines, and last sets by hand the one type
 * code that can't be found by name. The result is kept in the class description that ClassOf
 * returns for a type, not in anything this function hands back.
 */
#include "model/records.h"

#include "protocol/register_records.h"

// A record that isn't listed can't be sent or read. The order of the lists doesn't matter.
void RegisterModelRecords() {
  // These four calls matter to the list below as well, because many of its messages only hold a
  // Ref to a record that records.h merely declares. ActionMsg, for example, is listed here, but
  // the action it carries, such as a FallActionEntity, is a record of its own and needs its own
  // registration.
  RegisterMatch();
  RegisterEntities();
  RegisterActions();
  RegisterInfos();
  // A new struct in records.h needs an entry here too. A misspelt name stops the build, but a
  // forgotten one compiles and shows only when the record is to be sent or read. A derived record
  // is listed beside its base, as GameBossChallengeCompleteData is beside GameCompleteData. The
  // type code comes from the SerializeType value with the struct's name, so a struct named
  // differently there also needs an assignment after this call, like the one for FieldSpot.
  RegisterRecords<
      GameCameraSetting, GameExitResponse, GameCompleteData, GameDataAddMsg, GameDataRemoveMsg, GameDataUpdateMsg,
      GameCompleteMsg, GameDestroyMsg, GameKickOutMsg, GameStartMsg, GameStartTeamRequest, GameTimeRequest, SpeekMsg,
      DebugTagMsg, EmotionMsg, EmotionRequest, DebugSpeedRequest, ResetMatchMsg, GameConnectRequest, PlayerListMsg,
      GameMatchEndMsg, VoiceMsgRequest, GameVoiceMsg, DebugGameScoreRequest, GameExitAfterGameEndRequest,
      BehaviourRecordMsg, FactionScoreUpdateMsg, KillContributeMsg, SetExpMsg, SetMoneyMsg, KillDataMsg,
      PlayerGameEndRequest, PlayerCompleteGameRequest, PlayerGameCompleteMsg, PlayerGameEndMsg, MoveRequest,
      TurnRequest, StopRequest, FallRequest, FallEndRequest, AimRequest, SkillTriggerRequest, ThrowCharacterRequest,
      ThrowWeaponRequest, AimAttackBtnRequest, AttackBtnRequest, AttackBtnAimRequest, WeaponBtnRequest, SkillBtnRequest,
      SkillBtnAimRequest, StAimSkillRequest, SkillIndicateRequest, ActionChangeTypeRequest, ActionEndRequest,
      ActionEndResponse, ActionListRequest, ActionListResponse, ActionRequest, ActionResponse, CatchCharacterRequest,
      CatchCharacterResponse, CharacterActionResponse, CharacterRequest, DestroyEntityRequest, DamageRequest,
      EnableColliderRequest, ExtraAnimationRequest, DriveAiRequest, GuideSpawnEntityRequest, DestroySkillRequest,
      EntityDisappearMsg, EntityListAppearMsg, FixPosMsg, FixPosRotMsg, MainCharacterAppearMsg, PosDictMsg,
      PatrolSkillEntityMoveMsg, PatrolSkillEntityStopMsg, PatrolSkillEntityDieMsg, EntityListDisappearMsg,
      SweepRobotRestartMoveMsg, EntitySpawnPrepareMsg, EntityListMsg, MiniMapAppearMsg, MiniMapMoveMsg,
      MiniMapListAppearMsg, MiniMapListMoveMsg, ActionEndMsg, ActionEndListMsg, ActionListMsg, ActionMsg, SkillReadyMsg,
      ActionBtnMsg, ExtraAnimationMsg, AimMsg, PassiveBuffMsg, AimUpMsg, ClientSkillTriggerMsg, SkillIndicateMsg,
      GameSkillAssistantMsg, EndClientTrigger, CharacterReliveMsg, CharacterAIStateUpdateMsg, CharacterMsg,
      DropCharacterMsg, HitMsg, SimpleHitMsg, ColliderInfoMsg, BreakShieldMsg, FilterDamageMsg, CostEnergyMsg,
      PickWeaponRequest, PickToBagRequest, WeaponBulletMsg, WeaponEnegyMsg, TouchItemRequest, TouchItemMsg,
      TransferBulletMsg, WeaponDropMsg, WeaponSpawnRequest, StoreUpdateGoodsMsg, BuyMsg, StoreMenuMsg, BuyItemRequest,
      StoreInTypeUpdateGoodsMsg, UseGameToyRequest, UseGameToyMsg, EntityAppearMsg, CustomJoystickData,
      RobotEnterGameRequest, RobotEnterTeamRequest, GameGridTerrainUpdatedMsg, GameGridTerrainClearListMsg,
      GridTerrainEntityListAppearMsg, GameGridTerrainClearGridMsg, GameGridTerrainUpdateEntityGridMsg,
      GameGridTerrainGridUpdatedMsg, C4Msg, FieldSpot, BallRollMsg, FootballSpotMsg, ChijiStepMsg, MonsterSpawnRequest,
      MonsterDefenceBatchMsg, MonsterDefenceBatchEndMsg, MonsterKillDataUpdateMsg, MonsterKillDataAddMsg,
      MonsterKillDataRemoveMsg, GamePlayerMineDataAddMsg, GamePlayerMineDataRemoveMsg, GamePlayerMineDataUpdateMsg,
      TeamMineCompleteUpdateMsg, PlayerReEnterTrainingNoviceMsg, GameNoviceShowExitTipMsg, CharacterStarDataAddMsg,
      CharacterStarDataRemoveMsg, CharacterStarDataUpdateMsg, CharacterStarCompleteUpdateMsg, BossChallengeTopData,
      PlayerCostGameTicketRequest, PlayerBossChallengedRequest, BossChallengedRequest, PlayerBossChallengeDataAddMsg,
      RollRewardData, RollRewardResult, PlayerRollRewardResultRequest, PlayerRollRewardResultMsg,
      PlayerRollRewardRequest, GameBossChallengeCompleteData, BossChallengeData, CollectionParam, ChestRewardData>();
  // SerializeType calls this record FootballSpot, so the registration has found no code for it. Nobody reads a record
  // of this code: spots travel in the list of a FootballSpotMsg. With a code that isn't registered, a spot that is sent
  // by itself has an empty body.
  ClassOf<FieldSpot>().typeCode = static_cast<uint16_t>(SerializeType::FootballSpot);
}
