#include "progression/screens/rank_panels.h"

#include "account/ask_again.h"
#include "account/me.h"
#include "collection/screens/item_parts.h"
#include "engine/animator.h"
#include "engine/renderer.h"
#include "engine/ui/scroll_view.h"
#include "lobby/lobby_ui_root.h"
#include "lobby/red_points.h"
#include "model/formula.h"
#include "progression/player_rank_manager.h"
#include "progression/screens/rank_setter.h"
#include "progression/screens/season_panels.h"
#include "progression/season_manager.h"
#include "ui/controls/press_buttons.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/gray_ui.h"
#include "ui/effects/widget_sound.h"
#include "ui/windows/window_buttons.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(RankStarComplex)
REGISTER_COMPONENT(RankChangePanel)
REGISTER_COMPONENT(RankAwardPillar)
REGISTER_COMPONENT(RankAwardPanel)
REGISTER_COMPONENT(RankingPanel)

using Ranks = PlayerRankManager;

static Text RankName(int32_t rank) { return LanguageManager::GetText(Format("rank_{0}", rank)); }

// Shows the stars that the player has in this rank, on 3, 4 or 5 places as the rank needs. If he has more than
// myMaxStar, it shows one big star with their number.
void RankStarComplex::Init(int32_t rank, int32_t allScore) {
  int32_t stars = Ranks::CalcRemainScore(rank, allScore);
  int32_t places = Ranks::GetRankScore(rank);  // as many as there are stars in the full rank
  bool huge = stars > myMaxStar;
  myHugeStar->SetActive(huge);
  Parts::SetText(myStarCountText, ToText(stars));
  myStarParent3->SetActive(!huge && places == 3);
  myStarParent4->SetActive(!huge && places == 4);
  myStarParent5->SetActive(!huge && places != 3 && places != 4);

  auto* slots = &myStarSlots5;
  if (places == 3) slots = &myStarSlots3;
  if (places == 4) slots = &myStarSlots4;
  for (int32_t i = 0; i < slots->Count(); ++i) {
    auto& slot = (*slots)[i];
    bool earned = i < stars;
    if (earned && slot->Children().empty()) ItemParts::ShowCopy(myStarPrefab, slot);
    if (!slot->Children().empty()) slot->Children()[0]->SetActive(earned);
  }
}

// ---- the ladder

class RankScoreItem : public Component {
 public:
  void Init(int32_t rank, int32_t score);
  COMPONENT(RankScoreItem, Component, myBg, myRankImg, myRankImgScale, myRank, myScoreImg, myScore, myScoreMargin,
            myBgColor, myRankNameColor, myScoreColor)

 private:
  Weak<Picture> myBg, myRankImg, myScoreImg;
  Weak<Label> myRank, myScore;
  float myScoreMargin = 3;
  // These have an entry for each grade; higher grades have the last one. The rank's name and the score look alike:
  // myRankNameColor fills the letters of both, and myScoreColor is their outline.
  List<Vector3> myRankImgScale;
  List<Color> myBgColor, myRankNameColor, myScoreColor;
};
REGISTER_COMPONENT(RankScoreItem)

void RankScoreItem::Init(int32_t rank, int32_t score) {
  int32_t grade = Ranks::CalcGradeByRank(rank);
  myBg->color = ItemParts::ValueAtOrLast(myBgColor, grade - 1);
  ItemParts::ShowIcon(myRankImg, Format("rank/rank_{0}", rank));
  myRankImg->SetNativeSize();
  myRankImg->node->SetLocalScale(ItemParts::ValueAtOrLast(myRankImgScale, grade - 1));
  myRank->text = LanguageManager::GetText(Format("grade_{0}", grade));
  myScore->text = ToText(score);
  myRank->color = myScore->color = ItemParts::ValueAtOrLast(myRankNameColor, grade - 1);
  myRank->outline = myScore->outline = ItemParts::ValueAtOrLast(myScoreColor, grade - 1);
  // The star and the number stand side by side, together in the middle of the row.
  float star = myScoreImg->node->rect->Width(), digits = myScore->PreferredWidth();
  myScoreImg->node->SetLocalPosition({-(myScoreMargin + digits) / 2, 0, 0});
  myScore->node->SetLocalPosition({(star + myScoreMargin) / 2, 0, 0});
}

