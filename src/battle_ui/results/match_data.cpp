/*
 * Fills the tables of counts after a match, saves its record and takes a picture to share. When
 * the panel opens, it reads the finished result from GameCompleteManager, parts the players into
 * the player's own side and the rest, and sorts both lists. Its grids then call back with an
 * index, and the row writes the numbers of the player at that index. The two buttons work apart
 * from this: one passes on the match's id and fingerprint, the other cuts a piece out of the
 * screen and hands it to a preview.
 */
#include "battle_ui/results/match_data.h"

#include "account/me.h"
#include "account/screens/player_icon.h"
#include "analytics/records.h"
#include "battle_ui/hud_utils.h"
#include "engine/draw/screen.h"
#include "guilds/screens/waiting_bars.h"
#include "model/game_complete.h"
#include "spectating/observe_requests.h"
#include "sprays/screens/share_panels.h"
#include "teams/game_lists.h"
#include "ui/layout/free_size.h"
#include "ui/lists/scroll_grid.h"

REGISTER_COMPONENT(CompleteDataItem)
REGISTER_COMPONENT(GameCompleteDataPanel)
REGISTER_COMPONENT(GameCompleteDataPanelWrap)
REGISTER_COMPONENT(SaveRecordBtn)
REGISTER_COMPONENT(ShareMVPBtn)

using Result = GameCompleteManager;

static bool IsOwn(const CharacterCompleteInfo& info) { return info.PlayerId == Me().Id; }

// ---- the counts

void CompleteDataItem::Init(const CharacterCompleteInfo& info) {
  // Keeps the label's first colour before it is changed. Without this, a row filled again for
  // someone else could stay in the colour of the player's own name.
  if (!myNameColor) myNameColor = myName->color;
  myName->text = info.Name;
  myName->color = IsOwn(info) ? mySelfNameColor : *myNameColor;
  if (myIcon) myIcon->Fill(info.PlayerId, info.Icon, {}, info.Name);
  myGender->sprite = myGenderList[info.Gender == GenderType::Male ? 0 : 1];

  // Sets a group of cells to shown or hidden on every fill, so that a row used again keeps no
  // column from before. Hidden cells get their number too.
  auto columns = [](bool shown, std::initializer_list<std::pair<Weak<Label>, int32_t>> cells) {
    for (auto& [label, count] : cells) {
      Parts::Show(label, shown);
      ShowNumber(label, count);
    }
  };
  bool ball = info.GameType == GameType::TeamBall;
  columns(!ball, {{myKillCount, info.KillCount},
                  {myDieCount, info.DieCount},
                  {myHelpCount, info.HelpCount},
                  {myKillFriendCount, info.KillFriendCount}});
  columns(ball, {{myBallPointCount, info.BallPointCount},
                 {myBallAssistCount, info.BallAssistCount},
                 {myBallStealCount, info.BallStealCount},
                 {myBallOlongCount, info.BallOlongCount}});
  columns(info.GameType == GameType::TeamMine,
          {{myCoinCount, info.CoinCount}, {myTotalCoinCount, info.TotalCoinCount}});
  columns(info.GameType == GameType::TeamC4,
          {{myPlaceC4Count, info.PlaceC4Count}, {myDisposeC4Count, info.DisposeC4Count}});

  // The score has two cells, and just one of their parents is active after this.
  bool mvp = Result::Mvp.contains(info.PlayerId);
  myMvpScore->node->Parent()->SetActive(mvp);
  myScore->node->Parent()->SetActive(!mvp);
  ShowNumber(mvp ? myMvpScore : myScore, info.Score);
  if (myFreeSizeRow) myFreeSizeRow->ResizeTree();
}

void GameCompleteDataPanel::Created() {
  // The grid passes a row number only, and the handler looks it up in the member list at that
  // moment. So the list must have its final order and length before the grid is filled.
  myWinScrollGrid->OnFillItem.Add(this,
                                  [this](int i, Node& row) { row.Get<CompleteDataItem>()->Init(*myWinCharacters[i]); });
  myLoseScrollGrid->OnFillItem.Add(
      this, [this](int i, Node& row) { row.Get<CompleteDataItem>()->Init(*myLoseCharacters[i]); });
}

// Sorts the side in place, highest score first, and only then starts the grid, whose rows read the
// list by index. Equal scores keep their order from the result. Four players fit without
// scrolling, a fifth turns it on.
static void Fill(ScrollGrid& grid, Node& prefab, List<Ref<CharacterCompleteInfo>>& side) {
  constexpr int kRowsInView = 4;
  std::ranges::stable_sort(side, std::greater(), [](auto& one) { return one->Score; });
  grid.Init(prefab, side.Count());
  grid.MyScrollRect()->SetNormalizedPosition({0, 1});
  grid.MyScrollRect()->vertical = side.Count() > kRowsInView;
}

