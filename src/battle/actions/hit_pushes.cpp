// The game server settles every hit, cure and buff; the client takes its numbers and shows them.

#include "battle/actions/action_kit.h"
#include "battle/match/follow_camera.h"
#include "battle/objects/weapon_kinds.h"
#include "battle/skills/skill_scenario.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "model/skill_info.h"
#include "net/push.h"
#include "protocol/const.h"

namespace {

// The attacker or the target of a hit. Each member may be null.
struct HitParticipant {
  MyGameObject* object;
  IBattleObject* battle = dynamic_cast<IBattleObject*>(object);
  MyCharacter* character = dynamic_cast<MyCharacter*>(object);
  Node* node = battle ? object->node : nullptr;
  explicit HitParticipant(int32_t id) : object(FindObject(id)) {}
};

void Cure(const HitParticipant& target, const HitParticipant& source, int32_t value, ChangeHpType type) {
  target.battle->SetHp(target.battle->GetHp() + value, type);
  target.battle->HandleOnCure(source.battle, value);
}

// `angers`: the target gains anger by it.
void ApplyDamage(const HitParticipant& target, int32_t damage, ChangeHpType type, bool angers) {
  target.battle->SetHp(std::max(0, target.battle->GetHp() - damage), type);
  if (angers && target.character && damage > 0)
    target.character->myCharacterEntity()->AddAnger(Formula::GetDamageAnger(damage, target.battle->GetBattlePropDict()),
                                                    /*fireAddAnger=*/true);
}

// Who hits an enemy gains anger by it.
void AngerAttacker(const HitParticipant& target, const HitParticipant& source, int32_t damage) {
  if (!source.character || source.battle->GetFaction() == target.battle->GetFaction()) return;
  auto attacker = source.character->myCharacterEntity();
  attacker->AddAnger(Formula::GetAttackAnger(damage, target.battle->GetBattlePropDict(), attacker->PropDict),
                     /*fireAddAnger=*/true);
}

// `animated`: the target shows its animation of being hit.
void TellDamage(Game& game, const HitParticipant& target, const HitParticipant& source, int32_t damage, bool animated) {
  game.OnDamage(target.object, source.battle ? source.object : nullptr, damage);
  target.battle->HandleOnDamage(source.battle, damage, animated);
}

bool IsHeard(const Vector3& pos) {
  auto listener = MyAudioListener::Instance();
  return listener && (listener->node->Position() - pos).LengthSquared() < Const::SOUND_MAX_DIST_SQR;
}

// Plays the effects and sounds of a hit, as far as the player can see or hear them from where he is.
void ShowHit(const HitMsg& msg, const HitInfo& hit, const HitParticipant& target, const HitParticipant& source,
             SkillScenario* scenario) {
  using T = TriggerManager;
  bool heard = IsHeard(target.battle ? target.node->Position() : msg.Pos);
  bool seen = target.battle ? target.battle->IsInCamera() : heard;  // A blow on the ground is seen if it is near.
  if (!heard && !seen) return;

  auto facing = msg.Dir.LengthSquared() > 0.001f ? Quaternion::LookRotation(msg.Dir) : Quaternion::Identity();
  auto param = TriggerParams::Of({{"hit_pos", msg.Pos}, {"hit_rotation", facing}});
  if (target.battle) param->Set("hp", target.battle->GetHp());
  Node* targetNode = target.battle ? target.node : CreateTemporaryNode("hit tmp object", {msg.Pos}, /*seconds=*/3);
  auto play = [&](auto effect, Node* parent = nullptr) {  // An effect may end when its parent goes.
    T::ExecuteTrigger(effect, targetNode, source.node, parent, param);
  };
  bool isDamage = hit.HitType == HitType::Damage;  // otherwise a cure
  bool alive = target.battle && target.battle->GetHp() > 0;

  if (heard) {
    play(hit.DamageSoundEffect);
    if (alive) play(hit.DamageCharacterSoundEffect);
    if (isDamage && hit.UseGlobalDamageSoundEffect) play(T::GetGlobalPrefab(&T::myGlobalDamageSoundTrigger));
    if (isDamage && alive && hit.UseGlobalDamageCharacterSoundEffect)
      play(T::GetGlobalPrefab(&T::myGlobalDamageCharacterSoundTrigger));
  }
  if (seen) {
    if (target.battle && hit.UseTargetDamageEffect) play(target.battle->GetDamageTrigger(), targetNode);
    play(hit.DamageEffectID, NodeOf(scenario));  // With the skill as parent, its later blows can end this effect.
    if (isDamage && hit.UseGlobalDamageEffect) play(T::GetGlobalPrefab(&T::myGlobalDamageTrigger));
  }
}

}  // namespace

