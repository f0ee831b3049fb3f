#pragma once
// The windows that show how the teams of a tournament meet.

#include "guilds/competition.h"
#include "ui/controls/single_request.h"
#include "ui/lists/item_pool.h"

class Button;
class CompetitionGameVideoBtn;
class CompetitionGroupItem;
class CompetitionTeamUI;
class ImagePolyLine;
class PinchableScrollRect;

// One group as a tree, from the first games at the left to the winner. It asks the server for news every 5 seconds.
class CompetitionGroupPanel : public Component {
 public:
  void Init(int32_t compId, int32_t subCompId, int32_t level, int32_t index);
  void Created() override;
  void EachFrame() override;
  COMPONENT(CompetitionGroupPanel, Component, myTitle, myTeamUI, myScrollRect, myNodeSize, myPadding, myGroupItemPool,
            myPolyLinePool, myVideoBtnPool, myIndexBtn, myNormalLineWidth, myOutLineWidth, myNormalLineColor,
            myOutLineColor)

 private:
  int32_t EffectiveId() const;
  void Query(bool first);
  void Refresh(const Ref<CompetitionGroupResponse>& rep);
  void ShowOwnTeam();
  Text Title() const;
  void DrawMatchMap();
  Vector2 DrawNode(const CompNodeInfo& slot, int32_t level, float& leafY, Set<int64_t>& drawn);
  void DrawWatchButton(const CompNodeInfo& slot, CompGameStatus gameStatus, Vector2 position);
  void DrawLine(Vector2 start, Vector2 end, bool outLine);

  Weak<Label> myTitle;
  Weak<CompetitionTeamUI> myTeamUI;
  Weak<PinchableScrollRect> myScrollRect;
  Vector2 myNodeSize, myPadding;
  ItemPool<CompetitionGroupItem> myGroupItemPool;
  ItemPool<ImagePolyLine> myPolyLinePool;
  ItemPool<CompetitionGameVideoBtn> myVideoBtnPool;
  Weak<Button> myIndexBtn;
  float myNormalLineWidth = 4, myOutLineWidth = 8;
  Color myNormalLineColor, myOutLineColor;

  Ref<CompetitionGroupResponse> myReply;
  int32_t myCompId = 0, mySubCompId = 0, myLevel = 0, myIndex = 0;
  float myUpdateTime = 0;  // seconds since the last question to the server
  bool myPolls = false;    // False: its answer hasn't come yet, or nothing more is asked.
  CallbackOwner myShown;   // the owner of callbacks about the group that is shown now
};

class CompetitionIndexItem;
class PanelBtnBackItem;

// One group, with the groups whose winners come into it.
class CompetitionIndexPanel : public Component {
 public:
  void Init(int32_t competitionId, int32_t level, int32_t index);
  void Created() override;
  COMPONENT(CompetitionIndexPanel, Component, myTopItem, myItem, myGameBtn, myBackItem)

 private:
  void Show(const Ref<CompetitionIndexResponse>& rep, int32_t errCode);
  void OnItemClick(int32_t level, int32_t index);
  void OnBackClick();

  Weak<CompetitionIndexItem> myTopItem, myItem;
  Weak<Button> myGameBtn;
  Weak<PanelBtnBackItem> myBackItem;
  int32_t myCompId = 0, myLevel = 0, myIndex = 0;
  // The groups of the tournament that is shown. Competition() may get those of another one meanwhile.
  List<List<Ref<CompGroupBriefInfo>>> myGroups;
  CallbackOwner myShown;  // the owner of callbacks about the group that is shown now
};

// The button on a line of the tree. It shows the game that was played there, live or from its recording.
class CompetitionGameVideoBtn : public Component {
 public:
  static inline bool IsWatchingCompetitionVideoFromCompetition = false;
  bool isVideo = false;  // The game is over, and is shown from its recording.
  int32_t gameId = 0;    // of a live game
  int64_t rowId = 0;     // by which the server knows the recording
  void Created() override;
  COMPONENT(CompetitionGameVideoBtn, Component)

 private:
  void OnClick();
  SingleRequest myRequest;  // Until its reply has come, further taps send nothing.
};
