#pragma once
// What viewers may do to a match, be it live or recorded: like its players, comment, and give vouchers.

#include "server/mail.h"
#include "spectating/observe_requests.h"
#include "spectating/records.h"

// By player of the match: how many viewers like him.
Map<int32_t, int32_t> LikeCounts(const LVGameInfo& match);

// The reply to a viewer who comes in: EnterLiveResponse or EnterVideoResponse.
template <class Reply>
Ref<Reply> WelcomeViewer(const LVGameInfo& match, const Player& viewer) {
  auto rep = New<Reply>();
  rep->BulletEnabled = true;  // He may comment.
  rep->GameLikedCount = match.LikedCount;
  rep->PlayerLikedCount = LikeCounts(match);
  // The players whom this viewer likes already.
  for (auto& [id, fans] : match.Likes)
    if (fans.contains(viewer.Id)) rep->Likes.push_back(id);
  return rep;
}

// All of these refuse what isn't allowed.
void LikePlayer(LVGameInfo& match, const Player& viewer, int32_t toPlayerId, bool isLike);
// `time` is that of the match, in ms: a recording shows the comment then. Returns the text as others may read it.
Text AddComment(LVGameInfo& match, const Player& viewer, const Text& text, int32_t time);
// Takes the vouchers from the viewer. They come to the player by mail.
void GiveVouchers(MailService& mails, const LVGameInfo& match, Player& viewer, int32_t toPlayerId,
                  const Vouchers& vouchers);
