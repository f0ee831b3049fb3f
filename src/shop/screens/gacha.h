#pragma once
// The shop's pages of the gacha events that run, and the kits that one of them offers.

#include "ui/ui_utils.h"

class BuyNiuDanSubPanel;
class Label;
class NiuDanWKDisplayItem;
class SnapCenterScrollRect;
struct ChestInfo;

// "Bundles/Prefabs/UI/Shop/KitDisplay" is a ready one.
class NiuDanWKDisplay : public Component {
 public:
  void Init(int32_t celId);
  bool InitBaoDi(const ChestInfo& chestInfo);  // whether the chest guarantees anything
  COMPONENT(NiuDanWKDisplay, Component, myGoldKit, myPurpleKitParent, myGoldDescPosType, Optional, myBaoDiTotalTime)

 private:
  Weak<NiuDanWKDisplayItem> myGoldKit;
  Weak<Node> myPurpleKitParent;
  int32_t myGoldDescPosType = 0;  // left, right, above, below
  Weak<Label> myBaoDiTotalTime;
};

class BuyNiuDanPanel : public Component {
 public:
  static inline int32_t sTargetCelId = 0;  // whose page the next showing begins with

  void CenterOnSub(int32_t celId);
  void OnCenter(Node& page);
  void SelectBtn(int32_t celId);

  void Created() override;
  void Enabled() override;
  COMPONENT(BuyNiuDanPanel, Component, mySnapCenterSR, mySlot, myBtns)

 private:
  int IndexOf(int32_t celId) const;

  Weak<SnapCenterScrollRect> mySnapCenterSR;
  Weak<Node> mySlot, myBtns;
  List<Weak<BuyNiuDanSubPanel>> mySubPanelList;
  Map<int32_t, Weak<Button>> cel2Btn;
  int lastIndex = 0;
};
