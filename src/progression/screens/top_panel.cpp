#include "progression/screens/top_panel.h"

#include "account/me.h"
#include "account/player_requests.h"
#include "account/screens/player_icon.h"
#include "collection/screens/item_parts.h"
#include "model/game_info.h"
#include "model/game_manager.h"
#include "progression/screens/rank_setter.h"
#include "protocol/player_text.h"
#include "social/friends_manager.h"
#include "social/relation_requests.h"
#include "ui/controls/toggles.h"
#include "ui/lists/extendable_height_scroll_rect.h"
#include "ui/lists/scroll_grid.h"

REGISTER_COMPONENT(TopIcon)
REGISTER_COMPONENT(TopUnit)
REGISTER_COMPONENT(TopField)
REGISTER_COMPONENT(TopPanel)

using Briefs = TopManager::Briefs;

// ---- rows

void TopIcon::Init(int32_t place) {
  Parts::Show(myImage, place >= 1);
  myIndexText->text = place >= 1 ? ToText(place) : LanguageManager::GetText("top_not_exist");
  myImage->sprite = ItemParts::ValueAtOrLast(myTopIconArray, place - 1);
  // In the badges of the first three places the number stands elsewhere than in all others.
  if (myPos.size() == 2) myIndexText->node->SetLocalPosition(myPos[place >= 1 && place <= 3 ? 0 : 1]);
}

void TopUnit::Init(int32_t place, const PlayerBriefInfo& info, TopType topType, int32_t gameId) {
  node->SetActive(true);
  myNameText->text = PlayerText::CleanName(info.Name);
  myTopIcon->Init(place);
  myIcon->Fill(info.Id, info.Icon);
  ItemParts::ShowIcon(myGenderIcon, info.Male ? "lobby/male" : "lobby/female");
  FillData(info, topType, gameId);
}

class RankTopUnit : public TopUnit {
 public:
  COMPONENT(RankTopUnit, TopUnit, myRank, myRankStar)

 private:
  void FillData(const PlayerBriefInfo& info, TopType, int32_t) override;

  Weak<RankSetter> myRank;
  Weak<RankStar> myRankStar;
};
REGISTER_COMPONENT(RankTopUnit)

void RankTopUnit::FillData(const PlayerBriefInfo& info, TopType, int32_t) {
  myRank->SetRank(info.Rank, info.Season);
  myRankStar->Init(info.Rank, info.Score, info.Season);
}

class ScoreTopUnit : public TopUnit {
 public:
  COMPONENT(ScoreTopUnit, TopUnit, myScoreText)

 private:
  void FillData(const PlayerBriefInfo& info, TopType topType, int32_t gameId) override;

  Weak<Label> myScoreText;
};
REGISTER_COMPONENT(ScoreTopUnit)

void ScoreTopUnit::FillData(const PlayerBriefInfo& info, TopType topType, int32_t gameId) {
  myScoreText->text = ToText(TopManager::GetScore(info, topType, gameId));
}

// ---- boards

void TopField::Created() {
  myScrollGrid->OnFillItem.Add(this, [this](int index, Node& row) {
    // The best players stand above the list, on the podium.
    int playerIndex = index + myTopUnits.Count();
    row.Get<TopUnit>()->Init(playerIndex + 1, *myPlayerList[playerIndex], GetTopType(), currentGameId);
  });
}

// Empties the board until the players of the next one have been fetched.
void TopField::ResetAll() {
  Parts::Show(myTopUnits, false);
  Parts::Show(mySelfUnit, false);
  Parts::Show(myScrollTitle, false);
  myScrollGrid->Clear();
  myScrollRect->ResetHeight();
}

// `myTopRanking` counts from 0, and is below 0 for a player who isn't on the board.
void TopField::Refresh(const Briefs& playerList, const PlayerBriefInfo& myInfo, int32_t myTopRanking) {
  myPlayerList = playerList;
  mySelfUnit->Init(myTopRanking < 0 ? -1 : myTopRanking + 1, myInfo, GetTopType(), currentGameId);
  for (int i = 0; i < std::min(myTopUnits.Count(), playerList.Count()); ++i)
    myTopUnits[i]->Init(i + 1, *playerList[i], GetTopType(), currentGameId);
  myScrollGrid->Init(*myTopUnit->node, std::max(0, playerList.Count() - myTopUnits.Count()));
  Parts::Show(myScrollTitle, playerList.Count() > myTopUnits.Count());
}

// A game's picture. Its template may have further nodes (myGameObjs) that show for one game only.
class RankingGameImage : public Component {
 public:
  void Init(int32_t classId);
  COMPONENT(RankingGameImage, Component, myBgImage, myGameClassId, Optional, myGameObjs)

 private:
  Weak<RawImage> myBgImage;
  List<int32_t> myGameClassId;
  List<Weak<Node>> myGameObjs;
};
REGISTER_COMPONENT(RankingGameImage)

void RankingGameImage::Init(int32_t classId) {
  myBgImage->texture = ResourceManager::LoadTexture(GameManager::GetGameInfo(classId)->GameRankingImage);
  myBgImage->uv = {0, 0.33f, 1, 0.27f};  // a strip across its middle
  // Each of these nodes belongs to the game whose id has the same place in myGameClassId.
  for (int i = 0; i < myGameObjs.Count(); ++i) myGameObjs[i]->SetActive(i == myGameClassId.IndexOf(classId));
}

// The board of a game: the scores of all time, or those of this week.
class ScoreTopField : public TopField {
 public:
  TopType GetTopType() const override;
  void ResetAll() override {
    TopField::ResetAll();
    myGameImage->Init(currentGameId);
  }
  void Created() override;
  COMPONENT(ScoreTopField, TopField, myWeekToggle, myGameImage)

