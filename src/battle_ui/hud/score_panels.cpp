#include "battle_ui/hud/score_panels.h"

#include "account/me.h"
#include "battle/match/my_game.h"
#include "battle/objects/my_character.h"
#include "battle/triggers/trigger_manager.h"
#include "battle_ui/hud_utils.h"
#include "core/random_utils.h"
#include "model/game_mode_info.h"
#include "ui/controls/drag_panels.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/widgets/countdown_ui.h"

REGISTER_COMPONENT(ScoreSetter)
REGISTER_COMPONENT(ScoreSlider)
REGISTER_COMPONENT(ObliqueScoreSlider)
REGISTER_COMPONENT(ScoreEffectUI)
REGISTER_COMPONENT(FactionScorePanel)
REGISTER_COMPONENT(GameClockPanel)
REGISTER_COMPONENT(ScoreEffectManager)
REGISTER_COMPONENT(MeScorePanel)
REGISTER_COMPONENT(MoneyText)
REGISTER_COMPONENT(GameTargetPanel)
REGISTER_COMPONENT(RankRow)
REGISTER_COMPONENT(DetailScoreItem)
REGISTER_COMPONENT(DetailScorePanel)
REGISTER_COMPONENT(DetailScoreTopBar)

// Null in modes without scores of factions.
static Ref<FactionScore> Scores() {
  auto& game = MeManager::MainGame();
  return game ? game->GetPart<FactionScore>() : nullptr;
}

// ---- gauges

void ScoreSlider::Init(int32_t maxScore) { myMaxScore = maxScore; }
void ScoreSlider::SetScore(int32_t score) { mySlider->SetValue(Fraction(score, myMaxScore)); }

// One slanted segment for each point. They overlap, so that each further one makes the row longer by myExtendSize only.
void ObliqueScoreSlider::Init(int32_t maxScore) {
  myRoot->rect->SetWidth(myGridSize + static_cast<float>(maxScore - 1) * myExtendSize + 2 * myGap);
  myGrid->DestroyChildren();
  for (int32_t i = 0; i < maxScore; ++i) AddCopy(*mySegmentPrefab, *myGrid);
}

// The template's myMax bounds the gauge, not the `maxScore` that Init has got.
void ObliqueScoreSlider::SetScore(int32_t score) {
  auto& rect = *mySlider->node->rect;
  if (score == 0) return rect.SetSize({});
  mySlider->SetNativeSize();  // the width of one segment
  if (score != 1) rect.SetWidth(rect.Width() + static_cast<float>(std::min(score, myMax) - 1) * myExtendSize);
}

void ObliqueScoreSlider::Set() { SetScore(myValue); }
void ObliqueScoreSlider::SetMax() { Init(myMax); }

// ---- the factions

void ScoreEffectUI::Init(int32_t maxScore) {
  if (mySlider) mySlider->Init(maxScore);
  // The glow of a faction that is close to winning. A mode may have asked for it before.
  if (!myHightScoreObj) {
    myHightScoreObj = &AddCopy(*myHightScoreEffect, *node);
    myHightScoreObj->SetSiblingIndex(0);  // behind the score
  }
  Parts::Show(myHightScoreObj, myIsHigh);
}

// The gauge glows from the last one of the mode's WarningScores on, as the faction is then close to winning. Modes
// without WarningScores decide that themselves, by PlayerHighScoreEffect and StopHighScoreEffect.
void ScoreEffectUI::UpdateScore(int32_t /*faction*/, int32_t score) {
  if (myLastScore == score) return;
  myLastScore = score;
  ShowNumber(myText, score);
  if (score > 0 && myScoreChangeEffect) AddCopy(*myScoreChangeEffect, *node);
  if (mySlider) mySlider->SetScore(score);
  auto scores = Scores();
  if (scores && !scores->Info->WarningScores.empty() && myHightScoreObj)
    myHightScoreObj->SetActive(score >= scores->Info->WarningScores.back());
}

void ScoreEffectUI::PlayerHighScoreEffect() {
  myIsHigh = true;
  Parts::Show(myHightScoreObj, true);
}

void ScoreEffectUI::StopHighScoreEffect() {
  myIsHigh = false;
  Parts::Show(myHightScoreObj, false);
}

