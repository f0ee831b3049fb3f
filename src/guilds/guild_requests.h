#pragma once
// What the player asks about guilds and challenges. A refusal is shown, and the callbacks come on success only, unless
// they take the error code. His own guild is MeManager::MainGuild().

#include "core/callback.h"
#include "guilds/records.h"

using GuildCallback = Callback<void(const Ref<Guild>&)>;  // may be none
using Guilds = List<Ref<Guild>>;

struct OperPlayerCreateGuild {
  static constexpr int32_t kCost = 2000;  // money
  static void DoOperation(const Text& name, const Text& icon, const Text& notice, GuildJoinLimitType joinLimitType,
                          bool allowChallenge, bool allowMemberInvite, GuildCallback callback = {});
};

struct OperPlayerGetGuild {
  static void DoOperation(int32_t guildId, GuildCallback callback);
};

struct OperPlayerGetRecommendGuild {  // a refusal is silent
  static void DoOperation(int32_t excludeCount, Callback<void(const Guilds&)> callback);
};

struct OperPlayerSearchGuild {
  static void DoOperation(const Text& str, Callback<void(const Guilds&, int32_t errCode)> callback);
};

struct OperPlayerModiferGuild {
  static void DoOperation(const Text& icon, const Text& notice, GuildJoinLimitType joinLimitType, bool allowChallenge,
                          bool allowMemberInvite, Callback<void()> callback = {});
};

struct OperPlayerEnterGuild {
  static void DoOperation(int32_t guildId, GuildCallback callback = {});
};

struct OperPlayerExitGuild {
  static void DoOperation(Callback<void()> callback = {});
};

struct OperPlayerAllowEnterGuild {
  static void DoOperation(int32_t applicantPlayerId, Callback<void()> callback = {});
};

struct OperPlayerRefuseEnterGuild {
  static void DoOperation(int32_t applicantPlayerId, Callback<void()> callback = {});
};

struct OperPlayerTransferGuildCaptain {
  static void DoOperation(int32_t playerId, Callback<void()> callback = {});
};

struct OperPlayerKickoutGuild {
  static void DoOperation(int32_t playerId, Callback<void()> callback = {});
};

struct OperPlayerSetGuildViceCaptain {
  static void DoOperation(int32_t vicePlayerId, bool set, Callback<void()> callback = {});
};

struct OperPlayerChangeGuildName {  // who has no card is offered one
  static constexpr int32_t kCardId = 25005;
  static void DoOperation(const Text& newGuildName, Callback<void()> callback = {});
};

struct OperPlayerGetGuildInviteList {
  static void DoOperation(Callback<void(const Guilds&)> callback);
};

struct OperPlayerGuildInvite {
  static void DoOperation(int32_t playerId, Callback<void()> callback = {});
};

struct OperPlayerGuildInviteResponse {
  static void DoOperation(int32_t guildId, bool enter, Callback<void()> callback = {});
};

// ---- challenges; an answer names the challenger

struct OperPlayerSoloChallenge {
  static void DoOperation(int32_t gameClassId, int32_t targetPlayerId, bool isLive, Callback<void()> callback = {});
};

struct OperPlayerGuildChallenge {
  static void DoOperation(int32_t guildId, int32_t playerCount, bool isLive, Callback<void()> callback = {});
};

struct OperPlayerSoloChallengeResponse {
  static void DoOperation(int32_t targetPlayerId, bool accept,
                          Callback<void(const Ref<ResponseData>& rep, int32_t errCode)> callback = {});
};

struct OperPlayerGuildChallengeResponse {
  static void DoOperation(int32_t targetPlayerId, bool accept);
};

struct OperPlayerSoloChallengeCancel {
  static void DoOperation();
};

struct OperPlayerGuildChallengeCancel {
  static void DoOperation();
};

struct OperPlayerRefuseChallenge {  // all that are to come
  static void DoOperation(bool value, Callback<void()> callback, Callback<void(int32_t errCode)> errorCallback = {});
};
