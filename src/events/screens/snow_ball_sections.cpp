// What stands beside the snowball battle's map, and the windows that open from there.

#include "account/player_info_manager.h"
#include "collection/screens/item_parts.h"
#include "events/screens/snow_ball_panel.h"
#include "progression/leaderboards.h"
#include "protocol/err_code.h"
#include "social/screens/friends_screens.h"
#include "ui/dialogs/prompts.h"
#include "ui/lists/scroll_grid.h"
#include "ui/windows/window_name.h"

using namespace event_page;

REGISTER_COMPONENT(SnowBallPanelAreaInfo)
REGISTER_COMPONENT(SnowBallPanelAreaTop)
REGISTER_COMPONENT(SnowBallCurrentInfo)
REGISTER_COMPONENT(SnowBallRulePanel)

// ---- how many to throw

class SelectSnowBallCountPanel : public Component {
 public:
  void Init(int32_t celId, const Ref<SBArea>& area, int32_t colId);  // `colId` is the snowball's item id.
  int32_t SelectedCount() const;
  void Created() override;
  void Enabled() override;
  COMPONENT(SelectSnowBallCountPanel, Component, mySlider, myLeftBtn, myRightBtn, myCountText, myThrowBtn, myShopBtn)

 private:
  void Refresh();
  void UpdateContent();
  void Throw();
  Weak<Slider> mySlider;
  Weak<Button> myLeftBtn, myRightBtn, myThrowBtn, myShopBtn;
  Weak<Label> myCountText;
  int32_t myCelId = 0, myColId = 0;
  Ref<SBArea> myArea;
  bool refeshOnEnable = false;  // The player has gone to the shop, and may come back with more balls.
  SingleRequest myRequest;
};
REGISTER_COMPONENT(SelectSnowBallCountPanel)

void SelectSnowBallCountPanel::Init(int32_t celId, const Ref<SBArea>& area, int32_t colId) {
  myCelId = celId;
  myArea = area;
  myColId = colId;
  Refresh();
}

int32_t SelectSnowBallCountPanel::SelectedCount() const { return static_cast<int32_t>(std::lround(mySlider->Value())); }

void SelectSnowBallCountPanel::Created() {
  mySlider->OnValueChanged.Add(this, [this](float) { UpdateContent(); });
  // The slider itself keeps the number within its range.
  myLeftBtn->OnClick.Add(this, [this] { mySlider->SetValue(static_cast<float>(SelectedCount() - 1)); });
  myRightBtn->OnClick.Add(this, [this] { mySlider->SetValue(static_cast<float>(SelectedCount() + 1)); });
  myThrowBtn->OnClick.Add(this, &SelectSnowBallCountPanel::Throw);
  myShopBtn->OnClick.Add(this, [this] {
    refeshOnEnable = true;
    OpenShop("DailyRecommendation");
  });
}

// The player comes back from the shop, perhaps with more balls.
void SelectSnowBallCountPanel::Enabled() {
  if (!refeshOnEnable) return;
  refeshOnEnable = false;
  Refresh();
}

void SelectSnowBallCountPanel::Refresh() {
  auto ownedBalls = static_cast<float>(Me().GetCollectionAmount(myColId));
  mySlider->SetRange(std::min(ownedBalls, 1.f), ownedBalls);
  mySlider->SetValue(mySlider->Min());
  UpdateContent();
  SetUsable(*myThrowBtn, ownedBalls > 0);
}

void SelectSnowBallCountPanel::UpdateContent() {
  myCountText->text = LanguageManager::GetText("select_give_count_count", SelectedCount());
}

void SelectSnowBallCountPanel::Throw() {
  auto answered = [close = Prompts::WindowCloser(*this)](const Ref<SnowBallAreaInfoResponse>&, int32_t errCode) {
    // This error means that the map has changed, so that another area must be chosen. After any other, which the
    // request has shown, the player can try again.
    if (errCode == 0 || errCode == ErrCode::SNOW_BALL_THROW_NOT_LINK) close();
  };
  myRequest.Run([&] {
    // This only counts if the link breaks before the reply: the player's next record then tells whether the balls were
    // thrown, and closes the window.
    ItemParts::CloseWindowIfPaid(*this, myColId);
    OperSnowBallThrowBall::DoOperation(myCelId, myArea->x, myArea->y, SelectedCount(), {this, answered});
  });
}

// ---- the chosen area

void SnowBallPanelAreaInfo::Created() { myThrowBtn->OnClick.Add(this, &SnowBallPanelAreaInfo::OnThrowClick); }

