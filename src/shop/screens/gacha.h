#pragma once
// The shop's pages of the machines that give prizes for vouchers. Each is an event ("NiuDan"), and has a page as long
// as it runs. "BaoDi" is the prize that is sure after so many draws.

#include "ui/ui_utils.h"

class BuyNiuDanSubPanel;
class Label;
class NiuDanWKDisplayItem;
class SnapCenterScrollRect;
struct CelebrationInfo;
struct ChestInfo;

// Shows the kits that one can win. "Bundles/Prefabs/UI/Shop/KitDisplay" is a ready one.
class NiuDanWKDisplay : public Component {
 public:
  void Init(int32_t celId);                    // the event
  bool InitBaoDi(const ChestInfo& chestInfo);  // false when no prize is ever sure
  COMPONENT(NiuDanWKDisplay, Component, myGoldKit, myPurpleKitParent, myGoldDescPosType, Optional, myBaoDiTotalTime)

 private:
  Weak<NiuDanWKDisplayItem> myGoldKit;
  Weak<Node> myPurpleKitParent;
  int32_t myGoldDescPosType = 0;  // where the tip of the golden kit opens: a UIUtils::PosType
  Weak<Label> myBaoDiTotalTime;
};

// All these pages, side by side, and a button for each.
class BuyNiuDanPanel : public Component {
 public:
  // Whoever opens the shop for a certain event sets this before. 0: it opens where the player was last.
  static inline int32_t sTargetCelId = 0;

  void CenterOnSub(int32_t celId);  // scrolls to the event's page
  void OnCenter(Node& page);        // A page has come into the middle.
  void SelectBtn(int32_t celId);    // marks the event's button

  void Created() override;
  void Enabled() override;
  COMPONENT(BuyNiuDanPanel, Component, mySnapCenterSR, mySlot, myBtns)

 private:
  using Events = List<Ref<CelebrationInfo>>;
  void ShowPages(const Events& events);    // brings a page for each event, and removes those of ended ones
  void ShowButtons(const Events& events);  // none for a single event
  int IndexOf(int32_t celId) const;        // the place of the event's page in mySubPanelList; -1 for none

  Weak<SnapCenterScrollRect> mySnapCenterSR;
  Weak<Node> mySlot, myBtns;
  List<Weak<BuyNiuDanSubPanel>> mySubPanelList;
  Map<int32_t, Weak<Button>> cel2Btn;
  int lastIndex = 0;  // of the page that was in the middle last
};
