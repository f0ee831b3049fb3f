// The screens of the modes in which fighters step in one after the other: each time one has fallen, the next one of his
// side comes. In a tag duel these are the heroes of one player, in a guild relay the players of a guild.

#include "account/me.h"
#include "battle/match/mode_games.h"
#include "battle/modes/screens/mode_parts.h"
#include "battle/objects/my_character.h"
#include "battle_ui/hud/battle_msg.h"
#include "battle_ui/hud/relive_panels.h"
#include "battle_ui/hud_utils.h"
#include "collection/collection_manager.h"
#include "engine/seconds_passed.h"
#include "model/game_modes.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/gray_ui.h"
#include "ui/widgets/countdown_ui.h"
#include "ui/windows/window_name.h"

// Tells in large letters that a side has only one fighter left: one more fall decides the match.
class LastFighterNews : public Component {
 public:
  void Tell(int32_t faction);
  COMPONENT(LastFighterNews, Component, myContent, myTitle, myHint)

 private:
  Routine Show();
  Weak<Node> myContent;
  Weak<Label> myTitle, myHint;
  RoutineSlot myShowing;
};
REGISTER_COMPONENT(LastFighterNews)

Routine LastFighterNews::Show() {
  constexpr double kShownTime = 3.5;
  Parts::Replay(myContent);
  co_await Seconds(kShownTime);
  Parts::Show(myContent, false);
}

void LastFighterNews::Tell(int32_t faction) {
  bool own = faction == MeManager::Faction();
  myTitle->text = LanguageManager::GetText(own ? "turn_last_own" : "turn_last_rival");
  myHint->text = LanguageManager::GetText(own ? "turn_last_own_hint" : "turn_last_rival_hint");
  Run(myShowing, Show());
}

// ---- one player's heroes in turn

// The head of one hero of a line-up.
class SoloPlayerItem : public HeadItem {
 public:
  virtual void Init(int32_t playerId, int32_t characterClassId);
  COMPONENT(SoloPlayerItem, HeadItem)

 private:
  void MainGame_OnAddEntity(const Ref<GameEntity>& entity);
  void CharacterDieHandler();
  int32_t myPlayerId = 0, myClassId = 0;
};
REGISTER_COMPONENT(SoloPlayerItem)

void SoloPlayerItem::Init(int32_t playerId, int32_t characterClassId) {
  myPlayerId = playerId;
  myClassId = characterClassId;
  ShowHead(characterClassId);
  // The hero enters only when his turn comes, or he is there already.
  mySubscriptions.Add(MeManager::MainGame()->OnAddEntity, this, &SoloPlayerItem::MainGame_OnAddEntity);
  for (auto& character : AllCharacters()) MainGame_OnAddEntity(character);
}

// If this is the hero of the row, his head gets grey when he falls.
void SoloPlayerItem::MainGame_OnAddEntity(const Ref<GameEntity>& entity) {
  auto character = entity.As<CharacterEntity>();
  if (!character || character->_ClassID != myClassId || character->PlayerID != myPlayerId) return;
  if (IsDead(*character)) return CharacterDieHandler();
  // OnAddEntity comes when the hero's object is in the scene, so there is one to listen to.
  mySubscriptions.Add(character->ObjectAs<MyCharacter>()->OnDie, this, &SoloPlayerItem::CharacterDieHandler);
}

void SoloPlayerItem::CharacterDieHandler() {
  mySubscriptions.Clear();  // The hero doesn't come back, so nothing more can happen to this row.
  ShowDead(true);
}

// The window that counts until the player's next hero enters.
class SoloRelivePanel : public Component {
 public:
  void Enabled() override;
  COMPONENT(SoloRelivePanel, Component, myTimeText)

 private:
  Routine CountDown();
  Weak<Label> myTimeText;
};
REGISTER_COMPONENT(SoloRelivePanel)

void SoloRelivePanel::Enabled() { Run(CountDown()); }

Routine SoloRelivePanel::CountDown() {
  for (SecondsPassed passed; passed < kSecondsToEnter; co_await passed.Next())
    ShowNumber(myTimeText, kSecondsToEnter - passed);
  Prompts::CloseWindowOf(*this);
}

