// The carnival, Christmas and the new year.

#include "core/to_number.h"
#include "engine/frame_time.h"
#include "events/screens/event_page.h"
#include "lobby/lobby_ui_root.h"
#include "net/my_event_manager.h"
#include "ui/controls/toggles.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/ugui_tweener.h"
#include "ui/widgets/item_widgets.h"
#include "ui/windows/tooltips.h"

using namespace event_page;

// ---- the carnival, for which all players hand in tickets

// A reward above the bar, at the count of tickets that opens it.
class CarnivalRewardItem : public Component {
 public:
  void Created() override;
  void Init(int32_t index, const CarnivalRewardConfig& cfg, int32_t totalTicket);  // `totalTicket` fills the bar.
  void Refresh(int32_t ticketCount, bool hasGet);
  COMPONENT(CarnivalRewardItem, Component, myCanGetObj, myCannotGetObj, myHasGetObj, myRewardGetBtn, myTicketCountText,
            myPercentText, myReachedColor, myNotReachColor, myReward)

 private:
  void OnClick();
  Weak<Node> myCanGetObj, myCannotGetObj, myHasGetObj;
  Weak<Button> myRewardGetBtn;
  Weak<Label> myTicketCountText, myPercentText;
  Color myReachedColor, myNotReachColor;
  Weak<RewardItem> myReward;
  int32_t myIndex = 0;
  CarnivalRewardConfig myCfg;
  SingleRequest myRequest;
};
REGISTER_COMPONENT(CarnivalRewardItem)

void CarnivalRewardItem::Created() { myRewardGetBtn->OnClick.Add(this, &CarnivalRewardItem::OnClick); }

