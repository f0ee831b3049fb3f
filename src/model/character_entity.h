#pragma once
// A character of a match: a player's hero, a robot or a monster. What it can do is told by its properties,
// which are computed from their layers whenever one of them changes.

#include "model/character_info.h"
#include "model/game_entity.h"
#include "protocol/enums.h"

struct GamePlayerInfo;

struct BagCell : MySerializable {
  int32_t Index = 0;               // cell index
  List<int32_t> Entities = Empty;  // the ids of the items in it, the oldest first
  RECORD(BagCell, MySerializable, Index, Entities)
};
// The cells of a bag by their index.
struct BagCells : Map<int32_t, Ref<BagCell>> {
  using Map<int32_t, Ref<BagCell>>::Map;
};

struct CharacterEntity : GameEntity, IActionHandleEntity, PropLayers {
  Text Name = "";            // display name
  int32_t Weapon = -1;       // entity id of the weapon in hand; -1 none
  int32_t SpareWeapon = -1;  // entity id of the spare weapon; -1 none
  BagCells Bag = Empty;
  bool IsPlayer = false, IsRobot = false;
  bool IsAI = false;  // driven by the server's AI now
  bool IsGM = false;
  Text Icon = "";  // icon name
  int32_t WinActionId = 0, LoseActionId = 0, MVPActionId = 0;
  int32_t Anger = 0;  // anger points, 0 to MaxAnger
  int32_t _Hp = 0;
  int32_t PreEnegy = 0;               // energy at the last energy stamp
  int32_t RelativePreEnergyTime = 0;  // when the energy was PreEnegy; 0: it is full
  int32_t Exp = 0;                    // experience in this match
  int32_t Level = 0;                  // level derived from Exp
  int32_t AdditionLevel = 0;  // extra levels granted by running actions, added to Level for the level properties
  int32_t _Money = 5;
  int32_t PlayerID = 0;   // id of the controlling player; 0 or less for characters without one
  int32_t Faction = 127;  // faction (team) number
  Map<int32_t, int32_t> LastSkillTimeDict = Empty;
  List<int32_t> AccessoryList = Empty;
  GenderType Gender{};
  int32_t _Shield = 0;
  float StunWeakFactor = 1;
  RECORD(CharacterEntity, GameEntity, Name, Weapon, SpareWeapon, Bag, ActionHandler, IsPlayer, IsRobot, IsAI, IsGM,
         Icon, WinActionId, LoseActionId, MVPActionId, Anger, _Hp, PreEnegy, RelativePreEnergyTime, Exp, Level,
         AdditionLevel, _Money, PlayerID, Faction, LevelPropDict, PassivePropDict, LastSkillTimeDict, AccessoryList,
         Gender, _Shield, StunWeakFactor, GamePropDict)

  Ref<GamePlayerInfo> Player;   // who plays it
  bool Applyed = false;         // set once Apply has finished; the HUD shows heal numbers only for applied characters
  int32_t HideWeaponCount = 0;  // running actions that hide its weapon
  Map<int32_t, int32_t> ActionShieldDict = Empty;  // by the cookie of the action that gives it

  Ptr<const ::CharacterInfo> CharacterInfo() const { return InfoAs<::CharacterInfo>(); }
  void Apply() override;
  void ClearListener() override;

  // ---- health; changes are told unclamped, too, so that they can be passed on whole
  int32_t Hp() const { return _Hp; }
  void SetHp(int32_t hp);
  void SetHp(int32_t hp, ChangeHpType changeType, bool toExp);
  void AddHp(int32_t val, ChangeHpType changeType, bool hpToExp);
  float HpPercent() const;
  Event<CharacterEntity&, int32_t> OnHpUpdated;  // the change
  Event<CharacterEntity&, int32_t, ChangeHpType, bool> OnUnlimitedHpUpdated;

