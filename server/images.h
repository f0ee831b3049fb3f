#pragma once
// What the other services have to do with the players' images.

#include "server/local_server.h"
#include "sprays/records.h"

// A new one of his, which counts from now on.
Ref<ImageInfo> AddUpload(Player& player, const Text& name, ImageType type, ImageState state);
// By its author, or by who has bought it if he has deleted it; may be none.
Ref<ImageInfo> FindUpload(LocalServer& server, const Text& name, int32_t authorId);
// All who have it hear of that.
void SetImageState(LocalServer& server, const ImageInfo& image, ImageState verdict);
// As others see them: those that he has bought are as their authors have them now.
List<Ref<ImageInfo>> SpraysOf(LocalServer& server, const Player& player);
