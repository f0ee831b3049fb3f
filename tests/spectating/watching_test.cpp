// Watching matches: live ones, and recordings.

#include <lz4.h>

#include <random>

#include "battle/match/follow_camera.h"
#include "battle/match/lobby_manager.h"
#include "battle/objects/game_object_manager.h"
#include "core/language_manager.h"
#include "game_server/modes.h"
#include "model/character_entity.h"
#include "model/game_info.h"
#include "protocol/err_code.h"
#include "protocol/mp_serializer_lz4.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "server/account.h"
#include "server/game/fighter.h"
#include "server/mail.h"
#include "server/object_store.h"
#include "server/relations.h"
#include "server/rewards.h"
#include "server/spectating.h"
#include "server/teams.h"
#include "shop/chest_manager.h"
#include "spectating/game_playback_manager.h"
#include "spectating/observe_requests.h"
#include "spectating/records.h"
#include "spectating/screens/game_observe_ui.h"
#include "spectating/screens/live_widgets.h"
#include "spectating/screens/observe_items.h"
#include "spectating/screens/spectator_messages.h"
#include "support/client_match.h"
#include "support/other_match_client.h"
#include "teams/team_requests.h"
#include "ui/lists/scroll_grid.h"
#include "ui/windows/window_manager.h"

namespace {

// Runs a client against a server held in the same process, so a test can change or read either
// side directly and then check that the other side follows. The usual path is to create a match
// through `games`, wait until it plays, enter it as a spectator or as a recording, and compare
// what the client shows with an `Ending` taken from the server's match. `Me()` is the player as
// the client knows him and `MeOnServer()` the same player on the server; a change to one does not
// touch the other.
struct Watching : ClientMatchTest {
  using ClientMatchTest::ClientMatchTest;
  // Bound while the fixture is being built, which works because `server` belongs to the base class
  // and so exists before this member.
  GameService& games = server.Get<GameService>();
  GamePlaybackManager& Playback() { return *GamePlaybackManager::Instance(); }

  // What a played match and a watched one are compared by: the score of each faction, and place
  // and health by hero id. It holds copies, so it stays usable after the match or the whole client
  // is gone.
  struct Ending {
    Map<int32_t, int32_t> scores;
    Map<int32_t, std::pair<Vector3, int32_t>> heroes;
  };
  static Ending EndingOf(const sim::Match& match) {
    Ending ending{match.game->FactionScoreRecorder->FactionScoreDict};
    // A hero who is dead or can't be moved is left out, so `ExpectToSee` makes no claim about
    // where he lies.
    for (auto* hero : match.fighters)
      if (hero->Alive() && hero->CanBeMoved()) ending.heroes[hero->Id()] = {hero->Pos(), hero->self.Hp()};
    return ending;
  }
  // Waits for the end on the client, then allows half a second more before it compares. The ASSERT
  // inside leaves only this helper, so the calling test goes on after a failure here.
  void ExpectToSee(const Ending& played) {
    ASSERT_TRUE(WaitUntil([] { return MainGame().End; }, 20));
    Wait(0.5);
    EXPECT_EQ(MainGame().FactionScoreRecorder->FactionScoreDict, played.scores);
    // Guards the loop below, which would compare nothing and pass if no hero had been kept.
    EXPECT_FALSE(played.heroes.empty());
    for (auto& [id, hero] : played.heroes) {
      auto& shown = *GameObjectManager::Find<MyCharacter>(id);
      // Place may differ by less than 0.2, while health and scores must be equal to the point.
      EXPECT_LT(Vector3::Distance(shown.node->Position(), hero.first), 0.2f) << id;
      EXPECT_EQ(shown.myCharacterEntity()->Hp(), hero.second) << id;
    }
  }

  // Robots play so long, and nobody sees it.
  Ref<LVGameInfo> Records(float seconds, GameListType list = GameListType::Ranking, int32_t nodeLevel = 0) {
    // The match is stepped by hand in the two loops of this method, so a recording of a minute
    // costs no minute of waiting. The fixed seed gives the robots the same start each time.
    auto& match = games.CreateMatch({.gameClassId = 1, .listType = list, .seed = 7});
    SetTournamentLevel(server, match.game->Id, nodeLevel);
    while (match.phase != sim::Match::Phase::Playing) match.Step();
    // Asked for only once the match is playing, so that `seconds` is about play and not about the
    // phases before it.
    match.EndIn(seconds);
    while (match.phase != sim::Match::Phase::Over) match.Step();
    Ref<LVGameInfo> video;
    // The client fetches the entry by its row id, and the answer arrives later through the
    // callback, which writes the local `video`. That is why the method waits before it returns. If
    // nothing comes in time the result is null, which callers can assert on.
    OperPlayerVideoGetCompetitionVideoByRowId::DoOperation(
        VideoRowIdOf(server, match.game->Id), [&](const LVGameInfoListResponse& rep) { video = rep.GameList[0]; });
    WaitUntil([&] { return bool(video); });
    return video;
  }

  // Adds `count` of the first kind of voucher on the server and hands the result of that to the
  // client's player, so both sides agree on the amount. The client's list of vouchers must not be
  // empty, hence the calls after `EnterLobby`. Returns the voucher's id.
  int32_t GetsVouchers(int32_t count) {
    int32_t id = ChestManager::myVouchers[0]->Id;
    Me().Award(Give(MeOnServer(), {{id, count}}, DCSourceOperate::Debug), DCSourceOperate::Debug);
    return id;
  }
  // Adds up the item over all letters in the box, so two letters with one each and one letter with
  // two both give 2.
  int32_t MailedTo(int32_t playerId, int32_t item) {
    int32_t count = 0;
    for (auto& letter : server.Get<MailService>().saved.Boxes[playerId]) count += letter.mail->ItemDict.Get(item);
    return count;
  }
  void Types(std::string_view field, const Text& text) { FindVisible(field)->Get<InputField>()->SetText(text); }
  // Compares just the beginning of the dialog's text, so `text` may be shorter than what is shown;
  // an empty `text` would fit any dialog. The dialog is closed afterwards, so that it doesn't
  // cover the next click.
  void ExpectMessage(const Text& text) {
    ASSERT_TRUE(WaitFor("MessageDialog"));
    EXPECT_EQ(TextOf("MessageDialog/Content").substr(0, text.size()), text);
    Click("MessageDialog/CloseBtn");
  }
  // Reads one label from each active component of a kind, the highest on the screen first. Tests
  // use it to check both which items show and their order, without knowing where the items hang in
  // the tree.
  template <class Item>
  static List<Text> Shown(std::string_view label) {  // from the top
    auto items = World::FindComponents<Item>();
    // World height grows upwards, so `greater` puts the top item first. The sort is stable: items
    // at the same height keep the order in which they were found.
    std::ranges::stable_sort(items, std::greater(), [](auto& item) { return item->node->Position().y; });
    List<Text> texts;
    for (auto& item : items)
      if (item->IsActive()) texts.push_back(item->node->Find(label)->template Get<Label>()->text);
    return texts;
  }
  // The scene's name alone is not enough, since its panel may appear later; both must hold within
  // 20 seconds. It only reports, so the caller has to assert the result.
  bool IsInLobby() {
    return WaitUntil([] { return World::SceneName() == "NewLobby" && FindVisible("AllPanel"); }, 20);
  }
};

// Saves a match under the player's own records, restarts, then finds it in the hall, plays it and
// compares the end. The liking and the clean-up of old files are checked on the way, while the
// replay runs.
TEST_F(Watching, AMatchIsPlayedSavedAndReplayedToTheSameEnd) {
  ASSERT_TRUE(EnterMatch({.gameClassId = 1, .seed = 3}));
  // Nobody steers the player's hero in this test, so a robot does, and the recording has movement
  // of his to reproduce.
  HeroOnServer().SetRobotControl(true);
  MatchOnServer().EndIn(14);
  ASSERT_TRUE(WaitUntil([] { return MainGame().End; }));
  // Taken before `Restart`, as the comparison at the end of the replay needs it when this match
  // can no longer be asked.
  Ending played = EndingOf(MatchOnServer());
  bool saved = false;
  OperGaMaSaveGameRecordSelf::DoOperation(MainGame().Id, MainGame().Fingerprint, true, [&] { saved = true; });
  ASSERT_TRUE(WaitUntil([&] { return saved; }, 1));

  Restart();
  auto replays = dataFolder / "Replays";
  std::filesystem::create_directories(replays);
  // Fifty old files are more than the thirty that may remain. Once the recording has been opened
  // the folder must hold exactly 30, so at least twenty of these have to be gone.
  for (int i = 0; i < 50; ++i) Files::Write(replays / Format("watched_{0}", i), "long ago");
  ASSERT_TRUE(EnterLobby());
  CloseWindowsAbove();
  Click("SpectateBtn");
  Click("Tabs/Me");
  ASSERT_TRUE(WaitFor("MePage/DeleteBtn"));
  SavePicture("own_replays");
  Click("MePage/PlayBtn");
  ASSERT_TRUE(WaitFor("GameObserveUI"));
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(replays), {}), 30) << "The device would fill up.";
  Wait(2);
  // Moves from the player himself to another hero; the likes below are then for that other player.
  Click("RightScrollGrid/Hero1");
  EXPECT_NE(MeManager::MainObservePlayerId(), Me().Id);
  // He has liked that player before, which his own recording doesn't tell.
  Click("LikeBtn");
  ASSERT_TRUE(WaitFor("UnLikeBtn"));
  // Forgetting the likes on the client and refreshing brings `LikeBtn` back, while the server
  // still has the first like. The second click must end with `UnLikeBtn` just like the first.
  MeManager::Instance()->ObserveLikes.clear();
  FindVisible("GameObserveUI")->Get<GameObserveUI>()->RefreshLikeBtnAndCount();
  Click("LikeBtn");
  ASSERT_TRUE(WaitFor("UnLikeBtn"));
  Click("UnLikeBtn");
  Click("ConfirmBtn");
  EXPECT_TRUE(WaitFor("LikeBtn"));
  SavePicture("replay");
  ExpectToSee(played);

  // Leaving the replay leads back to the page it was started from: `MePage` is used right away,
  // with no click on a tab.
  Click("GameEndPanel/Btn");
  ASSERT_TRUE(IsInLobby());
  Click("MePage/DeleteBtn");
  Click("ConfirmBtn");
  EXPECT_TRUE(WaitFor("MePage/Empty"));
}

