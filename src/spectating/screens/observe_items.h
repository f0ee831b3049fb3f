#pragma once
// A match in one of the hall's lists, live or recorded, with the button that plays it.

#include "core/callback.h"
#include "core/containers.h"
#include "engine/node.h"
#include "ui/controls/single_request.h"

class Button;
class GameImage;
class Label;
class ObserveHallPanel_Base;
class ObserveListPanelItemGuild;
class ObserveListPanelItemPlayer;
class ObserveListPanelItemPlayerList;
struct CompVideoInfo;
struct LVGameInfo;

ENUM(ObserveTab, Recommend, Friend, Match, Best, Competition, GM, Me)

class ObserveListPanelItem : public Component {
 public:
  // `liveObserveCount` is the number of spectators, `liveObservePlayerId` the player whom the camera will follow. Both
  // are -1 for a recorded match.
  void Init(const ObserveHallPanel_Base& panel, ObserveTab tab, const Ref<LVGameInfo>& info, bool isLive,
            int32_t liveObserveCount, int32_t liveObservePlayerId);
  void InitCompetition(const CompVideoInfo& compVideoInfo);  // Names the round of the cup in which it was played.
  const Ref<LVGameInfo>& GameInfo() const { return myGameInfo; }
  // Plays a recorded match that the session has entered by OperPlayerEnterVideo. Fetches its file if the device hasn't
  // it.
  static void DownloadAndPlay(const Ref<LVGameInfo>& lvGameInfo);

  void Created() override;
  void EachFrame() override;
  COMPONENT(ObserveListPanelItem, Component, myPlayBtn, myGameName, myLiveNode, myVideoNode, myTime, myObserveCount,
            myLikeCount, myRecommendNode, myRecommendTagsParent, myRecommendTagBg, myPlayers, myGameImage, myGuilds,
            myRowId, myPlayerLists, myDeleteBtn)

 private:
  void ShowTime(DateTime end);
  void ShowStaffText(bool byPlayer);
  void ShowWhoPlays(bool byPlayer);
  void ShowPlayer(size_t slot, int32_t playerId);
  void ShowTags();
  void ShowOpponents();
  void OnPlayClick();
  void EnterLocal();
  static void OnDownload(const Ref<LVGameInfo>& lvGameInfo, const std::string& data);
  static void Fail(std::string_view key);

  Weak<Button> myPlayBtn;
  Weak<Label> myGameName, myTime, myObserveCount, myLikeCount, myRowId;
  Weak<Node> myLiveNode, myVideoNode, myRecommendNode, myRecommendTagsParent, myRecommendTagBg, myDeleteBtn;
  List<Weak<ObserveListPanelItemPlayer>> myPlayers;
  List<Weak<ObserveListPanelItemGuild>> myGuilds;
  List<Weak<ObserveListPanelItemPlayerList>> myPlayerLists;
  Weak<GameImage> myGameImage;

  bool myIsLive = false, myIsLocal = false;
  Ref<LVGameInfo> myGameInfo;
  int32_t myLiveObservePlayerId = 0;
  int64_t myShownSeconds = -1;
  SingleRequest myRequest;  // Until its reply has come, further taps send nothing.
};
