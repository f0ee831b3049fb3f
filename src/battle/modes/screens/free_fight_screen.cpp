// The screen of the free fight, in which each one is a side of his own. It counts who is left, and ranks the richest.

#include "battle/actions/action_agent.h"
#include "battle/modes/screens/mode_parts.h"
#include "battle/objects/my_character.h"
#include "battle_ui/hud/game_ui_root.h"
#include "battle_ui/hud/score_panels.h"
#include "battle_ui/hud_utils.h"
#include "battle_ui/mini_map/mini_map_managers.h"
#include "battle_ui/mini_map/mini_map_points.h"
#include "model/scene_entities.h"
#include "net/my_event_manager.h"

class GameFreeFightUI : public SurvivalUI {
 public:
  void Init() override;
  void UpdateLeft();
  void UpdateTotal();
  COMPONENT(GameFreeFightUI, SurvivalUI)

 private:
  int32_t CountSides(bool onlyFighting) const;
  void MyGame_OnAddEntity(const Ref<GameEntity>& entity);
  void HandleOnCharacterDie(MyCharacter* character, SceneObject* killer);
};
REGISTER_COMPONENT(GameFreeFightUI)

void GameFreeFightUI::Init() {
  GameUI::Init();
  auto& game = MatchOf<GameFreeFight>();
  game.OnCharacterDie.Add(this, &GameFreeFightUI::HandleOnCharacterDie);
  game.OnAddEntity.Add(this, &GameFreeFightUI::MyGame_OnAddEntity);
  MeManager::Instance()->OnGamePlayerLeave.Add(this, [this](const Ref<GamePlayerInfo>&) { UpdateLeft(); });
  MyEventManager::OnExitAfterGameEnd.Add(this, &GameFreeFightUI::HandleOnGameEnd);
  ListenToOwnDeaths();
  UpdateLeft();
  UpdateTotal();
}

// The character is dead, or its player has left the match.
static bool IsOut(const CharacterEntity& character) {
  auto player = GamePlayerInfo::Find(character.PlayerID);
  return IsDead(character) || (player && player->Leave);
}

// How many sides the match has. `onlyFighting`: without those of whom nobody fights any more.
int32_t GameFreeFightUI::CountSides(bool onlyFighting) const {
  Set<int32_t> factions;
  for (auto& character : AllCharacters()) {
    bool isFighter = character->IsPlayer || character->IsRobot;
    if (isFighter && !(onlyFighting && IsOut(*character))) factions.Add(character->Faction);
  }
  return factions.Count();
}

void GameFreeFightUI::UpdateLeft() {
  if (MeManager::MainGame()) ShowNumber(myLeftPlayerText, CountSides(/*onlyFighting=*/true));
}

void GameFreeFightUI::UpdateTotal() { ShowNumber(myTotalPlayerText, CountSides(/*onlyFighting=*/false)); }

void GameFreeFightUI::MyGame_OnAddEntity(const Ref<GameEntity>& entity) {
  if (entity.As<CharacterEntity>()) {
    UpdateLeft();
    UpdateTotal();
  }
  // From now on fog closes in on the middle of the map.
  if (entity.As<ReduceRegionEntity>()) ShowBattleMessage("fog_closes_in");
}

// In some matches the dead come back; their side counts again then. OnRelive is raised while the death still runs, so
// the count waits for the next frame. Add replaces the listener of an earlier death.
void GameFreeFightUI::HandleOnCharacterDie(MyCharacter* character, SceneObject*) {
  UpdateLeft();
  character->OnRelive.Add(this, [this](MyCharacter*) { After(0, [this] { UpdateLeft(); }); });
}

// ---- the ranking of the richest

static bool IsOffline(const CharacterEntity& character) {
  auto shown = character.ObjectAs<MyCharacter>();
  return shown && shown->myActionAgent->IsCurrentActionType(MyActionType::Offline);
}

