#pragma once
// The windows that tell how likely each reward of a chest is.

#include "collection/collection_manager.h"
#include "engine/component.h"
#include "shop/chest_manager.h"

class ChildListUI;
class CollectionItemUI;

class RewardRatePanel : public Component {
 public:
  CollectionQuality GetPackQuality(const Text& name) const;
  List<Text> Sorted(const ChestManager::Rates& rates) const;  // the best quality first, and of each the rarest
  static Text PercentText(float rate);
  COMPONENT(RewardRatePanel, Component, myRewardTypeList, myRewardTypeQualityList, myRewardQualityList,
            myRewardQualityColorList)

 protected:
  Color ColorOf(const Text& name) const;

 private:
  List<Text> myRewardTypeList;  // names that don't tell their quality
  List<CollectionQuality> myRewardTypeQualityList, myRewardQualityList;
  List<Color> myRewardQualityColorList;
};

class ChestRewardRatePanel : public RewardRatePanel {
 public:
  void Init(int32_t chestId);
  COMPONENT(ChestRewardRatePanel, RewardRatePanel, myItemUI, myListUI)

 private:
  Weak<CollectionItemUI> myItemUI;
  Weak<ChildListUI> myListUI;
};

// With a gacha's main prizes in sections of their own.
class NiuDanRewardRatePanel : public RewardRatePanel {
 public:
  void Init(int32_t chestId, const List<Text>& goldPackNames, const List<Text>& purplePackNames);
  void InitGoldOrPurpleGrid(const ChestManager::Rates& rateDict, const List<Text>& packNames, Node& spliter,
                            Node& grid);
  void InitOther(const ChestManager::Rates& rateDict, const List<Text>& keys, Node& grid);
  COMPONENT(NiuDanRewardRatePanel, RewardRatePanel, mySpliterGold, myItemGridGold, mySpliterPurple, myItemGridPurple,
            myItemGrid)

 private:
  Weak<Node> mySpliterGold, myItemGridGold, mySpliterPurple, myItemGridPurple, myItemGrid;
};
