#include "progression/screens/season_panels.h"

#include "account/me.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/item_views.h"
#include "collection/screens/reward_dialogs.h"
#include "model/formula.h"
#include "progression/player_rank_manager.h"
#include "progression/screens/rank_panels.h"
#include "progression/screens/rank_setter.h"
#include "progression/season_manager.h"
#include "ui/dialogs/prompts.h"
#include "ui/player_ui_base.h"
#include "ui/refresh_time.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(NewSeasonParentPanel)
REGISTER_COMPONENT(SeasonRankPanel)
REGISTER_COMPONENT(SeasonAwardPanel)

// ---- a new season

void NewSeasonParentPanel::Init(const List<Ref<ChestRewardData>>& rewardList, int32_t preRank, int32_t preScore) {
  myRewardList = rewardList;
  myPreRank = preRank;
  myPreScore = preScore;
  // The first of three windows. OnWindowClosed opens the others.
  WindowManager::Instance()->Popup(WindowName::NEW_SEASON_PANEL);
}

// A page that covers the window, such as that of a team, switches it off for a while. Then it must listen again, as the
// player can't close it himself.
void NewSeasonParentPanel::Enabled() {
  WindowManager::Instance()->OnWindowClosed.Add(this, &NewSeasonParentPanel::OnWindowClosed);
}

void NewSeasonParentPanel::Disabled() {
  if (auto windows = WindowManager::Instance())
    windows->OnWindowClosed.Remove(this, &NewSeasonParentPanel::OnWindowClosed);
}

// Three windows follow each other: the new season, the rewards of the old one if there are any, and the new rank.
void NewSeasonParentPanel::OnWindowClosed(Node& window) {
  bool announced = window.name == WindowName::NEW_SEASON_PANEL;
  if (announced && !myRewardList.empty())
    WindowManager::Open<CollectionRewardDialog>(WindowName::SEASON_REWARD_DIALOG)->Init(myRewardList);
  else if (announced || window.name == WindowName::SEASON_REWARD_DIALOG)
    WindowManager::Open<SeasonRankPanel>()->Init(myPreRank, myPreScore);
  else if (window.name == WindowName::SEASON_RANK_PANEL)
    Prompts::CloseWindowOf(*this);
}

void SeasonRankPanel::Init(int32_t preRank, int32_t preScore) {
  // The old rank is given the new season, as the badge of another season's rank would be empty.
  myPreRankSetter->SetRank(preRank, Me().Season);
  myPreRankStar->Init(preRank, preScore);
  myRankSetter->SetRank(Me().Rank, Me().Season);
  myRankStar->Init(Me().Rank, Me().Score());
  int grade = PlayerRankManager::CalcGradeByRank(Me().Rank);
  After(myPlayGradeEffectDelay, [=, this] {
    if (auto* effect = ItemParts::ShowCopy(ItemParts::ValueAtOrLast(myGradeEffect, grade - 1), myEffectSlot))
      effect->Destroy(2);  // seconds; it has played by then
  });
}

// ---- what a season earns

static Ptr<const Reward> AwardOf(int32_t grade) {
  return RewardConfigManager::GetReward(Formula::GRADE_TO_SEASON_AWARD_ID(grade));
}
static int32_t BestGrade() { return PlayerRankManager::CalcGradeByRank(Me().GetSeasonMaxRank()); }

class SeasonAwardPillar : public Component {
 public:
  void Init(int32_t grade) {
    myGradeText->text = LanguageManager::GetText(Format("grade_{0}", grade));
    ItemParts::ShowIcon(myEmblem, Format("rank/grade_{0}", grade));
    // Marks what the player will get when the season ends: only his best grade is rewarded.
    myGotObj->SetActive(grade == BestGrade());
    mySlot->DestroyChildren();
    auto& [id, count] = *AwardOf(grade)->begin();  // A pillar shows the first item of the reward.
    CollectionItemManager::Instance()->InstantiateModel(id, *mySlot, count, /*showRedPoint=*/false);
  }
  COMPONENT(SeasonAwardPillar, Component, mySlot, myGradeText, myEmblem, myGotObj)

 private:
  Weak<Node> mySlot, myGotObj;
  Weak<Label> myGradeText;
  Weak<Picture> myEmblem;
};
REGISTER_COMPONENT(SeasonAwardPillar)

void SeasonAwardPanel::Init() {
  List<int32_t> grades;
  for (int32_t grade = 1; grade <= PlayerRankManager::MaxGrade; ++grade)
    if (auto award = AwardOf(grade); award && !award->empty()) grades.push_back(grade);
  UIUtils::InitListItems(grades, *mySlot->node, *myPillarPrefab, /*deleteRedundantChildren=*/false,
                         [](Node& pillar, int, int32_t grade) { pillar.Get<SeasonAwardPillar>()->Init(grade); });
  // If the player's grade earns nothing, IndexOf gives -1, and the first pillars are shown.
  RankAwardPanel::ScrollToCell(*myScroll, *mySlot, grades.IndexOf(BestGrade()));
}

// ---- the present season: its name, its picture and its end

class SeasonNameText : public PlayerUIBase {
 public:
  void Enabled() override { HandlePlayerUpdate(); }

 private:
  void HandlePlayerUpdate() override { myText->text = LanguageManager::GetText(SeasonManager::GetPlayerSeason().Name); }
  Weak<Label> myText;

 public:
  COMPONENT(SeasonNameText, PlayerUIBase, myText)
};

class SeasonNameImage : public PlayerUIBase {
 public:
  void Enabled() override { HandlePlayerUpdate(); }

 private:
  void HandlePlayerUpdate() override { ItemParts::ShowIcon(myImage, SeasonManager::GetPlayerSeason().Icon); }
  Weak<Picture> myImage;

 public:
  COMPONENT(SeasonNameImage, PlayerUIBase, myImage)
};

class BattleSeasonTime : public Component {
 public:
  void Enabled() override {
    mySeasonText->text = LanguageManager::GetText(SeasonManager::GetPlayerSeason().Name);
    auto next = SeasonManager::SeasonAfterPlayers();
    Parts::Show(mySeasonEndTime, bool(next));
    if (!next) return;
    if (SeasonManager::IsPlayerSeasonOver()) {  // The new one comes when the player has closed all windows.
      mySeasonEndTime->text = LanguageManager::GetText("season_over");
      return;
    }
    mySeasonEnd.Set(*this, next->StartTime, [this] { Enabled(); });
    // The last second of this season, by the device's clock.
    DateTime lastSecond = next->StartTime.AddMilliseconds(next->StartTime.LocalOffset() - 1000);
    mySeasonEndTime->text = lastSecond.ToString("yyyy/MM/dd HH:mm:ss");
  }
  COMPONENT(BattleSeasonTime, Component, mySeasonText, mySeasonEndTime)

 private:
  Weak<Label> mySeasonText, mySeasonEndTime;
  RefreshTime mySeasonEnd;
};
REGISTER_COMPONENT(SeasonNameText)
REGISTER_COMPONENT(SeasonNameImage)
REGISTER_COMPONENT(BattleSeasonTime)