// Checks the layout of the goal's announcement for a spectator: the scorer's name has to stand
// wholly above the box of the watched player.
TEST_F(Watching, WhoHasScoredIsReadBesideTheSpectatorsButtons) {
  ASSERT_TRUE(EnterLobby());
  OtherMatchClient star(*this, "star");
  auto& match = games.CreateMatch({.gameClassId = kLawnBall, .seats = {{star.id}}, .seed = 3});
  ASSERT_TRUE(star.JoinMatch());
  ASSERT_TRUE(WaitUntil([&] { return match.phase == sim::Match::Phase::Playing; }));
  Click("SpectateBtn");
  Click("RecommendPage/PlayBtn");
  ASSERT_TRUE(WaitFor("GameObserveUI/Watched"));
  Wait(2);
  auto& scorer = *match.SeatOf(star.id)->fighter;
  // Announced by hand, so the test needn't wait for a real goal. The star is the scorer, and the
  // list carries hero, cheer and faction in that order.
  match.Announce(MsgType::GAME_BALL_GOAL, List{scorer.Id(), /*cheerActionId=*/0, scorer.Faction()});
  ASSERT_TRUE(WaitFor("Scorer/Name"));
  Wait(1.5);
  SavePicture("watched_goal");
  // Corner 0 gives the lower edge of a rectangle and corner 2 the upper one. The name's lower edge
  // must be higher than the upper edge of `Watched`, which rules out any overlap.
  float lowestOfName = FindVisible("Scorer/Name")->rect->WorldCorners()[0].y;
  EXPECT_GT(lowestOfName, FindVisible("GameObserveUI/Watched")->rect->WorldCorners()[2].y);
}

struct WatchingOnDisk : Watching {
  // A fixture is built without arguments, so another way of storing needs a class of its own. The
  // constructor it calls comes from the `using` line in `Watching`.
  WatchingOnDisk() : Watching(OnDisk) {}
};

// Who is out of Last One Standing has his result, and in it the button that saves the match, while the others still
// fight.
TEST_F(WatchingOnDisk, AMatchThatIsSavedBeforeItsEndOutlastsTheServer) {
  ASSERT_TRUE(EnterLobby());
  OtherMatchClient star(*this, "star");
  // The return type is written out because a plain lambda would return the match by value. The
  // checks inside are EXPECT, since an ASSERT can't leave a function that returns something.
  auto saveRunningMatch = [&]() -> sim::Match& {
    auto& match = games.CreateMatch({.gameClassId = 8, .seats = {{star.id}}});
    Wait(0.2);  // until his client has heard of it
    EXPECT_TRUE(star.JoinMatch());
    EXPECT_TRUE(WaitUntil([&] { return match.phase == sim::Match::Phase::Playing; }));
    auto request = New<PlayerSaveRecordRequest>();
    request->GameFingerprint = match.game->Fingerprint;
    EXPECT_EQ(star.SendRequest(ReqType::GAME_RECORD_SAVE_SELF, request).errCode, 0);
    return match;
  };
  auto& ended = saveRunningMatch();
  // Copied before the match is finished, so that it can be compared later whatever becomes of the
  // match.
  Text fingerprint = ended.game->Fingerprint;
  ended.Finish(0);
  // The star has to be out of the first match before the second one seats him again.
  ASSERT_EQ(star.SendRequest(ReqType::PLAYER_EXIT_GAME, New<PlayerRequestData>()).errCode, 0);
  saveRunningMatch();  // The server is killed before this one ends.
  server.Save();
  // The copy keeps the state of this moment. The first server goes on running, and nothing it
  // writes from now on can reach the folder that `later` opens.
  std::filesystem::copy(dataFolder / "server", dataFolder / "killed", std::filesystem::copy_options::recursive);

  LocalServer later(0, dataFolder / "killed");
  auto& service = later.Get<SpectatingService>();
  // Two matches were saved by request but only one of them ended, so the list must hold a single
  // fingerprint.
  EXPECT_EQ(service.saved.SavedVideos.Get(star.id), List<Text>{fingerprint}) << "what never ended takes no place";
  auto recorded = service.FindVideos([&](auto& video) { return video.Fingerprint == fingerprint; });
  ASSERT_EQ(recorded.size(), 1u);
  // The entry alone isn't enough: the recorded file has to be in the storage of the restarted
  // server, too.
  EXPECT_FALSE(later.Storage().Get(recorded[0]->FileName).empty());
}

// Goes through all that a spectator can do in a live match: likes, following, comments and gifts,
// with a second viewer and a member of staff beside him. It closes with the match's end, where the
// client that came in late must show the same result as the server.
TEST_F(Watching, AnotherClientsMatchIsJoinedInItsMiddleAndSeenToItsEnd) {
  ASSERT_TRUE(EnterLobby());
  // `kept` is what the player had before the gift: with 5 in hand after receiving 2, it is 3. He
  // gives both away below and must be back at exactly that amount.
  int32_t voucher = GetsVouchers(2), kept = Me().GetCollectionAmount(voucher) - 2;
  OtherMatchClient star(*this, "star");
  OtherClient fan(*this, "fan");
  auto& match = games.CreateMatch({.gameClassId = 1, .seats = {{star.id}}, .seed = 3});
  ASSERT_TRUE(star.JoinMatch());
  ASSERT_TRUE(WaitUntil([&] { return match.phase == sim::Match::Phase::Playing; }));
  match.SeatOf(star.id)->fighter->SetRobotControl(true);
  // Lets play run on before the client enters, so that it has to build the state from the middle
  // of the match.
  Wait(8);
  Click("SpectateBtn");
  Click("RecommendPage/PlayBtn");
  ASSERT_TRUE(WaitFor("GameObserveUI"));
  EXPECT_EQ(MeManager::Instance()->MyObCharacter()->myCharacterEntity()->PlayerID, star.id);
  EXPECT_EQ(star.CountPushes(MsgType::LIVE_GAME_BE_RECOMMENDED), 1);
  // An ordinary viewer gets no lists of heroes; tests that need them set `IsGM` first or watch as
  // a team's audience.
  EXPECT_FALSE(FindVisible("LeftScrollGrid"));

  ASSERT_EQ(fan.SendRequest(ReqType::PLAYER_ENTER_LIVE_GAME, match.game->Id).errCode, 0);
  fan.SendRequest(ReqType::LIVE_GAME_LIKE, List<int32_t>{star.id, 1});
  ExpectOneRequest(ReqType::LIVE_GAME_LIKE, "GameObserveUI/LikeBtn");
  // One like comes from the fan and one from this client, so 2 shows that the client is told of
  // the likes of others as well.
  ASSERT_TRUE(WaitUntil([] { return TextOf("GameObserveUI/LikeCount") == "2"; }));
  EXPECT_EQ(TextOf("ObserveCountText"), "2");
  {
    // Lives only within this block. Its destruction closes the connection, and the count of
    // viewers has to fall from 3 to 2 without a request to leave.
    OtherMatchClient staff(*this, "staff");
    server.GetPlayerToChange(staff.id).IsGM = true;
    auto watch = New<PlayerObserveGameRequest>();
    watch->PlayerId = star.id;
    ASSERT_EQ(staff.SendRequest(ReqType::PLAYER_OBSERVE_GAME, watch).errCode, 0);
    ASSERT_EQ(staff.Connect(), 0);
    EXPECT_TRUE(WaitUntil([] { return TextOf("ObserveCountText") == "3"; }, 1));
  }
  EXPECT_TRUE(WaitUntil([] { return TextOf("ObserveCountText") == "2"; }, 5)) << "his client is closed";
  Click("UnLikeBtn");
  Click("ConfirmBtn");
  // Taking back his own like leaves the fan's, so the count falls from 2 to 1 and not to 0.
  ASSERT_TRUE(WaitUntil(
      [] { return FindVisible("GameObserveUI/LikeBtn") && MeManager::Instance()->lvGameInfo->LikedCount == 1; }));
  Click("GameObserveUI/FollowBtn");
  ASSERT_TRUE(WaitFor("UnFollowBtn"));
  EXPECT_TRUE(server.Get<RelationService>().Follows(Me().Id, star.id));
  Click("UnFollowBtn");
  Click("ConfirmBtn");
  ASSERT_TRUE(WaitFor("GameObserveUI/FollowBtn"));

  // The fan's comment falls between these two clicks and must not appear on the screen, nor turn
  // up after the second click. The list of shown comments further down would reveal it.
  Click("BulletEnableBtn");
  fan.SendRequest(ReqType::LIVE_GAME_BULLET_MSG, Text("unseen"));
  Click("BulletDisableBtn");
  auto& blocked = server.Get<RelationService>().saved.Blocked[Me().Id];
  // Blocked on the server's own data. The fan's request still succeeds, so he isn't told, but the
  // comment must not reach this player.
  blocked.Add(fan.id);
  auto& watched = *server.Get<GameService>().WatchedBy(Me().Id);
  server.Get<SpectatingService>().LiveOf(watched)->LastSendBulletMsgTime.clear();  // The fan needn't wait.
  EXPECT_EQ(fan.SendRequest(ReqType::LIVE_GAME_BULLET_MSG, Text("from a blocked fan")).errCode, 0);
  blocked.erase(fan.id);
  // The tag is typed on purpose: the comment has to show as these very characters, not as bold
  // text.
  Types("GameObserveUI/Input", "<b>Go!");
  Click("SendMsgBtn");
  EXPECT_TRUE(WaitFor("SendMsgBtnDark"));
  Click("SelectVoucherBtn");
  Click("SelectVoucherPanel/ItemPrefab");
  Click("RewardBtn");
  Click("ConfirmBtn");
  // The first gift asks for confirmation. Once the quiet flag is set the second click gives at
  // once, which is why no `ConfirmBtn` follows it.
  ASSERT_TRUE(WaitUntil([] { return Me().ObserveAwardQuiet; }));
  Click("RewardBtn");
  Wait(3);
  SavePicture("live");
  EXPECT_EQ(Shown<BulletMsg>("Text"), List<Text>{"<b>Go!"});
  // Two gifts of one voucher each share a single banner that counts to 2, while the mail below
  // holds both vouchers.
  EXPECT_EQ(Shown<AwardMsg>("Count"), List<Text>{"x2"});
  EXPECT_EQ(Me().GetCollectionAmount(voucher), kept);
  EXPECT_EQ(MailedTo(star.id, voucher), 2);

  // Opened just before the match is finished, so that the end has to close it.
  Click("SelectVoucherBtn");
  match.Finish(0);
  // The ending is read after `Finish`, when the server's match is over and its scores are final.
  ExpectToSee(EndingOf(match));
  EXPECT_FALSE(FindVisible("SelectVoucherPanel")) << "it would lie below the word that the match is over";
  EXPECT_FALSE(FindVisible("GameObserveUI/Input")) << "the comments close with the match";
  // Each of these buttons may be hidden at the end, but one that shows must be reachable and not
  // lie under something else.
  for (auto* button : {"ExitBtn", "RewardBtn", "UnFollowBtn", "FollowBtn"}) {
    auto* shown = FindVisible(button);
    EXPECT_TRUE(!shown || IsTouchable(*shown)) << button;
  }
  Click("GameEndPanel/Btn");
  EXPECT_TRUE(IsInLobby());
  EXPECT_FALSE(FindVisible("MessageDialog"));
  // The fan is still watching; this client has left and the staff's is closed.
  EXPECT_EQ(match.SpectatorCount(), 1);
}

