// Parts of the screens of the modes that are played in rounds: the players of both sides, the clocks of the bomb mode
// and of the ball mode, and the mini-map of the latter. The screens themselves stand in round_screens.cpp.
// Templates know the names with "Enermy" (enemy).

#include "battle/match/my_game.h"
#include "battle/modes/screens/mode_parts.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/items.h"
#include "battle/objects/my_character.h"
#include "battle/objects/stores.h"
#include "battle_ui/hud/battle_msg.h"
#include "battle_ui/hud/relive_panels.h"
#include "battle_ui/hud/store_menu.h"
#include "battle_ui/hud_utils.h"
#include "battle_ui/mini_map/mini_map_managers.h"
#include "battle_ui/mini_map/mini_map_points.h"
#include "model/item_entities.h"
#include "model/weapon_entities.h"
#include "ui/layout/screen_fit.h"
#include "ui/widgets/countdown_ui.h"

// ---- the players

// One player: his head, his name and his health.
class ArenaPlayerItemUI : public HeadItem {
 public:
  virtual void Init(MyCharacter& character);
  const Weak<MyCharacter>& Character() const { return myCharacter; }
  COMPONENT(ArenaPlayerItemUI, HeadItem, myNameText, myOwnColor, myHPSlider)

 private:
  Color myOwnColor;  // colour of the player's own name
  void HPUpdateHandler(CharacterEntity& entity, int32_t value);
  Weak<Label> myNameText;
  Weak<Slider> myHPSlider;  // null in templates without it
  Weak<MyCharacter> myCharacter;
};
REGISTER_COMPONENT(ArenaPlayerItemUI)

void ArenaPlayerItemUI::Init(MyCharacter& character) {
  auto& entity = *character.myCharacterEntity();
  myCharacter = &character;
  myNameText->text = entity.Name;
  if (IsMe(entity.PlayerID)) myNameText->color = myOwnColor;
  myHeadImage->sprite = ResourceManager::LoadSprite(character.Info().Icon);
  mySubscriptions.Add(character.OnDie, this, [this] { ShowDead(true); });
  mySubscriptions.Add(character.OnRelive, this, [this] { ShowDead(false); });
  mySubscriptions.Add(entity.OnHpUpdated, this, &ArenaPlayerItemUI::HPUpdateHandler);
  ShowDead(IsDead(entity));
  HPUpdateHandler(entity, /*value=*/0);
}

void ArenaPlayerItemUI::HPUpdateHandler(CharacterEntity& entity, int32_t) {
  if (myHPSlider) myHPSlider->SetValue(entity.HpPercent());
}

// The players of both sides, in two columns.
class ArenaPlayerPanel : public GameUIBase {
 public:
  void Init() override;
  void AddCharacter(CharacterEntity& entity);
  void RemoveCharacter(const CharacterEntity& entity);
  COMPONENT(ArenaPlayerPanel, GameUIBase, mySelfGrid, myEnermyGrid, mySelfItemPrefab, myEnermyItemPrefab)

