#include "teams/screens/team_hall.h"

#include "account/me.h"
#include "account/screens/player_icon.h"
#include "core/string_util.h"
#include "core/to_number.h"
#include "model/game_info.h"
#include "model/game_manager.h"
#include "progression/player_rank_manager.h"
#include "progression/screens/rank_setter.h"
#include "protocol/err_code.h"
#include "protocol/player_text.h"
#include "teams/game_lists.h"
#include "teams/screens/game_cards.h"
#include "teams/screens/invitations.h"
#include "teams/screens/team_panel.h"
#include "teams/team.h"
#include "teams/team_requests.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/gray_ui.h"
#include "ui/lists/scroll_grid.h"
#include "ui/parts.h"
#include "ui/widgets/script_data.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(TeamFilterPanelItem)
REGISTER_COMPONENT(TeamFilterPanel)
REGISTER_COMPONENT(TeamListPanelItem)
REGISTER_COMPONENT(TeamHallPanel)
REGISTER_COMPONENT(TeamPublishSettingSelectGrade)
REGISTER_COMPONENT(TeamPublishSettingPanel)

static Text KeyOf(std::string_view name, const Player& player) { return Format("{0}_{1}", name, player.Id); }

// ---- the filter

TeamFilterSetting::Setting TeamFilterSetting::mySetting;

template <class T>
static void Store(std::string_view name, const List<T>& list) {
  List<int32_t> numbers;
  for (T item : list) numbers.push_back(static_cast<int32_t>(item));
  KeyValueStore::SetText(KeyOf(name, Me()), UIUtils::ListToString(numbers, ","));
}

// False if nothing was stored.
template <class T>
static bool Restore(std::string_view name, List<T>& list) {
  Text stored = KeyValueStore::GetText(KeyOf(name, Me()));
  list.clear();
  for (auto& piece : StringUtil::ExplodeString(stored, ","))
    if (auto number = ToNumber<int32_t>(piece)) list.push_back(static_cast<T>(*number));
  return !stored.empty();
}

void TeamFilterSetting::SaveSetting() {
  Store("teamfilter1", mySetting.typeList);
  Store("teamfilter2", mySetting.classIdList);
  KeyValueStore::Save();
}

bool TeamFilterSetting::ReadSetting2() {
  bool hasTypes = Restore("teamfilter1", mySetting.typeList);
  return Restore("teamfilter2", mySetting.classIdList) && hasTypes;
}

bool TeamFilterPanelItem::IsOn() const { return myToggle->IsOn(); }
void TeamFilterPanelItem::SetOn(bool on) { myToggle->SetOn(on); }

void TeamFilterPanelItem::Created() {
  UGUIEventListener::Get(*myMask).onClick.Add(this, [this](Node&) { OnClick(*this); });
}

// All games that can be played in one of these ways, each once, without the training for beginners.
List<int32_t> TeamFilterPanel::CalcValidGameClassIds(const List<GameListType>& gameListTypes) {
  List<int32_t> valid = Empty;
  for (auto type : gameListTypes) {
    for (int32_t id : GameListManager::GetGameListConfig(type)->GameList) {
      if (auto info = GameManager::GetGameInfo(id);
          info && info->GameType != GameType::TrainingNovice && !valid.contains(id))
        valid.push_back(id);
    }
  }
  return valid;
}

void TeamFilterPanel::Created() { myOKBtn->OnClick.Add(this, &TeamFilterPanel::OnOKBtnClick); }

void TeamFilterPanel::Init(const List<GameListType>& gameListTypes) {
  myGameListTypes = gameListTypes;
  if (myItems1.empty()) MakeRows();
  mySetting = TeamFilterSetting::mySetting;
  RefreshList1();  // the ways to play
  RefreshValidGameClassIds();
  RefreshList2();  // the games that can be played in the chosen ways
}

