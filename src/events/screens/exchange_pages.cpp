// The pages on which the items of an event are traded for rewards.

#include "events/screens/event_page.h"
#include "lobby/lobby_ui_root.h"
#include "ui/controls/single_request.h"
#include "ui/effects/gray_ui.h"
#include "ui/widgets/item_widgets.h"

using namespace event_page;

static const ItemExchangeInfo& ExchangeOf(int32_t celId) {
  return CelebrationManager::GetInfo(celId)->Config<ItemExchangeInfo>();
}

// What an exchange takes. For exchanges that take one kind of item only.
struct ExchangeCost {
  int32_t itemId = 0, count = 0;
};
static ExchangeCost CostOf(int32_t celId) {
  ExchangeCost cost;
  for (auto& [id, count] : ExchangeOf(celId).SourceItems) cost = {id, count};
  return cost;
}

// "/5", to be written behind the amount that the player owns.
static Text PriceBehind(int32_t need) { return Format("/{0}", need); }

// "1/3": how often the player has done the exchange, and how often he can.
static Text TimesDone(int32_t celId) { return OutOf(Me().GetExchangeCount(celId), ExchangeOf(celId).MaxTimes); }

static CollectionItemUI& ShowTarget(Node& slot, int32_t celId) {
  return ShowItem(slot, ExchangeOf(celId).TargetId, ExchangeOf(celId).TargetAmount);
}

// Asks the server for the exchange, and shows the reward or the error. `answered` runs after either.
static void Exchange(SingleRequest& request, int32_t celId, Callback<void()> answered) {
  auto showResult = [=](const Ref<PlayerExchangeResponse>& rep, int32_t errCode) {
    if (errCode != 0)
      MessageDialog::Popup(errCode);
    else
      LobbyUIRoot::PopupRewardInQueue({rep->Reward});
    answered();
  };
  request.Run([&] { OperPlayerExchangeItem::DoOperation(celId, showResult); });
}

// ---- one exchange of several items

class CelebrationExchangePanel : public CelebrationPanelBase {
 public:
  void Created() override;
  COMPONENT(CelebrationExchangePanel, CelebrationPanelBase, myGetRewardButton, myItems, myGetCount, myRewardSlot)

 private:
  struct Item {
    Weak<Label> myCount;  // how many the player owns
    Weak<Label> myNeed;   // the price behind that
    Weak<Node> myGo;      // While the player has none, this is grey, or hidden if the template has no GrayUI there.
    DESCRIBE(Item, myCount, myNeed, myGo)
  };
  void RefreshImpl() override;
  static void InitItem(Item& item, int32_t id, int32_t need);
  Weak<Button> myGetRewardButton;
  List<Item> myItems;  // in the order of the items' ids
  Weak<Label> myGetCount;
  Weak<Node> myRewardSlot;
};
REGISTER_COMPONENT(CelebrationExchangePanel)

void CelebrationExchangePanel::Created() {
  myGetRewardButton->OnClick.Add(
      this, [this] { Exchange(myRequest, myCelebrationId, {this, &CelebrationExchangePanel::Refresh}); });
}

void CelebrationExchangePanel::RefreshImpl() {
  auto& price = Config<ItemExchangeInfo>().SourceItems;
  List<int32_t> allItemIds;
  for (auto& [id, need] : price) allItemIds.push_back(id);
  std::ranges::sort(allItemIds);
  if (myItems.size() != allItemIds.size())
    LogUtils::Error("CelebrationExchangePanel myItems.Count({}) != config.SourceItems.Count({})", myItems.size(),
                    allItemIds.size());
  for (size_t i = 0; i < std::min(myItems.size(), allItemIds.size()); ++i)
    InitItem(myItems[i], allItemIds[i], price.at(allItemIds[i]));
  myGetCount->text = TimesDone(myCelebrationId);
  SetUsable(*myGetRewardButton,
            Celebration_Exchange::HasItems(*myInfo, Me()) && Celebration_Exchange::HasTimesLeft(*myInfo, Me()));
  ShowTarget(*myRewardSlot, myCelebrationId);
}