class GameSoloInTurnUI : public GameUI {
 public:
  void Init() override;
  void HandleOnGameComplete(int32_t winFaction) override;
  COMPONENT(GameSoloInTurnUI, GameUI, mySelfPrefab, myOtherPrefab, mySelfSlot, myOtherSlot, myLastFighter)

 private:
  static int32_t CountHeroesLeft(int32_t faction);
  void MainGame_OnAddEntity(const Ref<GameEntity>& entity);
  void CharacterDieHandler(MyCharacter* character, MyGameObject* killer);
  Weak<Node> mySelfPrefab, myOtherPrefab, mySelfSlot, myOtherSlot;
  Weak<LastFighterNews> myLastFighter;
};
REGISTER_COMPONENT(GameSoloInTurnUI)

// Counts the heroes who are still to fall, also those who have yet to enter.
int32_t GameSoloInTurnUI::CountHeroesLeft(int32_t faction) {
  auto& game = MatchOf<GameSoloInTurn>();
  int32_t left = 0;
  for (auto& [playerId, lineUp] : game.PlayerCharacterIdsDict) {
    auto player = GamePlayerInfo::Find(playerId);
    if (!player || player->Faction != faction) continue;
    auto data = game.PlayerDataHandler->GetGameData(playerId);
    auto heroes = static_cast<int32_t>(std::ranges::count_if(lineUp, [](int32_t classId) { return classId > 0; }));
    left += heroes - (data ? data->DieCount : 0);
  }
  return left;
}

void GameSoloInTurnUI::Init() {
  GameUI::Init();
  auto& game = MatchOf<GameSoloInTurn>();
  for (auto& [playerId, lineUp] : game.PlayerCharacterIdsDict) {
    auto player = GamePlayerInfo::Find(playerId);
    if (!player) continue;
    bool own = player->Faction == MeManager::Faction();
    for (int32_t classId : lineUp) {
      if (classId > 0) {  // Otherwise that place of the line-up is free.
        AddCopy(own ? *mySelfPrefab : *myOtherPrefab, own ? *mySelfSlot : *myOtherSlot)
            .Get<SoloPlayerItem>()
            ->Init(playerId, classId);
      }
    }
  }

  // When the player's hero falls, the next one comes as a new entity.
  if (auto me = MeManager::MainCharacter()) me->OnDie.Add(this, &GameSoloInTurnUI::CharacterDieHandler);
  game.OnAddEntity.Add(this, &GameSoloInTurnUI::MainGame_OnAddEntity);
}

void GameSoloInTurnUI::CharacterDieHandler(MyCharacter* character, MyGameObject*) {
  character->OnDie.Remove(this, &GameSoloInTurnUI::CharacterDieHandler);
  if (MeManager::MainGame() && !myHasComplete) WindowManager::Open<SoloRelivePanel>();
}

void GameSoloInTurnUI::MainGame_OnAddEntity(const Ref<GameEntity>& entity) {
  auto character = entity.As<CharacterEntity>();
  if (!character || character->PlayerID <= 0) return;  // Monsters and mounts have no player.
  if (MeManager::MainGame()->Started && CountHeroesLeft(character->Faction) == 1)
    myLastFighter->Tell(character->Faction);
  // In a replay the player meets himself, but waits for no hero.
  if (!IsMe(character->PlayerID) || MeManager::Instance()->IsObserve) return;

  // The player's next hero has entered, for which a window was counting.
  character->ObjectAs<MyCharacter>()->OnDie.Add(this, &GameSoloInTurnUI::CharacterDieHandler);
  WindowManager::Instance()->Close(WindowName::SOLO_RELIVE_PANEL);
}

void GameSoloInTurnUI::HandleOnGameComplete(int32_t winFaction) {
  GameUI::HandleOnGameComplete(winFaction);
  WindowManager::Instance()->Close(WindowName::SOLO_RELIVE_PANEL);
}

// ---- a guild's players in turn

enum class Turn { Waiting, Fighting, Fallen };

// Each player fights once: he waits until his character comes into the match, and doesn't return after his fall.
static Turn TurnOf(const GamePlayerInfo& player) {
  auto character = FindCharacter(player.CharacterId);
  if (!character) return Turn::Waiting;
  return IsDead(*character) ? Turn::Fallen : Turn::Fighting;
}

