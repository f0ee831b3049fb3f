// Friends, chat, mail, guilds and tournaments.

#include "account/me.h"
#include "guilds/competition.h"
#include "guilds/screens/competition_bracket.h"
#include "guilds/screens/competition_entry.h"
#include "guilds/screens/competition_results.h"
#include "guilds/screens/guild_screens.h"
#include "model/game_complete.h"
#include "pictures.h"
#include "protocol/msg_type.h"
#include "server/account.h"
#include "server/guilds.h"
#include "server/mail.h"
#include "server/relations.h"
#include "social/chat.h"
#include "social/private_chat.h"
#include "social/relation_requests.h"
#include "social/screens/chat_room.h"
#include "social/screens/friends_screens.h"
#include "social/screens/player_card.h"
#include "social/screens/reports.h"
#include "teams/records.h"
#include "teams/team_requests.h"
#include "ui/dialogs/prompts.h"
#include "ui/windows/window_name.h"

namespace {

// Opens a window by name and gives it about 12 frames, so that callers can work on it at once, as
// SearchGuildPanel does with the top window.
void Popup(std::string_view window) {
  WindowManager::Instance()->Popup(window);
  RunFor(0.4);
}
// Reads the server's record of the player, so what a picture has changed there is included.
auto Brief(LocalServer& server, int32_t id) { return server.Get<AccountService>().Brief(server.GetPlayerToChange(id)); }

// Windows that a few clicks lead to, from where the first step has brought him.
bool AddWindowsBehind(void (*first)(),
                      std::initializer_list<std::pair<const char*, std::vector<const char*>>> windows) {
  // Each entry becomes a picture of its own that starts from a new login, so none depends on the
  // clicks of another.
  for (auto& [name, clicks] : windows) {
    // The list lives only as long as the call, while the picture runs much later, so the clicks
    // are copied into the lambda. The strings themselves are literals and stay valid. A name that
    // is already taken keeps its first picture, as the result of Add is not looked at.
    Pictures::Add(name, [first, path = clicks] {
      first();
      for (auto* click : path) Click(click);
      RunFor(0.4);
    });
  }
  // A fixed true lets the calls be joined with && in one initialiser.
  return true;
}

void EnterWithFriends() {
  auto& server = EnterLobbyOnline();
  // Written straight into the service's saved data, under the player's id. No request is sent for
  // it.
  server.Get<RelationService>().saved.Blocked[Me().Id] = {111, 112, 118};
  // One mail with five kinds of items, each a pair of id and amount.
  server.Get<MailService>().Send(Me().Id, MailSender::Gift, "mail_gift", "",
                                 {{5000, 2}, {1, 100}, {5, 10}, {5800, 3}, {25004, 1}});
  for (int32_t id : {101, 103}) ChatPrivateManager::Instance()->SendMsg(id, "Shall we play tonight?", {});
  // No time passes after the messages are sent. The first click of the picture lets the server
  // take them in.
  OperPlayerChatSendMessage::DoOperation(1, "Anybody up for a match of Lawn Ball? <3 We need two more.");
}

void OpenPlayerCard() {
  EnterLobbyOnline();
  PlayerInfoPanel::Open(107);
  RunFor(0.4);
}

void EnterAsGuildCaptain() {
  auto& server = EnterLobbyOnline();
  // The guild is made by the client's own request, so that both sides know it. The members are
  // then added on the server alone.
  OperPlayerCreateGuild::DoOperation("Rollers", "TeamIcon/3", "每晚八点开黑", GuildJoinLimitType::Open,
                                     /*allowChallenge=*/true, /*allowMemberInvite=*/true);
  // GuildOf can find the guild only after the server has handled the request.
  RunFor(0.2);
  auto guild = GuildOf(server, Me());
  guild->Members[101] = GuildMemberType::ViceCaptain;
  guild->Members[102] = GuildMemberType::Member;
  // The count is a field of its own and does not follow Members: the captain and the two added
  // here make three.
  guild->MemberCount = 3;
  guild->Applicants = {103, 104};
  // The client learns of the members and applicants from this push, since they were written into
  // the server's record behind its back.
  server.PushTo(Me().Id, MsgType::PLAYER_GUILD_UPDATE, WithRecord(guild));
  OperPlayerChatSendMessage::DoOperation(ChatChannelManager::GetGuildChannel(guild->Id), "Welcome!");
  // Lets the push and the welcome arrive before the windows are opened.
  RunFor(0.2);
}

void EnterWithGuildInvitations() {
  // Both copies are set by hand, the server's here and the client's below, because no push tells
  // the client.
  EnterLobbyOnline().GetPlayerToChange(Me().Id).GuildInviteList = {1001, 1002};
  Me().GuildInviteList = {1001, 1002};
}

void EnterWithTournamentResults() {
  EnterLobbyOnline();
  for (int32_t id : {CompetitionManager::kRegularId, CompetitionManager::kPeakId}) {
    // Two tournaments with a last and a best result each make four records.
    for (auto* results : {&Me().CompetitionData->LastDict, &Me().CompetitionData->BestDict}) {
      auto& result = *((*results)[id] = New<PlayerCompResult>());
      result.CompId = id;
      result.GameClassId = 1;
      result.GroupLevelCount = 2;
      result.Players = {Me().Id, 101, 102};
      // The last result ends at level 2 of the tree and the best at 0, so the two can be told
      // apart in the history.
      result.NodeLevel = results == &Me().CompetitionData->LastDict ? 2 : 0;
    }
  }
  // Clicked after the records are in place, so the window that opens already finds them.
  Click("TournamentBtn");
}

void SignUpForTournament() {
  EnterLobbyOnline();
  Click("TournamentBtn");
  Click("Cup200/Btn");
  Click("SignUpBtn");
  // The invitation needs the team that signing up has made, so it comes after that click.
  OperPlayerTeamInvite::DoOperation(107);
  RunFor(0.2);
}

// Runs before main, as the PICTURE macro does, and registers all the windows of the lists.
// ChatRoomPanel, for example, enters with friends, clicks ChatLine, then the channel's button, and
// waits. An empty list of clicks shows what the first step has left. With && a false result would
// keep the later lists from being registered, which is why AddWindowsBehind returns true.
const bool sWindows =
    AddWindowsBehind(EnterWithFriends, {{"SocialPanel", {"FriendsBtn", "FriendsList/FriendUnitPrefab"}},
                                        {"SocialPanelFans", {"FriendsBtn", "FansObj"}},
                                        {"PlayerBlockListPanel", {"FriendsBtn", "BlockedBtn"}},
                                        {"ChatRoomPanel", {"ChatLine", "ChannelList/Button"}},
                                        {"ChatRoomPanelMail", {"ChatLine", "MailObj"}},
                                        {"MailPanel", {"MailBtn"}},
                                        {"MailDetailPanel", {"MailBtn", "WithItems"}}}) &&
    AddWindowsBehind(OpenPlayerCard, {{"PlayerInfoPanel", {}},
                                      {"SendGiftPanel", {"GiveBtn", "SendGiftPanel/Gift"}},
                                      {"StrangerDetailPanel", {"DetailBtn"}},
                                      {"StrangerDetailPanelAbout", {"DetailBtn", "AboutTab"}},
                                      {"StrangerDetailPanelSprays", {"DetailBtn", "DrawnTab"}},
                                      {"SoloChallengePanel", {"ChallengeBtn"}},
                                      {"PlayerAccusationPanel", {"AccusationBtn", "ChatDirty"}},
                                      {"AccusationResultPanel", {"AccusationBtn", "ChatDirty", "SubmitBtn"}}}) &&
    AddWindowsBehind(EnterWithGuildInvitations,
                     {{"GuildInitPanel", {"GuildBtn"}},
                      {"GuildInvitePanel", {"GuildBtn", "InvitationsBtn"}},
                      {"CreateGuildPanel", {"GuildBtn", "CreateBtn"}},
                      {"GuildIconSelectPanel", {"GuildBtn", "CreateBtn", "ChangeIconBtn"}}}) &&
    AddWindowsBehind(EnterAsGuildCaptain, {{"GuildPanel", {"GuildBtn"}},
                                           {"GuildPanelMembers", {"GuildBtn", "MemberList"}},
                                           {"GuildPanelApplicants", {"GuildBtn", "ApplicantList"}},
                                           {"EditGuildPanel", {"GuildBtn", "EditBtn"}},
                                           {"ChangeGuildNamePanel", {"GuildBtn", "EditBtn", "RenameBtn"}}}) &&
    AddWindowsBehind(EnterWithTournamentResults, {{"GameListCompetitionPanel", {}},
                                                  {"CompetitionTop", {"TopBtn"}},
                                                  {"CompetitionHistroyPanel100", {"Cup100/HistoryBtn"}},
                                                  {"CompetitionHistroyPanel200", {"Cup200/HistoryBtn"}},
                                                  {"CompetitionPreparePanel", {"Cup100/Btn"}},
                                                  {"CompetitionRulePanel100", {"Cup100/Btn", "RuleBtn"}},
                                                  {"CompetitionRulePanel200", {"Cup200/Btn", "RuleBtn"}}}) &&
    AddWindowsBehind(SignUpForTournament,
                     {{"CompetitionPreparePanelTeam", {}}, {"TeamFriendsPanel", {"TeamUI/InviteBtn"}}});

// The defaults describe a team that is out: it has lost and its tournament has ended. A picture of
// a defeat therefore gives just the two levels.
struct CupResult {
  int32_t groupLevel;  // 0 for the final's group
  int32_t nodeLevel;   // the row of the group's tree in which the team has ended; 0 for the winner
  bool wins = false;
  bool isEnd = true;
};
void ShowResult(const CupResult& shown) {
  EnterLobbyOnline();
  auto& state = *CompetitionStateManager::Instance();
  // Puts a result into the state as if the server had sent it. The message is stored first and
  // filled through the reference, so PopResult has to wait until every field is set.
  auto& result = *(state.Result = New<PlayerCompetitionResultMsg>())->Result;
  result.CompetitionId = CompetitionManager::kPeakId;
  // Two levels of groups: the pictures use 1 for the group before the final and 0 for the final's.
  result.GroupLevelCount = 2;
  result.IsEnd = shown.isEnd;
  result.GroupLevel = shown.groupLevel;
  result.NodeLevel = shown.nodeLevel;
  result.ChangeReason = shown.wins ? CompTeamChangeReason::Win_GameEnd : CompTeamChangeReason::Lose_GameEnd;
  result.Players = {Me().Id, 101, 102};
  // Each of the three players needs a hero under the same id as in Players.
  result.PlayerCharacterIds = {{Me().Id, 100}, {101, 101}, {102, 102}};
  // The pictures that call ShowResult differ only in the four fields of CupResult; the rest of the
  // result is the same for all of them.
  state.PopResult();
  RunFor(0.5);
}

}  // namespace

