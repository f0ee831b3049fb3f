/*
 * Sends the player's guild and challenge requests through GameNetUtils::PlayerRPC and brings the
 * replies into the client's own state. Where a reply's guild is taken over, SetOwnGuild hands it
 * to MeManager before the caller's callback runs, so the callback can already work with it. The
 * other way in for a new guild record is the push handled by MsgPlayerGuildUpdate. Costs are
 * booked in the client's record only after the server has agreed. Both kinds of challenge go out
 * through one helper with the same treatment of errors, while an accepted guild challenge also
 * puts the player into a team.
 */
#include "guilds/guild_requests.h"

#include "account/me.h"
#include "net/my_event_manager.h"
#include "net/push.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "social/screens/change_name_panel.h"
#include "teams/records.h"
#include "teams/screens/invitations.h"
#include "teams/team.h"
#include "ui/dialogs/prompts.h"
#include "ui/err_utils.h"

// For requests that consist of an id and a yes or no: the vice captain, and the answers to
// invitations and challenges.
static Ref<IntBoolRequest> IntAndBool(int32_t number, bool flag) {
  auto request = New<IntBoolRequest>();
  request->Val = number;
  request->ValB = flag;
  return request;
}

// The guild of a reply becomes the player's.
static Ref<Guild> SetOwnGuild(const SeriResponse& rep) {
  // Whatever the reply holds replaces the old record, even nothing. A caller whose reply may come
  // without a guild has to test that first.
  auto guild = rep.myVal.As<Guild>();
  MeManager::Instance()->SetGuild(guild);
  return guild;
}

// Begins the request that founds a guild, or the one that changes it, with the settings that both have.
template <class Request>
static Ref<Request> MakeSettingsRequest(const Text& icon, const Text& notice, GuildJoinLimitType joinLimitType,
                                        bool allowChallenge, bool allowMemberInvite) {
  // Works for both types because their fields have the same names. A setting added to only one of
  // them must be filled in by the caller, as the guild's name is.
  auto request = New<Request>();
  request->GuildIcon = icon;
  request->GuildNotice = notice;
  request->JoinLimitType = static_cast<int32_t>(joinLimitType);
  request->AllowChallenge = allowChallenge;
  request->AllowMemberInvite = allowMemberInvite;
  return request;
}

void OperPlayerCreateGuild::DoOperation(const Text& name, const Text& icon, const Text& notice,
                                        GuildJoinLimitType joinLimitType, bool allowChallenge, bool allowMemberInvite,
                                        GuildCallback callback) {
  auto request =
      MakeSettingsRequest<GuildCreateRequest>(icon, notice, joinLimitType, allowChallenge, allowMemberInvite);
  request->GuildName = name;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_CREATE_GUILD, request, ShowError, [=](const SeriResponse& rep) {
    auto guild = SetOwnGuild(rep);
    // The server has taken the price already. Here it is taken from the client's own record.
    Me().CostPlayerItem({{PlayerItemType::Money, kCost}}, DCSourceOperate::CreateGuildCost);
    callback(guild);
  });
}

void OperPlayerModiferGuild::DoOperation(const Text& icon, const Text& notice, GuildJoinLimitType joinLimitType,
                                         bool allowChallenge, bool allowMemberInvite, Callback<void()> callback) {
  auto request =
      MakeSettingsRequest<GuildModiferRequest>(icon, notice, joinLimitType, allowChallenge, allowMemberInvite);
  // The reply isn't read here, so the callback must not rely on the player's guild record showing
  // the new settings yet.
  GameNetUtils::PlayerRPC(ReqType::PLAYER_MODIFER_GUILD, request, ShowError, callback);
}

void OperPlayerChangeGuildName::DoOperation(const Text& newGuildName, Callback<void()> callback) {
  // Lacking the name card isn't treated as an error to show: the player gets the offer of one
  // instead. Any other code is shown as usual.
  auto refused = [](int32_t errCode) {
    if (errCode == ErrCode::PLAYER_NO_GUILD_NAME_CARD)
      ChangeNamePanel::OfferCard(kCardId);
    else
      ShowError(errCode);
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_CHANGE_GUILD_NAME, newGuildName, refused, [=] {
    // Stands before the callback, so that a screen refreshed there counts one card less.
    Me().RemoveCollection(kCardId, /*count=*/1, DCSourceOperate::ChangeGuildNameCost);  // The server has used it up.
    callback();
  });
}

// ---- finding one

void OperPlayerGetGuild::DoOperation(int32_t guildId, GuildCallback callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_GUILD, guildId, ShowError,
                          [=](const SeriResponse& rep) { callback(rep.myVal.As<Guild>()); });
}

// Asks for the guilds that follow the first `excludeCount` ones, which the player has seen. An error is ignored.
void OperPlayerGetRecommendGuild::DoOperation(int32_t excludeCount, Callback<void(const Guilds&)> callback) {
  // A list is fetched piece by piece: after 10 guilds have been shown, 10 is passed to get those
  // after them. Without a reply the callback isn't called at all, so the caller must not wait for
  // it.
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_RECOMMEND_GUILDS, excludeCount, [=](const Ref<GuildListResponse>& rep) {
    if (rep) callback(rep->GuildList);
  });
}