// Staff may watch a player who refuses spectators, and his like is accepted even after the end.
// Neither list of recordings may show the match for it, not even to the staff member who asks.
TEST_F(Watching, ALikeAfterTheEndShowsNobodyWhatIsHidden) {
  ASSERT_TRUE(EnterLobby());
  // Set before the match exists, so the refusal holds from its beginning to its end.
  server.GetPlayerToChange(101).RefuseObserve = true;
  auto& match = games.CreateMatch({.gameClassId = 1, .seats = {{101}}});
  OtherMatchClient staff(*this, "staff");
  server.GetPlayerToChange(staff.id).IsGM = true;
  auto watch = New<PlayerObserveGameRequest>();
  watch->GameId = match.game->Id;
  staff.SendRequest(ReqType::PLAYER_OBSERVE_GAME, watch);
  ASSERT_EQ(staff.Connect(), 0);
  while (!match.game->Started) match.Step();
  match.Finish(0);
  EXPECT_EQ(staff.SendRequest(ReqType::LIVE_GAME_LIKE, List<int32_t>{101, 1}).errCode, 0);
  for (int32_t list : {OperPlayerVideoGetList::Recommend, OperPlayerVideoGetList::Best}) {
    EXPECT_TRUE(staff.SendRequest(ReqType::VIDEO_GET_LIST, list).data.To<LVGameInfoListResponse>().GameList.empty())
        << list;
  }
}

// Covers the refusal for a recording and for a match still running. Both times the match must
// vanish from the lists, and entering it by its id must fail as if it didn't exist.
TEST_F(Watching, WhoRefusesToBeWatchedIsSeenNoLonger) {
  ASSERT_TRUE(EnterLobby());
  auto video = Records(1);
  auto& live = games.CreateMatch({.gameClassId = 1, .seats = {{101}}});
  OtherMatchClient viewer(*this, "viewer");
  // The requests go through a separate client, so the replies can be read directly and no screen
  // of the tested client opens.
  auto errorOf = [&](int32_t reqType, const Payload& req) { return viewer.SendRequest(reqType, req).errCode; };
  auto isListed = [&](int32_t reqType, int32_t list, int32_t gameId) {
    auto reply = viewer.SendRequest(reqType, list);
    return std::ranges::count(reply.data.To<LVGameInfoListResponse>().GameList, gameId, &LVGameInfo::GameId) > 0;
  };
  int32_t recorded = video->Players.begin()->first;
  // The third round lifts the refusal again: the recording must come back, which shows that it was
  // hidden and not deleted.
  for (bool refuses : {false, true, false}) {
    server.GetPlayerToChange(recorded).RefuseObserve = refuses;
    EXPECT_EQ(isListed(ReqType::VIDEO_GET_LIST, OperPlayerVideoGetList::Recommend, video->GameId), !refuses);
    EXPECT_EQ(errorOf(ReqType::PLAYER_ENTER_VIDEO, video->RowId),
              refuses ? ErrCode::VIDEO_GAME_NOT_FOUND_OR_UNLOADED : 0);
  }

  server.GetPlayerToChange(101).RefuseObserve = true;  // while he plays
  EXPECT_FALSE(isListed(ReqType::PLAYER_GET_LIVE_GAME_LIST, OperPlayerGetLiveGameList::Recommend, live.game->Id));
  EXPECT_EQ(errorOf(ReqType::PLAYER_ENTER_LIVE_GAME, live.game->Id), ErrCode::GAME_NOT_EXISTS);
}

// A spectator belongs to neither side, so the caption over the timer has to say that a side wins,
// whichever hero the update is about.
TEST_F(Watching, WhoOnlyWatchesReadsNoOrders) {
  ASSERT_TRUE(EnterLobby());
  auto& match = games.CreateMatch({.gameClassId = kStarMatch, .seed = 3});
  ASSERT_TRUE(WaitUntil([&] { return match.phase == sim::Match::Phase::Playing; }, 60));
  OperPlayerEnterLiveGame::DoOperation(match.game->Id);
  ASSERT_TRUE(WaitFor("GameObserveUI"));
  Wait(4);  // The goal is told first.
  // Tries the hero of the player being watched and the last one in the match. The caption must be
  // the same for both, although the client follows the first.
  for (auto* fighter : {match.SeatOf(MeManager::MainObservePlayerId())->fighter, match.fighters.back()}) {
    match.Announce<CharacterStarCompleteUpdateMsg>(MsgType::GAME_STAR_COMPLETE_UPDATE,
                                                   [&](auto& msg) { msg.CharacterId = fighter->Id(); });
    Wait(0.5);
    SavePicture(Format("watched_stars_{0}", fighter->Faction()));
    EXPECT_EQ(TextOf("Timer/Obj/Caption"), LanguageManager::GetText("hud_side_wins_in"));
  }
}

// The client takes the watched player for its own, and still must not show the panel on which a
// player waits for his hero to return.
TEST_F(Watching, WhoSeesHisOwnDuelAgainWaitsForNoHero) {
  ASSERT_TRUE(EnterLobby());
  auto& match = games.CreateMatch({.gameClassId = kTagDuel, .seats = {{101}}, .seed = 3});
  ASSERT_TRUE(WaitUntil([&] { return match.phase == sim::Match::Phase::Playing; }, 60));
  OperPlayerEnterLiveGame::DoOperation(match.game->Id);
  ASSERT_TRUE(WaitFor("GameObserveUI"));
  // Only the client's idea of its player changes. For the server the spectator keeps the id with
  // which he logged in.
  Me().Id = 101;  // as in a recording of the player's own match
  auto& seat = *match.SeatOf(101);
  for (int falls = 0; falls < 2; ++falls) {
    auto& fallen = *seat.fighter;
    // Ten times his present health is more than he can bear, so one blow fells him. Other tests
    // here use the same way.
    fallen.Hurt(fallen.self.Hp() * 10);
    Wait(1);
    EXPECT_FALSE(FindVisible("SoloRelivePanel")) << falls;
    // The seat gets another hero, not the old one revived, so the test waits for a different
    // fighter who is alive. Only then can the next round fell him.
    ASSERT_TRUE(WaitUntil([&] { return seat.fighter != &fallen && seat.fighter->Alive(); }, 10));
  }
}

// Modes with state beyond their entities: a grid of cells, a plane and a ring, heroes in turn.
struct WatchingModes : Watching, testing::WithParamInterface<int32_t> {};
// Watches the same match twice, first live from its middle and then as a replay from its start,
// and expects both to reach one ending. State that is missing on joining would show in the first
// pass, state that is missing in the recording in the second.
TEST_P(WatchingModes, LiveFromTheMiddleAndAsAReplayEndAlike) {
  ASSERT_TRUE(EnterLobby());
  Me().IsGM = true;  // who gets the lists of players
  auto& match = games.CreateMatch({.gameClassId = GetParam(), .seed = 7});
  // Kept as a number because the recording is looked up by it after the match has been finished
  // and left.
  int32_t gameId = match.game->Id;
  ASSERT_TRUE(WaitUntil([&] { return match.phase == sim::Match::Phase::Playing; }));
  Wait(20);
  OperPlayerEnterLiveGame::DoOperation(gameId);
  ASSERT_TRUE(WaitFor("GameObserveUI"));
  Wait(5);
  SavePicture(Format("live_{0}", GetParam()));
  match.Finish(0);
  Ending played = EndingOf(match);
  ExpectToSee(played);
  FindVisible("GameObserveUI/ExitBtn")->Get<Button>()->Click();
  ASSERT_TRUE(IsInLobby());

  OperPlayerEnterVideo::EnterCompetitionVideo(VideoRowIdOf(server, gameId));
  ASSERT_TRUE(WaitFor("GameObserveUI"));
  // The match was played for about 25 seconds, 20 before the client came and 5 after. At 22 the
  // picture is taken shortly before the end, and `ExpectToSee` waits for the rest.
  Wait(22);
  SavePicture(Format("replay_{0}", GetParam()));
  ExpectToSee(played);
}
// The numbers are the classes of the modes; they also name the tests and the pictures. 13 and 15
// are the tag duel and the royale in squads that other tests here use.
INSTANTIATE_TEST_SUITE_P(, WatchingModes, testing::Values(7, 13, 15), testing::PrintToStringParamName());