 private:
  void AddEntityHandler(const Ref<GameEntity>& ent);
  void RemoveEntityHandler(int32_t id);
  void PlaceEnemies();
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

// The entity is still in the match while its removal is told.
void ArenaPlayerPanel::RemoveEntityHandler(int32_t id) {
  if (auto character = FindCharacter(id)) RemoveCharacter(*character);
}

void ArenaPlayerPanel::AddCharacter(CharacterEntity& entity) {
  auto& row = entity.Faction == MeManager::Faction() ? AddCopy(*mySelfItemPrefab, *mySelfGrid)
                                                     : AddCopy(*myEnermyItemPrefab, *myEnermyGrid);
  row.SetSiblingIndex(0);  // The newest stands at the top.
  row.Get<ArenaPlayerItemUI>()->Init(*entity.ObjectAs<MyCharacter>());
  PlaceEnemies();
}

// The enemies' column begins closely below that of the own side, however many that has.
void ArenaPlayerPanel::PlaceEnemies() {
  constexpr float kRowGap = 2;
  constexpr float kSideGap = 8;
  auto ownRows = static_cast<float>(mySelfGrid->Children().size());
  float height = ownRows * (mySelfItemPrefab->rect->Height() + kRowGap) + kSideGap;
  Vector2 top = mySelfGrid->rect->Position();
  myEnermyGrid->rect->SetPosition({top.x, top.y - height});
}

void ArenaPlayerPanel::RemoveCharacter(const CharacterEntity& entity) {
  for (auto* row : node->GetAll<ArenaPlayerItemUI>(/*includeInactive=*/true)) {
    if (!row->Character() || row->Character()->myEntity.get() != &entity) continue;
    row->node->Destroy();  // PlaceEnemies no longer counts the row, as this takes it out of its column at once.
    return PlaceEnemies();
  }
}

// A player in the bomb mode. While he is dead, the seconds until he is back are counted on his head.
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

// Where the dead come back within the round, a clock on the player's head tells when.
void C4PlayerItemUI::Init(MyCharacter& character) {
  ArenaPlayerItemUI::Init(character);
  if (!MatchOf<GameTeamC4>().InfoTeamC4()->CanRelive) return;
  if (IsDead(*character.myCharacterEntity()))
    Character_OnDie();
  else
    Parts::Show(myCountdown, false);
  mySubscriptions.Add(character.OnDie, this, &C4PlayerItemUI::Character_OnDie);
  mySubscriptions.Add(character.OnRelive, this, &C4PlayerItemUI::Character_OnRelive);
}

void C4PlayerItemUI::Character_OnDie() {
  auto& entity = *Character()->myCharacterEntity();
  ShowCountdown(*myCountdown, GetSecondsUntilRelive(entity, MatchOf<GameTeamC4>().GetReliveTime(entity)));
}

void C4PlayerItemUI::Character_OnRelive() { Parts::Show(myCountdown, false); }

// The players in the bomb mode. Two signs tell which side plants the bomb (T) and which one defuses it (CT).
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
  RefreshName();
}

// Shows which side has which role. It is called again when the sides have switched them.
void C4PlayerPanel::RefreshName() {
  bool defends = MatchOf<GameTeamC4>().GetRoleType(MeManager::Faction()) == RoleType::CT;
  mySelfRole->sprite = defends ? myCTSprite : myTSprite;
  myEnermyRole->sprite = defends ? myTSprite : myCTSprite;
}

// ---- clocks

// The clock of the bomb mode. Before a round it counts the seconds in which nobody can move, then those of the round,
// and in red those until the bomb goes off.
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
  Weak<CountdownUI> myFuse;  // counts until the explosion as well, in large numbers
  Weak<Node> myFuseBack;     // the ground that makes the red clock readable
};
REGISTER_COMPONENT(GameTimePanel)

void GameTimePanel::Init() {
  auto& game = MatchOf<GameTeamC4>();
  myCountdownUI->Init(game.InfoTeamC4()->MatchTime);
  if (game.IsStarted) StartMatch();

  // The player may come back into the match while the bomb ticks. A defused bomb is found here, too, but then the round
  // is over, and IsStarted false.
  if (auto bomb = FindPlantedBomb(); bomb && game.IsStarted)
    PlaceC4Handler(bomb->ObjectAs<AccessoryC4>().get(), bomb->RelativePlaceTime, /*playerId=*/0);

  game.MatchEndEvent.Add(this, [this](int32_t) {
    myCountdownUI->Stop();
    Parts::Show(myFuse, false);  // The other clock stays, and with it the ground on which it is readable.
  });
  game.OnPlaceC4.Add(this, &GameTimePanel::PlaceC4Handler);
  // Before the real start of a round nobody can move for some seconds.
  game.OnMatchRealStart.Add(this, &GameTimePanel::RealStartHandler);
  game.OnMatchBeforeStart.Add(this, &GameTimePanel::BeforeStartHandler);
}