void CarnivalRewardItem::Init(int32_t index, const CarnivalRewardConfig& cfg, int32_t totalTicket) {
  myIndex = index;
  myCfg = cfg;
  myTicketCountText->text = ToText(cfg.TicketCount / 10'000);  // The template writes "0,000" behind it, or "万".
  // How full the bar is when this reward is reached.
  myPercentText->text = Format("{0}%", totalTicket > 0 ? int64_t{cfg.TicketCount} * 100 / totalTicket : 100);
  myReward->SetReward(cfg.CollectionId, cfg.Amount);
}

void CarnivalRewardItem::Refresh(int32_t ticketCount, bool hasGet) {
  bool reached = ticketCount >= myCfg.TicketCount;
  int32_t status = RewardStatus::Locked;
  if (hasGet)
    status = RewardStatus::Claimed;
  else if (reached)
    status = RewardStatus::Claimable;
  ShowStatus(status, myCannotGetObj, myCanGetObj, myHasGetObj);
  myPercentText->color = reached ? myReachedColor : myNotReachColor;
}

// Claims the reward, or explains it while that can't be done.
void CarnivalRewardItem::OnClick() {
  if (myCanGetObj->IsActiveSelf()) {
    Callback<void()> claimed{this, [this] { Refresh(myCfg.TicketCount, /*hasGet=*/true); }};
    return myRequest.Run([&] { OperPlayerGetCarnivalReward::DoOperation(myIndex, claimed); });
  }
  if (auto tips = ItemDescMemoManager::Instance()) tips->Show(*myRewardGetBtn->node, myCfg.CollectionId, myCfg.Amount);
}

class CelebrationCarnivalPanel : public CelebrationPanelBase {
 public:
  void Created() override;
  COMPONENT(CelebrationCarnivalPanel, CelebrationPanelBase, mySlider, myAddTicketBtn, myCurrentTicketCountText,
            myRewardItemPrefab, myRewardParent, myTicketCountText, myPrepareObj, myActiveObj, myWillActiveText,
            myActiveText, GMObj, myMultipleText, myInput, mySetMultpleBtn)

 private:
  const CarnivalConfig& Carnival() const;
  void Build();
  void RefreshImpl() override;
  bool RefreshState();        // returns whether the time for handing in tickets is over
  void RefreshTicketCount();  // the tickets that the player has left
  Routine Poll();
  void RefreshSliderAndRewardState(int32_t count);  // `count` is what all players have handed in.
  Routine FillBar(int32_t count);
  void ShowCount(int64_t count);
  void OnAddTicketClick();
  void OnSetMultipleClick();
  void UpdateMultipleText(int32_t multiple);

  static constexpr double kPollSeconds = 5;
  Weak<Slider> mySlider;
  Weak<Button> myAddTicketBtn, mySetMultpleBtn;
  Weak<Label> myCurrentTicketCountText, myTicketCountText, myMultipleText;
  Weak<Node> myRewardItemPrefab, myRewardParent, myPrepareObj, myActiveObj, myWillActiveText, myActiveText, GMObj;
  Weak<InputField> myInput;
  List<Weak<CarnivalRewardItem>> myRewarditems;
  RoutineSlot myPoll, updateCoroutine;
};
REGISTER_COMPONENT(CelebrationCarnivalPanel)

void CelebrationCarnivalPanel::Created() {
  myAddTicketBtn->OnClick.Add(this, &CelebrationCarnivalPanel::OnAddTicketClick);
  mySetMultpleBtn->OnClick.Add(this, &CelebrationCarnivalPanel::OnSetMultipleClick);
  GMObj->SetActive(Me().IsGM);
  MeManager::Instance()->OnPlayerUpdate.Add(this, &CelebrationCarnivalPanel::RefreshTicketCount);
}

const CarnivalConfig& CelebrationCarnivalPanel::Carnival() const { return Config<CarnivalConfig>(); }

void CelebrationCarnivalPanel::Build() {
  int32_t target = Carnival().TargetTicketCount;
  mySlider->SetRange(0, static_cast<float>(target));
  for (auto& reward : Carnival().Rewards) {
    Node& mark = *UIUtils::Instantiate(*myRewardItemPrefab, *myRewardParent);
    float share = target > 0 ? static_cast<float>(reward.TicketCount) / static_cast<float>(target) : 1;
    mark.rect->SetAnchors({share, 0.5f}, {share, 0.5f});  // so it keeps its place when the page becomes wider
    mark.rect->SetPosition({});
    mark.SetActive(true);
    mark.Get<CarnivalRewardItem>()->Init(myRewarditems.Count(), reward, target);
    myRewarditems.push_back(mark.Get<CarnivalRewardItem>());
  }
}

// Called when the page opens, and whenever something on it has changed. Each call replaces the Poll of the one before,
// and the last one ends when the page is hidden.
void CelebrationCarnivalPanel::RefreshImpl() {
  if (myRewarditems.empty()) Build();
  bool isTicketTimeOver = RefreshState();
  if (isTicketTimeOver) return;
  RefreshTicketCount();
  Run(myPoll, Poll());
  if (Me().IsGM)
    OperPlayerGetCarnivalTicketMultiple::DoOperation({this, &CelebrationCarnivalPanel::UpdateMultipleText});
}

bool CelebrationCarnivalPanel::RefreshState() {
  // First the players hand in tickets. When the time for that is over, the page announces the carnival, and later says
  // that it has begun.
  DateTime now = Celebration_Common::Now();
  bool over = now > Carnival().TicketEndTime;
  myPrepareObj->SetActive(!over);
  myActiveObj->SetActive(over);
  myWillActiveText->SetActive(now < Carnival().CarnivalStartTime);
  myActiveText->SetActive(now >= Carnival().CarnivalStartTime);
  return over;
}

void CelebrationCarnivalPanel::RefreshTicketCount() {
  myTicketCountText->text = ToText(Me().GetCollectionAmount(CarnivalConfig::kTicketId));
}

Routine CelebrationCarnivalPanel::Poll() {
  for (;;) {
    OperPlayerGetCarnivalTicketCount::DoOperation({this, &CelebrationCarnivalPanel::RefreshSliderAndRewardState});
    co_await Seconds(kPollSeconds);
  }
}

void CelebrationCarnivalPanel::RefreshSliderAndRewardState(int32_t count) {
  if (!IsActive()) return;
  bool isTicketTimeOver = RefreshState();
  if (isTicketTimeOver) return;
  Run(updateCoroutine, FillBar(count));
  SetUsable(*myAddTicketBtn, count < Carnival().TargetTicketCount);  // A full bar takes no more tickets.
  auto claimed = State<Set<int32_t>>();
  for (int32_t i = 0; i < myRewarditems.Count(); ++i) myRewarditems[i]->Refresh(count, claimed.contains(i));
}

// Lets the bar rise to `count` so slowly that it arrives when the next count comes from the server.
Routine CelebrationCarnivalPanel::FillBar(int32_t count) {
  count = std::min(count, Carnival().TargetTicketCount);  // The bar ends there.
  double shown = mySlider->Value();
  double speed = (count - shown) / kPollSeconds;  // tickets per second
  for (; shown < count; shown += speed * FrameTime::delta) {
    ShowCount(std::llround(shown));
    co_await NextFrame();
  }
  ShowCount(count);
}

void CelebrationCarnivalPanel::ShowCount(int64_t count) {
  mySlider->SetValue(static_cast<float>(count));
  myCurrentTicketCountText->text = ToText(count);
}

void CelebrationCarnivalPanel::OnAddTicketClick() {
  auto added = [this](int32_t count) {
    RefreshTicketCount();
    ShowCount(count);  // at once, so that the player sees his own ticket count
    RefreshSliderAndRewardState(count);
  };
  myRequest.Run([&] { OperPlayerAddCarnivalTicket::DoOperation({this, added}); });
}

// The staff can let each ticket count several times.
void CelebrationCarnivalPanel::OnSetMultipleClick() {
  if (auto multiple = ToNumber<int32_t>(myInput->GetText()))
    return OperPlayerSetCarnivalTicketMultiple::DoOperation(*multiple,
                                                            {this, &CelebrationCarnivalPanel::UpdateMultipleText});
  Prompts::Tell(myInput->GetText().empty() ? "请输入数值" : "请输入正确的数值");
}

void CelebrationCarnivalPanel::UpdateMultipleText(int32_t multiple) { myMultipleText->text = ToText(multiple); }

// ---- windows with tabs

// The window of the new year ("yuan dan"), with tabs. Each tab shows the page that stands in myAllPanel where the tab's
// name stands in myAllPanelKeys.
class YuanDanPanel : public Component {
 public:
  void Created() override;
  COMPONENT(YuanDanPanel, Component, myToggleGroup, myAllPanelKeys, myAllPanel)

 protected:
  Weak<ToggleGroupDispatcher> myToggleGroup;

 private:
  void ToggleChangedHandler(Node* tab);
  List<Text> myAllPanelKeys;
  List<Weak<Node>> myAllPanel;
};
REGISTER_COMPONENT(YuanDanPanel)

void YuanDanPanel::Created() { myToggleGroup->myToggleChangedEvent.Add(this, &YuanDanPanel::ToggleChangedHandler); }

void YuanDanPanel::ToggleChangedHandler(Node* tab) {
  for (int32_t i = 0; tab && i < myAllPanel.Count(); ++i) myAllPanel[i]->SetActive(myAllPanelKeys[i] == tab->name);
}

// ---- Christmas: decorations in the lobby raise its cheer

class ChristmasPanel : public YuanDanPanel {
 public:
  void Created() override;
  void Disabled() override;
  COMPONENT(ChristmasPanel, YuanDanPanel, myCloseBtn)

 private:
  Weak<Button> myCloseBtn;
};
REGISTER_COMPONENT(ChristmasPanel)

void ChristmasPanel::Created() {
  YuanDanPanel::Created();
  myCloseBtn->OnClick.Add(this, [this] { Prompts::CloseWindowOf(*this); });
}

// The tabs come in by an animation. This sets it back, so that it plays again when the window is next opened.
void ChristmasPanel::Disabled() {
  for (auto* tab : myToggleGroup->node->Children()) {
    if (auto tween = tab->Get<UGUITweener>()) {
      tween->ResetToStart();
      tween->SetEnabled(true);
    }
  }
}

class ChristmasPopup : public Component {
 public:
  void Created() override;
  COMPONENT(ChristmasPopup, Component, myCloseBtn, myDetailBtn)

 private:
  Weak<Button> myCloseBtn, myDetailBtn;
};
REGISTER_COMPONENT(ChristmasPopup)

void ChristmasPopup::Created() {
  myCloseBtn->OnClick.Add(this, [this] { Prompts::CloseWindowOf(*this); });
  myDetailBtn->OnClick.Add(this, [this] {
    Prompts::CloseWindowOf(*this);
    WindowManager::Instance()->Popup("Celebration/ChristmasPanel");
  });
}

// In a request this stands for the Christmas event that runs, whatever its id.
static constexpr int32_t kCurrentChristmas = 0;

// The bar of cheer, with a slot for every ten points. It removes itself when no Christmas event runs.
class ChristmasButton : public SceneInstance<ChristmasButton> {
 public:
  void Created() override;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(ChristmasButton, Component, myGrid, mySlider)

 private:
  static Ref<CelebrationInfo> Christmas();  // the event that runs; null if none does
  bool CheckDestroySelf();                  // returns whether the bar has removed itself
  void Refresh();
  void ShowSlot(Node& slot, int32_t points, bool isEndOfBar);
  void GetAward(int32_t index);
  Weak<Node> myGrid;
  Weak<Slider> mySlider;
  SingleRequest myRequest;
};
REGISTER_COMPONENT(ChristmasButton)

void ChristmasButton::Created() {
  if (!CheckDestroySelf()) SetInstance();
}

void ChristmasButton::Enabled() {
  Refresh();
  MyEventManager::OnDecorationChanged.Add(this, &ChristmasButton::Refresh);
  // The lobby has such a bar, and so has the event's page. When a reward is claimed by the other one, this one follows.
  MyEventManager::OnPlayerCelebrationInfoUpdate.Add(this, [this](const Ref<CelebrationInfo>& cel) {
    if (cel == Christmas()) Refresh();
  });
}

void ChristmasButton::Disabled() {
  MyEventManager::OnDecorationChanged.RemoveAll(this);
  MyEventManager::OnPlayerCelebrationInfoUpdate.RemoveAll(this);
}

Ref<CelebrationInfo> ChristmasButton::Christmas() {
  return Celebration_Christmas::GetActiveCel(Celebration_Common::Now(), CelebrationType::Christmas);
}

bool ChristmasButton::CheckDestroySelf() {
  if (Christmas()) return false;
  node->Destroy();
  return true;
}

// The decorations that the player has hung up give points ("FenWei"). The bar has a slot for every ten points, and a
// button where a reward can be claimed.
void ChristmasButton::Refresh() {
  if (CheckDestroySelf()) return;
  constexpr int32_t kPointsASlot = 10;
  auto last = static_cast<int32_t>(myGrid->Children().size()) - 1;
  for (int32_t i = 0; i <= last; ++i) ShowSlot(ChildAt(myGrid, i), i * kPointsASlot, i == 0 || i == last);

  auto& cheerOfItems = Christmas()->Config<ChristmasConfig>().Item2FenWei;
  auto points = static_cast<float>(Celebration_Christmas::CalcPlayerFenWei(Me(), cheerOfItems));
  mySlider->SetValue(last > 0 ? points / static_cast<float>(last * kPointsASlot) : 1);
}

// Marks the slot if there is a reward that needs just as many points as the slot stands for.
void ChristmasButton::ShowSlot(Node& slot, int32_t points, bool isEndOfBar) {
  auto& rewards = Christmas()->Config<ChristmasConfig>().FenWeiRewards;
  auto found = std::ranges::find(rewards, points, &ChristmasFenWeiReward::NeedFenWei);
  bool hasReward = found != rewards.end();
  LabelOf(slot.Child("FW")).text = ToText(points);
  slot.Child("FW")->SetActive(hasReward);
  slot.Child("Line")->SetActive(hasReward && !isEndOfBar);  // The ends of the bar need no line across it.

  auto level = static_cast<int32_t>(found - rewards.begin());
  auto& button = *slot.Child("Button");
  button.SetActive(Celebration_Christmas::CalcProgresses(*Christmas(), Me()).CanClaim(level));
  button.Get<Button>()->OnClick.Add(this, [this, level] { GetAward(level); });
}

void ChristmasButton::GetAward(int32_t index) {
  auto claimed = [bar = Weak(this)](const EventRewards& rewards) {
    LobbyUIRoot::PopupRewardInQueue(rewards);
    if (bar) bar->Refresh();
  };
  myRequest.Run([&] { OperPlayerChristmas::GetFenWeiReward(kCurrentChristmas, index, claimed); });
}

class ChristmasFinalGift : public Component {
 public:
  static void CheckPopup();  // Does nothing. A script can replace it to open the window when the season is over.
  void Created() override;
  COMPONENT(ChristmasFinalGift, Component, myBtn)

 private:
  void Answered(const EventRewards& rewards);
  Weak<Button> myBtn;
  SingleRequest myRequest;
};
REGISTER_COMPONENT(ChristmasFinalGift)

void ChristmasFinalGift::CheckPopup() {}

void ChristmasFinalGift::Created() {
  auto claim = [this] {
    OperPlayerChristmas::GetFinalReward(kCurrentChristmas, {this, &ChristmasFinalGift::Answered});
  };
  myBtn->OnClick.Add(this, [=, this] { myRequest.Run(claim); });
}

void ChristmasFinalGift::Answered(const EventRewards& rewards) {
  LobbyUIRoot::PopupRewardInQueue(rewards);  // After an error there are none, and nothing is shown.
  Prompts::CloseWindowOf(*this);
}

// Calls CheckPopup when the scene that has this component begins.
class ChristmasFinalGiftChecker : public Component {
 public:
  void Created() override;
  COMPONENT(ChristmasFinalGiftChecker, Component)
};
REGISTER_COMPONENT(ChristmasFinalGiftChecker)

void ChristmasFinalGiftChecker::Created() {
  ChristmasFinalGift::CheckPopup();
  node->Destroy();
}
