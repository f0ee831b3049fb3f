// Friends, private lines, gifts, reports and players nearby, by clicks from the lobby.

#include "account/player_info_manager.h"
#include "battle/match/lobby_manager.h"
#include "collection/screens/bag.h"
#include "device/device_manager.h"
#include "engine/input.h"
#include "engine/template.h"
#include "fixture.h"
#include "guilds/competition.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "server/account.h"
#include "server/game/game_service.h"
#include "server/game/match.h"
#include "server/game/robot.h"
#include "server/mail.h"
#include "server/relations.h"
#include "server/rewards.h"
#include "social/friends_manager.h"
#include "social/location_manager.h"
#include "social/private_chat.h"
#include "social/relation_requests.h"
#include "social/screens/gifts.h"
#include "social/screens/player_card.h"
#include "support/other_match_client.h"
#include "teams/records.h"
#include "teams/team.h"
#include "teams/team_requests.h"
#include "ui/windows/window_name.h"

namespace {

// Lists are compared by the ids of their rows in the order shown, which checks at once who is
// there and where he stands.
struct Friends : SocialTest {
  static List<int32_t> Listed(std::string_view window) {
    // Starts as an empty list and not as an absent one, so a window that isn't open gives the same
    // result as one without rows.
    List<int32_t> ids = Empty;
    if (auto* list = FindVisible(window))
      for (auto* row : list->GetAll<PlayerRow>()) ids.push_back(row->myPlayerInfo->Id);
    return ids;
  }
  bool Lists(std::string_view window, const List<int32_t>& ids) {
    return WaitUntil([&] { return Listed(window) == ids; }, 5);
  }
  // Lets another client follow the player or, with PLAYER_REMOVE_FOLLOW, stop doing so. Both
  // requests have the same form.
  void Follow(OtherClient& who, int32_t reqType = ReqType::PLAYER_ADD_FOLLOW) {
    auto request = New<PlayerFollowRequest>();
    request->PlayerId = Me().Id;
    EXPECT_EQ(who.SendRequest(reqType, request).errCode, 0);
  }
  // The server seats the player in a match without his asking. The wait ends when his client has
  // followed and the match has started.
  void EnterMatch(int32_t gameClassId) {
    server.Get<GameService>().CreateMatch({.gameClassId = gameClassId, .seats = {{Me().Id}}});
    ASSERT_TRUE(WaitUntil([] { return MeManager::MainGame() && MeManager::MainGame()->Started; }));
  }
};

TEST_F(Friends, AreFollowedGivenToAndBlockedFromTheCard) {
  OtherClient bob(*this, "bob");
  // The stars put bob at the top of the ranking that is checked below.
  server.GetPlayerToChange(bob.id).PlayerItemSet(PlayerItemType::Score, 200, {});
  PlayerInfoPanel::Open(bob.id);
  Click("PlayerInfoPanel/FollowBtn");
  ASSERT_TRUE(WaitFor("RemoveFollowBtn"));
  EXPECT_TRUE(bob.LastPush(MsgType::PLAYER_FANS_ADD));
  // FollowerList holds those whom the player follows; those who follow him are called fans. This
  // is a copy, so sorting it leaves the manager's order alone.
  auto ranked = FriendsManager::Instance()->FollowerList;
  EXPECT_TRUE(WaitUntil(
      [&] {
        // Sorted anew at each try, because bob's stars may become known later than the fact that
        // he is followed.
        FriendsUtils::SortByRank(ranked);
        return ranked[0]->PlayerId == bob.id;
      },
      2));
  int32_t followed = Me().FollowersCount;
  bool isDone = false;  // The player asks again, as after a lost reply.
  OperPlayerFollowAdd::DoOperation(bob.id, [&] { isDone = true; });
  EXPECT_TRUE(WaitUntil([&] { return isDone; }, 5));
  // Following somebody twice counts once, on the client as on the server.
  EXPECT_EQ(std::pair(Me().FollowersCount, MeOnServer().FollowersCount), std::pair(followed, followed));
  Follow(bob);
  EXPECT_TRUE(WaitUntil([&] { return FriendsManager::Instance()->IsBothFollow(bob.id); }, 5));

  ExpectOneRequest(ReqType::PLAYER_LIKE, "PlayerInfoPanel/LikeBtn");
  ASSERT_TRUE(WaitUntil([] { return TextOf("PlayerInfoPanel/LikedCount") == "35"; }, 5));
  Click("PlayerInfoPanel/LikeBtn");
  EXPECT_TRUE(Reads("SystemMsgPanel", LanguageManager::GetText("PLAYER_LIKE_ONCE_A_DAY")));
  // Moves the like 365 days back, outside leap years to the same day of the year before, which
  // mustn't pass for today. The product is 31,536,000,000 ms and needs 64 bits.
  Me().LikedPlayers[bob.id] -= 365 * int64_t{86'400'000};
  EXPECT_FALSE(Me().HasLikedToday(bob.id));

  bob.SendRequest(ReqType::PLAYER_MAIL);
  int32_t chests = Me().GetCollectionAmount(5000);
  Click("PlayerInfoPanel/GiveBtn");
  Click("SendGiftPanel/Gift");
  Click("SendGiftPanel/SendBtn");
  ASSERT_TRUE(IsToasted("SendGiftPanel.gift_send_success"));
  EXPECT_EQ(Me().GetCollectionAmount(5000), chests - 1);
  EXPECT_EQ(bob.LastPush(MsgType::PLAYER_RECEIVE_MAIL).To<PlayerReceiveMailMsg>().Mail->ItemDict.Get(5000), 1);

  (server.GetPlayerToChange(bob.id).DataGameRecord[1] = New<PlayerGameData>())->GameScore = 4711;
  // Bob's record was changed on the server a moment ago, so the window can show 4711 only if it
  // asks for the data.
  Click("PlayerInfoPanel/DetailBtn");
  EXPECT_TRUE(Reads("StrangerDetailPanel/RecordPanel", "4711"));
  Click("AboutTab");
  EXPECT_TRUE(WaitFor("StrangerDetailPanel/GuildInfo/EmptyObj"));
  CloseWindow();
  Click("PlayerInfoPanel/AccusationBtn");
  Click("ChatDirty");
  Click("SubmitBtn");
  Click("AccusationResultPanel/OkBtn");

  Click("PlayerInfoPanel/ShieldBtn");
  Confirm();
  ASSERT_TRUE(IsGone("PlayerInfoPanel"));
  // Whisper addresses the player, so this is bob writing to somebody who has blocked him.
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_CHAT_PRIVATE_SEND, Whisper("hey")).errCode, ErrCode::PLAYER_BE_SHIELD);
  EXPECT_TRUE(server.Get<RelationService>().Follows(bob.id, Me().Id)) << "as his client still shows";
  Click("FriendsBtn");
  Click("BlockedBtn");
  Click("PlayerBlockListPanel/BlockRow/Btn");
  // The list is empty once the block has been lifted, so bob's next line may be sent only after
  // this wait.
  ASSERT_TRUE(WaitFor("EnptyObj"));
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_CHAT_PRIVATE_SEND, Whisper("hey")).errCode, 0);
}