void CelebrationExchangePanel::InitItem(Item& item, int32_t id, int32_t need) {
  int32_t owned = Me().GetCollectionAmount(id);
  item.myCount->text = ToText(owned);
  Parts::SetText(item.myNeed, PriceBehind(need));
  // `myGo` is grey while the player has none of the item or, in a template without a GrayUI, hidden.
  auto gray = item.myGo ? item.myGo->Get<GrayUI>() : nullptr;
  if (gray)
    gray->SetGray(owned == 0);
  else
    Parts::Show(item.myGo, owned > 0);
}

// ---- a list of exchanges

class CelebrationExchangeListPanelItem : public Component {
 public:
  void Created() override;
  void Set(CelebrationPanelBase& panel, int32_t celId);
  COMPONENT(CelebrationExchangeListPanelItem, Component, myRewardParent, myCostItem, myProgress, myGetRewardBtn,
            myCannotGetRewardObjs, myFinishObjs, myHideCollectionUIRaycastIfCanGet, myHideBtnIfCannotGet,
            myCostAmount2Text, myCollectionItemUINoBg, Optional, myCanGetRewardObjs)

 private:
  Weak<Node> myRewardParent;
  Weak<RewardItem> myCostItem;
  Weak<Label> myProgress;
  Weak<Button> myGetRewardBtn;
  List<Weak<Node>> myCannotGetRewardObjs, myCanGetRewardObjs, myFinishObjs;
  bool myHideCollectionUIRaycastIfCanGet = false, myHideBtnIfCannotGet = false, myCostAmount2Text = false;
  bool myCollectionItemUINoBg = false, myCanGet = false;
  Weak<CelebrationPanelBase> myPanel;
  int32_t myCelId = 0;
  SingleRequest myRequest;
};
REGISTER_COMPONENT(CelebrationExchangeListPanelItem)

void CelebrationExchangeListPanelItem::Created() {
  myGetRewardBtn->OnClick.Add(this, [this] {
    if (myCanGet) Exchange(myRequest, myCelId, {myPanel.get(), &CelebrationPanelBase::Refresh});
  });
}

void CelebrationExchangeListPanelItem::Set(CelebrationPanelBase& panel, int32_t celId) {
  myPanel = &panel;
  myCelId = celId;
  auto& cel = *CelebrationManager::GetInfo(celId);
  auto& cfg = ExchangeOf(celId);
  if (cfg.SourceItems.size() != 1)
    LogUtils::Error("端午节活动，SourceItems应有且只有一个，检测到个数是 {}", cfg.SourceItems.size());
  auto [id, need] = CostOf(celId);
  int32_t owned = Me().GetCollectionAmount(id);
  // A condition below 0 closes the exchange to everybody.
  bool unlocked = cfg.PreCondition >= 0 && Celebration_Exchange::IsUnlocked(cel, Me());
  bool hasTimesLeft = Celebration_Exchange::HasTimesLeft(cel, Me());
  bool lacksItems = hasTimesLeft && owned < need;  // After the last time nothing is lacking any more.
  myCanGet = unlocked && hasTimesLeft && !lacksItems;

  auto& view = ShowTarget(*myRewardParent, celId);
  if (myCollectionItemUINoBg) view.HideBgAndBorder();
  // A touch of the item then reaches what lies under it.
  if (myHideCollectionUIRaycastIfCanGet) view.node->Get<Graphic>()->SetEnabled(!myCanGet);
  Parts::SetText(myProgress, TimesDone(celId));
  myCostItem->SetReward(id, need);
  if (myCostAmount2Text) myCostItem->myAmount->text = OutOf(owned, need);
  if (myHideBtnIfCannotGet) Parts::Show(myGetRewardBtn, myCanGet);
  Parts::Show(myCannotGetRewardObjs, !unlocked || lacksItems);
  Parts::Show(myCanGetRewardObjs, myCanGet);
  Parts::Show(myFinishObjs, !hasTimesLeft);
}

