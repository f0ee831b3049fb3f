#include "spectating/screens/observe_hall.h"

#include "account/ask_again.h"
#include "account/me.h"
#include "engine/register_component.h"
#include "guilds/records.h"
#include "spectating/observe_requests.h"
#include "spectating/records.h"
#include "ui/controls/input_to_number.h"
#include "ui/controls/toggles.h"
#include "ui/dialogs/prompts.h"
#include "ui/lists/scroll_companions.h"
#include "ui/lists/scroll_grid.h"
#include "ui/parts.h"
#include "ui/widgets/script_data.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(ObserveHallPanel)
REGISTER_COMPONENT(ObserveHallPanel_Base)
REGISTER_COMPONENT(ObserveHallPanel_Me)

// ---- the window

void ObserveHallPanel::OpenLastPanel() {
  WindowManager::Open<ObserveHallPanel>(WindowName::OBSERVE_HALL_PANEL)->SwitchToLastPanel();
}

void ObserveHallPanel::Created() {
  myToggleGroup->myToggleChangedEvent.Add(this, [this](Node* toggle) {
    if (toggle) {
      sLastPanelName = toggle->name;  // OpenLastPanel shows this page again.
      ShowPage(toggle);
    }
  });
}

void ObserveHallPanel::Started() {
  myGMBtn->SetActive(Me().IsGM);
  ShowPage(myToggleGroup->CurrentSelect());
}

void ObserveHallPanel::SwitchToLastPanel() {
  auto toggle = sLastPanelName.empty() ? nullptr : myToggleGroup->node->Child(sLastPanelName);
  // The tab may have been chosen by one of the staff, who has logged out since. Other players can't open the staff's.
  bool mayOpen = toggle != myGMBtn.get() || Me().IsGM;
  if (toggle && mayOpen) myToggleGroup->SetCurrentSelect(toggle.get());
}

void ObserveHallPanel::ShowPage(Node* toggle) {
  for (size_t i = 0; i < myAllPanel.size(); ++i) myAllPanel[i]->SetActive(myAllPanelKeys[i] == toggle->name);
}

// ---- what all tabs do

void ObserveHallPanel_Base::Created() {
  // All tabs have the same list, from the template myCommon.
  auto& body = *UIUtils::Instantiate(*myCommon, *node, /*resize=*/true);
  body.SetSiblingIndex(0);                  // The tab's own parts lie over the list.
  ScrollRectFrameAdjuster::AddBelow(body);  // for smooth scrolling
  auto& parts = *body.Get<ScriptData>();
  myItemPrefab = parts.Get("prefab");
  myEmptyObject = parts.Get("empty");
  myScrollGrid = Ptr(parts.Get("scrollgrid"))->Get<ScrollGrid>();
  myScrollGrid->OnFillItem.Add(this, &ObserveHallPanel_Base::FillItem);
}

void ObserveHallPanel_Base::Enabled() {
  if (Repeats())  // The player's own matches and what the staff has found don't change by themselves.
    Run(KeepFresh());
  else
    Request();
}

Routine ObserveHallPanel_Base::KeepFresh() {
  constexpr double kInterval = 10;  // seconds
  for (;;) {
    Request();
    co_await Seconds(kInterval);
  }
}

void ObserveHallPanel_Base::SetLiveMatches(const LVGameInfoListResponse& rep) {
  myLiveList = rep.GameList;
  myLiveObserveCountList = rep.ObserveCountList;
  myLiveFriendList = rep.FriendList;
}

void ObserveHallPanel_Base::SetVideosAndShow(const LVGameInfoListResponse& rep) {
  myVideoList = rep.GameList;
  Refresh();
}

void ObserveHallPanel_Base::Refresh() {
  int total = myLiveList.Count() + myVideoList.Count();
  ShowEmpty(total == 0);
  myScrollGrid->Init(*myItemPrefab, total);
}

void ObserveHallPanel_Base::ShowEmpty(bool empty) { Parts::Show(myEmptyObject, empty); }

// The live matches come first, then the recorded ones.
void ObserveHallPanel_Base::FillItem(int index, Node& row) {
  auto& item = *row.Get<ObserveListPanelItem>();
  int videoIndex = index - myLiveList.Count();
  if (videoIndex >= 0) {
    // The live list may already be the new one while the grid still counts the old one. Then there is no such entry.
    if (myVideoList.HasIndex(videoIndex)) FillVideo(item, myVideoList[videoIndex]);
    return;
  }
  auto& match = myLiveList[index];
  // In these two lists the server names for each match whom to watch. In the others it is the match's main player.
  bool listNamesPlayer = Tab() == ObserveTab::Friend || Tab() == ObserveTab::GM;
  item.Init(*this, Tab(), match, /*isLive=*/true,
            myLiveObserveCountList.HasIndex(index) ? myLiveObserveCountList[index] : 0,
            listNamesPlayer && myLiveFriendList.HasIndex(index) ? myLiveFriendList[index]
                                                                : match->GetDefaultObservePlayerId());
}

