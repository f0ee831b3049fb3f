// Parts of the screens of the modes that are played in bouts: the players of both sides, clocks, the ball's mini-map.

#include "battle/actions/action_agent.h"
#include "battle/modes/screens/mode_parts.h"
#include "battle/objects/items.h"
#include "battle/objects/my_character.h"
#include "battle_ui/hud/relive_panels.h"
#include "battle_ui/hud_utils.h"
#include "battle_ui/mini_map/mini_map_managers.h"
#include "battle_ui/mini_map/mini_map_points.h"
#include "model/item_entities.h"
#include "model/weapon_entities.h"
#include "settings/setting_manager.h"
#include "ui/widgets/countdown_ui.h"

// ---- the players

class ArenaPlayerItemUI : public HeadItem {
 public:
  virtual void Init(MyCharacter& character);
  const Weak<MyCharacter>& Character() const { return myCharacter; }
  COMPONENT(ArenaPlayerItemUI, HeadItem, myNameText, myHPSlider)

 private:
  void HPUpdateHandler(CharacterEntity& entity, int32_t value);
  Weak<Label> myNameText;
  Weak<Slider> myHPSlider;  // may be none
  Weak<MyCharacter> myCharacter;
};
REGISTER_COMPONENT(ArenaPlayerItemUI)

void ArenaPlayerItemUI::Init(MyCharacter& character) {
  auto& entity = *character.myCharacterEntity();
  myCharacter = &character;
  myNameText->text = entity.Name;
  myHeadImage->sprite = ResourceManager::LoadSprite(character.Info().Icon);
  mySubscriptions.Add(character.OnDie, this, [this] { ShowDead(true); });
  mySubscriptions.Add(character.OnRelive, this, [this] { ShowDead(false); });
  mySubscriptions.Add(entity.OnHpUpdated, this, &ArenaPlayerItemUI::HPUpdateHandler);
  ShowDead(IsDead(entity));
  HPUpdateHandler(entity, 0);
}

void ArenaPlayerItemUI::HPUpdateHandler(CharacterEntity& entity, int32_t) {
  if (myHPSlider) myHPSlider->SetValue(entity.HpPercent());
}

class ArenaPlayerPanel : public GameUIBase {
 public:
  void Init() override;
  void AddCharacter(CharacterEntity& entity);
  void RemoveCharacter(const CharacterEntity& entity);
  COMPONENT(ArenaPlayerPanel, GameUIBase, mySelfGrid, myEnermyGrid, mySelfItemPrefab, myEnermyItemPrefab)

 private:
  void AddEntityHandler(const Ref<GameEntity>& ent);
  void RemoveEntityHandler(int32_t id);
  Weak<Node> mySelfGrid, myEnermyGrid, mySelfItemPrefab, myEnermyItemPrefab;
};
REGISTER_COMPONENT(ArenaPlayerPanel)

void ArenaPlayerPanel::Init() {
  for (auto& character : AllCharacters()) AddEntityHandler(character);
  MeManager::MainGame()->OnAddEntity.Add(this, &ArenaPlayerPanel::AddEntityHandler);
  MeManager::MainGame()->OnRemoveEntity.Add(this, &ArenaPlayerPanel::RemoveEntityHandler);
}

void ArenaPlayerPanel::AddEntityHandler(const Ref<GameEntity>& ent) {
  if (auto character = ent.As<CharacterEntity>(); character && character->PlayerID > 0) AddCharacter(*character);
}

void ArenaPlayerPanel::RemoveEntityHandler(int32_t id) {
  if (auto character = FindCharacter(id)) RemoveCharacter(*character);
}

void ArenaPlayerPanel::AddCharacter(CharacterEntity& entity) {
  auto& row = entity.Faction == MeManager::Faction() ? AddCopy(*mySelfItemPrefab, *mySelfGrid)
                                                     : AddCopy(*myEnermyItemPrefab, *myEnermyGrid);
  row.SetSiblingIndex(0);
  row.Get<ArenaPlayerItemUI>()->Init(*entity.ObjectAs<MyCharacter>());
}

void ArenaPlayerPanel::RemoveCharacter(const CharacterEntity& entity) {
  for (auto* row : node->GetAll<ArenaPlayerItemUI>(true))
    if (row->Character() && row->Character()->myEntity.get() == &entity) return row->node->Destroy();
}

// Also counts until he is back.
class C4PlayerItemUI : public ArenaPlayerItemUI {
 public:
  void Init(MyCharacter& character) override;
  COMPONENT(C4PlayerItemUI, ArenaPlayerItemUI, myCountdown)

