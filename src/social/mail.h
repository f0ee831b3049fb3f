#pragma once
// The player's mail, which his record keeps.

#include "core/callback.h"
#include "social/records.h"

struct Player;

struct MailUtils {
  static bool IsPending(const Player& player, const Mail& mail);  // unread, or with items that the player hasn't taken
  static bool HasPending(const Player& player);
  static List<Ref<Mail>> GetMails(const Player& player);          // the newest first
  static void GiveRewards(const PlayerOperateMailResponse& rep);  // books the items of the reply, and shows them
};

// Reads, empties or deletes a mail. If the mail's items were taken before, the reply has no rewards.
struct OperPlayerOperateMail {
  static void DoOperation(int64_t mailId, MailState state, Callback<void(const PlayerOperateMailResponse&)> callback,
                          Callback<void(int32_t errCode)> errCallback = {});
};

// The same for all mails at once. The caller changes the player's record by the reply.
struct OperPlayerOperateMailList {
  static void DoOperation(MailState state, Callback<void(const PlayerOperateMailResponse&)> callback,
                          Callback<void(int32_t errCode)> errCallback = {});
};