TEST_F(Watching, TheCameraGoesOnToThePlayersNextHero) {
  constexpr int32_t kTagDuel = 13;
  ASSERT_TRUE(EnterLobby());
  auto& match = games.CreateMatch({.gameClassId = kTagDuel});
  ASSERT_TRUE(WaitUntil([&] { return match.phase == sim::Match::Phase::Playing; }));
  OperPlayerEnterLiveGame::DoOperation(match.game->Id);
  ASSERT_TRUE(WaitFor("GameObserveUI"));
  EXPECT_FALSE(FindVisible("LeftScrollGrid"));
  // Asks for the hero's id and not the player's: in this mode the player stays the same and only
  // his hero is replaced, so `PlayerID` would show no change.
  auto watchedHero = [] { return MeManager::Instance()->MyObCharacter()->myCharacterEntity()->Id; };
  auto& player = *match.SeatOf(MeManager::MainObservePlayerId());
  int32_t first = watchedHero();
  ASSERT_EQ(first, player.fighter->Id());
  player.fighter->Hurt(player.fighter->self.Hp() * 10);
  // Both conditions are needed: the view has left the first hero, and it is on the one that the
  // seat holds now.
  EXPECT_TRUE(WaitUntil([&] { return watchedHero() != first && watchedHero() == player.fighter->Id(); }, 20));
}

// The last side wins here, and the dead don't come back.
struct WatchingLastSides : Watching, testing::WithParamInterface<int32_t> {};
// Follows two deaths in a row. The camera stays on the fallen for a while, then goes to somebody
// alive, and does so again when that one falls.
TEST_P(WatchingLastSides, TheCameraGoesOnToSomebodyElseWhenThePlayerIsOut) {
  ASSERT_TRUE(EnterLobby());
  auto& match = games.CreateMatch({.gameClassId = GetParam(), .seed = 7});
  // A seat may have no fighter yet, or one who is still on the plane. The test waits until all
  // have landed before it fells anyone.
  auto isOnTheGround = [](auto& seat) { return seat.fighter && !seat.fighter->Doing(MyActionType::RidePlane); };
  ASSERT_TRUE(WaitUntil(
      [&] { return match.phase == sim::Match::Phase::Playing && std::ranges::all_of(match.seats, isOnTheGround); },
      60));
  OperPlayerEnterLiveGame::DoOperation(match.game->Id);
  ASSERT_TRUE(WaitFor("GameObserveUI"));
  auto followed = [] { return MeManager::Instance()->MyObCharacter()->myCharacterEntity()->PlayerID; };
  int32_t watched = MeManager::MainObservePlayerId();
  ASSERT_EQ(followed(), watched);

  // Holds the player followed most recently, so the second round fells the one the camera has just
  // moved to, not the first one again.
  int32_t last = watched;
  for (int falls = 0; falls < 2; ++falls) {
    auto& fighter = *match.SeatOf(last)->fighter;
    fighter.Hurt(fighter.self.Hp() * 10);
    Wait(1);
    EXPECT_EQ(followed(), last) << "The viewer sees the fall.";
    ASSERT_TRUE(WaitUntil([&] { return followed() != last; }, 5));
    last = followed();
    EXPECT_TRUE(match.SeatOf(last)->fighter->Alive());
  }
  SavePicture(Format("last_sides_{0}", GetParam()));
  // Only the camera moved on. The player whom the spectator chose is still the same, unlike in the
  // tests where the choice itself passes to a mate.
  EXPECT_EQ(MeManager::MainObservePlayerId(), watched);
}
INSTANTIATE_TEST_SUITE_P(, WatchingLastSides, testing::Values(/*free fight*/ 2, /*royale*/ 8),
                         testing::PrintToStringParamName());

// The watched player leaves while the match hasn't begun, so he never gets to play in it. The
// choice of whom to watch, the camera and the name on the screen must all pass to his mate.
TEST_F(Watching, TheCameraGoesOnToAMateWhenThePlayerLeavesBeforeTheStart) {
  ASSERT_TRUE(EnterLobby());
  OtherMatchClient star(*this, "star");
  OtherMatchClient mate(*this, "mate");
  auto& match = games.CreateMatch({.gameClassId = 1, .seats = {{star.id}, {mate.id}}, .seed = 3});
  ASSERT_TRUE(star.JoinMatch() && mate.JoinMatch());
  OperPlayerEnterLiveGame::DoOperation(match.game->Id);
  ASSERT_TRUE(WaitFor("GameObserveUI"));
  ASSERT_EQ(MeManager::MainObservePlayerId(), star.id);
  // Makes sure that the star really leaves before play starts; otherwise the test would check a
  // different case without notice.
  ASSERT_NE(match.phase, sim::Match::Phase::Playing);
  ASSERT_EQ(star.SendRequest(ReqType::PLAYER_EXIT_GAME, New<PlayerRequestData>()).errCode, 0);
  ASSERT_TRUE(WaitUntil([&] { return match.phase == sim::Match::Phase::Playing; }));
  Wait(1);
  EXPECT_EQ(MeManager::MainObservePlayerId(), mate.id);
  EXPECT_EQ(MeManager::Instance()->MyObCharacter()->myCharacterEntity()->PlayerID, mate.id);
  EXPECT_EQ(TextOf("Watched/Name"), server.GetPlayer(mate.id).Name);
}

// By the time the client enters, the first fighter of a side is down and the next has come in. The
// client must pick the one who fights now, on the same side.
TEST_F(Watching, WhoComesLateToARelaySeesWhoFightsNow) {
  constexpr int32_t kRelay = 14;
  ASSERT_TRUE(EnterLobby());
  auto& match = games.CreateMatch({.gameClassId = kRelay, .listType = GameListType::Guild});
  ASSERT_TRUE(WaitUntil([&] { return match.phase == sim::Match::Phase::Playing; }));
  auto& first = match.seats.front();
  size_t heroesBefore = match.fighters.size();
  first.fighter->Hurt(first.fighter->self.Hp() * 10);
  // The fallen hero stays in the list, so a longer list means that the next one has entered.
  ASSERT_TRUE(WaitUntil([&] { return match.fighters.size() > heroesBefore; }, 20)) << "the next one comes in";
  OperPlayerEnterLiveGame::DoOperation(match.game->Id);
  ASSERT_TRUE(WaitFor("GameObserveUI"));
  auto& watched = *match.SeatOf(MeManager::MainObservePlayerId());
  EXPECT_NE(watched.Id(), first.Id());
  EXPECT_EQ(watched.Faction(), first.Faction());
  EXPECT_EQ(MeManager::Instance()->MyObCharacter()->myCharacterEntity()->Id, watched.fighter->Id());
}

// As a fallen player does, until he is back or loses his link.
TEST_F(Watching, WhoeverComesLaterFollowsTheMateThatThePlayerFollows) {
  ASSERT_TRUE(EnterLobby());
  // Held by pointer so that the connection can be dropped in the middle of the test with `reset`.
  auto star = std::make_unique<OtherMatchClient>(*this, "star");
  auto& match = games.CreateMatch({.gameClassId = 1, .seats = {{star->id}}, .seed = 3});
  ASSERT_TRUE(star->JoinMatch());
  ASSERT_TRUE(WaitUntil([&] { return match.phase == sim::Match::Phase::Playing; }));
  auto& seat = *match.SeatOf(star->id);
  constexpr int32_t kNextHero = 1;
  for (int i = 0; i < 2; ++i)  // The first is himself.
    ASSERT_EQ(star->SendCommand(ReqType::GAME_OBSERVE_PLAYER, List<int32_t>{kNextHero}), 0);
  // Confirms that the star looks at somebody other than himself, without which the check of the
  // camera would prove nothing.
  ASSERT_NE(seat.observedCharacterId, seat.fighter->Id());

  OperPlayerEnterLiveGame::DoOperation(match.game->Id);
  ASSERT_TRUE(WaitFor("GameObserveUI"));
  // Compares the object that the camera follows with the hero's node on the client, since the
  // player being watched needn't change here.
  auto follows = [](int32_t hero) {
    return FollowCameraController::Instance()->FollowObj() == GameObjectManager::Find(hero)->node;
  };
  EXPECT_TRUE(follows(seat.observedCharacterId));
  // With the star's link gone, the choice he made no longer counts and the view returns to his own
  // hero.
  star.reset();
  EXPECT_TRUE(WaitUntil([&] { return follows(seat.fighter->Id()); }, 5));
}