class CelebrationExchangeListPanel : public CelebrationPanelBase {
 public:
  void Created() override;
  COMPONENT(CelebrationExchangeListPanel, CelebrationPanelBase, myParent1, myPrefab, myCount, Optional, myParent2)

 private:
  void RefreshImpl() override;
  Weak<Node> myParent1, myParent2, myPrefab;  // a list, or else a slot for each
  Weak<Label> myCount;
};
REGISTER_COMPONENT(CelebrationExchangeListPanel)

void CelebrationExchangeListPanel::Created() { myPrefab->SetActive(false); }

void CelebrationExchangeListPanel::RefreshImpl() {
  auto& ids = Config<ItemExchangeListInfo>().Ids;
  auto fill = [&](Node& item, int, int32_t id) {
    item.SetActive(true);
    item.Get<CelebrationExchangeListPanelItem>()->Set(*this, id);
  };
  if (myParent1) {
    UIUtils::InitListItems(ids, *myParent1, *myPrefab, /*deleteRedundantChildren=*/true, fill);
  } else {
    for (int32_t i = 0; i < ids.Count(); ++i) {
      ChildAt(myParent2, i).DestroyChildren();
      fill(*UIUtils::Instantiate(*myPrefab, ChildAt(myParent2, i)), i, ids[i]);
    }
  }
  int32_t commonItem = CostOf(ids[0]).itemId;  // All of them take the same item.
  Parts::SetText(myCount, ToText(Me().GetCollectionAmount(commonItem)));
}

// A list of exchanges that all need the same item, each more of it than the last. They stand along a bar as milestones,
// so the events' table lets the player keep the items (DontRemoveItem).
class CelebrationExchangeListPanel2 : public CelebrationPanelBase {
  void RefreshImpl() override;
  void InitItem(Node& entry, int32_t celId, bool reached);
  Weak<Slider> mySlider;
  Weak<Node> myParent;
  Weak<Label> myCount;
  List<float> mySliderPoints;

 public:
  COMPONENT(CelebrationExchangeListPanel2, CelebrationPanelBase, mySlider, myParent, myCount, mySliderPoints)
};
REGISTER_COMPONENT(CelebrationExchangeListPanel2)

void CelebrationExchangeListPanel2::RefreshImpl() {
  auto& ids = Config<ItemExchangeListInfo>().Ids;
  int32_t commonItem = CostOf(ids[0]).itemId;  // All of them need the same item.
  int32_t owned = Me().GetCollectionAmount(commonItem);
  myCount->text = ToText(owned);
  List<int32_t> needs;
  UIUtils::FillList(ChildAt(myParent, 0), ids, [&](Node& entry, int32_t id) {
    int32_t need = CostOf(id).count;
    needs.push_back(need);
    LabelOf(entry.Child("Count")).text = ToText(need);
    InitItem(entry, id, owned >= need);
  });
  if (mySliderPoints.size() != ids.size()) LogUtils::Error("mySliderPoints.Count != L");
  mySlider->SetValue(BarValue(owned, needs, mySliderPoints));
}

void CelebrationExchangeListPanel2::InitItem(Node& entry, int32_t celId, bool reached) {
  auto& button = *entry.Child("GetRewardBtn")->Get<Button>();
  // Each refresh uses the same buttons. The new listener replaces the old one.
  button.OnClick.Add(this,
                     [this, celId] { Exchange(myRequest, celId, {this, &CelebrationExchangeListPanel2::Refresh}); });
  bool open = Celebration_Exchange::HasTimesLeft(*CelebrationManager::GetInfo(celId), Me());
  SetUsable(button, open && reached);
  LabelOf(button.node).text = LanguageManager::GetText(open ? "领取" : "已领取");
  ShowTarget(*entry.Child("Reward"), celId);
}

// ---- an exchange outside of the events' window: any template can have one

