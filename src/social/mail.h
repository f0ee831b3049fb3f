#pragma once
// The player's mail, which his record keeps.

#include "core/callback.h"
#include "social/records.h"

struct Player;

struct MailUtils {
  static bool IsPending(const Player& player, const Mail& mail);  // unread, or with items that he hasn't taken
  static bool HasPending(const Player& player);
  static List<Ref<Mail>> GetMails(const Player& player);          // the newest first
  static void GiveRewards(const PlayerOperateMailResponse& rep);  // and shows its rewards
};

struct OperPlayerOperateMail {  // a reply to a repeated request has no rewards
  static void DoOperation(int64_t mailId, MailState state, Callback<void(const PlayerOperateMailResponse&)> callback,
                          Callback<void(int32_t errCode)> errCallback = {});
};

struct OperPlayerOperateMailList {  // all at once; the caller applies the reply
  static void DoOperation(MailState state, Callback<void(const PlayerOperateMailResponse&)> callback,
                          Callback<void(int32_t errCode)> errCallback = {});
};