 private:
  Weak<Toggle> myWeekToggle;
  Weak<RankingGameImage> myGameImage;
};
REGISTER_COMPONENT(ScoreTopField)

void ScoreTopField::Created() {
  TopField::Created();
  myWeekToggle->OnValueChanged.Add(this, [this](bool) { OnTopTypeChnanged(); });
}

TopType ScoreTopField::GetTopType() const {
  return myWeekToggle->IsOn() ? TopType::GameScoreWeekTop : TopType::GameScoreTop;
}

// ---- the window

void TopPanel::Created() {
  // Called for each new record of the player. If it is still the old one, Add replaces the listener that is there.
  auto followLevel = [this] {
    Me().OnLevelUpdate.Add(this, [this](Player&) { ShowHistoryButton(); });
    ShowHistoryButton();
  };
  MeManager::Instance()->OnPlayerUpdate.Add(this, [=, this] {
    followLevel();
    // If the link was lost before the board had come, it is asked for again now.
    if (IsActive() && myShownRequestNumber != myLastRequestNumber) RefreshList();
  });
  followLevel();
  myToggleDispatcher->myToggleChangedEvent.Add(this, &TopPanel::ToggleChangedHandler);
  myFriendToggle->OnValueChanged.Add(this, [this](bool) { RefreshList(); });
}

void TopPanel::ShowHistoryButton() {
  constexpr int32_t kHistoryLevel = 20;  // from which on a player can look at his past seasons
  Parts::Show(myHistoryRankObj, Me().Level >= kHistoryLevel);
}

void TopPanel::OnOpen() {
  bool showsTournament = ShowCompetitionTop && myCompetitionToggle;
  ShowCompetitionTop = false;
  myToggleDispatcher->SetCurrentSelect((showsTournament ? myCompetitionToggle : topTypeInfos[0].toggle).get());
}

void TopPanel::OnClose() {
  TopManager::Instance()->MarkAsDirty();
  myToggleDispatcher->SetCurrentSelect(nullptr);
}

// Shows the board of the tab that was chosen, and none when the window closes: `selected` is null then.
void TopPanel::ToggleChangedHandler(Node* selected) {
  Parts::Show(currentTopField, false);
  currentTopField = nullptr;
  Parts::Show(myCompetitionTop, selected && selected == myCompetitionToggle.get());
  for (auto& info : topTypeInfos) {
    if (info.toggle.get() != selected) continue;
    currentTopField = info.topField;
    currentTopField->OnTopTypeChnanged = {this, &TopPanel::RefreshList};
    currentTopField->currentGameId = info.gameId;
    Parts::Show(currentTopField, true);
  }
  RefreshList();
}

// Fetches the players with whom the player is friends, that is who follow each other.
static void FetchFriends(TopManager::OnBriefs callback) {
  auto listed = [=](const PlayerGetFriendsResponse& rep) {
    List<int32_t> ids;
    for (auto& item : rep.FriendsList) ids.push_back(item->PlayerId);
    if (ids.empty())
      callback(/*players=*/{});
    else
      OperPlayerGetInfo::DoOperation(ids, callback);
  };
  OperPlayerGetFriends::DoOperation(Me().Id, /*index=*/0, FriendsUtils::GetMaxPlayerCount(FriendState::Both),
                                    FriendState::Both, listed);
}

void TopPanel::RefreshList() {
  // The player may go on to another board before the reply comes. Only the reply to the last request is shown.
  int32_t requestNumber = ++myLastRequestNumber;
  if (!currentTopField) return;
  currentTopField->ResetAll();
  bool friends = myFriendToggle->IsOn();
  TopManager::OnBriefs show(this, [=, this](const Briefs& players) {
    if (requestNumber != myLastRequestNumber) return;
    if (friends)
      ShowFriends(players);
    else
      ShowAll(players);
  });
  if (friends)
    FetchFriends(show);
  else
    TopManager::Instance()->GetTop(currentTopField->GetTopType(), currentTopField->currentGameId, show);
}

void TopPanel::ShowAll(const Briefs& players) {
  // The board only has the best players. The place of anybody else must be asked for.
  for (int i = 0; i < players.Count(); ++i)
    if (players[i]->Id == Me().Id) return Refresh(players, i);
  auto placed = [=, this, requestNumber = myLastRequestNumber](int32_t ranking) {
    // Otherwise the player has gone on to another board.
    if (requestNumber == myLastRequestNumber) Refresh(players, ranking);
  };
  TopManager::Instance()->GetMeRanking(currentTopField->GetTopType(), currentTopField->currentGameId, {this, placed});
}

// The board of the player and his friends. Friends with the same score stand above him.
void TopPanel::ShowFriends(const Briefs& friends) {
  auto scoreOf = [type = currentTopField->GetTopType(), this](auto& brief) {
    if (type != TopType::RankTop) return TopManager::GetScore(*brief, type, currentTopField->currentGameId);
    return brief->Season == Me().Season ? brief->Score : 0;  // Who hasn't come back in this season has no rank in it.
  };
  auto players = friends;
  auto own = TopManager::ConvertPlayer(Me());
  Sort(players, [](auto& a, auto& b) { return a->Id < b->Id; });  // This order stays among equal scores.
  players.push_back(own);
  Sort(players, [&](auto& a, auto& b) { return scoreOf(a) > scoreOf(b); });
  Refresh(players, players.IndexOf(own));
}

void TopPanel::Refresh(const Briefs& players, int32_t myTopRanking) {
  myShownRequestNumber = myLastRequestNumber;
  currentTopField->Refresh(players, *TopManager::ConvertPlayer(Me()), myTopRanking);
}