  // ---- anger
  int32_t GetAnger() const { return Anger; }
  void SetAnger(int32_t value);
  void AddAnger(int32_t value, bool fireAddAnger);
  void DecreaseAnger(int32_t value) { SetAnger(Anger - value); }
  bool StopAnger() const;  // by the match or a running action
  void SetStopAnger(bool stop) { myStopAnger = stop; }
  Event<CharacterEntity&, int32_t, int32_t> OnAngerUpdated;  // the old, the new
  Event<CharacterEntity&, int32_t> OnAddAnger;               // also when none is gained

  // ---- energy, which comes back with time
  int32_t GetEnegy() const;
  void SetEnegy(int32_t value);
  int64_t PreEnergyTime() const { return ToAbsoluteTime(RelativePreEnergyTime); }
  Event<CharacterEntity&> OnEnegyUpdated;

  // ---- experience and level
  void SetExp(int32_t exp);
  void AddLevel(int32_t val);
  void AddAdditionLevel(int32_t level);
  Event<CharacterEntity&, int32_t> OnLevelUpdated;         // the old one
  Event<CharacterEntity&, int32_t, int32_t> OnExpUpdated;  // the old, the new

  int32_t Money() const { return _Money; }
  void SetMoney(int32_t money);
  Event<CharacterEntity&> OnMoneyUpdated;  // the Money setter, only when the value changes

  // ---- shield, the sum of what running actions give
  int32_t Shield() const { return _Shield; }
  void SetActionShield(int32_t cookie, int32_t shield);
  void RemoveActionShield(int32_t cookie);
  Event<CharacterEntity&, int32_t> OnShieldUpdate;  // the change

  // ---- properties
  int32_t GetProp(PropType type) const;
  float GetFloatProp(PropType type) const;
  const PropMap& GetPropDict() const { return PropDict; }
  int32_t GetSpeed() const;

  // Each recomputes them where something changed; absent or empty ones are passed over. Add throws when the
  // key is there already.
  void AddActionProp(int32_t cookie, const PropMap& props);
  void SetActionProp(int32_t cookie, const PropMap& props);
  void RemoveActionProp(int32_t cookie);
  void AddAdditionActionProp(const Text& postfix, int32_t cookie, const PropMap& props);
  void SetAdditionActionProp(const Text& postfix, int32_t cookie, const PropMap& props);
  void RemoveAdditionActionProp(const Text& postfix, int32_t cookie);
  void SetWeaponProp(const PropMap& props);  // empty ones as well
  void RemoveWeaponProp();
  void SetGameProp(const PropMap& props) { GamePropDict = props; }  // counts from the next time on
  void RemoveGameProp();
  void AddAccessoryProp(int32_t id, const PropMap& props);
  void RemoveAccessoryProp(int32_t id);
  void AddPassiveProp(int32_t id, const PropMap& props);
  void RemovePassiveProp(int32_t id);
  void AddPassivePropDict(const PropMap& props);  // adds to the values that are there
  void ResetPassiveProp();
  void MergeSkillProps(int32_t skillId, const PropMap& props);  // recomputes nothing

  // Called around each recomputation.
  void BeforeCalcProp() { SetEnegy(GetEnegy()); }
  void FirePropUpdated() { OnPropUpdated(*this); }
  Event<CharacterEntity&> OnPropUpdated;

  // ---- the bag
  int32_t FindBagIndex(const GameEntity& entity) const;  // the cell for a new item; -1 when it is full
  int32_t AddToBag(const GameEntity& entity, int32_t index);
  int32_t SelectInBag(int32_t index) const;     // the oldest item there, or -1
  void RemoveInBag(int32_t index, int32_t id);  // an id of 0 or less: the whole cell
  Event<CharacterEntity&, int32_t> OnBagUpdated;

  bool IsAccessoryDiscard(int32_t classID) const;  // whether one that it wears refuses those of this class

 private:
  void CalcTotalActionShiled();
  template <class K>
  void AddLayer(Map<K, PropMap>& layers, const K& key, const PropMap& props);
  template <class K>
  void SetLayer(Map<K, PropMap>& layers, const K& key, const PropMap& props);
  template <class K>
  void RemoveLayer(Map<K, PropMap>& layers, const K& key);
  bool myStopAnger = false;
};
