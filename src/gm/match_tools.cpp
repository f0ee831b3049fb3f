// The staff's windows on running matches, on the nodes that run them, and on their stored records.

#include <filesystem>

#include "core/input_to_number.h"
#include "core/string_util.h"
#include "engine/files.h"
#include "gm/gm_requests.h"
#include "lobby/records.h"
#include "model/game_info.h"
#include "model/game_manager.h"
#include "spectating/game_playback_manager.h"
#include "spectating/observe_requests.h"
#include "spectating/records.h"
#include "sprays/oss_manager.h"
#include "teams/team_requests.h"
#include "ui/dialogs/confirm_panel.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/tween_kinds.h"
#include "ui/parts.h"

static void TellLines(List<Text> keys) {
  for (auto& key : keys) key = LanguageManager::GetText(key);
  MessageDialog::Popup(StringUtil::ImplodeString(keys, "\n"));
}

static void Watch(int32_t gameId, int32_t playerId) {
  OperPlayerObserveGame::DoOperation(
      gameId, playerId, [] { TellLines({"观战失败", "请检查游戏ID或玩家ID是否正确", "或者确认玩家是否在游戏中"}); });
}

static void DestroyGame(int32_t gameId, Callback<void()> done) {
  OperGMPlayerForceDestroyGame::DoOperation(
      gameId, std::move(done), [] { TellLines({"销毁失败", "请检查游戏ID是否正确", "或者确认游戏是否存在"}); });
}

static void OpenGameList(bool onlyTimeExceed);

template <class Row>
static void ScrollToTop(const Row& row) {
  row.node->template GetAbove<ScrollView>()->SetNormalizedPosition({0, 1});
}

// ---- who is in which match

class GMGameListItem : public Component {
 public:
  void Init(const LobbyInGamePlayerInfo& info, bool timeExceed);
  void Created() override;
  COMPONENT(GMGameListItem, Component, PlayerIdText, GameIdText, PlayerLevelText, PlayerRankText, PlayerNameText,
            PlayerGameText, PlayerGameTimeText, DestroyBtn)

 private:
  Weak<Label> PlayerIdText, GameIdText, PlayerLevelText, PlayerRankText, PlayerNameText, PlayerGameText,
      PlayerGameTimeText;
  Weak<Button> DestroyBtn;
  int32_t PlayerId = 0, GameId = 0;
  bool myOnlyTimeExceed = false;
};
REGISTER_COMPONENT(GMGameListItem)

void GMGameListItem::Created() {
  node->GetOrAdd<Button>()->OnClick.Add(this, [this] { Watch(GameId, PlayerId); });
  DestroyBtn->OnClick.Add(this,
                          [this] { DestroyGame(GameId, [exceeded = myOnlyTimeExceed] { OpenGameList(exceeded); }); });
}

void GMGameListItem::Init(const LobbyInGamePlayerInfo& info, bool timeExceed) {
  constexpr const char* GameStyleName[] = {"正常游戏", "第一局", "第二局", "第三局", "补偿局"};
  constexpr int32_t kTooLong = 1800;
  PlayerId = info.PlayerId;
  GameId = info.GameId;
  myOnlyTimeExceed = timeExceed;
  PlayerIdText->text = Format("Id:{0}", PlayerId);
  GameIdText->text = LanguageManager::GetText("游戏Id:{0}", GameId);
  PlayerLevelText->text = LanguageManager::GetText("等级:{0}", info.Level);
  PlayerRankText->text =
      LanguageManager::GetText("段位:{0}", LanguageManager::TextOrItself(Format("rank_{0}", info.Rank)));
  PlayerNameText->text = LanguageManager::GetText("昵称:{0}", info.Name);
  auto game = GameManager::GetGameInfo(info.GameClassId);
  auto style = static_cast<size_t>(info.Style);
  auto kind = info.GameType == GameListType::Ranking   ? "排位"
              : info.GameType == GameListType::Private ? "私人"
                                                       : "匹配";
  PlayerGameText->text =
      Format("{0}({1}{2} [{3}]", game ? LanguageManager::GetText(game->Name) : Format("{0}", info.GameClassId),
             LanguageManager::GetText(kind),
             style < std::size(GameStyleName) ? Format("{0})", LanguageManager::GetText(GameStyleName[style])) : "",
             info.PlayerCount);
  int32_t seconds = info.TimeElapsed > 0 ? int32_t(std::min(info.TimeElapsed, 1e9f)) : 0;
  PlayerGameTimeText->text = LanguageManager::GetText("时长:{0}:{1}", seconds / 60, seconds % 60);
  UIUtils::EnableButton(*DestroyBtn, seconds >= kTooLong);
}

