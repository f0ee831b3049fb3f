// The screens of the modes in which stars or gems are gathered, and must then be held for some seconds. Stars must be
// held by a single player, gems by his side. In the code gems are "mines".

#include "battle/modes/screens/mode_parts.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "battle_ui/hud/attach_ui.h"
#include "battle_ui/hud/game_ui_root.h"
#include "battle_ui/hud/score_panels.h"
#include "battle_ui/hud_utils.h"
#include "battle_ui/mini_map/mini_map.h"
#include "engine/seconds_passed.h"
#include "ui/effects/effect_lists.h"
#include "ui/layout/screen_fit.h"
#include "ui/widgets/countdown_ui.h"
#include "ui/windows/broadcast_manager.h"

// ---- the stars or gems that each one carries, over his head

class TeamStarAttachUI : public AttachToCharacterUI {
 public:
  void SetCount(int32_t count);
  COMPONENT(TeamStarAttachUI, AttachToCharacterUI, myPrefab, mySlot)

 private:
  Weak<Node> myPrefab, mySlot;
};
REGISTER_COMPONENT(TeamStarAttachUI)

// Makes or removes icons until there is one for each star or gem. Destroy takes an icon out of the row at once.
void TeamStarAttachUI::SetCount(int32_t count) {
  constexpr int32_t kMaxIcons = 100;  // A broken count must not fill the screen.
  auto wanted = static_cast<size_t>(std::clamp(count, 0, kMaxIcons));
  while (mySlot->Children().size() < wanted) AddCopy(*myPrefab, *mySlot);
  while (mySlot->Children().size() > wanted) mySlot->Children().front()->Destroy();
}

// Keeps such a counter for each player or character of whom the match records what he carries.
class AttachCounters : public Component {
 public:
  COMPONENT(AttachCounters, Component, myPrefab)

 protected:
  void Show(int32_t key, int32_t characterId, int32_t count);  // does nothing while there is no such character
  void Remove(int32_t key);

 private:
  Weak<Node> myPrefab;
  Map<int32_t, Weak<TeamStarAttachUI>> myUIDict;
};
REGISTER_COMPONENT(AttachCounters)

// Shows over a character how many stars or gems he carries. `key` is his id, or that of his player, for Remove.
void AttachCounters::Show(int32_t key, int32_t characterId, int32_t count) {
  auto character = GameObjectManager::Find<MyCharacter>(characterId);
  if (!character) return;
  auto& counter = myUIDict[key];
  if (!counter) counter = AddCopy(*myPrefab, *GameUIRoot::Instance()->myAttachSlot).Get<TeamStarAttachUI>();
  if (!counter->IsAttachedTo(*character)) counter->Init(*character);
  counter->SetCount(count);
}

void AttachCounters::Remove(int32_t key) {
  if (auto counter = myUIDict.Get(key)) counter->node->Destroy();
  myUIDict.erase(key);
}

class TeamStarAttachUIManager : public AttachCounters {
 public:
  void Started() override;
  COMPONENT(TeamStarAttachUIManager, AttachCounters)

 private:
  void Game_StarRecorder_OnDataUpdate(GamePlayerStarData& data);
};
REGISTER_COMPONENT(TeamStarAttachUIManager)

// Shows over each character how many stars he carries.
void TeamStarAttachUIManager::Started() {
  auto& stars = *MatchOf<GameTeamStar>().StarRecorder;
  stars.OnDataAdd.Add(this, &TeamStarAttachUIManager::Game_StarRecorder_OnDataUpdate);
  stars.OnDataUpdate.Add(this, &TeamStarAttachUIManager::Game_StarRecorder_OnDataUpdate);
  stars.OnDataRemove.Add(this, [this](int32_t id) { Remove(id); });
  for (auto& [id, data] : stars.CharacterStarDataDict) Game_StarRecorder_OnDataUpdate(*data);
}

void TeamStarAttachUIManager::Game_StarRecorder_OnDataUpdate(GamePlayerStarData& data) {
  Show(data.CharacterId, data.CharacterId, data.StarCount);
}

class TeamMineAttachUIManager : public AttachCounters {
 public:
  void Started() override;
  COMPONENT(TeamMineAttachUIManager, AttachCounters)

 private:
  void Game_StarRecorder_OnDataUpdate(GamePlayerMineData& data);
};
REGISTER_COMPONENT(TeamMineAttachUIManager)