PICTURE(NearListPanel) {
  EnterLobbyOnline();
  Popup("NearListPanel");
  RunFor(1.5);
}
PICTURE(ChangeNamePanel) {
  EnterLobbyOnline();
  Popup("ChangeNamePanel");
}
PICTURE(TeamInvitePanel) {
  EnterLobbyOnline();
  OperPlayerTeamCreate::DoOperation(/*gameClassId=*/1, GameListType::Ranking, /*entryId=*/-1, /*faction=*/-1,
                                    /*costId=*/0);
  // The team is made by a request, and this click waits until its panel is there.
  Click("TeamPanel/InviteBtn");
}
PICTURE(ChatPanel) {
  EnterWithFriends();
  // The card is opened first because the chat needs the player's info that the card holds. The
  // callback gets the card and hands that info on.
  PlayerInfoPanel::Open(101, [](PlayerInfoPanel& card) {
    WindowManager::Open<PrivateChatContent>(WindowName::CHAT_PANEL)->Init(card.myPlayerInfo);
    // Closed last, since the line above still reads from the card.
    Prompts::CloseWindowOf(card);
  });
  RunFor(0.5);
}
PICTURE(FriendsGivePanel) {
  EnterLobbyOnline();
  // The player must own a chest of kind 5000, as the first one found is used without a check.
  int32_t chests = Me().FindCollectionsByType(CollectionType::Chest).at(5000)[0];
  WindowManager::Open<FriendsPanel>(WindowName::FRIENDS_GIVE_PANEL)->InitGive(chests, {});
  Click("FriendsList/FriendUnitPrefab");
}
PICTURE(AccusationPlayerListPanel) {
  auto& server = EnterLobbyOnline();
  List<Ref<CharacterCompleteInfo>> players;
  // Seven players, 101 to 107, with names and ranks taken from the server's records.
  for (int32_t id = 101; id < 108; ++id) {
    auto& line = *players.emplace_back(New<CharacterCompleteInfo>());
    auto& player = server.GetPlayerToChange(id);
    line.PlayerId = id;
    line.Name = player.Name;
    line.Icon = player.Icon;
    line.Rank = player.Rank;
    line.Season = player.Season;
    line.Gender = player.Gender;
    // Just one of them is marked, so the list shows both kinds of line.
    line.Accused = id == 102;
  }
  WindowManager::Open<AccusationPlayerListPanel>()->Init(players);
}
PICTURE(AccusationPanel) {
  EnterLobbyOnline();
  WindowManager::Open<AccusationPanel>()->Init(101, "Ben");
}

