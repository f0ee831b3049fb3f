#include "events/screens/event_panel.h"

#include "engine/animator.h"
#include "engine/ui/layout.h"
#include "engine/ui/scroll_view.h"
#include "events/screens/event_page.h"
#include "lobby/notices.h"
#include "ui/controls/toggles.h"
#include "ui/lists/scroll_companions.h"

using namespace event_page;

REGISTER_COMPONENT(CelebrationTotalPanelPageBtn)
REGISTER_COMPONENT(NoticePagePanel)
REGISTER_COMPONENT(CelebrationTotalPanel)

// ---- a page's button

void CelebrationTotalPanelPageBtn::Created() {
  myBtn->OnClick.Add(this, &CelebrationTotalPanelPageBtn::ClickByScript);
  // While the button has a red point, its "new" mark is hidden.
  myMRedMsg->OnEnableChanged.Add(this, [this] { ShowNewFlag(myNewFlagShouldActive); });
  SetActive(false);
}

void CelebrationTotalPanelPageBtn::InitCel(int32_t celId, const Text& title, const List<RedPointTrigger>& redTriggers,
                                           Action onClick) {
  constexpr int32_t kFeaturedId = 654;  // the event whose button moves all the time
  IsNotice = false;
  myCelId = celId;
  myNoticeId = 0;
  node->name = Format("Event{0}", celId);
  Fill(title, redTriggers, std::move(onClick));
  if (auto cel = CelebrationManager::GetInfo(celId); cel && myIcon)
    myIcon->sprite = ResourceManager::LoadSprite(myIcons.Get(cel->Prefab, "lobby/events"));
  if (!myAnimator) return;
  myAnimator->SetEnabled(true);
  if (celId == kFeaturedId) return;
  // The other buttons rest in the first frame of that animation.
  myAnimator->Play("CelebrationTotalPanel_xintiao");
  myAnimator->Step(0);
  myAnimator->SetEnabled(false);
}

void CelebrationTotalPanelPageBtn::InitNotice(int32_t noticeId, const Text& title, Action onClick) {
  IsNotice = true;
  myCelId = 0;
  myNoticeId = noticeId;
  node->name = Format("Notice{0}", noticeId);
  Fill(title, Empty, std::move(onClick));
}

void CelebrationTotalPanelPageBtn::Fill(const Text& title, const List<RedPointTrigger>& redTriggers, Action onClick) {
  for (auto& label : myTitles) label->text = title;
  myMRedMsg->myTriggers = redTriggers;
  myMRedMsg->CheckEnable();
  OnClick = std::move(onClick);
  SetActive(false);
}

void CelebrationTotalPanelPageBtn::SetActive(bool active) {
  myChosen = active;
  Parts::Show(myActiveObj, active);
  Parts::Show(myDeactiveObj, !active);
  constexpr float kOutlineOfTheme = -1;
  for (auto& label : myTitles) label->outlineWidth = active ? kOutlineOfTheme : 0;
}

void CelebrationTotalPanelPageBtn::ShowNewFlag(bool b) {
  myNewFlagShouldActive = b;
  myNewFlag->SetActive(b && !myMRedMsg->CanShow());
}

void CelebrationTotalPanelPageBtn::ClickByScript() {
  if (!myChosen) OnClick(*this);
}

void NoticePagePanel::Init(const Text& title, const Text& content) {
  myTitle->text = title;
  myContent->text = content;
  myScroll->SetNormalizedPosition(/*axis=*/1, /*position=*/1);  // to the top
}

// ---- the panel

void CelebrationTotalPanel::Created() {
  SetInstance();
  myToggleGroups->myToggleChangedEvent.Add(this, [this](Node* tab) {
    if (tab && !myIniting) Init(myNoticePageTab == tab);
  });
  NoticeManager::Instance()->OnAddNotice.Add(this, [this](const Ref<Notice>& notice) {
    if (notice->NoticeType == NoticeType::Lobby && myIsNotice && IsActive()) Init(/*showNotice=*/true);
  });
}

// Whoever opens the window calls Init. But it may also come back from below another one, and what the player did there
// may have ended an event: the one for the first payment is over once he has paid in the shop.
void CelebrationTotalPanel::Enabled() {
  bool isNewWindow = myCelPageBtns.empty() && myNoticePageBtns.empty();
  if (!isNewWindow) Init(myIsNotice);
}

void CelebrationTotalPanel::Disabled() {
  if (auto events = CelebrationTotalController::Instance()) events->OnCelebrationTotalPanelClose();
}

