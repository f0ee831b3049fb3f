#include "battle_ui/results/team_panels.h"

#include "account/me.h"
#include "battle_ui/hud_utils.h"
#include "battle_ui/results/duel_panels.h"
#include "lobby/ui_models.h"
#include "model/game_complete.h"
#include "net/my_event_manager.h"
#include "presentation/bgm.h"
#include "social/relation_requests.h"
#include "social/screens/player_card.h"
#include "social/screens/reports.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/dialogs/prompts.h"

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

// Whether there is a reward to show. A change of the ranking score alone isn't one: the lobby tells that.
static bool IsWorthAward(const RewardList& rewards) {
  return rewards.size() > 1 || (rewards.size() == 1 && rewards[0]->Id != static_cast<int32_t>(PlayerItemType::Score));
}

static void ShowHero(ModelView& view, const CharacterCompleteInfo& character) {
  // "complete" is the model that heroes have on result screens.
  auto model = character.CharacterInfo ? view.Show(character.CharacterInfo->ClassId, "complete") : nullptr;
  if (model) model->SetForceUseGlobalLight(true);  // The scene's lights stay, in place of its own.
}

// ---- the cards of the players

void CompleteCharacterItem::Created() {
  UGUIEventListener::Get(*node).onClick.Add(this, [this](Node&) { HandleOnClick(); });
  myAccusationBtn->OnClick.Add(this, &CompleteCharacterItem::HandleOnAccusationClick);
  myLikeBtn->OnClick.Add(this, &CompleteCharacterItem::OnLikeClick);
  MyEventManager::OnGameEndLike.Add(this, [this](int32_t target, int32_t /*whoLikesHim*/) {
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

// "Me" in the name stands for the player's side: his mates have such cards, too.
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
  // In place of the button, the player's own card and those that he has liked show the number of likes.
  bool likable = !IsOwn() && !Result::LikePlayers.contains(myCharacterInfo->PlayerId);
  Parts::Show(myLikeBtn, likable);
  Parts::Show(myLikeCount, !likable);
  ShowNumber(myLikeCount, Result::LikeCountDict.Get(myCharacterInfo->PlayerId));
}

void CompleteCharacterItem::HandleOnClick() {
  if (IsOwn()) return;
  PlayerInfoPanel::Open(myCharacterInfo->PlayerId, [played = myCharacterInfo](PlayerInfoPanel& card) {
    // The card shows the player with the name, the head and the rank that he had in this match.
    card.OverrideName(played->Name);
    card.OverrideIcon(played->Icon);
    card.OverrideRank(played->Rank, played->RankScore, played->Season);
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
  Callback<void()> liked{this, [this] {
                           Result::LikePlayers.push_back(myCharacterInfo->PlayerId);
                           ShowLike(myLikeObj->IsActiveSelf());  // The card may offer reports by now.
                         }};
  myRequest.Run([&] { OperPlayerGameEndLike::DoOperation(Result::GameId, myCharacterInfo->PlayerId, liked); });
}

// ---- panels in which heroes pose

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
  auto& tune = win ? myWinBgm : myLoseBgm;
  Parts::Show(tune, true);
  // It goes on by itself when the player is back from a page that has covered this one.
  if (tune) tune->Get<Bgm>()->myPlayOnStart = false;
  PlayCompleteAction(win, /*delayed=*/false);  // EachFrame plays the delayed poses.
}

// The panel's animation tells by myParam when the heroes begin to move.
void PosingCompletePanel::EachFrame() {
  if (myParam->myDoPlayWin && !myWinPlayed) {
    myWinPlayed = true;
    PlayCompleteAction(/*win=*/true, /*delayed=*/true);
  } else if (myParam->myDoPlayLose && !myLosePlayed) {
    myLosePlayed = true;
    PlayCompleteAction(/*win=*/false, /*delayed=*/true);
  }
}

// Plays the hero's pose only if it is of the kind that is asked for: with a delay or without.
void PosingCompletePanel::Pose(ModelView& view, const CharacterCompleteInfo& character, bool won, bool delayed) {
  if (auto& model = view.Model())
    myPoses.Add(CompleteActionManager::PlayCompleteActionTransition(
        *model, won ? character.WinActionId : character.LoseActionId, delayed));
}

void PosingCompletePanel::HandleOnCloseClick() {
  myCloseBtn->interactable = false;
  if (myHasAward)
    PlayAward();  // The rewards have a button of their own, which leaves.
  else
    LeaveResultScreen();
}

// ---- the result of two teams

void GameTeamCompletePanel::Created() {
  PosingCompletePanel::Created();
  myLikeBtn->OnClick.Add(this, [this] { SetAccusationMode(/*accusing=*/false, /*swapButtons=*/true); });
  // Where players can be liked, the cards offer that at first. One button turns them to reports, the other one back.
  Parts::Show(myAccusationBtn, true);
  Parts::Show(myLikeBtn, false);
}

void GameTeamCompletePanel::Init(const CompleteInfos& characterList, const Ref<CharacterCompleteInfo>& meCharacter,
                                 int32_t winFaction, const RewardList& rewardList, const List<int32_t>& mvpId,
                                 const KeyReasons& moneyReason, const GameInfo& gameInfo, bool isPrivate) {
  if (myInited) return LogUtils::Error("Init {} duplicate", GetClass().name);
  myInited = true;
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
  // The layout goes by the seats of a side, even if some of them stayed empty.
  LayOut(std::max(gameInfo.FactionPlayerCount.empty() ? 0 : gameInfo.FactionPlayerCount.front(), longestRow));
  if (isPrivate || !gameInfo.AccusationGame) Parts::Show(myAccusationBtn, false);
}

// Takes the layout that is meant for so many players, or the nearest one. If a side has more cards than that is meant
// for, they get smaller.
void GameTeamCompletePanel::LayOut(int32_t perSide) {
  auto misfit = [&](int layout) {
    return std::abs(perSide - std::clamp(perSide, myItemMinCount[layout], myItemMaxCount[layout]));
  };
  int layout = 0;
  for (int other = 1; other < myItemMinCount.Count(); ++other)
    if (misfit(other) < misfit(layout)) layout = other;

  constexpr float kGapToName = 21;  // from the lower edge of the cards to the middle of the bar that names the side
  int32_t fullSizeCards = std::min(perSide, myItemMaxCount[layout]);
  auto layOutSide = [&](Node& slot, Vector2 position, Node& background) {
    slot.SetLocalScale(myItemSlotScale[layout] * Fraction(fullSizeCards, perSide));
    slot.rect->SetPosition(position);
    background.rect->SetPosition({position.x, position.y - kGapToName});
    background.rect->SetWidth(myBgExtends[layout] + static_cast<float>(fullSizeCards) * myItemWidths[layout]);
  };
  layOutSide(*myMeSlot, myMeSlotPos[layout], *myMeBg);
  layOutSide(*myEnemySlot, myEnemySlotPos[layout], *myEnemyBg);
}

// The outcome and the cards move at the same time, each on a layer of the animator.
void GameTeamCompletePanel::Show() {
  PlayOutcome(myMeWin, /*layer=*/0);
  myAnimator->Play(myShowAnimation, /*layer=*/1);
}

void GameTeamCompletePanel::PlayAward() { myAnimator->Play(myAwardAnimation, /*layer=*/1); }

// Both sides are shown, so each hero poses by the outcome of his own side and not by that of the player's.
void GameTeamCompletePanel::PlayCompleteAction(bool /*meWin*/, bool delayed) {
  for (size_t i = 0; i < myCharacterItemList.size(); ++i) {
    auto& character = *myCharacterList[i];
    bool won = character.Faction == GameCompleteManager::WinFaction;  // In a draw nobody has.
    Pose(*myCharacterItemList[i]->myModelImage, character, won, delayed);
  }
}

// Where players can be liked, this button turns to the reports, and another one back to the likes. Elsewhere it turns
// the reports on and off. When they are off again, the cards offer likes there, too.
void GameTeamCompletePanel::HandleOnAccusationClick() {
  SetAccusationMode(HasLikes() || !myAccusationShow, HasLikes());
}

void GameBossCompletePanel::HandleOnAccusationClick() { SetAccusationMode(/*accusing=*/true, /*swapButtons=*/true); }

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

// A feat of the best player in which nobody of his side was better. What counts most in the mode comes first.
static Text FeatOf(const CharacterCompleteInfo& player) {
  using Info = CharacterCompleteInfo;
  // There the server has chosen him by his mark, for which the damage to the boss counts most.
  if (player.GameType == GameType::Boss) return LanguageManager::GetText("feat_boss");
  struct Feat {
    int32_t (*count)(const Info&);
    std::string_view key;
  };
  static constexpr Feat kFeats[] = {
      {[](const Info& it) { return it.GameType == GameType::TeamMine ? it.TotalCoinCount : 0; }, "feat_gems"},
      {[](const Info& it) { return it.GameType == GameType::TeamStar ? it.CoinCount : 0; }, "feat_stars"},
      {[](const Info& it) { return it.BallPointCount; }, "feat_goals"},
      {[](const Info& it) { return it.BallAssistCount; }, "feat_passes"},
      {[](const Info& it) { return it.DisposeC4Count; }, "feat_defused"},
      {[](const Info& it) { return it.PlaceC4Count; }, "feat_planted"},
      {[](const Info& it) { return it.KillCount; }, "feat_knockouts"},
      {[](const Info& it) { return it.HelpCount; }, "feat_helped"},
  };
  for (auto& feat : kFeats) {
    int32_t count = feat.count(player);
    bool hasBetterMate = std::ranges::any_of(Result::EndCharacterList, [&](auto& other) {
      return other->Faction == player.Faction && feat.count(*other) > count;
    });
    if (count > 0 && !hasBetterMate) return LanguageManager::GetText(feat.key, count);
  }
  return LanguageManager::GetText("hud_best_player");
}

void GameCompleteMvpPanel::Created() {
  myCloseMvpBtn->OnClick.Add(this, [this] {
    myCloseMvpBtn->interactable = false;
    Prompts::CloseWindowOf(*this);
    OnClose();  // opens the result of the teams
  });
}

void GameCompleteMvpPanel::Init(const CharacterCompleteInfo& mvp, Callback<void()> onClose) {
  if (myInited) return LogUtils::Error("Init GameCompleteMvpPanel duplicate");
  myInited = true;
  OnClose = std::move(onClose);
  myShareMVPBtn->SetActive(mvp.PlayerId == Me().Id);
  myMvpText->text = mvp.Name;
  Parts::SetText(myFeat, FeatOf(mvp));
  ShowHero(*myMvpModelSlot, mvp);
  Run(PlayAction(mvp.MVPActionId));
}

Routine GameCompleteMvpPanel::PlayAction(int32_t actionId) {
  // The model isn't there before the second frame.
  co_await NextFrame();
  co_await NextFrame();
  if (auto& model = myMvpModelSlot->Model()) CompleteActionManager::PlayCompleteAction(*model, actionId);
}

// ---- the result of a squad among many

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
  if (isPrivate) Parts::Show(myAccusationBtn, false);  // Nobody is reported after a private match.
  PlayOutcome(win, win ? myWinLayer : myLoseLayer);
}

void GameIndividualCompletePanel::ShowRank(int32_t rank) {
  Set<int32_t> squads;
  for (auto& character : Result::EndCharacterList) squads.Add(character->Faction);
  // There is a picture for the first, one for the upper half and one for the rest. An unknown place belongs to the
  // rest, as kNoRank lies behind all others.
  myRankImg1->SetActive(rank == 0);
  myRankImg2->SetActive(rank != 0 && rank < squads.Count() / 2);
  myRankImg3->SetActive(rank != 0 && rank >= squads.Count() / 2);
  // A loser's place comes with his own result, which may be missing.
  myRank->text = rank == Result::kNoRank ? LanguageManager::GetText("hud_defeat")
                                         : LanguageManager::GetText("individual_rank", int64_t{rank} + 1);
}

void GameIndividualCompletePanel::ShowMember(int32_t slot, const CharacterCompleteInfo& member) {
  bool own = member.PlayerId == Me().Id;
  myNameText[slot]->text = member.Name;
  constexpr Color kCyan{0, 1, 1, 1};
  constexpr Color kWhite{};
  myNameText[slot]->color = own ? kCyan : kWhite;
  Parts::Show(myPlayerInfoBtn[slot], !own);
  if (!own) myPlayerInfoBtn[slot]->Init(member.PlayerId);
  myGender[slot]->sprite = member.Gender == GenderType::Male ? myMale : myFemale;
  ShowNumber(myKillCount[slot], member.KillCount);
  ShowHero(*myModelSlot[slot], member);
}

void GameIndividualCompletePanel::PlayCompleteAction(bool win, bool delayed) {
  auto& squad = meCharacterInfos;
  for (int32_t slot = 0; squad.HasIndex(slot) && myModelSlot.HasIndex(slot); ++slot)
    Pose(*myModelSlot[slot], *squad[slot], win, delayed);

  if (win && delayed && squad.size() == 2 && squad[0]->WinActionId == kLeftHalfOfHeart &&
      squad[1]->WinActionId == kRightHalfOfHeart)
    Parts::Show(myFitObj, true);  // the whole heart
}

// The pictures of the heroes lie over all windows, so they are hidden while another one is open.
void GameIndividualCompletePanel::Instance_OnWindowChanged() {
  auto* top = WindowManager::Instance()->GetTopPage();
  bool isOnTop = top && top->node == node;
  for (auto& view : myModelSlot) view->node->Get<RawImage>()->color.a = isOnTop ? 1 : 0;
}

void GameIndividualCompletePanel::PlayAward() { myAnimator->Play(myEndAnimation, /*layer=*/1); }

void GameIndividualCompletePanel::HandleOnAccusationClick() {
  WindowManager::Open<AccusationPlayerListPanel>()->Init(myTotalCharacterInfos);
}

// ---- the result of a lesson

void GameGuideCompletePanel::Init(const RewardList& rewardList, const KeyReasons& moneyReason) {
  if (myInited) return LogUtils::Error("Init GameGuideCompletePanel duplicate");
  myInited = true;
  Parts::Show(myWinBgm, true);
  // The panel of the awards has the only button that leads on, so it is shown even without any.
  if (myAwardPanel) myAwardPanel->Init(IsWorthAward(rewardList) ? rewardList : RewardList(), moneyReason);
}