 private:
  void Character_OnDie();
  void Character_OnRelive();
  Weak<CountdownUI> myCountdown;
};
REGISTER_COMPONENT(C4PlayerItemUI)

void C4PlayerItemUI::Init(MyCharacter& character) {
  ArenaPlayerItemUI::Init(character);
  if (!MatchOf<GameTeamC4>().InfoTeamC4()->CanRelive) return;
  IsDead(*character.myCharacterEntity()) ? Character_OnDie() : Character_OnRelive();
  mySubscriptions.Add(character.OnDie, this, &C4PlayerItemUI::Character_OnDie);
  mySubscriptions.Add(character.OnRelive, this, &C4PlayerItemUI::Character_OnRelive);
}

void C4PlayerItemUI::Character_OnDie() {
  auto& entity = *Character()->myCharacterEntity();
  ShowCountdown(*myCountdown, GetSecondsUntilRelive(entity, MatchOf<GameTeamC4>().GetReliveTime(entity)));
}

void C4PlayerItemUI::Character_OnRelive() { Parts::Show(myCountdown, false); }

// Also tells which side attacks.
class C4PlayerPanel : public ArenaPlayerPanel {
 public:
  void Init() override;
  void RefreshName();
  COMPONENT(C4PlayerPanel, ArenaPlayerPanel, mySelfRole, myEnermyRole, myTSprite, myCTSprite)

 private:
  Weak<Picture> mySelfRole, myEnermyRole;
  Ref<Sprite> myTSprite, myCTSprite;
};
REGISTER_COMPONENT(C4PlayerPanel)

void C4PlayerPanel::Init() {
  ArenaPlayerPanel::Init();
  MatchOf<GameTeamC4>().OnExchangeRole.Add(this, &C4PlayerPanel::RefreshName);
  SettingManager::OnSettingChanged.Add(this, [this](const Text& key) {
    if (key == SettingManager::LANGUAGE && MeManager::MainGame()) RefreshName();
  });
  RefreshName();
}

void C4PlayerPanel::RefreshName() {
  bool defends = MatchOf<GameTeamC4>().GetRoleType(MeManager::Faction()) == RoleType::CT;
  mySelfRole->sprite = defends ? myCTSprite : myTSprite;
  myEnermyRole->sprite = defends ? myTSprite : myCTSprite;
}

// ---- clocks

// Of the bomb mode: the freeze before a bout, the bout, and in red the bomb.
class GameTimePanel : public GameUIBase {
 public:
  void Init() override;
  COMPONENT(GameTimePanel, GameUIBase, myCountdownUI, myStartCountdown, myFuse, myFuseBack)

 private:
  void StartMatch();
  void BeforeStartHandler();
  void RealStartHandler();
  void PlaceC4Handler(AccessoryC4* c4, int32_t relativeTime, int32_t playerId);
  void ShowFuse(bool shown) {
    Parts::Show(myFuse, shown);
    Parts::Show(myFuseBack, shown);
  }
  Weak<CountdownUI> myCountdownUI, myStartCountdown;
  Weak<CountdownUI> myFuse;  // the bomb once more, large
  Weak<Node> myFuseBack;     // on which the red clock can be read
};
REGISTER_COMPONENT(GameTimePanel)

void GameTimePanel::Init() {
  auto& game = MatchOf<GameTeamC4>();
  myCountdownUI->Init(game.InfoTeamC4()->MatchTime);
  if (game.IsStarted) StartMatch();
  for (auto& [id, entity] : game.EntityDict())  // for who comes back while it ticks
    if (auto bomb = entity.As<AccessoryC4Entity>(); bomb && bomb->State == C4State::Start && game.IsStarted)
      PlaceC4Handler(bomb->ObjectAs<AccessoryC4>().get(), bomb->RelativePlaceTime, 0);
  game.MatchEndEvent.Add(this, [this](int32_t) {
    myCountdownUI->StopRoutines();
    Parts::Show(myFuse, false);
  });
  game.OnPlaceC4.Add(this, &GameTimePanel::PlaceC4Handler);
  game.OnMatchRealStart.Add(this, &GameTimePanel::RealStartHandler);
  game.OnMatchBeforeStart.Add(this, &GameTimePanel::BeforeStartHandler);
}

void GameTimePanel::BeforeStartHandler() {
  Parts::Show(myCountdownUI, false);
  ShowCountdown(*myStartCountdown, static_cast<float>(MatchOf<GameTeamC4>().InfoTeamC4()->FreezonTime));
}

void GameTimePanel::RealStartHandler() {
  ShowBattleMessage("开始！！！");
  StartMatch();
}