TEST_F(Friends, AStrangerWhoWritesStandsOnceAmongTheFansUntilHeIsRead) {
  OtherClient bob(*this, "bob");
  bob.SendRequest(ReqType::PLAYER_CHAT_PRIVATE_SEND, Whisper("psst"));
  // The restart takes away whatever the client kept in memory, so the unread line has to come from
  // the server again.
  Restart();
  ASSERT_TRUE(EnterLobby());
  Click("FriendsBtn");
  Click("FansObj");
  // Bob doesn't follow the player. His unread line alone puts him among the fans, and at their
  // head.
  ASSERT_TRUE(Lists("FriendsList", {bob.id, 101, 102, 103, 107}));
  // Holding the reply back gives the test a moment in which the conversation is open but its lines
  // are unknown.
  server.MisbehaveOnce(ReqType::PLAYER_CHAT_PRIVATE_QUERY, ServerFront::Late);
  Click(*FindVisible("FriendsList")->GetBelow<PlayerRow>()->node);
  Wait(0.3);
  EXPECT_FALSE(FindVisible("Talks/EmptyObj")) << "the lines are still to come";
  server.SendHeldBack();
  ASSERT_TRUE(Reads("Talks", "psst"));
  Type("Talks/InputField", "  who is it? ");
  // The click gives the field the focus, so that the Return key below goes to it.
  Click("Talks/InputField");
  Input::SetKeyHeld(KeyCode::Return, true);
  Input::SetKeyHeld(KeyCode::Return, false);
  ASSERT_TRUE(Reads("Talks/List", "who is it?"));
  EXPECT_TRUE(InputField::Focused() && InputField::Focused()->GetText().empty()) << "he can write on";
  // Bob gets the blanks around the text just as they were typed.
  EXPECT_EQ(bob.LastPush(MsgType::PLAYER_PRIVATE_CHAT_RECIEVE).To<PlayerChatPrivateRecieveMsg>().Info->Content,
            "  who is it? ");
  EXPECT_FALSE(ChatPrivateManager::Instance()->HasUnread());

  Follow(bob);
  Follow(bob, ReqType::PLAYER_REMOVE_FOLLOW);
  // Bob's line has been read and he follows no longer, so nothing keeps him here. The list shows
  // five at a time, and 108 moves up into the free place.
  EXPECT_TRUE(Lists("FriendsList", {101, 102, 103, 107, 108}));

  OtherClient cat(*this, "cat");
  Follow(cat);
  cat.SendRequest(ReqType::PLAYER_CHAT_PRIVATE_SEND, Whisper("bye"));
  // She too follows no longer, but unlike bob she has a line that waits to be read.
  Follow(cat, ReqType::PLAYER_REMOVE_FOLLOW);
  Wait(0.3);
  EXPECT_TRUE(Lists("FriendsList", {cat.id, 101, 102, 103, 107})) << "her line is unread";
}

TEST_F(Friends, UnreadLinesAreCountedOnTheTabWhereTheirWriterIsNow) {
  ExpectError("");  // of the broken link
  OtherClient bob(*this, "bob");
  bob.SendRequest(ReqType::PLAYER_CHAT_PRIVATE_SEND, Whisper("psst"));
  Click("FriendsBtn");
  ASSERT_TRUE(WaitFor("FansObj/RedObj"));
  EXPECT_FALSE(FindVisible("FollowersObj/RedObj"));
  // Following moves bob from the fans to those whom the player follows, and the mark for his
  // unread line has to move along.
  OperPlayerFollowAdd::DoOperation(bob.id);
  EXPECT_TRUE(WaitFor("FollowersObj/RedObj"));

  server.DropConnections();
  // Right after the cut the status may still be Success, so its loss is awaited before its return.
  ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status != ConnectStatus::Success; }));
  ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status == ConnectStatus::Success; }));
  // Leaves time for the lists to be loaded again, during which the mark could get lost.
  Wait(1);
  EXPECT_TRUE(FindVisible("FollowersObj/RedObj"));
}

TEST_F(Friends, AFanWhomThePlayerHasSeenIsNotNewAnyMore) {
  Click("FriendsBtn");
  OtherClient bob(*this, "bob");
  // Bob follows while the window is open and another tab is shown, so he is new until the tab of
  // the fans is opened.
  Follow(bob);
  Wait(0.3);
  Click("FansObj");
  ASSERT_TRUE(Reads("FriendsList", "bob"));
  CloseWindow();
  ASSERT_TRUE(WaitFor("FriendsBtn"));
  EXPECT_FALSE(FindVisible("FriendsBtn/NewObj"));
}

