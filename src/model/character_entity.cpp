#include "model/character_entity.h"

#include <cmath>

#include "core/time_manager.h"
#include "model/accessory_mutex.h"
#include "model/formula.h"
#include "model/game.h"
#include "model/game_info.h"
#include "model/game_player.h"
#include "model/item_entities.h"
#include "model/level_tables.h"
#include "model/scene.h"
#include "model/weapon_entities.h"

// The character has come into the match. GameObject is the object that shows him, or null without a scene; PlayActions
// lets it go on with the actions that his record lists.
void CharacterEntity::Apply() {
  GameEntity::Apply();
  if (GameObject) GameObject->DoBeforeApply();  // Makes what moves it, as the actions need that.
  // The server's own numbers stay. Playing the actions changes them: it scales the health with its maximum, and adds
  // the energy that has come back since, though the speed of that isn't known yet.
  int32_t hp = _Hp;
  int32_t energy = PreEnegy;
  int32_t energyTime = RelativePreEnergyTime;
  PlayActions(*this);

  // CALC_PROP makes the properties anew, but first asks the old ones for the health's maximum.
  // InfoPropDict has entries only if his basic properties are others than those of his table's row.
  PropDict = InfoPropDict.empty() ? CharacterInfo()->PropDict : InfoPropDict;
  Formula::CALC_PROP(*this);
  PreEnegy = energy;
  RelativePreEnergyTime = energyTime;
  BeforeCalcProp();  // Books the energy that has come back, whose speed is known only now.
  SetHp(hp);

  if (GameObject) GameObject->DoApply();  // Takes its size and pose from the properties.
  // In the list of the match's players, his player now has this character.
  if (PlayerID > 0 && Game() && Game()->IsMainGame()) {
    Player = GamePlayerInfo::Find(PlayerID);
    if (Player) {
      Player->CharacterClassId = _ClassID;
      Player->CharacterId = Id;
      Player->SelectedCharacter = true;
    }
  }
  Applyed = true;
}

// Only scripts call this. The other events keep their listeners, which end with their owners.
void CharacterEntity::ClearListener() {
  GameEntity::ClearListener();
  OnHpUpdated.Clear();
  OnAngerUpdated.Clear();
  OnPropUpdated.Clear();
  OnLevelUpdated.Clear();
  OnExpUpdated.Clear();
  OnMoneyUpdated.Clear();
  OnEnegyUpdated.Clear();
}

// ---- health

void CharacterEntity::SetHp(int32_t hp) {
  if (hp == _Hp) return;
  int32_t old = std::exchange(_Hp, hp);
  OnHpUpdated(*this, hp - old);
}

// Listeners hear of the whole change first, also of what lies beyond the maximum and is lost.
void CharacterEntity::SetHp(int32_t hp, ChangeHpType changeType, bool toExp) {
  OnUnlimitedHpUpdated(*this, hp - _Hp, changeType, toExp);
  SetHp(std::max(0, std::min(GetProp(PropType::MaxHp), hp)));
}

// Health beyond the maximum becomes experience if the caller wants it (`hpToExp`) and the match allows it.
void CharacterEntity::AddHp(int32_t val, ChangeHpType changeType, bool hpToExp) {
  constexpr float kHpPerExp = 30;
  if (val == 0) return;
  int32_t maxHp = GetProp(PropType::MaxHp);
  float scale = 1;  // The kits of the weapon in his hand can make such a change larger or smaller.
  if (Weapon >= 1)
    if (auto weapon = Game()->GetEntity(Weapon).As<WeaponEntity>())
      scale = Formula::GetChangeHpScale(Formula::MergeKitProp(PropDict, weapon->KitPropDict), changeType);
  int32_t hp = _Hp + Formula::F2A(static_cast<float>(val) * scale);
  bool toExp = hpToExp && Game()->Info()->HpToExp;
  SetHp(hp, changeType, toExp);
  if (hp > maxHp && toExp) SetExp(Exp + static_cast<int32_t>(std::ceil(static_cast<float>(hp - maxHp) / kHpPerExp)));
}

// A share from 0 to 1.
float CharacterEntity::HpPercent() const {
  int32_t maxHp = GetProp(PropType::MaxHp);
  return maxHp == 0 ? 0 : static_cast<float>(_Hp) / static_cast<float>(maxHp);
}

// ---- anger and energy

// A value beyond the maximum raises the event each time, even if the anger was full before.
void CharacterEntity::SetAnger(int32_t value) {
  if (value == Anger) return;
  int32_t old = std::exchange(Anger, std::max(0, std::min(GetProp(PropType::MaxAnger), value)));
  OnAngerUpdated(*this, old, Anger);
}

