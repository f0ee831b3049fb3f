// Which kind of action plays which record.

#include "battle/actions/action_agent.h"
#include "battle/actions/death_actions.h"
#include "battle/actions/flight_actions.h"
#include "battle/actions/hide_actions.h"
#include "battle/actions/item_actions.h"
#include "battle/actions/move_actions.h"
#include "battle/actions/path_actions.h"
#include "battle/actions/ride_actions.h"
#include "battle/actions/skill_actions.h"
#include "battle/actions/weapon_actions.h"
#include "battle/objects/my_game_object.h"

namespace {

using Create = Ref<BaseAction> (*)();

// Ties a record class to the action that plays it. The lambda captures nothing, so it converts to
// the plain function pointer Create, and its return type is spelled out because the pointer's type
// has to match. Each call makes a new action, so two records of one class never share one.
template <class Record, class Action>
std::pair<int32_t, Create> Row() {
  return {ClassOf<Record>().typeCode, []() -> Ref<BaseAction> { return New<Action>(); }};
}
// The name is pasted into both classes: ROW(Move) becomes Row<MoveActionEntity, MoveAction>(). It
// therefore fits only where record and action share the name; other pairs call Row directly, as at
// the end of the table.
#define ROW(name) Row<name##ActionEntity, name##Action>()

// How to make the action that plays a record, by the type code of that record.
Map<int32_t, Create> Kinds() {
  // clang-format off
  return {
      ROW(ArmWeapon), ROW(CatchedByWeaponPart), ROW(Disable), ROW(Aim), ROW(SpareWeapon), ROW(Die), ROW(Move),
      ROW(Slide), ROW(NavMove), ROW(Turn), ROW(Scale), ROW(SpecialWeapon), ROW(Skill), ROW(Status), ROW(ThrowWeapon),
      ROW(CatchWeapon), ROW(KnockBack), ROW(CatchCharacter), ROW(Catched), ROW(Covered), ROW(LinearFly), ROW(Fall),
      ROW(Frozen), ROW(TickDamage), ROW(Immediate), ROW(Relive), ROW(InBag), ROW(RidePlane), ROW(Protect), ROW(Shield),
      ROW(Transfer), ROW(Hide), ROW(GrassHide), ROW(WeaponSpawn), ROW(WeaponDrop), ROW(WearAccessory), ROW(SkillOnEnd),
      ROW(SkillOnStart), ROW(Reborn), ROW(FakeDieStart), ROW(FakeDie), ROW(SkillMove), ROW(AnimationMove),
      ROW(AnimationGlobalMove), ROW(CoveredByBubble), ROW(PlaceC4), ROW(DisposeC4), ROW(StepStatus),
      ROW(ThrowCharacter), ROW(OwnerMoveByWeaponPart), ROW(Drifting), ROW(Flat), ROW(ActionListIn), ROW(AdditionStatus),
      ROW(CatchedWithDamageByWeaponPart), ROW(AdditionPropLevel), ROW(AdditionProp), ROW(GridTerrainGrassHide),
      ROW(InDeepWater), ROW(RestrictTurn), ROW(WeaponCharge), ROW(CountDown), ROW(TierStatus), ROW(Attracted),
      ROW(PassiveBuff), ROW(Pick), ROW(Switch), ROW(NavDrifting), ROW(Ride), ROW(BeenRide), ROW(CatchedByWeapon),
      ROW(SkillTransfer), ROW(PutdownWeapon), ROW(AccMove), ROW(SyncStatus), ROW(CharacterPartFly), ROW(Attach),
      ROW(Attached), ROW(TrackMove), ROW(HitSkill), ROW(AdditionKnockBack), ROW(DirectionStatus), ROW(HideWeapon),
      ROW(ChangeBody), ROW(UseItem), ROW(BlockTurn), ROW(MoveToTarget), ROW(StepCount), ROW(ArrowHook), ROW(Scared),
      ROW(CatchBall), ROW(Rotate), ROW(Appear), ROW(TransferSkill), ROW(ChargeProtect), ROW(BeenControl), ROW(Control),
      ROW(WeaponArmed), ROW(WeaponAim), ROW(WeaponSpared), ROW(WeaponFly), ROW(WeaponPartBack), ROW(WeaponPartFly),
      ROW(WeaponCover), ROW(WeaponTimeBoom), ROW(WeaponPartFixed), ROW(WeaponPartStay), ROW(WeaponPartFlyTrace),
      ROW(WeaponCatch), ROW(WeaponBelongFaction), ROW(WeaponRebound), ROW(AccessoryWeared), ROW(BubbleCover),
      ROW(BubbleFly), ROW(BubbleNormal), ROW(BubbleScale), ROW(ItemMove), ROW(ItemTrack), ROW(ItemHook),
      ROW(FireballCharge),
      // records whose action isn't called like them
      Row<PersistenceSkillActionEntity, BaseAction>(),
      Row<EndActionOnStatusActionEntity, StatusAction>(),
      Row<HideRoofActionEntity, RoofHideAction>(),
      Row<HideSmokeActionEntity, SmokeHideAction>(),
      Row<WeaponSyringeFullActionEntity, StatusAction>(),
  };
  // clang-format on
}

}  // namespace

// Makes the action that plays this record, ready to be started. Null if there is none for it.
Ref<BaseAction> ActionUtils::CreateActionByEntity(const Ref<ActionEntity>& entity, ActionAgent& aa) {
  // Built on the first call rather than at program start, so the classes are asked for their type
  // codes only then. Later calls read the same table.
  static const auto kinds = Kinds();
  // The record is read without a test, so it must not be null; DoAction and RefreshActions both
  // sort out null records first. A row is found only if the record's code equals the typeCode of
  // the class named in the row.
  auto* create = kinds.Find(int32_t{entity->GetOpCode()});
  if (!create) {
    // A record without a row costs only its own action: both callers take the null and go on.
    // DoAction has by then put the record into the handler's list, where it stays until it is
    // ended by its cookie or the list is cleared.
    LogUtils::Error("Unknown action type, entity: {}", entity->GetClass().name);
    return nullptr;
  }
  // Templates may leave this empty. It is then found when the agent gets its first action.
  if (!aa.myObject) aa.myObject = aa.node->Get<MyGameObject>();
  auto action = (*create)();
  // Init comes before anything else is asked of the action, since the agent reads type and cookie
  // from it when it applies its rules. The action isn't in the agent's list yet; the caller adds
  // and starts it, or drops it if the node is inactive.
  action->Init(entity, aa.myObject.get(), aa);
  return action;
}