// Opens the ladder.
class PlayerRankBtn : public WindowBtn {
 public:
  COMPONENT(PlayerRankBtn, WindowBtn)

 private:
  void Click() override { WindowManager::Instance()->Popup(WindowName::RANK_SCORE_PANEL); }
};
REGISTER_COMPONENT(PlayerRankBtn)

// The window that tells with how many stars each grade begins.
class RankScorePanel : public Component {
 public:
  void Started() override {
    List<int32_t> firstRanks;  // of each grade
    for (auto& info : Ranks::RankInfoList)
      if (info.Rank == 1 || Ranks::CalcGradeByRank(info.Rank - 1) != info.Grade) firstRanks.push_back(info.Rank);
    UIUtils::FillList(*myRankScoreItemPrefab, firstRanks,
                      [](RankScoreItem& row, int32_t rank) { row.Init(rank, Ranks::GetRankStartScore(rank)); });
  }
  COMPONENT(RankScorePanel, Component, myRankScoreItemPrefab)

 private:
  Weak<RankScoreItem> myRankScoreItemPrefab;
};
REGISTER_COMPONENT(RankScorePanel)

// ---- a change

// Shows the change once no other window is open. But the page of a team holds up all windows that wait, and the next
// match, which the team may start from there, drops them. So a player with a team reads the change at once.
static void OpenOrQueue(int32_t preScore, int32_t curScore, int32_t preRank, int32_t curRank,
                        OrderedPopupPriority priority) {
  auto fill = [=](RankChangePanel& panel) { panel.Init(preRank, curRank, preScore, curScore); };
  bool showsOtherChange = WindowManager::Instance()->FindOpen(WindowName::RANK_CHANGE_PANEL);
  if (MeManager::MainTeam() && !showsOtherChange)
    fill(*WindowManager::Open<RankChangePanel>());
  else
    WindowManager::Queue<RankChangePanel>(priority, fill);
}

void RankChangePanel::PopupIfChanged(int32_t preScore, int32_t curScore, int32_t preRank, int32_t curRank,
                                     OrderedPopupPriority priority) {
  if (preRank != curRank || preScore != curScore) OpenOrQueue(preScore, curScore, preRank, curRank, priority);
}

// A card has saved the player a star. The window shows that when the standing is the same before and after.
void RankChangePanel::PopupOnProtectScoreCardUsed(int32_t preScore, int32_t curScore, int32_t preRank, int32_t curRank,
                                                  OrderedPopupPriority priority) {
  OpenOrQueue(preScore, curScore, preRank, curRank, priority);
}

void RankChangePanel::Created() { myCloseBtn->OnClick.Add(this, &RankChangePanel::HandleOnClose); }

void RankChangePanel::Enabled() {
  if (myInited) PlayEffects();
}

void RankChangePanel::Init(int32_t preRank, int32_t curRank, int32_t preScore, int32_t curScore) {
  PreRank = preRank;
  CurRank = curRank;
  PreScore = preScore;
  CurScore = curScore;
  myInited = true;
  std::string_view key = "score_protect";  // Nothing has changed, as a card has saved the player a star.
  if (curRank < preRank)
    key = "rank_down";
  else if (curRank > preRank)
    key = "rank_up";
  else if (curScore < preScore)
    key = "score_down";
  else if (curScore > preScore)
    key = "score_up";
  Title->text = LanguageManager::GetText(key);
  if (IsActive()) PlayEffects();
}