static int32_t CountPlayers(int32_t faction, Turn turn) {
  return static_cast<int32_t>(std::ranges::count_if(MeManager::Instance()->GamePlayerList, [&](auto& player) {
    return player->Faction == faction && TurnOf(*player) == turn;
  }));
}

// Whether this side still has players who fight or wait for their turn.
static bool IsAnybodyLeft(int32_t faction) {
  return std::ranges::any_of(MeManager::Instance()->GamePlayerList, [&](auto& player) {
    return player->Faction == faction && TurnOf(*player) != Turn::Fallen;
  });
}

// A player of a guild who fights now.
class GameGuildPlayerItem : public HeadItem {
 public:
  virtual void Init(const Ref<GamePlayerInfo>& playerInfo);
  void Clear();
  COMPONENT(GameGuildPlayerItem, HeadItem, myNameText, myHPSlider)

 private:
  void MainGame_OnAddEntity(const Ref<GameEntity>& entity);
  void Follow(const Ref<CharacterEntity>& character);
  void OnHpUpdated();
  Weak<Label> myNameText;
  Weak<Slider> myHPSlider;
  std::optional<Color> myNameColor;  // as it is authored
  Ref<GamePlayerInfo> myPlayerInfo;
  Ref<CharacterEntity> myCharacterEntity;
};
REGISTER_COMPONENT(GameGuildPlayerItem)

void GameGuildPlayerItem::Init(const Ref<GamePlayerInfo>& playerInfo) {
  Clear();  // The row may have shown another player.
  myPlayerInfo = playerInfo;
  if (!myNameColor) myNameColor = myNameText->color;
  myNameText->text = playerInfo->Name;
  myNameText->color = IsMe(playerInfo->PlayerId) ? Color{0, 1, 0, 1} : *myNameColor;
  ShowHead(playerInfo->CharacterClassId);
  if (auto character = FindCharacter(playerInfo->CharacterId)) return Follow(character);
  // The lists here only have players with a character. A row that is made for somebody else waits for his.
  Parts::Show(myHPSlider, false);
  mySubscriptions.Add(MeManager::MainGame()->OnAddEntity, this, &GameGuildPlayerItem::MainGame_OnAddEntity);
}

// Ends all that Init and Follow listen to, as the row is about to show another player.
void GameGuildPlayerItem::Clear() {
  mySubscriptions.Clear();
  myCharacterEntity = nullptr;
}

void GameGuildPlayerItem::MainGame_OnAddEntity(const Ref<GameEntity>& entity) {
  if (auto character = entity.As<CharacterEntity>(); character && character->PlayerID == myPlayerInfo->PlayerId)
    Follow(character);
}

// The player's character is in the match, so the row shows his health.
void GameGuildPlayerItem::Follow(const Ref<CharacterEntity>& character) {
  myCharacterEntity = character;
  Parts::Show(myHPSlider, true);
  ShowDead(IsDead(*character));
  mySubscriptions.Add(character->ObjectAs<MyCharacter>()->OnDie, this, [this] { ShowDead(true); });
  mySubscriptions.Add(character->OnHpUpdated, this, &GameGuildPlayerItem::OnHpUpdated);
  OnHpUpdated();
}

void GameGuildPlayerItem::OnHpUpdated() { myHPSlider->SetValue(myCharacterEntity->HpPercent()); }

// A row of the ranking by knock-outs.
class GameGuildRankItem : public Component {
 public:
  virtual void Init(int32_t playerId);
  COMPONENT(GameGuildRankItem, Component, myNameText, myRank, myMeColor, myFriendColor, myEnermyColor)

 private:
  Weak<Label> myNameText;
  Weak<Label> myRank;  // shows, in spite of its name, how many the player has knocked out
  Color myMeColor, myFriendColor, myEnermyColor;
};
REGISTER_COMPONENT(GameGuildRankItem)

void GameGuildRankItem::Init(int32_t playerId) {
  auto& player = *GamePlayerInfo::Find(playerId);  // UpdateRank names only players who are found.
  auto data = MeManager::MainGame()->PlayerDataHandler->GetGameData(playerId);
  myNameText->text = player.Name;
  ShowNumber(myRank, data ? data->KillCount : 0);
  Color color = player.Faction == MeManager::Faction() ? myFriendColor : myEnermyColor;
  if (IsMe(playerId)) color = myMeColor;
  myNameText->color = color;
  myRank->color = color;
}

