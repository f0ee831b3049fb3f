#pragma once
#include "core/containers.h"
#include "ui/player_ui_base.h"

class RemoteIcon;
struct ImageInfo;

// A photo that the player has uploaded. A tap makes it his head, once it has passed the review.
class PhotoSelectObj : public PlayerUIBase {
 public:
  void Fill(const Ref<ImageInfo>& photo);
  void Created() override;
  COMPONENT(PhotoSelectObj, PlayerUIBase, mySelectObj, myRemoteImage, myWaitObj, myBlockObj)

 private:
  void HandlePlayerUpdate() override;
  void IconChangedHandler();
  void ImageClickHandler(Node&);
  Weak<Node> mySelectObj, myWaitObj, myBlockObj;
  Weak<RemoteIcon> myRemoteImage;
  Ref<ImageInfo> myPhoto;
};