// The first row of each list stands for all. Its own kind or game is never used.
void TeamFilterPanel::MakeRows() {
  auto types = myGameListTypes;
  types.insert(types.begin(), GameListType::Ranking);
  UIUtils::FillList(*myGameListTypePrefab, types, [&](TeamFilterPanelItem& row, GameListType type) {
    bool all = myItems1.empty();
    row.GameListType = type;
    row.myText->text = all ? LanguageManager::GetText("GameLisType.All") : LanguageManager::GetEnumName(type);
    row.OnClick = {this, &TeamFilterPanel::OnToggleClick1};
    myItems1.push_back(&row);
  });
  auto games = CalcValidGameClassIds(myGameListTypes);
  games.insert(games.begin(), 0);
  UIUtils::FillList(*myGameClassIdPrefab, games, [&](TeamFilterPanelItem& row, int32_t id) {
    bool all = myItems2.empty();
    row.GameClassId = id;
    // The blanks make room for the game's icon.
    row.myText->text = all ? LanguageManager::GetText("GameClassId.All") : Text("          " + GameName(id));
    Parts::Show(row.myGameIcon, !all);
    if (!all) row.myGameIcon->Init(id);
    row.OnClick = {this, &TeamFilterPanel::OnToggleClick2};
    myItems2.push_back(&row);
  });
}

// A row of the filter was tapped. The row "all" (`isAll`) chooses everything, or if it was on nothing; any other row
// switches `value`.
template <class T>
static void Flip(List<T>& chosen, const List<T>& all, T value, bool isAll, bool wasOn) {
  if (isAll)
    chosen = wasOn ? List<T>(Empty) : all;
  else if (!chosen.Remove(value))
    chosen.push_back(value);
}

void TeamFilterPanel::OnToggleClick1(TeamFilterPanelItem& item) {
  Flip(mySetting.typeList, myGameListTypes, item.GameListType, myItems1[0] == &item, item.IsOn());
  RefreshList1();  // the ways to play
  RefreshValidGameClassIds();
  RefreshList2();  // the games that can be played in the chosen ways
}

void TeamFilterPanel::OnToggleClick2(TeamFilterPanelItem& item) {
  Flip(mySetting.classIdList, validGameClassIds, item.GameClassId, myItems2[0] == &item, item.IsOn());
  RefreshList2();
}

void TeamFilterPanel::RefreshList1() {
  // The first row stands for all kinds.
  auto& chosen = mySetting.typeList;
  for (auto& item : myItems1)
    item->SetOn(item == myItems1[0] ? chosen.size() == myGameListTypes.size() : chosen.contains(item->GameListType));
}

// The ways to play were chosen anew. Games that can't be played in any of them are no longer chosen either.
void TeamFilterPanel::RefreshValidGameClassIds() {
  validGameClassIds = CalcValidGameClassIds(mySetting.typeList);
  for (int32_t id : List(mySetting.classIdList))
    if (!validGameClassIds.contains(id)) mySetting.classIdList.Remove(id);
}

// The first row stands for all games.
void TeamFilterPanel::RefreshList2() {
  auto& chosen = mySetting.classIdList;
  for (auto& item : myItems2) {
    bool all = item == myItems2[0];
    Parts::Show(item, all ? !validGameClassIds.empty() : validGameClassIds.contains(item->GameClassId));
    item->SetOn(all ? chosen.size() == validGameClassIds.size() : chosen.contains(item->GameClassId));
  }
}

void TeamFilterPanel::OnOKBtnClick() {
  if (mySetting.classIdList.empty()) return MessageDialog::Popup(ErrCode::TEAM_NO_SELECT_GAME_CLASS_ID);
  TeamFilterSetting::mySetting = mySetting;
  TeamFilterSetting::SaveSetting();
  Prompts::CloseWindowOf(*this);
  OnSave();
}

// ---- the hall

void TeamListPanelItem::Created() { myJoinBtn->OnClick.Add(this, &TeamListPanelItem::JoinBtnClickHandler); }