// When the player rises, the new rank begins with fewer stars than the old one had, so the surplus ones drop. When he
// falls, he comes to the upper end of the rank below, whose stars fill up.
void RankChangePanel::PlayEffects() {
  StopRoutines();
  int32_t after = Ranks::CalcRemainScore(CurRank, CurScore);
  myBadge->SetRank(PreRank, Me().Season);
  UpdateStarBg(PreRank);
  ShowStars(Ranks::CalcRemainScore(PreRank, PreScore), after);
  // Without any change, a card has just saved the player from losing a star.
  Parts::Show(myProtectObj, PreRank == CurRank && PreScore == CurScore);
  bool isLoss = CurRank < PreRank || (CurRank == PreRank && CurScore < PreScore);
  Parts::Show(myHalo, !isLoss);
  Title->node->Get<GrayUI>()->SetGray(isLoss);
  Run(AllowClose());
  if (CurRank != PreRank) Run(ChangeEmblem());
  if (CurRank > PreRank) {
    Run(DropSurplusStars(after));
    Run(Sound(myUpSound, myUpSoundDelay));
  } else if (CurRank < PreRank) {
    Run(FillStars(after));
    Run(Sound(myDownSound, myDownSoundDelay));
  } else if (CurScore > PreScore) {
    Run(GainStar(after));
    Run(Sound(myScoreUpSound, myScoreUpSoundDelay));
  } else if (CurScore < PreScore) {
    Run(LoseStar(after));
    Run(Sound(myScoreDownSound, myScoreDownSoundDelay));
  }
}

void RankChangePanel::UpdateStarBg(int32_t rank) {
  for (int i = 0; i < myStarBgs.Count(); ++i) myStarBgs[i]->SetActive(i < Ranks::GetRankScore(rank));
}

// The old number of stars. If the old or the new one is too large for single stars, one big star shows it.
void RankChangePanel::ShowStars(int32_t before, int32_t after) {
  bool big = std::max(before, after) > myStars.Count();
  myStarsRoot->SetActive(!big);
  myBigStar->Parent()->SetActive(big);
  // If the new number is large, too, the big star is dark at first, and GainStar lights it. Without a gain only its
  // number is seen.
  SetBigStar(/*lit=*/after <= myStars.Count(), before);
  for (int i = 0; i < myStars.Count(); ++i) myStars[i]->SetActive(i < before);
}

void RankChangePanel::SetBigStar(bool lit, int32_t count) {
  myBigStar->SetActive(lit);
  myBigStarCount->text = Format("x{0}", count);
}

// Plays an effect on a star, in spite of its name.
static void PlayerEffect(const Weak<Node>& shape, const Weak<Node>& star) {
  constexpr double kEffectTime = 2;
  if (auto* effect = ItemParts::ShowCopy(shape, star->Parent())) effect->Destroy(kEffectTime);
}

Routine RankChangePanel::ChangeEmblem() {
  bool up = CurRank > PreRank;
  co_await Seconds(RankEffectDelay);
  // The effect stays until the player closes the window. All this may be played again before that, when another page
  // has covered the window for a while.
  if (up && !myEffect)
    myEffect = ItemParts::ShowCopy(ItemParts::ValueAtOrLast(RankUp, Ranks::CalcGradeByRank(CurRank) - 1), EffectSlot);
  node->Get<Animator>()->Play(up ? "sheng" : "jiang");  // Chinese for "rise" and "fall"
  co_await Seconds(up ? RankImgChangeDelay : RankDownImgChangeDelay);
  myBadge->SetRank(CurRank, Me().Season);
}

// The rank stays the same. Only the last star is animated, even if the score has changed by more than one.
Routine RankChangePanel::GainStar(int32_t count) {
  co_await Seconds(myStarAppearEffectDelay);
  // If there are more stars than single ones can show, it is the big one.
  auto star = ItemParts::ValueAt(myStars, count - 1, myBigStar);
  PlayerEffect(myStarAppearEffectPrefab, star);
  co_await Seconds(myStarAppearDelay);
  if (star == myBigStar)
    SetBigStar(/*lit=*/true, count);
  else
    star->SetActive(true);
}

