// The staff's windows on running matches, and on the servers' nodes that run them.

#include "core/string_util.h"
#include "gm/gm_requests.h"
#include "lobby/records.h"
#include "model/game_info.h"
#include "model/game_manager.h"
#include "protocol/player_text.h"
#include "spectating/observe_requests.h"
#include "teams/team_requests.h"
#include "ui/controls/input_to_number.h"
#include "ui/dialogs/confirm_panel.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/tween_kinds.h"

// Takes the list by value, because each key is overwritten with its translation before the lines
// are joined into one dialog.
static void TellLines(List<Text> keys) {
  for (auto& key : keys) key = LanguageManager::GetText(key);
  MessageDialog::Popup(StringUtil::ImplodeString(keys, "\n"));
}

// Only a failure is handled here. It can't tell which id was wrong, so the message lists what to
// check.
static void Watch(int32_t gameId, int32_t playerId) {
  OperPlayerObserveGame::DoOperation(
      gameId, playerId, [] { TellLines({"观战失败", "请检查游戏ID或玩家ID是否正确", "或者确认玩家是否在游戏中"}); });
}

// `done` runs only after the server has ended the match; a failure shows the dialog instead.
// Callers can therefore put their success message or a reload into it.
static void DestroyGame(int32_t gameId, Callback<void()> done) {
  OperGMPlayerForceDestroyGame::DoOperation(
      gameId, std::move(done), [] { TellLines({"销毁失败", "请检查游戏ID是否正确", "或者确认游戏是否存在"}); });
}

// Opens the list of running matches: all of them, or only those that last longer than they should.
static void OpenGameList(bool onlyTimeExceed);

// Any row of the list will do, as the scroll view is looked up among the nodes above it. In a
// normalized position, a y of 1 is the top and 0 the bottom.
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
  // The click handlers are added once and read these fields at the time of the click, so Init can
  // give the row another player without touching the handlers.
  int32_t PlayerId = 0, GameId = 0;
  bool myOnlyTimeExceed = false;
};
REGISTER_COMPONENT(GMGameListItem)

void GMGameListItem::Created() {
  node->GetOrAdd<Button>()->OnClick.Add(this, [this] { Watch(GameId, PlayerId); });
  // When the match is gone, the same list is opened anew.
  DestroyBtn->OnClick.Add(this,
                          [this] { DestroyGame(GameId, [exceeded = myOnlyTimeExceed] { OpenGameList(exceeded); }); });
}

// `timeExceed` says nothing about this match. It is the filter of the list that the row stands in,
// kept so that the same kind of list can be opened after a match is destroyed.
void GMGameListItem::Init(const LobbyInGamePlayerInfo& info, bool timeExceed) {
  // in the order of GameStyle
  constexpr const char* GameStyleName[] = {"正常游戏", "第一局", "第二局", "第三局", "补偿局"};
  constexpr int32_t kTooLong = 1800;  // seconds after which the staff may end a match
  PlayerId = info.PlayerId;
  GameId = info.GameId;
  myOnlyTimeExceed = timeExceed;
  PlayerIdText->text = Format("Id:{0}", PlayerId);
  GameIdText->text = LanguageManager::GetText("游戏Id:{0}", GameId);
  PlayerLevelText->text = LanguageManager::GetText("等级:{0}", info.Level);
  PlayerRankText->text =
      LanguageManager::GetText("段位:{0}", LanguageManager::TextOrItself(Format("rank_{0}", info.Rank)));
  PlayerNameText->text = LanguageManager::GetText("昵称:{0}", PlayerText::CleanName(info.Name));

  // A class that this build doesn't know gives no game info; its bare number is then shown as the
  // name.
  auto game = GameManager::GetGameInfo(info.GameClassId);
  Text gameName = game ? LanguageManager::GetText(game->Name) : ToText(info.GameClassId);
  // The fallback: every type other than the two below is shown as matched.
  auto* kind = "匹配";
  if (info.GameType == GameListType::Ranking) kind = "排位";
  if (info.GameType == GameListType::Private) kind = "私人";
  // As an unsigned number a negative style becomes huge, so the one comparison with the array's
  // size catches both ends. A style without a name adds nothing to the text.
  auto style = static_cast<size_t>(info.Style);
  Text styleName = style < std::size(GameStyleName) ? LanguageManager::GetText(GameStyleName[style]) : Text("");
  PlayerGameText->text =
      Format("{0}({1}{2}) [{3}]", gameName, LanguageManager::GetText(kind), styleName, info.PlayerCount);

  // The limit comes before the cast, since a float beyond the range of int32_t has no defined
  // result. Zero, negative times and NaN fail the comparison and give 0. An elapsed time of 1825.7
  // becomes 1825 and is shown as 30:25.
  int32_t seconds = info.TimeElapsed > 0 ? static_cast<int32_t>(std::min(info.TimeElapsed, 1e9f)) : 0;
  PlayerGameTimeText->text = LanguageManager::GetText("时长:{0}:{1}", seconds / 60, seconds % 60);
  // The button depends on the time alone, whichever list is open: 1799 seconds leave it disabled,
  // 1800 enable it.
  UIUtils::EnableButton(*DestroyBtn, seconds >= kTooLong);
}

