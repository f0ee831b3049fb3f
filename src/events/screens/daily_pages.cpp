// The pages to which a player comes back each day: signing in, and the reward of the day.

#include "events/screens/event_page.h"
#include "net/my_event_manager.h"
#include "sprays/screens/share_panels.h"
#include "ui/widgets/item_widgets.h"
#include "ui/windows/window_name.h"

using namespace event_page;

// ---- signing in

// One day of a sign-in. The classes below differ in how they show it.
class CelebrationSignInDay : public CelebrationItem {
 public:
  void Created() override;
  // Call SetPanel first: the day's number comes from myIndex, and a press of the button reaches
  // the request through myPanel.
  void Show(int32_t rewardId, int32_t status);
  COMPONENT(CelebrationSignInDay, CelebrationItem, myDay, myAlreadySignIn, mySignIn, Optional, myRewardSlot)

 protected:
  // Show calls these three in this order, and the subclasses override them to change one aspect of
  // a day's look.
  virtual void SetReward(int32_t id, int32_t amount);
  virtual void SetStatus(int32_t status);
  virtual void SetDayIndex(int32_t index);
  void Claim(OnRewards done) override;
  Weak<Node> myRewardSlot, myAlreadySignIn;
  Weak<Label> myDay;
  Weak<Button> mySignIn;
};
REGISTER_COMPONENT(CelebrationSignInDay)

void CelebrationSignInDay::Created() { BindClaim(mySignIn); }

void CelebrationSignInDay::Show(int32_t rewardId, int32_t status) {
  // An unknown reward, or one without items, gives id 0 and amount 0 here after an error in the
  // log.
  auto [id, amount] = OnlyItem(rewardId, /*kindForLog=*/"签到");
  SetReward(id, amount);
  SetStatus(status);
  SetDayIndex(myIndex);
}

void CelebrationSignInDay::SetReward(int32_t id, int32_t amount) { ShowItem(*myRewardSlot, id, amount); }
// Touches just the mark of a claimed day. The button stays as it is, so a subclass that hides it
// does so in its own SetStatus.
void CelebrationSignInDay::SetStatus(int32_t status) { myAlreadySignIn->SetActive(status == RewardStatus::Claimed); }
// The index counts from 0 and the label from 1, so index 0 reads "1".
void CelebrationSignInDay::SetDayIndex(int32_t index) { myDay->text = ToText(index + 1); }
// The request names the event but not the day.
void CelebrationSignInDay::Claim(OnRewards done) { OperPlayerSignIn::GetReward(myPanel->myCelebrationId, done); }

// Adds a tick and a background colour to the plain day. It keeps the base's way to show the
// reward, which CelebrationSignInOldItem replaces in turn.
class CelebrationSignInItem : public CelebrationSignInDay {
  void SetStatus(int32_t status) override;
  Weak<Node> myGou;
  Color myNotSignInBgColor, myAlreadySignInBgColor;

 public:
  COMPONENT(CelebrationSignInItem, CelebrationSignInDay, myGou, myNotSignInBgColor, myAlreadySignInBgColor)
};
REGISTER_COMPONENT(CelebrationSignInItem)

void CelebrationSignInItem::SetStatus(int32_t status) {
  // Still needed: ShowStatus below switches the button and the tick, but not myAlreadySignIn.
  CelebrationSignInDay::SetStatus(status);
  // There is no part for a locked day, so such a day shows neither the button nor the tick.
  ShowStatus(status, /*locked=*/Weak<Node>(), mySignIn, myGou);  // "gou" is the tick of a claimed day.
  // Locked and claimable days share one colour.
  node->Get<Picture>()->color = status == RewardStatus::Claimed ? myAlreadySignInBgColor : myNotSignInBgColor;
}

// A day with its own label for the amount, parts that turn grey after the claim, and a list of
// nodes that are shown while the day can be claimed.
class CelebrationSignInItem2 : public CelebrationSignInDay {
  void SetReward(int32_t id, int32_t amount) override;
  void SetStatus(int32_t status) override;
  void SetDayIndex(int32_t index) override;
  Weak<Label> myAmount;
  List<Weak<Node>> myAlreadyGetGray, myCanGetGos;