TEST_F(Friends, ArePagedSearchedAndSortedAndALateListIsDropped) {
  OperPlayerTeamCreate::DoOperation(1, GameListType::Ranking, -1, -1, 0);
  Click("TeamPanel/InviteBtn");
  ASSERT_TRUE(Lists("FriendsList", {101, 103, 104, 106, 107}));  // who is online comes first
  // Seven are followed, at five a page. The second click finds no further page and stays on the
  // last, with its two players.
  for (int twice = 0; twice < 2; ++twice) Click("NextBtn");
  EXPECT_TRUE(Lists("FriendsList", {102, 105}));
  Click("PrevBtn");
  // Since the login one friend has won many stars. Another one has his from the last season.
  server.GetPlayerToChange(105).PlayerItemSet(PlayerItemType::Score, 900, {});
  server.GetPlayerToChange(104).PlayerItemSet(PlayerItemType::Score, 950, {});
  // His 950 stars are from an older season than the player's, so they don't put him ahead of the
  // 900 of 105.
  server.GetPlayerToChange(104).Season = Me().Season - 1;
  PlayerInfoManager::InfoCache.Clear();  // as some minutes later
  // The second entry of the list sorts by stars.
  FindVisible("TeamInvitePanel/DropDown")->Get<DropDown>()->SetValue(1);
  auto score = [&](int32_t id) { return server.GetPlayerToChange(id).Score(); };
  Wait(0.2);
  auto ranked = Listed("FriendsList");
  EXPECT_EQ(ranked[0], 105);
  EXPECT_FALSE(ranked.contains(104));
  // Compares by the stars on the server from most to fewest, so old numbers kept by the client
  // would show here.
  EXPECT_TRUE(std::ranges::is_sorted(ranked, std::greater(), score));
  auto& search = *FindVisible("SearchField")->Get<InputField>();
  search.SetText(" Cleo ");
  // A search starts when the editing ends, which setting the text doesn't bring about.
  search.OnEndEdit(search.GetText());
  EXPECT_TRUE(Lists("FriendsList", {102}));

  // The reply for the fans is held back while the player moves on to another tab. When it comes at
  // last, it mustn't replace the list that he is looking at by then.
  server.MisbehaveOnce(ReqType::PLAYER_INFO_GET, ServerFront::Late);
  Click("FansObj");
  EXPECT_TRUE(search.GetText().empty()) << "The list isn't that of the search any more.";
  Wait(0.2);
  Click("FollowersObj");
  Click("BothFollowToggle");
  server.SendHeldBack();
  Wait(0.3);
  EXPECT_EQ(Listed("FriendsList"), (List{101, 103, 107, 102}));

  Me().RecentlyPlayerList = {101, 102, 103, 104, 105};
  RencentlyPage recent;
  recent.SetPageCount(2);
  // Five players at two a page make three pages. Seven turns run into the end and stay on page 3,
  // where 105 is alone.
  for (int turns = 0; turns < 7; ++turns) recent.NextPage();
  PlayerInfos shown;
  recent.GetCurrentPage([&](const PlayerInfos& infos) { shown = infos; });
  EXPECT_TRUE(WaitUntil([&] { return shown.size() == 1 && shown[0]->Id == 105 && recent.CurrentPage() == 3; }, 5));
}

TEST_F(Friends, TheirPresenceFollowsThemAndTheyAreInvited) {
  // Held by a pointer so that the test can end his client halfway through.
  auto bob = std::make_unique<OtherClient>(*this, "bob");
  int32_t id = bob->id;
  OperPlayerFollowAdd::DoOperation(id);
  OperPlayerTeamCreate::DoOperation(1, GameListType::Ranking, -1, -1, 0);
  Click("TeamPanel/InviteBtn");
  ASSERT_TRUE(Lists("FriendsList", {id, 101, 103, 104, 106}));
  Click("FriendsList/InviteBtn");
  EXPECT_TRUE(WaitFor("HasInviteObj"));
  EXPECT_TRUE(bob->LastPush(MsgType::PLAYER_BE_INVITE_GAME));
  // A match made on the server is news about bob, and it has to change his row while the list is
  // open.
  server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{id}}});
  EXPECT_TRUE(Reads("FriendsList", LanguageManager::GetText("game_1") + "..."));
  bob.reset();
  EXPECT_TRUE(WaitUntil([&] { return !FriendsManager::Instance()->GetStatus(id)->Online; }));
  // Without a client bob is away and loses his place at the head. 107 moves up onto the first
  // page.
  EXPECT_TRUE(Lists("FriendsList", {101, 103, 104, 106, 107}));
}

TEST_F(Friends, AFanWhoIsBackFromAMatchCanBeInvited) {
  OtherClient bob(*this, "bob");
  Follow(bob);
  OperPlayerTeamCreate::DoOperation(1, GameListType::Ranking, -1, -1, 0);
  Click("TeamPanel/InviteBtn");
  // False also when bob has no row, so a list that is still loading counts as one where he can't
  // be invited.
  auto canBeInvited = [&] {
    for (auto* row : FindVisible("FriendsList")->GetAll<PlayerRow>())
      if (row->myPlayerInfo->Id == bob.id) return row->node->Find("InviteBtn")->IsActive();
    return false;
  };
  // The same is checked for both ways to bob's row, by the tab of the fans and by a search.
  for (bool bySearch : {false, true}) {
    SCOPED_TRACE(bySearch);
    server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{bob.id}}});
    if (bySearch) {
      auto& search = *FindVisible("SearchField")->Get<InputField>();
      search.SetText("bob");
      search.OnEndEdit(search.GetText());
      ASSERT_TRUE(Lists("FriendsList", {bob.id}));
    } else {
      Click("FansObj");
      ASSERT_TRUE(Reads("FriendsList", "bob"));
    }
    EXPECT_FALSE(canBeInvited());
    bob.SendRequest(ReqType::PLAYER_EXIT_GAME);
    // The list isn't opened again here, so the row has to learn by itself that bob is free.
    EXPECT_TRUE(WaitUntil(canBeInvited, 20));
  }
}

TEST_F(Friends, WhoHasAcceptedIsNotInvitedAgain) {
  OtherClient bob(*this, "bob");
  OperPlayerFollowAdd::DoOperation(bob.id);
  OperPlayerTeamCreate::DoOperation(1, GameListType::Ranking, -1, -1, 0);
  Click("TeamPanel/InviteBtn");
  ASSERT_TRUE(Lists("FriendsList", {bob.id, 101, 103, 104, 106}));
  server.Get<RelationService>().saved.Followed[Me().Id].erase(bob.id);  // No news of him draws his row anew.
  Click("FriendsList/InviteBtn");
  ASSERT_TRUE(WaitFor("FriendsList/HasInviteObj"));
  auto join = New<PlayerTeamJoinRequest>();
  join->TeamId = MeManager::MainTeam()->Id;
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_TEAM_JOIN, join).errCode, 0);
  // News of bob no longer reaches the player, so his joining the team alone has to take the mark
  // away.
  EXPECT_TRUE(IsGone("FriendsList/HasInviteObj"));
}

