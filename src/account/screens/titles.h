#pragma once
// The titles that players win and wear. "Bundles/Prefabs/UI/Common/TitleImage" is a place for one.

#include "collection/collection_manager.h"
#include "engine/node.h"

// The table of the titles' pictures. A title without a picture of its own has that of its quality.
class PlayerTitleImageConfig : public Component {
 public:
  Weak<Node> myNoTitlePrefab;
  Weak<Node> GetPrefab(const CollectionInfo& titleInfo) const;
  COMPONENT(PlayerTitleImageConfig, Component, myQualities, myTitleImagePrefabs, myTitleIds, myNoTitlePrefab, Optional,
            myTitleImagePrefabs2)

 private:
  List<CollectionQuality> myQualities;
  List<int32_t> myTitleIds;
  List<Weak<Node>> myTitleImagePrefabs, myTitleImagePrefabs2;
};

// A place for the picture of one title.
class PlayerTitleImage : public Component {
 public:
  void Init(const CollectionInfo& titleInfo);
  void InitNoTitle();
  void PlayStart();
  void PlayEnd();
  COMPONENT(PlayerTitleImage, Component, myConfig)

 private:
  void Show(const Weak<Node>& prefab);
  void Play(std::string_view trigger);
  Weak<PlayerTitleImageConfig> myConfig;
  Weak<Node> myGo;
};

// The list of another player's titles, on his card.
class StrangerTitlePanel : public Component {
 public:
  void Init(int32_t wornTitle, const List<int32_t>& titles);  // The list doesn't mark the one that he wears.
  COMPONENT(StrangerTitlePanel, Component, myTitleImageParent, myEmpty)

 private:
  Weak<Node> myTitleImageParent, myEmpty;
};

// Tells the player that he has won a title.
class TitleRewardDialog : public Component {
 public:
  void Init(int32_t titleId);
  COMPONENT(TitleRewardDialog, Component, myImage)

 private:
  Weak<PlayerTitleImage> myImage;
};