// The round is about to begin. Until then nobody can move, for as long as this clock counts.
void GameTimePanel::BeforeStartHandler() {
  Parts::Show(myCountdownUI, false);
  ShowFuse(false);
  ShowCountdown(*myStartCountdown, static_cast<float>(MatchOf<GameTeamC4>().InfoTeamC4()->FreezonTime));
}

void GameTimePanel::RealStartHandler() {
  BattleMsgManager::Instance()->ClearLines();
  ShowBattleMessage("开始！！！");  // "Go!!!"
  MyGame::Instance()->DoOnWaitEnd();
  // The store's menu has opened by itself for the time to buy. From now on it would cover the buttons to fight with.
  // The player can open it again as long as the store is open.
  auto menus = StoreMenuManager::Instance();
  if (auto store = MeManager::MainStore(); store && menus) menus->Hide(store->myStoreEntity()->_ClassID);
  StartMatch();
}

// A round begins. The code calls it a match within the game.
void GameTimePanel::StartMatch() {
  auto& game = MatchOf<GameTeamC4>();
  Parts::Show(myStartCountdown, false);
  ShowFuse(false);
  myCountdownUI->myText->color = {1, 1, 1, 1};
  ShowCountdown(*myCountdownUI, static_cast<float>(game.InfoTeamC4()->MatchTime), game.MatchStartTime());
}

// The bomb has been planted at that time of the match. Two clocks count until it goes off.
void GameTimePanel::PlaceC4Handler(AccessoryC4* c4, int32_t relativeTime, int32_t) {
  myCountdownUI->myText->color = {1, 0, 0, 1};
  ShowFuse(true);
  // The time is cut down to whole seconds, like that of the number over the bomb, so that all three show the same.
  float left = std::trunc(static_cast<float>(c4->Entity()->AccessoryC4Info()->ExplosionTime) -
                          TimeManager::CalcTimeElapsed(MeManager::MainGame()->ToAbsoluteTime(relativeTime)));
  for (auto& clock : {myCountdownUI, myFuse}) ShowCountdown(*clock, left);
  // This tells the attackers to guard the bomb, and the others to defuse it.
  myFuse->node->Get<SideBand>()->ShowSide(MatchOf<GameTeamC4>().GetRoleFaction(RoleType::T));
}

// The clock of the ball mode. Its last seconds are shown large. It stands still from a goal to the next kick-off.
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
  // Without a time limit a number of goals decides, and the text names it in place of a clock.
  if (game.InfoTeamBall()->TotalTime <= 0) {
    myCountdownUI->myText->text = LanguageManager::GetText("进4个球");  // "4 goals"
    return;
  }

  auto stop = [this](int32_t) {
    myRunning = false;
    myCountdownUI->Stop();
  };
  // The settings tell how long the whole match lasts, and the server with each kick-off how much of that is left.
  bool hasBegun = game.TotalTime > 0;
  if (hasBegun)
    StartCountdown(game.MatchStartTime(), game.TotalTime);
  else
    StartCountdown(TimeManager::GetTime(), game.InfoTeamBall()->TotalTime);
  // The clock now shows its time. Before the first round and between two rounds it stands still.
  if (!game.IsStarted) stop(/*winner=*/0);

  game.OnStart.Add(this, &GameTimeBallPanel::StartCountdown);
  game.OnOvertime.Add(this, &GameTimeBallPanel::OvertimeHandler);
  game.MatchEndEvent.Add(this, stop);
  game.OnGameComplete.Add(this, stop);
}

// The clock runs from `startTime`, a server time, for `time` seconds.
void GameTimeBallPanel::StartCountdown(int64_t startTime, float time) {
  myRunning = true;
  myCountdownUI->myText->color = {1, 1, 1, 1};
  ShowCountdown(*myCountdownUI, time, startTime);
}

void GameTimeBallPanel::OvertimeHandler(int64_t startTime, float time) {
  BattleMsgManager::Instance()->ClearLines();
  ShowBattleMessage("加时！！！");  // "Overtime!!!"
  StartCountdown(startTime, time);
}

