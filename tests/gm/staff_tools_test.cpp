/*
 * Plays a member of the staff at a client, window by window, and checks what the server then
 * holds, what other clients are told and what the staff's own windows say. The account is first
 * marked on the server and the client started anew; the tools behind ToolsBtn need a second login
 * on a link of their own. Other clients sit beside the main one and speak to the same server by
 * plain requests. Some tests swap an answer of the server to get long lists or odd replies.
 * Answers come a while after a click, so the tests wait before they look.
 */
#include "gm/debug_requests.h"
#include "gm/gm_link.h"
#include "gm/gm_requests.h"
#include "gm/player_actions.h"
#include "progression/task_manager.h"
#include "protocol/const.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "server/game/weapon_body.h"
#include "server/images.h"
#include "server/mail.h"
#include "server/object_store.h"
#include "social/screens/player_card.h"
#include "spectating/game_playback_manager.h"
#include "spectating/records.h"
#include "sprays/records.h"
#include "support/client_match.h"
#include "support/other_match_client.h"
#include "teams/records.h"

namespace {

struct StaffTools : ClientMatchTest {
  // The mark is set on the server between two logins, so that the client enters anew with it. An
  // ASSERT in this or another helper ends only the helper, and the calling test goes on with the
  // failure noted.
  void EntersAsStaff() {
    ASSERT_TRUE(EnterLobby());
    MeOnServer().IsGM = true;
    Restart();
    ASSERT_TRUE(EnterLobby());
  }
  void Types(std::string_view field, std::string_view text) {
    ASSERT_TRUE(WaitFor(field));
    FindVisible(field)->Get<InputField>()->SetText(text);
  }
  // The password is the right one whatever the account, so a refusal is due to the account alone.
  void LogsIn(std::string_view account) {
    Types("AccountText", account);
    Types("PwdText", server.logins.StaffPassword);
    Click("LoginBtn");
  }
  void OpensTools() {
    EntersAsStaff();
    Click("GM");
    Click("ToolsBtn");
    LogsIn(ServerFront::kStaffPhone);
    ASSERT_TRUE(WaitFor("ReviewBtn"));
  }
  // Waits for the message, reads it and closes it. With no message it returns an empty text but
  // still closes a window, so it belongs where a message is due.
  std::string Told() {
    std::string text = WaitFor("MessageDialog") ? TextOf("MessageDialog/Content") : "";
    CloseWindow();
    return text;
  }
  static std::vector<Node*> AllSeen(std::string_view window, std::string_view name) {
    std::vector<Node*> found;
    // A node can carry several graphics, and this loop meets each of them. The node is taken only
    // at the one that Get finds, so it is listed once.
    for (auto* part : FindVisible(window)->GetAll<Graphic>())
      if (part->node->name == name && part == part->node->Get<Graphic>()) found.push_back(part->node);
    return found;
  }
  static void Confirms(std::string_view window) { World::Find(window)->Find("ConfirmBtn")->Get<Button>()->Click(); }
  bool Soon(const std::function<bool()>& done) { return WaitUntil(done, 30); }
};

TEST_F(StaffTools, OnlyTheStaffsAccountGetsInAndTheLinkEndsWithTheMenu) {
  EntersAsStaff();
  Click("GM");
  Click("ToolsBtn");
  LogsIn("somebody");
  ASSERT_TRUE(WaitFor("MessageDialog"));
  EXPECT_EQ(TextOf("MessageDialog/Content"), "密码错误");
  CloseWindow();
  LogsIn(ServerFront::kStaffPhone);
  ASSERT_TRUE(WaitFor("ReviewBtn"));
  EXPECT_FALSE(KeyValueStore::Has("lastGMPwd"));
  Types("Test/Input", "GMIntRequest");
  Click("Test/Btn");
  EXPECT_EQ(TextOf("Test/Text"), "GMIntRequest");
  SavePicture("staff_tools");
  // The link is broken by calling its error handler, and the message must come while the menu is
  // still open. Closing the menu then ends the link object itself, one step later.
  MyGMTavNetwork::Instance()->OnConnectError();
  EXPECT_EQ(Told(), LanguageManager::GetText("staff_link_lost"));
  WindowManager::Instance()->CloseAll();
  Step();
  EXPECT_FALSE(MyGMTavNetwork::Instance());
}

TEST_F(StaffTools, WaitingImagesAreCheckedAndReviewedAndALatePictureTakesNoOthersPlace) {
  OpensTools();
  Click("ReviewBtn");
  // Joins the sizes in the order shown, each with a space behind it, so a single text tells how
  // many images there are and which come first.
  auto sizes = [] {
    std::string all;
    for (auto* label : AllSeen("ImageReviewPanel", "ResolutionLabel")) all += label->Get<Label>()->text + ' ';
    return all;
  };
  Click("PhotoQueryBtn");
  ASSERT_TRUE(Soon([&] { return sizes() == "64x64 "; }));
  // The photo is at hand now, so it shows before the spray that was asked for ahead of it can come.
  for (auto* button : {"SprayQueryBtn", "PhotoQueryBtn"}) FindVisible(button)->Get<Button>()->Click();
  // A second is time for the spray's answer to come in late. The list must then still hold the
  // photo, which was asked for last.
  Wait(1);
  EXPECT_EQ(sizes(), "64x64 ");

  auto stateOf = [&](const Text& name) { return server.GetPlayerToChange(120).GetImageInfo(name)->State; };
  Click("ImageReviewPanel/BlockBtn");
  Step();
  Confirms("GM/ReviewConfirmPanel");
  // Blocked, the photo leaves the list of waiting ones, and the server holds its new state for
  // player 120.
  EXPECT_TRUE(Soon([&] { return sizes().empty() && stateOf("remote_photo_waiting_1.png") == ImageState::Block; }));

  Click("SprayQueryBtn");
  ASSERT_TRUE(Soon([&] { return sizes() == "32x32 48x48 "; }));
  SavePicture("staff_review");
  auto grounds = AllSeen("ImageReviewPanel", "BG");
  EXPECT_GT(grounds.at(1)->Get<Picture>()->color.r, grounds[0]->Get<Picture>()->color.r) << "the second is red";
  Click("AllCheckToggle");
  Click("AllPassBtn");
  EXPECT_TRUE(Soon([&] { return sizes().empty() && stateOf("remote_spray_waiting_2.png") == ImageState::Pass; }));
}

TEST_F(StaffTools, ABoughtImageIsListedAsItsAuthorHasIt) {
  OpensTools();
  auto image = AddUpload(server.GetPlayerToChange(102), "sold.png", ImageType::Spray, ImageState::Pass);
  // The clone is taken while the factor is still untouched, so the buyer's copy and the author's
  // image differ once it is set to 2.5.
  server.GetPlayerToChange(101).AddImage(Clone(image));  // The buyer comes before the author.
  image->ScoreFactor = 2.5f;
  Ref<GMImageGetResponse> reply;
  GMTool::OperQueryImages::DoOperation(ImageState::Pass, ImageType::Spray, /*startTime=*/0, /*endTime=*/INT64_MAX,
                                       /*playerId=*/-1, [&](auto& rep, int32_t) { reply = rep; });
  ASSERT_TRUE(Soon([&] { return bool(reply); }));
  std::vector<float> factors;
  // The image must turn up once: a second entry, or the buyer's copy in the author's place, would
  // change this list.
  for (auto& listed : reply->Images)
    if (listed->FileName == image->FileName) factors.push_back(listed->ScoreFactor);
  EXPECT_EQ(factors, std::vector{2.5f});
}

TEST_F(StaffTools, LongListsOfImagesArePaged) {
  OpensTools();
  // With the two sprays that wait already these make 40, which fill pages of 18, 18 and 4.
  for (int i = 0; i < 38; ++i) {
    Text name = Format("remote_spray_{0}.png", i);
    server.Storage().Put(name, Bitmap(16, 16).Png());
    AddUpload(server.GetPlayerToChange(101), name, ImageType::Spray, ImageState::Wait);
  }
  Click("ReviewBtn");
  // The second and the last click run against an end of the list and must leave the page as it is.
  for (auto [button, page, count] : {std::tuple{"SprayQueryBtn", "1/3", 18u},
                                     {"PrevPage", "1/3", 18u},
                                     {"NextPage", "2/3", 18u},
                                     {"NextPage", "3/3", 4u},
                                     {"NextPage", "3/3", 4u}}) {
    Click(button);
    Wait(0.2);
    EXPECT_EQ(TextOf("PageLabel"), page);
    EXPECT_EQ(AllSeen("ImageReviewPanel", "PassBtn").size(), count);
  }

  CloseWindow();
  auto& wall = server.answers[ReqType::PLAYER_SPRAY_WALL];
  // The usual answer is copied into the new one, because wall is overwritten here and would
  // otherwise end up calling itself. The list is filled up to 20 with its first spray, so the
  // pages hold 18 and 2.
  wall = [usual = wall](auto& call) {
    auto rep = usual(call);
    auto& sprays = rep.template To<SprayListResponse>().List;
    while (sprays.Count() < 20) sprays.push_back(Ref(sprays[0]));
    return rep;
  };
  Click("SprayWallBtn");
  for (auto [button, count] : {std::pair{"QueryBtn", 18u}, {"NextBtn", 2u}, {"PrevBtn", 18u}}) {
    Click(std::string("TopSprayPanel/") + button);
    Wait(0.2);
    EXPECT_EQ(AllSeen("TopSprayPanel", "SettingBtn").size(), count);
  }
}

TEST_F(StaffTools, LongListsOfMatchesAndRecordsCanBeReadToTheirEnds) {
  EntersAsStaff();
  auto& games = server.Get<GameService>();
  // All twelve are started and all but the first are finished, which gives the 11 records looked
  // for below. The three made after the loop are not finished here and add no record.
  for (int i = 0; i < 12; ++i) {
    auto& match = games.CreateMatch({.gameClassId = 1});
    while (!match.game->Started) match.Step();
    if (i > 0) match.Finish(0);
  }
  for (int i = 0; i < 3; ++i) games.CreateMatch({.gameClassId = 1});
  Click("GM");
  Click("GameListBtn");
  for (auto [button, page, count] :
       {std::tuple{"PreBtn", "1/2", 20u}, {"NextBtn", "2/2", 4u}, {"NextBtn", "2/2", 4u}, {"PreBtn", "1/2", 20u}}) {
    Click(std::string("GMGameListPanel/") + button);
    Wait(0.2);
    EXPECT_EQ(TextOf("GMGameListPanel/PageText"), page);
    EXPECT_EQ(AllSeen("GMGameListPanel", "GameIdText").size(), count);
  }
  CloseWindow();

  Click("RecordsBtn");
  Click("TimeSearchBtn");
  Wait(0.2);
  EXPECT_EQ(AllSeen("GM/GameRecordFilePanel", "DownloadBtn").size(), 11u);
  auto& search = server.answers[ReqType::VIDEO_SEARCH];
  int64_t askedPage = -1;
  // The answer notes which page was asked for and claims 101 finds, so that there is a next page
  // to turn to. Pages are asked for from 0 on.
  search = [&](auto& call) {
    askedPage = call.msg.data.template To<LongArrayRequest>().ValArray[2];
    return sim::Filled<VideoSearchResponse>([](auto& rep) { rep.Count = 101; });
  };
  for (auto [button, page] : {std::pair{"TimeSearchBtn", 0}, {"NextPageBtn", 1}, {"PrePageBtn", 0}}) {
    Click(button);
    Wait(0.2);
    EXPECT_EQ(askedPage, page);
  }
}

TEST_F(StaffTools, ASprayIsPushedToTheTopOfTheWallAndAnotherDeleted) {
  OpensTools();
  OtherClient other(*this, "other");
  auto wall = [&] { return other.SendRequest(ReqType::PLAYER_SPRAY_WALL).data.To<SprayListResponse>().List; };
  auto before = wall();
  Click("SprayWallBtn");
  ASSERT_TRUE(WaitFor("TopSprayPanel/SettingBtn"));
  Click(*AllSeen("TopSprayPanel", "SettingBtn").at(2));
  Types("ScoreFactorLabel", "2.5");
  Click("UpToggle");
  SavePicture("staff_wall");
  Confirms("GM/SprayWallConfirmPanel");
  Click("TopSprayPanel/DeleteBtn");
  Click("ConfirmDialog/ConfirmBtn");
  EXPECT_EQ(Told(), "删除成功");

  GMTool::Images firstTwo;
  // The query is sent from the answer to the sorting, so that it reads the new order.
  GMTool::OperSprayWallResort::DoOperation(
      [&] { GMTool::OperQueryTopSpray::DoOperation(0, 2, [&](const GMTool::Images& images) { firstTwo = images; }); });
  ASSERT_TRUE(Soon([&] { return firstTwo.Count() == 2; }));
  EXPECT_EQ(firstTwo[0]->FileName, before[2]->FileName);
  EXPECT_EQ(firstTwo[0]->ScoreFactor, 2.5f);
  // before[0] is the one that was deleted, so before[1] comes second, behind the spray that was
  // pushed up from third place.
  EXPECT_EQ(firstTwo[1]->FileName, before[1]->FileName);
  EXPECT_EQ(wall().Count(), before.Count() - 1);

  // The same request is read in another way, too.
  server.answers[ReqType::GM_SPRAY_WALL_QUERY] = [](auto&) { return New<GMImageGetResponse>(); };
  GMTool::OperQueryOutTopSpray::DoOperation(0, 2, [&](const GMTool::Images& images) { firstTwo = images; });
  // firstTwo still held two images, so its being empty proves that the answer came.
  EXPECT_TRUE(Soon([&] { return firstTwo.empty(); }));
}

TEST_F(StaffTools, ABanHitsWhomTheQuestionNamed) {
  EntersAsStaff();
  PlayerInfoPanel::Open(101);
  // A number parser may read "inf" as infinity, yet it is refused like any other word; 0 is a
  // number and gets a refusal of its own.
  for (auto [days, refusal] : {std::pair{"inf", "天数必须是数字"}, {"0", "天数必须是大于0"}}) {
    Types("BanDay", days);
    Click("BanBtn");
    EXPECT_EQ(Told(), refusal);
  }
  Types("BanDay", "1.5");
  Click("Reason");
  Wait(0.5);
  SavePicture("staff_card");
  Click("BanBtn");
  // The panel turns to player 102 while the question about 101 is still open. The ban has to fall
  // on 101, whom the question named when it was asked.
  World::FindComponent<GMUIRoot>()->SetPlayerId(102);
  Click("ConfirmDialog/ConfirmBtn");
  EXPECT_EQ(Told(), "封禁成功");
  EXPECT_EQ(server.GetPlayer(101).BanReason, "辱骂他人");
  EXPECT_FALSE(server.GetPlayer(102).IsBan);
}

TEST_F(StaffTools, BansKeepAPlayerFromMatchesTheChatAndTheGame) {
  EntersAsStaff();
  OtherClient other(*this, "other");
  auto team = New<PlayerTeamCreateRequest>();
  team->GameClassId = 1;
  PlayerInfoPanel::Open(other.id);
  Types("BanDay", "1");
  // Each button asks first and reports afterwards. The report is closed here too, so that it does
  // not lie over the next button.
  auto does = [&](std::string_view button) {
    Click(button);
    Click("ConfirmDialog/ConfirmBtn");
    Told();
  };
  does("BanGameBtn");
  for (int32_t code : {ReqType::PLAYER_TEAM_CREATE, ReqType::PLAYER_CHALLENGE})
    EXPECT_EQ(other.SendRequest(code, team).errCode, ErrCode::PLAYER_BAN_GAME);
  does("UnbanGameBtn");
  EXPECT_EQ(other.SendRequest(ReqType::PLAYER_TEAM_CREATE, team).errCode, 0);
  does("BlockChatBtn");
  EXPECT_EQ(other.SendRequest(ReqType::PLAYER_CHAT_ADD_MESSAGE, New<PlayerChatMessageRequest>()).errCode,
            ErrCode::PLAYER_BLOCK_CHAT);

  // The staff member bans himself here, and his client loses its player. The next login then
  // fails, which is why its error is announced before the restart.
  OperPlayerGMBan::DoOperation(Me().Id, /*day=*/1, "too curious", {});
  ASSERT_TRUE(Soon([&] { return !MeManager::MainPlayer(); }));
  ExpectError("Login error");
  Restart();
  ASSERT_TRUE(WaitFor("MessageDialogEx"));
  EXPECT_NE(TextOf("MessageDialogEx/Text").find("too curious"), Text::npos);
}

TEST_F(StaffTools, WhoIsBannedFromGamesIsPutOutOfHisMatch) {
  ASSERT_TRUE(EnterMatch());
  OtherClient staff(*this, "staff");
  server.GetPlayerToChange(staff.id).IsGM = true;
  auto ban = New<StringArrayRequest>();
  // The list holds the player's id, the days and the reason as texts, in this order.
  ban->List = {ToText(Me().Id), "1", "rude"};
  EXPECT_EQ(staff.SendRequest(ReqType::PLAYER_GM_BAN_GAME, ban).errCode, 0);
  ASSERT_TRUE(WaitForScene("NewLobby"));
  EXPECT_FALSE(MeManager::MainGame() || server.Get<GameService>().MatchOf(Me().Id));
  Wait(2);
  SavePicture("kicked_out");
  EXPECT_EQ(Me().CreditScore(), 100) << "he hasn't run away";
  EXPECT_TRUE(server.Get<MailService>().saved.Boxes.at(Me().Id).back().mail->Content.ends_with("rude"));
}

TEST_F(StaffTools, WhoseAccountIsBannedPaysNothingForHisMatch) {
  ASSERT_TRUE(EnterMatch());
  // Taken down now, since the client has no player left to ask after the ban.
  const int32_t id = Me().Id;
  OtherClient staff(*this, "staff");
  server.GetPlayerToChange(staff.id).IsGM = true;
  auto ban = New<StringArrayRequest>();
  ban->List = {ToText(id), "1", "rude"};
  EXPECT_EQ(staff.SendRequest(ReqType::PLAYER_GM_BAN, ban).errCode, 0);
  EXPECT_TRUE(WaitUntil([] { return !MeManager::MainPlayer() && World::SceneName() == "Login"; }, 20));
  EXPECT_FALSE(server.Get<GameService>().MatchOf(id));
  EXPECT_EQ(server.GetPlayerToChange(id).CreditScore(), 100);
}

// Bob sits at another client, and sees what a member of the staff does by the staff's windows alone.
TEST_F(StaffTools, WhatTheStaffDoesReachesWhomItMeans) {
  OpensTools();
  OtherMatchClient bob(*this, "bob");
  auto& him = server.GetPlayerToChange(bob.id);
  auto uploads = [&](const Text& name, ImageType type) {
    // The request names only the file, so its bytes have to be in the store beforehand.
    server.Storage().TakeUpload(bob.id, ObjectStore::PathOf(name), Bitmap(16, 16, {200, 40, 90}).Png());
    auto req = New<PlayerUploadImageRequest>();
    req->FileName = name;
    req->ImageType = type;
    return bob.SendRequest(ReqType::PLAYER_UPLOAD_IMAGE, req).errCode;
  };
  // Gives a state only if Bob's last notice is about this image, so an earlier notice about
  // another cannot pass for it.
  auto told = [&](const Text& name) {
    auto push = bob.LastPush(MsgType::PLAYER_SPRAY_STATE_CHANGE).As<PlayerSprayStateMsg>();
    return push && push->FileName == name ? std::optional(push->State) : std::nullopt;
  };
  auto confirms = [&](std::string_view button) {
    Click(button);
    Step();
    Confirms("GM/ReviewConfirmPanel");
  };

  // ---- his pictures
  Click("ReviewBtn");
  // Noted before the upload, so that an equal sum after the review shows that the deposit was paid
  // back.
  const int64_t money = him.Money();
  ASSERT_EQ(uploads("remote_bobs_spray.png", ImageType::Spray), 0);
  Click("SprayQueryBtn");
  Click("AllCheckToggle");
  Click("AllPassBtn");
  ASSERT_TRUE(WaitUntil([&] { return told("remote_bobs_spray.png") == ImageState::Pass; }, 1))
      << "before the usual review";
  EXPECT_EQ(him.Money(), money) << "the deposit is back";
  ASSERT_EQ(uploads("remote_bobs_photo.png", ImageType::Photo), 0);
  ASSERT_TRUE(WaitUntil([&] { return told("remote_bobs_photo.png") == ImageState::Pass; }, 5)) << "by the usual review";
  // Bob wears the photo as his icon before it gets blocked, so the block must also take it off him
  // and give him another.
  auto head = New<PlayerChangeIconRequest>();
  head->IconName = "remote_bobs_photo.png";
  ASSERT_EQ(bob.SendRequest(ReqType::PLAYER_CHANGE_ICON, head).errCode, 0);
  // The id is typed with blanks around it and must be found all the same.
  Types("ImageReviewPanel/PlayerIdText", Format(" {0} ", bob.id));
  Click("PhotoQueryBtn");
  confirms("ImageReviewPanel/BlockBtn");
  ASSERT_TRUE(WaitUntil([&] { return told("remote_bobs_photo.png") == ImageState::Block; }, 2));
  EXPECT_EQ(him.Icon, "PlayerIcon/pi5");
  WindowManager::Instance()->CloseAll();

  // ---- what he may do
  Click("FriendsBtn");
  FindVisible("Search/InputField")->Get<InputField>()->OnEndEdit("bob");
  Types("BanDay", "1");
  auto does = [&](std::string_view button) {
    Click(button);
    Click("ConfirmDialog/ConfirmBtn");
    Told();
  };
  auto whisper = New<PlayerChatPrivateSendRequest>();
  whisper->Sender = Me().Id;
  whisper->Content = "hey";
  does("BlockChatBtn");
  EXPECT_EQ(bob.SendRequest(ReqType::PLAYER_CHAT_PRIVATE_SEND, whisper).errCode, ErrCode::PLAYER_BLOCK_CHAT);
  does("BanBtn");
  EXPECT_TRUE(bob.LastPush(MsgType::PLAYER_KICK_OUT));
  EXPECT_FALSE(server.IsOnline(bob.id)) << "whether his client obeys or not";
  does("UnbanBtn");
  WindowManager::Instance()->CloseAll();

  // ---- his match
  OtherMatchClient back(*this, "bob");
  // Bob sits on side 1 and player 101 on side 0, so the watcher's Faction of 1 shows that he sees
  // the match from Bob's side.
  auto& match = server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{101, 0}, {back.id, 1}}});
  ASSERT_TRUE(back.JoinMatch() && WaitUntil([&] { return match.game->Started; }));
  Click("GM");
  Types("Ids/PlayerId", std::to_string(back.id));
  Click("GMPanel/ConfirmBtn");
  ASSERT_TRUE(WaitFor("GameObserveUI"));
  EXPECT_EQ(MeManager::MainObservePlayerId(), back.id);
  EXPECT_EQ(MeManager::Faction(), 1);
  Wait(1);
  SavePicture("staff_watches");
  EXPECT_FALSE(FindVisible("GameObserveUI/LikeBtn") || FindVisible("RewardBtn") || FindVisible("SelectVoucherBtn"));
  Click("GameObserveUI/ExitBtn");
  ASSERT_TRUE(WaitForScene("NewLobby"));
  CloseWindowsAbove();
  if (IsOpen("Hall/ObserveHallPanel")) CloseWindow();
  Click("GM");
  Types("Ids/GameId", std::to_string(match.game->Id));
  Click("GMPanel/DestroyBtn");
  Click("ConfirmDialog/ConfirmBtn");
  EXPECT_EQ(Told(), "销毁成功");
  EXPECT_EQ(back.CountPushes(MsgType::GAME_DESTROY), 1);
}

