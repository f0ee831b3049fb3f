/*
 * Shows broadcast texts for a moment, lets the player switch gender, and supplies a paging base
 * and a tab marker. The two message panels listen only while enabled and share one Show, which
 * restarts the fades. The gender box and the pager keep no link to them.
 */
#include "account/me.h"
#include "social/friends_manager.h"
#include "ui/effects/ugui_tweener.h"
#include "ui/parts.h"
#include "ui/windows/broadcast_manager.h"

// ---- short notices that fade in and out

class GameMsgPanel : public Component {
 public:
  void Show(const Text& msg);
  void Enabled() override { BroadcastManager::OnGameMsg.Add(this, &GameMsgPanel::Show); }
  void Disabled() override { BroadcastManager::OnGameMsg.RemoveAll(this); }
  COMPONENT(GameMsgPanel, Component, myContent, myMsgText, myFadein, myFadeout)

 private:
  Weak<Node> myContent;
  Weak<Label> myMsgText;
  Weak<UGUITweener> myFadein, myFadeout;
};

void GameMsgPanel::Show(const Text& msg) {
  myMsgText->text = msg;
  myContent->SetActive(true);
  myFadeout->SetOnFinished(this, [this] { myContent->SetActive(false); });
  // Both tweens are rewound, so a text that arrives during the fading of the last one gets its
  // full time.
  for (auto& fade : {myFadein, myFadeout}) {
    fade->ResetToBeginning();
    fade->PlayForward();
  }
}

class SystemMsgPanel : public GameMsgPanel {
 public:
  void HandleOnSystemMsg(const Text& msg, bool immediately);
  // The base's Enabled isn't called, so this panel doesn't take game messages as well.
  void Enabled() override { BroadcastManager::OnSystemMsg.Add(this, &SystemMsgPanel::HandleOnSystemMsg); }
  void Disabled() override { BroadcastManager::OnSystemMsg.RemoveAll(this); }
  COMPONENT(SystemMsgPanel, GameMsgPanel, myDelay)

 private:
  float myDelay = 0;  // within which only the newest counts
};

void SystemMsgPanel::HandleOnSystemMsg(const Text& msg, bool immediately) {
  // Drops the text still waiting, also when the new one is immediate. With a myDelay of 2, texts
  // at 0 s and 1 s give only the second, at 3 s.
  StopRoutines();
  immediately || myDelay <= 0 ? Show(msg) : After(myDelay, [this, msg] { Show(msg); });
}

// Offers the gender that the player doesn't have.
class ChooseSexBox : public Component {
 public:
  void Enabled() override;
  COMPONENT(ChooseSexBox, Component, myFemale, myMale, myCloseBtn)

 private:
  Weak<Button> myFemale, myMale, myCloseBtn;
};

void ChooseSexBox::Enabled() {
  for (auto [button, gender] : {std::pair(myFemale, GenderType::Female), std::pair(myMale, GenderType::Male)}) {
    Parts::Show(button, Me().Gender != gender);
    // Enabled runs at each opening; Add replaces this box's earlier listener, so one click changes
    // the gender once.
    button->OnClick.Add(this, [this, chosen = gender] {
      Me().ChangeGender(chosen);
      node->SetActive(false);
    });
  }
  myCloseBtn->OnClick.Add(this, [this] { node->SetActive(false); });
}

// The base of what is turned page by page.
class PageUI : public Component {
 public:
  // The page is stored before ShowPage runs, so GetPage is already right inside it. On page 3 of
  // 3, this shows page 3 again.
  void NextPage() { ShowPage(myPage = std::min(GetMaxPage(), myPage + 1)); }
  void PrevPage() { ShowPage(myPage = std::max(1, myPage - 1)); }
  int32_t GetPage() const { return myPage; }
  MESSAGES(NextPage, PrevPage)
  COMPONENT(PageUI, Component)

 protected:
  // Overrides must return at least 1, since pages count from 1 and NextPage takes the smaller
  // value.
  virtual int32_t GetMaxPage() const { return 1; }
  virtual void ShowPage(int32_t) {}

 private:
  int32_t myPage = 1;
};

// Tells scripts which list a tab is for.
class FriendStateToken : public Component {
 public:
  FriendState myState{};
  COMPONENT(FriendStateToken, Component, myState)
};

REGISTER_COMPONENT(GameMsgPanel)
REGISTER_COMPONENT(SystemMsgPanel)
REGISTER_COMPONENT(ChooseSexBox)
REGISTER_COMPONENT(PageUI)
REGISTER_COMPONENT(FriendStateToken)