// A skill has hit somebody, or only the ground: then there is no target. `HitIndex` finds the blow among all steps of
// the skill.
static void MsgGameHit(Game& game, const HitMsg& msg) {
  auto info = GameEntityManager::GetInfo<SkillInfo>(msg.SkillClassId);
  auto& hit = info->TriggerList[static_cast<size_t>(msg.HitIndex)].To<HitInfo>();
  auto* scenario = FindObject<SkillScenario>(msg.SkillId);
  HitParticipant source(msg.SourceId), target(msg.TargetId);

  if (target.battle && hit.HitType != HitType::Damage) {
    Cure(target, source, msg.DamageValue, hit.ChangeHpType);
  } else if (target.battle) {
    ApplyDamage(target, msg.DamageValue, hit.ChangeHpType, info->AddDamageAnger);
    if (info->AddAttackAnger && target.character) AngerAttacker(target, source, msg.DamageValue);
    TellDamage(game, target, source, msg.DamageValue, hit.UseGlobalDamageAnimation);
  }

  // Some blows end other effects of their skill, as far as these run. The blow's own effect may have such a name, too,
  // so it is started after this.
  if (scenario)
    for (auto& name : hit.DestroyTriggerNames) scenario->GetNamedTrigger(name).End();
  ShowHit(msg, hit, target, source, scenario);
  if (scenario && target.character && target.battle->GetHp() <= 0)
    scenario->PlayKillEffect(*target.character, /*param=*/{});

  game.OnHit(
      {msg.SourceId, msg.TargetId, msg.SkillId, msg.SkillClassId, msg.HitIndex, msg.Pos, msg.Dir, msg.DamageValue});
  // The hit may end an effect of the skill, such as the missile that has struck.
  if (auto end = msg.UserObject.As<EndClientTrigger>(); end && scenario) scenario->EndSkillClientTrigger(end->Id);
}
GAME_PUSH(GAME_HIT, MsgGameHit)

// A hit or a cure that comes from no skill.
static void MsgGameSimpleHit(Game& game, const SimpleHitMsg& msg) {
  HitParticipant source(msg.SourceId), target(msg.TargetId);
  if (!target.battle) return;
  // This gives anger only for what is done to enemies, so a cure of the own side gives none.
  AngerAttacker(target, source, msg.DamageValue);
  if (msg.HitType != HitType::Damage) {
    Cure(target, source, msg.DamageValue, msg.ChangeHpType);
  } else {
    ApplyDamage(target, msg.DamageValue, msg.ChangeHpType, /*angers=*/true);
    TellDamage(game, target, source, msg.DamageValue, /*animated=*/true);
  }
  TriggerManager::ExecuteTrigger(msg.EffectId, /*source=*/target.node, /*target=*/source.node);  // on who was hit
}
GAME_PUSH(GAME_SIMPLE_HIT, MsgGameSimpleHit)

// The character has got something that improves his properties for good, and gives him health or experience at once.
static void MsgPassiveBuff(Game& game, const PassiveBuffMsg& msg) {
  auto character = game.GetEntity(msg.CharacterId).As<CharacterEntity>();
  if (!character) return LogUtils::Error("MsgPassiveBuff character not exist, id: {}", msg.CharacterId);
  character->AddPassivePropDict(msg.Props);
  int32_t level = character->Level;
  GiveBuff(*character, msg);
  Node* node = NodeOf(FindObject(msg.CharacterId));  // Without an object no effect starts.
  if (msg.UseGlobalEffect)
    TriggerManager::ExecuteGlobal(&TriggerManager::myEatBuffTrigger, /*source=*/node, /*target=*/node);
  TriggerManager::ExecuteTrigger(msg.EffectTrigger, /*source=*/node, /*target=*/node);
  if (character->Level != level)
    TriggerManager::ExecuteGlobal(&TriggerManager::myPlayerUpgradeTrigger, /*source=*/node, /*target=*/node);
}
GAME_PUSH(GAME_PASSIVE_BUFF, MsgPassiveBuff)

// A shield has taken a blow, and has to cool down for `CD` seconds. `Quality` is what it still bears.
static void MsgBreakShield(Game&, const BreakShieldMsg& msg) {
  if (auto* shield = FindObject<WeaponShield>(msg.WeaponId)) shield->OnBreakShield(msg.Quality, msg.CD);
}
GAME_PUSH(GAME_BREAK_SHIELD, MsgBreakShield)

// The character has paid for something other than a skill, such as catching a foe. For a skill, SkillAction takes the
// energy.
static void MsgCostEnergy(Game& game, const CostEnergyMsg& msg) {
  if (auto character = game.GetEntity(msg.CharacterId).As<CharacterEntity>())
    character->SetEnegy(character->GetEnegy() - msg.CostEnergy);
}
GAME_PUSH(GAME_COST_ENERGY, MsgCostEnergy)

// A shield has taken damage. It is an action of the object `SourceId`.
static void MsgGameFilterDamage(Game&, const FilterDamageMsg& msg) {
  auto* agent = ActionAgentOf(FindObject(msg.SourceId));
  auto action = agent ? agent->GetActionByCookie(msg.ActionCookie) : nullptr;
  if (auto* shield = action ? action->As<IFilterDamageAction>() : nullptr) shield->FilterDamage(msg.DamageValue);
}
GAME_PUSH(GAME_FILTER_DAMAGE, MsgGameFilterDamage)