 public:
  COMPONENT(CelebrationSignInItem2, CelebrationSignInDay, myAmount, myAlreadyGetGray, myCanGetGos)
};
REGISTER_COMPONENT(CelebrationSignInItem2)

void CelebrationSignInItem2::SetReward(int32_t id, int32_t amount) {
  myAmount->text = ToText(amount);
  // The bare view hides its own count, so the amount isn't seen twice.
  ShowBareItem(*myRewardSlot, id, amount);
}

void CelebrationSignInItem2::SetStatus(int32_t status) {
  // The base method isn't called, because myAlreadySignIn is passed here as the part for a claimed
  // day.
  ShowStatus(status, /*locked=*/Weak<Node>(), myCanGetGos, myAlreadySignIn);
  // Sets the grey both ways, so a node that showed a claimed day before gets its colours back.
  for (auto& part : myAlreadyGetGray) SetGray(*part, status == RewardStatus::Claimed);
}

void CelebrationSignInItem2::SetDayIndex(int32_t index) {
  // The number comes from the language table: index 0 asks for the key "Number_1".
  myDay->text = LanguageManager::GetText(Format("Number_{0}", index + 1));
}

class CelebrationSignInOldItem : public CelebrationSignInItem {
 public:
  // Claim reads this when the button is pressed, so the panel has to set it whenever it fills the
  // item.
  bool useNew = false;  // for players who come back: see Celebration_SignInOldReward
  COMPONENT(CelebrationSignInOldItem, CelebrationSignInItem, myRewardItem)

 private:
  void SetReward(int32_t id, int32_t amount) override;
  void Claim(OnRewards done) override;
  Weak<RewardItem> myRewardItem;
};
REGISTER_COMPONENT(CelebrationSignInOldItem)

void CelebrationSignInOldItem::SetReward(int32_t id, int32_t amount) { myRewardItem->SetReward(id, amount); }

// Replaces the base's request altogether; the button is still bound by
// CelebrationSignInDay::Created.
void CelebrationSignInOldItem::Claim(OnRewards done) {
  OperPlayerSignInOld::GetReward(useNew, myPanel->myCelebrationId, done);
}

class CelebrationSignInPanel : public CelebrationPanelBase {
  void RefreshImpl() override;
  Weak<Node> myParent;

 public:
  COMPONENT(CelebrationSignInPanel, CelebrationPanelBase, myParent)
};
REGISTER_COMPONENT(CelebrationSignInPanel)

void CelebrationSignInPanel::RefreshImpl() {
  // The statuses run parallel to RewardIds: the item at index 2 takes statuses[2]. FillItems sets
  // the index before it calls the function below, so Index() is valid there.
  auto days = Celebration_SignInReward::CalcProgresses(Celebration_Common::Now(), *myInfo, Me());
  FillItems<CelebrationSignInItem>(*myParent, Config<SignInRewardConfig>().RewardIds,
                                   [&](auto& item, int32_t id) { item.Show(id, days.statuses[item.Index()]); });
}

// The same with a template that has a node for each day already.
class CelebrationSignInPanel2 : public CelebrationPanelBase {
  void RefreshImpl() override;
  Weak<Node> myParent;

 public:
  COMPONENT(CelebrationSignInPanel2, CelebrationPanelBase, myParent)
};
REGISTER_COMPONENT(CelebrationSignInPanel2)

void CelebrationSignInPanel2::RefreshImpl() {
  auto days = Celebration_SignInReward::CalcProgresses(Celebration_Common::Now(), *myInfo, Me());
  // The statuses set the number of rounds, so the template needs at least that many children, and
  // a CelebrationSignInItem2 on each child used. Children beyond that number are left as they are.
  for (int32_t i = 0; i < days.statuses.Count(); ++i) {
    auto& item = *ChildAt(myParent, i).Get<CelebrationSignInItem2>();
    // FillItems does this for the other panels. Here it must come before Show, which reads the
    // index.
    item.SetPanel(*this, i);
    item.Show(Config<SignInRewardConfig>().RewardIds[i], days.statuses[i]);
  }
}

class CelebrationSignInOldPanel : public CelebrationPanelBase {
  void RefreshImpl() override;
  Weak<Node> myParent;
  bool UseNewSignIn = false;

