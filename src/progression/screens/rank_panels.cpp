#include "progression/screens/rank_panels.h"

#include "engine/animator.h"
#include "engine/ui/scroll_view.h"
#include "lobby/lobby_ui_root.h"
#include "lobby/red_points.h"
#include "model/formula.h"
#include "progression/player_rank_manager.h"
#include "progression/screens/rank_setter.h"
#include "progression/screens/season_panels.h"
#include "progression/season_manager.h"
#include "shop/screens/item_parts.h"
#include "ui/effects/widget_sound.h"

REGISTER_COMPONENT(RankStarComplex)
REGISTER_COMPONENT(RankChangePanel)
REGISTER_COMPONENT(RankAwardPillar)
REGISTER_COMPONENT(RankAwardPanel)
REGISTER_COMPONENT(RankingPanel)

using Ranks = PlayerRankManager;

static Player& Me() { return *MeManager::MainPlayer(); }
static Text RankName(int32_t rank) { return LanguageManager::GetText(Format("rank_{0}", rank)); }

void RankStarComplex::Init(int32_t rank, int32_t allScore) {
  int32_t stars = Ranks::CalcRemainScore(rank, allScore), places = Ranks::GetRankScore(rank);
  bool huge = stars > myMaxStar;
  myHugeStar->SetActive(huge);
  Parts::Write(myStarCountText, ToText(stars));
  myStarParent3->SetActive(!huge && places == 3);
  myStarParent4->SetActive(!huge && places == 4);
  myStarParent5->SetActive(!huge && places != 3 && places != 4);
  for (auto& slot : places == 3 ? myStarSlots3 : places == 4 ? myStarSlots4 : myStarSlots5) {
    bool earned = stars-- > 0;
    if (earned && slot->Children().empty()) ItemParts::Effect(myStarPrefab, slot);
    if (!slot->Children().empty()) slot->Children()[0]->SetActive(earned);
  }
}

// ---- the ladder

class RankScoreItem : public Component {
 public:
  void Init(int32_t rank, int32_t score);
  COMPONENT(RankScoreItem, Component, myBg, myBadge, myScore, myBgColor)

 private:
  Weak<Graphic> myBg;
  Weak<RankSetter> myBadge;
  Weak<Label> myScore;
  List<Color> myBgColor;  // by grade
};
REGISTER_COMPONENT(RankScoreItem)

void RankScoreItem::Init(int32_t rank, int32_t score) {
  ItemParts::PaintOf(myBg, ItemParts::At(myBgColor, Ranks::CalcGradeByRank(rank) - 1));
  myBadge->SetRank(rank, Me().Season);
  myScore->text = ToText(score);
}

// With how many stars each rank begins.
class RankScorePanel : public Component {
 public:
  void Started() override {
    UIUtils::FillList(*myRankScoreItemPrefab, Ranks::RankInfoList,
                      [](RankScoreItem& row, auto& info) { row.Init(info.Rank, Ranks::GetRankStartScore(info.Rank)); });
  }
  COMPONENT(RankScorePanel, Component, myRankScoreItemPrefab)

 private:
  Weak<RankScoreItem> myRankScoreItemPrefab;
};
REGISTER_COMPONENT(RankScorePanel)

// ---- a change

void RankChangePanel::PopupIfChanged(int32_t preScore, int32_t curScore, int32_t preRank, int32_t curRank,
                                     OrderedPopupPriority priority) {
  if (preRank != curRank || preScore != curScore)
    PopupOnProtectScoreCardUsed(preScore, curScore, preRank, curRank, priority);
}

void RankChangePanel::PopupOnProtectScoreCardUsed(int32_t preScore, int32_t curScore, int32_t preRank, int32_t curRank,
                                                  OrderedPopupPriority priority) {
  WindowManager::Queue<RankChangePanel>(
      priority, [=](RankChangePanel& panel) { panel.Init(preRank, curRank, preScore, curScore); });
}

void RankChangePanel::Created() { myCloseBtn->OnClick.Add(this, &RankChangePanel::HandleOnClose); }

void RankChangePanel::Enabled() {
  if (myInited) PlayEffects();
}

