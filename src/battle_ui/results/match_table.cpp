#include "battle_ui/results/match_table.h"

#include "account/me.h"
#include "account/screens/player_icon.h"
#include "battle_ui/hud_utils.h"
#include "model/game_complete.h"
#include "ui/layout/free_size.h"
#include "ui/lists/scroll_grid.h"

REGISTER_COMPONENT(CompleteDataItem)
REGISTER_COMPONENT(GameCompleteDataPanel)
REGISTER_COMPONENT(GameCompleteDataPanelWrap)

using Result = GameCompleteManager;

static bool IsOwn(const CharacterCompleteInfo& info) { return info.PlayerId == Me().Id; }

void CompleteDataItem::Init(const CharacterCompleteInfo& info) {
  if (!myNameColor) myNameColor = myName->color;
  myName->text = info.Name;
  myName->color = IsOwn(info) ? mySelfNameColor : *myNameColor;
  if (myIcon) myIcon->Fill(info.PlayerId, info.Icon, /*characterIcon=*/{}, info.Name);
  myGender->sprite = myGenderList[info.Gender == GenderType::Male ? 0 : 1];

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
                 {myBallOlongCount, info.BallOlongCount}});  // own goals
  columns(info.GameType == GameType::TeamMine,
          {{myCoinCount, info.CoinCount}, {myTotalCoinCount, info.TotalCoinCount}});
  columns(info.GameType == GameType::TeamC4,
          {{myPlaceC4Count, info.PlaceC4Count}, {myDisposeC4Count, info.DisposeC4Count}});

  bool mvp = Result::Mvp.contains(info.PlayerId);
  myMvpScore->node->Parent()->SetActive(mvp);
  myScore->node->Parent()->SetActive(!mvp);
  ShowNumber(mvp ? myMvpScore : myScore, info.Score);
  if (myFreeSizeRow) myFreeSizeRow->ResizeTree();
}

void GameCompleteDataPanel::Created() {
  myWinScrollGrid->OnFillItem.Add(this,
                                  [this](int i, Node& row) { row.Get<CompleteDataItem>()->Init(*myWinCharacters[i]); });
  myLoseScrollGrid->OnFillItem.Add(
      this, [this](int i, Node& row) { row.Get<CompleteDataItem>()->Init(*myLoseCharacters[i]); });
}

// Fills the list of a side, and makes it high enough for `rowsInView`. If there are more, it scrolls, and the last row
// in view is cut in half to tell so. Returns its height.
static float Fill(ScrollGrid& grid, Node& prefab, List<Ref<CharacterCompleteInfo>>& side, int rowsInView) {
  constexpr float kRowHeight = 56;  // with the gap below the row
  constexpr float kFrame = 16;      // above and below all rows
  auto& list = *grid.MyScrollRect();
  bool hasMore = side.Count() > rowsInView;
  float height = kFrame + kRowHeight * (static_cast<float>(rowsInView) - (hasMore ? 0.5f : 0));
  list.node->rect->SetHeight(height);
  std::ranges::stable_sort(side, std::greater(), [](auto& player) { return player->Score; });
  grid.Init(prefab, side.Count());
  list.SetNormalizedPosition({0, 1});  // the top of the list
  list.vertical = hasMore;
  return height;
}

// Fills both lists. The second one follows the first, and the panel ends below the last.
void GameCompleteDataPanel::ShowRows() {
  constexpr int kMostRows = 8;   // the screen has no room for more
  constexpr float kGap = 14;     // between the lists
  constexpr float kMargin = 40;  // below the second list
  int own = myWinCharacters.Count();
  int rivals = myLoseCharacters.Count();
  // Half of the rows are for each side. What one of them doesn't need, the other one gets.
  int ownRows = std::min(own, std::max(kMostRows / 2, kMostRows - rivals));
  int rivalRows = std::min(rivals, kMostRows - ownRows);

  auto& ownList = *myWinScrollGrid->MyScrollRect()->node;
  auto& rivalList = *myLoseScrollGrid->MyScrollRect()->node;
  float top = -ownList.rect->Position().y;
  float bottom = top + Fill(*myWinScrollGrid, *myWinItemPrefab, myWinCharacters, ownRows);
  rivalList.SetActive(rivals > 0);  // Monsters have no rows.
  if (rivals > 0) {
    rivalList.rect->SetPosition({0, -bottom - kGap});
    bottom += kGap + Fill(*myLoseScrollGrid, *myLoseItemPrefab, myLoseCharacters, rivalRows);
  }
  ownList.Parent()->rect->SetHeight(bottom + kMargin);
}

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

  myWinCharacters.clear();
  myLoseCharacters.clear();
  for (auto& player : Result::EndCharacterList) {
    auto& side = player->Faction == own ? myWinCharacters : myLoseCharacters;
    side.push_back(player);
  }
  ShowRows();
  bool hasRivals = !myLoseCharacters.empty();  // Monsters have no score.
  Parts::Show(myWinScore, hasRivals);
  Parts::Show(myLoseScore, hasRivals);
}

void GameCompleteDataPanel::ShowOwnRow() {
  OnOpen();
  auto side = std::exchange(myWinCharacters, {});  // the player's side, even if it has lost
  for (auto& player : side)
    if (IsOwn(*player)) myWinCharacters.push_back(player);
  myLoseCharacters.clear();
  ShowRows();
  Parts::Show<Node>({myWinText, myLoseTextt, myWinScore->node, myLoseScore->node}, false);  // They compare two sides.
}

void GameCompleteDataPanelWrap::Started() { myPanel->ShowOwnRow(); }
void GameCompleteDataPanelWrap::OnOpen() { myPanel->ShowOwnRow(); }