// The last seconds are also shown in large numbers.
void GameTimeBallPanel::EachFrame() {
  constexpr int32_t kFirstLargeNumber = 9;
  int32_t shown = myCountdownUI->myTime + 1;  // myTime is the number that comes next.
  bool warns = myRunning && shown <= kFirstLargeNumber;
  Parts::Show(myWarnCountdownUI, warns);
  if (warns) myWarnCountdownText->text = myCountdownUI->myText->text;
}

// An arrow at the edge of the screen points to the ball while that is out of view.
class BallSideUI : public GameUIBase {
 public:
  void Init() override;
  COMPONENT(BallSideUI, GameUIBase, myMarker)

 private:
  void FollowBall(const Ref<GameEntity>& entity);  // does nothing for other things
  Weak<ScreenSideUI> myMarker;
};
REGISTER_COMPONENT(BallSideUI)

// Each kick-off has a ball of its own.
void BallSideUI::Init() {
  auto& game = MatchOf<GameTeamBall>();
  for (auto& [id, entity] : game.EntityDict()) FollowBall(entity);
  game.OnAddEntity.Add(this, &BallSideUI::FollowBall);
}

void BallSideUI::FollowBall(const Ref<GameEntity>& entity) {
  if (entity->_ClassID != MatchOf<GameTeamBall>().InfoTeamBall()->BallClassID) return;
  if (auto ball = GameObjectManager::Find(entity->Id)) myMarker->myFollow = ball->node;
}

// Points at the planted bomb while it ticks out of view, so that all know at which site it must be guarded or defused.
class BombSideUI : public GameUIBase {
 public:
  void Init() override;
  COMPONENT(BombSideUI, GameUIBase, myMarker)

 private:
  Weak<ScreenSideUI> myMarker;
};
REGISTER_COMPONENT(BombSideUI)

void BombSideUI::Init() {
  auto& game = MatchOf<GameTeamC4>();
  // The player may come back while it ticks.
  if (auto bomb = FindPlantedBomb(); bomb && bomb->State == C4State::Start)
    myMarker->myFollow = bomb->ObjectAs<AccessoryC4>()->node;
  game.OnPlaceC4.Add(this, [this](AccessoryC4* c4, int32_t, int32_t) { myMarker->myFollow = c4->node; });
  // A defused bomb lies there until the next round. One that goes off vanishes, and the marker with it.
  game.OnDisposeC4.Add(this, [this](int32_t) { myMarker->myFollow = nullptr; });
}

// Names who has scored, below the word that tells of the goal.
class BallScorerUI : public GameUIBase {
 public:
  void Init() override;
  COMPONENT(BallScorerUI, GameUIBase, myName, myShowTime, mySpectatorPosition)

 private:
  void GoalHandler(int32_t characterId);
  Weak<Label> myName;
  float myShowTime = 3.5f;
  Vector2 mySpectatorPosition;
};
REGISTER_COMPONENT(BallScorerUI)

void BallScorerUI::Init() {
  // In the usual place spectators have their buttons.
  if (MeManager::Instance()->IsObserve) node->rect->SetPosition(mySpectatorPosition);
  MatchOf<GameTeamBall>().OnGoal.Add(this, [this](int32_t characterId, int32_t, int32_t) { GoalHandler(characterId); });
}

// Shows for some seconds who has scored.
void BallScorerUI::GoalHandler(int32_t characterId) {
  auto scorer = FindCharacter(characterId);
  if (!scorer) return;
  myName->text = FactionName(scorer->Name, scorer->Faction);
  Parts::Show(myName, true);
  After(myShowTime, [this] { Parts::Show(myName, false); });
}

// Marks all weapons that lie on the field but the ball, which is a weapon as well.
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
  game.OnRemoveEntity.Add(this, [this](int32_t id) { Remove(id); });  // does nothing for what has no mark
}

void GameBallMinimapManager::AddEntityHandler(const Ref<GameEntity>& entity) {
  if (entity.As<WeaponEntity>() && entity->_ClassID != myBallClassId)  // BoundTo lets the mark follow this weapon.
    Add(entity->Id, *myWeaponPrefab, BoundTo<MiniMapWeaponPoint>(entity->Id));
}