// Shows over each character how many gems he carries. The match records them by player.
void TeamMineAttachUIManager::Started() {
  auto& mines = *MatchOf<GameTeamMine>().MineRecorder;
  mines.OnDataAdd.Add(this, &TeamMineAttachUIManager::Game_StarRecorder_OnDataUpdate);
  mines.OnDataUpdate.Add(this, &TeamMineAttachUIManager::Game_StarRecorder_OnDataUpdate);
  mines.OnDataRemove.Add(this, [this](int32_t id) { Remove(id); });
  for (auto& [id, data] : mines.MineDataDict) Game_StarRecorder_OnDataUpdate(*data);
}

void TeamMineAttachUIManager::Game_StarRecorder_OnDataUpdate(GamePlayerMineData& data) {
  if (auto player = GamePlayerInfo::Find(data.PlayerId)) Show(data.PlayerId, player->CharacterId, data.MineCount);
}

// ---- the match for gems

class GameTeamMineUI : public GameUI {
 public:
  void Init() override;
  COMPONENT(GameTeamMineUI, GameUI, myCountdownUI, myFactionScorePanel)

 private:
  void Game_OnMineCompleteUpdate(int32_t faction);
  Weak<CountdownUI> myCountdownUI;
  Weak<FactionScorePanel> myFactionScorePanel;
  Weak<ScoreEffectUI> myCompleteEffect;  // the score that glows or was the last to do so; null if none has yet
};
REGISTER_COMPONENT(GameTeamMineUI)

void GameTeamMineUI::Init() {
  GameUI::Init();
  auto& game = MatchOf<GameTeamMine>();
  game.OnMineCompleteUpdate.Add(this, &GameTeamMineUI::Game_OnMineCompleteUpdate);
  Game_OnMineCompleteUpdate(game.CompleteFactionId);  // One side may have enough gems already.
}

// That faction has enough gems now, and wins if it holds them for some seconds. Below 0: none has.
void GameTeamMineUI::Game_OnMineCompleteUpdate(int32_t faction) {
  if (myCompleteEffect) myCompleteEffect->StopHighScoreEffect();
  if (faction < 0) return Parts::Show(myCountdownUI, false);
  float delay = InfoOf<GameInfoTeamMine>(*MeManager::MainGame())->CheckCompleteDelay;
  ShowCountdown(*myCountdownUI, delay);  // from now on, as the server doesn't tell since when
  myCountdownUI->node->Get<SideBand>()->ShowSide(faction);
  auto me = MeManager::MainCharacterEntity();
  if (!me) return;  // A spectator has no side by which the message could name the winner.
  Text side = LanguageManager::GetText(faction == me->Faction ? "我方" : "敌方");  // "your side" or "the rivals"
  // "{0} will win in {1} seconds."
  BroadcastManager::GameMsg(LanguageManager::GetText("{0}已经满分，{1}秒后获得胜利", side, delay));
  myCompleteEffect = &myFactionScorePanel->GetScoreUI(faction);
  myCompleteEffect->PlayerHighScoreEffect();
}

// Tells that a count-down to victory has broken off. In its last seconds that may decide the match, so it is told in
// large letters, and to each side in its own words.
class BrokenCountdownNews : public GameUIBase {
 public:
  void Init() override;
  COMPONENT(BrokenCountdownNews, GameUIBase, mySaved, myMissed)

 private:
  void LeaderChanged(int32_t faction);
  void Tell();
  Weak<Node> mySaved, myMissed;  // for the side that would have lost, and for the one that would have won
  int32_t myLeader = -1;         // the side for which a count-down runs; below 0: none does
  double myEndTime = 0;          // when that side wins, as FrameTime::now tells it
};
REGISTER_COMPONENT(BrokenCountdownNews)

void BrokenCountdownNews::Init() {
  auto& game = MatchOf<GameTeamMine>();
  game.OnMineCompleteUpdate.Add(this, &BrokenCountdownNews::LeaderChanged);
  LeaderChanged(game.CompleteFactionId);
}

// That faction has enough gems now. Below 0: none has.
void BrokenCountdownNews::LeaderChanged(int32_t faction) {
  // If the other side's count-down takes its place, the news of that one is enough.
  if (myLeader >= 0 && faction < 0) Tell();
  myLeader = faction;
  myEndTime = FrameTime::now + InfoOf<GameInfoTeamMine>(*MeManager::MainGame())->CheckCompleteDelay;
}

