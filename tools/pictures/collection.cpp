/*
 * Shows the windows about rewards, the collection and the institute, with a player whose state is
 * set up first. The reward dialogs just enter the lobby and get made-up rewards from SomeRewards,
 * while pages about the player's own things go through EnterWithItems, which fills the main
 * player's collection. Some calls take an item's id and others its place in the collection;
 * IndexOf leads from the first to the second. The state is set before the window opens, so it is
 * there when the window first reads it.
 */
#include "battle_ui/results/award_panel.h"
#include "collection/item_tables.h"
#include "collection/screens/character_detail.h"
#include "collection/screens/reward_dialogs.h"
#include "collection/screens/selectable_item_panel.h"
#include "collection/screens/weapon_detail.h"
#include "model/records.h"
#include "pictures.h"
#include "protocol/source_operate.h"
#include "ui/dialogs/award_dialog.h"
#include "ui/dialogs/message_dialog.h"
#include "ui/windows/window_name.h"

// Goes round the table of seven as often as needed: of 30 rewards the last has i = 29, and 29 % 7
// = 1 gives item 1 with 1200. Items 2000 and 101 get further fields, so 101 with its Agiotage
// appears only from a count of 4.
static List<Ref<ChestRewardData>> SomeRewards(size_t count) {
  const std::pair<int32_t, int32_t> items[] = {{2000, 1}, {1, 1200}, {5, 40},  {101, 1},
                                               {4006, 1}, {5800, 3}, {1100, 1}};
  List<Ref<ChestRewardData>> rewards;
  for (size_t i = 0; i < count; ++i) {
    auto& reward = *rewards.emplace_back(New<ChestRewardData>());
    std::tie(reward.Id, reward.Amount) = items[i % std::size(items)];
    if (reward.Id == 2000) reward.ExprieDayDelta = 7;
    if (reward.Id == 101) {
      reward.Agiotage = 500;
      reward.ItemType = PlayerItemType::Money;
    }
  }
  return rewards;
}

// `window` is for a class that serves several windows: by default the class's own name is opened,
// but CollectionRewardDialog is also shown as MultipleCollectionRewardDialog.
template <class T>
static void ShowRewards(size_t count, std::string_view window = T::DescribedName) {
  EnterLobbyOnline();
  WindowManager::Open<T>(window)->Init(SomeRewards(count));
}

PICTURE(CollectionRewardDialog) { ShowRewards<CollectionRewardDialog>(1); }
PICTURE(CollectionRewardDialogHero) {
  EnterLobbyOnline();
  auto hero = New<ChestRewardData>();
  hero->Id = 102;
  hero->Amount = 1;
  WindowManager::Open<CollectionRewardDialog>()->Init({hero});
  RunFor(2);
}
// Seven rewards show each entry of the table once.
PICTURE(MultipleCollectionRewardDialog) { ShowRewards<CollectionRewardDialog>(7, "MultipleCollectionRewardDialog"); }
PICTURE(MuchCollectionRewardDialog) {
  EnterLobbyOnline();
  WindowManager::Open<MuchCollectionRewardDialog>()->Init(SomeRewards(30));
}
PICTURE(AwardDialog) {
  EnterLobbyOnline();
  AwardDialog::Popup(LanguageManager::GetText("last_long_return_award", 30, 4), 5400, 2, {});
}
PICTURE(AwardPanel) {
  EnterLobbyOnline();
  WindowManager::Open<AwardPanel>()->Init(SomeRewards(3), {{KeyReason::Win, 5}, {KeyReason::Pool, 5}});
  RunFor(4);
}

// Searches from the newest place down, so for an item owned twice, such as 4000 below, it gives
// the later one. Places without data are passed over, and 0 means that nothing was found.
static int32_t IndexOf(int32_t item) {
  auto& me = *MeManager::MainPlayer();
  int32_t index = me.CollectionIndex;
  while (index > 0 && !(me.GetCollectionData(index) && me.GetCollectionData(index)->Id == item)) --index;
  return index;
}

// The lobby comes first because the main player is used right after. Each item gets a fresh place
// by counting CollectionIndex up before the call, which also leaves it at the last place, where
// IndexOf begins.
static void EnterWithItems() {
  EnterLobbyOnline();
  auto& me = *MeManager::MainPlayer();
  for (int32_t id : {5400, 4001, 2010, 1100, 1400, 4000, 4000, 4002, 4004, 5300, 5600, 5800, 6700}) {
    me.ActiveCollection(++me.CollectionIndex, id, 1, {}, DCSourceOperate::Debug);
    me.WeaponKitBook.Add(id);
  }
  // Only works after the loop, since IndexOf must find 4001 in the collection.
  me.WearKit(0, 311, IndexOf(4001));
  me.ItemDict[PlayerItemType::Essences] = 160;
  me.SetEssencesPool(200);
}

// The lambda runs while the program's static variables are set up, and the variable exists just to
// make that happen. The inner lambda runs later and copies `name`, a pointer to a literal, which
// stays valid.
static const bool sPages = [] {
  for (auto* name : {"CharacterListPanel", "CollectionPanel", "PlayerBagPanel", "WeaponListPanel", "AllWeaponKitPanel",
                     "InstitutePanel", "InstituteNewPanel", "KitComposeInfoPanel"}) {
    Pictures::Add(name, [name] {
      EnterWithItems();
      WindowManager::Instance()->Popup(name);
    });
  }
  return true;
}();

PICTURE(SelectCommonEmotionPanel) {
  EnterWithItems();
  WindowManager::Instance()->Popup("CollectionPanel");
  Click("EditEmotionBtn");
}
// Reached by the buttons a player would press, so renaming either button breaks this picture.
PICTURE(DrawingMakeDialog) {
  EnterWithItems();
  Click("InstituteBtn");
  Click("MakeBtn");
}
// Goes on from the state that ShowDrawingMakeDialog leaves, so changes there show here too.
PICTURE(DrawingFastCompleteDialog) {
  ShowDrawingMakeDialog();
  Click("DetailPanel/CompleteBtn");
}
PICTURE(DrawingCompleteDialog) {
  EnterLobbyOnline();
  Text name = LanguageManager::GetText("5200_name_collection");
  MessageDialog::Popup(WindowName::DRAWING_COMPLETE_DIALOG,
                       LanguageManager::GetText("DrawingCompleteDialog.text", name));
}
PICTURE(CharacterDetailPanel) {
  EnterWithItems();
  CharacterDetailPanel::Open(100);
}
PICTURE(WeaponDetailPanel) {
  EnterWithItems();
  WeaponDetailPanel::OpenAtKit(4002);
}
// Init takes the place in the collection, not the item's id. 5400 is among the items that
// EnterWithItems adds.
PICTURE(SelectableItemPanel) {
  EnterWithItems();
  WindowManager::Open<SelectableItemPanel>()->Init(IndexOf(5400));
}
PICTURE(AffectPropItemRewardPanel) {
  EnterWithItems();
  WindowManager::Open<AffectPropItemRewardPanel>()->Init(*AffectPropItemManager::GetInfo(5300));
}
