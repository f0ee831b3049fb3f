/*
 * Carries out what a viewer does to a match, and refuses a request that fails its checks. Likes
 * and comments are handed to the match, whose error codes become refusals here. Vouchers leave the
 * match as it is: they go from the viewer's items into a mail to the player.
 */
#include "server/viewer_reactions.h"

#include "protocol/err_code.h"
#include "protocol/source_operate.h"
#include "server/rewards.h"
#include "shop/chest_manager.h"

Map<int32_t, int32_t> LikeCounts(const LVGameInfo& match) {
  Map<int32_t, int32_t> counts = Empty;
  // Goes by the players rather than by the likes, so each player of the match gets an entry.
  for (auto& [id, player] : match.Players) counts[id] = match.Likes.Get(id).Count();
  return counts;
}

void LikePlayer(LVGameInfo& match, const Player& viewer, int32_t toPlayerId, bool isLike) {
  Require(match.IsPlayerInGame(toPlayerId), ErrCode::LIVE_OR_VIDEO_TOPLAYER_NOT_IN_GAME);
  RequireNoError(isLike ? match.OnLike(viewer.Id, toPlayerId) : match.OnUnlike(viewer.Id, toPlayerId));
}

Text AddComment(LVGameInfo& match, const Player& viewer, const Text& text, int32_t time) {
  auto comment = New<BulletMsgInfo>();
  comment->PlayerId = viewer.Id;
  comment->PlayerName = viewer.Name;
  comment->Message = text;
  comment->Time = time;
  RequireNoError(match.OnBulletMsg(comment));  // This also hides forbidden words.
  // Read back from the comment, because `text` still holds what the viewer typed.
  return comment->Message;
}

void GiveVouchers(MailService& mails, const LVGameInfo& match, Player& viewer, int32_t toPlayerId,
                  const Vouchers& vouchers) {
  RequireMayPassOn(viewer);
  Require(match.IsPlayerInGame(toPlayerId), ErrCode::LIVE_OR_VIDEO_TOPLAYER_NOT_IN_GAME);
  Require(!vouchers.empty());
  // Checks every entry before the loop below takes the first. If he offers 2 of one kind and 5 of
  // another but owns only 3 of the latter, he keeps them all.
  for (auto& [id, count] : vouchers) {
    bool isVoucher = ChestManager::myVouchers.contains(ChestManager::GetChestInfo(id));  // a kind of chest
    // The amount check below wouldn't stop a count of -3, since 0 >= -3.
    Require(count > 0 && isVoucher);
    Require(viewer.GetCollectionAmount(id) >= count, ErrCode::PLAYER_COLLECTION_NOT_ENOUGH);
  }
  for (auto& [id, count] : vouchers) TakeItems(viewer, id, count, DCSourceOperate::LiveOrVideoAward);
  Text content = Format("mail_spectator_text\n— {0}", viewer.Name);  // the key of a text, and who signs it
  mails.Send(toPlayerId, MailSender::Gift, "mail_spectator", content, vouchers);
}