int32_t ScoreEffectUI::GetOtherScore(int32_t faction) {
  int32_t other = faction == 0 ? 1 : 0;
  auto scores = Scores();
  if (!scores || !MeManager::MainGame()->Info()->FactionPlayerCount.HasIndex(other)) return 0;
  return scores->GetFactionScore(other);
}

void FactionScorePanel::Init() {
  auto& game = MeManager::MainGame();
  if (!game) return;
  if (game->Info()->FactionPlayerCount.empty()) node->SetActive(false);  // a mode without sides
  if (auto scores = Scores())
    scores->OnFactionScoreUpdated.Add(
        this, [this](int32_t faction, int32_t score) { GetScoreUI(faction).UpdateScore(faction, score); });
  if (myTarget && !game->Info()->Title.empty()) myTarget->text = LanguageManager::GetText(game->Info()->Title);
  UpdateContent();
}

ScoreEffectUI& FactionScorePanel::GetScoreUI(int32_t faction) const {
  if (faction == MeManager::Faction()) return *mySelfScore;
  return myEnemyScores.empty() ? *myEnermyScore : *myEnemyScores[EnemyIndex(faction, myEnemyScores.Count())];
}

void FactionScorePanel::UpdateContent() {
  auto scores = Scores();
  if (!scores) return;
  for (int32_t faction = 0; faction < MeManager::MainGame()->Info()->FactionPlayerCount.Count(); ++faction) {
    auto& widget = GetScoreUI(faction);
    widget.node->SetActive(true);
    widget.Init(scores->Info->CompleteScore);
    widget.UpdateScore(faction, scores->GetFactionScore(faction));
  }
}

void GameClockPanel::Init() {
  auto& game = *MeManager::MainGame();
  // GameOvertime is the whole length of a match, in seconds.
  float left = game.Info()->GameOvertime - TimeManager::CalcTimeElapsed(game.StartTime());
  // Rounded, so that players whose clients have started a moment apart see the same time.
  myCountdownUI->StartCountdown(static_cast<int32_t>(std::lround(std::max(left, 0.f))));
  game.OnGameComplete.Add(this, [this](int32_t) { myCountdownUI->Stop(); });
}

void ScoreEffectManager::Init() {
  MeManager::MainGame()->OnCharacterDie.Add(this, &ScoreEffectManager::MeManager_MainGame_OnCharacterDie);
}

void ScoreEffectManager::MeManager_MainGame_OnCharacterDie(MyCharacter* character, SceneObject* killer) {
  auto me = MeManager::MainCharacter();
  if (!character || !me || killer != me.get() || character->GetFaction() == me->GetFaction()) return;
  auto& victim = *character->myCharacterEntity();
  auto* info = dynamic_cast<const GameInfoTeamNormal*>(MeManager::MainGame()->Info().get());
  if (!info || !victim.CharacterInfo()->IsPlayer) return;  // Other modes show no points, and monsters give none.
  // The points fly from where the victim has stood.
  auto* marker = new Node("KillScore", node);
  marker->SetPosition(UIUtils::WorldToUIPos(character->node->Position()) * Vector3{1, 1, 0});
  constexpr float kSecondsForAllPoints = 2;
  marker->Destroy(kSecondsForAllPoints);
  ShowEffect(*marker, info->GetScore(victim.Level));
}

void ScoreEffectManager::ShowEffect(Node& target, int32_t count) {
  // One after the other: the first at once, the others at random moments.
  for (int32_t i = 0; i < count; ++i) Run(ShowEffectOnce(&target, i == 0 ? 0 : RandomUtils::Range(0.f, myTimeMax)));
}

Routine ScoreEffectManager::ShowEffectOnce(Weak<Node> target, float time) {
  co_await Seconds(time);
  // Each point swings out to another side, and by another width, on its way to the score.
  auto params = TriggerParams::Of({{"scaleOffset", Vector3{RandomUtils::Range(myScaleMin, myScaleMax), 1, 1}}});
  auto flight =
      TriggerManager::ExecuteTrigger(myKillScoreTrigger, target, myKillEffectTarget, /*parentObj=*/{}, params);
  if (auto* point = flight.GetNode()) point->SetParent(node, /*keepWorld=*/false);  // It flies over the screen.
  co_await Seconds(myFlyTime);
  AddCopy(*myShakeEffect, *myShakeParent);
}

