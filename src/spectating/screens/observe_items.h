#pragma once
// One match in a list of the hall, live or recorded, and the road from there to watching it.

#include "core/callback.h"
#include "core/containers.h"
#include "engine/node.h"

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
  // The last two are -1 for a recorded match.
  void Init(const ObserveHallPanel_Base& panel, ObserveTab tab, const Ref<LVGameInfo>& info, bool isLive,
            int32_t liveObserveCount, int32_t liveObservePlayerId);
  void InitCompetition(const CompVideoInfo& compVideoInfo);
  const Ref<LVGameInfo>& GameInfo() const { return myGameInfo; }
  // Of one that the session has entered; its file is fetched unless the device has it.
  static void DownloadAndPlay(const Ref<LVGameInfo>& lvGameInfo);

  void Created() override;
  void EachFrame() override;
  COMPONENT(ObserveListPanelItem, Component, myPlayBtn, myGameName, myLiveNode, myVideoNode, myTime, myObserveCount,
            myLikeCount, myRecommendNode, myRecommendTagsParent, myRecommendTagBg, myPlayers, myGameImage, myGuilds,
            myRowId, myPlayerLists, myDeleteBtn)

 private:
  void ShowTime(DateTime end);
  void ShowStaffText(bool byPlayer);
  void ShowPlayer(size_t place, int32_t playerId);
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
};