void GameTimePanel::StartMatch() {
  auto& game = MatchOf<GameTeamC4>();
  Parts::Show(myStartCountdown, false);
  ShowFuse(false);
  myCountdownUI->myText->color = {1, 1, 1, 1};
  ShowCountdown(*myCountdownUI, static_cast<float>(game.InfoTeamC4()->MatchTime), game.MatchStartTime());
}

void GameTimePanel::PlaceC4Handler(AccessoryC4* c4, int32_t relativeTime, int32_t) {
  myCountdownUI->myText->color = {1, 0, 0, 1};
  ShowFuse(true);
  for (auto& clock : {myCountdownUI, myFuse})
    ShowCountdown(*clock, static_cast<float>(c4->Entity()->AccessoryC4Info()->ExplosionTime),
                  MeManager::MainGame()->ToAbsoluteTime(relativeTime));
  myFuse->node->Get<SideBand>()->ShowSide(MatchOf<GameTeamC4>().GetRoleFaction(RoleType::T));
}

// Of the ball mode; its last seconds are shown large.
class GameTimeBallPanel : public GameUIBase {
 public:
  void Init() override;
  void EachFrame() override;
  void StartCountdown(int64_t startTime, float time);
  COMPONENT(GameTimeBallPanel, GameUIBase, myCountdownUI, myWarnCountdownUI, myWarnCountdownText)

 private:
  void OvertimeHandler(int64_t startTime, float time);
  Weak<CountdownUI> myCountdownUI;
  Weak<Node> myWarnCountdownUI;
  Weak<Label> myWarnCountdownText;
  bool myRunning = false;
};
REGISTER_COMPONENT(GameTimeBallPanel)

void GameTimeBallPanel::Init() {
  auto& game = MatchOf<GameTeamBall>();
  if (game.InfoTeamBall()->TotalTime <= 0) {
    myCountdownUI->myText->text = LanguageManager::GetText("进4个球");
    return;
  }
  auto stand = [this](int32_t) {  // until the next kick-off
    myRunning = false;
    myCountdownUI->StopRoutines();
  };
  if (game.MatchStartTime() > 0 && game.TotalTime > 0) StartCountdown(game.MatchStartTime(), game.TotalTime);
  if (!game.IsStarted) stand({});
  game.OnStart.Add(this, &GameTimeBallPanel::StartCountdown);
  game.OnOvertime.Add(this, &GameTimeBallPanel::OvertimeHandler);
  game.MatchEndEvent.Add(this, stand);
  game.OnGameComplete.Add(this, stand);
}

void GameTimeBallPanel::StartCountdown(int64_t startTime, float time) {
  myRunning = true;
  myCountdownUI->myText->color = {1, 1, 1, 1};
  ShowCountdown(*myCountdownUI, time, startTime);
}

void GameTimeBallPanel::OvertimeHandler(int64_t startTime, float time) {
  ShowBattleMessage("加时！！！");
  StartCountdown(startTime, time);
}

void GameTimeBallPanel::EachFrame() {
  constexpr int32_t kWarnFrom = 9;
  bool warns = myRunning && myCountdownUI->myTime < kWarnFrom;  // that is the number after the one shown
  Parts::Show(myWarnCountdownUI, warns);
  if (warns) myWarnCountdownText->text = myCountdownUI->myText->text;
}

// Marks all weapons but the ball.
class GameBallMinimapManager : public MiniMapManagerBase {
 public:
  void Init() override;
  COMPONENT(GameBallMinimapManager, MiniMapManagerBase, myWeaponPrefab)

 private:
  void AddEntityHandler(const Ref<GameEntity>& entity);
  Weak<Node> myWeaponPrefab;
  int32_t myBallClassId = 0;
};
REGISTER_COMPONENT(GameBallMinimapManager)

void GameBallMinimapManager::Init() {
  auto& game = MatchOf<GameTeamBall>();
  myBallClassId = game.InfoTeamBall()->BallClassID;
  for (auto& [id, entity] : game.EntityDict()) AddEntityHandler(entity);
  game.OnAddEntity.Add(this, &GameBallMinimapManager::AddEntityHandler);
  game.OnRemoveEntity.Add(this, [this](int32_t id) { Remove(id); });
}

void GameBallMinimapManager::AddEntityHandler(const Ref<GameEntity>& entity) {
  if (entity.As<WeaponEntity>() && entity->_ClassID != myBallClassId)
    Add(entity->Id, *myWeaponPrefab, BoundTo<MiniMapWeaponPoint>(entity->Id));
}