void ObserveHallPanel_Base::FillVideo(ObserveListPanelItem& item, const Ref<LVGameInfo>& video) {
  item.Init(*this, Tab(), video, /*isLive=*/false, /*liveObserveCount=*/-1, /*liveObservePlayerId=*/-1);
}

// ---- the lists

class ObserveHallPanel_Recommend : public ObserveHallPanel_Base {
 public:
  void Created() override;
  COMPONENT(ObserveHallPanel_Recommend, ObserveHallPanel_Base, myQuestionMark)

 private:
  void Request() override;
  Weak<Button> myQuestionMark;
};

class ObserveHallPanel_Friend : public ObserveHallPanel_Base {
 public:
  COMPONENT(ObserveHallPanel_Friend, ObserveHallPanel_Base)

 private:
  ObserveTab Tab() const override { return ObserveTab::Friend; }
  bool ListsByPlayer() const override { return true; }
  void Request() override;
};

class ObserveHallPanel_Match : public ObserveHallPanel_Base {
 public:
  COMPONENT(ObserveHallPanel_Match, ObserveHallPanel_Base)

 private:
  ObserveTab Tab() const override { return ObserveTab::Match; }
  void Request() override;
};

class ObserveHallPanel_Best : public ObserveHallPanel_Base {
 public:
  COMPONENT(ObserveHallPanel_Best, ObserveHallPanel_Base)

 private:
  ObserveTab Tab() const override { return ObserveTab::Best; }
  void Request() override;
};

class ObserveHallPanel_Competition : public ObserveHallPanel_Base {
 public:
  COMPONENT(ObserveHallPanel_Competition, ObserveHallPanel_Base)

 private:
  ObserveTab Tab() const override { return ObserveTab::Competition; }
  void Request() override;
  void FillVideo(ObserveListPanelItem& item, const Ref<LVGameInfo>& video) override;
  void ShowVideos(const LVGameInfoListResponse& rep);
  Map<int64_t, Ref<CompVideoInfo>> myCompInfos;
};

REGISTER_COMPONENT(ObserveHallPanel_Recommend)
REGISTER_COMPONENT(ObserveHallPanel_Friend)
REGISTER_COMPONENT(ObserveHallPanel_Match)
REGISTER_COMPONENT(ObserveHallPanel_Best)
REGISTER_COMPONENT(ObserveHallPanel_Competition)

void ObserveHallPanel_Recommend::Created() {
  ObserveHallPanel_Base::Created();
  myQuestionMark->OnClick.Add(this, [] { WindowManager::Instance()->Popup(WindowName::OBSERVE_RECOMMEND_RULE_PANEL); });
}

void ObserveHallPanel_Recommend::Request() {
  auto then = [this](const LVGameInfoListResponse& rep) {
    SetLiveMatches(rep);  // They are shown together with the recorded ones.
    OperPlayerVideoGetList::GetRecommendVideoList({this, &ObserveHallPanel_Recommend::SetVideosAndShow});
  };
  OperPlayerGetLiveGameList::GetRecommendLiveList({this, then});
}

void ObserveHallPanel_Friend::Request() {
  OperPlayerGetLiveGameList::GetFriendLiveList({this, [this](const LVGameInfoListResponse& rep) {
                                                  SetLiveMatches(rep);
                                                  Refresh();
                                                }});
}

void ObserveHallPanel_Match::Request() {
  auto then = [this](const LVGameInfoListResponse& rep) {
    SetLiveMatches(rep);  // They are shown together with the recorded ones.
    OperPlayerVideoGetList::GetMatchVideoList({this, &ObserveHallPanel_Match::SetVideosAndShow});
  };
  OperPlayerGetLiveGameList::GetMatchLiveList({this, then});
}

void ObserveHallPanel_Best::Request() {
  OperPlayerVideoGetList::GetBestVideoList({this, &ObserveHallPanel_Best::SetVideosAndShow});
}

void ObserveHallPanel_Competition::Request() {
  OperPlayerVideoGetList::GetCompetitionVideoList({this, &ObserveHallPanel_Competition::ShowVideos});
}

