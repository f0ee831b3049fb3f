#include "battle_ui/results/team_panels.h"

#include "account/me.h"
#include "battle_ui/hud_utils.h"
#include "battle_ui/results/duel_panels.h"
#include "lobby/ui_models.h"
#include "model/game_complete.h"
#include "social/relation_requests.h"
#include "social/screens/player_card.h"
#include "social/screens/reports.h"
#include "ui/controls/ugui_event_listener.h"

REGISTER_COMPONENT(PosingCompletePanel)
REGISTER_COMPONENT(CompleteCharacterItem)
REGISTER_COMPONENT(GameCompletePanelAnimationParam)
REGISTER_COMPONENT(CompleteMeItem)
REGISTER_COMPONENT(CompleteEnemyItem)
REGISTER_COMPONENT(GameTeamCompletePanel)
REGISTER_COMPONENT(GameBossCompletePanel)
REGISTER_COMPONENT(GameCompleteMvpPanel)
REGISTER_COMPONENT(GameIndividualCompletePanel)
REGISTER_COMPONENT(GameGuideCompletePanel)

using Result = GameCompleteManager;

static bool HasLikes() {
  return Result::GameListType == GameListType::Ranking || Result::GameListType == GameListType::Joy;
}

// A change of the score alone is told by the lobby.
static bool IsWorthAward(const RewardList& rewards) {
  return rewards.size() > 1 || (rewards.size() == 1 && rewards[0]->Id != static_cast<int32_t>(PlayerItemType::Score));
}

static void ShowHero(ModelView& view, const CharacterCompleteInfo& character) {
  auto model = character.CharacterInfo ? view.Show(character.CharacterInfo->ClassId, "complete") : nullptr;
  if (model) model->SetForceUseGlobalLight(true);
}

// ---- cards

void CompleteCharacterItem::Created() {
  UGUIEventListener::Get(*node).onClick.Add(this, [this](Node&) { HandleOnClick(); });
  myAccusationBtn->OnClick.Add(this, &CompleteCharacterItem::HandleOnAccusationClick);
  myLikeBtn->OnClick.Add(this, &CompleteCharacterItem::OnLikeClick);
  MyEventManager::OnGameEndLike.Add(this, [this](int32_t target, int32_t) {
    if (myCharacterInfo && target == myCharacterInfo->PlayerId)
      ShowNumber(myLikeCount, Result::LikeCountDict.Get(target));
  });
}

void CompleteCharacterItem::Init(const Ref<CharacterCompleteInfo>& character, bool mvp) {
  myCharacterInfo = character;
  myMvpObj->SetActive(mvp);
  ShowHero(*myModelImage, *character);
  ShowNumber(myScoreText, character->Score);
  myNameText->text = character->Name;
  myMaleObj->SetActive(character->Gender == GenderType::Male);
  myFemaleObj->SetActive(character->Gender == GenderType::Female);
  ShowLike(HasLikes());
}

void CompleteMeItem::Init(const Ref<CharacterCompleteInfo>& character, bool mvp) {
  CompleteCharacterItem::Init(character, mvp);
  bool own = Result::MeCharacter && character->PlayerId == Result::MeCharacter->PlayerId;
  Parts::Show(myNameText, !own);
  Parts::Show(mySelfNameText, own);
  mySelfNameText->text = character->Name;
  mySelfMaleObj->SetActive(own && character->Gender == GenderType::Male);
  mySelfFemaleObj->SetActive(own && character->Gender == GenderType::Female);
}

bool CompleteCharacterItem::IsOwn() const { return myCharacterInfo->PlayerId == Me().Id; }
void CompleteCharacterItem::ShowAccusation(bool show) { myAccusationObj->SetActive(show && !IsOwn()); }

void CompleteCharacterItem::ShowLike(bool show) {
  myLikeObj->SetActive(show);
  bool likable = !IsOwn() && !Result::LikePlayers.contains(myCharacterInfo->PlayerId);
  Parts::Show(myLikeBtn, likable);
  Parts::Show(myLikeCount, !likable);
  ShowNumber(myLikeCount, Result::LikeCountDict.Get(myCharacterInfo->PlayerId));
}