// The rank stays the same, and has `count` stars now. The one behind them goes out.
Routine RankChangePanel::LoseStar(int32_t count) {
  co_await Seconds(myStarDisappearEffectDelay);
  if (count < 0) co_return;  // The server has sent a rank that is too high for the score: no star of it is lit.
  auto star = ItemParts::ValueAt(myStars, count, myBigStar);
  PlayerEffect(myStarDisappearEffectPrefab, star);
  co_await Seconds(myStarDisappearDelay);
  if (star == myBigStar) {
    SetBigStar(/*lit=*/false, count);
    co_return;
  }
  // Two matches may have cost the player a star each. All that he has lost go out together.
  for (int i = count; i < myStars.Count(); ++i) myStars[i]->SetActive(false);
}

// The player has come to a higher rank, in which he has `count` stars. The further ones of the old rank go out.
Routine RankChangePanel::DropSurplusStars(int32_t count) {
  co_await Seconds(myRankUpStarDisappearEffectDelay);
  List<Weak<Node>> surplus;
  for (int i = count; myStars.HasIndex(i) && myStars[i]->IsActiveSelf(); ++i) surplus.push_back(myStars[i]);
  for (auto& star : surplus) PlayerEffect(myRankUpStarDisappearEffectPrefab, star);
  co_await Seconds(myRankUpStarDisappearDelay);
  Parts::Show(surplus, false);
  UpdateStarBg(CurRank);
}

// The player has fallen to a lower rank, in which he has `count` stars. Those that are missing light up.
Routine RankChangePanel::FillStars(int32_t count) {
  co_await Seconds(myRankDownStarAppearEffectDelay);
  UpdateStarBg(CurRank);
  List<Weak<Node>> fresh;
  for (int i = 0; i < std::min(count, myStars.Count()); ++i)
    if (!myStars[i]->IsActiveSelf()) fresh.push_back(myStars[i]);
  for (auto& star : fresh) PlayerEffect(myRankDownStarAppearEffectPrefab, star);
  co_await Seconds(myRankDownStarAppearDelay);
  Parts::Show(fresh, true);
}

Routine RankChangePanel::Sound(Weak<WidgetSound> sound, float delay) {
  co_await Seconds(std::max(0.01f, delay));
  if (sound) sound->Play();
}

Routine RankChangePanel::AllowClose() {
  myCloseBtn->SetEnabled(false);
  myCloseText->SetActive(false);
  co_await Seconds(myShowCloseBtnDelay);
  myCloseBtn->SetEnabled(true);
  myCloseText->SetActive(true);
}

void RankChangePanel::HandleOnClose() { Prompts::CloseWindowOf(*this); }

// However the player closes the window, the next change must not begin with the effect of this one.
void RankChangePanel::OnClose() {
  ItemParts::Remove(myEffect);
  myEffect = nullptr;
}

// ---- the rewards of ranks

void RankAwardPillar::Init(int32_t rank) {
  myRank = rank;
  myRankText->text = RankName(rank);
  myBadge->SetRank(rank, Me().Season);
}

// A rank gives its first reward once, and another one in each later season in which the player reaches it.
void RankAwardPillar::UpdateUI() {
  bool reached = myRank <= Me().SeasonMaxRank;
  bool first = RankAwardPanel::IsFirrstRankReward(myRank);
  Parts::Show(myActiveObj, reached);
  Parts::Show(myNotActiveObj, !reached);
  Parts::Show(myGotObj, reached && Me().SeasonRankRewardSet.contains(myRank));
  Parts::Show(myFirstObj, first);
  ItemParts::ShowFirst(*mySlot, RankReward::Of(myRank, first).reward);
}

// Whether the rank shows its first reward: the player hasn't claimed it yet, or did so in this season.
bool RankAwardPanel::IsFirrstRankReward(int32_t rank) {
  return !Me().RankRewardSet.contains(rank) || Me().FirstRankRewardSeasons.Get(rank, -1) == Me().Season;
}