TEST_F(StaffTools, ARunningMatchIsListedWatchedAndDestroyed) {
  EntersAsStaff();
  OtherClient other(*this, "other"), winner(*this, "winner");
  server.GetPlayerToChange(other.id).Level = 3;  // from which on who does nothing is fined
  auto& games = server.Get<GameService>();
  auto& match = games.CreateMatch({.gameClassId = 1, .seats = {{other.id}, {winner.id}}});
  const int32_t gameId = match.game->Id;
  Click("GM");
  Click("GaMaInfoListBtn");
  ASSERT_TRUE(WaitFor("GMGaMaInfoListPanel/IpText"));
  CloseWindow();
  Click("UpdateServerVersionBtn");
  Click("ConfirmDialog/ConfirmBtn");
  EXPECT_EQ(Told(), "更新成功，节点：1,");
  EXPECT_TRUE(other.LastPush(MsgType::PLAYER_SERVER_VERSION_UPDATE) && other.LastPush(MsgType::NOTICE_ADD));

  Click("GameListBtn");
  ASSERT_TRUE(WaitFor("GMGameListPanel/GameIdText"));
  SavePicture("staff_matches");
  EXPECT_EQ(TextOf("GMGameListPanel/GameIdText"), LanguageManager::GetText("游戏Id:{0}", gameId));
  EXPECT_FALSE(FindVisible("GMGameListPanel/DestroyBtn")->Get<Button>()->IsActive());
  match.ConfirmChoice(*match.SeatOf(other.id));
  ASSERT_TRUE(WaitUntil([&] { return match.game->Started; }));
  FindVisible("GMGameListPanel/GameIdText")->GetAbove<Button>()->Click();
  ASSERT_TRUE(Soon([] { return MyGame::Instance() && MyGame::Instance()->myInited; }));
  EXPECT_TRUE(MeManager::Instance()->IsObserve);

  // One player has idled long enough to be fined, and the other has finished already. The
  // destruction must spare the first his fine and send the second no letter.
  match.SeatOf(other.id)->longestIdleTime = 100;
  match.SeatOf(winner.id)->hasFinished = true;
  OperGMPlayerForceDestroyGame::DoOperation(gameId, {}, {});
  // Either the message or the lobby may be seen first, so the wait accepts both, and the click is
  // made only if the lobby has not come yet.
  ASSERT_TRUE(WaitUntil([] { return FindVisible("MessageDialog") || World::SceneName() == "NewLobby"; }));
  if (World::SceneName() != "NewLobby") Click("MessageDialog/ConfirmBtn");
  ASSERT_TRUE(WaitForScene("NewLobby"));
  EXPECT_FALSE(games.MatchOf(other.id));
  EXPECT_FALSE(other.LastPush(MsgType::PLAYER_GAME_COMPLETE));
  auto& boxes = server.Get<MailService>().saved.Boxes;
  EXPECT_EQ(boxes.at(other.id).back().mail->Title, "mail_match_ended") << "and no fine came after it";
  for (auto& letter : boxes[winner.id]) EXPECT_NE(letter.mail->Title, "mail_match_ended") << "he has his result";

  CloseWindowsAbove();
  Click("GM");
  Types("Ids/GameId", std::to_string(gameId));
  Click("GMPanel/DestroyBtn");
  Click("ConfirmDialog/ConfirmBtn");
  // The match is gone by now, so destroying it a second time by its id must fail.
  EXPECT_TRUE(Told().starts_with("销毁失败"));
}