// The team's details are on their way. Until then its row is empty.
void TeamListPanelItem::InitNoData(int32_t teamId) {
  UpdateTime = TimeManager::GetDateTime();
  myTeamId = teamId;
  myInfo = nullptr;
  Parts::Show(myObjs, false);
}

void TeamListPanelItem::Init(const Ref<TeamPublishInfoClient>& info) {
  UpdateTime = TimeManager::GetDateTime();
  myTeamId = info->TeamId;
  myInfo = info;
  Parts::Show(myObjs, true);
  myTeamName->text = PlayerText::CleanName(info->Name);
  myMemberCount->text = Format("{0}/{1}", info->PlayerCount, info->MaxPlayerCount);
  myRankSetter->SetRank(info->LeaderRank, Me().Season);  // The leader is online, so his rank is of the same season.
  Parts::Show(myMale, info->LeaderGender == GenderType::Male);
  Parts::Show(myFemale, info->LeaderGender == GenderType::Female);
  myLeaderName->text = PlayerText::CleanName(info->LeaderName);
  myLeaderIcon->Fill(info->LeaderId, info->LeaderIcon);
  myGameListType->text = LanguageManager::GetEnumName(info->GameListType);
  myGameIcon->Init(info->GameClassId);
  myGameName->text = GameName(info->GameClassId);
  myGameImage->Init(info->GameClassId);
  Parts::Show(myPrivateLiveObj, info->IsPrivateLive);
  myPrivateLiveCount->text = Format("{0}/{1}", info->AudienceCount, info->MaxAudienceCount);
}

void TeamListPanelItem::JoinBtnClickHandler() {
  if (!myInfo) return;
  // When the player leaves that team, he comes back to the hall.
  auto joined = [] {
    if (auto panel = ShowJoinedTeam()) panel->myOpenTeamHallPanelOnClose = true;
  };
  // The row may show another team by the time of the player's answer.
  ConfirmTeamChange(myInfo->TeamId, /*inviterId=*/0, [=, id = myInfo->TeamId, faction = myInfo->Faction] {
    OperPlayerTeamJoin::DoOperation(id, faction, /*condition=*/nullptr, joined);
  });
}

void TeamHallPanel::Created() {
  myScrollGrid->OnFillItem.Add(this, &TeamHallPanel::OnFillItem);
  myScrollGrid->Init(*myItemPrefab, /*count=*/0);
  myFilterBtn->OnClick.Add(this, &TeamHallPanel::OnFilterBtnClick);
  myQuickJoinBtn->OnClick.Add(this, &TeamHallPanel::OnQuickJoinBtnClick);
  // Each new hall begins with all teams, as ReadSetting never finds a choice.
  if (TeamFilterSetting::ReadSetting()) return;
  TeamFilterSetting::mySetting = {myFilterGameListTypes, TeamFilterPanel::CalcValidGameClassIds(myFilterGameListTypes)};
  TeamFilterSetting::SaveSetting();
}

// What was known of the teams is old by now, so the list is fetched anew.
void TeamHallPanel::Enabled() {
  myScrollGrid->SetMyCount(0);
  myDict.clear();
  myTeamIds.clear();
  OnFilterChanged();
}

// Tells above the list what the filter lets through: the ways to play, and "all" games or the icons of those chosen.
void TeamHallPanel::RefreshFilterDisplay() {
  auto& filter = TeamFilterSetting::mySetting;
  Text all = LanguageManager::GetText("all");
  List<Text> types;
  for (auto type : filter.typeList) types.push_back(LanguageManager::GetEnumName(type));
  bool allTypes = types.size() == myFilterGameListTypes.size();
  bool allGames = filter.classIdList.size() == TeamFilterPanel::CalcValidGameClassIds(filter.typeList).size();
  myGameIconsParent->SetActive(!allGames);
  if (!allGames) {
    // The first child is the hidden template of all others.
    UIUtils::FillList(*myGameIconsParent->Children().at(0)->Get<GameIcon>(), filter.classIdList,
                      [](GameIcon& icon, int32_t id) { icon.Init(id); });
  }
  myFilterStr->text = LanguageManager::GetText(
      "TeamFilterString", allTypes ? all : StringUtil::ImplodeString(types, "/"), allGames ? all : Text(Empty));
}