void BrokenCountdownNews::Tell() {
  constexpr double kLastSeconds = 5;
  constexpr float kShownTime = 3.5f;
  bool isLate = myEndTime - FrameTime::now <= kLastSeconds;
  if (!isLate || MeManager::Instance()->IsObserve)
    return BroadcastManager::GameMsg(LanguageManager::GetText("mine_countdown_over"));
  auto& news = myLeader == MeManager::Faction() ? myMissed : mySaved;
  news->SetActive(true);
  After(kShownTime, [news] { news->SetActive(false); });
}

// Arrows at the edge of the screen point to the player of each side who carries the most gems, once he has at least
// myMinMine of them. "Mime" should be "mine", but templates know the name.
class TeamMimeSideUI : public GameUIBase {
 public:
  void Init() override;
  void UpdateEnemyUI();
  COMPONENT(TeamMimeSideUI, GameUIBase, myMeSideUI, myEnemySideUI, myMinMine)

 private:
  Weak<ScreenSideUI> myMeSideUI;
  List<Weak<ScreenSideUI>> myEnemySideUI;
  int32_t myMinMine = 4;
  Subscriptions mySubscriptions;  // It lets UpdateEnemyUI listen to events whose values it doesn't need.
};
REGISTER_COMPONENT(TeamMimeSideUI)

void TeamMimeSideUI::Init() {
  auto& mines = *MatchOf<GameTeamMine>().MineRecorder;
  mySubscriptions.Add(mines.OnDataAdd, this, &TeamMimeSideUI::UpdateEnemyUI);
  mySubscriptions.Add(mines.OnDataRemove, this, &TeamMimeSideUI::UpdateEnemyUI);
  mySubscriptions.Add(mines.OnDataUpdate, this, &TeamMimeSideUI::UpdateEnemyUI);
  UpdateEnemyUI();
}

void TeamMimeSideUI::UpdateEnemyUI() {
  auto& game = MatchOf<GameTeamMine>();
  auto& factions = game.Info()->FactionPlayerCount;
  Map<int32_t, Ref<GamePlayerMineData>> richest;
  for (auto& [id, data] : game.MineRecorder->MineDataDict) {
    if (!factions.HasIndex(data->Faction)) return;  // a broken record: the markers stay as they are
    auto& best = richest[data->Faction];
    // Who carries fewer than myMinMine doesn't count.
    int32_t toBeat = best ? best->MineCount : myMinMine - 1;
    if (data->MineCount > toBeat) best = data;
  }

  for (int32_t faction = 0; faction < factions.Count(); ++faction) {
    bool own = faction == MeManager::Faction();
    // The list of the enemies' markers has none for the player's own side. EnemyIndex leaves that out.
    auto& marker = own ? *myMeSideUI : *myEnemySideUI[EnemyIndex(faction, myEnemySideUI.Count())];
    auto best = richest.Get(faction);
    if (!best) {
      marker.myFollow = nullptr;  // hides the marker
      continue;
    }
    auto player = GamePlayerInfo::Find(best->PlayerId);
    auto carrier = player ? GameObjectManager::Find(player->CharacterId) : nullptr;
    if (carrier)
      marker.myFollow = carrier->node;
    else
      LogUtils::Error("TeamMimeSideUI, character not exist");
  }
}

// ---- the match for stars

static const GameInfoTeamStar& StarRules() { return *InfoOf<GameInfoTeamStar>(*MeManager::MainGame()); }

// Calls the operation with the id of the only character who has enough stars to win: now, and whenever it is another
// one. Nobody has so many when the id is 0, as at the beginning of the match.
template <class T>
static void FollowWhoHasEnoughStars(T* owner, void (T::*operation)(int32_t characterId)) {
  auto& game = MatchOf<GameTeamStar>();
  game.OnStarCompleteUpdate.Add(owner, operation);
  (owner->*operation)(game.CompleteCharacterId);
}

class GameTeamStarUI : public GameUI {
 public:
  void Init() override;
  COMPONENT(GameTeamStarUI, GameUI)

 private:
  void Game_OnStarCompleteUpdate(int32_t id);
};
REGISTER_COMPONENT(GameTeamStarUI)

