/*
 * Fills a grid with one cell per entry of ChestManager::myVouchers and reports the id of the one
 * clicked. Init hands the grid its row count, and OnFillItem fills the cell for an index. A click
 * goes from the cell's button through OnItemClick, which closes the window, to the panel's own
 * OnClick.
 */
#include "spectating/screens/select_voucher_panel.h"

#include "account/me.h"
#include "collection/collection_manager.h"
#include "engine/register_component.h"
#include "shop/chest_manager.h"
#include "ui/dialogs/prompts.h"
#include "ui/lists/scroll_grid.h"
#include "ui/parts.h"

class SelectVoucherPanelItem : public Component {
 public:
  Callback<void(int32_t collectionId)> OnClick;
  void Init(int32_t collectionId, int32_t count, bool selected);
  void Created() override;
  COMPONENT(SelectVoucherPanelItem, Component, myImage, myCount, myButton, mySelected)

 private:
  Weak<Picture> myImage;
  Weak<Label> myCount;
  Weak<Button> myButton;
  Weak<Node> mySelected;
  int32_t myCollectionId = 0;
};
REGISTER_COMPONENT(SelectVoucherPanelItem)
REGISTER_COMPONENT(SelectVoucherPanel)

void SelectVoucherPanelItem::Created() {
  // The id is read at the click, so this one handler stays right when Init gives the cell another
  // voucher.
  myButton->OnClick.Add(this, [this] { OnClick(myCollectionId); });
}

void SelectVoucherPanelItem::Init(int32_t collectionId, int32_t count, bool selected) {
  myCollectionId = collectionId;
  myImage->sprite = ResourceManager::LoadSprite(CollectionManager::GetCollectionInfo(collectionId)->GetIcon());
  myImage->color = count > 0 ? Color() : Color{0.5f, 0.5f, 0.5f, 1};  // grey: the viewer has none
  myCount->text = ToText(count);
  // At 0 the number is hidden, but the button still reports clicks.
  Parts::Show(myCount, count > 0);
  mySelected->SetActive(selected);
}

void SelectVoucherPanel::Init(int32_t currentVoucherId) {
  // Must be set before the grid is filled, as OnFillItem compares each id with it.
  myCurrentVoucherId = currentVoucherId;
  myScrollGrid->OnFillItem.Add(this, &SelectVoucherPanel::OnFillItem);
  myScrollGrid->Init(*myItemPrefab, ChestManager::myVouchers.Count());
}

void SelectVoucherPanel::OnFillItem(int index, Node& row) {
  int32_t id = ChestManager::myVouchers[index]->Id;
  auto& item = *row.Get<SelectVoucherPanelItem>();
  item.Init(id, Me().GetCollectionAmount(id), id == myCurrentVoucherId);
  // Assigned, not added: filling a cell again leaves one handler.
  item.OnClick = {this, &SelectVoucherPanel::OnItemClick};
}

void SelectVoucherPanel::OnItemClick(int32_t id) {
  Prompts::CloseWindowOf(*this);
  OnClick(id);
}
