// What the game server tells of the stores that stand in a match.

#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "battle/objects/stores.h"
#include "battle_ui/hud/game_ui_root.h"
#include "battle_ui/hud/store_menu.h"
#include "model/character_entity.h"
#include "model/game.h"
#include "model/records.h"
#include "net/push.h"

// ---- stores that show one thing at a time

// The store now sells another entry of the list in its configuration.
static void MsgStoreUpdateGoods(Game&, const StoreUpdateGoodsMsg& msg) {
  auto store = GameObjectManager::Find<AutoStore>(msg.EntityId);
  if (!store) return LogUtils::Error("MsgStoreUpdateGoods, store not exist, id: {}", msg.EntityId);
  store->myStoreEntity()->GoodsIndex = msg.GoodsIndex;
  store->ShowGoods();
}
GAME_PUSH(GAME_STORE_UPDATE_GOODS, MsgStoreUpdateGoods)

// The store now sells this class of things. Other stores choose from a list, of which the server tells the index.
static void MsgStoreInTypeUpdateGoods(Game&, const StoreInTypeUpdateGoodsMsg& msg) {
  auto store = GameObjectManager::Find<AutoStoreInType>(msg.EntityId);
  if (!store) return LogUtils::Error("MsgStoreInTypeUpdateGoods, store not exist, id: {}", msg.EntityId);
  store->myStoreInTypeEntity()->GoodsClassId = msg.GoodsId;
  store->ShowGoods();
}
GAME_PUSH(GAME_STORE_IN_TYPE_UPDATE_GOODS, MsgStoreInTypeUpdateGoods)

static void MsgBuy(Game&, const BuyMsg& msg) {
  auto buyer = GameObjectManager::Find<MyCharacter>(msg.CharacterId);
  if (!buyer) return LogUtils::Error("MsgBuy, character not exist, id: {}", msg.CharacterId);
  if (auto store = GameObjectManager::Find<Store>(msg.EntityId))
    store->Buy(buyer.get(), msg.GoodsId);  // A store that shows one thing at a time no longer shows it.
  else
    LogUtils::Error("MsgBuy, store not exist, id: {}", msg.EntityId);
  auto entity = buyer->myCharacterEntity();  // The buyer has paid, whether the store is still there or not.
  entity->SetMoney(entity->Money() - msg.Money);
}
GAME_PUSH(GAME_BUY, MsgBuy)

// ---- stores with a menu, which the player walks into
//
// The server sends these only for stores that are in the match, so nothing here tests for them. If one is missing
// nevertheless, the use of it throws, and that is logged with the message.

static void ShowShopBtn(bool shown) {
  if (auto root = GameUIRoot::Instance(); root && root->myShopBtn) root->myShopBtn->SetActive(shown);
}

static bool IsVisited(const ManualStoreEntity& store) {
  return MeManager::MainStore() && MeManager::MainStore()->myStoreEntity().get() == &store;
}

// A character has walked into a store. Only the player's own one matters here.
static void MsgEnterStore(Game&, const StoreMenuMsg& msg) {
  if (msg.CharacterId != MeManager::MainCharacterEntity()->Id) return;
  auto store = GameObjectManager::Find<ManualStore>(msg.StoreId);
  MeManager::Instance()->Store = store;
  // The player opens the store's menu by the button. If the store is closed, both appear when it opens
  // (MsgEnableStore).
  if (!store->myStoreEntity()->Enable) return;
  ShowShopBtn(true);
  store->EnterStore();  // It may greet the player.
}
GAME_PUSH(GAME_ENTER_STORE, MsgEnterStore)

// The player has walked out of the store. The server tells nobody else.
static void MsgLeaveStore(Game&, const StoreMenuMsg& msg) {
  MeManager::Instance()->Store = nullptr;
  ShowShopBtn(false);
  GameObjectManager::Find<ManualStore>(msg.StoreId)->LeaveStore();
}
GAME_PUSH(GAME_LEAVE_STORE, MsgLeaveStore)

// The store has opened. A player who stands in it sees its menu now.
static void MsgEnableStore(Game& game, const GameIntMsg& msg) {
  auto store = game.GetEntity(msg.Val).As<ManualStoreEntity>();
  store->RelativeLastOpenTime = game.GetRelativeTime();
  store->Enable = true;
  if (!IsVisited(*store)) return;
  ShowShopBtn(true);
  if (auto menus = StoreMenuManager::Instance()) menus->Show(store);
}
GAME_PUSH(GAME_ENABLE_STORE, MsgEnableStore)

// The store has closed, also to a player who stands in it.
static void MsgDisableStore(Game& game, const GameIntMsg& msg) {
  auto& store = game.GetEntity(msg.Val).To<ManualStoreEntity>();
  store.Enable = false;
  if (!IsVisited(store)) return;
  if (auto menus = StoreMenuManager::Instance()) menus->Hide(store._ClassID);
  ShowShopBtn(false);
}
GAME_PUSH(GAME_DISABLE_STORE, MsgDisableStore)