TEST_F(Friends, SeeWhatEachOtherDoes) {
  OtherClient bob(*this, "bob");
  OperPlayerFollowAdd::DoOperation(bob.id);
  // The status is checked for null first, since there may be no news of bob yet.
  auto isSeen = [&](PlayerStatus activity) {
    return WaitUntil(
        [&] {
          auto status = FriendsManager::Instance()->GetStatus(bob.id);
          return status && status->Online && status->GetStatus() == activity;
        },
        5);
  };
  EXPECT_TRUE(isSeen(PlayerStatus::None));
  auto room = New<PlayerTeamCreateRequest>();
  room->GameClassId = 1;
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_TEAM_CREATE, room).errCode, 0);
  EXPECT_TRUE(isSeen(PlayerStatus::InTeam));
  bob.SendRequest(ReqType::PLAYER_TEAM_LEAVE);
  EXPECT_TRUE(isSeen(PlayerStatus::None));
  bob.SendRequest(ReqType::PLAYER_COMPETITION_SIGN_UP, List<int32_t>{100, 0});
  EXPECT_TRUE(isSeen(PlayerStatus::InCompetition));
  // Bob is still signed up for the competition, so a match goes before it in what friends see.
  server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{bob.id}}});
  EXPECT_TRUE(isSeen(PlayerStatus::InGame));
}

// Cleo is a sample player who is mostly away, and whom the player follows.
TEST_F(Friends, AreLastSeenInTheMatchThatTheyHavePlayedTogether) {
  constexpr int32_t kCleo = 102;
  constexpr int64_t kMinute = 60'000;  // ms
  // Asks for what the server would tell others about Cleo and turns it into the milliseconds since
  // she was last there.
  auto absence = [&] {
    return PlayerStateText::AbsentFor(*server.Get<AccountService>().Brief(server.GetPlayer(kCleo)));
  };
  EXPECT_GT(absence(), 60 * kMinute);
  // No client plays for Cleo here. Her seat in the match is enough to make her count as present.
  auto& match = server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{Me().Id}, {kCleo}}});
  ASSERT_TRUE(WaitUntil([] { return MeManager::MainGame() && MeManager::MainGame()->Started; }));
  EXPECT_LT(absence(), kMinute);
  clock.Advance(2 * kMinute);
  match.Finish(0);
  // Two minutes have passed since the match began. Counted from its start her absence would be
  // over the limit, so it must count from its end.
  EXPECT_LT(absence(), kMinute);
  Wait(0.5);
  LobbyManager::ExitToLobby();
  ASSERT_TRUE(WaitForScene("NewLobby"));
  CloseWindowsAbove();
  Click("FriendsBtn");
  Wait(1);
  Click("FriendsPageUI/NextBtn");
  Wait(1);
  SavePicture("friends_last_seen");
  clock.Advance(60 * kMinute);
  EXPECT_GT(absence(), 60 * kMinute);
}

TEST_F(Friends, AreFoundByNameUnfollowedAndMuted) {
  OtherClient bob(*this, "bob");
  Click("FriendsBtn");
  Click("Setting/Mask");
  ASSERT_TRUE(WaitUntil([] { return FindVisible("Setting/Toggle")->Get<Toggle>()->IsOn(); }, 5));
  auto whispers = [&] { return bob.SendRequest(ReqType::PLAYER_CHAT_PRIVATE_SEND, Whisper("hey")).errCode; };
  EXPECT_EQ(whispers(), 0) << "he is no fan";
  Follow(bob);
  // The same line went through a moment ago. The setting holds for fans, and bob has just become
  // one.
  EXPECT_EQ(whispers(), ErrCode::PLAYER_BLOCK_FANS_CHAT);
  auto& search = *FindVisible("Search/InputField")->Get<InputField>();
  search.OnEndEdit("nobody");
  EXPECT_TRUE(IsTold("用户不存在"));
  search.OnEndEdit("bEN ");  // A phone has put the blank there.
  Click("RemoveFollowBtn");
  Confirm();
  EXPECT_TRUE(WaitFor("GiveDisableBtn"));
  EXPECT_TRUE(Lists("FriendsList", {103, 104, 106, 107, 102}) && !FriendsManager::Instance()->IsBothFollow(101));
  // Seven were followed and four of them mutually, so without 101 six and three are left.
  EXPECT_EQ(std::pair(Me().FollowersCount, Me().BothFollowCount), std::pair(6, 3));
  // Raises the count to the limit, so that the next attempt to follow is refused with a message
  // that names it.
  Me().FollowersCount = Const::MAX_FOLLOWER;
  Click("PlayerInfoPanel/FollowBtn");
  EXPECT_TRUE(Reads("MessageDialog", "100"));

  int32_t likes = server.GetPlayer(101).LikedCount;
  bool takenBack = false;
  OperPlayerLike::DoOperation(101);
  // Sent without waiting for the reply to the like. Both have to be handled in this order for the
  // number to end where it began.
  OperPlayerUnLike::DoOperation(101, [&] { takenBack = true; });
  EXPECT_TRUE(WaitUntil([&] { return takenBack; }, 5) && server.GetPlayer(101).LikedCount == likes);
}

