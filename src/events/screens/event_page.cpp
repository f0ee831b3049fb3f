#include "events/screens/event_page.h"

#include "account/screens/own_items.h"
#include "core/string_util.h"
#include "lobby/lobby_ui_root.h"
#include "shop/screens/shop_panel.h"
#include "ui/effects/gray_ui.h"

using namespace event_page;

REGISTER_COMPONENT(CelebrationPanelBase)
REGISTER_COMPONENT(CelebrationDrawPanel)
REGISTER_COMPONENT(CelebrationItem)
REGISTER_COMPONENT(CelebrationRulePanel)

// ---- pages

void CelebrationPanelBase::SetCelId(int32_t celId) {
  myCelebrationId = celId;
  myInfo = CelebrationManager::GetInfo(celId);
  MeManager::Instance()->OnPlayerUpdate.Add(this, &CelebrationPanelBase::Refresh);
}

// When an event's page can look different from now on: as a day begins, here or where the servers stand, or as the
// event itself begins or ends.
static DateTime NextChange(const CelebrationInfo& event) {
  DateTime now = Celebration_Common::Now();
  DateTime next = std::min(RefreshTime::NextDay(), Celebration_EverydayReward::NextDay(now));
  for (DateTime change : {event.StartTime, event.EndTime})
    if (change > now) next = std::min(next, change);
  return next;
}

void CelebrationPanelBase::Refresh() {
  if (myCelebrationId == 0 || !MeManager::MainPlayer()) return;
  Parts::SetText(myCelTime, TextOrItself(myInfo->TimeDesc));
  RefreshImpl();
  myNextRefresh.Set(*this, NextChange(*myInfo), [this] { TimeChanged(); });
}

void CelebrationPanelBase::RefreshImpl() {}
void CelebrationPanelBase::TimeChanged() { Refresh(); }

OnRewards CelebrationPanelBase::ClaimCallback() {
  return [page = Weak(this)](const EventRewards& rewards) {
    LobbyUIRoot::PopupRewardInQueue(rewards);
    if (page) page->Refresh();
  };
}

// Calls step(counter, gain) for each reward that is counted somewhere on the screen, such as gold.
static void EachCounter(const EventRewards& rewards, auto step) {
  for (auto& row : rewards) {
    auto counter = MePlayerItemUI::GetInstance(static_cast<PlayerItemType>(row->Id));
    if (counter) step(*counter, row->Amount);
  }
}

void CelebrationDrawPanel::ShowRewardsAfter(const EventRewards& rewards, Routine animation) {
  // The player may draw again while the last draw still plays. The window for its rewards is left out then, and the
  // counters no longer hold them back.
  TakeWaiting();
  waitCollectionList = rewards;
  if (!IsActive()) return TryPopupReward();
  HoldCountersBack(rewards);
  Run(myReveal, PlayThenShow(std::move(animation)));
}

void CelebrationDrawPanel::HoldCountersBack(const EventRewards& rewards) {
  EachCounter(rewards, [](auto& counter, int32_t gain) { counter.TempHideGain(gain); });
}

EventRewards CelebrationDrawPanel::TakeWaiting() {
  EachCounter(waitCollectionList, [](auto& counter, int32_t) { counter.TempChangeEnd(); });
  return std::exchange(waitCollectionList, {});
}

Routine CelebrationDrawPanel::PlayThenShow(Routine animation) {
  co_await animation;
  co_await Seconds(0.3);  // The player sees on what it has stopped.
  TryPopupReward();
  Refresh();
}

// Shows what the player has won. After a logout nothing is shown; the rewards are in his record already.
void CelebrationDrawPanel::TryPopupReward() {
  auto rewards = TakeWaiting();
  auto windows = WindowManager::Instance();
  if (MeManager::MainPlayer() && windows && windows->IsActive()) LobbyUIRoot::PopupRewardInQueue(rewards);
}

// The player has left the page before the end, so he is shown at once what he has won. But the page is hidden in the
// middle of the closing of its window, when no other window can be opened. The rewards therefore wait for the next
// frame. If the lobby itself ends, nothing is shown: the rewards are in his record, and the counters go with the lobby.
void CelebrationDrawPanel::Disabled() {
  auto root = LobbyUIRoot::Instance();
  if (!root || !root->IsActive() || waitCollectionList.empty()) return;
  root->After(0, [rewards = TakeWaiting()] { LobbyUIRoot::PopupRewardInQueue(rewards); });
}

