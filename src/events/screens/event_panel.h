#pragma once
// The window of all events and notices: a list of buttons at its side, in groups, and the page of the chosen one.

#include "engine/world.h"
#include "events/controllers.h"
#include "ui/lists/item_pool.h"

class Animator;
class Button;
class CelebrationPanelBase;
class Label;
class Picture;
class ScrollView;
class ToggleGroupDispatcher;

class CelebrationTotalPanelPageBtn : public Component {
 public:
  using Action = Callback<void(CelebrationTotalPanelPageBtn&)>;
  bool IsNotice = false;
  int32_t myCelId = 0, myNoticeId = 0;

  void InitCel(int32_t celId, const Text& title, const List<RedPointTrigger>& redTriggers, Action onClick);
  void InitNotice(int32_t noticeId, const Text& title, Action onClick);
  void SetActive(bool active);  // whether its page is the one that is shown
  void ShowNewFlag(bool b);     // Marks the page as new. While the button has a red point, the mark stays hidden.
  void ClickByScript();         // as if the player had pressed it
  void Created() override;
  COMPONENT(CelebrationTotalPanelPageBtn, Component, myTitles, myMRedMsg, myActiveObj, myDeactiveObj, myBtn, myNewFlag,
            myAnimator, myIcon, myIcons)

 private:
  void Fill(const Text& title, const List<RedPointTrigger>& redTriggers, Action onClick);
  List<Weak<Label>> myTitles;
  Weak<MultiRedPointMsg> myMRedMsg;
  List<Weak<Node>> myActiveObj, myDeactiveObj;
  Weak<Button> myBtn;
  Weak<Node> myNewFlag;
  Weak<Animator> myAnimator;
  Weak<Picture> myIcon;
  Map<Text, Text> myIcons;  // the button's picture by the template of the event's page
  Action OnClick;
  bool myChosen = false, myNewFlagShouldActive = false;
};
using CelPageBtnPool = ItemPool<CelebrationTotalPanelPageBtn>;

class NoticePagePanel : public Component {
 public:
  void Init(const Text& title, const Text& content);
  COMPONENT(NoticePagePanel, Component, myTitle, myContent, myScroll)

 private:
  Weak<Label> myTitle, myContent;
  Weak<ScrollView> myScroll;
};

class CelebrationTotalPanel : public SceneInstance<CelebrationTotalPanel> {
 public:
  // Event whose page is to be shown as soon as the list has a button for it; 0: none. Can be set before the window
  // opens.
  static inline int32_t SwitchToCelebrationId = 0;
  void Init(bool showNotice);    // Fills the list with the notices or with the events.
  void SwitchTo(int32_t celId);  // Shows that event's page, if it is listed.

  void Created() override;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(CelebrationTotalPanel, Component, myPanelSlot, myCelPageBtnPool, myNoticePageBtnPool, myNoticePanel,
            myToggleGroups, myCelPageTab, myNoticePageTab, myCelPageRedPoint, myNoticePageRedPoint, myBtnScroll,
            myGroupHeading, myGroups)

 private:
  using PageBtn = CelebrationTotalPanelPageBtn;
  using PageBtns = Map<int32_t, Weak<PageBtn>>;
  void MakeButtons(const CelebrationTotalController::Controllers& events);
  Text GroupOf(const CelebrationInfo& event) const;  // the key of the group's heading
  void AddHeading(const Text& key);
  void SelectPage();
  void OnPageBtnClick(PageBtn& button);
  void ShowCelPage(int32_t celId);
  void ShowNoticePage(int32_t noticeId);
  void ScrollTo(PageBtn& button);

  Weak<Node> myPanelSlot, myCelPageTab, myNoticePageTab;
  CelPageBtnPool myCelPageBtnPool, myNoticePageBtnPool;
  Weak<NoticePagePanel> myNoticePanel;
  Weak<ToggleGroupDispatcher> myToggleGroups;
  Weak<MultiRedPointMsg> myCelPageRedPoint, myNoticePageRedPoint;
  Weak<ScrollView> myBtnScroll;
  Weak<Node> myGroupHeading;    // template of a heading
  Map<int32_t, Text> myGroups;  // the headings' keys by the DisplayOrder with which each group begins, ascending
  List<Weak<Node>> myHeadings;  // those that are shown
  Map<int32_t, Weak<CelebrationPanelBase>> myCelPanels;
  PageBtns myCelPageBtns, myNoticePageBtns;
  int32_t myLastSelectCelId = 0;  // the last page in the tab of events
  // The last page in the tab of notices, which also lists some events: one of the two is 0.
  int32_t myLastSelectNoticeId = 0, myLastSelectNoticeCelId = 0;
  bool myIsNotice = false;  // The tab of notices is open.
  bool myIniting = false;   // Init chooses the tab.
};
