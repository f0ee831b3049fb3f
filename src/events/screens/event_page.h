#pragma once
// What the pages of events have in common. A page is a template in "NewUI/Celebration/" with a class derived from
// CelebrationPanelBase on its root. Each reward in it has a class derived from CelebrationItem:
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
#include "ui/refresh_time.h"

class CelebrationPanelBase : public Component {
 public:
  int32_t myCelebrationId = 0;
  Ref<CelebrationInfo> myInfo;

  void SetCelId(int32_t celId);
  void Refresh();  // Draws the page anew: it is opened, something was claimed, or there is a new player record.
  // For a request that gives rewards: shows them, and then the page anew if it is still there.
  OnRewards ClaimCallback();
  template <class T>
  const T& Config() const {
    return myInfo->Config<T>();
  }
  template <class T>
  auto State() const {  // what the player has done in the event; null if nothing yet
    return CelebrationUtils::GetCelebrationPlayerData<T>(*MeManager::MainPlayer(), myCelebrationId);
  }
  COMPONENT(CelebrationPanelBase, Component, myCelTime, myCelebrationId, myInfo)

 protected:
  virtual void RefreshImpl();  // Refresh calls it. The player is logged in.
  virtual void TimeChanged();  // A day, or the event itself, begins or ends while the player looks at the page.
  SingleRequest myRequest;     // for the buttons that claim, buy or trade

  // Shows a list with an Item for each of the values, and calls fill(item, value) for each. The first child of `parent`
  // is copied as often as needed.
  template <class Item, class Values, class F>
  void FillItems(Node& parent, const Values& values, F fill) {
    UIUtils::InitListItems(values, parent, *parent.Children().at(0), /*deleteRedundantChildren=*/true,
                           [&](Node& child, int index, auto& value) {
                             auto& item = *child.Get<Item>();
                             item.SetPanel(*this, index);
                             fill(item, value);
                           });
  }

 private:
  Weak<Label> myCelTime;
  RefreshTime myNextRefresh;
};

// A page that plays something, such as a turning wheel, before it shows what the player has won. The rewards are in his
// record already, so his counters on the screen are held back until the end. If the page is hidden before that, the
// rewards are shown at once.
class CelebrationDrawPanel : public CelebrationPanelBase {
 public:
  void Disabled() override;
  COMPONENT(CelebrationDrawPanel, CelebrationPanelBase)

 protected:
  void ShowRewardsAfter(const EventRewards& rewards, Routine animation);  // An animation that still runs ends.
  void HoldCountersBack(const EventRewards& rewards);                     // until these are shown
  void TryPopupReward();
  void TimeChanged() override {}    // A page that is drawn anew would tell the result before the animation has ended.
  EventRewards waitCollectionList;  // won, but not shown yet

 private:
  EventRewards TakeWaiting();  // Lets the counters show their true values again, and empties the list.
  Routine PlayThenShow(Routine animation);
  RoutineSlot myReveal;
};

// One of the rewards on a page, with the button that claims it.
class CelebrationItem : public Component {
 public:
  void SetPanel(CelebrationPanelBase& panel, int32_t index);
  int32_t Index() const { return myIndex; }
  COMPONENT(CelebrationItem, Component)

 protected:
  void BindClaim(const Weak<Button>& button);  // A press of the button calls Claim.
  virtual void Claim(OnRewards) {}             // Sends the request, with this callback.
  Weak<CelebrationPanelBase> myPanel;
  int32_t myIndex = 0;
  SingleRequest myRequest;
};

// The window with an event's rules. Below them it can have rows of rewards.
class CelebrationRulePanel : public RulePanel {
 public:
  COMPONENT(CelebrationRulePanel, RulePanel, myRewardPrefab)

 protected:
  struct Prize {
    Text caption;
    int32_t rewardId;
  };
  void InitText(const Text& content);  // Each line is a text or the key of one.
  // Shows a row for each prize. Returns the nodes in which their items lie.
  List<Weak<Node>> InitPrizes(const List<Prize>& prizes);

 private:
  Weak<Node> myRewardPrefab;  // template of a row, with a child "text" and a child "grid" for the items
};

// Small helpers for the pages' sources.
namespace event_page {

inline Text TextOrItself(std::string_view keyOrText) { return LanguageManager::TextOrItself(keyOrText); }
inline Text OutOf(int64_t count, int64_t all) { return Format("{0}/{1}", count, all); }
inline Node& ChildAt(const Weak<Node>& parent, int32_t index) { return *parent->Children().at(index); }
// The first label on or below the part.
inline Label& LabelOf(Ptr<Node> part) { return *part->GetBelow<Label>(/*includeInactive=*/true); }

void SetGray(Node& part, bool gray);
void SetUsable(Button& button, bool usable);  // A button that isn't usable is grey and takes no presses.
void OpenShop(const Text& tab);

// Of three parts, shows the one that stands for this RewardStatus, and hides the two others.
template <class A, class B, class C>
void ShowStatus(int32_t status, const A& locked, const B& claimable, const C& claimed) {
  Parts::Show(locked, status == RewardStatus::Locked);
  Parts::Show(claimable, status == RewardStatus::Claimable);
  Parts::Show(claimed, status == RewardStatus::Claimed);
}

// ---- rewards. The player can tap an item to read what it is.

const Reward& RewardOf(int32_t rewardId);  // Empty for an unknown id.
// The id and count of the only item of a reward. If it has more, that is logged, and the last one is returned;
// `kindForLog` names the type of event in the log.
std::pair<int32_t, int32_t> OnlyItem(int32_t rewardId, std::string_view kindForLog);
CollectionItemUI& ShowItem(Node& slot, int32_t id, int32_t count);
CollectionItemUI& ShowBareItem(Node& slot, int32_t id, int32_t count);  // without frame and count
// Shows several items side by side, each by `show`.
void ShowItems(Node& parent, const Reward& items,
               CollectionItemUI& (*show)(Node& slot, int32_t id, int32_t count) = ShowItem);
// Shows each item in a copy of the first child of `grid`, which has children "Icon" and "Amount".
void ShowItemsInGrid(Node& grid, const Reward& items);

// How full a bar is (0 to 1) on which each threshold has a mark at its place, also from 0 to 1. Without places the
// marks lie at equal distances.
float BarValue(int32_t count, const List<int32_t>& thresholds, const List<float>& places = {});

}  // namespace event_page