void RankChangePanel::Init(int32_t preRank, int32_t curRank, int32_t preScore, int32_t curScore) {
  PreRank = preRank, CurRank = curRank, PreScore = preScore, CurScore = curScore, myInited = true;
  Title->text = LanguageManager::GetText(curRank < preRank     ? "rank_down"
                                         : curRank > preRank   ? "rank_up"
                                         : curScore < preScore ? "score_down"
                                         : curScore > preScore ? "score_up"
                                                               : "score_protect");
  if (IsActive()) PlayEffects();
}

void RankChangePanel::PlayEffects() {
  StopRoutines();
  myBadge->SetRank(PreRank, Me().Season);
  ShowStars(PreRank, Ranks::CalcRemainScore(PreRank, PreScore));
  bool same = PreRank == CurRank && PreScore == CurScore;
  Parts::Show(myProtectObj, same);
  Run(AllowClose());
  if (same) return;
  Run(ChangeStars());
  if (PreRank == CurRank) return Run(Sound(CurScore > PreScore ? myScoreUpSound : myScoreDownSound));
  Run(ChangeEmblem());
  Run(Sound(CurRank > PreRank ? myUpSound : myDownSound));
}

void RankChangePanel::ShowStars(int32_t rank, int32_t stars) {
  bool big = stars > myStars.Count();
  myStarsRoot->SetActive(!big);
  myBigStar->SetActive(big);
  myBigStarCount->text = Format("x{0}", stars);
  for (int i = 0; i < myStars.Count(); ++i)
    myStars[i]->SetActive(i < stars), myStarBgs[i]->SetActive(i < Ranks::GetRankScore(rank));
}

Routine RankChangePanel::ChangeEmblem() {
  bool up = CurRank > PreRank;
  co_await Seconds(RankEffectDelay);
  if (up && !myEffect)
    myEffect = ItemParts::Effect(ItemParts::At(RankUp, std::min(Ranks::CalcGradeByRank(CurRank), RankUp.Count()) - 1),
                                 EffectSlot);
  node->Get<Animator>()->Play(up ? "sheng" : "jiang");
  co_await Seconds(up ? RankImgChangeDelay : RankDownImgChangeDelay);
  myBadge->SetRank(CurRank, Me().Season);
}

Routine RankChangePanel::ChangeStars() {
  int32_t before = Ranks::CalcRemainScore(PreRank, PreScore), after = Ranks::CalcRemainScore(CurRank, CurScore);
  auto flash = [&, this](Node& place) {
    if (auto* effect =
            ItemParts::Effect(after > before ? myStarAppearEffectPrefab : myStarDisappearEffectPrefab, &place))
      effect->Destroy(2);
  };
  co_await Seconds(myStarEffectDelay);
  if (std::max(before, after) > myStars.Count()) flash(*myBigStar);
  for (int i = std::max(0, std::min(before, after)); i < std::min(std::max(before, after), myStars.Count()); ++i)
    flash(*myStarBgs[i]);
  co_await Seconds(myStarDelay);
  ShowStars(CurRank, after);
}

Routine RankChangePanel::Sound(Weak<WidgetSound> sound) {
  co_await Seconds(mySoundDelay);
  if (sound) sound->Play();
}

Routine RankChangePanel::AllowClose() {
  myCloseBtn->SetEnabled(false), myCloseText->SetActive(false);
  co_await Seconds(myShowCloseBtnDelay);
  myCloseBtn->SetEnabled(true), myCloseText->SetActive(true);
}

void RankChangePanel::HandleOnClose() {
  ItemParts::Remove(std::exchange(myEffect, {}));
  WindowManager::Instance()->Close(*node);
}

// ---- the rewards of ranks

void RankAwardPillar::Init(int32_t rank) {
  myRank = rank;
  myRankText->text = RankName(rank);
  if (myBadge) myBadge->SetRank(rank, Me().Season);
}