void CelebrationTotalPanel::Init(bool showNotice) {
  // The events of each tab, and what lights the tabs' red points.
  CelebrationTotalController::Controllers events, notices;
  myCelPageRedPoint->myTriggers.clear();
  myNoticePageRedPoint->myTriggers.clear();
  for (auto& controller : CelebrationTotalController::Instance()->GetShowControllers()) {
    bool isNotice = controller->myInfo->IsNotice;
    (isNotice ? notices : events).push_back(controller);
    for (auto trigger : controller->myRedTriggers)
      (isNotice ? myNoticePageRedPoint : myCelPageRedPoint)->myTriggers.push_back(trigger);
  }
  myCelPageRedPoint->CheckEnable();
  myNoticePageRedPoint->CheckEnable();

  // A tab that would be empty isn't shown, unless both are.
  bool hasNotices = !notices.empty() || !NoticeManager::Instance()->GetValidLobbyNotice().empty();
  myIsNotice = hasNotices && (showNotice || events.empty());
  myCelPageTab->SetActive(!hasNotices || !events.empty());
  myNoticePageTab->SetActive(hasNotices);
  myIniting = true;  // Choosing the tab here mustn't call Init again.
  myToggleGroups->SetCurrentSelect((myIsNotice ? myNoticePageTab : myCelPageTab).get());
  myIniting = false;
  MakeButtons(myIsNotice ? notices : events);
  SelectPage();
}

void CelebrationTotalPanel::MakeButtons(const CelebrationTotalController::Controllers& events) {
  PageBtn::Action select{this, &CelebrationTotalPanel::OnPageBtnClick};

  // The old buttons go back into their pools.
  myNoticePageBtnPool.CacheAllGetItems();
  myNoticePageBtns.clear();
  myCelPageBtnPool.CacheAllGetItems();
  myCelPageBtns.clear();
  myNoticePanel->node->SetActive(false);
  for (auto& heading : myHeadings) heading->Destroy();
  myHeadings.clear();

  if (myIsNotice) {
    for (auto& notice : NoticeManager::Instance()->GetValidLobbyNotice()) {
      auto& button = *myNoticePageBtnPool.GetItem();
      myNoticePageBtns[notice->Id] = &button;
      button.node->SetSiblingIndex(0);  // The latest notice stands at the top.
      button.InitNotice(notice->Id, TextOrItself(notice->Title), select);
      button.ShowNewFlag(NoticeManager::IsNewNotice(notice->Id));
    }
  }

  Text group;
  for (auto& event : events) {
    if (Text next = GroupOf(*event->myInfo); next != group) {
      group = next;
      AddHeading(group);
    }
    auto& button = *myCelPageBtnPool.GetItem();
    myCelPageBtns[event->myCelebrationId] = &button;
    button.node->SetAsLastSibling();
    button.InitCel(event->myCelebrationId, TextOrItself(event->myInfo->Name), event->myRedTriggers, select);
    button.ShowNewFlag(CelebrationTotalController::Instance()->ShouldShowNewFlagOnPageBtn(event->myCelebrationId));
  }
  for (auto& [id, page] : myCelPanels)
    if (!myCelPageBtns.contains(id)) page->node->SetActive(false);
}

Text CelebrationTotalPanel::GroupOf(const CelebrationInfo& event) const {
  Text key;
  for (auto& [firstOrder, heading] : myGroups)  // ascending, so that the last group that fits counts
    if (event.DisplayOrder >= firstOrder) key = heading;
  return key;
}

void CelebrationTotalPanel::AddHeading(const Text& key) {
  auto* heading = myGroupHeading->Copy(myBtnScroll->Content().get());
  heading->SetAsLastSibling();
  LabelOf(heading).text = LanguageManager::GetText(key);
  myHeadings.push_back(heading);
}

// Shows the page that was asked for, else the one that the player has looked at last in this tab, else that of the
// button that was made first. Among notices that is the oldest one, at the bottom.
void CelebrationTotalPanel::SelectPage() {
  auto button = myCelPageBtns.Get(SwitchToCelebrationId);
  if (button) SwitchToCelebrationId = 0;
  if (!button && myIsNotice) button = myNoticePageBtns.Get(myLastSelectNoticeId);
  if (!button) button = myCelPageBtns.Get(myIsNotice ? myLastSelectNoticeCelId : myLastSelectCelId);
  for (auto* buttons : {&myNoticePageBtns, &myCelPageBtns})
    if (!button && !buttons->empty()) button = buttons->begin()->second;
  if (!button) return;
  OnPageBtnClick(*button);
  ScrollTo(*button);
}

void CelebrationTotalPanel::SwitchTo(int32_t celId) {
  auto cel = CelebrationManager::GetInfo(celId);
  if (!cel) return;
  if (cel->IsNotice != myIsNotice) Init(cel->IsNotice);
  if (auto button = myCelPageBtns.Get(celId)) {
    button->ClickByScript();
    ScrollTo(*button);
  }
}