TEST_F(Friends, WhatOneDoesReachesTheOther) {
  OtherMatchClient bob(*this, "bob");
  // Give books the card on the server's record, and Award takes what it returns into the client's.
  // Both records must hold the card before the name can be changed.
  Me().Award(Give(MeOnServer(), {{Const::PLAYER_CHANGE_NAME_CARD_ID, 1}}, DCSourceOperate::Debug),
             DCSourceOperate::Debug);
  WindowManager::Instance()->Popup("ChangeNamePanel");
  // U+3164 and U+200B are characters that show nothing. A name made of them and blanks would look
  // empty, so it is refused as empty.
  for (auto [name, refusal] :
       {std::pair("bob", "PLAYER_NAME_DUPLICATE"), std::pair("开外挂", "PLAYER_NAME_ILLEGAL"),
        std::pair("\u3164", "PLAYER_NAME_EMPTY"), std::pair("\u200B \u200B", "PLAYER_NAME_EMPTY")}) {
    Type("ChangeNamePanel/Input", name);
    Click("ChangeNamePanel/Btn");
    Confirm();
    EXPECT_TRUE(IsTold(refusal)) << name;
  }
  CloseWindow();
  PlayerInfoPanel::Open(bob.id);
  Click("PlayerInfoPanel/FollowBtn");
  ASSERT_TRUE(WaitFor("RemoveFollowBtn"));
  CloseWindow();

  OperPlayerTeamCreate::DoOperation(1, GameListType::Ranking, -1, -1, 0);
  Click("TeamPanel/InviteBtn");
  // The player follows bob and is thus one of his fans, so this setting stops his invitation.
  bob.SendRequest(ReqType::PLAYER_BLOCK_FANS_INVITE, true);
  Click("FriendsList/InviteBtn");
  EXPECT_TRUE(IsTold("PLAYER_BLOCK_FANS_INVITE"));
  bob.SendRequest(ReqType::PLAYER_BLOCK_FANS_INVITE, false);
  Click("FriendsList/InviteBtn");
  ASSERT_TRUE(WaitFor("HasInviteObj"));
  CloseWindow();
  auto news = [&](const char* key) { return Reads("ChatMonitorPanel", LanguageManager::GetText(key)); };
  // Bob leaves the invitation unanswered for this long, after which the room is told that he
  // hasn't come.
  Wait(10);
  EXPECT_TRUE(news("room_not_come"));
  auto join = New<PlayerTeamJoinRequest>();
  // The team is taken from the invitation itself, as bob's client would do it.
  join->TeamId = bob.LastPush(MsgType::PLAYER_BE_INVITE_GAME).To<PlayerInviteJoinTeamMsg>().TeamId;
  join->Faction = -1;
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_TEAM_JOIN, join).errCode, 0);
  EXPECT_TRUE(news("room_joined"));
  SavePicture("room_news");
  bob.SendRequest(ReqType::PLAYER_TEAM_LEAVE);
  EXPECT_TRUE(news("room_left"));
  WindowManager::Instance()->CloseAll();
  OperPlayerTeamLeave::DoOperation();

  // The list puts those first who are free, and leaves them in their places while it is open.
  Wait(3);  // until the news that he is free has come
  Click("FriendsBtn");
  ASSERT_TRUE(Reads("FriendsList", "bob"));
  // Bob isn't free any more, but his row has to stay where it is and show the match.
  server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{bob.id}}});
  ASSERT_TRUE(bob.JoinMatch());
  EXPECT_TRUE(Reads("FriendsList", LanguageManager::GetText("game_1") + "..."));
  CloseWindow();
  Click("SpectateBtn");
  Click("Tabs/Friend");
  Click("FriendPage/PlayBtn");
  EXPECT_TRUE(WaitFor("GameObserveUI"));
}

TEST_F(Friends, ALongConversationIsThereAgainAfterALostLink) {
  ExpectError("");  // of the broken link
  constexpr int kLines = 210;
  OtherClient bob(*this, "bob");
  // Each line has its number, a blank and 90 characters of three bytes, about 273 bytes. All 210
  // come to some 57 KB, close to the 64 KB that a message holds.
  Text filler = " ";
  for (int n = 0; n < 90; ++n) filler += "好";
  for (int n = 1; n <= kLines; ++n) {
    ASSERT_EQ(bob.SendRequest(ReqType::PLAYER_CHAT_PRIVATE_SEND, Whisper(ToText(n) + filler)).errCode, 0);
    clock.Advance(500);  // Nobody may write faster.
  }
  Click("FriendsBtn");
  Click("FansObj");
  Click(*FindVisible("FriendsList")->GetBelow<PlayerRow>()->node);
  ASSERT_TRUE(Reads("Talks/List", ToText(kLines) + filler));
  auto known = [&] { return ChatPrivateManager::Instance()->GetMessage(bob.id).Count(); };
  // Before the link is lost the client knows the whole conversation, more than it gets back
  // afterwards.
  EXPECT_EQ(known(), kLines);

  server.DropConnections();
  ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status != ConnectStatus::Success; }));
  ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status == ConnectStatus::Success; }));
  Wait(1);
  Type("Talks/InputField", "still there?");
  Click("Talks/SendBtn");
  ASSERT_TRUE(Reads("Talks/List", "still there?"));
  EXPECT_TRUE(Reads("Talks/List", ToText(kLines) + filler));
  // At most 200 of the older lines are there again, and the new one makes 201. The lower bound
  // shows that the history was fetched and doesn't consist of a few last lines.
  EXPECT_TRUE(known() > 150 && known() <= 201) << known();
}

TEST_F(Friends, ASearchKeepsToTheListThatIsShown) {
  MeOnServer().GuildId = server.GetPlayer(106).GuildId;  // with 105, 107 and 108
  // The same letter is looked for in each kind of list. Both gives the overlap of the first two,
  // 103, and Stranger finds players from outside a single list as well.
  const std::pair<FriendState, List<int32_t>> cases[] = {{FriendState::Follower, {103, 104, 105}},
                                                         {FriendState::Fans, {103, 108}},
                                                         {FriendState::Both, {103}},
                                                         {FriendState::GuildMember, {105, 108}},
                                                         {FriendState::Stranger, {103, 104, 105, 108}}};
  for (auto& [state, expected] : cases) {
    // The list is absent until the reply fills it. The reply sets it to empty first, so a search
    // without a hit would also end the wait.
    List<int32_t> found;
    OperPlayerFriendSearch::DoOperation("i", state, [&](const PlayerInfoGetResponse& rep) {
      found = Empty;
      for (auto& info : rep.BriefInfos) found.push_back(info->Id);
    });
    EXPECT_TRUE(WaitUntil([&] { return !found.IsAbsent(); }, 5));
    EXPECT_EQ(found, expected) << NameOf(state);
  }
}

TEST(Accusations, TheirTextIsCutBeforeACharacterThatDoesNotFit) {
  PlayerAccusationRequest report;
  // The emoji has four bytes in UTF-8, which makes 1003 in all, and the limit falls inside it. A
  // cut there would leave a broken character, so the emoji goes as a whole.
  report.Content = std::string(999, 'a') + "😀";
  report.OnBeforeSerialize();
  EXPECT_EQ(report.Content, std::string(999, 'a'));
}

