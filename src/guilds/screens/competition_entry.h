#pragma once

#include "guilds/competition.h"
#include "ui/controls/one_at_a_time.h"

class Button;

// The base of what shows how one tournament stands. It hears of that every second.
class CompetitionWatcher : public Component {
 public:
  void Enabled() override;
  COMPONENT(CompetitionWatcher, Component, myCompetitionId, myGameType, myTime)

 protected:
  virtual void Show(CompetitionStatusData) {}
  int32_t myCompetitionId = 0;
  Weak<Label> myGameType, myTime;

 private:
  Routine Watch();
};

// Where the player signs up, and waits with his team.
class CompetitionPreparePanel : public CompetitionWatcher {
 public:
  void Init(int32_t competitionId);
  void Refresh();
  void Created() override;
  COMPONENT(CompetitionPreparePanel, CompetitionWatcher, myTeamUI, myNoticeObj, myNoticeText, mySignUpBtn,
            myCancelSignUpBtn, myRuleBtn, mySignUpCount)

 private:
  void Show(CompetitionStatusData status) override;

  Weak<Node> myTeamUI, myNoticeObj;
  Weak<Label> myNoticeText, mySignUpCount;
  Weak<Button> mySignUpBtn, myCancelSignUpBtn, myRuleBtn;
  OneAtATime myRequest;
};