TEST_F(StaffTools, AStoredMatchIsFoundFetchedAndPlayedButNoFileLandsOutside) {
  EntersAsStaff();
  auto& match = server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{101}}});
  match.EndIn(8);
  const int32_t gameId = match.game->Id;
  // One second longer than the 8 that the match still has, so that its record is there to search.
  Wait(9);
  Click("GM");
  Click("RecordsBtn");
  Click("TimeSearchBtn");
  ASSERT_TRUE(WaitFor("DownloadBtn"));
  Types("Line/InputField", std::to_string(gameId));

  ExpectError("File:../outside.bin is no name for a record");
  auto& search = server.answers[ReqType::VIDEO_SEARCH];
  auto honest = search;
  search = [=](auto& call) {
    auto rep = honest(call);
    auto& first = rep.template To<VideoSearchResponse>().List[0];
    // The record is copied before its name is changed, so that one which the server may share with
    // the reply stays whole for the honest answer later.
    first = New<LVGameInfo>(*first);
    first->FileName = "../outside.bin";
    return rep;
  };
  Click("GameIdSearchBtn");
  Wait(0.2);
  Click("DownloadBtn");
  // The name leads out of the folder, so the download must end in the error announced above.
  EXPECT_TRUE(Soon([&] { return !logged.Errors().empty(); }));

  search = honest;
  Click("GameIdSearchBtn");
  Wait(0.2);
  Click("DownloadBtn");
  SavePicture("staff_records");
  Click("PlaybackBtn");
  EXPECT_TRUE(Soon([] { return MyGame::Instance() && GamePlaybackManager::Instance()->IsGamePlayback; }));
}