class GMGameListPanel : public Component {
 public:
  void Init(const LobbyGameListResponse& response, bool onlyTimeExceed);
  void Created() override {
    myPreBtn->OnClick.Add(this, [this] { RequestPage(myPage - 1); });
    myNextBtn->OnClick.Add(this, [this] { RequestPage(myPage + 1); });
  }
  COMPONENT(GMGameListPanel, Component, GMGameListItemPrefab, myGameCount, myPlayerCount, myPrepareGameCount,
            myPreparePlayerCount, myPageText, myPreBtn, myNextBtn)

 private:
  void RequestPage(int32_t page) {
    if (page >= 0 && page < myTotalPage)
      OperPlayerRequestGameList::DoOperation(page, myOnlyTimeExceed, {this, &GMGameListPanel::Init});
  }
  Weak<GMGameListItem> GMGameListItemPrefab;
  Weak<Label> myGameCount, myPlayerCount, myPrepareGameCount, myPreparePlayerCount, myPageText;
  Weak<Button> myPreBtn, myNextBtn;
  int32_t myPage = 0, myTotalPage = 0;
  bool myOnlyTimeExceed = false;
};
REGISTER_COMPONENT(GMGameListPanel)

void GMGameListPanel::Init(const LobbyGameListResponse& response, bool onlyTimeExceed) {
  myPage = response.CurrentPage;
  myTotalPage = response.TotalPage;
  myOnlyTimeExceed = onlyTimeExceed;
  myPageText->text = Format("{0}/{1}", myPage + 1, myTotalPage);
  myGameCount->text = std::to_string(response.GameCount);
  myPlayerCount->text = std::to_string(response.PlayerCount);
  myPrepareGameCount->text = std::to_string(response.GameCount - response.GameStartCount);
  myPreparePlayerCount->text = std::to_string(response.PlayerCount - response.GameStartPlayerCount);
  UIUtils::FillList(*GMGameListItemPrefab, response.PlayerList,
                    [&](auto& row, auto& info) { row.Init(*info, onlyTimeExceed); });
  ScrollToTop(*GMGameListItemPrefab);
}

static void OpenGameList(bool onlyTimeExceed) {
  OperPlayerRequestGameList::DoOperation(
      0, onlyTimeExceed,
      [](const LobbyGameListResponse& rep, bool exceeded) {
        WindowManager::Open<GMGameListPanel>()->Init(rep, exceeded);
      },
      [](int32_t) { Prompts::Tell("获取玩家列表失败"); });
}

// ---- the nodes

class GMGaMaInfoListItem : public Component {
 public:
  void Init(const LobbyGameManagerInfo& info) {
    IpText->text = Format("Ip:{0}", info.Ip);
    PortText->text = Format("Port:{0}", info.Port);
    NodeIdText->text = Format("NodeId:{0}", info.NodeId);
    HandleText->text = Format("Handle:{0}", info.Handle);
    WeightText->text = Format("Weight:{0}", info.Weight);
    CountText->text = Format("Count:{0}", info.Count);
    CpuUsageText->text = Format("CpuUsage:{0}", info.CpuUsage);
  }
  COMPONENT(GMGaMaInfoListItem, Component, IpText, PortText, NodeIdText, HandleText, WeightText, CountText,
            CpuUsageText)

 private:
  Weak<Label> IpText, PortText, NodeIdText, HandleText, WeightText, CountText, CpuUsageText;
};
REGISTER_COMPONENT(GMGaMaInfoListItem)

class GMGaMaInfoListPanel : public Component {
 public:
  void Init(const LobbyGaMaInfoResponse& response) {
    UIUtils::FillList(*GMGaMaInfoListItemPrefab, response.InfoList, [](auto& row, auto& info) { row.Init(*info); });
    ScrollToTop(*GMGaMaInfoListItemPrefab);
  }
  void Created() override {
    myRefreshBtn->OnClick.Add(
        this, [this] { OperGMPlayerQueryLobbyGaMaInfo::DoOperation({this, &GMGaMaInfoListPanel::Init}); });
  }
  COMPONENT(GMGaMaInfoListPanel, Component, GMGaMaInfoListItemPrefab, myRefreshBtn)

 private:
  Weak<GMGaMaInfoListItem> GMGaMaInfoListItemPrefab;
  Weak<Button> myRefreshBtn;
};
REGISTER_COMPONENT(GMGaMaInfoListPanel)

// ---- the panel that leads to them

class GMPanel : public ConfirmPanel {
 public:
  void ConfirmBtnClickHandler() override;  // watches a match
  void Started() override;
  COMPONENT(GMPanel, ConfirmPanel, GameId, PlayerId, myDestroyBtn, myGameListBtn, myTimeExceedBtn, myGaMaInfoListBtn,
            myUpdateServerVersionBtn, myBlinkTweenGameId, myBlinkTweenPlayerId)