// Keeps the players' characters sorted by their money and the price of what they wear, the richest first.
class CharacterMoneyRecorder : public GameUIBase {
 public:
  MulAction<> OnMoneyRankChanged;
  void Init() override;
  const List<Ref<CharacterEntity>>& RankList() const { return myRankList; }
  Ref<CharacterEntity> GetTop1Alive() const;
  void UpdateRank();
  COMPONENT(CharacterMoneyRecorder, GameUIBase)

 private:
  bool Add(const Ref<GameEntity>& entity);  // false for what is no character of a player or robot
  List<Ref<CharacterEntity>> myRankList = Empty;
  Subscriptions mySubscriptions;
};
REGISTER_COMPONENT(CharacterMoneyRecorder)

void CharacterMoneyRecorder::Init() {
  auto& game = *MeManager::MainGame();
  for (auto& character : AllCharacters()) Add(character);
  game.OnAddEntity.Add(this, [this](const Ref<GameEntity>& entity) {
    if (Add(entity)) UpdateRank();
  });
  game.OnRemoveEntity.Add(this, [this](int32_t id) {
    // The match forgets the entity only after this, so it can still be found.
    bool wasRanked = myRankList.Remove(FindCharacter(id));
    if (wasRanked) UpdateRank();
  });
  UpdateRank();
}

bool CharacterMoneyRecorder::Add(const Ref<GameEntity>& entity) {
  auto character = entity.As<CharacterEntity>();
  if (!character || !character->IsPlayer) return false;  // IsPlayer is also set for robots.
  myRankList.push_back(character);
  mySubscriptions.Add(character->OnMoneyUpdated, this, &CharacterMoneyRecorder::UpdateRank);
  // What the character wears counts as well, and to take it up is an action.
  mySubscriptions.Add(character->ObjectAs<MyCharacter>()->myActionAgent->OnActionStart, this,
                      &CharacterMoneyRecorder::UpdateRank);
  return true;
}

void CharacterMoneyRecorder::UpdateRank() {
  auto& game = MeManager::MainGame();
  if (!game) return;
  std::ranges::sort(myRankList, std::greater(), [&](const Ref<CharacterEntity>& character) {
    int64_t wealth = character->Money();
    for (int32_t id : character->AccessoryList)
      if (auto worn = game->GetEntity(id); worn && worn->Info()) wealth += worn->Info()->Price;
    return std::pair(wealth, character->Id);  // The id keeps the order of equals.
  });
  OnMoneyRankChanged();
}

// The richest who lives and is online; null if there is nobody.
Ref<CharacterEntity> CharacterMoneyRecorder::GetTop1Alive() const {
  for (auto& character : myRankList)
    if (!IsDead(*character) && !IsOffline(*character)) return character;
  return nullptr;
}

// A row of the ranking: a character's name and his money.
class CharacterMoneyItem : public RankRow {
 public:
  void Refresh(const Ref<CharacterEntity>& character, int32_t rank);
  COMPONENT(CharacterMoneyItem, RankRow, myMoneyText)

 private:
  Weak<Label> myMoneyText;
  Ref<CharacterEntity> myCharacter;
  Subscriptions mySubscriptions;
};
REGISTER_COMPONENT(CharacterMoneyItem)

// `rank` is 1 for the richest.
void CharacterMoneyItem::Refresh(const Ref<CharacterEntity>& character, int32_t rank) {
  static constexpr Color kOffline{0.5f, 0.5f, 0.5f, 1};
  ShowRank(rank);
  ShowNumber(myMoneyText, character->Money());
  if (!myNameText) return;
  myNameText->text = character->Name;
  ColorName(character == MeManager::MainCharacterEntity(), character->Faction);
  if (IsOffline(*character)) myNameText->color = kOffline;

  // The name gets grey while the character is offline. Rows change their characters with the ranking, so each listens
  // to the one that it shows now.
  if (myCharacter == character) return;
  myCharacter = character;
  auto& actions = *character->ObjectAs<MyCharacter>()->myActionAgent;
  mySubscriptions.Clear();
  mySubscriptions.Add(actions.OnActionStart, this, [this](Node*, BaseAction& action) {
    if (action.myType() == MyActionType::Offline) myNameText->color = kOffline;
  });
  mySubscriptions.Add(actions.OnActionEnd, this, [this](Node*, BaseAction& action, bool) {
    // He is back. The name gets the HUD's colour for his side, and the row's own one with the next ranking.
    if (action.myType() == MyActionType::Offline)
      myNameText->color = GameUIRoot::Instance()->GetFactionUIColor(*myCharacter);
  });
}

