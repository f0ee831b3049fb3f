#pragma once
// What the pages of events have in common. A page is a template in "NewUI/Celebration/", named by the event's row, with
// a kind of CelebrationPanelBase on its root; a list of rewards is a kind of CelebrationItem:
//
//   void CelebrationKaiHeiItem::Created() { BindClaim(myGetRewardBtn); }
//   void CelebrationKaiHeiItem::Claim(OnRewards done) { OperPlayerKaiHei::GetReward(celId, myIndex, done); }

#include "account/me.h"
#include "collection/screens/item_views.h"
#include "events/event_requests.h"
#include "events/event_rules.h"
#include "progression/reward_tables.h"
#include "ui/controls/single_request.h"
#include "ui/dialogs/rule_panel.h"
#include "ui/parts.h"

class CelebrationPanelBase : public Component {
 public:
  int32_t myCelebrationId = 0;
  Ref<CelebrationInfo> myInfo;

  void SetCelId(int32_t celId);
  void Refresh();
  OnRewards ClaimCallback();  // shows the rewards, and the page anew if it is still there
  template <class T>
  const T& Config() const {
    return myInfo->Config<T>();
  }
  template <class T>
  auto State() const {
    return CelebrationUtils::GetCelebrationPlayerData<T>(*MeManager::MainPlayer(), myCelebrationId);
  }
  COMPONENT(CelebrationPanelBase, Component, myCelTime, myCelebrationId, myInfo)

 protected:
  virtual void RefreshImpl();
  SingleRequest myRequest;  // for the buttons that claim, buy or trade

  // Fills a list whose first child is the shape of its items: fill(item, value).
  template <class Item, class Values, class F>
  void FillItems(Node& parent, const Values& values, F fill) {
    UIUtils::InitListItems(values, parent, *parent.Children().at(0), true, [&](Node& child, int index, auto& value) {
      auto& item = *child.Get<Item>();
      item.SetPanel(*this, index);
      fill(item, value);
    });
  }

 private:
  Weak<Label> myCelTime;
};

// A page that plays something before it shows what was won. The player has it already, but his counters wait for the
// end; hiding the page shows it at once.
class CelebrationDrawPanel : public CelebrationPanelBase {
 public:
  void Disabled() override;
  COMPONENT(CelebrationDrawPanel, CelebrationPanelBase)

 protected:
  void ShowRewardsAfter(const EventRewards& rewards, Routine animation);  // in place of one that still runs
  void TryPopupReward();
  EventRewards waitCollectionList;

 private:
  EventRewards TakeWaiting();
  Routine PlayThenShow(Routine animation);
  RoutineSlot myReveal;
};

// One of a page's rewards.
class CelebrationItem : public Component {
 public:
  void SetPanel(CelebrationPanelBase& panel, int32_t index);
  int32_t Index() const { return myIndex; }
  COMPONENT(CelebrationItem, Component)

 protected:
  void BindClaim(const Weak<Button>& button);
  virtual void Claim(OnRewards) {}
  Weak<CelebrationPanelBase> myPanel;
  int32_t myIndex = 0;
  SingleRequest myRequest;
};

// Rules in sections, and below them rows of rewards.
class CelebrationRulePanel : public RulePanel {
 public:
  COMPONENT(CelebrationRulePanel, RulePanel, myRewardPrefab)

 protected:
  struct Prize {
    Text caption;
    int32_t rewardId;
  };
  void InitText(const Text& content);                      // each line may be a key
  List<Weak<Node>> InitPrizes(const List<Prize>& prizes);  // gives their grids

 private:
  Weak<Node> myRewardPrefab;  // with "text" and "grid"
};

// What the pages' sources say again and again.
namespace event_page {

inline Text TextOrItself(std::string_view keyOrText) { return LanguageManager::TextOrItself(keyOrText); }
inline Text OutOf(int64_t count, int64_t all) { return Format("{0}/{1}", count, all); }
inline Node& ChildAt(const Weak<Node>& parent, int32_t index) { return *parent->Children().at(index); }
inline Label& LabelOf(Ptr<Node> part) { return *part->GetBelow<Label>(true); }

void SetGray(Node& part, bool gray);
void SetUsable(Button& button, bool usable);  // else it is grey and takes no clicks
void OpenShop(const Text& tab);

// Shows the parts that stand for a RewardStatus, and hides the others.
template <class A, class B, class C>
void ShowStatus(int32_t status, const A& locked, const B& claimable, const C& claimed) {
  Parts::Show(locked, status == RewardStatus::Locked);
  Parts::Show(claimable, status == RewardStatus::Claimable);
  Parts::Show(claimed, status == RewardStatus::Claimed);
}

// ---- rewards. A tap on an item's view explains it.
const Reward& RewardOf(int32_t rewardId);  // empty for an unknown one
// Of a reward that is to be one item. Else that is logged for this kind of event, and the last one is given.
std::pair<int32_t, int32_t> OnlyItem(int32_t rewardId, std::string_view kind);
CollectionItemUI& ShowItem(Node& slot, int32_t id, int32_t count);
CollectionItemUI& ShowBareItem(Node& slot, int32_t id, int32_t count);  // without frame and count
void ShowItems(Node& parent, const Reward& items,                       // side by side
               CollectionItemUI& (*show)(Node& slot, int32_t id, int32_t count) = ShowItem);
void ShowItemsInGrid(Node& grid, const Reward& items);  // in copies of its first child, with "Icon" and "Amount"

// Where a bar stands whose marks, at `places` between 0 and 1, stand for `thresholds`. Without places they lie evenly.
float BarValue(int32_t count, const List<int32_t>& thresholds, const List<float>& places = {});

}  // namespace event_page