void OperPlayerSearchGuild::DoOperation(const Text& str, Callback<void(const Guilds&, int32_t)> callback) {
  // No error is shown here. The callback comes in either case and gets an empty list with the code
  // after a failure, so an empty list with code 0 means that nothing was found.
  GameNetUtils::PlayerRPC(ReqType::PLAYER_SEARCH_GUILD, str, [=](const Ref<GuildListResponse>& rep, int32_t errCode) {
    callback(rep && errCode == 0 ? rep->GuildList : Guilds(), errCode);
  });
}

void OperPlayerGetGuildInviteList::DoOperation(Callback<void(const Guilds&)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_GUILD_INVITE_LIST, nullptr, ShowError, [=](const ObjListResponse& rep) {
    Guilds guilds = Empty;
    // Entries that aren't guilds are left out, so the callback never meets a null but may get
    // fewer entries than the reply had.
    for (auto& record : rep.List)
      if (auto guild = record.As<Guild>()) guilds.push_back(guild);
    callback(guilds);
  });
}

// ---- its members

void OperPlayerEnterGuild::DoOperation(int32_t guildId, GuildCallback callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_ENTER_GUILD, guildId, ShowError,
                          [=](const SeriResponse& rep) { callback(SetOwnGuild(rep)); });
}

void OperPlayerExitGuild::DoOperation(Callback<void()> callback) {
  // The player's guild record isn't touched here, so the callback must not take it for already
  // cleared.
  GameNetUtils::PlayerRPC(ReqType::PLAYER_EXIT_GUILD, nullptr, ShowError, callback);
}

void OperPlayerAllowEnterGuild::DoOperation(int32_t applicantPlayerId, Callback<void()> callback) {
  // Both the reply and the guild in it are tested, since SetOwnGuild would otherwise follow a null
  // reference or store an empty guild.
  auto refused = [](const Ref<SeriResponse>& rep, int32_t errCode) {
    ShowError(errCode);
    // The applicant has joined another guild. The reply brings the player's guild without that application.
    if (errCode == ErrCode::PLAYER_ALREADY_IN_A_GUILD && rep && rep->myVal.As<Guild>()) SetOwnGuild(*rep);
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_ALLOW_ENTER_GUILD, applicantPlayerId, refused, callback);
}

void OperPlayerRefuseEnterGuild::DoOperation(int32_t applicantPlayerId, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_REFUSE_ENTER_GUILD, applicantPlayerId, ShowError,
                          [=](const Ref<SeriResponse>& rep) {
                            if (rep) SetOwnGuild(*rep);  // Without it, the guild comes by a push.
                            // Runs with or without a guild in the reply, so the record may still
                            // contain the application at this moment.
                            callback();
                          });
}

void OperPlayerTransferGuildCaptain::DoOperation(int32_t playerId, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TRANSFER_GUILD_CAPTAIN, playerId, ShowError, callback);
}

void OperPlayerKickoutGuild::DoOperation(int32_t playerId, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_KICKOUT_GUILD, playerId, ShowError, callback);
}

void OperPlayerSetGuildViceCaptain::DoOperation(int32_t vicePlayerId, bool set, Callback<void()> callback) {
  // One request serves both directions; `set` travels as its flag.
  GameNetUtils::PlayerRPC(ReqType::PLAYER_SET_VICE_CAPTAIN, IntAndBool(vicePlayerId, set), ShowError, callback);
}

void OperPlayerGuildInvite::DoOperation(int32_t playerId, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GUILD_INVITE, playerId, ShowError, callback);
}

// Accepts (`enter`) or refuses an invitation. Only an accepted one brings a guild in the reply.
void OperPlayerGuildInviteResponse::DoOperation(int32_t guildId, bool enter, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GUILD_INVITE_RESPONSE, IntAndBool(guildId, enter), ShowError,
                          [=](const Ref<SeriResponse>& rep) {
                            // The test keeps a refusal from overwriting the guild that the player
                            // may already have.
                            if (enter) SetOwnGuild(*rep);
                            callback();
                          });
}

static void MsgPlayerGuildUpdate(Player&, const ObjMsg& msg) { MeManager::Instance()->SetGuild(msg.Obj.As<Guild>()); }
PLAYER_PUSH(PLAYER_GUILD_UPDATE, MsgPlayerGuildUpdate)

// The server sends all invitations of the player, not only the new ones.
static void MsgPlayerGuildInviteUpdate(Player& player, const IntListMsg& msg) {
  // Clearing first drops invitations that are gone. With 7 and 9 known and a message of 9 and 12,
  // the result is 9 and 12; otherwise 7 would stay.
  player.ClearGuildInvite();
  for (int32_t guildId : msg.ValList) player.AddGuildInvite(guildId);
  // Comes after the loop, so that listeners are told once and see the complete list.
  MyEventManager::OnGuildInviteUpdate();
}
PLAYER_PUSH(PLAYER_GUILD_INVITE_UPDATE, MsgPlayerGuildInviteUpdate)

