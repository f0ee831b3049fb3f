#pragma once
// The windows that tell how likely each reward of a chest is. A "pack" is a group of rewards that are drawn together,
// such as all blue kits.

#include "collection/collection_manager.h"
#include "engine/component.h"
#include "shop/chest_manager.h"

class ChildListUI;
class CollectionItemUI;

class RewardRatePanel : public Component {
 public:
  CollectionQuality GetPackQuality(const Text& name) const;
  // The names in `rates` in the order in which they are listed: the best quality first, and within it the rarest. What
  // has no quality (None) stands before all others.
  List<Text> Sorted(const ChestManager::Rates& rates) const;
  static Text PercentText(float rate);
  COMPONENT(RewardRatePanel, Component, myRewardTypeList, myRewardTypeQualityList, myRewardQualityList,
            myRewardQualityColorList)

 protected:
  Color ColorOf(const Text& name) const;

 private:
  List<Text> myRewardTypeList;  // names that don't tell their quality, and beside them what it is
  List<CollectionQuality> myRewardTypeQualityList;
  List<CollectionQuality> myRewardQualityList;  // the colour of each quality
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

// For the machine that gives prizes for vouchers. Its golden and its purple prizes have sections of their own.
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
