#pragma once
// Teams that look for players: the hall that lists them, its filter, and the dialog that publishes one's own.

#include "core/callback.h"
#include "engine/node.h"
#include "teams/records.h"
#include "ui/controls/single_request.h"

class Button;
class GameIcon;
class GameImage;
class GrayUI;
class InputField;
class Label;
class PlayerIcon;
class RankSetter;
class ScrollGrid;
class Toggle;
struct Player;

// Which teams the hall lists, by their way to play and their game. The choice is stored for each player; nevertheless a
// new hall begins with all teams, as ReadSetting never gives back what was stored.
struct TeamFilterSetting {
  struct Setting {
    List<GameListType> typeList;
    List<int32_t> classIdList;
  };
  static Setting mySetting;
  static void SaveSetting();
  static bool ReadSetting() { return false; }
  static bool ReadSetting2();  // Loads the stored choice into mySetting. False if it isn't complete.
};

class TeamFilterPanelItem : public Component {
 public:
  Callback<void(TeamFilterPanelItem&)> OnClick;
  ::GameListType GameListType{};
  int32_t GameClassId = 0;
  Weak<Label> myText;
  Weak<GameIcon> myGameIcon;
  bool IsOn() const;
  void SetOn(bool on);
  void Created() override;
  COMPONENT(TeamFilterPanelItem, Component, myToggle, myMask, myText, Optional, myGameIcon)

 private:
  Weak<Toggle> myToggle;  // only shows; the mask over it takes the taps
  Weak<Node> myMask;
};

class TeamFilterPanel : public Component {
 public:
  Callback<void()> OnSave;
  static List<int32_t> CalcValidGameClassIds(const List<GameListType>& gameListTypes);
  void Init(const List<GameListType>& gameListTypes);
  void Created() override;
  COMPONENT(TeamFilterPanel, Component, myOKBtn, myGameListTypePrefab, myGameClassIdPrefab)

 private:
  using Items = List<Weak<TeamFilterPanelItem>>;  // the first is that of "all"
  void MakeRows();
  void OnToggleClick1(TeamFilterPanelItem& item);
  void OnToggleClick2(TeamFilterPanelItem& item);
  void RefreshList1();
  void RefreshValidGameClassIds();
  void RefreshList2();
  void OnOKBtnClick();
  Weak<Button> myOKBtn;
  Weak<TeamFilterPanelItem> myGameListTypePrefab, myGameClassIdPrefab;
  List<GameListType> myGameListTypes;
  TeamFilterSetting::Setting mySetting;  // as it is being edited
  Items myItems1, myItems2;              // the rows of the ways to play, and those of the games
  List<int32_t> validGameClassIds;
};

class TeamListPanelItem : public Component {
 public:
  int32_t myTeamId = 0;
  std::optional<DateTime> UpdateTime;  // when the row was last filled or emptied; the hall asks anew for old ones
  void Init(const Ref<TeamPublishInfoClient>& info);
  void InitNoData(int32_t teamId);
  void Created() override;
  COMPONENT(TeamListPanelItem, Component, myTeamName, myMemberCount, myLeaderName, myGameListType, myGameName,
            myPrivateLiveCount, myJoinBtn, myRankSetter, myMale, myFemale, myLeaderIcon, myGameIcon, myGameImage,
            myObjs, myPrivateLiveObj)

 private:
  void JoinBtnClickHandler();
  Weak<Label> myTeamName, myMemberCount, myLeaderName, myGameListType, myGameName, myPrivateLiveCount;
  Weak<Button> myJoinBtn;
  Weak<RankSetter> myRankSetter;
  Weak<Node> myMale, myFemale;
  Weak<PlayerIcon> myLeaderIcon;
  Weak<GameIcon> myGameIcon;
  Weak<GameImage> myGameImage;
  List<Weak<Node>> myObjs, myPrivateLiveObj;
  Ref<TeamPublishInfoClient> myInfo;
};

// The list of published teams. The server doesn't tell it of changes: while it is shown it asks every few seconds for
// the teams' ids, and for the details of those rows that are in view.
class TeamHallPanel : public Component {
 public:
  void Created() override;
  void Enabled() override;
  COMPONENT(TeamHallPanel, Component, myScrollGrid, myItemPrefab, myEmptyIcon, myFilterBtn, myFilterStr,
            myGameIconsParent, myQuickJoinBtn, myFilterGameListTypes)

 private:
  void RefreshFilterDisplay();
  void UpdateWhole();
  void ShowIds(const List<int32_t>& teamIds);
  void UpdateSub(const List<int32_t>& list);
  Routine LoopUpdate();
  List<TeamListPanelItem*> VisibleRows() const;
  void OnFillItem(int index, Node& row);
  void OnFilterBtnClick();
  void OnFilterChanged();
  void OnQuickJoinBtnClick();
  Weak<ScrollGrid> myScrollGrid;
  Weak<Node> myItemPrefab, myEmptyIcon, myGameIconsParent;
  Weak<Button> myFilterBtn, myQuickJoinBtn;
  Weak<Label> myFilterStr;
  List<GameListType> myFilterGameListTypes;
  Map<int32_t, Ref<TeamPublishInfoClient>> myDict;
  List<int32_t> myTeamIds;
  Set<int32_t> waiting;  // ids of the teams whose details are on their way
  RoutineSlot myLoop;
};

// The row of rank grades, from which the lowest and the highest one for a published team are chosen.
class TeamPublishSettingSelectGrade : public Component {
 public:
  int32_t myGrade = 0;
  Callback<void(int32_t grade)> OnClickGrade;
  void SelectGrade(int32_t grade);
  void SetMinGrade(int32_t grade);
  void Created() override;
  COMPONENT(TeamPublishSettingSelectGrade, Component, myGrid)

 private:
  struct Data {
    Weak<Node> trans, light;
    Weak<Button> button;
    Weak<GrayUI> grayUI;
  };
  Weak<Node> myGrid;
  List<Data> myDatas;  // the first is that of grade 1
};

// The dialog that publishes the player's own team. It remembers his last choices on the device.
class TeamPublishSettingPanel : public Component {
 public:
  void Init(const Team& team);
  static Text GetTeamPublishName(const Player& player);
  static bool GetIsPublishToGuild(const Player& player);
  static void GetGrades(const Player& player, int32_t& min, int32_t& max);
  static void SaveTeamPublishName(const Player& player, const Text& name);
  static void SaveIsPublishToGuild(const Player& player, bool toGuild);
  static void SaveGrades(const Player& player, int32_t min, int32_t max);
  void Created() override;
  COMPONENT(TeamPublishSettingPanel, Component, myPublishBtn, myWorldToggle, myGuildToggle, myWorldMask, myGuildMask,
            myTeamNameInput, mySelectMinGrade, mySelectMaxGrade)

 private:
  void Choose(TeamPublishType type);
  void ChooseMinGrade(int32_t grade);
  void OnPublishClick();
  Weak<Button> myPublishBtn;
  Weak<Toggle> myWorldToggle, myGuildToggle;
  Weak<Node> myWorldMask, myGuildMask;
  Weak<InputField> myTeamNameInput;
  Weak<TeamPublishSettingSelectGrade> mySelectMinGrade, mySelectMaxGrade;
  Text initName;
  TeamPublishType myPublishType = TeamPublishType::World;
  SingleRequest myRequest;  // Until its reply has come, further taps send nothing.
};