TEST_F(Watching, AMatchGoesOnForItsSpectatorsWhenOnlyRobotsAreLeft) {
  ASSERT_TRUE(EnterLobby());
  OtherMatchClient star(*this, "star");
  auto& match = games.CreateMatch({.gameClassId = 1, .seats = {{star.id}}, .seed = 3});
  // The match is removed by the end of the test, when a reference to it may no longer be used; the
  // id can still be looked up.
  const int32_t id = match.game->Id;
  ASSERT_TRUE(star.JoinMatch());
  ASSERT_TRUE(WaitUntil([&] { return match.phase == sim::Match::Phase::Playing; }));
  OperPlayerEnterLiveGame::DoOperation(id);
  ASSERT_TRUE(WaitFor("GameObserveUI"));
  // The only human player is gone. The spectator alone must now keep the match going.
  games.Leave(star.id);
  Wait(3);
  EXPECT_TRUE(match.phase == sim::Match::Phase::Playing);
  EXPECT_FALSE(FindVisible("GameEndPanel"));

  // A spectator has a seat that `SeatOf` finds, and here his link is cut without his having left.
  match.Disconnect(*match.SeatOf(Me().Id));
  Wait(25);
  EXPECT_TRUE(match.phase == sim::Match::Phase::Playing) << "He may come back.";
  // After 25 seconds the match must still run, and within 10 more it must be gone, so the server's
  // patience ends somewhere between 25 and 35.
  EXPECT_TRUE(WaitUntil([&] { return !games.Find(id); }, 10)) << "Robots would play for nobody.";
}

// His own match is announced while his client still asks to leave the one that he watches.
TEST_F(Watching, WhoLeavesKeepsHisOwnMatchThatBeginsJustThen) {
  ASSERT_TRUE(EnterLobby());
  auto& watched = games.CreateMatch({.gameClassId = 1});
  ASSERT_TRUE(WaitUntil([&] { return watched.phase == sim::Match::Phase::Playing; }));
  bool viaGameLink = true;
  // Tries the two ways of leaving. The plus turns each lambda into a plain function pointer, so
  // both have one type and fit into one list.
  for (auto leave : {+[] { OperLiveGameExitObserve::DoOperation(); }, +[] { LobbyManager::ExitObserveGame(); }}) {
    SCOPED_TRACE(viaGameLink);
    OperPlayerEnterLiveGame::DoOperation(watched.game->Id);
    ASSERT_TRUE(WaitFor("GameObserveUI"));
    leave();
    // Created right after `leave` with no waiting between, so the request to leave is still on its
    // way. When it is handled it must not take the player out of this new match.
    auto& own = games.CreateMatch({.gameClassId = 1, .seats = {{Me().Id}}});
    ASSERT_TRUE(WaitUntil([&] { return MeManager::MainGame() && MeManager::MainGame()->Id == own.game->Id; }, 20));
    ASSERT_TRUE(WaitUntilPlaying());
    EXPECT_FALSE(FindVisible("MessageDialog") || MeManager::Instance()->IsObserve);
    // The client's view was checked above; this is the server's.
    EXPECT_EQ(games.MatchOf(Me().Id), &own);
    LobbyManager::ExitToLobby();
    ASSERT_TRUE(WaitForScene("NewLobby"));
    Wait(3);
    EXPECT_FALSE(IsOpen("Hall/ObserveHallPanel")) << "he comes from his own match";
    viaGameLink = false;
  }
}

TEST_F(Watching, WhoLeavesADuelThatIsCalledOffWatchesNoMore) {
  ASSERT_TRUE(EnterLobby());
  OtherMatchClient host(*this, "host");
  // The second seat belongs to a player without a client, and robots may not fill in. The duel
  // therefore stands still before play, and can be called off.
  auto& duel = games.CreateMatch({.gameClassId = 1,
                                  .seats = {{host.id, 0}, {LocalServer::kFirstSampleId, 1}},
                                  .listType = GameListType::Solo,
                                  .fillWithRobots = false});
  ASSERT_TRUE(host.JoinMatch());
  OperPlayerEnterLiveGame::DoOperation(duel.game->Id);
  ASSERT_TRUE(WaitFor("GameObserveUI"));
  EXPECT_EQ(games.WatchedBy(Me().Id), &duel);
  EXPECT_TRUE(server.Get<AccountService>().StatusOf(Me().Id)->InGame()) << "or his friends would invite him";
  // One side leaves through the server, and with nobody to replace it the duel ends. The spectator
  // is told by a dialog, and closing it takes him back to the lobby.
  duel.Leave(duel.seats[1]);
  ASSERT_TRUE(WaitFor("MessageDialog"));
  Click("MessageDialog/CloseBtn");
  ASSERT_TRUE(IsInLobby());
  EXPECT_FALSE(games.WatchedBy(Me().Id));
}

TEST_F(Watching, TheSidesOfABattleRoyaleStandInTwoHalves) {
  constexpr int32_t kAlone = 8;      // ten players
  constexpr int32_t kInSquads = 15;  // four squads of two
  ASSERT_TRUE(EnterLobby());
  Me().IsGM = true;  // who gets the lists of players
  // Ten single players give two lists of 5 rows with one hero each. Four squads of two give two
  // lists of 2 rows with two heroes each, so `Hero2` must exist in the second case and not in the
  // first.
  for (auto [gameClassId, rows, heroesInRow] : {std::tuple(kAlone, 5, 1), std::tuple(kInSquads, 2, 2)}) {
    SCOPED_TRACE(gameClassId);
    auto& match = games.CreateMatch({.gameClassId = gameClassId});
    ASSERT_TRUE(WaitUntil([&] { return match.phase == sim::Match::Phase::Playing; }));
    OperPlayerEnterLiveGame::DoOperation(match.game->Id);
    ASSERT_TRUE(WaitFor("GameObserveUI"));
    Wait(1);
    SavePicture(Format("royale_{0}", gameClassId));
    for (std::string list : {"LeftScrollGrid", "RightScrollGrid"}) {
      EXPECT_EQ(FindVisible(list)->Get<ScrollGrid>()->MyCount(), rows) << list;
      EXPECT_EQ(FindVisible(list + "/Hero2") != nullptr, heroesInRow == 2) << list;
    }
    Click("GameObserveUI/ExitBtn");
    ASSERT_TRUE(IsInLobby());
  }
}

// The training's screen opens for a spectator as well, but without the button for weapons, which
// would change somebody else's training.
TEST_F(Watching, ATrainingsToolsAreForWhoTrains) {
  ASSERT_TRUE(EnterLobby());
  auto& match = games.CreateMatch({.gameClassId = 5, .seats = {{101}}});
  ASSERT_TRUE(WaitUntil([&] { return match.phase == sim::Match::Phase::Playing; }));
  OperPlayerEnterLiveGame::DoOperation(match.game->Id);
  ASSERT_TRUE(WaitFor("GameObserveUI"));
  Wait(1);
  SavePicture("live_training");
  EXPECT_TRUE(FindVisible("GameTrainingNoviceUI"));
  EXPECT_FALSE(FindVisible("GameTrainingNoviceUI/WeaponBtn"));
}

// A comment, a like and a gift are left during one replay and looked for in a second one. The
// comment has to return at the moment of play at which it was written.
TEST_F(Watching, AReplayKeepsWhatItsSpectatorsLeave) {
  ASSERT_TRUE(EnterLobby());
  int32_t voucher = GetsVouchers(1);
  auto video = Records(20, GameListType::Competition);
  OperPlayerEnterVideo::EnterCompetitionVideo(video->RowId);
  ASSERT_TRUE(WaitFor("GameObserveUI"));
  Wait(3);
  Types("GameObserveUI/Input", "Look!");
  Click("SendMsgBtn");
  int64_t written = Playback().CurrentPlaybackTime;
  Click("GameObserveUI/LikeBtn");
  Click("RewardBtn");
  Click("ConfirmBtn");
  EXPECT_TRUE(WaitUntil([] { return Shown<BulletMsg>("Text").size() == 1 && Shown<AwardMsg>("Name").size() == 1; }, 3));
  // Read from the server, so the voucher has really been spent and not just hidden on the client.
  EXPECT_EQ(MeOnServer().GetCollectionAmount(voucher), 0) << "it has been given";
  Click("GameObserveUI/ExitBtn");
  ASSERT_TRUE(IsInLobby());

  // Spoils the stored file after the first viewing. The second replay can only work if the client
  // plays the copy that it already has.
  server.Storage().Put(video->FileName, "the device has it now");
  Click("Tabs/Best");
  ASSERT_TRUE(WaitFor("BestPage/PlayBtn"));
  EXPECT_EQ(TextOf("BestPage/LikeCount"), "1");
  Click("BestPage/PlayBtn");
  // The button for taking back a like shows at once, so the like given in the first viewing is
  // remembered.
  ASSERT_TRUE(WaitFor("UnLikeBtn"));
  ASSERT_TRUE(WaitUntil([] { return Shown<BulletMsg>("Text") == List<Text>{"Look!"}; }, 10));
  // The wait above ends as soon as the comment appears, so the playback time read here is the
  // moment of its showing. It may be up to 300 off the time noted when it was sent.
  EXPECT_NEAR(Playback().CurrentPlaybackTime, written, 300);
}