// Shows the finals first, then the games before them.
void ObserveHallPanel_Competition::ShowVideos(const LVGameInfoListResponse& rep) {
  auto* tournament = dynamic_cast<const Competition_LVGameInfoListResponse*>(&rep);
  myCompInfos = tournament ? tournament->CompInfos : Empty;
  myVideoList = rep.GameList;
  std::ranges::stable_sort(myVideoList, {}, [this](auto& video) {
    auto compInfo = myCompInfos.Get(video->RowId);
    return compInfo ? compInfo->NodeLevel : INT32_MAX;  // 0 is the final.
  });
  Refresh();
}

void ObserveHallPanel_Competition::FillVideo(ObserveListPanelItem& item, const Ref<LVGameInfo>& video) {
  ObserveHallPanel_Base::FillVideo(item, video);
  if (auto compInfo = myCompInfos.Get(video->RowId)) item.InitCompetition(*compInfo);
}

void ObserveHallPanel_Me::Enabled() {
  AskAgainWhenBack(*this, &ObserveHallPanel_Me::UpdateItems);
  ObserveHallPanel_Base::Enabled();
}

void ObserveHallPanel_Me::UpdateItems() {
  OperPlayerVideoGetSelf::DoOperation({this, &ObserveHallPanel_Me::SetVideosAndShow});
}

// ---- the searches of the staff. The fields for what is searched are children of the button that searches.

ENUM(ObserveSearch, SearchVideoByGameId, SearchVideoByTime, SearchLiveByPlayerId, SearchLiveByGameId,
     ListAllLivesByPlayerId, ListAllLivesByGameId)

class ObserveHallPanel_GM : public ObserveHallPanel_Base {
 public:
  using Op = ObserveSearch;
  void Created() override;
  COMPONENT(ObserveHallPanel_GM, ObserveHallPanel_Base, myOpenSearchBtn, myCloseSearchBtn, mySearchNode,
            mySearchVideoByGameIdBtn, mySearchVideoByTimeBtn, mySearchLiveByPlayerIdBtn, mySearchLiveByGameIdBtn,
            myListAllLivesByPlayerIdBtn, myListAllLivesByGameIdBtn, myCountText, myPageNode, myPrevBtn, myPage,
            myNextBtn)

 private:
  ObserveTab Tab() const override { return ObserveTab::GM; }
  bool Repeats() const override { return false; }
  bool ListsByPlayer() const override { return myOp == Op::SearchLiveByPlayerId || myOp == Op::ListAllLivesByPlayerId; }
  void BeginSearch(Op op);  // Empties the lists. The caller then sends its request.
  void SearchById(Op op, const Button& button, const char* what);
  void SearchByTime();
  void ListPage(int32_t page);
  OperPlayerGetGameRecordFile::OnFound VideosCallback();
  OnGameList LiveMatchesCallback();
  void ShowFound(int count);

  Weak<Button> myOpenSearchBtn, myCloseSearchBtn, mySearchVideoByGameIdBtn, mySearchVideoByTimeBtn;
  Weak<Button> mySearchLiveByPlayerIdBtn, mySearchLiveByGameIdBtn, myListAllLivesByPlayerIdBtn;
  Weak<Button> myListAllLivesByGameIdBtn, myPrevBtn, myNextBtn;
  Weak<Node> mySearchNode, myPageNode;
  Weak<Label> myCountText, myPage;
  int32_t pageIndex = 0, totalPage = 0;
  Op myOp{};               // the last search
  CallbackOwner mySearch;  // owns its callbacks: a new search drops the replies to the one before
};
REGISTER_COMPONENT(ObserveHallPanel_GM)

// What stands in an input field of a search. These fields lie below the search's button.
static const Text& Typed(const Button& button, std::string_view field) {
  return button.node->Child(field)->Get<InputField>()->GetText();
}