void SnowBallPanelAreaInfo::OnThrowClick() {
  WindowManager::Open<SelectSnowBallCountPanel>("Celebration/SelectSnowBallCountPanel")
      ->Init(BattlePanel().myCelebrationId, BattlePanel().mySelected, BattlePanel().myCfg->SnowBallId);
}

// The key of the text that tells how it stands with an area which isn't a home.
static std::string_view StateKey(const SBArea& area, bool isOccupied) {
  if (area.Faction == kNobody) return "未占领：";  // free
  if (isOccupied) return "已占领：";               // occupied
  bool isFull = area.OccTime > 0;
  return isFull ? "稳定中：" : "争夺中：";  // soon occupied, or still filling
}

void SnowBallPanelAreaInfo::Refresh(const SBArea& area) {
  auto& battle = BattlePanel();
  int64_t now = battle.GetTimeForOccupy();  // After the battle this stays the time at which it ended.
  bool occupied = battle.IsOccupied(area);

  // An area tells about itself, a home about all that its faction occupies.
  SBAreas yielding{battle.myAreas[area.x][area.y]};
  if (area.IsHome) {
    yielding = Celebration_SnowBall::AreasOccupiedBy(battle.myAreas, area.Faction, now);
    myName->text = SnowBallPanel::GetFactionName(area.Faction) + LanguageManager::GetText("大本营");
    myScore->text = LanguageManager::GetText("占领区域数：") + ToText(yielding.Count());
  } else {
    myName->text = SnowBallConfig::GetName(area.x, area.y);
    myScore->text = Format("{0}{1}/{2}", LanguageManager::GetText(StateKey(area, occupied)), area.Score,
                           Const::SNOW_BALL_OCCUPY_SCORE);
  }
  for (auto& title : myTitles) title->text = LanguageManager::GetText(area.IsHome ? "学院信息" : "区域信息");
  myRewardHint->text = LanguageManager::GetText(area.IsHome ? "学院每日产出" : "区域每日产出");
  myHomeIcon->SetActive(area.IsHome);
  myIcon->sprite = battle.GetFactionIcon(area.Faction);
  bool isBright = occupied || area.Faction == kNobody;
  SnowBallPanel::SetBright(*myIcon, isBright);
  Parts::Show(mySign, !isBright);
  if (!isBright) mySign->sprite = mySigns[area.Faction];

  // Nobody can throw at a home. After the battle the button only says that it is over.
  Parts::Show(myThrowBtn, battle.IsEnd || !area.IsHome);
  LabelOf(myThrowBtn->node).text = LanguageManager::GetText(battle.IsEnd ? "活动已结束" : "投掷雪球");
  int32_t throwError = Celebration_SnowBall::CanThrow(area, *battle.myHomeAreas[battle.myPlayer.Faction], now);
  SetUsable(*myThrowBtn, !battle.IsEnd && throwError == 0);

  auto output = Celebration_SnowBall::DailyOutput(yielding);
  myRewardGrid->SetActive(!output.empty());
  ShowItemsInGrid(*myRewardGrid, output);
  constexpr float kSmallerForEachItem = 0.095f;  // so that more than one fit as well
  myRewardGrid->SetLocalScale(1 - kSmallerForEachItem * static_cast<float>(output.Count() - 1));
}

// ---- its best throwers

class SnowBallPanelAreaTopItem : public Component {
 public:
  void Init(const Ref<PlayerBriefInfo>& player, int32_t rank, int32_t score);
  COMPONENT(SnowBallPanelAreaTopItem, Component, myRank, myScore)

 private:
  Weak<Label> myRank, myScore;
};
REGISTER_COMPONENT(SnowBallPanelAreaTopItem)

void SnowBallPanelAreaTopItem::Init(const Ref<PlayerBriefInfo>& player, int32_t rank, int32_t score) {
  if (player) node->Get<FriendsUnit>()->Fill(player, /*isFans=*/false);
  myRank->text = rank < 0 ? LanguageManager::GetText("榜外") : ToText(int64_t{rank} + 1);
  myScore->text = LanguageManager::GetText("贡献度 ") + ToText(score);
}

void SnowBallPanelAreaTop::Created() { myScrollGrid->OnFillItem.Add(this, &SnowBallPanelAreaTop::OnFillItem); }

void SnowBallPanelAreaTop::Init(const Ref<SBArea>& area) {
  if (myArea == area) return;
  myArea = area;
  myAsked.DropCallbacks();  // They would list the players of the former area.
  myScrollGrid->Clear();
  myItem->SetActive(false);
}