// ---- guilds and challenges

PICTURE(SearchGuildPanel) {
  EnterLobbyOnline();
  Popup("SearchGuildPanel");
  // Takes the first input field below the top window, so no other window may open between the
  // popup and this line.
  WindowManager::Instance()->GetTopWindow()->node->GetBelow<InputField>()->SetText("l");
  Click("SearchGuildPanel/SearchBtn");
}
PICTURE(PlayerDetailPanelGuild) {
  EnterAsGuildCaptain();
  Popup("PlayerDetailPanel");
  Click("ToggleSlot/Guild");
}
PICTURE(GuildCaptainTransferPanel) {
  EnterAsGuildCaptain();
  Click("GuildBtn");
  Click("MemberList");
  // The row is chosen by the player's id and not by a path. 101 is the vice captain that
  // EnterAsGuildCaptain has added.
  for (auto* row : World::FindComponents<PlayerRow>())
    if (row->myPlayerInfo->Id == 101) row->node->Get<Button>()->Click();
  // The third button of the menu that the row's click opens. No frame runs between the two clicks,
  // so the menu has to be there as soon as the first returns.
  World::Find("MenuContent")->GetAll<Button>().at(2)->Click();
  RunFor(0.4);
}
PICTURE(GuildChallengePanel) {
  EnterAsGuildCaptain();
  // GuildPanel::Open is handed over as the callback, so the panel opens for guild 1001 and not for
  // the player's own. The click below waits for it.
  OperPlayerGetGuild::DoOperation(1001, GuildPanel::Open);
  Click("ChallengeBtn");
}
PICTURE(GuildChallengAcceptPanel) {
  auto& server = EnterLobbyOnline();
  auto msg = New<PlayerGuildChallengeMsg>();
  // The challenge comes from the guild of player 106, who must have one on the server.
  msg->Guild = GuildOf(server, server.GetPlayerToChange(106));
  msg->PlayerId = 106;
  msg->PlayerCount = 5;
  msg->IsLive = true;
  // Sent through the server like a real challenge, so the client's own handler opens the window.
  server.PushTo(Me().Id, MsgType::PLAYER_BE_GUILD_CHALLENGED, msg);
  RunFor(0.4);
}
PICTURE(SoloChallengAcceptPanel) {
  auto& server = EnterLobbyOnline();
  auto msg = New<PlayerChallengeMsg>();
  msg->PlayerInfo = Brief(server, 102);
  msg->GameClassId = 13;
  msg->IsLive = true;
  // Goes the same way as the guild's challenge, with the challenger's info from the server's
  // record of 102.
  server.PushTo(Me().Id, MsgType::PLAYER_BE_CHALLENGED, msg);
  RunFor(0.4);
}