// Fills the rows with the first items, and hides those for which there is none.
template <class Row, class Item>
static void FillRows(const List<Weak<Row>>& rows, const std::vector<Item>& items) {
  for (size_t i = 0; i < rows.size(); ++i) {
    Parts::Show(rows[i], i < items.size());
    if (i < items.size()) rows[i]->Init(items[i]);
  }
}

class GameGuildInTurnUI : public GameUI {
 public:
  void Init() override;
  void UpdatePlayerItems();
  void UpdateRank();
  COMPONENT(GameGuildInTurnUI, GameUI, myTarget, mySelfPlayerItems, myEnermyPlayerItems, mySelfWaitPlayerNum,
            myEnermyWaitPlayerNum, mySelfWaitObj, myEnermyWaitObj, myRankItems, myLastFighter)

 private:
  void Game_OnCharacterDie(MyCharacter* character, SceneObject* killer);
  void MainGame_OnAddEntity(const Ref<GameEntity>& entity);
  void TellIfOneIsLeft(int32_t faction);
  Weak<Label> myTarget, mySelfWaitPlayerNum, myEnermyWaitPlayerNum;
  List<Weak<GameGuildPlayerItem>> mySelfPlayerItems, myEnermyPlayerItems;
  Weak<Node> mySelfWaitObj, myEnermyWaitObj;
  List<Weak<GameGuildRankItem>> myRankItems;
  Weak<LastFighterNews> myLastFighter;
  Subscriptions mySubscriptions;
};
REGISTER_COMPONENT(GameGuildInTurnUI)

// Shows the aim of the match, who fights on both sides, and who has knocked out the most.
void GameGuildInTurnUI::Init() {
  GameUI::Init();
  auto& game = *MeManager::MainGame();
  myTarget->text = LanguageManager::GetText(game.Info()->Title);
  mySubscriptions.Add(game.OnCharacterDie, this, &GameGuildInTurnUI::Game_OnCharacterDie);
  mySubscriptions.Add(game.OnAddEntity, this, &GameGuildInTurnUI::MainGame_OnAddEntity);
  mySubscriptions.Add(game.PlayerDataHandler->OnGameDataUpdated, this, &GameGuildInTurnUI::UpdateRank);
  UpdatePlayerItems();
  UpdateRank();
}

// Shows for both sides who fights now, and how many still wait.
void GameGuildInTurnUI::UpdatePlayerItems() {
  for (bool own : {true, false}) {
    std::vector<Ref<GamePlayerInfo>> fighting;
    int32_t waiting = 0;
    for (auto& player : MeManager::Instance()->GamePlayerList) {
      if ((player->Faction == MeManager::Faction()) != own) continue;
      if (TurnOf(*player) == Turn::Fighting) fighting.push_back(player);
      if (TurnOf(*player) == Turn::Waiting) ++waiting;
    }
    Parts::Show(own ? mySelfWaitObj : myEnermyWaitObj, waiting > 0);
    ShowNumber(own ? mySelfWaitPlayerNum : myEnermyWaitPlayerNum, waiting);
    FillRows(own ? mySelfPlayerItems : myEnermyPlayerItems, fighting);
  }
}

// Ranks the players who have knocked somebody out.
void GameGuildInTurnUI::UpdateRank() {
  auto& counts = MeManager::MainGame()->PlayerDataHandler->GamePlayerDataDict;
  std::vector<int32_t> ids;
  for (auto& [id, data] : counts)
    if (data->KillCount > 0 && GamePlayerInfo::Find(id)) ids.push_back(id);
  std::ranges::stable_sort(ids, std::greater(), [&](int32_t id) { return counts.at(id)->KillCount; });
  FillRows(myRankItems, ids);
}

void GameGuildInTurnUI::Game_OnCharacterDie(MyCharacter* character, SceneObject*) {
  UpdatePlayerItems();
  if (character->myCharacterEntity()->IsPlayer) TellIfOneIsLeft(character->GetFaction());
}