void CharacterEntity::AddAnger(int32_t value, bool fireAddAnger) {
  if (fireAddAnger) OnAddAnger(*this, value);
  if (!StopAnger()) SetAnger(Anger + value);
}

// Whether the character gains no anger now: between rounds, or while an action prevents it.
bool CharacterEntity::StopAnger() const { return myStopAnger || (GameObject && GameObject->IsAngerStopped()); }

int32_t CharacterEntity::GetEnegy() const {
  int32_t max = GetProp(PropType::MaxEnegy);
  // While no time is noted, as for a new hero, he has all of his energy.
  if (RelativePreEnergyTime == 0) return max;
  float gained = TimeManager::CalcTimeElapsed(PreEnergyTime()) * static_cast<float>(GetProp(PropType::EnegyRecoverSpd));
  float enegy = static_cast<float>(PreEnegy) + gained;
  return enegy >= static_cast<float>(max) ? std::max(0, max) : std::max(0, static_cast<int32_t>(enegy));
}

void CharacterEntity::SetEnegy(int32_t value) {
  PreEnegy = std::max(0, value);
  if (Game()) RelativePreEnergyTime = Game()->GetRelativeTime();
  OnEnegyUpdated(*this);
}

// ---- experience, money and shield

void CharacterEntity::SetExp(int32_t exp) {
  int32_t oldExp = std::exchange(Exp, exp);
  int32_t oldLevel = Level;
  Level = NumericalManager::CalcLevelByExp(exp, Game()->Info()->LevelCfgKey).level;
  OnExpUpdated(*this, oldExp, exp);
  if (Level == oldLevel) return;
  Formula::CALC_PROP(*this);
  OnLevelUpdated(*this, oldLevel);
}

// The level always follows from the experience, so the character gets as much of that as the other level needs.
void CharacterEntity::AddLevel(int32_t val) {
  if (val == 0) return;
  auto& key = Game()->Info()->LevelCfgKey;
  auto levels = NumericalManager::GetMinMaxLevel(key);
  int32_t target = std::max(levels.min, std::min(levels.max, Level + val));
  if (target != Level) SetExp(NumericalManager::GetLevelExp(target, key));
}

// These levels only make his properties better. The experience and the level that follows from it stay.
void CharacterEntity::AddAdditionLevel(int32_t level) {
  AdditionLevel += level;
  Formula::CALC_PROP(*this);
}

void CharacterEntity::SetMoney(int32_t money) {
  if (money == _Money) return;
  _Money = money;
  OnMoneyUpdated(*this);
}

void CharacterEntity::SetActionShield(int32_t cookie, int32_t shield) {
  ActionShieldDict[cookie] = shield;
  CalcTotalActionShiled();
}

void CharacterEntity::RemoveActionShield(int32_t cookie) {
  ActionShieldDict.erase(cookie);
  CalcTotalActionShiled();
}

void CharacterEntity::CalcTotalActionShiled() {
  int32_t total = 0;
  for (auto& [cookie, shield] : ActionShieldDict) total += shield;
  int32_t old = std::exchange(_Shield, total);
  if (total != old) OnShieldUpdate(*this, total - old);
}

// ---- properties

int32_t CharacterEntity::GetProp(PropType type) const { return Formula::GetProp(PropDict, type); }
float CharacterEntity::GetFloatProp(PropType type) const { return Formula::GetFloatProp(PropDict, type); }
int32_t CharacterEntity::GetSpeed() const { return Formula::SPEED(PropDict); }

// A layer is what one action, accessory or item adds to the properties. AddLayer throws if there is one with this key
// already; SetLayer replaces it. Neither does anything without properties, so that SetLayer then keeps the old layer.
template <class K>
void CharacterEntity::AddLayer(Map<K, PropMap>& layers, const K& key, const PropMap& props) {
  if (props.empty()) return;
  layers.Add(key, props);
  Formula::CALC_PROP(*this);
}
template <class K>
void CharacterEntity::SetLayer(Map<K, PropMap>& layers, const K& key, const PropMap& props) {
  if (props.empty()) return;
  layers[key] = props;
  Formula::CALC_PROP(*this);
}
template <class K>
void CharacterEntity::RemoveLayer(Map<K, PropMap>& layers, const K& key) {
  if (layers.erase(key)) Formula::CALC_PROP(*this);
}