void CompleteCharacterItem::HandleOnClick() {
  if (IsOwn()) return;
  PlayerInfoPanel::Open(myCharacterInfo->PlayerId, [played = myCharacterInfo](PlayerInfoPanel& card) {
    card.OverrideName(played->Name);
    card.OverrideIcon(played->Icon);
    card.OverrideRank(played->Rank, played->Score, card.myPlayerInfo->Season);
  });
}

void CompleteCharacterItem::HandleOnAccusationClick() {
  WindowManager::Open<AccusationPanel>()->Init(*myCharacterInfo, {this, &CompleteCharacterItem::ShowAccused});
}

void CompleteCharacterItem::ShowAccused() {
  myAccusationedObj->SetActive(true);
  Parts::Show(myAccusationBtn, false);
}

void CompleteCharacterItem::OnLikeClick() {
  OperPlayerGameEndLike::DoOperation(Result::GameId, myCharacterInfo->PlayerId,
                                     {this, [this] {
                                        Result::LikePlayers.push_back(myCharacterInfo->PlayerId);
                                        ShowLike(myLikeObj->IsActiveSelf());
                                      }});
}

// ---- posing, and the way out

void PosingCompletePanel::Created() {
  myCloseBtn->OnClick.Add(this, &PosingCompletePanel::HandleOnCloseClick);
  myAccusationBtn->OnClick.Add(this, &PosingCompletePanel::HandleOnAccusationClick);
}

void PosingCompletePanel::InitAward(const RewardList& rewardList, const KeyReasons& moneyReason) {
  if (!myAwardPanel) return;
  myAwardPanel->Init(rewardList, moneyReason);
  myHasAward = true;
}

void PosingCompletePanel::PlayOutcome(bool win, int32_t layer) {
  myAnimator->Play(win ? myWinAnimation : myLoseAnimation, layer);
  Parts::Show(win ? myWinBgm : myLoseBgm, true);
  PlayCompleteAction(win, false);
}

void PosingCompletePanel::EachFrame() {
  if (myParam->myDoPlayWin && !std::exchange(myWinPlayed, true))
    PlayCompleteAction(true, true);
  else if (myParam->myDoPlayLose && !std::exchange(myLosePlayed, true))
    PlayCompleteAction(false, true);
}

void PosingCompletePanel::Pose(ModelView& view, const CharacterCompleteInfo& character, bool won, bool transition) {
  if (auto& model = view.Model())
    myPoses.Add(CompleteActionManager::PlayCompleteActionTransition(
        *model, won ? character.WinActionId : character.LoseActionId, transition));
}

void PosingCompletePanel::HandleOnCloseClick() {
  myCloseBtn->interactable = false;
  myHasAward ? PlayAward() : LeaveResultScreen();
}

// ---- teams

void GameTeamCompletePanel::Created() {
  PosingCompletePanel::Created();
  myLikeBtn->OnClick.Add(this, [this] { SetAccusationMode(false, true); });
  Parts::Show(myAccusationBtn, true);
  Parts::Show(myLikeBtn, false);
}

void GameTeamCompletePanel::Init(const CompleteInfos& characterList, const Ref<CharacterCompleteInfo>& meCharacter,
                                 int32_t winFaction, const RewardList& rewardList, const List<int32_t>& mvpId,
                                 const KeyReasons& moneyReason, const GameInfo& gameInfo, bool isPrivate) {
  if (std::exchange(myInited, true)) return LogUtils::Error("Init {} duplicate", GetClass().name);
  myCharacterList = characterList;
  myFaction = meCharacter->Faction;
  myMeWin = winFaction == myFaction;
  for (auto& character : characterList) {
    auto& card =
        character->Faction == myFaction ? AddCopy(*myMePrefab, *myMeSlot) : AddCopy(*myEnemyPrefab, *myEnemySlot);
    myCharacterItemList.emplace_back(card.Get<CompleteCharacterItem>())
        ->Init(character, mvpId.contains(character->PlayerId));
  }
  if (IsWorthAward(rewardList)) InitAward(rewardList, moneyReason);
  auto longestRow = static_cast<int32_t>(std::max(myMeSlot->Children().size(), myEnemySlot->Children().size()));
  LayOut(std::max(gameInfo.FactionPlayerCount.empty() ? 0 : gameInfo.FactionPlayerCount.front(), longestRow));
  if (isPrivate || !gameInfo.AccusationGame) Parts::Show(myAccusationBtn, false);
}

