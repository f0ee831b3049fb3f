#pragma once
// The window in which the player signs up for a tournament and waits for it to begin.

#include "guilds/competition.h"
#include "ui/controls/single_request.h"

class Button;
class PanelTitleItem;

// The base of what shows how one tournament stands. Show() is called every second.
class CompetitionStatusView : public Component {
 public:
  void Enabled() override;
  COMPONENT(CompetitionStatusView, Component, myCompetitionId, myGameType, myTime)

 protected:
  virtual void Show(CompetitionStatusData) {}
  int32_t myCompetitionId = 0;
  Weak<Label> myGameType, myTime;

 private:
  Routine KeepUpdating();
};

// The window itself.
class CompetitionPreparePanel : public CompetitionStatusView {
 public:
  void Init(int32_t competitionId);
  void Refresh();
  void Created() override;
  COMPONENT(CompetitionPreparePanel, CompetitionStatusView, myTeamUI, myNoticeObj, myNoticeText, mySignUpBtn,
            myCancelSignUpBtn, myRuleBtn, mySignUpCount, mySecondsLeft, myTitleItem)

 private:
  void TeamChanged();
  void Show(CompetitionStatusData status) override;

  Weak<Node> myTeamUI, myNoticeObj;
  Weak<Label> myNoticeText, mySignUpCount, mySecondsLeft;
  Weak<PanelTitleItem> myTitleItem;
  Weak<Button> mySignUpBtn, myCancelSignUpBtn, myRuleBtn;
  SingleRequest myRequest;  // Until its reply has come, further taps send nothing.
};