// ---- tournaments

PICTURE(CompetitionGroupPanel) {
  EnterLobbyOnline();
  WindowManager::Open<CompetitionGroupPanel>()->Init(100, 0, 0, 0);
  RunFor(1);
}
PICTURE(CompetitionIndexPanel) {
  EnterLobbyOnline();
  WindowManager::Open<CompetitionIndexPanel>()->Init(200, 0, 0);
  RunFor(0.4);
}
PICTURE(CompetitionStartDialog) {
  EnterLobbyOnline();
  Popup(WindowName::COMPETITION_START_DIALOG);
}
PICTURE(CompetitionRewardPanel) {
  EnterLobbyOnline();
  Popup(WindowName::COMPETITION_REWARD_PANEL);
}
// The team has won a match at level 1 and its tournament goes on: the only result here with isEnd
// false.
PICTURE(CompetitionWinPanel) { ShowResult({.groupLevel = 1, .nodeLevel = 1, .wins = true, .isEnd = false}); }
PICTURE(CompetitionLosePanel) { ShowResult({.groupLevel = 1, .nodeLevel = 2}); }
// In the final's group, but ended at row 3 of its tree. The runner-up below ends at row 1 and the
// champion at 0.
PICTURE(CompetitionResultTopPanel) { ShowResult({.groupLevel = 0, .nodeLevel = 3}); }
PICTURE(CompetitionRunnerupPanel) { ShowResult({.groupLevel = 0, .nodeLevel = 1}); }
PICTURE(CompetitionChampionPanel) { ShowResult({.groupLevel = 0, .nodeLevel = 0, .wins = true}); }
PICTURE(CompetitionExitVotePanel) {
  EnterLobbyOnline();
  auto vote = New<CompGiveupVoteInfo>();
  // Counted from the present time, so the vote is still open when the window is drawn.
  vote->EndTime = TimeManager::GetTime() + 25'000;
  // Two votes for and one against, so both kinds are seen.
  vote->Votes = {{101, true}, {102, true}, {103, false}};
  WindowManager::Open<CompetitionExitVotePanel>()->Init(vote);
  RunFor(0.4);
}