 public:
  COMPONENT(CelebrationSignInOldPanel, CelebrationPanelBase, myParent, UseNewSignIn)
};
REGISTER_COMPONENT(CelebrationSignInOldPanel)

void CelebrationSignInOldPanel::RefreshImpl() {
  // The new sign-in is that of players who have come back after a long time.
  using Rules = Celebration_SignInOldReward;
  DateTime now = Celebration_Common::Now();
  // The two kinds differ in how progress is worked out and claimed; the rewards come from the same
  // config.
  auto days = UseNewSignIn ? Rules::CalcProgresses_New(now, *myInfo, Me()) : Rules::CalcProgresses(now, *myInfo, Me());
  FillItems<CelebrationSignInOldItem>(*myParent, Config<SignInOldRewardConfig>().RewardIds,
                                      [&](auto& item, int32_t id) {
                                        // Passes the choice on, so that a claim goes to the same
                                        // kind of sign-in from which the status was worked out.
                                        item.useNew = UseNewSignIn;
                                        item.Show(id, days.statuses[item.Index()]);
                                      });
}

// ---- the reward of the day

// Arrows let the player look at the gifts of the other days. The button always claims today's.
class CelebrationEverydayRewardPanel : public CelebrationPanelBase {
 public:
  void Created() override;
  COMPONENT(CelebrationEverydayRewardPanel, CelebrationPanelBase, myBtn, mySlot, myTitle, myWord1, myWord2, myPrev,
            myNext)

 protected:
  static DateTime NowLocal();
  void RefreshImpl() override;
  // Called from Refresh1, so both after a refresh and after a press of an arrow, with currentIndex
  // already checked.
  virtual void ShowBackground();
  Weak<Button> myBtn;
  // Counts from 0 and indexes both RewardIds and Words. RefreshImpl sets it to today, Browse moves
  // it.
  int32_t currentIndex = 0;  // the day that is shown

 private:
  void Browse(int32_t by);
  void Refresh1();
  Weak<Node> mySlot;
  Weak<Label> myTitle, myWord1, myWord2;
  Weak<Button> myPrev, myNext;
};
REGISTER_COMPONENT(CelebrationEverydayRewardPanel)

void CelebrationEverydayRewardPanel::Created() {
  myBtn->OnClick.Add(this, [this] {
    // No day is sent along, so browsing doesn't change what is asked for. ClaimCallback then
    // refreshes the page, which updates the button.
    myRequest.Run([this] { OperPlayerEverydayReward::GetReward(myCelebrationId, ClaimCallback()); });
  });
  myPrev->OnClick.Add(this, [this] { Browse(-1); });
  myNext->OnClick.Add(this, [this] { Browse(1); });
}

DateTime CelebrationEverydayRewardPanel::NowLocal() { return Celebration_Common::ToLocal(Celebration_Common::Now()); }

void CelebrationEverydayRewardPanel::RefreshImpl() {
  // False after the claim, and on a day without a gift.
  bool canGet = Celebration_EverydayReward::CanGetReward(NowLocal(), *myInfo, State<PlayerEverydayRewardInfo>());
  // The page goes back to today's gift, whichever the player was looking at.
  currentIndex = Celebration_EverydayReward::DayIndex(NowLocal(), *myInfo);
  // Uses currentIndex, so it must follow the line above. If the index is out of range, it logs
  // that and returns, and the button is still set below.
  Refresh1();
  SetUsable(*myBtn, canGet);
  LabelOf(myBtn->node).text = LanguageManager::GetText(canGet ? "领取" : "已领取");
}

void CelebrationEverydayRewardPanel::ShowBackground() {}

void CelebrationEverydayRewardPanel::Browse(int32_t by) {
  int32_t days = Config<EverydayRewardConfig>().RewardIds.Count();
  currentIndex += by;
  // Wraps around at both ends. With 7 days, a step forward from 6 gives 7 and so 0; a step back
  // from 0 gives -1 and so 6. One correction is enough, as the arrows move by one day.
  if (currentIndex < 0)
    currentIndex = days - 1;
  else if (currentIndex >= days)
    currentIndex = 0;
  Refresh1();
}