TEST_F(Friends, GetSomethingFromTheBag) {
  int32_t chests = Me().GetCollectionAmount(5000);
  Click("BagBtn");
  Click("ChestsTab");
  Wait(0.5);
  auto cells = FindVisible("PlayerBagPanel")->GetAll<PlayerBagItem>();
  auto chest = std::ranges::find(cells, 5000, &PlayerBagItem::Id);
  ASSERT_NE(chest, cells.end());
  Click(*(*chest)->node);
  Click("PlayerBagPanel/GiveBtn");
  Click("FriendsGivePanel/GiveBtn");
  // Nobody has been chosen yet, so the player gets a hint and nothing is sent.
  ASSERT_TRUE(IsTold("GiveFriendNoTarget"));
  Click(*FindVisible("FriendsList")->GetBelow<PlayerRow>()->node);
  server.MisbehaveOnce(ReqType::PLAYER_GIVE, ServerFront::Late);
  Click("FriendsGivePanel/GiveBtn");
  Wait(0.2);
  EXPECT_FALSE(FindVisible("FriendsGivePanel/GiveBtn")->Get<Button>()->interactable);  // until the reply has come
  server.SendHeldBack();
  EXPECT_TRUE(IsTold("SendGiftPanel.gift_send_success"));
  EXPECT_EQ(Me().GetCollectionAmount(5000), chests - 1);
  EXPECT_EQ(MeOnServer().GetCollectionAmount(5000), chests - 1);

  // Once he has nothing more to give, the window on a player's card can only be closed.
  for (int32_t index : SendGiftPanel::GetCanSendCollections(Me()))
    Me().RemoveCollectionByIndex(index, 1, DCSourceOperate::Give);
  // The things were taken from the client's record alone, which is what this window goes by.
  PlayerInfoPanel::Open(101);
  Click("PlayerInfoPanel/GiveBtn");
  ASSERT_TRUE(WaitFor("SendGiftPanel/SendBtn"));
  EXPECT_FALSE(FindVisible("SendGiftPanel/SendBtn")->Get<Button>()->IsEnabled());
  Wait(0.5);
  SavePicture("no_gift");
}

TEST_F(Friends, TheListMarksWhomHeHasBlockedWithoutAskingAtEachChange) {
  constexpr int32_t kFollowed = 101;
  // Entered on the server before the window opens, so the client can know it only by asking.
  server.Get<RelationService>().saved.Blocked[Me().Id].Add(kFollowed);
  Click("FriendsBtn");
  ASSERT_TRUE(WaitFor("FriendsList/BlockedObj"));
  Wait(1);
  // Counts the requests so far. Compared before and after, it shows whether a redraw has asked
  // again.
  auto asked = [&] { return std::ranges::count(server.receivedRequests, ReqType::PLAYER_GET_BLOCK_LIST); };
  auto before = asked();
  for (int i = 0; i < 3; ++i) {
    // Draws the list anew three times. The mark has to come from what the client knows already.
    FriendsManager::Instance()->FireFriendUpdate(FriendState::Follower);
    Wait(0.3);
  }
  EXPECT_TRUE(FindVisible("FriendsList/BlockedObj"));
  EXPECT_EQ(asked(), before);
}

TEST_F(Friends, TheBlockListShowsTheBatchesThatHaveCome) {
  auto& blocked = server.Get<RelationService>().saved.Blocked[Me().Id];
  // Together with 110 these are 101 ids, more than are asked for at once. The first request fails,
  // and 110, added last, has to appear all the same.
  for (int32_t id = 5000; id < 5100; ++id) blocked.Add(id);
  blocked.Add(110);
  FailOnce(ReqType::PLAYER_INFO_GET);
  WindowManager::Instance()->Popup("PlayerBlockListPanel");
  EXPECT_TRUE(Lists("PlayerBlockListPanel", {110}));
}

TEST_F(Friends, OnlyTheFirstOfATeamIsMarkedAsItsLeader) {
  constexpr int32_t kLeader = 101;
  constexpr int32_t kMember = 102;
  PlayerInfoManager::InfoCache.Clear();
  // Loads the member's card ahead, so that he is shown before the leader, whose card still has to
  // come.
  PlayerInfoManager::GetInfo(kMember, [](auto&) {});
  ASSERT_TRUE(WaitUntil([] { return PlayerInfoManager::InfoCache.IsFresh(kMember); }));

  auto shape = ReadTemplate(Json::Parse(R"({"name": "Team", "rect": {}, "PlayerRows": {}, "children": [
    {"use": "Bundles/Prefabs/UI/Tournament/Member", "name": "Row", "active": false, "PlayerRow": {}}]})"),
                            "test");
  auto& team = *shape->Copy(WindowManager::Instance()->node);
  auto leaders = [&] {
    List<int32_t> ids = Empty;
    for (auto* row : team.GetAll<PlayerRow>())
      if (row->node->Child("LeaderObj")->IsActiveSelf()) ids.push_back(row->myPlayerInfo->Id);
    return ids;
  };
  // The first id is the leader. The mark must go by this order and not by the one in which the
  // cards arrive, or the member would carry it for a while.
  team.Get<PlayerRows>()->Show({kLeader, kMember});
  EXPECT_EQ(team.GetAll<PlayerRow>().size(), 1) << "the member, whose card is known already";
  EXPECT_TRUE(leaders().empty());
  EXPECT_TRUE(WaitUntil([&] { return leaders() == List<int32_t>{kLeader}; }, 5));
}

