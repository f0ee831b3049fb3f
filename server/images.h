#pragma once
// The images that players put into the storage: sprays and photos. Each waits for its review, which passes or blocks
// it. Who buys a spray gets a copy of its record; FindUpload and SpraysOf lead from there to what its author has.

#include "server/service.h"
#include "sprays/records.h"

class SprayService : public Service {
 public:
  // Has the player's waiting images reviewed in a few seconds.
  void Review(int32_t playerId);
  // Notes the verdict in the records of all players who have the image, and tells them. Also pays back the author's
  // deposit, or counts a blocked spray against him.
  void Decide(const ImageInfo& image, ImageState verdict) const;

  // Charges or credits a player, and has his client do the same.
  void Charge(Player& player, PlayerItemType type, int32_t amount, DCSourceOperate source) const;
  void Credit(Player& player, PlayerItemType type, int32_t amount, DCSourceOperate source) const;

  void Started() override;
  void PlayerCreated(Player& player) override;
  void PlayerConnecting(Player& player) override;
  void PlayerConnected(Player& player, bool) override { Review(player.Id); }
  void Step() override;

  struct Saved {
    SavedMap<Text, List<int32_t>> Fans;  // by a spray's file name: the players who like it
    bool AllCount = false;               // whether the images of early versions have got their score factor
    DESCRIBE(Saved, Fans, AllCount)
  } saved;

 private:
  Map<int32_t, int64_t> myReviews;  // by player: when his images are reviewed
};

// Adds an image that the player has drawn or taken himself. It counts from now on.
Ref<ImageInfo> AddUpload(Player& player, const Text& name, ImageType type, ImageState state);
// The author's record of the image. If he has deleted it, that of somebody who has bought it; else null.
Ref<ImageInfo> FindUpload(LocalServer& server, const Text& name, int32_t authorId);
// The player's sprays that have passed, as others see them: bought ones with the likes and the price that their authors
// have now.
List<Ref<ImageInfo>> SpraysOf(LocalServer& server, const Player& player);
// The reply that carries an image.
Ref<PlayerImageResponse> ImageReply(const Ref<ImageInfo>& image);
// The player's spray of this name. Refuses the request unless it has passed the review.
ImageInfo& RequirePassedSpray(Player& player, const Text& name);