 private:
  void Blink() {
    myBlinkTweenGameId->BeginPlay();
    myBlinkTweenPlayerId->BeginPlay();
  }
  void AskToDestroy();
  static void UpdateVersion();
  Weak<InputField> GameId, PlayerId;
  Weak<Button> myDestroyBtn, myGameListBtn, myTimeExceedBtn, myGaMaInfoListBtn, myUpdateServerVersionBtn;
  Weak<UGUITweenController> myBlinkTweenGameId, myBlinkTweenPlayerId;
};
REGISTER_COMPONENT(GMPanel)

void GMPanel::Started() {
  myDestroyBtn->OnClick.Add(this, &GMPanel::AskToDestroy);
  myGameListBtn->OnClick.Add(this, [] { OpenGameList(false); });
  myTimeExceedBtn->OnClick.Add(this, [] { OpenGameList(true); });
  myGaMaInfoListBtn->OnClick.Add(this, [] {
    OperGMPlayerQueryLobbyGaMaInfo::DoOperation(
        [](const LobbyGaMaInfoResponse& rep) { WindowManager::Open<GMGaMaInfoListPanel>()->Init(rep); },
        [](int32_t errCode) { Prompts::Tell("获取玩家列表失败 err: {0}", errCode); });
  });
  myUpdateServerVersionBtn->OnClick.Add(
      this, [] { Prompts::Ask([] { UpdateVersion(); }, "确认服务器版本文件已更新，然后再进行本操作"); });
}

void GMPanel::ConfirmBtnClickHandler() {
  auto game = InputToNumber<int32_t>(GameId->GetText()), player = InputToNumber<int32_t>(PlayerId->GetText());
  game || player ? Watch(game.value_or(0), player.value_or(0)) : Blink();
}

void GMPanel::AskToDestroy() {
  auto game = InputToNumber<int32_t>(GameId->GetText());
  if (!game) return Blink();
  Prompts::Ask([=] { DestroyGame(*game, [] { Prompts::Tell("销毁成功"); }); },
               "确定要销毁游戏{0}吗？该行为不可撤销，请慎重！", *game);
}

void GMPanel::UpdateVersion() {
  OperGMPlayerUpdateServerVersion::DoOperation([](int32_t errCode, const Ref<IntArrayResponse>& rep) {
    if (errCode != 0) return Prompts::Tell("更新失败");
    Text text = LanguageManager::GetText("更新成功，节点：");
    for (int32_t id : rep->Val) text += std::to_string(id) + ",";
    MessageDialog::Popup(text);
  });
}

// ---- stored records

class GameRecordFileItem : public Component {
 public:
  void Init(const Ref<LVGameInfo>& info);
  void Created() override;
  COMPONENT(GameRecordFileItem, Component, myGameIdText, myFileSizeText, myFileNameText, myDownloadBtn, myPlaybackBtn)

 private:
  static std::filesystem::path LocalPathOf(const Text& fileName);
  static void OnDownload(const Text& filePath, const std::string& data);
  void ShowButtons();
  Weak<Label> myGameIdText, myFileSizeText, myFileNameText;
  Weak<Button> myDownloadBtn, myPlaybackBtn;
  Ref<LVGameInfo> myInfo;
};
REGISTER_COMPONENT(GameRecordFileItem)

// Empty for a name that would lead out of the data folder.
std::filesystem::path GameRecordFileItem::LocalPathOf(const Text& fileName) {
  std::filesystem::path name(fileName.c_str());
  if (name.empty() || name.has_root_path() || std::count(name.begin(), name.end(), "..") > 0) return {};
  return Files::DataFolder() / name;
}

void GameRecordFileItem::Created() {
  myDownloadBtn->OnClick.Add(this, [this] {
    if (LocalPathOf(myInfo->FileName).empty())
      return LogUtils::Error("File:{} is no name for a record", myInfo->FileName);
    auto keep = [row = Weak<GameRecordFileItem>(this)](auto& name, auto& data) {
      OnDownload(name, data);
      if (row) row->ShowButtons();
    };
    OSSManager::Instance()->GetRecordFile(myInfo->FileName, keep);
  });
  myPlaybackBtn->OnClick.Add(this, [this] {
    OperPlayerEnterVideo::EnterLocal(myInfo);
    GamePlaybackManager::Instance()->Playback(myInfo, LocalPathOf(myInfo->FileName));
  });
}