// The audience of a private team sees the lists of heroes and follows whoever of a side is alive.
// It can leave even when its handle to the match is useless, while a stranger can't get in at all.
TEST_F(Watching, ATeamsAudienceFollowsTheLivingAndCanAlwaysLeave) {
  ASSERT_TRUE(EnterLobby());
  OtherMatchClient host(*this, "host");
  auto& teams = server.Get<TeamService>();
  auto team = teams.Make(1, GameListType::Private);
  team->SetAudience(true);
  teams.AddLeader(team, server.GetPlayerToChange(host.id), 0);
  // Together with the host on side 0 this makes two against two, so the first watched player has
  // exactly one mate.
  for (int32_t faction : {0, 1, 1}) teams.AddRobot(team, faction);
  OperPlayerTeamJoin::DoOperation(team->Id, Team::AUDIENCE_FACTION, nullptr, {});
  ASSERT_TRUE(WaitUntil([] { return bool(MeManager::MainTeam()); }, 1));
  teams.StartMatch(team);
  ASSERT_TRUE(host.JoinMatch());
  auto& match = *games.MatchOf(host.id);
  ASSERT_TRUE(
      WaitUntil([&] { return match.phase == sim::Match::Phase::Playing && FindVisible("LeftScrollGrid/Selected"); }));
  Wait(4);
  SavePicture("audience");
  EXPECT_EQ(OtherClient(*this, "stranger").SendRequest(ReqType::PLAYER_ENTER_LIVE_GAME, match.game->Id).errCode,
            ErrCode::GAME_NOT_EXISTS);

  auto& first = *match.SeatOf(MeManager::MainObservePlayerId());
  // The search must succeed, since its result is used at once; two players on each side guarantee
  // it.
  auto& mate =
      *std::ranges::find_if(match.seats, [&](auto& it) { return &it != &first && it.Faction() == first.Faction(); });
  auto falls = [](sim::Seat& seat) { seat.fighter->Hurt(seat.fighter->self.Hp() * 10); };
  falls(first);
  // Here the choice itself passes to the mate, not only the camera.
  ASSERT_TRUE(WaitUntil([&] { return MeManager::MainObservePlayerId() == mate.Id(); }, 2));
  EXPECT_EQ(MeManager::Instance()->MyObCharacter()->myCharacterEntity()->PlayerID, mate.Id());
  EXPECT_FALSE(FindVisible("LeftScrollGrid/Hero2"));

  // Now his whole side is down. The camera stays with him when he is back, whoever falls then.
  falls(mate);
  ASSERT_TRUE(WaitUntil([&] { return first.fighter->Alive() && mate.fighter->Alive(); }, 20));
  // An opponent falls after both are back. That must not move the view from the mate, although the
  // player watched first is alive again.
  falls(*std::ranges::find_if(match.seats, [&](auto& it) { return it.Faction() != first.Faction(); }));
  Wait(0.5);
  EXPECT_EQ(MeManager::MainObservePlayerId(), mate.Id());

  // Leaving must not depend on this handle, so it is overwritten before the button is clicked.
  MeManager::Instance()->GameManagerHandle = -1;
  Click("GameObserveUI/ExitBtn");
  EXPECT_TRUE(WaitForScene("NewLobby"));
  Wait(1);
  EXPECT_FALSE(FindVisible("Hall/ObserveHallPanel"));
}

// Two separate checks: the rules by which a comment is accepted, on a bare `LVGameInfo`, and the
// choice of lane on the screen.
TEST_F(Watching, CommentsAreCheckedAndTakeTheFirstFreeLane) {
  ASSERT_TRUE(EnterLobby());
  LVGameInfo match;
  // Each row gives the time passed, the sender, the length and the result. Thirty characters pass
  // and 31 don't; none at all is refused. After 9900 sender 1 must still wait, but sender 2 may
  // speak, since the wait is per sender and his refused comment didn't start one. Another 100 make
  // 10000, and sender 1 may speak again.
  for (auto [later, sender, length, errCode] : {std::tuple<int, int, int, int>(0, 1, 30, 0),
                                                {0, 2, 31, ErrCode::PLAYER_MESSAGE_TOO_LONG},
                                                {0, 1, 0, ErrCode::PLAYER_MESSAGE_NULL},
                                                {9900, 1, 1, ErrCode::PLAYER_MESSAGE_COOL_DOWN},
                                                {0, 2, 1, 0},
                                                {100, 1, 1, 0}}) {
    clock.Advance(later);
    auto comment = New<BulletMsgInfo>();
    comment->PlayerId = sender;
    comment->Message = std::string(length, 'o');
    EXPECT_EQ(match.OnBulletMsg(comment), errCode) << length;
  }

  auto& screen = *WindowManager::Instance()->Popup("GameObserveUI")->Find("BulletScreen")->Get<BulletScreen>();
  // Starts the search away from 0, so the expected lanes show that it wraps round after the last:
  // 2, 3, 0, 1.
  screen.StartLine = 2;
  List<int32_t> lanes;
  auto fire = [&] {
    screen.FireMsg([&](int32_t lane, IBullet& item) {
      // `emplace_back` returns the new element, so the lane is noted and passed on in one
      // expression.
      dynamic_cast<BulletMsg&>(item).Init(1, Me().Icon, "Ann", "Hello", lanes.emplace_back(lane));
    });
  };
  for (int i = 0; i < 4; ++i) fire();
  // Long enough for all four comments to have left, so the fifth finds the first lane free again.
  Wait(screen.BulletTime + 4);
  fire();
  EXPECT_EQ(lanes, (List<int32_t>{2, 3, 0, 1, 2}));
  // The argument `true` also counts inactive items. Five in all means that the fifth comment got
  // an old item and not a new one.
  EXPECT_EQ(screen.node->GetAll<BulletMsg>(true).size(), 5u) << "their shape, and four that are used again";
}

TEST_F(Watching, AGiftsBannerDoesNotKeepTheFaceOfTheGiverBefore) {
  ASSERT_TRUE(EnterLobby());
  auto& screen = *WindowManager::Instance()->Popup("GameObserveUI")->Find("AwardScreen")->Get<BulletScreen>();
  // Shows one banner without a face and returns its image. The callback runs within `FireMsg`, so
  // `face` is set by the time it is used.
  auto fire = [&](const Text& name) -> RawImage& {
    Ptr<RawImage> face;
    screen.FireMsg([&](int32_t lane, IBullet& item) {
      dynamic_cast<AwardMsg&>(item).Init(/*playerIcon=*/{}, name, ChestManager::myVouchers[0]->Id, 1, "Star", lane);
      face = item.node->Find("Icon")->Get<RawImage>();
    });
    return *face;
  };
  auto& face = fire("Ann");
  // Stands for the picture of an earlier giver, put there directly because no icon is loaded in
  // this test.
  face.texture = New<Texture>(1, 1);
  Wait(screen.BulletTime + 5);
  // Without this the last check could pass on a fresh banner, which has no picture anyway.
  ASSERT_EQ(&fire("Bob"), &face) << "the banner is used again";
  EXPECT_FALSE(face.texture);
}

// ---- the hall

TEST_F(Watching, TheHallShowsFriendsGuildsAndTournaments) {
  ASSERT_TRUE(EnterLobby());
  // Recorded in the order 2, 0, 1, so the page can't show them by level just because they were
  // played that way.
  for (int32_t level : {2, 0, 1}) Records(0, GameListType::Competition, level);
  auto lost = Records(0);
  Click("SpectateBtn");
  ASSERT_TRUE(WaitFor("RecommendTagsParent"));
  auto tags = FindVisible("RecommendTagsParent")->GetAll<Label>();  // some wear the newest costume, too
  EXPECT_EQ(std::ranges::count(tags, LanguageManager::GetText("RecommendLiveTag.ManyWins"), &Label::text), 1);
  SavePicture("hall");
  Click("Tabs/Friend");
  ASSERT_TRUE(WaitFor("FriendPage/Players/Second"));
  EXPECT_EQ(TextOf("FriendPage/Players/Name"), server.GetPlayer(LocalServer::kFirstSampleId).Name);
  EXPECT_EQ(FindVisible("FriendPage")->GetBelow<ScrollGrid>()->MyCount(), 1) << "however many friends play in it";
  EXPECT_FALSE(FindVisible("Tabs/GM"));

  Click("Tabs/Match");
  // The row may be there before the guild's name has arrived, so the test waits for both.
  ASSERT_TRUE(
      WaitUntil([] { return FindVisible("MatchPage/Guilds/First") && !TextOf("MatchPage/Guilds/Name").empty(); }));
  Click("MatchPage/Guilds/Icon");
  ASSERT_TRUE(WaitFor("GuildPanel"));
  CloseWindow();

  Click("Tabs/Competition");
  ASSERT_TRUE(WaitFor("CompetitionPage/PlayerLists/Head"));
  auto title = [](int level) { return LanguageManager::GetText(Format("CompetitionTitle{0}", level)); };
  EXPECT_EQ(Shown<ObserveListPanelItem>("GameName"), (List<Text>{title(0), title(1), title(2)}));

  ExpectError("Download Failed");
  // Changes the client's entry alone. The server still lets the player enter the recording, but
  // there is no file by this name to download.
  lost->FileName = "gone.bin";
  OperPlayerEnterVideo::DoOperation(lost, [=] { ObserveListPanelItem::DownloadAndPlay(lost); });
  ExpectMessage(LanguageManager::GetText("DownloadFileFailed"));
  // After the failed download the client may not believe that it is watching, or keep the dialog
  // of the download open.
  EXPECT_FALSE(MeManager::Instance()->IsObserve || FindVisible("MessageDialogObserve"));
}

TEST_F(Watching, TheTimeOfAListedMatchDoesntBeginAnewWithPlay) {
  ASSERT_TRUE(EnterLobby());
  OtherClient viewer(*this, "viewer");
  auto listed = [&] {
    int32_t list = OperPlayerGetLiveGameList::Recommend;
    auto reply = viewer.SendRequest(ReqType::PLAYER_GET_LIVE_GAME_LIST, list);
    return reply.data.To<LVGameInfoListResponse>().GameList[0];
  };
  auto before = listed();
  // The listed match is one that the server already runs for its sample players, so the test
  // needn't create any.
  auto& match = *games.Find(before->GameId);
  // The first reading has to come from before play; otherwise the two times would agree without
  // proving anything.
  ASSERT_NE(match.phase, sim::Match::Phase::Playing);
  ASSERT_TRUE(WaitUntil([&] { return match.phase == sim::Match::Phase::Playing; }, 20));
  EXPECT_EQ(listed()->GameStartTime, before->GameStartTime);
}