// Fetches the ids of all teams that pass the filter.
void TeamHallPanel::UpdateWhole() {
  auto& filter = TeamFilterSetting::mySetting;
  OperPlayerTeamGetPublishTeamIds::DoOperation(filter.typeList, filter.classIdList, {this, &TeamHallPanel::ShowIds});
}

void TeamHallPanel::ShowIds(const List<int32_t>& teamIds) {
  auto before = std::exchange(myTeamIds, teamIds);
  // Both calls have OnFillItem fill the rows in view anew.
  if (before.size() != teamIds.size())
    myScrollGrid->SetMyCount(teamIds.Count());
  else if (before != teamIds)
    myScrollGrid->RefreshGrid();
  myEmptyIcon->SetActive(teamIds.empty());
}

// A row comes into view. If its team isn't known yet, it is fetched together with the next ones of the list.
void TeamHallPanel::OnFillItem(int index, Node& row) {
  constexpr size_t kBatch = 10;
  auto& item = *row.Get<TeamListPanelItem>();
  int32_t id = myTeamIds[index];
  if (auto info = myDict.Get(id)) return item.Init(info);
  item.InitNoData(id);
  if (waiting.contains(id)) return;

  List<int32_t> batch;
  for (int next = index; next < myTeamIds.Count() && batch.size() < kBatch; ++next) {
    int32_t nextId = myTeamIds[next];
    if (!waiting.contains(nextId) && !myDict.contains(nextId)) batch.push_back(nextId);
  }
  UpdateSub(batch);
}

List<TeamListPanelItem*> TeamHallPanel::VisibleRows() const {
  List<TeamListPanelItem*> rows;
  for (auto& [index, row] : myScrollGrid->GetVisibleItems()) rows.push_back(row->Get<TeamListPanelItem>().get());
  return rows;
}

// Fetches the details of these teams, and shows them in the rows that are in view.
void TeamHallPanel::UpdateSub(const List<int32_t>& list) {
  for (int32_t id : list) waiting.Add(id);
  auto answered = [this, list] {
    for (int32_t id : list) waiting.erase(id);
  };
  auto show = [this, answered](const TeamPublishInfoResponse& rep) {
    answered();
    for (auto& info : rep.List) {
      myDict[info->TeamId] = info;
      for (auto* row : VisibleRows())
        if (row->myTeamId == info->TeamId) row->Init(info);
    }
  };
  OperPlayerTeamGetPublishData::DoOperation(list, {this, show}, {this, answered});
}

// Each second the rows in view that are older than three seconds are fetched anew, and every five seconds the list of
// ids.
Routine TeamHallPanel::LoopUpdate() {
  constexpr int64_t kRowAge = 3000;  // ms
  constexpr int kTicksToIds = 5;
  for (int tick = 1;; ++tick) {
    co_await Seconds(1);
    List<int32_t> old;
    for (auto* row : VisibleRows()) {
      if (row->UpdateTime && row->UpdateTime->AddMilliseconds(kRowAge) <= TimeManager::GetDateTime())
        old.push_back(row->myTeamId);
    }
    if (!old.empty()) UpdateSub(old);
    if (tick % kTicksToIds != 0) continue;
    if (!old.empty()) co_await Seconds(0.5);  // not both requests at once
    UpdateWhole();
  }
}

void TeamHallPanel::OnFilterBtnClick() {
  auto filter = WindowManager::Open<TeamFilterPanel>(WindowName::TEAM_FILTER_PANEL);
  filter->OnSave = {this, &TeamHallPanel::OnFilterChanged};
  filter->Init(myFilterGameListTypes);
}