// Scrolls the list just far enough that the whole button is in sight.
void CelebrationTotalPanel::ScrollTo(PageBtn& button) {
  Layout::RebuildNow(myBtnScroll->node);
  auto& list = *myBtnScroll->Content()->rect;
  float viewHeight = myBtnScroll->Viewport()->rect->Height();
  float halfButton = button.node->rect->Height() / 2;
  float buttonFromTop = -button.node->LocalPosition().y;
  // How far the list may be scrolled: at one end the button touches the lower edge of the view, at the other the upper
  // one.
  float nearest = std::max(buttonFromTop + halfButton - viewHeight, 0.f);
  float farthest = std::min(buttonFromTop - halfButton, list.Height() - viewHeight);
  list.SetPosition({list.Position().x, std::max(nearest, std::min(list.Position().y, farthest))});
}

void CelebrationTotalPanel::OnPageBtnClick(PageBtn& button) {
  for (auto* buttons : {&myNoticePageBtns, &myCelPageBtns})
    for (auto& [id, other] : *buttons) other->SetActive(other == &button);
  for (auto& [id, page] : myCelPanels)
    if (id != button.myCelId) page->node->SetActive(false);
  myNoticePanel->node->SetActive(false);
  button.ShowNewFlag(false);

  // Remembered for SelectPage: the last page of each tab.
  if (myIsNotice) {
    myLastSelectNoticeId = button.myNoticeId;
    myLastSelectNoticeCelId = button.myCelId;
  } else {
    myLastSelectCelId = button.myCelId;
  }

  // The tab of notices also lists some events, so the button tells what its page is. A page that fails must not keep
  // SelectPage from scrolling the list to its button.
  Guard([&] {
    if (button.IsNotice)
      ShowNoticePage(button.myNoticeId);
    else
      ShowCelPage(button.myCelId);
  });
}

void CelebrationTotalPanel::ShowNoticePage(int32_t noticeId) {
  NoticeManager::Instance()->CancelNewFlag(noticeId);
  auto notice = NoticeManager::Instance()->GetLobbyNotice(noticeId);
  if (!notice) return LogUtils::Warn("the notice {} is gone", noticeId);
  myNoticePanel->node->SetActive(true);
  myNoticePanel->Init(TextOrItself(notice->Title), TextOrItself(notice->Content));
}

void CelebrationTotalPanel::ShowCelPage(int32_t celId) {
  CelebrationTotalController::Instance()->CancelNewFlag(celId);
  auto page = myCelPanels.Get(celId);
  if (!page) {
    auto& name = CelebrationManager::GetInfo(celId)->Prefab;
    auto shape = ResourceManager::LoadPrefab("NewUI/Celebration/" + name);
    if (!shape || !shape->Root()->Get<CelebrationPanelBase>()) return LogUtils::Error("{}...load failed!", name);
    page = myCelPanels[celId] = shape->Copy(myPanelSlot.get())->Get<CelebrationPanelBase>();
    page->SetCelId(celId);  // The template is switched off, so the page's Enabled comes later and finds the event.
    ScrollRectFrameAdjuster::AddBelow(*page->node);  // Its lists ask for more frames while they move.
  }
  page->node->SetActive(true);
  page->Refresh();
}

// ---- texts of times

static Text ActiveTime(DateTime start, DateTime end) {
  Text format = LanguageManager::GetText("celebration_active_time_format");
  return LanguageManager::GetText("celebration_active_time", start.ToString(format), end.ToString(format));
}

// Shows from when until when the running event of a type lasts.
class CelebrationActiveTimeText : public Component {
  void Started() override;
  Weak<Label> myTimeText;
  CelebrationType myCeleType{};

 public:
  COMPONENT(CelebrationActiveTimeText, Component, myTimeText, myCeleType)
};
REGISTER_COMPONENT(CelebrationActiveTimeText)

void CelebrationActiveTimeText::Started() {
  auto cel = CelebrationManager::FindActiveCelebration(Celebration_Common::Now(), myCeleType);
  myTimeText->text = cel ? ActiveTime(cel->StartTime, cel->EndTime) : "";
}

// The same for events of players who have come back: they begin on the day of the return.
class CelebrationReturnActiveTimeText : public PlayerUIBase {
  void HandlePlayerUpdate() override;
  Weak<Label> myTimeText;
  CelebrationType myCeleType{};

 public:
  COMPONENT(CelebrationReturnActiveTimeText, PlayerUIBase, myTimeText, myCeleType)
};
REGISTER_COMPONENT(CelebrationReturnActiveTimeText)

void CelebrationReturnActiveTimeText::HandlePlayerUpdate() {
  DateTime start = Celebration_Common::ToLocal({Me().LastLongReturnTime});
  // Only these two types end some days after the return. For the others the text tells the time from then until now.
  DateTime end = Celebration_Common::ToLocal(DateTime::Now());
  if (myCeleType == CelebrationType::ReturnSignIn || myCeleType == CelebrationType::ReturnTask)
    end = start.AddDays(Const::RETURN_ACTIVITY_LAST_DAYS);
  myTimeText->text = ActiveTime(start, end);
}