// Goes through the searches for staff with input that is refused and input that finds something,
// then the paging, and finally enters a match straight from its id.
TEST_F(Watching, StaffSearchAndGoStraightIn) {
  ASSERT_TRUE(EnterLobby());
  // The client decides by its own flag whether to show the tab, and the server decides by its flag
  // whether to answer, so both are set.
  Me().IsGM = MeOnServer().IsGM = true;
  auto video = Records(0);
  games.CreateMatch({.gameClassId = 1});
  auto& match = games.CreateMatch({.gameClassId = 1, .seats = {{LocalServer::kFirstSampleId + 9}}});
  Click("SpectateBtn");
  Click("Tabs/GM");
  Text game = ToText(match.game->Id);
  // Gives the hour so many days from the recording's start, in the ten digits that the search
  // expects.
  auto hour = [&](int days) { return video->GameStartTime.AddDays(days).ToString("yyyyMMddHH"); };
  auto said = [](const char* key, const char* what = "") { return LanguageManager::GetText(key, what); };
  // A row has either a `refusal`, which is expected in a dialog, or `found`, which has to occur in
  // the first result.
  struct Search {
    std::string button;
    List<Text> typed;
    Text refusal, found;
  };
  // The searches by time name the later hour first. From two days after to one day after the start
  // there is nothing; from one day after to one day before lies the recording. `20260101` lacks
  // the hour and is refused, whereas blanks and a plus sign around an id are accepted.
  for (auto& [button, typed, refusal, found] : std::vector<Search>{
           {"SearchLiveByPlayerIdBtn", {""}, said("{0} 不能为空", "PlayerId")},
           {"SearchLiveByGameIdBtn", {"x"}, said("{0} 输入有误", "GameId")},
           {"SearchVideoByTimeBtn", {"20260101", hour(1), "0"}, said("时间格式错误")},
           {"SearchVideoByTimeBtn", {hour(2), hour(1), "0"}, said("没有数据")},
           {"SearchVideoByTimeBtn", {hour(1), hour(-1), "0"}, {}, Format("RowId {0} ", video->RowId)},
           {"SearchVideoByGameIdBtn", {Format(" +{0} ", video->GameId)}, {}, Format("RowId {0} ", video->RowId)},
           {"SearchLiveByGameIdBtn", {game}, {}, "游戏ID " + game},
           {"SearchLiveByPlayerIdBtn", {"110"}, {}, "玩家ID 110"}}) {
    SCOPED_TRACE(button + ' ' + typed[0]);
    Click("OpenSearchBtn");
    // The fields are numbered from 1, the list from 0.
    for (int i = 0; i < typed.Count(); ++i) Types(Format("{0}/Input{1}", button, i + 1), typed[i]);
    Click(button);
    if (!refusal.empty()) {
      ExpectMessage(refusal);
      continue;
    }
    ASSERT_TRUE(WaitFor("GMPage/RowId"));
    EXPECT_NE(TextOf("GMPage/RowId").find(found), Text::npos) << TextOf("GMPage/RowId");
  }
  Click("OpenSearchBtn");
  Click("ListAllLivesByPlayerIdBtn");
  // Going back on the first page and forward on the last changes nothing: the steps give 1/2, 2/2
  // and 2/2 again.
  for (auto [button, page] : {std::pair("PrevBtn", "1/2"), {"NextBtn", "2/2"}, {"NextBtn", "2/2"}}) {
    Click(button);
    Wait(0.2);
    EXPECT_EQ(TextOf("PageNode/Page"), page);
  }
  for (auto* other : games.Matches()) {
    if (other != &match) other->Finish(0);  // Their players filled the second page.
  }
  // The page that was shown no longer exists, which the player is told. The next click then works
  // with the new count and gives 1/1.
  Click("NextBtn");
  ExpectMessage(said("没有数据"));
  Click("NextBtn");
  EXPECT_TRUE(WaitUntil([] { return TextOf("PageNode/Page") == "1/1"; }, 1));

  // With -1 in place of a player the first seat is watched.
  OperPlayerObserveGame::DoOperation(match.game->Id, -1);
  ASSERT_TRUE(WaitFor("RightScrollGrid/Hero1"));
  EXPECT_EQ(MeManager::MainObservePlayerId(), match.seats[0].Id());
  Click("GameObserveUI/ExitBtn");
  ASSERT_TRUE(IsInLobby());
  EXPECT_EQ(match.SpectatorCount(), 0);
}

// The leader of the player's team starts a match just when the player opens a recording.
TEST_F(Watching, AMatchOfHisOwnIsNotLostToARecording) {
  ASSERT_TRUE(EnterLobby());
  auto video = Records(3);
  ASSERT_TRUE(video);
  // Puts the new match exactly between the request and its answer: the replacement creates it
  // first and then lets the usual handler reply. The client thus learns of both almost together,
  // and its own match has to win.
  server.answers[ReqType::PLAYER_ENTER_VIDEO] = [&](Call& call) {
    games.CreateMatch({.gameClassId = 1, .seats = {{Me().Id}}});
    return Handlers::All().at(ReqType::PLAYER_ENTER_VIDEO)(server, call);
  };
  OperPlayerEnterVideo::DoOperation(video, [&] { ObserveListPanelItem::DownloadAndPlay(video); });
  EXPECT_TRUE(WaitUntilPlaying());
  EXPECT_FALSE(MeManager::Instance()->IsWatchingVideo);
}

TEST_F(Watching, AMatchOfHisOwnThatBeginsWhileHisLinkIsDownTakesHimFromARecording) {
  ASSERT_TRUE(EnterLobby());
  // A minute of recording, so that it can't run out by itself while the test waits for the client
  // to reconnect.
  auto video = Records(60);
  ASSERT_TRUE(video);
  OperPlayerEnterVideo::DoOperation(video, [&] { ObserveListPanelItem::DownloadAndPlay(video); });
  ASSERT_TRUE(WaitUntil([] { return MeManager::MainGame() && MainGame().Started; }));
  ASSERT_TRUE(MeManager::Instance()->IsWatchingVideo);
  server.DropPlayerConnections();
  // Created while the connection is down, so the client can't hear of it directly and must learn
  // of it after reconnecting.
  games.CreateMatch({.gameClassId = 1, .seats = {{Me().Id}}});
  EXPECT_TRUE(WaitUntil([] { return !MeManager::Instance()->IsWatchingVideo; }, 10));
  EXPECT_TRUE(WaitUntilPlaying());
}

TEST_F(Watching, WhoHasTooManyRecordsIsAskedOnce) {
  ASSERT_TRUE(EnterLobby());
  int asked = 0;
  // Plays a server whose store of records is full: it refuses until the request says that the
  // player has agreed.
  server.answers[ReqType::GAME_RECORD_SAVE_SELF] = [&](Call& call) {
    ++asked;
    Require(!call.msg.data.To<PlayerSaveRecordRequest>().NeedConfirm, ErrCode::PLAYER_RECORD_MAX);
    return New<ResponseData>();
  };
  // No match is entered here, so the ids that the operation needs are set by hand.
  MeManager::Instance()->GameNodeId = MeManager::Instance()->GameManagerHandle = 1;
  bool saved = false;
  OperGaMaSaveGameRecordSelf::DoOperation(1, "print", true, [&] { saved = true; });
  Click("ConfirmBtn");
  EXPECT_TRUE(WaitUntil([&] { return saved; }, 1));
  // One request that is refused and one after the confirmation; any more would mean that the
  // player is asked again.
  EXPECT_EQ(asked, 2);
}

TEST_F(Watching, ThePartsThatNoButtonLeadsToWork) {
  ASSERT_TRUE(EnterLobby());
  auto& wall = *WindowManager::Open<LiveGameWallPanel>();
  wall.LiveList.emplace_back(New<LVGameInfo>())->GameClassId = 1;
  wall.Refresh();
  ASSERT_TRUE(WaitFor("LiveGameWallPanel/Popular"));

  auto& own = *WindowManager::Open<MyLiveGamePanel>()->node;
  Wait(0.5);
  auto choices = own.GetAll<GameTypeItem>();
  // On opening, the last of the choices is selected. Clicking the first then proves that a click
  // changes the selection.
  EXPECT_EQ(own.GetBelow<GameTypeSelect>()->CurrentSelectGameClassId, choices.back()->GameClassId);
  Click(*choices[0]->node);
  EXPECT_EQ(own.GetBelow<GameTypeSelect>()->CurrentSelectGameClassId, choices[0]->GameClassId);

  // Copied from its template and put into the open window, since no screen shows it by itself.
  auto& player = *Assets::Template("Bundles/Prefabs/UI/Spectating/LivePlayer")->Copy(&own)->Get<LiveGamePlayerItem>();
  auto& match = games.CreateMatch({.gameClassId = 1});
  while (match.fighters.empty()) match.Step();
  auto hero = match.fighters[0]->entity.As<CharacterEntity>();
  Ref<CharacterEntity> clicked;
  player.Init(hero);
  player.OnClick.Add(&player, [&](const Ref<CharacterEntity>& character) { clicked = character; });
  Click("LivePlayer");
  EXPECT_EQ(clicked, hero);

  auto& banners = *Assets::Template("Bundles/Prefabs/UI/Spectating/Banners")->Copy(&own)->Get<ObserveAwardScreen>();
  for (Text text : {"first", "second"}) {
    banners.FireMsg(Me().Icon, text);
    EXPECT_EQ(TextOf("Banners/Text"), text);
    // The second text is sent only when the first has gone, so it can use the same item. The count
    // of children below relies on this.
    EXPECT_TRUE(WaitUntil([] { return !FindVisible("Banners/Text"); }, 5));
  }
  EXPECT_EQ(banners.node->Children().size(), 2u) << "its shape, and one that is used again";
}

// ---- damaged files

struct DamagedReplays : Watching {
  // The entry is used again for each damaged file; only the bytes at `path` change between the
  // rounds.
  Ref<LVGameInfo> video;
  // `whole` is the file as stored, `stream` the same data unpacked, and `path` the place where the
  // client looks for it. Damage is done to `stream` and packed again, so that it gets past the
  // unpacking and meets the reader behind it.
  std::string whole, stream, path;