void GameGuildInTurnUI::MainGame_OnAddEntity(const Ref<GameEntity>& entity) {
  auto character = entity.As<CharacterEntity>();
  if (!character || !character->IsPlayer) return;  // A mount is a character as well.
  UpdatePlayerItems();
  // "{0} steps in for us" or "for them"
  auto* key = character->Faction == MeManager::Faction() ? "我方队员 <color=green>{0}</color> 上场了"
                                                         : "对方队员 <color=red>{0}</color> 上场了";
  BattleMsgManager::Instance()->ShowMsg(LanguageManager::GetText(key, character->Name));
  TellIfOneIsLeft(character->Faction);
}

// Called when somebody of this side has stepped in or fallen: either may leave it with a single player.
void GameGuildInTurnUI::TellIfOneIsLeft(int32_t faction) {
  bool isOneLeft = CountPlayers(faction, Turn::Waiting) == 0 && CountPlayers(faction, Turn::Fighting) == 1;
  if (isOneLeft && MeManager::MainGame()->Started) myLastFighter->Tell(faction);
}

// The player's own place in the queue. He watches the others while he waits, and after he has fallen. Spectators don't
// have this part.
class GameGuildInTurnWaitUI : public GameUIBase {
 public:
  void Init() override;
  void UpdateImage();
  bool UpdateStatus();  // shows the player's place in the queue; true if he enters next
  COMPONENT(GameGuildInTurnWaitUI, GameUIBase, myObserveUI, myStatusObj, myHeadImage, myGrayUI, myNumText, myWaitObj,
            myDieObj, myComingObj, myCountDownObj, myCountDownUI)

 private:
  void MainGame_OnGameStart();
  void MainGame_OnAddEntity(const Ref<GameEntity>& entity);
  void CharacterDieHandler(MyCharacter* character, MyGameObject* killer);
  void CharacterUpdatedHandler(const Weak<MyCharacter>& previous, const Weak<MyCharacter>& character);
  void Game_OnCharacterDie(MyCharacter* character, SceneObject* killer);
  void LookAtStart();
  Weak<ArenaObserveUI> myObserveUI;
  Weak<Node> myStatusObj, myWaitObj, myDieObj, myComingObj, myCountDownObj;
  Weak<Picture> myHeadImage;
  Weak<GrayUI> myGrayUI;
  Weak<Label> myNumText;
  Weak<CountdownUI> myCountDownUI;
  Ref<GamePlayerInfo> myGamePlayerInfo;
  Subscriptions mySubscriptions;
};
REGISTER_COMPONENT(GameGuildInTurnWaitUI)

void GameGuildInTurnWaitUI::Init() {
  auto& session = *MeManager::Instance();
  auto& game = *MeManager::MainGame();
  myGamePlayerInfo = session.FindGamePlayer(Me().Id);

  auto me = MeManager::MainCharacter();
  Parts::Show(myObserveUI, !me || IsDead(*me->myCharacterEntity()));
  // A band invites the player to watch the others. Before the start nobody fights, so it is hidden.
  if (game.Started)
    MainGame_OnGameStart();
  else
    myObserveUI->ShowInvitation(false);

  if (me) me->OnDie.Add(this, &GameGuildInTurnWaitUI::CharacterDieHandler);
  session.OnCharacterUpdated.Add(this, &GameGuildInTurnWaitUI::CharacterUpdatedHandler);
  mySubscriptions.Add(session.OnSelectCharacterEnd, this, &GameGuildInTurnWaitUI::UpdateImage);
  game.OnGameStart.Add(this, &GameGuildInTurnWaitUI::MainGame_OnGameStart);
  game.OnCharacterDie.Add(this, &GameGuildInTurnWaitUI::Game_OnCharacterDie);
  game.OnAddEntity.Add(this, &GameGuildInTurnWaitUI::MainGame_OnAddEntity);
  UpdateImage();
  UpdateStatus();
}

// While the player's side had nobody in the field, he may have watched an enemy. He turns to the mate who steps in.
void GameGuildInTurnWaitUI::MainGame_OnAddEntity(const Ref<GameEntity>& entity) {
  auto character = entity.As<CharacterEntity>();
  if (!character) return;
  UpdateStatus();

  bool watches = MeManager::MainGame()->Started && myObserveUI->node->IsActiveSelf();
  bool isMate =
      character->PlayerID > 0 && !IsMe(character->PlayerID) && character->Faction == myGamePlayerInfo->Faction;
  if (!watches || !isMate) return;
  bool isOnlyMate = CountPlayers(myGamePlayerInfo->Faction, Turn::Fighting) == 1;
  if (isOnlyMate) myObserveUI->ObserveNext();
}