void GameTeamStarUI::Init() {
  GameUI::Init();
  FollowWhoHasEnoughStars(this, &GameTeamStarUI::Game_OnStarCompleteUpdate);
  // In this mode the dead always come back, and a window counts until then. The base opens it only if the settings say
  // that they come back.
  if (!StarRules().ReliveWhileDie)
    MeManager::MainGame()->OnCharacterDie.Add(this, &GameTeamStarUI::MeManager_MainGame_OnCharacterDie);
}

// Announces who has enough stars, and wins if he keeps them for some seconds. With the id 0 nobody has.
void GameTeamStarUI::Game_OnStarCompleteUpdate(int32_t id) {
  if (auto character = FindCharacter(id))
    BroadcastManager::GameMsg(
        LanguageManager::GetText("msg_team_star_complete", character->Name, StarRules().CheckCompleteDelay));
}

// The row of one player, with a bar of his stars.
class TeamStarItem : public Component {
 public:
  void Init(const CharacterEntity& character, const GamePlayerStarData& data);
  void UpdateCount(const GamePlayerStarData& data);
  bool Complete() const { return myCompleteObj->IsActiveSelf(); }
  void SetComplete(bool complete) { myCompleteObj->SetActive(complete); }
  COMPONENT(TeamStarItem, Component, myNameText, myOwnColor, myStarSlider, myCompleteObj)

 private:
  Color myOwnColor;  // colour of the player's own name
  Weak<Label> myNameText;
  Weak<Slider> myStarSlider;
  Weak<Node> myCompleteObj;
};
REGISTER_COMPONENT(TeamStarItem)

// The bar is full when the character has enough stars to win.
void TeamStarItem::Init(const CharacterEntity& character, const GamePlayerStarData& data) {
  myNameText->text = character.Name;
  if (IsMe(character.PlayerID)) myNameText->color = myOwnColor;
  myStarSlider->SetRange(0, static_cast<float>(StarRules().CompleteStar));
  UpdateCount(data);
}

void TeamStarItem::UpdateCount(const GamePlayerStarData& data) {
  myStarSlider->SetValue(static_cast<float>(data.StarCount));
}

// The list of all who have stars, each side in a column of its own.
class TeamStarPanel : public Component {
 public:
  void Created() override;
  COMPONENT(TeamStarPanel, Component, myItemPrefabMe, myItemPrefabEnemy, mySlotMe, mySlotEnemy)

 private:
  void Game_StarRecorder_OnDataAdd(GamePlayerStarData& data);
  void Game_StarRecorder_OnDataUpdate(GamePlayerStarData& data);
  void Game_StarRecorder_OnDataRemove(int32_t id);
  void Game_OnStarCompleteUpdate(int32_t id);
  Weak<Node> myItemPrefabMe, myItemPrefabEnemy, mySlotMe, mySlotEnemy;
  Map<int32_t, Weak<TeamStarItem>> myItemDict;
  Weak<TeamStarItem> myCompleteItem;
};
REGISTER_COMPONENT(TeamStarPanel)

// There is a row for each character who has stars, and a mark for the one who has enough to win.
void TeamStarPanel::Created() {
  auto& stars = *MatchOf<GameTeamStar>().StarRecorder;
  for (auto& [id, data] : stars.CharacterStarDataDict) Game_StarRecorder_OnDataAdd(*data);
  stars.OnDataAdd.Add(this, &TeamStarPanel::Game_StarRecorder_OnDataAdd);
  stars.OnDataRemove.Add(this, &TeamStarPanel::Game_StarRecorder_OnDataRemove);
  stars.OnDataUpdate.Add(this, &TeamStarPanel::Game_StarRecorder_OnDataUpdate);
  FollowWhoHasEnoughStars(this, &TeamStarPanel::Game_OnStarCompleteUpdate);
}

// The character has stars from now on, so he gets a row in the column of his side.
void TeamStarPanel::Game_StarRecorder_OnDataAdd(GamePlayerStarData& data) {
  auto character = FindCharacter(data.CharacterId);
  if (!character) return;
  auto& row = character->Faction == MeManager::Faction() ? AddCopy(*myItemPrefabMe, *mySlotMe)
                                                         : AddCopy(*myItemPrefabEnemy, *mySlotEnemy);
  auto item = row.Get<TeamStarItem>();
  item->Init(*character, data);
  myItemDict[data.CharacterId] = item;
}

void TeamStarPanel::Game_StarRecorder_OnDataUpdate(GamePlayerStarData& data) {
  if (auto row = myItemDict.Get(data.CharacterId)) row->UpdateCount(data);
}