void RankAwardPanel::Init() {
  int reached = 0;
  for (int32_t rank = 1; rank <= Ranks::MaxRank; ++rank) {
    if (!myRankAwardPillars.contains(rank)) {
      if (!RankReward::Of(rank, IsFirrstRankReward(rank)).reward) continue;
      // The first rank of each grade has a larger pillar.
      auto& shape = Ranks::CalcRemainRank(rank) == 1 ? myPillarBigPrefab : myPillarSmallPrefab;
      auto& pillar = myRankAwardPillars[rank];
      pillar = ItemParts::ShowCopy(shape, mySlot->node)->Get<RankAwardPillar>();
      pillar->Init(rank);
    }
    myRankAwardPillars[rank]->UpdateUI();
    if (rank <= Me().SeasonMaxRank) ++reached;
  }
  // The bar ends in the middle of the last pillar that the player has reached. Before the first one it is empty.
  mySlider->SetValue((static_cast<float>(reached) - 0.5f) /
                     static_cast<float>(std::max(1, myRankAwardPillars.Count())));
  ScrollToCell(*myScroll, *mySlot, reached - 1);
}

void RankAwardPanel::ScrollToCell(ScrollView& scroll, GridGroup& row, int cell) {
  Layout::RebuildNow(scroll.Content().get());
  float view = scroll.Viewport()->rect->Width(), beyond = scroll.Content()->rect->Width() - view;
  float middle =
      static_cast<float>(row.padding.left) + (static_cast<float>(cell) + 0.5f) * (row.cellSize.x + row.spacing.x);
  scroll.SetNormalizedPosition(/*axis=*/0, beyond > 0 ? std::clamp((middle - view / 2) / beyond, 0.f, 1.f) : 0);
}

static bool IsRankRewardWaiting() { return MeManager::MainPlayer() && RankReward::FirstClaimable(Me()).reward; }

// Calls `refresh` now, and whenever the rewards that wait may have changed.
template <class T>
static void FollowRankRewards(T* widget, void (T::*refresh)()) {
  // Called again with each new record of the player. Add replaces the listeners of the last call.
  auto run = [=](auto&) { (widget->*refresh)(); };
  Me().OnRankUpdate.Add(widget, run);
  WindowManager::Instance()->OnWindowClosed.Add(widget, run);  // Rewards are claimed in windows.
  (widget->*refresh)();
}

// Lit while the reward of a rank waits.
class SeasonMark : public RedPoint {
  void HandlePlayerUpdate() override { FollowRankRewards(this, &SeasonMark::Refresh); }
  void Refresh() { Show(IsRankRewardWaiting()); }

 public:
  COMPONENT(SeasonMark, RedPoint)
};
REGISTER_COMPONENT(SeasonMark)

// ---- the standing

void RankingPanel::Created() {
  myRankAwardBtn->OnClick.Add(this, &RankingPanel::HandleOnRankAwardClick);
  mySeasonAwardBtn->OnClick.Add(this, &RankingPanel::HandleOnSeasonAwardClick);
  MeManager::Instance()->OnPlayerUpdate.Add(this, &RankingPanel::Enabled);
}

// The days that are left of the season. The number changes at the time of day at which the season ends.
void RankingPanel::ShowTimeLeft() {
  auto next = SeasonManager::GetSeasonInfo(Me().Season + 1);
  Parts::Show(mySeasonTimeText, bool(next));
  if (!next) return;
  TimeSpan left{std::max<int64_t>(0, next->StartTime.ticks - TimeManager::GetDateTime().ticks)};
  mySeasonTimeText->text = LanguageManager::GetText("{0}天", left.Days());  // "{0} days"
  // Once the next season has begun this time has passed, and Set ignores it.
  myNextDay.Set(*this, next->StartTime.AddDays(-left.Days()), [this] { ShowTimeLeft(); });
}

