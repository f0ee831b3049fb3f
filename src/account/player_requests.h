#pragma once
// The player's requests about his own profile and about other players.

#include "account/records.h"
#include "core/callback.h"

struct OperPlayerChangeName {
  static bool CheckLength(const Text& name);  // false, and a dialog, when the name is too short or too long
  // The first name is free. Each later one costs a name card, which is taken from the record on success.
  static void DoOperation(const Text& name, Callback<void()> callback, Callback<void(int32_t errCode)> onError = {});
};
struct OperPlayerChangeIcon {
  static void DoOperation(const Text& icon, Callback<void()> callback = {});
};
struct OperPlayerChangeGender {
  static void DoOperation(GenderType gender, Callback<void()> callback, Callback<void(int32_t errCode)> onError = {});
};
struct OperPlayerChangeTitle {
  static void DoOperation(int32_t title, Callback<void()> callback = {});  // `title` 0 takes the present one off.
};

// The requests below don't call back when they fail.
struct OperPlayerGetInfo {
  using Infos = List<Ref<PlayerBriefInfo>>;
  // Gives the players whom the server knows, in the order of the list.
  static void DoOperation(const List<int32_t>& queryPlayerList, Callback<void(const Infos&)> callback);
  // Gives null for a player whom the server doesn't know.
  static void DoOperation(int32_t playerId, Callback<void(const Ref<PlayerBriefInfo>&)> callback);
};
struct OperPlayerGetStatus {
  static void DoOperation(const List<int32_t>& queryPlayerList,
                          Callback<void(const PlayerInfoGetStatusResponse&)> callback);
};
struct OperPlayerUpdateStatus {
  static void DoOperation(PlayerStatus status, int32_t gameClassId);
};