void RankAwardPillar::UpdateUI() {
  bool reached = myRank <= Me().SeasonMaxRank, first = RankAwardPanel::IsFirrstRankReward(myRank);
  Parts::Show(myActiveObj, reached), Parts::Show(myNotActiveObj, !reached);
  Parts::Show(myGotObj, reached && Me().SeasonRankRewardSet.contains(myRank));
  Parts::Show(myFirstObj, first);
  ItemParts::ShowFirst(*mySlot, RankReward::Of(myRank, first).reward);
}

bool RankAwardPanel::IsFirrstRankReward(int32_t rank) {
  return !Me().RankRewardSet.contains(rank) || Me().FirstRankRewardSeasons.Get(rank, -1) == Me().Season;
}

void RankAwardPanel::Init() {
  int reached = 0;
  for (int32_t rank = 1; rank <= Ranks::MaxRank; ++rank) {
    if (!myRankAwardPillars.contains(rank)) {
      if (!RankReward::Of(rank, IsFirrstRankReward(rank)).reward) continue;
      auto& shape = Ranks::CalcRemainRank(rank) == 1 ? myPillarBigPrefab : myPillarSmallPrefab;
      (myRankAwardPillars[rank] = ItemParts::Effect(shape, mySlot->node)->Get<RankAwardPillar>())->Init(rank);
    }
    myRankAwardPillars[rank]->UpdateUI();
    reached += rank <= Me().SeasonMaxRank;
  }
  mySlider->SetValue((static_cast<float>(reached) - 0.5f) /
                     static_cast<float>(std::max(1, myRankAwardPillars.Count())));
  Reveal(*myScroll, *mySlot, reached - 1);
}

void RankAwardPanel::Reveal(ScrollView& scroll, GridGroup& row, int cell) {
  Layout::RebuildNow(scroll.Content().get());
  float view = scroll.Viewport()->rect->Width(), beyond = scroll.Content()->rect->Width() - view;
  float middle =
      static_cast<float>(row.padding.left) + (static_cast<float>(cell) + 0.5f) * (row.cellSize.x + row.spacing.x);
  scroll.SetNormalizedPosition(0, beyond > 0 ? std::clamp((middle - view / 2) / beyond, 0.f, 1.f) : 0);
}

// Lit while the reward of a rank waits.
class SeasonMark : public RedPoint {
  void HandlePlayerUpdate() override {
    Me().OnRankUpdate.Add(this, &SeasonMark::OnRankUpdate);
    WindowManager::Instance()->OnWindowClosed.Add(this, &SeasonMark::OnWindowClosed);
    Refresh();
  }
  void OnRankUpdate(Player&) { Refresh(); }
  void OnWindowClosed(Node&) { Refresh(); }
  void Refresh() { Show(MeManager::MainPlayer() && RankReward::FirstClaimable(Me()).reward); }
  COMPONENT(SeasonMark, RedPoint)
};
REGISTER_COMPONENT(SeasonMark)

// ---- the standing

void RankingPanel::Created() {
  Parts::Bind(myRankAwardBtn, this, &RankingPanel::HandleOnRankAwardClick);
  Parts::Bind(mySeasonAwardBtn, this, &RankingPanel::HandleOnSeasonAwardClick);
}

void RankingPanel::Enabled() {
  auto next = SeasonManager::GetSeasonInfo(Me().Season + 1);
  Parts::Show(mySeasonTimeText, bool(next));
  if (next) {
    TimeSpan left{std::max<int64_t>(0, next->StartTime.ticks - TimeManager::GetDateTime().ticks)};
    mySeasonTimeText->text = LanguageManager::GetText("{0}天", left.Days());
  }
  myRankSetter->SetRank(Me().Rank, Me().Season);
  myRankStar->Init(Me().Rank, Me().Score());
  UpdateSeasonAward();
  UpdateRankAward();
}

void RankingPanel::UpdateSeasonAward() {
  int32_t best = Me().GetSeasonMaxRank();
  mySeasonAwardRankText->text = LanguageManager::GetText("{0}段位赛季奖励", RankName(best));
  ItemParts::ShowFirst(*mySeasonAwardItemSlot, RewardConfigManager::GetReward(Formula::RANK_TO_SEASON_AWARD_ID(best)));
}