// Shows the player's own hero, who is grey once he has fallen.
void GameGuildInTurnWaitUI::UpdateImage() {
  auto hero = CollectionManager::GetCollectionInfo(myGamePlayerInfo->CharacterClassId);
  if (!hero) return;
  myHeadImage->sprite = ResourceManager::LoadSprite(hero->Icon);
  myGrayUI->SetGray(TurnOf(*myGamePlayerInfo) == Turn::Fallen);
}

// Shows whether the player waits, is about to enter or has fallen. True if he is about to enter.
bool GameGuildInTurnWaitUI::UpdateStatus() {
  auto me = MeManager::MainCharacter();
  bool dead = me && IsDead(*me->myCharacterEntity());

  // Players enter in the order of the list. Some of them fight at the same time.
  int32_t fightingBeforeHim = 0;
  int32_t waitingBeforeHim = 0;
  for (auto& player : MeManager::Instance()->GamePlayerList) {
    if (player == myGamePlayerInfo) break;
    if (player->Faction != myGamePlayerInfo->Faction) continue;
    if (TurnOf(*player) == Turn::Fighting) ++fightingBeforeHim;
    if (TurnOf(*player) == Turn::Waiting) ++waitingBeforeHim;
  }
  int32_t fightAtOnce = InfoOf<GameInfoGuildInTurn>(*MeManager::MainGame())->PlayerCountInFight;
  bool isNext = !me && fightingBeforeHim + waitingBeforeHim < fightAtOnce;

  Parts::Show(myStatusObj, !me || dead);
  Parts::Show(myDieObj, dead);
  Parts::Show(myComingObj, isNext);
  Parts::Show(myWaitObj, !me && !isNext);
  ShowNumber(myNumText, waitingBeforeHim + 1);
  return isNext;
}

void GameGuildInTurnWaitUI::MainGame_OnGameStart() {
  myObserveUI->ShowInvitation(true);
  if (myObserveUI->node->IsActiveSelf()) myObserveUI->ObserveNext();
}

// The player has fallen. He doesn't come back, and watches the others.
void GameGuildInTurnWaitUI::CharacterDieHandler(MyCharacter*, MyGameObject* killer) {
  UpdateStatus();
  UpdateImage();
  StartWatching(*myObserveUI, killer);
}

void GameGuildInTurnWaitUI::CharacterUpdatedHandler(const Weak<MyCharacter>&, const Weak<MyCharacter>& character) {
  if (!character) return;
  // The player has entered, so he no longer waits and watches.
  UpdateStatus();
  character->OnDie.Add(this, &GameGuildInTurnWaitUI::CharacterDieHandler);
  myObserveUI->StopObserve();
  Parts::Show(myObserveUI, false);
  Parts::Show(myCountDownObj, false);
}

// Somebody has fallen. If he was of the player's side and the player is next, he sees where and when he will enter.
void GameGuildInTurnWaitUI::Game_OnCharacterDie(MyCharacter* character, SceneObject*) {
  // A side has nobody left, so the fight is over and there is nobody to watch.
  if (!IsAnybodyLeft(character->GetFaction())) myObserveUI->ShowInvitation(false);
  if (character->GetFaction() != myGamePlayerInfo->Faction) return;
  bool entersNext = UpdateStatus();
  if (!entersNext || myCountDownObj->IsActiveSelf()) return;
  myObserveUI->StopObserve({this, &GameGuildInTurnWaitUI::LookAtStart});
  Parts::Show(myObserveUI, false);
  Parts::Show(myCountDownObj, true);
  myCountDownUI->StartCountdown(kSecondsToEnter);
}

// The server has answered that the player watches nobody any more. Shows the place where he will enter.
void GameGuildInTurnWaitUI::LookAtStart() {
  if (MeManager::MainCharacter()) return;  // The player has entered before the answer came.
  auto& scene = dynamic_cast<MyGameGuildInTurn&>(*MyGame::Instance());
  FollowCameraController::Instance()->Observe(myGamePlayerInfo->Faction == 0 ? scene.myStartPos0 : scene.myStartPos1);
}
