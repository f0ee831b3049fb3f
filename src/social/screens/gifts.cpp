#include "social/screens/gifts.h"

#include "account/me.h"
#include "collection/collection_manager.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/item_views.h"
#include "protocol/player_text.h"
#include "social/relation_requests.h"
#include "social/screens/player_row.h"
#include "ui/dialogs/prompts.h"
#include "ui/lists/scroll_grid.h"
#include "ui/ui_utils.h"

// One thing that can be given.
class SendGiftItem : public Component {
 public:
  void Init(int32_t collectionId, bool selected, bool enabled, Callback<void()> onClick);
  COMPONENT(SendGiftItem, Component, myImage, myName, myButton, mySelected)

 private:
  Weak<Picture> myImage;
  Weak<Label> myName;
  Weak<Button> myButton;
  Weak<Node> mySelected;
};

REGISTER_COMPONENT(SendGiftItem)
REGISTER_COMPONENT(SendGiftPanel)
REGISTER_COMPONENT(SelectGiveCount)

void SendGiftItem::Init(int32_t collectionId, bool selected, bool enabled, Callback<void()> onClick) {
  auto& info = *CollectionManager::GetCollectionInfo(collectionId);
  myImage->sprite = ResourceManager::LoadSprite(info.GetIcon());
  myName->text = LanguageManager::GetText(info.Name);
  mySelected->SetActive(selected);
  myButton->interactable = enabled;
  myButton->OnClick.Add(this, std::move(onClick));  // in place of the one for what this row showed before
}

List<int32_t> SendGiftPanel::GetCanSendCollections(const Player& player) {
  constexpr int32_t kMostOfOne = 999;  // so that the list has an end
  List<int32_t> units = Empty;
  for (auto type : {CollectionType::Chest, CollectionType::Celebration, CollectionType::Decoration}) {
    for (auto& [id, indexes] : player.FindCollectionsByType(type)) {
      for (int32_t index : indexes) {
        bool inUse = type == CollectionType::Decoration && player.DecorationsInUse.contains(id);
        if (CollectionManager::GetCollectionInfo(id)->CanGive && !inUse)
          std::fill_n(std::back_inserter(units), std::min(player.GetCollectionData(index)->Count, kMostOfOne), index);
      }
    }
  }
  return units;
}

void SendGiftPanel::Created() {
  myScrollGrid->OnFillItem.Add(this, &SendGiftPanel::OnFillItem);
  mySendBtn->OnClick.Add(this, &SendGiftPanel::OnSendBtnClick);
}

void SendGiftPanel::Init(int32_t playerId, const Text& playerName) {
  myPlayerId = playerId;
  myReceiver->text = LanguageManager::GetText("gift_receiver", PlayerText::CleanName(playerName));
}

void SendGiftPanel::OnOpen() {
  selectIndexes.clear();
  canSendCollections = GetCanSendCollections(Me());
  UIUtils::EnableButton(*mySendBtn, !canSendCollections.empty());
  myEmptyObj->SetActive(canSendCollections.empty());
  myScrollGrid->Init(*myItemPrefab, canSendCollections.Count());
  myScrollGrid->MyScrollRect()->SetNormalizedPosition({0, 1});  // to the top
}

void SendGiftPanel::OnFillItem(int index, Node& row) {
  auto entry = Me().GetCollectionData(canSendCollections[index]);
  row.SetActive(bool(entry));
  if (!entry) return;  // It has expired since the window was opened.
  // Once so many are selected as can be sent together, only these can still be clicked, to be taken out again.
  bool selected = selectIndexes.contains(index);
  row.Get<SendGiftItem>()->Init(entry->Id, selected, selected || !SelectFull(),
                                {this, [this, index] { OnItemClick(index); }});
}

// A second click on a thing takes it out again. All rows are filled anew: when the choice is full, the others turn
// grey.
void SendGiftPanel::OnItemClick(int32_t index) {
  bool wasSelected = selectIndexes.Remove(index);
  if (!wasSelected && !SelectFull()) selectIndexes.push_back(index);
  for (auto& [shown, row] : myScrollGrid->GetVisibleItems()) OnFillItem(shown, *row);
}

void SendGiftPanel::OnSendBtnClick() {
  if (selectIndexes.empty()) return Prompts::Tell("SendGiftPanel.select_gift");
  Map<int32_t, int32_t> counts;
  for (int32_t position : selectIndexes) {
    int32_t entryIndex = canSendCollections[position];
    ++counts[entryIndex];
  }
  // The window also closes after a refusal. It reads the bag anew when it is opened again.
  auto answered = [close = Prompts::WindowCloser(*this)](int32_t errCode) {
    close();
    if (errCode != 0) return ShowError(errCode);
    Prompts::Toast("SendGiftPanel.gift_send_success");
  };
  UIUtils::EnableButton(*mySendBtn, /*enable=*/false);  // A second tap would give it all again.
  OperPlayerGive::DoOperation(myPlayerId, counts, {this, answered});
}

void SelectGiveCount::Created() {
  mySlider->OnValueChanged.Add(this, [this](float) { UpdateContent(); });
  myLeftBtn->OnClick.Add(this, [this] { mySlider->SetValue(static_cast<float>(SelectedCount() - 1)); });
  myRightBtn->OnClick.Add(this, [this] { mySlider->SetValue(static_cast<float>(SelectedCount() + 1)); });
}

void SelectGiveCount::Init(int32_t colIndex) {
  auto& entry = *Me().GetCollectionData(colIndex);
  mySlider->SetRange(1, static_cast<float>(entry.Count));
  mySlider->SetValue(1);
  CollectionItemManager::Instance()->ShowIn(*myItemSlot, entry.Id);
  myOwnCount->text = ToText(entry.Count);
  myItemName->text = ItemParts::Name(entry.Id);
  UpdateContent();
}

int32_t SelectGiveCount::SelectedCount() const { return ClampTo<int32_t>(std::llround(mySlider->Value())); }
void SelectGiveCount::UpdateContent() {
  myCountText->text = LanguageManager::GetText("select_give_count_count", SelectedCount());
}
