#pragma once
// Other players' sprays: the wall with the best of all, and the list on a player's card. Only those that have passed
// the review are shown, and not the ones that come with the game.

#include "core/containers.h"
#include "engine/node.h"

class RemoteImageItem;
struct ImageInfo;

// On a player's card; "Bundles/Prefabs/UI/Sprays/SprayList" is a ready one.
class SprayListPanel : public Component {
 public:
  void Init(int32_t playerId, const List<Ref<ImageInfo>>& info);
  COMPONENT(SprayListPanel, Component, myItemPrefab, myEmptyObj, myIsOwn, myInitCount)

 private:
  Weak<RemoteImageItem> myItemPrefab;
  Weak<Node> myEmptyObj;
  bool myIsOwn = true;      // shows those that the player has drawn; if false, those that he has bought
  int32_t myInitCount = 8;  // It shows no more than that.
};
