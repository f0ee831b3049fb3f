// The windows in which the player picks what to play. Each choice asks for a team, whose window then takes over.

#include "account/me.h"
#include "core/time_manager.h"
#include "engine/ui/node_rect.h"
#include "model/game_manager.h"
#include "teams/game_lists.h"
#include "teams/lesson.h"
#include "teams/screens/game_cards.h"
#include "teams/team_requests.h"
#include "ui/controls/single_request.h"
#include "ui/parts.h"
#include "ui/refresh_time.h"
#include "ui/windows/window_buttons.h"
#include "ui/windows/window_name.h"

// The card of an entry whose game changes with the time.
class GameEntryItem : public GameCard {
 public:
  void Init(int32_t entryId);
  void Enabled() override;
  COMPONENT(GameEntryItem, GameCard, myRemainTimeText, myRankingObj, myRemainTimeStr, myLockStr)

 private:
  void UpdateUI();
  void UpdateTime();
  void HandleOnClick() override;
  Weak<Label> myRemainTimeText;
  Weak<Node> myRankingObj;
  Text myRemainTimeStr = "GameEntryItem.myRemainTimeStr", myLockStr = "GameEntryItem.myLockStr";
  Ptr<const GameEntryInfo> myInfo;
  float myRemainTime = 0;
  int64_t myLastUpdateUITime = 0;
};

class GameEntryPanel : public Component {
 public:
  void Started() override;
  COMPONENT(GameEntryPanel, Component, myItemPrefab, mySlot)

 private:
  Weak<Node> myItemPrefab, mySlot;
};

// The card of an entry that takes turns at being ranked, or is open on certain days.
class GameEntryItem2 : public GameCard {
 public:
  void Init(int32_t entryId);
  void Enabled() override;
  COMPONENT(GameEntryItem2, GameCard, myRankingObjs, myOpenDayText, myCloseObjs, myDayObjs, Optional, myRemainTimeText,
            myCasualObjs, myJoyObj, myOpenObjs)

 private:
  void UpdateRanking();
  void UpdateOpen();
  void HandleOnClick() override;
  Weak<Node> myJoyObj;
  List<Weak<Node>> myRankingObjs, myCasualObjs;  // shown while the entry is ranked, and while it isn't
  List<Weak<Node>> myOpenObjs, myCloseObjs, myDayObjs;
  Weak<Label> myRemainTimeText;
  List<Weak<Label>> myOpenDayText;
  int32_t myEntryId = 0;
  GameListType myGameType = GameListType::Joy;
};

class GameEntryPanel2 : public Component {
 public:
  void Enabled() override;
  void Started() override;
  COMPONENT(GameEntryPanel2, Component, myPrefab, mySlot, myJoyPrefab, myJoySlot)

 private:
  void UpdateJoyUI();
  Weak<Node> myPrefab, mySlot, myJoyPrefab, myJoySlot;
  RefreshTime myNextOpening;
};

class GameListPanelPrivate : public Component {
 public:
  void Started() override;
  COMPONENT(GameListPanelPrivate, Component, myPrefab, mySlot)

 private:
  void Ui_OnClick(int32_t gameClassId);
  Weak<Node> myPrefab, mySlot;
};

ENUM(GameListActivityType, Boss)

class GameListActivityPanel : public Component {
 public:
  virtual void UpdateUI();
  void Enabled() override;
  COMPONENT(GameListActivityPanel, Component, myTypes, myPrefabs, mySlot)

 private:
  List<GameListActivityType> myTypes;
  List<Weak<Node>> myPrefabs;
  Weak<Node> mySlot;
};

// Opens the window of modes. A new player is led into the beginners' lesson instead, which comes before all modes.
class PlayBtn : public WindowBtn {
 public:
  COMPONENT(PlayBtn, WindowBtn)

 private:
  void Click() override;
  SingleRequest myRequest;  // Until its reply has come, further taps send nothing.
};

REGISTER_COMPONENT(PlayBtn)
REGISTER_COMPONENT(GameEntryItem)
REGISTER_COMPONENT(GameEntryPanel)
REGISTER_COMPONENT(GameEntryItem2)
REGISTER_COMPONENT(GameEntryPanel2)
REGISTER_COMPONENT(GameListPanelPrivate)
REGISTER_COMPONENT(GameListActivityPanel)