// ---- the player

void MeScorePanel::Init() {
  if (MeManager::Instance()->IsObserve) return node->SetActive(false);
  MeManager::MainGame()->PlayerDataHandler->OnGameDataUpdated.Add(this, [this](auto&, const GamePlayerData& data) {
    if (MeManager::MainCharacterEntity() && data.PlayerId == Me().Id) UpdateContent();
  });
  UpdateContent();
}

void MeScorePanel::UpdateContent() {
  auto data = MeManager::MainGame()->PlayerDataHandler->GetGameData(Me().Id);
  if (!data) return;  // The player only watches.
  ShowNumber(myKillText, data->KillCount);
  ShowNumber(myHelpText, data->HelpCount);
  ShowNumber(myDieText, data->DieCount);
}

void MoneyText::Init() {
  if (MeManager::Instance()->IsObserve) node->SetActive(false);
}

void MoneyText::MeUpdate(MyCharacter*, MyCharacter* postChar) {
  mySubscriptions.Clear();
  if (!postChar) return;
  mySubscriptions.Add(postChar->myCharacterEntity()->OnMoneyUpdated, this, &MoneyText::HandleOnMoneyUpdated);
  HandleOnMoneyUpdated();
}

void MoneyText::HandleOnMoneyUpdated() {
  ShowNumber(myText, MeManager::MainCharacter()->myCharacterEntity()->Money());
  PutTextBack();  // An earlier shake may still have it out of its place.
  if (myShakeAmount > 0 && IsActive()) Run(myShake, Shake());
}

Routine MoneyText::Shake() {
  myRestPosition = myText->node->LocalPosition();
  for (float time = 0; time < myShakeTime; time += FrameTime::delta) {
    float reach = myShakeAmount * (1 - time / myShakeTime);
    myText->node->SetLocalPosition(*myRestPosition +
                                   Vector3{RandomUtils::Range(-reach, reach), RandomUtils::Range(-reach, reach), 0});
    co_await NextFrame();
  }
  PutTextBack();
}

void MoneyText::PutTextBack() {
  if (!myRestPosition) return;
  myText->node->SetLocalPosition(*myRestPosition);
  myRestPosition.reset();
}

void MoneyText::Disabled() { PutTextBack(); }

void GameTargetPanel::Init() {
  auto& game = *MeManager::MainGame();
  // Who has a character in a match that runs has joined late or come back, and isn't told the goal. In a camp one has a
  // character before the start.
  if (game.Started && MeManager::MainCharacter()) return node->Destroy();
  if (game.Started)
    MainGame_OnGameStart();
  else
    game.OnGameStart.Add(this, &GameTargetPanel::MainGame_OnGameStart);
}

void GameTargetPanel::MainGame_OnGameStart() {
  if (!MyGame::Instance()->ShowTargetPanel) return;
  node->Destroy(myDestroyDelay);
  myContent->SetActive(true);
  auto info = MeManager::MainGame()->Info();
  myTitle->text = LanguageManager::GetText(info->Name);
  myText->text = LanguageManager::GetText(info->GetGoal(MeManager::Faction()));
}

// ---- the table

void DetailScoreItem::Refresh(const GamePlayerData& data, int32_t rank) {
  ShowRank(rank);
  if (myNameText) ShowName(data);
  ShowNumber(myKillText, data.KillCount);
  ShowNumber(myHelpText, data.HelpCount);
  ShowNumber(myDieText, data.DieCount);
  ShowNumber(myScoreText, data.Score);
}

void RankRow::ShowRank(int32_t rank) {
  ShowNumber(myNumText, rank);
  bool top = rank >= 1 && rank <= 3;
  const Ref<Sprite> topIcons[] = {myTop1Icon, myTop2Icon, myTop3Icon};
  myIcon->sprite = top ? topIcons[rank - 1] : myOtherIcon;
  myIcon->SetNativeSize();
  myNumText->node->SetActive(!top);
  Parts::Show(myTopObj, top);
}

void DetailScoreItem::ShowName(const GamePlayerData& data) {
  if (auto player = GamePlayerInfo::Find(data.PlayerId))
    myNameText->text = player->Name;
  else
    LogUtils::Error("character not exist;");
  ColorName(MeManager::MainCharacterEntity() && data.PlayerId == Me().Id, data.Faction);
}

