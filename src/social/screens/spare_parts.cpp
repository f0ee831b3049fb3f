// Parts of windows that the content no longer has. Templates and scripts can still use them.

#include "social/records.h"

// The base of what is turned page by page.
class PageUI : public Component {
 public:
  void NextPage() {
    myPage = std::min(GetMaxPage(), myPage + 1);
    ShowPage(myPage);
  }
  void PrevPage() {
    myPage = std::max(1, myPage - 1);
    ShowPage(myPage);
  }
  int32_t GetPage() const { return myPage; }
  MESSAGES(NextPage, PrevPage)
  COMPONENT(PageUI, Component)

 protected:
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

REGISTER_COMPONENT(PageUI)
REGISTER_COMPONENT(FriendStateToken)