TEST_F(StaffTools, DebugRequestsChangeThePlayerAndHisMatch) {
  OpensTools();
  Click("Insight/VerifyToggle");
  Click("Insight/ConfirmBtn");
  Wait(0.2);
  WindowManager::Instance()->CloseAll();
  // The money is noted before the awards: 5 from the award and 2 from the collection must make 7
  // more.
  const int32_t money = Me().Money(), task = TaskManager::GetTaskDictForType(TaskType::BattleDaily).begin()->first;
  MeOnServer().Tasks.clear();
  // Both copies begin with no medals, so 3 on each side shows that the award reached server and
  // client alike.
  for (auto* player : {&Me(), &MeOnServer()}) player->ItemDict[PlayerItemType::Medal] = 0;
  OperDebugAward::DoOperation({{PlayerItemType::Money, 5}, {PlayerItemType::Medal, 3}});
  OperDebugActiveCollection::DoOperation({{int32_t(PlayerItemType::Money), 2}});
  OperDebugBattleTask::DoOperation({task});
  EXPECT_TRUE(Soon([&] { return Me().Money() == money + 7 && Me().Tasks.size() == 1; }));
  EXPECT_EQ(std::pair(Me().Medal(), MeOnServer().Medal()), std::pair(3, 3));
  CloseWindowsAbove();

  ASSERT_TRUE(EnterMatch());
  StopRobots();
  EXPECT_TRUE(WaitFor("NoticeDebugText") && FindVisible("DebugTags/MsgText") && World::Find("DebugMarker"));
  Click("SettingBtn");
  Click("MatchTab");
  Types("SpeedRow/Field", "90000");
  Types("DepthRow/Field", "5.5");
  EXPECT_NEAR(FindVisible("DepthRow/Slider")->Get<Slider>()->Value(), 0.5, 1e-4);
  SavePicture("settings_match");
  CloseWindow();
  auto speed = [] { return Hero()->myCharacterEntity()->GetProp(PropType::Speed); };
  EXPECT_TRUE(Soon([&] { return HeroOnServer().self.GetProp(PropType::Speed) == 90000; }));
  EXPECT_EQ(speed(), 90000);

  const size_t fighters = MatchOnServer().fighters.size();
  HeroOnServer().ReceiveGear(311);
  ASSERT_TRUE(WaitUntil([] { return Hero()->myCharacterEntity()->Weapon > 0; }, 1));
  // The weapon may shift the speed, but it must stay near the typed 90000 and be the same on both
  // sides.
  EXPECT_GT(speed(), 80000);
  EXPECT_EQ(speed(), HeroOnServer().self.GetProp(PropType::Speed));
  OperDebugGameScore::DoOperation(/*meScore=*/1, /*ourScore=*/2, /*enemyScore=*/3, /*rank=*/0);
  OperDebugAddRobot::DoOperation();
  OperDebugRandomDestroy::DestroyMyWeapon();
  Wait(0.5);
  SavePicture("staff_insight");
  // Sides are 0 and 1, so 1 minus one's own is the enemy's, whose score was set to 3.
  EXPECT_EQ(MainGame().FactionScoreRecorder->GetFactionScore(1 - MeManager::Faction()), 3);
  EXPECT_EQ(MatchOnServer().fighters.size(), fighters + 1);
  EXPECT_FALSE(HeroOnServer().weapon);
  OperDebugRandomDestroy::DestroyMyCharacter();
  EXPECT_TRUE(WaitUntil([&] { return !HeroOnServer().Alive(); }, 1));
}