TEST_F(Friends, ThoseNearbyAreFoundOnceTheDeviceKnowsWhereItIs) {
  // A class inside a function can't use its ordinary local variables, so the counters are static.
  static int starts = 0, stops = 0;
  struct Device : DeviceManagerLinux {
    // The first attempt fails and later ones give the last known place.
    Location StartLocation() override { return ++starts == 1 ? Location{Location::Failed} : LastLocation(); }
    void StopLocation() override { ++stops; }
  };
  DeviceManager::Replace(std::make_unique<Device>());
  Click("FriendsBtn");
  Click("NearBtn");
  EXPECT_TRUE(IsTold("Location.failed"));
  // The device has to be stopped after a failure too.
  EXPECT_EQ(stops, 1);
  CloseWindow();
  // Half a minute passes before the player tries again.
  clock.Advance(30'000);
  Click("NearBtn");
  ASSERT_TRUE(WaitFor("NearRow"));
  EXPECT_EQ(Listed("NearListPanel")[0], 113);
  Click("NearRow");
  Click("PlayerInfoPanel/FollowBtn");
  EXPECT_TRUE(WaitFor("NearRow/FollowedObj"));

  WindowManager::Instance()->CloseAll();
  server.Get<RelationService>().saved.Blocked[Me().Id].Add(113);
  WindowManager::Instance()->Popup("NearListPanel");
  auto showsOthersOnly = [] {
    auto ids = Listed("NearListPanel");
    // An empty list would also be one without 113, so somebody else has to be there.
    return !ids.empty() && !ids.contains(113);
  };
  EXPECT_TRUE(WaitUntil(showsOthersOnly, 5)) << "whoever has blocked somebody doesn't meet him here either";

  WindowManager::Instance()->CloseAll();
  // From here on the server knows of nobody nearby, and the window has to say so instead of
  // showing old rows.
  server.answers[ReqType::SOCIAL_PLAYER_LOCATION_NEAR] = [](auto&) { return New<PlayerGetLocationNearResponse>(); };
  WindowManager::Instance()->Popup("NearListPanel");
  EXPECT_TRUE(WaitFor("NearListPanel/EmptyObj") && !FindVisible("NearRow"));
  LocationManager::Instance()->OnGMParam("");
  // The first attempt had no place to ask about. The second opening, the two windows after it and
  // the call above make four requests.
  EXPECT_TRUE(WaitUntil(
      [&] { return std::ranges::count(server.receivedRequests, ReqType::SOCIAL_PLAYER_LOCATION_NEAR) == 4; }, 5));
  DeviceManager::Replace(nullptr);
}

TEST_F(Friends, APlayerBuysACardAndTakesAnotherName) {
  auto rename = [&](std::string_view name) {
    Type("ChangeNamePanel/Input", name);
    Click("ChangeNamePanel/Btn");
  };
  // Takes the cards from both records, so that the change of name leads to buying one first.
  for (Player* record : {&Me(), &MeOnServer()})
    record->RemoveCollection(25004, record->GetCollectionAmount(25004), DCSourceOperate::Debug);
  WindowManager::Instance()->Popup("ChangeNamePanel");
  rename("Anna");
  Confirm();
  ASSERT_TRUE(Reads("ChangeNamePanel", "1/1"));
  // Closes what buying has opened and keeps the window with the name.
  CloseWindowsAbove(FindVisible("ChangeNamePanel"));
  rename("Ann");
  EXPECT_TRUE(IsTold("PLAYER_NAME_NOT_CHANGE"));
  // Seven characters are too many although the limit is 12, so a Chinese one counts for more than
  // one. At two each they make 14.
  rename("七个字的名字啊");
  EXPECT_TRUE(Reads("MessageDialog", "12")) << "the limit";
  WindowManager::Instance()->Close(WindowName::MESSAGE_DIALOG);
  // The blank before the name and U+3000, the wide blank after it, are taken off.
  rename(" Anna\u3000");
  Confirm();
  EXPECT_TRUE(IsGone("ChangeNamePanel"));
  EXPECT_TRUE(Me().Name == "Anna" && MeOnServer().Name == "Anna" && Me().GetCollectionAmount(25004) == 0);

  Me().Award(Give(MeOnServer(), {{25004, 2}}, DCSourceOperate::Debug), DCSourceOperate::Debug);
  int replies = 0;
  // Both requests go out before the first reply. Each gets its reply, but of the two cards just
  // one is used up.
  for (int asked = 0; asked < 2; ++asked) Me().ChangeName("Berta", [&] { ++replies; }, {});
  EXPECT_TRUE(WaitUntil([&] { return replies == 2; }, 5));
  EXPECT_EQ(Me().GetCollectionAmount(25004), 1) << "who asks again before the reply pays once";
  EXPECT_EQ(MeOnServer().GetCollectionAmount(25004), 1);
}

TEST_F(Friends, AreNamedWhenTheyDropOutOfAMatchAndComeBack) {
  OtherMatchClient bob(*this, "bob");
  server.GetPlayerToChange(bob.id).Name = "Bob";
  // The second number of a seat is the side. Both are on side 0, so they play together.
  auto& match = server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{Me().Id, 0}, {bob.id, 0}}});
  ASSERT_TRUE(bob.JoinMatch());
  ASSERT_TRUE(WaitUntil([] { return MeManager::MainGame() && MeManager::MainGame()->Started; }));
  // The text is made with an empty name. Reads can find it as a part of the message as long as the
  // name stands at the start or the end.
  auto isTold = [&](std::string_view key) { return Reads("Messages/Mine", LanguageManager::GetText(key, "")); };
  ASSERT_TRUE(WaitFor("Messages/Mine"));
  Wait(1);
  match.Disconnect(*match.SeatOf(bob.id));
  EXPECT_TRUE(isTold("match_friend_lost"));
  EXPECT_TRUE(bob.JoinMatch());
  EXPECT_TRUE(isTold("match_friend_back"));
  server.Get<GameService>().Leave(bob.id);
  EXPECT_TRUE(isTold("match_friend_left"));
}

TEST_F(Friends, AreNamedWhenTheyCheerForHisMatch) {
  OtherClient bob(*this, "bob");
  server.GetPlayerToChange(bob.id).Name = "Bob";
  auto& match = server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{Me().Id, 0}}});
  ASSERT_TRUE(WaitUntil([] { return MeManager::MainGame() && MeManager::MainGame()->Started; }));
  ASSERT_TRUE(WaitFor("Messages/Mine"));
  Wait(1);
  // Bob has no seat in the match. He comes in to watch, and his cheer then names the player whom
  // it is for.
  ASSERT_EQ(bob.SendRequest(ReqType::PLAYER_ENTER_LIVE_GAME, match.game->Id).errCode, 0);
  ASSERT_EQ(bob.SendRequest(ReqType::LIVE_GAME_LIKE, List<int32_t>{Me().Id, 1}).errCode, 0);
  EXPECT_TRUE(Reads("Messages/Mine", LanguageManager::GetText("match_cheer", "Bob")));
}

TEST_F(Friends, ARobotSoonPlaysForOneWhoseClientHasDied) {
  // In this mode the match has a link of its own, so bob.link can be closed without ending his
  // play.
  OtherMatchClient bob(*this, "bob", {.dpMode = TavNetwork::Kcp});
  auto& match = server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{Me().Id, 0}, {bob.id, 0}}});
  ASSERT_TRUE(bob.JoinMatch());
  ASSERT_TRUE(WaitUntil([] { return MeManager::MainGame() && MeManager::MainGame()->Started; }));
  ASSERT_TRUE(WaitFor("Messages/Mine"));
  auto hasRobot = [&] { return bool(match.SeatOf(bob.id)->fighter->robot); };
  bob.link.Close();
  Wait(6);
  EXPECT_FALSE(hasRobot()) << "the link to the match still stands";
  bob.Die();
  // With both links dead no word comes from his client any more, and a robot must take over within
  // 4 seconds.
  EXPECT_TRUE(WaitUntil(hasRobot, 4));
  EXPECT_TRUE(Reads("Messages/Mine", LanguageManager::GetText("match_friend_lost", "")));
}