void RankingPanel::Enabled() {
  ShowTimeLeft();
  myRankSetter->SetRank(Me().Rank, Me().Season);
  myRankStar->Init(Me().Rank, Me().Score());
  UpdateSeasonAward();  // first, as it brings SeasonMaxRank up to date, by which the next line goes
  UpdateRankAward();
}

void RankingPanel::UpdateSeasonAward() {
  int32_t best = Me().GetSeasonMaxRank();  // This also raises the member SeasonMaxRank to the present rank.
  // "For {0}, paid when the season ends"
  mySeasonAwardRankText->text = LanguageManager::GetText("{0}段位赛季奖励", RankName(best));
  ItemParts::ShowFirst(*mySeasonAwardItemSlot, RewardConfigManager::GetReward(Formula::RANK_TO_SEASON_AWARD_ID(best)));
}

void RankingPanel::UpdateRankAward() {
  auto offer = RankReward::FirstClaimable(Me());
  bool canClaim = bool(offer.reward);
  bool hasNextRank = Me().SeasonMaxRank < Ranks::MaxRank;
  // "Your reward for {0} is ready", "Reach {0} to claim this", or "You have claimed them all".
  if (canClaim) {
    myRankAwardRankText->text = LanguageManager::GetText("可领取{0}段位奖励", RankName(offer.rank));
  } else if (hasNextRank) {
    offer = RankReward::ForPlayer(Me(), Me().SeasonMaxRank + 1);
    myRankAwardRankText->text = LanguageManager::GetText("达到{0}段位可领取奖励", RankName(offer.rank));
  } else {
    myRankAwardRankText->text = LanguageManager::GetText("所有奖励已领取");
  }

  Parts::Show(myRankAwardParent, canClaim || hasNextRank);
  Parts::Show(myHasAwardObj, canClaim);
  Parts::Show(myNoAwardObj, !canClaim && hasNextRank);
  // The mark of a reward that this rank gives only once. In later seasons it gives another one.
  Parts::Show(myFirstAwardObj, canClaim && offer.first);
  ItemParts::ShowFirst(*myRankAwardItemSlot, offer.reward);
}

void RankingPanel::HandleOnRankAwardClick() {
  auto offer = RankReward::FirstClaimable(Me());
  // A player who can claim nothing sees what each rank gives.
  if (!offer.reward) return WindowManager::Open<RankAwardPanel>()->Init();
  auto answered = [this](const Ref<PlayerOpenChestResponse>& rep, int32_t errCode) {
    if (errCode != 0) return MessageDialog::Popup(errCode);
    UpdateRankAward();
    LobbyUIRoot::PopupRewardInQueue(rep->RewardList);
  };
  myRequest.Run([&] { OperPlayerGetRankReward::DoOperation(offer.rank, {this, answered}); });
}

void RankingPanel::HandleOnSeasonAwardClick() { WindowManager::Open<SeasonAwardPanel>()->Init(); }

// A banner of the lobby, with the emblem of the season or that of a reward that waits.
class RankingBtn : public LobbyUIBase {
 public:
  void Refresh();
  void MyButton_OnClick() { WindowManager::Instance()->Popup(WindowName::RANKING_PANEL); }
  void Created() override { myButton->OnClick.Add(this, &RankingBtn::MyButton_OnClick); }
  COMPONENT(RankingBtn, LobbyUIBase, myButton, myAnimator, myShowAnim, myEmblem, myRewardIcon)

 private:
  void HandlePlayerUpdate() override { FollowRankRewards(this, &RankingBtn::Refresh); }
  void OnRootUIReady() override { myAnimator->Play(myShowAnim); }

  Weak<IButton> myButton;
  Weak<Animator> myAnimator;
  Weak<SpriteRenderer> myEmblem;
  Text myShowAnim, myRewardIcon;
};
REGISTER_COMPONENT(RankingBtn)