void SnowBallPanelAreaTop::OnRep(const SnowBallAreaInfoResponse& rep) {
  // The reply has the best throwers only if they were asked for, and may be about an area chosen before.
  if (!rep.HasTopData || !rep.Area->SameXY(*myArea)) return;
  auto show = [this, rep](const PlayerInfoManager::Infos& briefs) {
    myPlayerIds = rep.TopPlayerIds;
    myScores = rep.TopScores;
    myBriefs = briefs;
    if (briefs.size() != myPlayerIds.size())
      LogUtils::Error("list.Count != rep.TopPlayerIds.Count, {}, {}", briefs.size(), myPlayerIds.size());
    myScrollGrid->Init(*myItemPrefab, myPlayerIds.Count());
    myItem->SetActive(true);  // the player's own row
    myItem->Get<SnowBallPanelAreaTopItem>()->Init(TopManager::ConvertPlayer(Me()), rep.MyRank, rep.MyScore);
  };
  // An answer to an earlier request is dropped.
  PlayerInfoManager::GetInfos(rep.TopPlayerIds, {myAsked.NewOwner(), show});
}

void SnowBallPanelAreaTop::OnFillItem(int index, Node& row) {
  auto player = std::ranges::find(myBriefs, myPlayerIds[index], [](auto& brief) { return brief->Id; });
  row.Get<SnowBallPanelAreaTopItem>()->Init(player == myBriefs.end() ? nullptr : *player, index,
                                            myScores.HasIndex(index) ? myScores[index] : 0);
}

// ---- the final rewards

// What all players of some ranks get when the battle ends.
struct FinalReward {
  int32_t firstRank, lastRank;  // counted from 0; a last rank of -1 stands for all that follow
  int32_t rewardId;
};
static FinalReward FinalRewardOf(const List<int32_t>& entry) { return {entry[0], entry[1], entry[2]}; }

void SnowBallCurrentInfo::Refresh() {
  auto& entries = BattlePanel().myCfg->FinalRewards;
  int32_t rank = BattlePanel().MyRank;
  bool hasRank = BattlePanel().myPlayer.Score != 0 && rank >= 0;  // Who has thrown nothing has none.

  // The text below names the ranks, so this looks for the whole entry; GetFinalRewardId only tells its reward. A player
  // without a rank gets the last reward of the list.
  auto found = std::ranges::find_if(entries, [&](auto& entry) {
    if (!hasRank) return &entry == &entries.back();
    auto reward = FinalRewardOf(entry);
    return reward.lastRank == -1 || (reward.firstRank <= rank && rank <= reward.lastRank);
  });
  if (found == entries.end()) return ShowItemsInGrid(*myRewardGrid, /*items=*/{});

  auto [firstRank, lastRank, rewardId] = FinalRewardOf(*found);
  if (!hasRank || lastRank == -1)
    myRankDesc->text = LanguageManager::GetText("当前贡献度排名榜外最终奖励预览");
  else if (firstRank == lastRank)
    myRankDesc->text = LanguageManager::GetText("当前贡献度第{0}名最终奖励预览", firstRank + 1);
  else
    myRankDesc->text = LanguageManager::GetText("当前贡献度第{0}名至第{1}名最终奖励预览", firstRank + 1, lastRank + 1);
  ShowItemsInGrid(*myRewardGrid, RewardOf(rewardId));
}

// The key of "Rank 1", "Ranks 2 to 10" or "From rank 11 on".
static std::string_view RanksKey(const FinalReward& reward) {
  if (reward.firstRank == reward.lastRank) return "第{0}名";
  return reward.firstRank < reward.lastRank ? "第{0}名至第{1}名" : "{0}名以后";
}

Ptr<SnowBallRulePanel> SnowBallRulePanel::Popup(int32_t celId) {
  auto panel = WindowManager::Open<SnowBallRulePanel>(WindowName::SNOW_BALL_RULE_PANEL);
  panel->InitText(SnowBallManager::myRule);
  List<Prize> prizes;
  for (auto& entry : CelebrationManager::GetInfo(celId)->Config<SnowBallConfig>().FinalRewards) {
    auto reward = FinalRewardOf(entry);
    Text ranks = LanguageManager::GetText(RanksKey(reward), reward.firstRank + 1, reward.lastRank + 1);
    prizes.push_back({ranks, reward.rewardId});
  }
  panel->InitPrizes(prizes);
  return panel;
}
