#include "ui/widgets/item_widgets.h"

#include "engine/ui/buttons.h"
#include "protocol/enums.h"
#include "startup/art_cache.h"
#include "ui/layout/free_size.h"
#include "ui/ui_hooks.h"
#include "ui/windows/tooltips.h"

REGISTER_COMPONENT(RewardItem)
REGISTER_COMPONENT(UnlockRewardCost)
REGISTER_COMPONENT(IconPrefab)
REGISTER_COMPONENT(GridProgress)
REGISTER_COMPONENT(ImageProgressUI)

// ---- rewards

void RewardItem::Created() {
  if (myButton) myButton->OnClick.Add(this, &RewardItem::OnButtonClick);
}

void RewardItem::SetReward(int32_t collectionId, int32_t amount) {
  myCollectionId = collectionId;
  myAmountInt = amount;
  auto info = UiHooks::FindCollection(collectionId);
  if (!info) return LogUtils::Error("{} collectionInfo is null", collectionId);
  Ref<Sprite> sprite;
  // Money and the like have a picture of a larger heap for a larger amount. As items they have the same number as their
  // PlayerItemType.
  if (!myAlwaysUseSmallIcon) sprite = UIUtils::GetPlayerItemSprite(static_cast<PlayerItemType>(collectionId), amount);
  if (!sprite) sprite = ResourceManager::LoadSprite(info->icon);
  if (myIcon) myIcon->sprite = sprite;
  if (myAmount) myAmount->text = ToText(amount);
}

void RewardItem::OnButtonClick() {
  if (auto memo = ItemDescMemoManager::Instance()) memo->Show(*node, myCollectionId, myAmountInt);
}

void UnlockRewardCost::Init(int32_t rewardId) {
  auto show = [](Weak<Node>& node, bool active) {
    if (node) node->SetActive(active);
  };
  // Shows the price in one currency, and returns whether this currency buys the item.
  auto showPrice = [&](PlayerItemType currency, Weak<Node>& origin, Weak<Node>& line, Weak<Label>& originText,
                       Weak<Node>& current, Weak<Label>& currentText) {
    // The list price is -1 if this currency doesn't buy the item. The discount is the part of that price which is paid.
    auto cost = UiHooks::FindPrice(rewardId, currency);
    bool reduced = cost.discount < 1 && cost.list > 0;
    show(origin, reduced);
    show(line, reduced);
    if (reduced) originText->text = ToText(cost.list);
    show(current, cost.list > 0);
    if (cost.list > 0) currentText->text = ToText(cost.current);
    return cost.list > 0;
  };
  bool costsMoney =
      showPrice(PlayerItemType::Money, myOriginMoneyObj, myMoneyLine, myOriginMoneyText, myCurMoneyObj, myCurMoneyText);
  bool costsDiamonds = showPrice(PlayerItemType::Diamond, myOriginDiamondObj, myDiamondLine, myOriginDiamondText,
                                 myCurDiamondObj, myCurDiamondText);
  show(myOrObj, costsMoney && costsDiamonds);
  for (auto& size : myFreeSizes) size->ResizeTree();
}

// ---- icons and progresses

void IconPrefab::SetVisible(bool value) {
  if (value && !myObj) myObj = myPrefab->Copy(node);
  if (myObj) myObj->SetActive(value);
}

void GridProgress::SetProgress(int progress) {
  auto cells = mySlot->Children();
  for (int i = static_cast<int>(cells.size()); i < progress; ++i)
    UIUtils::Instantiate(*myItemPrefab, *mySlot)->SetActive(true);
  for (size_t i = static_cast<size_t>(std::max(progress, 0)); i < cells.size(); ++i) cells[i]->Destroy();
}

// The template says which part of the picture is seen at the beginning (myProgressMin) and at the end (myProgressMax).
void ImageProgressUI::SetValue(float progress) {
  myProgressImage->fillAmount = myProgressMin + std::clamp(progress, 0.f, 1.f) * (myProgressMax - myProgressMin);
}