void RankingPanel::UpdateRankAward() {
  auto offer = RankReward::FirstClaimable(Me());
  bool canGet = bool(offer.reward), allGet = !canGet && Me().SeasonMaxRank >= Ranks::MaxRank;
  if (!canGet && !allGet) offer = RankReward::Next(Me(), Me().SeasonMaxRank + 1);
  Parts::Show(myFirstAwardObj, canGet && offer.first);
  Parts::Show(myRankAwardParent, !allGet);
  Parts::Show(myHasAwardObj, canGet), Parts::Show(myNoAwardObj, !canGet && !allGet);
  myRankAwardRankText->text =
      allGet ? LanguageManager::GetText("所有奖励已领取")
             : LanguageManager::GetText(canGet ? "可领取{0}段位奖励" : "达到{0}段位可领取奖励", RankName(offer.rank));
  ItemParts::ShowFirst(*myRankAwardItemSlot, offer.reward);
}

void RankingPanel::HandleOnRankAwardClick() {
  auto offer = RankReward::FirstClaimable(Me());
  if (!offer.reward) return WindowManager::Open<RankAwardPanel>()->Init();
  auto answered = [this](const Ref<PlayerOpenChestResponse>& rep, int32_t errCode) {
    if (errCode != 0) return MessageDialog::Popup(errCode);
    UpdateRankAward();
    LobbyUIRoot::PopupRewardInQueue(rep->RewardList);
  };
  myRequest.Run([&] { OperPlayerGetRankReward::DoOperation(offer.rank, {this, answered}); });
}

void RankingPanel::HandleOnSeasonAwardClick() { WindowManager::Open<SeasonAwardPanel>()->Init(); }

// The emblem of the season, or that of a reward that waits.
class RankingBtn : public LobbyUIBase {
  void HandlePlayerUpdate() override {
    Me().OnRankUpdate.Add(this, &RankingBtn::OnRankUpdate);
    WindowManager::Instance()->OnWindowClosed.Add(this, &RankingBtn::OnWindowClosed);
    Refresh();
  }
  void OnRankUpdate(Player&) { Refresh(); }
  void OnWindowClosed(Node&) { Refresh(); }
  void Refresh() {
    if (!MeManager::MainPlayer()) return;
    bool waits = bool(RankReward::FirstClaimable(Me()).reward);
    if (auto season = SeasonManager::GetSeasonInfo(Me().Season))
      ItemParts::Icon(myEmblem, waits ? myRewardIcon : season->Icon);
  }
  Weak<Picture> myEmblem;
  Text myRewardIcon;
  COMPONENT(RankingBtn, LobbyUIBase, myEmblem, myRewardIcon)
};
REGISTER_COMPONENT(RankingBtn)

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
  auto startOf = [](int32_t id, int64_t minutes) {
    auto info = SeasonManager::GetSeasonInfo(id);
    if (!info) return std::string();
    return info->StartTime.AddMilliseconds(info->StartTime.LocalOffset() + minutes * 60'000)
        .ToString(LanguageManager::GetText("RankHistory.SeasoTime"));
  };
  if (auto info = SeasonManager::GetSeasonInfo(season)) mySeasonText->text = LanguageManager::GetText(info->Name);
  myTimeText->text = startOf(season, 1) + " - " + startOf(season + 1, -1);
  int32_t byScore = Ranks::CalcRankByScore(score, true), shown = rank == byScore + 1 ? rank : byScore;
  myRankSetter->SetRank(shown, Me().Season);  // another season's would show as none
  myRankStar->Init(shown, score, Me().Season);
}

class RankingHistoryPanel : public Component {
 public:
  void OnOpen() {
    Refresh({});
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
  int older = past.Count();
  UIUtils::FillList(*myPagePrefab, past, [&](RankingHistoryPage& card, auto& entry) {
    card.node->SetLocalRotation(Quaternion::Euler({0, 0, --older % 2 == 0 ? 1.f : -1.f}));
    card.Init(entry->Season, entry->Rank, entry->Score);
  });
  myCurrentSeasonPage->Init(Me().Season, Me().GetSeasonMaxRank(), Me().GetSeasonMaxScore());
}
