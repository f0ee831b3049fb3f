#pragma once
// The player's requests about guilds and challenges. Unless a callback takes the error code, a refusal is shown and the
// callback comes on success only. The player's own guild is MeManager::MainGuild().

#include "core/callback.h"
#include "guilds/records.h"

using GuildCallback = Callback<void(const Ref<Guild>&)>;  // gets null for a guild that doesn't exist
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

struct OperPlayerChangeGuildName {  // If the player has no name card, he is asked whether he wants to buy one.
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

// ---- Challenges. In an answer `targetPlayerId` is the challenger.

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

struct OperPlayerRefuseChallenge {  // switches whether all later challenges are refused
  static void DoOperation(bool value, Callback<void()> callback, Callback<void(int32_t errCode)> errorCallback = {});
};