void RankRow::ColorName(bool self, int32_t faction) {
  if (self) {
    myNameText->color = mySelfColor;
    myNameText->outline = mySelfOutlineColor;
  } else if (faction == MeManager::Faction()) {
    myNameText->color = myFriendColor;
    myNameText->outline = myFriendOutlineColor;
  } else {
    myNameText->color = myEnermyColor;
    myNameText->outline = myEnermyOutlineColor;
  }
}

void DetailScorePanel::Created() {
  for (int32_t i = 0; i < myMaxItem; ++i) myItemList.push_back(AddCopy(*myItemPrefab, *myGrid).Get<DetailScoreItem>());
}

// Without myUpdate the table keeps the scores of the moment in which it was opened.
void DetailScorePanel::Init() {
  if (myUpdate) {
    auto& recorder = *MeManager::MainGame()->PlayerDataHandler;
    mySubscriptions.Add(recorder.OnGameDataAdd, this, &DetailScorePanel::UpdateContent);
    mySubscriptions.Add(recorder.OnGameDataRemove, this, &DetailScorePanel::UpdateContent);
    mySubscriptions.Add(recorder.OnGameDataUpdated, this, &DetailScorePanel::UpdateContent);
  }
  UpdateContent();
}

// Scores and kills go from the most to the least, so l and r change places there.
bool DetailScorePanel::SortByScore(const GamePlayerData& l, const GamePlayerData& r) {
  return std::tie(r.Score, r.KillCount, l.DieCount, l.PlayerId) <
         std::tie(l.Score, l.KillCount, r.DieCount, r.PlayerId);
}

// Kills and helps go from the most to the least, so l and r change places there. Players who are equal in all three
// keep the order in which they were.
bool DetailScorePanel::SortByKill(const GamePlayerData& l, const GamePlayerData& r) {
  return std::tie(r.KillCount, r.HelpCount, l.DieCount) < std::tie(l.KillCount, l.HelpCount, r.DieCount);
}

// Fills the table from the best player on, as far as it has rows, and the row that is always the player's own.
void DetailScorePanel::UpdateContent() {
  List<Ref<GamePlayerData>> entries;
  for (auto& [id, data] : MeManager::MainGame()->PlayerDataHandler->GamePlayerDataDict)
    if (data->Faction == MeManager::Faction() ? myContainsFriend : myContainsEnermy) entries.push_back(data);
  std::stable_sort(entries.begin(), entries.end(),
                   [this](auto& l, auto& r) { return mySortByScore ? SortByScore(*l, *r) : SortByKill(*l, *r); });

  if (mySelfRankItem && MeManager::MainCharacter()) {
    int own = entries.IndexOf(MeManager::MainGame()->PlayerDataHandler->GetGameData(Me().Id));
    mySelfRankItem->node->SetActive(own >= 0);
    if (own >= 0) mySelfRankItem->Refresh(*entries[own], own + 1);
  }
  for (int i = 0; i < myItemList.Count(); ++i) {
    myItemList[i]->node->SetActive(entries.HasIndex(i));
    if (entries.HasIndex(i)) myItemList[i]->Refresh(*entries[i], i + 1);
  }
}

void DetailScoreTopBar::Started() {
  myDragUI->MoveEndEvent.Add(this, &DetailScoreTopBar::MoveEndHandler);
  UGUIEventListener::Get(*myClickArea).onClick.Add(this, &DetailScoreTopBar::ArrowIconClickHandler);
}

bool DetailScoreTopBar::IsPulledUp() const { return myDragUI->NormalizedPosition().y < 0.5f; }

void DetailScoreTopBar::ArrowIconClickHandler(Node&) {
  bool goesUp = !IsPulledUp();
  myDragUI->MovePanel({0, goesUp ? 1.f : -1.f});
  // The arrow turns at once. MoveEndHandler does so only when the table has arrived, for example after a drag.
  myArrowIcon->SetLocalRotation(Quaternion::Euler(0, 0, goesUp ? 180 : 0));
}

void DetailScoreTopBar::MoveEndHandler() {
  myArrowIcon->SetLocalRotation(Quaternion::Euler(0, 0, IsPulledUp() ? 180 : 0));
}