// Shows one page of the running matches. The page buttons only send a request; its reply comes
// back to Init, which replaces the rows and the page numbers together. Pages count from 0 inside
// and from 1 on the label.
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
  // The buttons don't check the range themselves, so it is done here. On the only page, -1 and 1
  // are both turned away. If page 5 is shown and the list has shrunk to 3 pages, 4 may be asked
  // for, as it is less than 5, but 6 may not.
  void RequestPage(int32_t page) {
    // The list may have become shorter than the page that is shown. One can still go back.
    if (page >= 0 && (page < myPage || page < myTotalPage))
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
  // The page is taken from the reply and not from the request, so the label and the next step
  // start from what the server really sent.
  myPage = response.CurrentPage;
  myTotalPage = response.TotalPage;
  myOnlyTimeExceed = onlyTimeExceed;
  myPageText->text = Format("{0}/{1}", myPage + 1, myTotalPage);
  myGameCount->text = std::to_string(response.GameCount);
  myPlayerCount->text = std::to_string(response.PlayerCount);
  // The next two count the matches that have yet to begin, and their players.
  myPrepareGameCount->text = std::to_string(response.GameCount - response.GameStartCount);
  // With 40 players, 33 of them in matches that have begun, this shows 7.
  myPreparePlayerCount->text = std::to_string(response.PlayerCount - response.GameStartPlayerCount);
  UIUtils::FillList(*GMGameListItemPrefab, response.PlayerList,
                    [&](auto& row, auto& info) { row.Init(*info, onlyTimeExceed); });
  // Without this a new page would appear at the place to which the last one had been scrolled.
  ScrollToTop(*GMGameListItemPrefab);
}

// The window is opened by the reply, so a failure leaves no empty window behind, just a message.
// It starts at the first page each time, also when it is called after a match was destroyed from a
// later page.
static void OpenGameList(bool onlyTimeExceed) {
  constexpr int32_t kFirstPage = 0;
  OperPlayerRequestGameList::DoOperation(
      kFirstPage, onlyTimeExceed,
      [](const LobbyGameListResponse& rep, bool exceeded) {
        WindowManager::Open<GMGameListPanel>()->Init(rep, exceeded);
      },
      [](int32_t) { Prompts::Tell("获取玩家列表失败"); });
}

// ---- the nodes

class GMGaMaInfoListItem : public Component {
 public:
  // The captions are fixed texts that don't go through LanguageManager, unlike those of the match
  // rows.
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
  // Serves the reply that opened the window as well as each refresh.
  void Init(const LobbyGaMaInfoResponse& response) {
    UIUtils::FillList(*GMGaMaInfoListItemPrefab, response.InfoList, [](auto& row, auto& info) { row.Init(*info); });
    ScrollToTop(*GMGaMaInfoListItemPrefab);
  }
  void Created() override {
    // No failure callback is given, so after a failed refresh the old rows stay and nothing is
    // told.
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
  // Shows that at least one of the two ids must be typed.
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
  myGameListBtn->OnClick.Add(this, [] { OpenGameList(/*onlyTimeExceed=*/false); });
  myTimeExceedBtn->OnClick.Add(this, [] { OpenGameList(/*onlyTimeExceed=*/true); });
  myGaMaInfoListBtn->OnClick.Add(this, [] {
    // Here a failure is told with its code, as there is no window yet that could show anything.
    OperGMPlayerQueryLobbyGaMaInfo::DoOperation(
        [](const LobbyGaMaInfoResponse& rep) { WindowManager::Open<GMGaMaInfoListPanel>()->Init(rep); },
        [](int32_t errCode) { Prompts::Tell("获取玩家列表失败 err: {0}", errCode); });
  });
  // The question comes first, because the servers must already have the new file when the request
  // reaches them.
  myUpdateServerVersionBtn->OnClick.Add(
      this, [] { Prompts::Ask([] { UpdateVersion(); }, "确认服务器版本文件已更新，然后再进行本操作"); });
}

void GMPanel::ConfirmBtnClickHandler() {
  // Text that can't be read as a number gives no value. If only player 77 is typed, the call below
  // becomes Watch(0, 77).
  auto game = InputToNumber<int32_t>(GameId->GetText());
  auto player = InputToNumber<int32_t>(PlayerId->GetText());
  if (game || player)
    Watch(game.value_or(0), player.value_or(0));  // 0 leaves it open: one of the two is enough.
  else
    Blink();
}

// The id of the player plays no part here: a match can be destroyed only by its own id. Without
// one both fields blink, as they do for watching.
void GMPanel::AskToDestroy() {
  auto game = InputToNumber<int32_t>(GameId->GetText());
  if (!game) return Blink();
  // The id is copied into the question, so a later change of the field can't turn the confirmation
  // to another match. Success shows a short message; no list is opened as it is from a row.
  Prompts::Ask([=] { DestroyGame(*game, [] { Prompts::Tell("销毁成功"); }); },
               "确定要销毁游戏{0}吗？该行为不可撤销，请慎重！", *game);
}

// Has the servers read their file of versions again. The reply names the nodes that have done so.
void GMPanel::UpdateVersion() {
  OperGMPlayerUpdateServerVersion::DoOperation([](int32_t errCode, const Ref<IntArrayResponse>& rep) {
    // The reply is read only after this check.
    if (errCode != 0) return Prompts::Tell("更新失败");
    Text text = LanguageManager::GetText("更新成功，节点：");
    // Nodes 3 and 5 are listed as "3,5," behind the heading.
    for (int32_t id : rep->Val) text += std::to_string(id) + ",";
    MessageDialog::Popup(text);
  });
}