void RankingBtn::Refresh() {
  if (auto season = MeManager::MainPlayer() ? SeasonManager::GetSeasonInfo(Me().Season) : nullptr)
    myEmblem->sprite = ResourceManager::LoadSprite(IsRankRewardWaiting() ? myRewardIcon : season->Icon);
}

// ---- past seasons

class RankingHistoryPage : public Component {
 public:
  void Init(int32_t season, int32_t rank, int32_t score);
  COMPONENT(RankingHistoryPage, Component, mySeasonText, myTimeText, myRankSetter, myRankStar)

 private:
  Weak<Label> mySeasonText, myTimeText;
  Weak<RankSetter> myRankSetter;
  Weak<RankStar> myRankStar;
};
REGISTER_COMPONENT(RankingHistoryPage)

void RankingHistoryPage::Init(int32_t season, int32_t rank, int32_t score) {
  // When a season began, by the device's clock; empty for an unknown season. `minutes` are added, so that the end of
  // one season isn't the beginning of the next.
  auto startOf = [](int32_t id, int64_t minutes) {
    auto info = SeasonManager::GetSeasonInfo(id);
    if (!info) return std::string();
    return info->StartTime.AddMilliseconds(info->StartTime.LocalOffset() + minutes * 60'000)
        .ToString(LanguageManager::GetText("RankHistory.SeasoTime"));
  };
  if (auto info = SeasonManager::GetSeasonInfo(season)) mySeasonText->text = LanguageManager::GetText(info->Name);
  auto end = startOf(season + 1, /*minutes=*/-1);  // empty for the last season
  myTimeText->text = end.empty() ? end : startOf(season, /*minutes=*/1) + " - " + end;
  // The stars below are counted by the score, so the rank must fit it and is reckoned from it, too. A score that just
  // fills a rank can mean that rank, which `scoreUp` asks for, or the next one without a star. The server's rank
  // decides.
  int32_t byScore = Ranks::CalcRankByScore(score, /*scoreUp=*/true);
  int32_t shown = rank == byScore + 1 ? rank : byScore;
  myRankSetter->SetRank(shown, Me().Season);  // By the number of a past season it would show no rank.
  myRankStar->Init(shown, score, Me().Season);
}

class RankingHistoryPanel : public Component {
 public:
  void OnOpen() {
    AskAgainWhenBack(*this, &RankingHistoryPanel::OnOpen);  // if the link is lost before the answer has come
    Refresh(/*list=*/{});                                   // until the reply comes
    OperPlayerGetRankHistory::DoOperation({this, &RankingHistoryPanel::Refresh});
  }
  MESSAGES(OnOpen)
  COMPONENT(RankingHistoryPanel, Component, myCurrentSeasonPage, myPagePrefab)

 private:
  void Refresh(const List<Ref<PlayerRankHistoryInfo>>& list);
  Weak<RankingHistoryPage> myCurrentSeasonPage, myPagePrefab;
};
REGISTER_COMPONENT(RankingHistoryPanel)

void RankingHistoryPanel::Refresh(const List<Ref<PlayerRankHistoryInfo>>& list) {
  List<Ref<PlayerRankHistoryInfo>> past;
  for (auto& entry : list)
    if (entry->Season != Me().Season) past.push_back(entry);
  Sort(past, [](auto& a, auto& b) { return a->Season > b->Season; });
  int olderSeasons = past.Count();
  UIUtils::FillList(*myPagePrefab, past, [&](RankingHistoryPage& card, auto& entry) {
    --olderSeasons;
    // The cards lie a little askew, in turn to the left and to the right, and stay so when another season joins them.
    float degrees = olderSeasons % 2 == 0 ? 1 : -1;
    card.node->SetLocalRotation(Quaternion::Euler({0, 0, degrees}));
    card.Init(entry->Season, entry->Rank, entry->Score);
  });
  myCurrentSeasonPage->Init(Me().Season, Me().GetSeasonMaxRank(), Me().GetSeasonMaxScore());
}