TEST_F(StaffTools, TheServerRefusesOtherAccountsAndWrongSignatures) {
  ASSERT_TRUE(EnterLobby());
  OtherClient other(*this, "other");
  auto ban = New<StringArrayRequest>();
  ban->List = {"101", "1", ""};
  // Nothing in this test has marked the other player as staff, so his request must be refused.
  EXPECT_NE(other.SendRequest(ReqType::PLAYER_GM_BAN, ban).errCode, 0);

  for (bool right : {false, true}) {
    auto req = New<GMRequestData>();
    req->GmName = Text(ServerFront::kStaffPhone);
    req->Version = GMNetUtils::kVersion;
    req->Password = AuthenticateUtils::Digest(server.logins.StaffPassword);
    // The sign covers the request's code. Adding !right shifts that code by 1 in the wrong case,
    // while name, password and version stay right, so the sign alone decides.
    req->Sign = AuthenticateUtils::CalcRequestSign(req->GmName, req->Password, ReqType::GM_SPRAY_WALL_RESORT + !right,
                                                   req->Version);
    // Empty until an answer comes, so silence fails the wait and does not pass for a refusal.
    std::optional<int32_t> outcome;
    other.link.RPC(Const::GM_HANDLE, ReqType::GM_SPRAY_WALL_RESORT, req, [&](auto&, int code) { outcome = code; });
    ASSERT_TRUE(WaitUntil(
        [&] {
          other.link.Update();
          return outcome.has_value();
        },
        2));
    EXPECT_EQ(*outcome == 0, right);
  }
}

}  // namespace