  void SetUp() override {
    ASSERT_TRUE(EnterLobby());
    video = Records(2);
    whole = server.Storage().Get(video->FileName);
    path = GamePlaybackManager::PathOf(*video);
    Bytes unpacked = MPSerializerLz4::UnpackBlock({reinterpret_cast<const uint8_t*>(whole.data()), whole.size()});
    stream.assign(unpacked.begin(), unpacked.end());
  }
  // Packs bytes as the reader expects them: the mark 0xce for a 32-bit number, the unpacked size
  // with its highest byte first, then the LZ4 block. 70000 bytes, for instance, begin with ce 00
  // 01 11 70. The top byte is fixed at 0, so the data must stay below 16 MiB.
  static std::string Packed(const std::string& bytes) {
    std::string block(LZ4_compressBound(bytes.size()), 0);
    // The buffer was made for the worst case; it is cut to the size that the compression returns.
    block.resize(LZ4_compress_default(bytes.data(), block.data(), bytes.size(), block.size()));
    return std::string{'\xce', 0, char(bytes.size() >> 16), char(bytes.size() >> 8), char(bytes.size())} + block;
  }
  // Puts the file where a download would have left it and starts playback without asking the
  // server. It writes the file anew each time, as a damaged one is deleted when it is refused.
  void Play(const std::string& file) {
    std::filesystem::create_directories(std::filesystem::path(path).parent_path());
    Files::Write(path, file);
    OperPlayerEnterVideo::EnterLocal(video);
    Playback().Playback(video, path);
  }
  // Where each record begins; the head ends at the first.
  std::vector<size_t> Places() const {
    MyBinaryReader in({reinterpret_cast<const uint8_t*>(stream.data()), stream.size()});
    std::vector<size_t> places;
    // The head is a 64-bit number, a string and a body with its length before it. Each record
    // after it has a 16-bit number, a packed number and again such a body. The end of one body is
    // therefore where the next record begins, and the end of the last isn't noted, since nothing
    // follows it.
    for (in.Read<int64_t>(), in.ReadString();; in.ReadUInt16(), in.Read7BitInt()) {
      Bytes body = in.ReadBytes(in.Read7BitInt());
      if (in.IsAtEnd()) return places;
      places.push_back(reinterpret_cast<const char*>(body.data() + body.size()) - stream.data());
    }
  }
  // Starts an ordinary match after the damaged ones. No flag of the playback may be left, and
  // nothing new may be logged as an error.
  void ExpectTheNextMatchUnharmed() {
    size_t errors = logged.Errors().size();
    ASSERT_TRUE(EnterMatch());
    Wait(2);
    EXPECT_FALSE(Playback().IsGamePlayback || MeManager::Instance()->IsObserve);
    // The two times agree only if the client is in the new match and not in what remains of a
    // replay.
    EXPECT_EQ(MainGame().InitTime, MatchOnServer().game->InitTime);
    EXPECT_EQ(logged.Errors().size(), errors);
  }
};

TEST_F(DamagedReplays, EndWithTheirMessageAndAreDeleted) {
  ExpectError("GamePlaybackManager: ");
  constexpr auto kBroken = "读取录像文件异常";
  auto places = Places();
  // Eight bytes of number, one byte with the string's length, then the string: with a length of
  // 20, `beforeHead` has 29 bytes. This counts on a length that fits into one byte.
  std::string otherVersion = stream, beforeHead = stream.substr(0, 9 + stream[8]);
  // Changes the first character of the string in the head, after which the file must be refused
  // for its version.
  otherVersion[9] ^= 1;
  // Files that fail before play begins: empty, too long by one byte, cut in half, and with sizes
  // claimed as 2147483647, once for the whole file and once for the head. The last of them are a
  // record cut after one byte, a head without content and another version, the latter two with
  // messages of their own.
  std::vector<std::pair<std::string, const char*>> unplayable{{"", kBroken},
                                                              {whole + "x", kBroken},
                                                              {whole.substr(0, whole.size() / 2), kBroken},
                                                              {"\xce\x7f\xff\xff\xff\x10x", kBroken},
                                                              {Packed(beforeHead + "\xff\xff\xff\xff\x07"), kBroken},
                                                              {Packed(stream.substr(0, places[0] + 1)), kBroken},
                                                              {Packed(beforeHead + '\0'), "读取录像文件失败"},
                                                              {Packed(otherVersion), "版本不匹配，无法回放"}};
  // Cuts the head at about twelve places, starting with nothing at all. A head of 300 bytes is cut
  // at 0, 25, 50 and so on to 275. The head must have at least 12 bytes, or the step would be 0.
  for (size_t length = 0; length < places[0]; length += places[0] / 12)
    unplayable.emplace_back(Packed(stream.substr(0, length)), kBroken);
  for (auto& [file, message] : unplayable) {
    SCOPED_TRACE(file.size());
    Play(file);
    // The refusal comes before anything has started, so there is no match or watching to leave.
    EXPECT_FALSE(Playback().IsGamePlayback || MeManager::Instance()->IsObserve || MeManager::MainGame());
    EXPECT_FALSE(std::filesystem::exists(path));
    ExpectMessage(LanguageManager::GetText(message));
  }

  // In its middle: cut off, longer than all that is left, no number, and a record that ends too early.
  std::string half = stream.substr(0, places[places.size() / 2]), start = stream.substr(half.size(), 2) + '\1';
  std::string rest = stream.substr(half.size()), code = stream.substr(beforeHead.size() + 2, 2);
  // All four keep the record's first fields and go wrong at the body's length. It is absent, or
  // 2147483647, or a packed number that doesn't end in its five bytes, or 3 with a body that
  // announces three values and holds none.
  for (auto& damage : {start, start + "\xff\xff\xff\xff\x07" + rest, start + std::string(6, '\xff') + rest,
                       start + '\3' + code + '\x93' + rest}) {
    SCOPED_TRACE(damage.size());
    Play(Packed(half + damage));
    // The head is sound here, so playback starts and fails only on reaching the damage. The player
    // has to be brought back to the lobby, not merely told.
    ASSERT_TRUE(WaitFor("GameObserveUI"));
    ExpectMessage(LanguageManager::GetText(kBroken));
    ASSERT_TRUE(IsInLobby());
    EXPECT_FALSE(std::filesystem::exists(path));
  }
  ExpectTheNextMatchUnharmed();
}

// A changed byte may leave records that can be read, and then it is the match's business to log what is wrong in them.
TEST_F(DamagedReplays, WithChangedBytesCanBeLeftAndHarmNoLaterMatch) {
  const char* wanted = std::getenv("REPLAY_ROUNDS");
  // Twelve rounds unless the environment asks for another number. Text that isn't a number gives
  // 0, and then no round is run.
  int rounds = wanted ? std::atoi(wanted) : 12;
  for (int round = 0; round < rounds; ++round) {
    SCOPED_TRACE(round);
    // Seeded with the round's number, so a failing round can be repeated alone.
    std::mt19937 chance(round);
    std::string changed = stream;
    // Even rounds change a single byte anywhere; odd ones leave this out and make thirty attempts
    // on real numbers instead.
    if (round % 2 == 0) changed[chance() % stream.size()] = static_cast<char>(chance());
    for (int i = 0; i < round % 2 * 30; ++i) {  // real numbers become huge, infinite or none
      // 0xca marks a 32-bit real number in MessagePack, with its highest byte first. The mask
      // picks magnitudes from 2 to below 512, so most other bytes that happen to be 0xca are
      // passed over. A search that finds nothing returns the largest position and fails the first
      // condition. Two bytes replace two, so places found in `stream` hold for `changed` as well.
      if (size_t at = stream.find('\xca', chance() % stream.size());
          at < stream.size() - 5 && (stream[at + 1] & 0x7c) == 0x40)
        changed.replace(at + 1, 2, std::array{"\x7e\x01", "\xd0\x01", "\x7f\x80", "\x7f\xc0"}[chance() % 4]);
    }
    Play(Packed(changed));
    // The change may have hit the head, in which case playback was refused and there is no screen
    // to wait for.
    if (Playback().IsGamePlayback) {
      ASSERT_TRUE(WaitFor("GameObserveUI"));
      WaitUntil([&] { return !Playback().IsGamePlayback; }, 4);
    }
    bool told = FindVisible("MessageDialog");
    // The two go together: a file that was found broken is reported and deleted, and one that
    // could be read stays and is not reported.
    EXPECT_NE(told, std::filesystem::exists(path));
    told ? Click("MessageDialog/CloseBtn") : FindVisible("GameObserveUI/ExitBtn")->Get<Button>()->Click();
    ASSERT_TRUE(WaitUntil([] { return World::SceneName() == "NewLobby" && !MeManager::MainGame(); }, 20));
    Wait(0.2);
  }
  // What the changed records make the client log can't be foreseen, so all of it is accepted
  // afterwards. The next match is then measured from here and may add nothing.
  for (auto& line : logged.Errors()) ExpectError(line);
  ExpectTheNextMatchUnharmed();
}

// File names come with the entry of a recording, so a name may hold anything. Whatever it is, the
// path must lie directly in the folder of replays.
TEST_F(Watching, NoFileNameLeadsOutOfTheFolderOfReplays) {
  LVGameInfo video;
  for (auto* name : {"../settings.json", "/etc/passwd", "..", "", "a/b", "replay_1.bin"}) {
    video.FileName = name;
    // `lexically_normal` resolves the dots in the path without looking at the disk, so a name such
    // as `../settings.json` would show up with the folder above as its parent.
    EXPECT_EQ(std::filesystem::path(GamePlaybackManager::PathOf(video)).lexically_normal().parent_path(),
              dataFolder / "Replays")
        << name;
  }
}

}  // namespace
