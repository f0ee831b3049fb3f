// What a played match does to rank, tasks and chests.

#include "battle/match/lobby_manager.h"
#include "battle_ui/hud/battle_msg.h"
#include "game_server/fixture.h"
#include "progression/award_manager.h"
#include "progression/records.h"
#include "progression/task_manager.h"
#include "protocol/source_operate.h"
#include "server/mail.h"
#include "server/rewards.h"
#include "server/tasks.h"
#include "support/other_match_client.h"

namespace {

struct RankedMatch : GameServerTest {
  // Returns false if the match can't be entered, so the calling test can assert on it and stop.
  bool EnterRankedDuel() {
    auto order = DuelIn(1);
    order.listType = GameListType::Ranking;
    return EnterMatch(order);
  }
};

TEST_F(RankedMatch, ALossCostsACardInPlaceOfAStarAndStillCountsForTasks) {
  constexpr int32_t kCard = AwardManager::kProtectScoreCardId;
  constexpr int32_t kEightKills = 32000;  // a task
  ASSERT_TRUE(EnterLobby());
  // Client and server each keep their own copy of the player. Both are set, so that they start
  // equal and can be compared after the match.
  for (auto* player : {&Me(), &MeOnServer()}) player->ItemDict[PlayerItemType::Score] = 28;
  PlayerAwardMsg card;
  // The server books the card and returns what it gave, which is then applied to the client by
  // hand. Without this step the two item lists would differ at the end.
  card.RewardDataList = Give(MeOnServer(), {{kCard, 1}}, DCSourceOperate::Debug);
  card.Notify = false;
  MsgPlayerAward(Me(), card);
  auto task = server.Get<TaskService>().Assign(MeOnServer(), kEightKills);
  task->TaskState = TaskState::Working;
  // One kill short: the single kill below brings the count from 7 to 8.
  task->CompletedTimes = 7;
  // Read after the gift, so the card that is used up shows as one less.
  int32_t cards = Me().GetCollectionAmount(kCard);

  ASSERT_TRUE(EnterRankedDuel());
  Object listener;
  int told = 0;
  BattleMsgManager::Instance()->OnTaskMsg.Add(&listener, [&](const Text&) { ++told; });
  Mine().SeatOf(Me().Id)->data->KillCount = 1;
  ASSERT_TRUE(WaitUntil([&] { return told > 0; }, 10));
  // Time for a second notice to come, if the same progress were told again.
  Wait(2);
  EXPECT_EQ(told, 1);
  // The player is on side 0, so this is a loss.
  Mine().Finish(1);
  Wait(0.5);
  EXPECT_TRUE(task->CanGetReward());
  // The score stays at 28 because the card is spent in place of the star.
  EXPECT_EQ(Me().Score(), 28);
  EXPECT_EQ(Me().GetCollectionAmount(kCard), cards - 1);
  EXPECT_EQ(Me().ItemDict, MeOnServer().ItemDict);
  LobbyManager::ExitToLobby();
  EXPECT_TRUE(WaitFor("RankChangePanel/ProtectObj"));
}

// The first three stars are safe, and need no card.
TEST_F(RankedMatch, ABeginnerLosesNeitherAStarNorACard) {
  constexpr int32_t kCard = AwardManager::kProtectScoreCardId;
  ASSERT_TRUE(EnterLobby());
  // Once without a card and once with one, because a card must not be used up for a loss that
  // costs nothing.
  for (int32_t cards : {0, 1}) {
    SCOPED_TRACE(cards);
    PlayerAwardMsg gift;
    gift.RewardDataList = Give(MeOnServer(), {{kCard, cards}}, DCSourceOperate::Debug);
    MsgPlayerAward(Me(), gift);
    for (auto* player : {&Me(), &MeOnServer()}) {
      player->ItemDict[PlayerItemType::Score] = 3;
      player->Rank = 1;
    }
    ASSERT_TRUE(EnterRankedDuel());
    Mine().Finish(1);
    Wait(0.5);
    EXPECT_EQ(Me().Score(), 3);
    // Holds in both rounds, since the first gives no card and the second gives one that stays.
    EXPECT_EQ(Me().GetCollectionAmount(kCard), cards);
    EXPECT_EQ(Me().ItemDict, MeOnServer().ItemDict);
    LobbyManager::ExitToLobby();
    ASSERT_TRUE(WaitForScene("NewLobby"));
  }
}

TEST_F(RankedMatch, ADrawCostsNoStar) {
  ASSERT_TRUE(EnterLobby());
  for (auto* player : {&Me(), &MeOnServer()}) player->ItemDict[PlayerItemType::Score] = 28;
  ASSERT_TRUE(EnterRankedDuel());
  Mine().Finish(sim::kDraw);
  Wait(0.5);
  // Checked on both sides, so a star taken only on the server would show as well.
  EXPECT_EQ(std::pair(Me().Score(), MeOnServer().Score()), std::pair(28, 28));
}

TEST_F(RankedMatch, ALostStarIsToldBeforeTheTeamPlaysAgain) {
  ASSERT_TRUE(EnterLobby());
  for (auto* player : {&Me(), &MeOnServer()}) player->ItemDict[PlayerItemType::Score] = 28;
  // Opens the team's room before the match, so that he comes back to it and the notice has to
  // appear over it.
  Click("PlayBtn");
  Click("Slot/Game1");
  ASSERT_TRUE(WaitFor("TeamPanel"));
  ASSERT_TRUE(EnterRankedDuel());
  Mine().Finish(1);
  Wait(0.5);
  LobbyManager::ExitToLobby();
  ASSERT_TRUE(WaitFor("RankChangePanel/CloseText"));
  SavePicture("star_lost_over_the_team");
  // Closing the notice has to leave the team's room open beneath it.
  Click("RankChangePanel/CloseBtn");
  Wait(0.5);
  EXPECT_TRUE(FindVisible("TeamPanel") && !FindVisible("RankChangePanel"));
}

// The match that he has left costs him a star only when it ends. By then he sits in his team's room.
TEST_F(RankedMatch, AStarThatGoesLaterIsToldOverTheRoomOfTheTeam) {
  ASSERT_TRUE(EnterLobby());
  for (auto* player : {&Me(), &MeOnServer()}) player->ItemDict[PlayerItemType::Score] = 28;
  OtherMatchClient other(*this, "other");
  Click("PrivateBtn");
  Click("Game1");
  ASSERT_TRUE(WaitFor("TeamPanel"));
  ASSERT_TRUE(EnterMatchScene({.gameClassId = 2, .seats = {{Me().Id}, {other.id}}}));
  ASSERT_TRUE(other.JoinMatch() && WaitUntil([] { return MainGame().Started; }));
  auto& match = Mine();
  // Read before he leaves and used later to let the other side win, so the test doesn't depend on
  // how the seats were dealt.
  int32_t otherFaction = match.SeatOf(other.id)->Faction();
  LobbyManager::ExitToLobby();
  ASSERT_TRUE(WaitFor("TeamPanel"));
  Wait(1);
  // The match is still running, so no star has gone and there is nothing to tell yet.
  EXPECT_FALSE(FindVisible("RankChangePanel"));
  match.Finish(otherFaction);
  ASSERT_TRUE(WaitFor("RankChangePanel/CloseText"));
  EXPECT_EQ(TextOf("RankChangePanel/Title"), LanguageManager::GetText("score_down"));
  SavePicture("star_lost_later");
  EXPECT_FALSE(FindVisible("SystemMsgPanel/MsgText")) << "it would cover the heading";
  Click("RankChangePanel/CloseBtn");
  // The lost credit is told only after the window has closed, where it can be read.
  auto credit = LanguageManager::GetText("credit_lost", 5);
  EXPECT_TRUE(WaitUntil([&] { return TextOf("SystemMsgPanel/MsgText") == credit; }));
  Wait(0.5);
  EXPECT_TRUE(FindVisible("TeamPanel") && !FindVisible("RankChangePanel"));
}

// The match that he has left ends while he plays the next one, and both cost him a star.
TEST_F(RankedMatch, StarsOfTwoMatchesAreShownToGoOnce) {
  ASSERT_TRUE(EnterLobby());
  for (auto* player : {&Me(), &MeOnServer()}) player->ItemDict[PlayerItemType::Score] = 28;
  // The penalty of the earlier match may arrive before or after the result of this one, and both
  // orders must end in the same single window.
  for (bool penaltyIsFirst : {true, false}) {
    SCOPED_TRACE(penaltyIsFirst);
    int32_t before = Me().Score();
    ASSERT_TRUE(EnterRankedDuel());
    // Stands for the star that the match he left has cost him.
    if (penaltyIsFirst) TakeStar(server, MeOnServer());
    Wait(0.5);
    Mine().Finish(1);
    Wait(0.5);
    if (!penaltyIsFirst) TakeStar(server, MeOnServer());
    Wait(0.5);
    // Both stars are gone although only one window tells of it.
    EXPECT_EQ(Me().Score(), before - 2);
    LobbyManager::ExitToLobby();
    ASSERT_TRUE(WaitFor("RankChangePanel/CloseText"));
    // What he gets while the window is open doesn't bring it back.
    GiveByPush(server, MeOnServer(), {{static_cast<int32_t>(PlayerItemType::Money), 10}}, DCSourceOperate::Debug);
    Click("RankChangePanel/CloseBtn");
    // Long enough for a second window to open if the other star were told separately.
    Wait(2);
    EXPECT_FALSE(FindVisible("RankChangePanel") || FindVisible("PunishPanel"));
    CloseWindowsAbove();
  }
}

// His client has died before the end, or so shortly after it that he can't have read the result.
TEST_F(RankedMatch, WhoIsAwayAtTheEndReadsTheResultInAMail) {
  ASSERT_TRUE(EnterLobby());
  int32_t id = Me().Id;
  // Reads the saved letters on the server, which are there even while the client is closed.
  auto lettersAbout = [&](std::string_view title) {
    List<Ref<Mail>> found;
    for (auto& letter : server.Get<MailService>().saved.Boxes.at(id))
      if (letter.mail->Title == title) found.push_back(letter.mail);
    return found;
  };
  for (bool diesBefore : {true, false}) {
    SCOPED_TRACE(diesBefore);
    // The second round still finds the letter of the first, so the test looks for one more and not
    // for exactly one.
    size_t results = lettersAbout("mail_result").size();
    ASSERT_TRUE(EnterRankedDuel());
    auto& match = Mine();
    // The client is closed straight after this, with no wait, so the result has no chance to be
    // read.
    if (!diesBefore) match.Finish(0);
    App::Close();
    // The server has to learn that the client is gone before the match ends below, or it would
    // take him for present.
    LetMessagesArrive();
    server.Update();
    if (diesBefore) match.Finish(0);
    Start();
    ASSERT_TRUE(EnterLobby());
    Wait(1);
    auto letters = lettersAbout("mail_result");
    ASSERT_EQ(letters.size(), results + 1);
    EXPECT_NE(letters.back()->Content.find("mail_result_won"), Text::npos);
    // The letter names the star that was won.
    EXPECT_NE(letters.back()->Content.find("PlayerItemType/Score size=30 width=1 /> +1 "), Text::npos);
    // The letter only tells. The star has been credited already, and an attachment would give it a
    // second time.
    EXPECT_TRUE(letters.back()->ItemDict.empty());
    EXPECT_EQ(Me().ItemDict, MeOnServer().ItemDict);
  }
  CloseWindowsAbove();
  Click("MailBtn");
  Click("Plain");
  Wait(1);
  SavePicture("mail_result");
}

TEST_F(RankedMatch, AStarIsToldThoughSomethingElseCameWhileHeLookedAtTheResult) {
  ASSERT_TRUE(EnterLobby());
  ASSERT_TRUE(EnterRankedDuel());
  int32_t score = Me().Score();
  Mine().Finish(0);
  Wait(0.5);
  EXPECT_EQ(Me().Score(), score + 1);
  // Another change of items arrives between the result and the lobby. It must not take the place
  // of the star that is still to be shown.
  GiveByPush(server, MeOnServer(), {{static_cast<int32_t>(PlayerItemType::Money), 10}}, DCSourceOperate::Debug);
  Wait(0.5);
  LobbyManager::ExitToLobby();
  EXPECT_TRUE(WaitFor("RankChangePanel"));
}

TEST_F(RankedMatch, KeysStopAfterTheFiftiethOfADayAndComeAgainOnTheNext) {
  constexpr int64_t kDay = 86'400'000;
  ASSERT_TRUE(EnterLobby());
  // One short of the limit, so the first match is the fiftieth and still pays.
  MeOnServer().DailyDataEndCount = 49;
  // Each row is the count expected after the match and whether it pays keys. The third row starts
  // again at 1 because the day has changed.
  for (auto [counted, pays] : {std::pair(50, true), {51, false}, {1, true}}) {
    // Moves the record back by a day, which is 24 * 3600 * 1000 ms, so the server takes the next
    // match for one on a new day.
    if (counted == 1) MeOnServer().DailyDataRecordTime -= kDay;
    ASSERT_TRUE(EnterRankedDuel());
    int32_t keys = MeOnServer().Key();
    Mine().Finish(0);
    Wait(0.5);
    EXPECT_EQ(Me().DailyDataEndCount, counted);
    EXPECT_EQ(MeOnServer().Key() > keys, pays) << counted;
    LobbyManager::ExitToLobby();
    ASSERT_TRUE(WaitForScene("NewLobby"));
  }
}

TEST_F(RankedMatch, AFriendlyMatchAndTrainingFillNeitherPassNorTasksNorBoards) {
  constexpr int32_t kTraining = 5;
  ASSERT_TRUE(EnterLobby());
  // Adds up everything that such a match must leave alone, namely pass experience, task progress
  // and played games. A rise in any of them raises the sum.
  auto done = [&] {
    int32_t times = MeOnServer().BattleExp();
    for (auto& task : MeOnServer().Tasks) times += task->CompletedTimes;
    for (auto& [game, data] : MeOnServer().DataGameRecord) times += data->PlayCount;
    return times;
  };
  auto matchesWithHeroes = [&] {  // as the picture of a shared hero counts them
    int32_t times = 0;
    for (auto& [look, data] : Me().DataCharacterRecord) times += data->PlayCount;
    return times;
  };
  // The same game is played as a friendly match and in an ordinary list, so only the list can make
  // the difference. Training is the third case.
  for (auto [game, list, counts] : {std::tuple(1, GameListType::Private, false),
                                    {kTraining, GameListType::Novice, false},
                                    {1, GameListType::Joy, true}}) {
    int32_t before = done();
    int32_t heroesBefore = matchesWithHeroes();
    auto order = DuelIn(game);
    if (game == kTraining) order.seats.pop_back();  // It has no other side.
    order.listType = list;
    ASSERT_TRUE(EnterMatch(order));
    Mine().Finish(0);
    Wait(0.5);
    EXPECT_EQ(done() > before, counts) << NameOf(list);
    // Matches with a hero are counted apart from the rest: a friendly match adds to them, and
    // training doesn't.
    EXPECT_EQ(matchesWithHeroes() > heroesBefore, game != kTraining) << NameOf(list);
    LobbyManager::ExitToLobby();
    ASSERT_TRUE(WaitForScene("NewLobby"));
  }
}

}  // namespace