// Where no layout fits the nearest one serves; more cards than it is meant for get smaller.
void GameTeamCompletePanel::LayOut(int32_t perSide) {
  auto distance = [&](int row) {
    return std::abs(perSide - std::clamp(perSide, myItemMinCount[row], myItemMaxCount[row]));
  };
  int row = 0;
  for (int other = 1; other < myItemMinCount.Count(); ++other)
    if (distance(other) < distance(row)) row = other;
  int32_t fitting = std::min(perSide, myItemMaxCount[row]);
  auto place = [&](Node& slot, Vector2 position, Node& background) {
    slot.SetLocalScale(myItemSlotScale[row] * Fraction(fitting, perSide));
    slot.rect->SetPosition(position);
    background.rect->SetWidth(myBgExtends[row] + static_cast<float>(fitting) * myItemWidths[row]);
  };
  place(*myMeSlot, myMeSlotPos[row], *myMeBg);
  place(*myEnemySlot, myEnemySlotPos[row], *myEnemyBg);
}

void GameTeamCompletePanel::Show() {
  PlayOutcome(myMeWin, 0);
  myAnimator->Play(myShowAnimation, 1);
}

void GameTeamCompletePanel::PlayAward() { myAnimator->Play(myAwardAnimation, 1); }

void GameTeamCompletePanel::PlayCompleteAction(bool meWin, bool transition) {
  for (size_t i = 0; i < myCharacterItemList.size(); ++i)
    Pose(*myCharacterItemList[i]->myModelImage, *myCharacterList[i],
         (myCharacterList[i]->Faction == myFaction) == meWin, transition);
}

void GameTeamCompletePanel::HandleOnAccusationClick() {
  SetAccusationMode(HasLikes() || !myAccusationShow, HasLikes());
}
void GameBossCompletePanel::HandleOnAccusationClick() { SetAccusationMode(true, true); }

void GameTeamCompletePanel::SetAccusationMode(bool accusing, bool swapButtons) {
  myAccusationShow = accusing;
  for (auto& card : myCharacterItemList) {
    card->ShowAccusation(accusing);
    card->ShowLike(!accusing);
  }
  if (swapButtons) {
    Parts::Show(myAccusationBtn, !accusing);
    Parts::Show(myLikeBtn, accusing);
  }
}

// ---- the best player

void GameCompleteMvpPanel::Created() {
  myCloseMvpBtn->OnClick.Add(this, [this] {
    myCloseMvpBtn->interactable = false;
    WindowManager::Instance()->Close(*node);
    OnClose();
  });
}

void GameCompleteMvpPanel::Init(const CharacterCompleteInfo& mvp, Callback<void()> onClose) {
  if (std::exchange(myInited, true)) return LogUtils::Error("Init GameCompleteMvpPanel duplicate");
  OnClose = std::move(onClose);
  myShareMVPBtn->SetActive(mvp.PlayerId == Me().Id);
  myMvpText->text = mvp.Name;
  ShowHero(*myMvpModelSlot, mvp);
  Run(PlayAction(mvp.MVPActionId));
}

Routine GameCompleteMvpPanel::PlayAction(int32_t actionId) {
  co_await NextFrame();
  co_await NextFrame();
  if (auto& model = myMvpModelSlot->Model()) CompleteActionManager::PlayCompleteAction(*model, actionId);
}

// ---- a squad

