// The images that players have put into the storage. All of them pass the review at once.

#include "account/records.h"
#include "server/service.h"
#include "sprays/records.h"

static auto UploadImage(Player& player, const PlayerUploadImageRequest& req) {
  Require(!req.FileName.empty() && player.GetImageCount(req.ImageType) < Const::MAX_IMAGE.at(req.ImageType));
  auto rep = New<PlayerImageResponse>();
  rep->ImageInfo = player.AddImage(req.FileName, req.ImageType, ImageState::Pass, 0, 0);
  rep->ImageInfo->Time = LocalServer::Now();
  return rep;
}
ANSWER(PLAYER_UPLOAD_IMAGE, UploadImage)

static void DeleteImage(Player& player, const StringRequest& req) { player.RemoveImage(req.Val); }
ANSWER(PLAYER_DELETE_IMAGE, DeleteImage)