void PlayBtn::Click() {
  if (Lesson::IsDue())
    myRequest.Run(Lesson::Start);
  else
    WindowManager::Instance()->Popup(WindowName::GAME_ENTRY_PANEL2);
}

// Fills a slot with a card for each id, in place of what was there.
template <class Card>
static List<Card*> MakeCards(const Node& shape, Node& slot, const List<int32_t>& ids) {
  slot.DestroyChildren();
  List<Card*> cards;
  for (int32_t id : ids) {
    auto card = UIUtils::Instantiate(shape, slot)->Get<Card>();
    card->Init(id);
    card->node->name = Format("Game{0}", card->myClassId);  // by which tests find the card
    cards.push_back(card.get());
  }
  return cards;
}

// The guide of new players points at the card with this tag.
static void TagFirst(Node& slot) {
  if (!slot.Children().empty()) slot.Children()[0]->tag = "first_game_entry";
}

static Text TimeLeft(TimeSpan span, std::string_view hour, std::string_view minute) {
  return UIUtils::SpanToString(span, LanguageManager::GetText(hour), LanguageManager::GetText(minute));
}

void GameEntryItem::Init(int32_t entryId) {
  myInfo = GameEntryManager::GetGameEntfyInfo(entryId);
  Parts::Show(myRankingObj, myInfo->GameListType == GameListType::Ranking);
  if (IsActive()) UpdateUI();
}

void GameEntryItem::Enabled() { UpdateUI(); }

// Shows the game that the entry offers now, and the time that it still has.
void GameEntryItem::UpdateUI() {
  if (!myInfo) return;
  // The entry asks for a level of its own. This only tells so: the server refuses a player who taps nevertheless.
  Parts::Show(myLockObj, Me().Level < myInfo->Level);
  Parts::SetText(myLockText, LanguageManager::GetText(myLockStr, myInfo->Level));
  myLastUpdateUITime = TimeManager::GetTime();
  int32_t classId = GameEntryManager::GetCurrentGameId(myInfo->Id, myRemainTime);
  if (!ShowGame(classId)) return LogUtils::Error("gameinfo == null, game:{}", classId);
  UpdateTime();
}

void GameEntryItem::UpdateTime() {
  float left = std::max(myRemainTime - TimeManager::CalcTimeElapsed(myLastUpdateUITime), 0.f);
  auto span = UIUtils::SecondToSpan(left);
  myRemainTimeText->text = LanguageManager::GetText(myRemainTimeStr, TimeLeft(span, "时", "分"));
  StopRoutines();
  // The text counts minutes, so it changes when the present one is over. After the last one the next game takes its
  // turn.
  After(span.Seconds() + 1, [this, left] {
    if (left > 60)  // seconds
      UpdateTime();
    else
      UpdateUI();
  });
}

void GameEntryItem::HandleOnClick() {
  OperPlayerTeamCreate::DoOperation(myClassId, myInfo->GameListType, myInfo->Id, kAnyFaction, /*costId=*/0);
}

void GameEntryPanel::Started() {
  List<int32_t> ids;
  for (int32_t id = 0; id < GameEntryManager::EntryCount(); ++id)  // The ids of this table begin at 0.
    if (GameEntryManager::GetGameEntfyInfo(id)) ids.push_back(id);
  MakeCards<GameEntryItem>(*myItemPrefab, *mySlot, ids);
  TagFirst(*mySlot);
}

void GameEntryItem2::Init(int32_t entryId) {
  auto entry = GameEntryManager2::GetGameEntfyInfo(entryId);
  if (!entry || !ShowGame(entry->GameClassId)) return node->SetActive(false);
  myEntryId = entryId;
  Parts::Show(myJoyObj, GameEntryManager2::JoyEntryIds.contains(entryId));
  if (IsActive()) Enabled();  // When the card appeared, it had no entry yet.
}

void GameEntryItem2::Enabled() {
  if (myEntryId < 1) return;
  UpdateLock();
  UpdateRanking();
  UpdateOpen();
}