class MoneyRecordPanel : public GameUIBase {
 public:
  void Created() override;
  void Init() override;
  COMPONENT(MoneyRecordPanel, GameUIBase, myItemPrefab, myGrid, myMaxItem, myRecorder, mySelfRankItem)

 private:
  void RankChangedHandler();
  Weak<Node> myItemPrefab, myGrid;
  int32_t myMaxItem = 0;
  Weak<CharacterMoneyRecorder> myRecorder;
  Weak<CharacterMoneyItem> mySelfRankItem;  // may be none
  List<Weak<CharacterMoneyItem>> myItemList = Empty;
};
REGISTER_COMPONENT(MoneyRecordPanel)

void MoneyRecordPanel::Created() {
  while (myItemList.Count() < myMaxItem)
    myItemList.push_back(AddCopy(*myItemPrefab, *myGrid).Get<CharacterMoneyItem>());
}

void MoneyRecordPanel::Init() {
  RankChangedHandler();
  myRecorder->OnMoneyRankChanged.Add(this, &MoneyRecordPanel::RankChangedHandler);
}

// Shows the first of the ranking, and the player's own row wherever he stands.
void MoneyRecordPanel::RankChangedHandler() {
  auto& ranking = myRecorder->RankList();
  int own = ranking.IndexOf(MeManager::MainCharacterEntity());
  if (own >= 0 && mySelfRankItem) {
    bool isAmongFirst = own < myMaxItem;  // Another row shows the player already.
    mySelfRankItem->Refresh(ranking[own], own + 1);
    mySelfRankItem->node->SetActive(!isAmongFirst);
  }
  for (int i = 0; i < myItemList.Count(); ++i) {
    Parts::Show(myItemList[i], ranking.HasIndex(i));
    if (ranking.HasIndex(i)) myItemList[i]->Refresh(ranking[i], i + 1);
  }
}

// Marks the monsters, and the richest one who lives. BoundTo lets a mark follow its character.
class FreeFightMinimapManager : public MiniMapManagerBase {
 public:
  void Init() override;
  COMPONENT(FreeFightMinimapManager, MiniMapManagerBase, myPointPrefab, myMonsterPrefab, myRecorder)

 private:
  void AddMonster(const Ref<GameEntity>& entity);
  void MarkLeader();
  Weak<Node> myPointPrefab, myMonsterPrefab;
  Weak<CharacterMoneyRecorder> myRecorder;
  Ref<CharacterEntity> myLeader;
};
REGISTER_COMPONENT(FreeFightMinimapManager)

void FreeFightMinimapManager::Init() {
  auto& game = *MeManager::MainGame();
  // The ranking is made anew whenever a character does something, so the first leader is marked soon as well.
  myRecorder->OnMoneyRankChanged.Add(this, &FreeFightMinimapManager::MarkLeader);
  game.OnAddEntity.Add(this, &FreeFightMinimapManager::AddMonster);
  game.OnRemoveEntity.Add(this, [this](int32_t id) { Remove(id); });
  for (auto& character : AllCharacters()) AddMonster(character);
}

void FreeFightMinimapManager::AddMonster(const Ref<GameEntity>& entity) {
  if (auto monster = entity.As<CharacterEntity>(); monster && !monster->IsPlayer && !monster->IsRobot)
    Add(monster->Id, *myMonsterPrefab, BoundTo<MiniMapMonsterPoint>(*monster));
}

// The mark on the mini-map moves to the one who is the richest now.
void FreeFightMinimapManager::MarkLeader() {
  auto leader = myRecorder->GetTop1Alive();
  if (leader == myLeader) return;
  if (myLeader) Remove(myLeader->Id);
  myLeader = leader;
  if (leader) Add(leader->Id, *myPointPrefab, BoundTo<MiniMapMoneyPoint>(*leader));
}