void GameRecordFileItem::Init(const Ref<LVGameInfo>& info) {
  myInfo = info;
  myGameIdText->text = std::to_string(info->GameId);
  myFileSizeText->text = Format("{0}Kb", info->FileSize / 1024);
  myFileNameText->text = info->FileName;
  ShowButtons();
}

void GameRecordFileItem::ShowButtons() {
  std::error_code error;
  bool stored = std::filesystem::exists(LocalPathOf(myInfo->FileName), error);
  Parts::Show(myDownloadBtn, !stored);
  Parts::Show(myPlaybackBtn, stored);
}

void GameRecordFileItem::OnDownload(const Text& filePath, const std::string& data) {
  auto copy = LocalPathOf(filePath);
  std::error_code error;
  if (std::filesystem::exists(copy, error)) return LogUtils::Error("File:{} already exists", filePath);
  std::filesystem::create_directories(copy.parent_path(), error);
  if (!Files::Write(copy, data)) LogUtils::Error("File:{} can't be written", filePath);
}

class GMGameRecordFilePanel : public Component {
 public:
  static constexpr int32_t CountPerPage = 100;
  void Created() override;
  COMPONENT(GMGameRecordFilePanel, Component, myInputField, myGameIdSearchBtn, myTimeInput1, myTimeInput2,
            myTimeSearchBtn, myItemPrefab, myCountText, myNextPageBtn, myPrePageBtn, myPageText)

 private:
  static constexpr const char* kTimeFormat = "yyyyMMddHH";
  static std::optional<int64_t> ReadTime(const Text& text);
  void SearchByTime(int32_t page);
  void Show(const VideoSearchResponse& rep);
  Weak<InputField> myInputField, myTimeInput1, myTimeInput2;
  Weak<Button> myGameIdSearchBtn, myTimeSearchBtn, myNextPageBtn, myPrePageBtn;
  Weak<GameRecordFileItem> myItemPrefab;
  Weak<Label> myCountText, myPageText;
  int32_t currentPage = 0;
};
REGISTER_COMPONENT(GMGameRecordFilePanel)

void GMGameRecordFilePanel::Created() {
  auto now = DateTime::Now().AddMilliseconds(DateTime::Now().LocalOffset());
  myTimeInput1->SetText(now.AddDays(-1).ToString(kTimeFormat));
  myTimeInput2->SetText(now.AddMilliseconds(3'600'000).ToString(kTimeFormat));
  myGameIdSearchBtn->OnClick.Add(this, [this] {
    if (auto id = InputToNumber<int32_t>(myInputField->GetText()))
      OperPlayerGetGameRecordFile::SearchByGameId(*id, {this, &GMGameRecordFilePanel::Show});
  });
  myTimeSearchBtn->OnClick.Add(this, [this] { SearchByTime(0); });
  myNextPageBtn->OnClick.Add(this, [this] { SearchByTime(currentPage + 1); });
  myPrePageBtn->OnClick.Add(this, [this] { SearchByTime(std::max(0, currentPage - 1)); });
}

// From the device's zone to UTC.
std::optional<int64_t> GMGameRecordFilePanel::ReadTime(const Text& text) {
  auto digits = ToNumber<int64_t>(text);
  if (text.size() != 10 || !digits || *digits < 1'000'000) return std::nullopt;
  try {
    auto time = DateTime::Of(*digits / 1'000'000, *digits / 10'000 % 100, *digits / 100 % 100, *digits % 100);
    if (time.ToString(kTimeFormat) == text) return time.TotalMilliseconds() - time.LocalOffset();
  } catch (const std::exception&) {  // no such day
  }
  return std::nullopt;
}

void GMGameRecordFilePanel::SearchByTime(int32_t page) {
  currentPage = page;
  auto firstTime = ReadTime(myTimeInput1->GetText()), secondTime = ReadTime(myTimeInput2->GetText());
  if (!firstTime || !secondTime) return Prompts::Tell("时间格式错误");
  OperPlayerGetGameRecordFile::SearchByTime(std::min(*firstTime, *secondTime), std::max(*firstTime, *secondTime), page,
                                            {this, &GMGameRecordFilePanel::Show});
}

void GMGameRecordFilePanel::Show(const VideoSearchResponse& rep) {
  myCountText->text = std::to_string(rep.Count);
  UIUtils::FillList(*myItemPrefab, rep.List, [](auto& row, auto& info) { row.Init(info); });
  bool paged = rep.Count > CountPerPage;
  Parts::Show(myNextPageBtn, paged);
  Parts::Show(myPrePageBtn, paged);
  Parts::Show(myPageText, paged);
  myPageText->text = Format("{0}/{1}", currentPage, (rep.Count - 1) / CountPerPage + 1);
}