TEST_F(Friends, OnlyAReportThatIsTakenMarksThePlayerOfAMatch) {
  EnterMatch(8);
  server.Get<GameService>().MatchOf(Me().Id)->Finish(0);
  Click("GameEndPanel/Btn");
  ASSERT_TRUE(WaitFor("GameIndividualCompletePanel"));
  Click("GameIndividualCompletePanel/AccusationBtn");
  // Only the first report fails, so the same test can show an attempt that is refused and one that
  // is taken.
  FailOnce(ReqType::PLAYER_SUBMIT_ACCUSATION);
  Click("AccuseBtn");
  Click("Guaji");
  Click("SubmitBtn");
  EXPECT_TRUE(IsTold("REQUEST_ERROR"));
  EXPECT_FALSE(FindVisible("AccusedObj"));
  // The reason chosen before is still set, so it isn't picked again.
  Click("AccuseBtn");
  Click("SubmitBtn");
  Click("AccusationResultPanel/OkBtn");
  EXPECT_TRUE(FindVisible("AccusedObj"));
  EXPECT_EQ(std::ranges::count(server.receivedRequests, ReqType::GAME_RECORD_SAVE), 2);
}

TEST_F(Friends, ReportsAndLeavingCostCreditUntilHeIsBarredForAWhile) {
  OtherClient bob(*this, "bob"), cat(*this, "cat"), foe(*this, "foe");
  // Bob and cat are on the player's side, foe is on the other.
  auto& match = server.Get<GameService>().CreateMatch(
      {.gameClassId = 1, .seats = {{Me().Id, 0}, {bob.id, 0}, {cat.id, 0}, {foe.id, 1}}});
  auto report = New<PlayerAccusationRequest>();
  report->TargetPlayerId = Me().Id;
  report->GameId = match.game->Id;
  report->Reason = AccusationReason::Songrentou;
  ASSERT_TRUE(WaitUntil([] { return MeManager::MainGame() && MeManager::MainGame()->Started; }));
  // Reports for this reason are weighed against the deaths in the match. Cat, who has none, keeps
  // her 100 points below in spite of the reports.
  match.SeatOf(Me().Id)->data->DieCount = 8;
  match.Finish(0);
  LobbyManager::ExitToLobby();
  ASSERT_TRUE(WaitForScene("NewLobby"));
  // Low enough for two losses to get him barred: the reports take 4 points, 66 to 62, and leaving
  // a match takes 5, 62 to 57.
  for (Player* record : {&Me(), &MeOnServer()}) record->ItemDict[PlayerItemType::CreditScore] = 66;
  int toldToStaff = 0;
  // Counts the lines in the log that name this reason and this match.
  auto listening =
      LogUtils::Listen([&, told = Format("for Songrentou in match {0}", report->GameId)](
                           LogType, std::string_view line) { toldToStaff += line.find(told) != line.npos; });
  // Bob alone isn't enough to cost credit. His second report doesn't count as that of another
  // player, and foe was an opponent.
  for (auto* reporter : {&bob, &bob, &foe, &foe}) reporter->SendRequest(ReqType::PLAYER_SUBMIT_ACCUSATION, report);
  EXPECT_EQ(Me().CreditScore(), 66) << "the other side doesn't count";
  // Cat is the second mate to report, which costs 4 points. Her repeat costs nothing more.
  for (int twice = 0; twice < 2; ++twice) cat.SendRequest(ReqType::PLAYER_SUBMIT_ACCUSATION, report);
  EXPECT_EQ(Me().CreditScore(), 62);
  EXPECT_EQ(toldToStaff, 3) << "once for each who has reported him";
  report->TargetPlayerId = cat.id;
  // One of these reports is cat's own about herself. The player adds his from the client just
  // after.
  for (auto* mate : {&bob, &cat}) mate->SendRequest(ReqType::PLAYER_SUBMIT_ACCUSATION, report);
  OperPlayerSubmitAccusation::DoOperation(cat.id, false, report->GameId, 1, report->Reason, "", {});
  Wait(0.5);
  EXPECT_EQ(server.GetPlayerToChange(cat.id).CreditScore(), 100) << "who hasn't fallen once";

  int32_t stars = Me().Score();
  EnterMatch(1);
  // Going back to the lobby while the match is running counts as leaving it.
  LobbyManager::ExitToLobby();
  ASSERT_TRUE(WaitForScene("NewLobby"));
  ASSERT_TRUE(
      WaitUntil([] { return Me().CreditScore() == 57 && Me().CreditScoreUnbanTime > TimeManager::GetTime(); }, 5));
  EXPECT_TRUE(server.Get<MailService>().saved.Boxes.at(Me().Id).back().mail->Content.ends_with("mail_credit_barred"));
  Wait(1);
  EXPECT_EQ(Me().Score(), stars - 1) << "for the match that he has left";
  EXPECT_EQ(MeOnServer().Score(), stars - 1);
  OperPlayerTeamCreate::DoOperation(1, GameListType::Ranking, -1, -1, 0);
  EXPECT_TRUE(Reads("Windows", LanguageManager::GetText("ban_low_credit")));
  WindowManager::Instance()->CloseAll();
  // The bar holds for competitions as well as for teams.
  OperPlayerCompetitionSignUp::DoOperation(CompetitionManager::InfoDict.begin()->first, 0, false);
  EXPECT_TRUE(Reads("Windows", LanguageManager::GetText("ban_low_credit")));
  // Others can't get around the bar for him by a challenge.
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_CHALLENGE, List<int32_t>{13, Me().Id, 1}).errCode, 2111);
  clock.Advance(10 * 60'000);
  // When the time is over the credit rises from 57 to 70, so he isn't barred again by the next
  // small loss.
  EXPECT_TRUE(WaitUntil([] { return Me().CreditScore() == 70; }, 5));
}

}  // namespace