// Shows the gift of the day `currentIndex`, whether it is claimed or not.
void CelebrationEverydayRewardPanel::Refresh1() {
  auto& cfg = Config<EverydayRewardConfig>();
  // Also catches an empty config, for which Browse can leave -1 or 0.
  if (!cfg.RewardIds.HasIndex(currentIndex))
    return LogUtils::Error("CelebrationEverydayRewardPanel index {}", currentIndex);
  ShowBackground();
  // ShowItems removes the old slots first, so the gifts of several days don't pile up.
  ShowItems(*mySlot, RewardOf(cfg.RewardIds[currentIndex]));
  // One text holds the title and the two lines.
  constexpr std::string_view kComma = "，";
  // Words has to have an entry for each reward. The local copy must outlive `rest`, which is a
  // view into it.
  Text words = TextOrItself(cfg.Words[currentIndex]);
  std::string_view rest = words;
  for (auto& label : {myTitle, myWord1, myWord2}) {
    // Without a further comma, find gives npos and the label takes all that is left. "A，B" gives
    // "A", "B" and an empty third label; whatever follows a third comma isn't shown.
    label->text = rest.substr(0, rest.find(kComma));
    // Drops the part just shown and its comma, whose size is in bytes, not characters. The min
    // matters for the last part, which has no comma after it: remove_prefix mustn't go past the
    // end.
    rest.remove_prefix(std::min(rest.size(), label->text.size() + kComma.size()));
  }
}

// The page of event 971. Each day has a picture, which the player shares before he may claim.
class CelebrationEverydayRewardPanel971 : public CelebrationEverydayRewardPanel {
 public:
  void Created() override;
  COMPONENT(CelebrationEverydayRewardPanel971, CelebrationEverydayRewardPanel, myShareBtn, myBgAndShareSlot)

 private:
  void RefreshImpl() override;
  void ShowBackground() override;
  void OnShareBtnClick();
  Weak<Button> myShareBtn;
  Weak<Node> myBgAndShareSlot;
};
REGISTER_COMPONENT(CelebrationEverydayRewardPanel971)

void CelebrationEverydayRewardPanel971::Created() {
  // Binds the claim button and the arrows, which would otherwise do nothing.
  CelebrationEverydayRewardPanel::Created();
  myShareBtn->OnClick.Add(this, &CelebrationEverydayRewardPanel971::OnShareBtnClick);
  // The server has counted the share, so that the player can claim now.
  MyEventManager::OnPlayerCelebrationInfoUpdate.Add(this, [this](const Ref<CelebrationInfo>& cel) {
    // Updates of other events are ignored. Refresh also takes the page back to today's gift.
    if (cel && cel->ID == myCelebrationId) Refresh();
  });
}

void CelebrationEverydayRewardPanel971::RefreshImpl() {
  CelebrationEverydayRewardPanel::RefreshImpl();
  bool needShare = Celebration_EverydayReward::NeedShare(NowLocal(), *myInfo, State<PlayerEverydayRewardInfo>());
  // The two buttons exclude each other: while a share is needed, the claim button is hidden,
  // whatever the base has set on it.
  Parts::Show(myShareBtn, needShare);
  Parts::Show(myBtn, !needShare);
}

void CelebrationEverydayRewardPanel971::ShowBackground() {
  // Browsing comes here again and again. The old picture has to go, as OnShareBtnClick takes child
  // 0 for the one on display.
  myBgAndShareSlot->DestroyChildren();
  // One prefab per day, numbered from 0 like currentIndex, so each index of RewardIds needs its
  // own.
  ResourceManager::LoadPrefab(Format("NewUI/Celebration/971/BgAndShare{0}", currentIndex))
      ->Copy(myBgAndShareSlot.get());
}

void CelebrationEverydayRewardPanel971::OnShareBtnClick() {
  // Shares the picture of the day on display, which needn't be today's. Each prefab must have a
  // "SharePanel" with a RawImage, because neither is checked here.
  auto& picture = ChildAt(myBgAndShareSlot, 0).Find("SharePanel")->Get<RawImage>()->texture;
  WindowManager::Open<ShareHeroPanel>(WindowName::SHARE_HERO_PANEL)->InitCelebration(ToText(myCelebrationId), picture);
}
