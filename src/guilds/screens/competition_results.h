#pragma once
// The windows that tell how a game of a tournament has ended, who its champions are, and whether a team gives up.

#include "guilds/competition.h"
#include "ui/controls/single_request.h"

class Button;
class CompetitionCharacterItem;
class CompetitionVoteItem;
class ModelView;
class PopupWindow;

// How the player's game has ended. His rewards are shown when this window closes.
class CompetitionResultPanel : public Component {
 public:
  void Init(const PlayerCompetitonResult& result, const List<Ref<ChestRewardData>>& rewardList);
  virtual Text Describe(const PlayerCompetitonResult&) const { return ""; }
  virtual bool IsWon() const { return true; }
  COMPONENT(CompetitionResultPanel, Component, myResultText, myHero)

 private:
  void ShowRewards(PopupWindow& closed);
  Weak<Label> myResultText;
  Weak<ModelView> myHero;  // the player's own
  List<Ref<ChestRewardData>> myRewards;
};

// The finalists with their heroes. Without a call of Init they are the last champions of its tournament.
class CompetitionResultUI : public Component {
 public:
  void Init(const List<int32_t>& players, const Map<int32_t, int32_t>& characters);
  void Created() override;
  void Enabled() override;
  COMPONENT(CompetitionResultUI, Component, myCompetitionId, myItem, Optional, myTrigger, myGameRecordBtn, myTopBtn,
            myGameType, myEmptyObj, myContent)

 private:
  void ShowTop(const Ref<CompGroupResult>& top);

  int32_t myCompetitionId = 0;
  Weak<CompetitionCharacterItem> myItem;
  Weak<Node> myTrigger, myEmptyObj, myContent;
  Weak<Button> myGameRecordBtn, myTopBtn;
  Weak<Label> myGameType;
};

// The team votes on giving up.
class CompetitionExitVotePanel : public Component {
 public:
  void Init(const Ref<CompGiveupVoteInfo>& info);
  void Created() override;
  void EachFrame() override;
  COMPONENT(CompetitionExitVotePanel, Component, myItem, myTime, myName, myAgreeBtn, myRefuseBtn)

 private:
  Weak<CompetitionVoteItem> myItem;
  Weak<Label> myTime, myName;
  Weak<Button> myAgreeBtn, myRefuseBtn;
  Ref<CompGiveupVoteInfo> myInfo;
  CallbackOwner myShown;    // the owner of callbacks about the vote that is shown now
  SingleRequest myRequest;  // Until its reply has come, further taps send nothing.
};
