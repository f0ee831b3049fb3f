#pragma once
// The window of all events and notices: a button for each at its side, and the page of the chosen one.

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
  void SetActive(bool active);  // chosen
  void ShowNewFlag(bool b);     // unless its red point shows
  void ClickByScript();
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
  Map<Text, Text> myIcons;  // sprites by the template of the event's page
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
  static inline int32_t SwitchToCelebrationId = 0;  // its page is chosen as soon as it has a button
  void Init(bool showNotice);
  void SwitchTo(int32_t celId);

  void Created() override;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(CelebrationTotalPanel, Component, myPanelSlot, myCelPageBtnPool, myNoticePageBtnPool, myNoticePanel,
            myToggleGroups, myCelPageTab, myNoticePageTab, myCelPageRedPoint, myNoticePageRedPoint, myBtnScroll)

 private:
  using PageBtn = CelebrationTotalPanelPageBtn;
  using PageBtns = Map<int32_t, Weak<PageBtn>>;
  void MakeButtons(const CelebrationTotalController::Controllers& events);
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
  Map<int32_t, Weak<CelebrationPanelBase>> myCelPanels;
  PageBtns myCelPageBtns, myNoticePageBtns;
  int32_t myLastSelectCelId = 0, myLastSelectNoticeId = 0, myLastSelectNoticeCelId = 0;
  bool myIsNotice = false, myIniting = false;
};
