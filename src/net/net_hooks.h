#pragma once
#include "core/callback.h"
#include "core/containers.h"
#include "net/net_core.h"

class MySerializable;
struct Game;
struct Guild;
struct Player;

// What the connection needs from the layers above it. Each line is a function that its owner, named above it, sets when
// the client starts. One that nobody has set does nothing and gives an empty value.
struct NetHooks {
  // startup: the chosen server, and the version of this client
  static inline Callback<Text()> ServerIp;
  static inline Callback<int32_t()> ServerPort;
  static inline Callback<bool()> CanAccelerate;  // whether it lets matches be accelerated
  static inline Callback<Text()> Version;

  // account: the device, the login requests with the callbacks for their replies, the stored logins, the player record
  static inline Callback<Text()> DeviceId, DeviceData;
  static inline Callback<void(const Text& type, const Ref<MySerializable>& auth, NetCore::NetCallBack)> Login;
  static inline Callback<void(const Text& id, const Text& type, const Text& cookie, NetCore::NetCallBack)>
      LoginByCookie;
  static inline Callback<void(int32_t playerId, const Text& pwd, NetCore::NetCallBack)> LoginByPlayerId;
  static inline Callback<void(const Text& id, const Text& type, const Text& cookie)> SaveCookie;  // as the last login
  static inline Callback<void(const Text& type)> ClearCookie;
  static inline Callback<void()> ClearAllCookie;
  static inline Callback<Text(const Ref<Player>&)> PlayerName;
  static inline Callback<void(const Ref<Player>&)> ReportLogin;  // to the publisher
  // There is a new player record. This is called before OnPlayerUpdate tells everybody else.
  static inline Callback<void(const Ref<Player>&)> PreparePlayer;
  static inline Callback<void(const Ref<Player>&, int32_t guildId)> SetGuildId;
  static inline Callback<int32_t(const Ref<Guild>&)> GuildId;  // 0 for none

  // social: the chat of a guild
  static inline Callback<void(int32_t guildId, bool subscribe)> SubscribeGuild;

  // model: the match
  static inline Callback<bool(const Ref<Game>&)> CanReconnect;
  // Runs the step at once, or holds it back until the match is applied.
  static inline Callback<void(const Ref<Game>&, std::function<void()>)> RunWhenGameApplied;

  // ui: the message dialog with the text of an error code
  static inline Callback<void(int32_t errCode)> ShowError;
};