// Shows whether the entry is ranked now, and the time until that changes.
void GameEntryItem2::UpdateRanking() {
  float left;
  myGameType = GameEntryManager2::GetCurrentGameListType(myEntryId, left);
  Parts::Show(myRankingObjs, myGameType == GameListType::Ranking);
  Parts::Show(myCasualObjs, myGameType != GameListType::Ranking);
  Parts::Show(myRemainTimeText, left >= 0);
  if (left < 0) return;  // The entry is never ranked.
  auto span = UIUtils::SecondToSpan(left);
  Parts::SetText(myRemainTimeText, TimeLeft(span, "小时", "分钟"));
  StopRoutines();
  After(span.Seconds() + 1, [this] { UpdateRanking(); });
}

// Opens or closes the card for today, and tells on which days it is open, or why it is open beyond them.
void GameEntryItem2::UpdateOpen() {
  auto& entry = *GameEntryManager2::GetGameEntfyInfo(myEntryId);
  Text reason;
  bool open = GameEntryManager2::IsOpen(entry, TimeManager::GetServerLocalDateTime(), reason);
  // A card that is locked by the player's level stays so on all days.
  if (!Locked) {
    Parts::Show(myOpenObjs, open);
    Parts::Show(myCloseObjs, !open);
    myBtn->interactable = open;
  }
  Text days = Empty;
  if (!reason.empty())
    days = LanguageManager::TextOrItself(reason);
  else if (!entry.OpenDay.empty())
    days = LanguageManager::GetText("GameImage.open_day", UIUtils::DayListToString(entry.OpenDay, ","));
  for (auto& label : myOpenDayText) label->text = days;
  Parts::Show(myDayObjs, !days.empty());
}

void GameEntryItem2::HandleOnClick() {
  OperPlayerTeamCreate::DoOperation(myClassId, myGameType, myEntryId, kAnyFaction, /*costId=*/0);
}

void GameEntryPanel2::Enabled() { UpdateJoyUI(); }

void GameEntryPanel2::Started() {
  MakeCards<GameEntryItem2>(*myPrefab, *mySlot, GameEntryManager2::RankingEntryIds);
  TagFirst(*mySlot);
}

// When the next of these entries may open or close. They are open on certain days, and beyond them from one date and
// time to another. `now`, the table and the result are in the servers' local time.
static DateTime NextOpeningOrClosing(const List<int32_t>& entryIds, DateTime now) {
  DateTime next = now.Date().AddDays(1);
  for (int32_t id : entryIds) {
    auto openings = GameEntryManager2::GetExtraOpenInfos(id);
    if (!openings) continue;
    for (auto& opening : *openings) {
      if (opening.StartDate > now) next = std::min(next, opening.StartDate);
      // At its end it is still open.
      if (opening.EndDate >= now) next = std::min(next, opening.EndDate.AddMilliseconds(1));
    }
  }
  return next;
}

// Lists the games that are only played for fun, those first that are open now. Does so again when one opens or closes.
void GameEntryPanel2::UpdateJoyUI() {
  DateTime now = TimeManager::GetServerLocalDateTime();
  auto ids = GameEntryManager2::JoyEntryIds;
  std::ranges::stable_partition(
      ids, [&](int32_t id) { return GameEntryManager2::IsOpen(*GameEntryManager2::GetGameEntfyInfo(id), now); });
  MakeCards<GameEntryItem2>(*myJoyPrefab, *myJoySlot, ids);
  DateTime next = NextOpeningOrClosing(ids, now);
  myNextOpening.Set(*this, next.AddMilliseconds(-TimeManager::ServerLocalTimeOffset), [this] { UpdateJoyUI(); });
}

void GameListPanelPrivate::Started() {
  auto games = GameListManager::GetGameListConfig(GameListType::Private)->GameList;
  // The table may name games that this client doesn't have.
  games.erase(std::ranges::remove_if(games, [](int32_t id) { return !GameManager::GetGameInfo(id); }).begin(),
              games.end());
  for (auto* card : MakeCards<GameImage>(*myPrefab, *mySlot, games))
    card->OnClick.Add(this, &GameListPanelPrivate::Ui_OnClick);
}

void GameListPanelPrivate::Ui_OnClick(int32_t gameClassId) {
  OperPlayerTeamCreate::DoOperation(gameClassId, GameListType::Private, /*entryId=*/-1, /*faction=*/0, /*costId=*/0);
}

void GameListActivityPanel::Enabled() { UpdateUI(); }

void GameListActivityPanel::UpdateUI() {
  mySlot->DestroyChildren();
  for (size_t i = 0; i < myTypes.size(); ++i) UIUtils::Instantiate(*myPrefabs[i], *mySlot);
}
