// Shows what lies on the ground, as the fog does, on the mini-map: at the same place, and as large.

#include "battle_ui/mini_map/mini_map.h"

// Stands on a node of the world, and is active while that one is.
class ShownOnMiniMap : public Component {
 public:
  void EachFrame() override;
  void Disabled() override;
  COMPONENT(ShownOnMiniMap, Component, myPicturePrefab)

 private:
  struct PictureOnView {
    Weak<Node> node;
    Weak<MiniMap> view;
  };
  void AddPictures();
  Weak<Node> myPicturePrefab;             // one unit of it is as long as the scale of the world's node
  std::vector<PictureOnView> myPictures;  // one on each view of the map
  int32_t myKey = 0;                      // by which MiniMapUI knows them
};
REGISTER_COMPONENT(ShownOnMiniMap)

void ShownOnMiniMap::AddPictures() {
  auto map = MiniMapUI::Instance();
  if (!map || !map->myInited) return;  // It may come later, or the match has none.
  myKey =
      map->AddUI(*myPicturePrefab, [this](Node& picture, MiniMap& view) { myPictures.push_back({&picture, &view}); });
  for (auto& picture : myPictures) picture.node->SetSiblingIndex(0);  // below all markers
}

void ShownOnMiniMap::EachFrame() {
  if (myPictures.empty()) AddPictures();
  Vector3 size = node->Scale();
  for (auto& [picture, view] : myPictures) {
    picture->SetLocalPosition(view->TransformWorldPos(node->Position()));
    picture->SetLocalScale({size.x * view->Scale(), size.z * view->Scale(), 1});
  }
}

void ShownOnMiniMap::Disabled() {
  if (auto map = MiniMapUI::Instance(); map && !myPictures.empty()) map->RemoveUI(myKey);
  myPictures.clear();
}