void GameIndividualCompletePanel::Created() {
  PosingCompletePanel::Created();
  WindowManager::Instance()->OnWindowChanged.Add(this, &GameIndividualCompletePanel::Instance_OnWindowChanged);
}

void GameIndividualCompletePanel::Init(const CompleteInfos& meCharacters, const CompleteInfos& totalCharacters,
                                       int32_t rank, bool win, const RewardList& rewardList,
                                       const KeyReasons& moneyReason, bool isPrivate) {
  meCharacterInfos = meCharacters;
  for (auto& character : totalCharacters)
    if (character->PlayerId != Me().Id) myTotalCharacterInfos.push_back(character);
  if (meCharacters.empty()) LogUtils::Error("GameIndividualCompletePanel, meCharacter == null");
  ShowRank(rank);
  for (int32_t slot = 0; slot < myModelSlot.Count(); ++slot) {
    myNameText[slot]->node->Parent()->SetActive(meCharacters.HasIndex(slot));
    Parts::Show(myModelSlot[slot], meCharacters.HasIndex(slot));
    if (meCharacters.HasIndex(slot)) ShowMember(slot, *meCharacters[slot]);
  }
  if (!rewardList.empty()) InitAward(rewardList, moneyReason);
  if (isPrivate) Parts::Show(myAccusationBtn, false);
  PlayOutcome(win, win ? myWinLayer : myLoseLayer);
}

void GameIndividualCompletePanel::ShowRank(int32_t rank) {
  Set<int32_t> squads;
  for (auto& character : Result::EndCharacterList) squads.Add(character->Faction);
  myRankImg1->SetActive(rank == 0);
  myRankImg2->SetActive(rank != 0 && rank < squads.Count() / 2);
  myRankImg3->SetActive(rank != 0 && rank >= squads.Count() / 2);
  myRank->text = LanguageManager::GetText("individual_rank", int64_t{rank} + 1);
}

void GameIndividualCompletePanel::ShowMember(int32_t slot, const CharacterCompleteInfo& member) {
  bool own = member.PlayerId == Me().Id;
  myNameText[slot]->text = member.Name;
  myNameText[slot]->color = own ? Color{0, 1, 1, 1} : Color();
  Parts::Show(myPlayerInfoBtn[slot], !own);
  if (!own) myPlayerInfoBtn[slot]->Init(member.PlayerId);
  myGender[slot]->sprite = member.Gender == GenderType::Male ? myMale : myFemale;
  ShowNumber(myKillCount[slot], member.KillCount);
  ShowHero(*myModelSlot[slot], member);
}

void GameIndividualCompletePanel::PlayCompleteAction(bool win, bool transition) {
  auto& squad = meCharacterInfos;
  for (int32_t slot = 0; squad.HasIndex(slot) && myModelSlot.HasIndex(slot); ++slot)
    Pose(*myModelSlot[slot], *squad[slot], win, transition);
  // These two poses make one figure.
  if (win && transition && squad.size() == 2 && squad[0]->WinActionId == 6002 && squad[1]->WinActionId == 6003)
    Parts::Show(myFitObj, true);
}

void GameIndividualCompletePanel::Instance_OnWindowChanged() {
  auto* top = WindowManager::Instance()->GetTopWindow();
  for (auto& view : myModelSlot) view->node->Get<RawImage>()->color.a = top && top->node == node;
}

void GameIndividualCompletePanel::PlayAward() { myAnimator->Play(myEndAnimation, 1); }

void GameIndividualCompletePanel::HandleOnAccusationClick() {
  WindowManager::Open<AccusationPlayerListPanel>()->Init(myTotalCharacterInfos);
}

void GameGuideCompletePanel::Init(const RewardList& rewardList, const KeyReasons& moneyReason) {
  if (std::exchange(myInited, true)) return LogUtils::Error("Init GameGuideCompletePanel duplicate");
  Parts::Show(myWinBgm, true);
  // The awards have its only button.
  if (myAwardPanel) myAwardPanel->Init(IsWorthAward(rewardList) ? rewardList : RewardList(), moneyReason);
}