// One of the items that the exchange of CelebrationGuoQingPanel takes.
class CelGuoQingItem : public Component {
 public:
  bool myEnable = false;  // The player has enough of the item.
  void Init(int32_t id, int32_t neededCount);
  void UpdateUI();
  COMPONENT(CelGuoQingItem, Component, myImage, myCountText, myNeedText, myEnableColor, myDisableColor)

 private:
  Weak<Picture> myImage;
  Weak<Label> myCountText, myNeedText;  // how many the player owns, and how many the exchange takes
  Color myEnableColor, myDisableColor;
  Ptr<const CollectionInfo> myInfo;
  int32_t myNeededCount = 0;
};
REGISTER_COMPONENT(CelGuoQingItem)

void CelGuoQingItem::Init(int32_t id, int32_t neededCount) {
  myInfo = CollectionManager::GetCollectionInfo(id);
  myImage->sprite = ResourceManager::LoadSprite(myInfo->GetIcon());
  myNeededCount = neededCount;
  Parts::SetText(myNeedText, PriceBehind(neededCount));
}

void CelGuoQingItem::UpdateUI() {
  int32_t owned = Me().GetCollectionAmount(myInfo->Id);
  myCountText->text = ToText(owned);
  myEnable = owned >= myNeededCount;  // The exchange is open when this is so for each item.
  myImage->color = myEnable ? myEnableColor : myDisableColor;
}

// Any exchange can have this panel, although "GuoQing" is the National Day in October.
class CelebrationGuoQingPanel : public Component {
 public:
  void Created() override;
  void Enabled() override;
  COMPONENT(CelebrationGuoQingPanel, Component, myCelebrationId, myCollectCelId, mySlot, myPrefab, myExchangeBtn,
            myBtnGray, myDurationText, myCollectDurationText, myExchangeTimesText)

 private:
  static Text Duration(int32_t celId);
  bool HasAll() const;
  void UpdateUI();
  void HandleOnExchangeClick();
  int32_t myCelebrationId = 0;  // the exchange
  int32_t myCollectCelId = 0;   // the event in which players get the items for it
  Weak<Node> mySlot, myPrefab;
  Weak<Button> myExchangeBtn;
  Weak<GrayUI> myBtnGray;
  Weak<Label> myDurationText, myCollectDurationText, myExchangeTimesText;
  List<Weak<CelGuoQingItem>> myItemList;
  SingleRequest myRequest;
};
REGISTER_COMPONENT(CelebrationGuoQingPanel)

void CelebrationGuoQingPanel::Created() {
  for (auto& [id, count] : ExchangeOf(myCelebrationId).SourceItems) {
    Node& item = *UIUtils::Instantiate(*myPrefab, *mySlot);
    item.SetActive(true);
    myItemList.emplace_back(item.Get<CelGuoQingItem>())->Init(id, count);
  }
  myDurationText->text = Duration(myCelebrationId);
  myCollectDurationText->text = Duration(myCollectCelId);  // the event in which players get the items
  myExchangeBtn->OnClick.Add(this, &CelebrationGuoQingPanel::HandleOnExchangeClick);
}

void CelebrationGuoQingPanel::Enabled() { UpdateUI(); }

Text CelebrationGuoQingPanel::Duration(int32_t celId) {
  auto& cel = *CelebrationManager::GetInfo(celId);
  Text format = LanguageManager::GetText("MM月dd日");
  return Format("{0}-{1}", cel.StartTime.ToString(format), cel.EndTime.ToString(format));
}

bool CelebrationGuoQingPanel::HasAll() const {
  return std::ranges::all_of(myItemList, [](auto& item) { return item->myEnable; });
}

void CelebrationGuoQingPanel::UpdateUI() {
  for (auto& item : myItemList) item->UpdateUI();
  myExchangeBtn->interactable = HasAll();
  myBtnGray->SetGray(!HasAll());
  myExchangeTimesText->text = TimesDone(myCelebrationId);
}

void CelebrationGuoQingPanel::HandleOnExchangeClick() {
  if (HasAll()) Exchange(myRequest, myCelebrationId, {this, &CelebrationGuoQingPanel::UpdateUI});
}
