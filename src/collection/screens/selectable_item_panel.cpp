#include "collection/screens/selectable_item_panel.h"

#include "account/me.h"
#include "collection/collection_requests.h"
#include "collection/item_state.h"
#include "collection/item_tables.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/item_views.h"
#include "collection/screens/reward_dialogs.h"
#include "lobby/lobby_ui_root.h"
#include "progression/records.h"
#include "ui/controls/toggles.h"
#include "ui/dialogs/prompts.h"

REGISTER_COMPONENT(SelectableItemPanel)

void SelectableItemPanel::Created() {
  myConfirmBtn->OnClick.Add(this, &SelectableItemPanel::HandleOnConfirmClick);
  // The link may have been lost after the server had accepted the choice. The new record then no longer has the entry,
  // or has one less of it, and what the player has got comes a moment later.
  MeManager::Instance()->OnPlayerUpdate.Add(this, [this] {
    if (!IsActive()) return;
    auto entry = Me().GetCollectionData(myIndex);
    if (!entry || entry->Count < myCount) Prompts::CloseWindowOf(*this);
  });
}

void SelectableItemPanel::Init(int32_t index, Callback<void()> callback) {
  myIndex = index;
  myCallback = std::move(callback);
  myCanSelect = false;
  myToggleGroup->SetCurrentSelect(nullptr);
  myToggleGroup->node->DestroyChildren();
  myIdList.clear();
  myToggleList.clear();

  auto entry = Me().GetCollectionData(index);
  auto item = entry ? SelectableItemManager::GetInfo(entry->Id) : nullptr;
  if (!item) {
    LogUtils::Error("selectable item not exist:{}", index);
    return Prompts::CloseWindowOf(*this);
  }
  myCount = entry->Count;

  Set<CollectionType> types;
  for (auto& [id, count] : item->OptionsOf(*entry)) {
    if (auto info = CollectionManager::GetCollectionInfo(id)) {
      AddOption(*info, count);
      types.Add(info->CollectionType);
    } else {
      LogUtils::Error("info == null, id: {}", id);
    }
  }

  // AddOption has set myCanSelect, unless the player has everything already. He then gets money in its place.
  myCannotSelectObj->SetActive(!myCanSelect);
  if (myCanSelect) return;

  Text kind = types.size() == 1 ? LanguageManager::GetEnumName(*types.begin()) : LanguageManager::GetText("道具");
  // Texts can name the currency as the tables do, by {2}, or as a sentence does, by {3}.
  myPlayerItemText->text = LanguageManager::GetText(myStr, kind, item->AgiotageAmount, item->AgiotageType,
                                                    ItemParts::NameInSentence(item->AgiotageType));
}

void SelectableItemPanel::AddOption(const CollectionInfo& info, int32_t count) {
  bool canTake = ItemState::CanReceive(Me(), info);
  if (canTake) myCanSelect = true;
  auto& option = *UIUtils::Instantiate(canTake ? *myTogglePrefab : *myExistPrefab, *myToggleGroup->node);
  myIdList.push_back(info.Id);
  myToggleList.push_back(&option);
  auto& shape = TypedTemplates::Choose(info.CollectionType, myTypeList, myPrefabList, *myDefPrefab);
  auto& cell = *UIUtils::Instantiate(shape, option)->Get<CollectionRewardItemUI>();
  cell.Init(*ItemParts::SingleReward(info.Id, count)[0]);

  // A click on a hero only chooses him: it goes through to the toggle below. On all others it also explains the item.
  if (info.CollectionType == CollectionType::Character) return cell.LetClicksThrough();
  if (auto toggle = option.Get<Toggle>())
    cell.node->GetBelow<Button>()->OnClick.Add(toggle.get(), [toggle] { toggle->SetOn(true); });
}

void SelectableItemPanel::HandleOnConfirmClick() {
  constexpr int32_t kMoneyInstead = -1;
  int chosen = myToggleList.IndexOf(myToggleGroup->CurrentSelect());
  if (chosen >= 0)
    DoSelect(myIdList[chosen]);
  else if (myCanSelect)
    Prompts::Tell("SelectableItemPanel.select");
  else
    DoSelect(kMoneyInstead);
}

void SelectableItemPanel::DoSelect(int32_t id) {
  // The player sees what he got also when the window has gone meanwhile.
  auto chosen = [close = Prompts::WindowCloser(*this), done = myCallback](const PlayerRewardResponse& rep) {
    close();
    LobbyUIRoot::PopupRewardInQueue(rep.CollectionList);
    done();
  };
  myRequest.Run([&] { OperPlayerUseSelectableItem::DoOperation(myIndex, id, chosen); }, myConfirmBtn);
}
