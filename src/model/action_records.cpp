/*
 * Makes the action records known to the protocol layer in one call, by passing their classes as
 * template arguments to RegisterRecords. No objects are handed over: the classes themselves are
 * the whole input, so the model headers above must declare each name in the list. The call has to
 * come before the first action is sent or read. A new action needs its class in one of those
 * headers and its name in this list, and the compiler can't notice when the second step is
 * forgotten.
 */
#include "model/action_entity.h"
#include "model/character_actions.h"
#include "model/item_actions.h"
#include "model/object_actions.h"
#include "model/records.h"
#include "model/source_info_codec.h"
#include "model/status_actions.h"
#include "model/weapon_actions.h"
#include "protocol/register_records.h"

// A record that isn't listed can't be sent or read. The order of the list doesn't matter.
void RegisterActions() {
  // A base class doesn't stand in for the classes derived from it, so both are named:
  // MoveActionEntity and AccMoveActionEntity, or TurnActionEntity and RestrictTurnActionEntity.
  // ActionType can't tell such records apart, since both walks set Move, and
  // ThrowWeaponActionEntity and ThrowCharacterActionEntity both set Throw. End records such as
  // MoveActionEndInfo are records of their own and need an entry beside the action they end. The
  // same goes for actions carried inside another record, as in the ActionList of
  // SpecialWeaponActionEndInfo, which holds references to the base ActionEntity.
  RegisterRecords<
      ActionEntity, TimedActionEntity, StatusActionEntity, ImmediateActionEntity, ActionEndInfo, PosActionEndInfo,
      AccessoryActionEntity, CharacterActionEntity, CharacterTimedActionEntity, DirectionActionEntity,
      WeaponActionEntity, KnockBackActionEntity, AdditionKnockBackActionEntity, HitSkillActionEntity,
      ChangeBodyActionEntity, MoveActionEntity, SlideActionEntity, NavMoveActionEntity, TurnActionEntity,
      ScaleActionEntity, LinearFlyActionEntity, SkillMoveActionEntity, OwnerMoveByWeaponPartActionEntity,
      RestrictTurnActionEntity, AccMoveActionEntity, TrackMoveActionEntity, BlockTurnActionEntity,
      MoveToTargetActionEntity, RotateActionEntity, MoveActionEndInfo, PersistenceSkillActionEntity,
      SpecialWeaponActionEntity, SkillActionEntity, SkillOnEndActionEntity, SkillOnStartActionEntity,
      TransferSkillActionEntity, SpecialWeaponActionEndInfo, DieActionEntity, ReliveActionEntity, RebornActionEntity,
      FakeDieStartActionEntity, FakeDieActionEntity, AdditionPropLevelActionEntity, AdditionPropActionEntity,
      CountDownActionEntity, SyncStatusActionEntity, ThrowWeaponActionEntity, CatchWeaponActionEntity,
      CatchCharacterActionEntity, CatchedActionEntity, ThrowCharacterActionEntity, BeenRideActionEntity,
      CharacterPartFlyActionEntity, ArrowHookActionEntity, CatchBallActionEntity, BeenControlActionEntity,
      AimActionEntity, CoveredActionEntity, HideActionEntity, GrassHideActionEntity, PlaceC4ActionEntity,
      DisposeC4ActionEntity, GridTerrainGrassHideActionEntity, HideWeaponActionEntity, UseItemActionEntity,
      WearAccessoryActionEntity, AccessoryWearedActionEntity, BubbleCoverActionEntity, BubbleFlyActionEntity,
      BubbleNormalActionEntity, BubbleScaleActionEntity, ItemMoveActionEntity, ItemTrackActionEntity,
      ItemHookActionEntity, FireballChargeActionEntity, DisableActionEntity, FallActionEntity, InBagActionEntity,
      RidePlaneActionEntity, TransferActionEntity, DriftingActionEntity, AdditionStatusActionEntity,
      PassiveBuffActionEntity, NavDriftingActionEntity, RideActionEntity, StepCountActionEntity, ControlActionEntity,
      CatchedByWeaponPartActionEntity, AnimationMoveActionEntity, AnimationGlobalMoveActionEntity,
      ActionListInActionEntity, CatchedWithDamageByWeaponPartActionEntity, WeaponChargeActionEntity,
      CatchedByWeaponActionEntity, HideRoofActionEntity, StepStatusActionEntity, TierStatusActionEntity,
      PickActionEntity, SwitchActionEntity, EndActionOnStatusActionEntity, FrozenActionEntity,
      CoveredByBubbleActionEntity, FlatActionEntity, InDeepWaterActionEntity, HideSmokeActionEntity,
      DirectionStatusActionEntity, ScaredActionEntity, AppearActionEntity, TickDamageActionEntity, ProtectActionEntity,
      ShieldActionEntity, AttractedActionEntity, SkillTransferActionEntity, AttachActionEntity, AttachedActionEntity,
      ChargeProtectActionEntity, ArmWeaponActionEntity, SpareWeaponActionEntity, WeaponSpawnActionEntity,
      WeaponDropActionEntity, PutdownWeaponActionEntity, WeaponSyringeFullActionEntity, WeaponArmedActionEntity,
      WeaponAimActionEntity, WeaponSparedActionEntity, WeaponFlyActionEntity, WeaponCoverActionEntity,
      WeaponTimeBoomActionEntity, WeaponCatchActionEntity, WeaponBelongFactionActionEntity, WeaponReboundActionEntity,
      WeaponPartBackActionEntity, WeaponPartFlyActionEntity, WeaponPartFixedActionEntity, WeaponPartStayActionEntity,
      WeaponPartFlyTraceActionEntity>();
}