// Needs MeCharacter and CompleteGameInfo to be set. If the player is of faction 1 and the scores
// are 3 for faction 0 and 5 for faction 1, myWinScore gets 5 and myLoseScore 3.
void GameCompleteDataPanel::OnOpen() {
  int32_t own = Result::MeCharacter->Faction;
  Parts::Show(myWinText, Result::Win);
  Parts::Show(myLoseTextt, !Result::Win);
  for (auto& [faction, score] : Result::FactionScore) ShowNumber(faction == own ? myWinScore : myLoseScore, score);

  auto type = Result::CompleteGameInfo->GameType;
  Parts::Show(myCoinObjs, type == GameType::TeamMine);
  Parts::Show(myC4Objs, type == GameType::TeamC4);
  Parts::Show(myBallObjs, type == GameType::TeamBall);
  for (auto* headers : {&myKillObj, &myDieObj, &myAssitObj, &myKillFriendObj})
    Parts::Show(*headers, type != GameType::TeamBall);

  // The lists still hold the players of the last opening, who would otherwise appear twice.
  myWinCharacters.clear();
  myLoseCharacters.clear();
  for (auto& one : Result::EndCharacterList) (one->Faction == own ? myWinCharacters : myLoseCharacters).push_back(one);
  Fill(*myWinScrollGrid, *myWinItemPrefab, myWinCharacters);
  Fill(*myLoseScrollGrid, *myLoseItemPrefab, myLoseCharacters);
  bool rivals = !myLoseCharacters.empty();  // monsters have neither rows nor a score
  Parts::Show(myWinScore, rivals);
  Parts::Show(myLoseScore, rivals);
  myLoseScrollGrid->MyScrollRect()->node->SetActive(rivals);
}

// OnOpen must run first: it fills the lists and headers, and would show again what is hidden
// below.
void GameCompleteDataPanel::ShowOwnRow() {
  OnOpen();
  // The loop walks over the old list while the emptied member takes the player's own entry.
  for (auto& one : std::exchange(myWinCharacters, {}))
    if (IsOwn(*one)) myWinCharacters.push_back(one);
  Fill(*myWinScrollGrid, *myWinItemPrefab, myWinCharacters);
  Parts::Show<Node>({myWinText, myLoseTextt, myWinScore->node, myLoseScore->node}, false);  // these are of two sides
  myLoseScrollGrid->MyScrollRect()->node->SetActive(false);
}

// Each call builds the lists anew, so starting and opening in a row adds no second entry.
void GameCompleteDataPanelWrap::Started() { myPanel->ShowOwnRow(); }
void GameCompleteDataPanelWrap::OnOpen() { myPanel->ShowOwnRow(); }

// ---- the record

void SaveRecordBtn::Created() {
  auto list = GameListManager::GetGameListConfig(Result::GameListType);
  myBtn->OnClick.Add(this, &SaveRecordBtn::BtnClickHandler);
  // A list that isn't found hides the button as well.
  Parts::Show(myBtn, list && list->RecordGame);
}

void SaveRecordBtn::BtnClickHandler() {
  OperGaMaSaveGameRecordSelf::DoOperation(Result::GameId, Result::GameFingerprint, true, [] {
    MessageDialog::PopupEx(LanguageManager::GetText("save_record_success"));
  });
}

// ---- the picture

class ShareMVPPanel : public SharePreview {
 public:
  void Init(const Bitmap& picture);
  COMPONENT(ShareMVPPanel, SharePreview, myShareType)

 private:
  void Send(const Bitmap& picture) override;
  ShareType myShareType = ShareType::MVP;
};
REGISTER_COMPONENT(ShareMVPPanel)

void ShareMVPPanel::Init(const Bitmap& picture) {
  RenderPicture(*myRenderObj, 1280, 720).Get<RenderPlayerIdObj>()->Init(New<Texture>(picture), ShareType::MVP);
}

void ShareMVPPanel::Send(const Bitmap& picture) {
  SharePanel::Share(picture.Jpeg(), picture.Scaled(128, 128).Jpeg(), myShareType, "0");
}

void ShareMVPBtn::Created() {
  myBtn->OnClick.Add(this, [this] { Run(Capture()); });
}

// The largest such area that fits, but at most 1920 wide. A screen of 2400 by 1080 gives 1920 by
// 1080 at x 240, y 0. One of 1024 by 768 gives 1024 by 576 at x 0, y 96.
Rect ShareMVPBtn::CaptureArea(int screenWidth, int screenHeight) {
  int width = std::min({1920, screenWidth, screenHeight * 16 / 9}), height = width * 9 / 16;
  return {static_cast<float>((screenWidth - width) / 2), static_cast<float>((screenHeight - height) / 2),
          static_cast<float>(width), static_cast<float>(height)};
}

Routine ShareMVPBtn::Capture() {
  Parts::Show(myHideObjs, false);
  Parts::Show(TopWaitPanel::Instance(), false);
  // The nodes vanish from the screen only with the next drawn frame, so the screenshot has to wait
  // for it.
  co_await FrameDrawn();
  Rect area = CaptureArea(Screen::Width(), Screen::Height());
  auto picture = Screen::TakeScreenshot().Part(static_cast<int>(area.x), static_cast<int>(area.y),
                                               static_cast<int>(area.width), static_cast<int>(area.height));
  Parts::Show(myHideObjs, true);
  Parts::Show(TopWaitPanel::Instance(), true);
  WindowManager::Open<ShareMVPPanel>(myWindowName)->Init(picture);
}