void TeamHallPanel::OnFilterChanged() {
  RefreshFilterDisplay();
  UpdateWhole();              // fetches the list of teams
  Run(myLoop, LoopUpdate());  // from its start, so that the list is fetched again only after five seconds
}

// The server puts the player into any team that passes the filter: -1 leaves the choice to it.
void TeamHallPanel::OnQuickJoinBtnClick() {
  auto condition = New<TeamPlayerGetPublishDataRequest>();
  condition->GameListTypes = TeamFilterSetting::mySetting.typeList;
  condition->GameClassIds = TeamFilterSetting::mySetting.classIdList;
  constexpr int32_t kAnyTeam = -1;
  ConfirmTeamChange(kAnyTeam, /*inviterId=*/0, [condition] {
    OperPlayerTeamJoin::DoOperation(kAnyTeam, kAnyFaction, condition, [] { ShowJoinedTeam(); });
  });
}

// ---- publishing

void TeamPublishSettingSelectGrade::Created() {
  List<int32_t> grades;
  for (int32_t grade = 1; grade <= PlayerRankManager::MaxGrade; ++grade) grades.push_back(grade);
  // The grid's first child is the template of a grade.
  UIUtils::FillList(*myGrid->Children().at(0)->Get<ScriptData>(), grades, [&](ScriptData& parts, int32_t grade) {
    myDatas.push_back(
        {parts.node, parts.Get("Light"), parts.Get("Button")->Get<Button>(), parts.Get("GrayUI")->Get<GrayUI>()});
    parts.Get("RankSetter")->Get<RankSetter>()->SetGrade(grade);
    myDatas.back().button->OnClick.Add(this, [this, grade] { OnClickGrade(grade); });
  });
}

// Grade 1 is the first of myDatas. The chosen one shines, and is larger than the others.
void TeamPublishSettingSelectGrade::SelectGrade(int32_t grade) {
  myGrade = grade;
  for (int32_t i = 0; i < myDatas.Count(); ++i) {
    float scale = i + 1 == grade ? 1.6f : 1;
    myDatas[i].trans->SetLocalScale({scale, scale, 1});
    myDatas[i].light->SetActive(i + 1 == grade);
  }
}

// Grades below this one can't be chosen.
void TeamPublishSettingSelectGrade::SetMinGrade(int32_t grade) {
  for (int32_t i = 0; i < myDatas.Count(); ++i) {
    myDatas[i].grayUI->SetGray(i + 1 < grade);
    myDatas[i].button->interactable = i + 1 >= grade;
  }
}

Text TeamPublishSettingPanel::GetTeamPublishName(const Player& player) {
  Text name = KeyValueStore::GetText(KeyOf("teampublishname", player));
  return name.empty() ? LanguageManager::GetText("TeamPublishInitName", player.Name) : name;
}

bool TeamPublishSettingPanel::GetIsPublishToGuild(const Player& player) {
  return KeyValueStore::GetInt(KeyOf("teampublishguild", player)) == 1;
}

void TeamPublishSettingPanel::GetGrades(const Player& player, int32_t& min, int32_t& max) {
  int32_t own = PlayerRankManager::CalcGradeByRank(player.Rank), top = PlayerRankManager::MaxGrade;
  auto stored = [&](std::string_view name, int32_t otherwise) {
    int32_t grade = KeyValueStore::GetInt(KeyOf(name, player));
    return grade < 1 || grade > top ? otherwise : grade;
  };
  // Until the player chooses, his team is open from one grade below his own to one above it.
  min = stored("mingrade", own >= 2 ? own - 1 : own);
  max = std::max(stored("maxgrade", own < top ? own + 1 : own), min);
}

void TeamPublishSettingPanel::SaveTeamPublishName(const Player& player, const Text& name) {
  KeyValueStore::SetText(KeyOf("teampublishname", player), name);
  KeyValueStore::Save();
}