void CelebrationItem::SetPanel(CelebrationPanelBase& panel, int32_t index) {
  myPanel = &panel;
  myIndex = index;
}

void CelebrationItem::BindClaim(const Weak<Button>& button) {
  button->OnClick.Add(this, [this] { myRequest.Run([this] { Claim(myPanel->ClaimCallback()); }); });
}

// ---- rules

void CelebrationRulePanel::InitText(const Text& content) {
  Text translated;
  ForEachLine(content, [&](std::string_view line) { translated.append(TextOrItself(line)).append("\n"); });
  Init(translated, /*goesOn=*/true);  // InitPrizes adds the rewards below.
}

List<Weak<Node>> CelebrationRulePanel::InitPrizes(const List<Prize>& prizes) {
  List<Weak<Node>> grids;
  UIUtils::FillList(*myRewardPrefab, prizes, [&](Node& row, auto& prize) {
    LabelOf(row.Child("text")).text = prize.caption;
    ShowItemsInGrid(*grids.emplace_back(row.Child("grid")), RewardOf(prize.rewardId));
  });
  return grids;
}

// ---- parts

void event_page::SetGray(Node& part, bool gray) { part.GetOrAdd<GrayUI>()->SetGray(gray); }

void event_page::SetUsable(Button& button, bool usable) {
  SetGray(*button.node, !usable);
  button.interactable = usable;
}

void event_page::OpenShop(const Text& tab) { ShopPanel::SwitchToPanel(tab); }

const Reward& event_page::RewardOf(int32_t rewardId) {
  static const Reward kNothing;
  auto reward = RewardConfigManager::GetReward(rewardId);
  return reward ? *reward : kNothing;
}

std::pair<int32_t, int32_t> event_page::OnlyItem(int32_t rewardId, std::string_view kindForLog) {
  auto& reward = RewardOf(rewardId);
  if (reward.size() != 1) LogUtils::Error("{}奖励应有且只有一个，检测到个数是 {}", kindForLog, reward.size());
  std::pair<int32_t, int32_t> last;
  for (auto& item : reward) last = item;
  return last;
}

CollectionItemUI& event_page::ShowItem(Node& slot, int32_t id, int32_t count) {
  return *CollectionItemManager::Instance()->ShowIn(slot, id, count);
}

CollectionItemUI& event_page::ShowBareItem(Node& slot, int32_t id, int32_t count) {
  auto& view = ShowItem(slot, id, count);
  view.HideBgAndBorder();
  view.HideCount();
  view.HideMask();
  return view;
}

void event_page::ShowItems(Node& parent, const Reward& items, CollectionItemUI& (*show)(Node&, int32_t, int32_t)) {
  parent.DestroyChildren();
  // Square slots around the middle, as large as fits, with a small gap between them if there is room.
  float share = parent.rect->Width() / static_cast<float>(std::max(items.Count(), 1));
  float side = std::min(parent.rect->Height(), share);
  float step = std::min(side * 1.1f, share);
  float x = -step * static_cast<float>(items.Count() - 1) / 2;
  for (auto& [id, count] : items) {
    auto* slot = new Node("Slot", &parent);
    NodeRect::Of(*slot).Set({.position = {x, 0}, .size = {side, side}});
    x += step;
    show(*slot, id, count);
  }
}

void event_page::ShowItemsInGrid(Node& grid, const Reward& items) {
  UIUtils::FillList(ChildAt(&grid, 0), items, [](Node& cell, auto& item) {
    ShowBareItem(*cell.Child("Icon"), item.first, item.second);
    LabelOf(cell.Child("Amount")).text = ToText(item.second);
    cell.Child("Amount")->SetActive(item.second > 1);
  });
}

float event_page::BarValue(int32_t count, const List<int32_t>& thresholds, const List<float>& places) {
  if (thresholds.empty() || count >= thresholds.back()) return 1;
  if (count < 0) return 0;

  // The count lies between the first mark that it hasn't reached and the one before that, or the start of the bar.
  int32_t next = 0;
  while (thresholds[next] <= count) ++next;
  auto placeOf = [&](int32_t mark) {
    return places.HasIndex(mark) ? places[mark] : static_cast<float>(mark + 1) / static_cast<float>(thresholds.Count());
  };
  int32_t lastThreshold = next > 0 ? thresholds[next - 1] : 0;
  float lastPlace = next > 0 ? placeOf(next - 1) : 0;
  float share = static_cast<float>(count - lastThreshold) / static_cast<float>(thresholds[next] - lastThreshold);
  return std::lerp(lastPlace, placeOf(next), share);
}