// ---- challenges

// `errWhenAway` is the error that is shown when nobody is there to be challenged.
static void Challenge(int32_t reqType, const List<int32_t>& terms, int32_t errWhenAway,
                      const Callback<void()>& callback) {
  // A ban needs the reply as well, because its window is built from it, so it is handled before
  // the plain codes. The general code for a missing player is swapped for the caller's, which fits
  // the kind of challenge.
  auto refused = [errWhenAway](const Ref<ResponseData>& rep, int32_t errCode) {
    if (errCode == ErrCode::PLAYER_BAN_GAME) return ErrUtils::ShowBanWindow(errCode, rep);
    ShowError(errCode == ErrCode::AAA_PLAYER_NOT_EXIST ? errWhenAway : errCode);
  };
  GameNetUtils::PlayerRPC(reqType, terms, refused, callback);
}

// With `isLive` others can watch the duel.
void OperPlayerSoloChallenge::DoOperation(int32_t gameClassId, int32_t targetPlayerId, bool isLive,
                                          Callback<void()> callback) {
  // The terms are a bare list of numbers, told apart by position alone. Class 5 against player
  // 1001 with watching allowed goes out as 5, 1001, 1.
  Challenge(ReqType::PLAYER_CHALLENGE, {gameClassId, targetPlayerId, isLive}, ErrCode::PLAYER_SOLO_CHALLENGE_OFFLINE,
            callback);
}

// `playerCount` is how many fight for each guild. With `isLive` others can watch them.
void OperPlayerGuildChallenge::DoOperation(int32_t guildId, int32_t playerCount, bool isLive,
                                           Callback<void()> callback) {
  // Same length as the solo terms but another meaning: here the guild comes first and the number
  // of fighters second.
  Challenge(ReqType::PLAYER_GUILD_CHALLENGE, {guildId, playerCount, isLive}, ErrCode::PLAYER_GUILD_CHALLENGE_OFFLINE,
            callback);
}

void OperPlayerSoloChallengeResponse::DoOperation(int32_t targetPlayerId, bool accept,
                                                  Callback<void(const Ref<ResponseData>&, int32_t)> callback) {
  // A refusal isn't shown here; the callback gets the reply and the code and has to deal with both
  // outcomes.
  GameNetUtils::PlayerRPC(ReqType::PLAYER_CHALLENGE_RESPONSE, IntAndBool(targetPlayerId, accept), callback);
}

void OperPlayerGuildChallengeResponse::DoOperation(int32_t targetPlayerId, bool accept) {
  // The ban window and the two team errors tell the player something specific. All other codes end
  // in the same general message.
  auto refused = [](const Ref<ResponseData>& rep, int32_t errCode) {
    if (errCode == ErrCode::PLAYER_BAN_GAME) return ErrUtils::ShowBanWindow(errCode, rep);
    if (errCode == ErrCode::TEAM_NOT_EXISTS || errCode == ErrCode::TEAM_NOT_IDLE) return ShowError(errCode);
    Prompts::Tell("join_team_failed");
  };
  auto answered = [accept](const Ref<TeamResponse>& rep) {
    if (!accept) return;  // The reply has a team only for a player who accepts.
    auto& me = *MeManager::Instance();
    // Must come before the lines below, which read the team's game type from here and then show
    // the team.
    me.Team = rep->Team;
    // With this status a bar at the top leads back to the team.
    if (me.Team->GameType == GameListType::Guild) me.SetPlayerStatus(PlayerStatus::InGuildTeam, /*param=*/nullptr);
    ShowJoinedTeam();
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GUILD_CHALLENGE_RESPONSE, IntAndBool(targetPlayerId, accept), refused,
                          answered);
}

void OperPlayerSoloChallengeCancel::DoOperation() {
  // Nothing waits for the answer: the status is cancelled at once, even if the request should
  // fail.
  GameNetUtils::PlayerRPC(ReqType::PLAYER_CANCEL_CHALLENGE);
  MeManager::Instance()->CancelPlayerStatus(PlayerStatus::InChallenge);
}

void OperPlayerGuildChallengeCancel::DoOperation() {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GUILD_CANCEL_CHALLENGE);
  MeManager::Instance()->CancelPlayerStatus(PlayerStatus::InGuildChallenge);
}

void OperPlayerRefuseChallenge::DoOperation(bool value, Callback<void()> callback,
                                            Callback<void(int32_t)> errorCallback) {
  // A refusal goes to the caller's own handler instead of ShowError. The local setting then keeps
  // its old value, from which a switch on the screen can be set back.
  GameNetUtils::PlayerRPC(ReqType::PLAYER_REFUSE_CHALLENGE, value, errorCallback, [=] {
    Me().RefuseChallenge = value;
    callback();
  });
}