void ObserveHallPanel_GM::Created() {
  using enum ObserveSearch;
  ObserveHallPanel_Base::Created();
  myOpenSearchBtn->OnClick.Add(this, [this] { mySearchNode->SetActive(true); });
  myCloseSearchBtn->OnClick.Add(this, [this] { mySearchNode->SetActive(false); });
  for (auto [button, op, what] : {std::tuple(mySearchVideoByGameIdBtn, SearchVideoByGameId, "GameId"),
                                  std::tuple(mySearchLiveByPlayerIdBtn, SearchLiveByPlayerId, "PlayerId"),
                                  std::tuple(mySearchLiveByGameIdBtn, SearchLiveByGameId, "GameId")})
    button->OnClick.Add(this, [=, this] { SearchById(op, *button, what); });
  mySearchVideoByTimeBtn->OnClick.Add(this, &ObserveHallPanel_GM::SearchByTime);
  myListAllLivesByPlayerIdBtn->OnClick.Add(this, [this] {
    BeginSearch(ListAllLivesByPlayerId);
    ListPage(0);
  });
  myListAllLivesByGameIdBtn->OnClick.Add(this, [this] {
    BeginSearch(ListAllLivesByGameId);
    ListPage(0);
  });
  myPrevBtn->OnClick.Add(this, [this] { ListPage(std::max(pageIndex, 1) - 1); });
  myNextBtn->OnClick.Add(this, [this] { ListPage(std::max(0, std::min(pageIndex + 1, totalPage - 1))); });
  myPageNode->SetActive(false);
}

void ObserveHallPanel_GM::BeginSearch(Op op) {
  myOp = op;
  mySearch.DropCallbacks();
  myPageNode->SetActive(false);
  myLiveList.clear();
  myVideoList.clear();
  Refresh();
}

void ObserveHallPanel_GM::SearchById(Op op, const Button& button, const char* what) {
  auto& typed = Typed(button, "Input1");
  auto id = InputToNumber<int32_t>(typed);
  if (!id) return Prompts::Tell(typed.empty() ? "{0} 不能为空" : "{0} 输入有误", what);  // "is missing", "is wrong"
  BeginSearch(op);
  if (op == Op::SearchVideoByGameId) OperPlayerGetGameRecordFile::SearchByGameId(*id, VideosCallback());
  if (op == Op::SearchLiveByPlayerId) OperPlayerSearchLive::SearchByPlayerId(*id, LiveMatchesCallback());
  if (op == Op::SearchLiveByGameId) OperPlayerSearchLive::SearchByGameId(*id, LiveMatchesCallback());
}

void ObserveHallPanel_GM::SearchByTime() {
  auto& form = *mySearchVideoByTimeBtn;
  using Request = OperPlayerGetGameRecordFile;
  auto from = Request::ReadHour(Typed(form, "Input1")), to = Request::ReadHour(Typed(form, "Input2"));
  if (!from || !to) return Prompts::Tell("时间格式错误");  // "The time is written wrongly."
  BeginSearch(Op::SearchVideoByTime);
  // Without a page number nothing is asked for, and the lists stay empty.
  if (auto page = InputToNumber<int32_t>(Typed(form, "Input3")))
    Request::SearchByTime(*from, *to, *page, VideosCallback());
}

// Both lists have all matches: the one by games has each match once, the one by players once for each of its players.
void ObserveHallPanel_GM::ListPage(int32_t page) {
  if (myOp == Op::ListAllLivesByGameId) return OperPlayerSearchLive::ListAllByGameId(page, LiveMatchesCallback());
  if (myOp == Op::ListAllLivesByPlayerId) return OperPlayerSearchLive::ListAllByPlayerId(page, LiveMatchesCallback());
  // Other searches have no pages, and so no buttons that lead here.
  MessageDialog::Popup("myOp == " + std::string(NameOf(myOp)));
}

OperPlayerGetGameRecordFile::OnFound ObserveHallPanel_GM::VideosCallback() {
  return {mySearch.NewOwner(), [this](const VideoSearchResponse& rep) {
            myVideoList = rep.List;
            ShowFound(rep.List.Count());
          }};
}

OnGameList ObserveHallPanel_GM::LiveMatchesCallback() {
  return {mySearch.NewOwner(), [this](const LVGameInfoListResponse& rep) {
            SetLiveMatches(rep);
            ShowFound(rep.GameList.Count());
            // Only the lists of all matches come in pages.
            if (myOp != Op::ListAllLivesByPlayerId && myOp != Op::ListAllLivesByGameId) return;
            pageIndex = ToNumber<uint16_t>(rep.ExtraDict.Get("PageIndex")).value_or(0);
            totalPage = ToNumber<uint16_t>(rep.ExtraDict.Get("TotalPage")).value_or(0);
            myPageNode->SetActive(totalPage >= 1);
            myPage->text = Format("{0}/{1}", pageIndex + 1, totalPage);
          }};
}

void ObserveHallPanel_GM::ShowFound(int count) {
  myCountText->text = ToText(count);
  Refresh();
  if (count == 0) return Prompts::Tell("没有数据");  // "Nothing was found." The form stays for the next try.
  mySearchNode->SetActive(false);
}