void TeamStarPanel::Game_StarRecorder_OnDataRemove(int32_t id) {
  if (auto row = myItemDict.Get(id)) row->node->Destroy();
  myItemDict.erase(id);
}

// Marks the row of the only character who has enough stars to win, if there is one.
void TeamStarPanel::Game_OnStarCompleteUpdate(int32_t id) {
  if (myCompleteItem) myCompleteItem->SetComplete(/*complete=*/false);
  myCompleteItem = myItemDict.Get(id);
  if (myCompleteItem) myCompleteItem->SetComplete(/*complete=*/true);
}

// The count-down while somebody holds enough stars to win.
class TeamStarCompleteTimer : public Component {
 public:
  void Started() override;
  COMPONENT(TeamStarCompleteTimer, Component, myObj, myText, myLastEffect, myLastEffectTime)

 private:
  void Game_OnStarCompleteUpdate(int32_t id);
  Routine ShowTimer();
  Weak<Node> myObj;
  Weak<Label> myText;
  Weak<UIEffectList> myLastEffect;
  int32_t myLastEffectTime = 5;
};
REGISTER_COMPONENT(TeamStarCompleteTimer)

void TeamStarCompleteTimer::Started() {
  FollowWhoHasEnoughStars(this, &TeamStarCompleteTimer::Game_OnStarCompleteUpdate);
  MeManager::MainGame()->OnGameComplete.Add(this, [this](int32_t) { StopRoutines(); });
}

// Counts the seconds for which this character must keep his stars to win. With the id 0 nobody has enough of them.
void TeamStarCompleteTimer::Game_OnStarCompleteUpdate(int32_t id) {
  StopRoutines();
  myObj->SetActive(id != 0);
  if (id == 0) return;
  if (auto holder = FindCharacter(id)) myObj->Get<SideBand>()->ShowSide(holder->Faction);
  Run(ShowTimer());
}

// The last seconds get an effect.
Routine TeamStarCompleteTimer::ShowTimer() {
  const auto time = static_cast<int32_t>(StarRules().CheckCompleteDelay);
  for (SecondsPassed passed; passed <= time; co_await passed.Next()) {
    ShowNumber(myText, time - passed);
    if (time - passed <= myLastEffectTime) {
      myLastEffect->ResetToStart();
      myLastEffect->PlayForward();
    }
    myObj->Get<SideBand>()->Tick(time - passed);  // plays a sound in the last seconds
  }
}

// Stands on the mini-map at the character who has enough stars to win.
class MinimapStarPoint : public MiniMapPoint {
 public:
  Vector3 GetRealWorldPos() const override;
  COMPONENT(MinimapStarPoint, MiniMapPoint)
};
REGISTER_COMPONENT(MinimapStarPoint)

Vector3 MinimapStarPoint::GetRealWorldPos() const {
  auto game = MeManager::MainGame().As<GameTeamStar>();
  auto holder = game ? GameObjectManager::Find(game->CompleteCharacterId) : nullptr;
  return holder ? holder->node->Position() : Vector3{};  // Without a holder the marker is about to go.
}

class TeamStarMinimapManager : public GameUIBase {
 public:
  void Init() override;
  void AddPoint(int32_t id);  // moves the marker to that character; takes it away if there is none with that id
  void RemovePoint();
  COMPONENT(TeamStarMinimapManager, GameUIBase, myPointPrefabMe, myPointPrefabEnemy)

 private:
  Weak<Node> myPointPrefabMe, myPointPrefabEnemy;
  int32_t myPtIndex = -1;  // the marker's number; -1: there is none
};
REGISTER_COMPONENT(TeamStarMinimapManager)

void TeamStarMinimapManager::Init() { FollowWhoHasEnoughStars(this, &TeamStarMinimapManager::AddPoint); }

void TeamStarMinimapManager::AddPoint(int32_t id) {
  RemovePoint();
  if (auto holder = FindCharacter(id))
    myPtIndex = MiniMapUI::Instance()->AddPoint(holder->Faction == MeManager::Faction() ? *myPointPrefabMe
                                                                                        : *myPointPrefabEnemy);
}

void TeamStarMinimapManager::RemovePoint() {
  if (myPtIndex < 0) return;
  MiniMapUI::Instance()->RemovePoint(myPtIndex);
  myPtIndex = -1;
}