void CharacterEntity::AddActionProp(int32_t cookie, const PropMap& props) { AddLayer(ActionPropDict, cookie, props); }
void CharacterEntity::SetActionProp(int32_t cookie, const PropMap& props) { SetLayer(ActionPropDict, cookie, props); }
void CharacterEntity::RemoveActionProp(int32_t cookie) { RemoveLayer(ActionPropDict, cookie); }

void CharacterEntity::AddAdditionActionProp(const Text& postfix, int32_t cookie, const PropMap& props) {
  if (!props.empty()) AddLayer(AdditionPropDict[postfix], cookie, props);
}
void CharacterEntity::SetAdditionActionProp(const Text& postfix, int32_t cookie, const PropMap& props) {
  if (!props.empty()) SetLayer(AdditionPropDict[postfix], cookie, props);
}
void CharacterEntity::RemoveAdditionActionProp(const Text& postfix, int32_t cookie) {
  if (auto* layers = AdditionPropDict.Find(postfix)) RemoveLayer(*layers, cookie);
}

void CharacterEntity::AddAccessoryProp(int32_t id, const PropMap& props) { AddLayer(AccessoryPropDict, id, props); }
void CharacterEntity::RemoveAccessoryProp(int32_t id) { RemoveLayer(AccessoryPropDict, id); }
void CharacterEntity::AddPassiveProp(int32_t id, const PropMap& props) { AddLayer(TaggedPassivePropDict, id, props); }
void CharacterEntity::RemovePassiveProp(int32_t id) { RemoveLayer(TaggedPassivePropDict, id); }

void CharacterEntity::SetWeaponProp(const PropMap& props) {
  WeaponPropDict = props;
  Formula::CALC_PROP(*this);
}
void CharacterEntity::RemoveWeaponProp() {
  if (WeaponPropDict.IsAbsent()) return;
  WeaponPropDict = Absent;
  Formula::CALC_PROP(*this);
}
void CharacterEntity::RemoveGameProp() {
  if (GamePropDict.IsAbsent()) return;
  GamePropDict = Absent;
  Formula::CALC_PROP(*this);
}

static void Add(PropMap& to, const PropMap& props) {
  for (auto& [type, value] : props) to[type] += value;
}

void CharacterEntity::AddPassivePropDict(const PropMap& props) {
  if (props.empty()) return;
  Add(PassivePropDict, props);
  Formula::CALC_PROP(*this);
}
void CharacterEntity::ResetPassiveProp() {
  PassivePropDict = Empty;
  Formula::CALC_PROP(*this);
}
void CharacterEntity::MergeSkillProps(int32_t skillId, const PropMap& props) { Add(SkillPropDict[skillId], props); }

// ---- the bag

// A cell that holds the same kind if such items stack, otherwise the first free one.
int32_t CharacterEntity::FindBagIndex(const GameEntity& entity) const {
  int32_t capacity = GetProp(PropType::BagCapacity);
  auto* item = dynamic_cast<const ItemEntity*>(&entity);
  if (item && item->ItemInfo() && item->ItemInfo()->Overlay) {
    for (int32_t index = 0; index < capacity; ++index) {
      auto first = Game()->GetEntity(SelectInBag(index));
      if (first && first->_ClassID == entity._ClassID) return index;
    }
  }
  for (int32_t index = 0; index < capacity; ++index)
    if (!Bag.contains(index)) return index;
  return -1;
}

// Puts a thing into the bag's cell `index`, and returns that number again.
int32_t CharacterEntity::AddToBag(const GameEntity& entity, int32_t index) {
  auto& cell = Bag[index];
  if (!cell) {
    cell = New<BagCell>();
    cell->Index = index;
  }
  cell->Entities.push_back(entity.Id);
  OnBagUpdated(*this, index);
  return index;
}

int32_t CharacterEntity::SelectInBag(int32_t index) const {
  auto* cell = Bag.Find(index);
  return cell && !(*cell)->Entities.empty() ? (*cell)->Entities[0] : -1;
}

void CharacterEntity::RemoveInBag(int32_t index, int32_t id) {
  auto* cell = Bag.Find(index);
  if (!cell) return;
  if (id > 0) (*cell)->Entities.Remove(id);
  if (id <= 0 || (*cell)->Entities.empty()) Bag.erase(index);
  OnBagUpdated(*this, index);
}

bool CharacterEntity::IsAccessoryDiscard(int32_t classID) const {
  return std::any_of(AccessoryList.begin(), AccessoryList.end(), [&](int32_t id) {
    auto worn = Game()->GetEntity(id);
    return worn && AccessoryMutexManager::GetBehaviour(worn->_ClassID, classID) == AccessoryMutexBehaviour::Discard;
  });
}