void TeamPublishSettingPanel::SaveIsPublishToGuild(const Player& player, bool toGuild) {
  KeyValueStore::SetInt(KeyOf("teampublishguild", player), toGuild);
  KeyValueStore::Save();
}

void TeamPublishSettingPanel::SaveGrades(const Player& player, int32_t min, int32_t max) {
  KeyValueStore::SetInt(KeyOf("mingrade", player), min);
  KeyValueStore::SetInt(KeyOf("maxgrade", player), max);
  KeyValueStore::Save();
}

void TeamPublishSettingPanel::Created() {
  myPublishBtn->OnClick.Add(this, &TeamPublishSettingPanel::OnPublishClick);
  UGUIEventListener::Get(*myWorldMask).onClick.Add(this, [this](Node&) { Choose(TeamPublishType::World); });
  UGUIEventListener::Get(*myGuildMask).onClick.Add(this, [this](Node&) { Choose(TeamPublishType::Guild); });
  mySelectMinGrade->OnClickGrade = {this, &TeamPublishSettingPanel::ChooseMinGrade};
  mySelectMaxGrade->OnClickGrade = {mySelectMaxGrade.get(), &TeamPublishSettingSelectGrade::SelectGrade};
}

void TeamPublishSettingPanel::Init(const Team& team) {
  auto& player = Me();
  initName = GetTeamPublishName(player);
  myTeamNameInput->SetText(initName);
  bool canPublishWorld = team.GameType != GameListType::Guild;  // Only members of the guild can join its team.
  bool canPublishGuild = player.GuildId >= 1;
  myPublishBtn->interactable = canPublishWorld || canPublishGuild;
  // A guild's team is led by somebody who has lost his guild.
  if (!myPublishBtn->interactable) return LogUtils::Error("!canPublishWorld && !canPublishGuild");
  Parts::Show(List{myWorldToggle, myGuildToggle}, canPublishWorld && canPublishGuild);
  bool toGuild = canPublishGuild && (!canPublishWorld || GetIsPublishToGuild(player));
  Choose(toGuild ? TeamPublishType::Guild : TeamPublishType::World);
  int32_t min, max;
  GetGrades(player, min, max);
  mySelectMaxGrade->SelectGrade(max);
  ChooseMinGrade(min);  // This one second, as it may raise the highest grade.
}

void TeamPublishSettingPanel::Choose(TeamPublishType type) {
  myPublishType = type;
  myWorldToggle->SetOn(type == TeamPublishType::World);
  myGuildToggle->SetOn(type == TeamPublishType::Guild);
}

// The highest grade moves up if the lowest one would lie above it.
void TeamPublishSettingPanel::ChooseMinGrade(int32_t grade) {
  mySelectMinGrade->SelectGrade(grade);
  mySelectMaxGrade->SetMinGrade(grade);
  if (mySelectMaxGrade->myGrade < grade) mySelectMaxGrade->SelectGrade(grade);
}

void TeamPublishSettingPanel::OnPublishClick() {
  Text name = PlayerText::Trim(myTeamNameInput->GetText());
  bool isNewName = name != initName;  // The proposed one isn't stored, as it has the player's name, which may change.
  bool toGuild = myPublishType == TeamPublishType::Guild;
  int32_t min = mySelectMinGrade->myGrade, max = mySelectMaxGrade->myGrade;
  // Made before the request, so that a late reply doesn't close the window if the player has opened it anew meanwhile.
  auto closeWindow = Prompts::WindowCloser(*this);
  auto published = [=] {
    auto& player = Me();
    Prompts::Tell("TeamPublishSuccess");
    if (auto team = MeManager::MainTeam(); team && toGuild) AnnounceToGuild(*team);
    if (isNewName) SaveTeamPublishName(player, name);
    SaveIsPublishToGuild(player, toGuild);
    SaveGrades(player, min, max);
    closeWindow();
  };
  myRequest.Run([&] { OperPlayerTeamPublish::DoOperation(myPublishType, name, min, max, {this, published}); });
}
