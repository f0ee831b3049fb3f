#include "account/ios_iap_manager.h"

#include "core/json_utils.h"
#include "core/string_util.h"
#include "core/to_number.h"
#include "lobby/lobby_ui_root.h"
#include "net/connect_manager.h"
#include "net/game_net_utils.h"
#include "net/my_event_manager.h"
#include "net/my_tav_network.h"
#include "net/tav_network.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "shop/records.h"
#include "ui/dialogs/message_block.h"
#include "ui/dialogs/prompts.h"
#include "ui/err_utils.h"

REGISTER_COMPONENT(iOSIAPManager)

static const Text kProductPrefix = "com.kmr.zanzo.";
static constexpr size_t kPartsOfPurchase = 4;

static List<Text> PartsOf(std::string_view text) { return StringUtil::ExplodeString(text, "\t"); }

static List<Text> WaitingTransactions() {
  return PartsOf(KeyValueStore::GetText(iOSIAPManager::iOSIAPWaitSendReceiptsKey));
}

void iOSIAPManager::Created() { Init(); }

void iOSIAPManager::Init() {
  Store->InitIAPManager();
  // Receipts that the server hasn't confirmed are sent again when the lobby opens, and when a lost link is back. On
  // each new link they may be sent once more after an error (myHasResent).
  MyEventManager::OnLobbyUIInited.Add(this, &iOSIAPManager::SendSavedReceiptToServer);
  ConnectManager::Instance()->OnReConnectPlayerSuccess.Add(this, &iOSIAPManager::Reconnected);
  ConnectManager::Instance()->OnConnectPlayerSuccess.Add(this, [this] { myHasResent = false; });
}

void iOSIAPManager::Reconnected() {
  myHasResent = false;
  SendSavedReceiptToServer();
}

// ---- a purchase

void iOSIAPManager::Pay(const Text& orderStr) {
  Ref<PayOrder> wanted;  // stays null if the text can't be read
  Guard([&] { wanted = JsonUtils::FromJson<Ref<PayOrder>>(orderStr); });
  // The purchase under way goes on. Its message still covers the screen, so the player needs no other one.
  if (order) return LogUtils::Info("Cannot pay at the same time");
  if (!wanted) {
    LogUtils::Info("[iOSIAP] order is null");
    return Fail("请求失败");
  }
  if (!Store->CanMakePayment()) {
    LogUtils::Info("[iOSIAP] CanMakePayment false");
    return Fail("无法进行支付，请检查设备是否开启了支付功能");
  }
  order = wanted;
  SetMessage("获取信息中...");
  LogUtils::Info("[iOSIAP] start requst product info");
  Store->RequstProductInfo(kProductPrefix + ToText(order->ProdectId));
}

// The store knows the product that Pay has asked for, so the purchase itself begins.
void iOSIAPManager::RequstProductInfoCallBack(const Text& productInfo) {
  LogUtils::Info("[iOSIAP] get product info success,\n productInfo:{}", productInfo);
  if (!order) return;
  SetMessage("支付中...");
  // `productInfo` begins with the name that the product has in the store.
  Store->BuyProduct(productInfo.substr(0, productInfo.find('\t')) + "\t" + order->OrderId);
}

void iOSIAPManager::RequstProductInfoFaild(const Text&) {
  Fail("获取信息失败");
  LogUtils::Info("[iOSIAP] get productInfo faild");
}

void iOSIAPManager::OnPaySuccess(const Text& receipt) {
  SendLogToService("pay success " + receipt);
  LogUtils::Info("\n [iOSIAP] pay success \n");
  Text purchase(StringUtil::Trim(receipt));
  auto parts = PartsOf(purchase);
  if (parts.size() < kPartsOfPurchase) {
    Fail("支付失败");
    return LogUtils::Error("[iOSIAP] PayFaild");
  }
  SaveReceipt(purchase);  // until the server has accepted it
  // During a match it isn't sent. The next lobby does that, by SendSavedReceiptToServer.
  if (CanSendReceiptToServer()) SendReceiptToServer(parts);
  Relese();
}

// Shows nothing: that is left to the store's own screens.
void iOSIAPManager::OnPayFaild(const Text& s) {
  SendLogToService("pay faild " + s);
  LogUtils::Info("[iOSIAP] pay faild, error:{}", s);
  Relese();
}

void iOSIAPManager::SetMessage(std::string_view key) {
  if (messageBlock) return messageBlock->SetMsg(LanguageManager::GetText(key));
  messageBlock = MessageBlock::Popup(LanguageManager::GetText(key)).get();
}

void iOSIAPManager::CloseMessage() {
  // A closed window is kept for its next opening, so the member must forget it. It does so first, as Close calls
  // listeners.
  auto block = messageBlock;
  messageBlock = nullptr;
  if (block) block->Close();
}

// The purchase is over, so that Pay takes the next order.
void iOSIAPManager::Relese() {
  CloseMessage();
  order = nullptr;
}

void iOSIAPManager::Fail(std::string_view key) {
  Relese();
  Prompts::Tell(key);
}

// ---- receipts

// Notes the purchases whose receipts the player server hasn't accepted yet.
static void StoreWaiting(const List<Text>& transactions) {
  std::string joined;
  for (auto& id : transactions)
    if (!id.empty()) joined += (joined.empty() ? "" : "\t") + id;
  constexpr auto key = iOSIAPManager::iOSIAPWaitSendReceiptsKey;
  if (joined.empty())
    KeyValueStore::Delete(key);
  else
    KeyValueStore::SetText(key, joined);
  KeyValueStore::Save();
}

// Keeps the purchase under its transaction's id, and that id in the list of those that wait.
void iOSIAPManager::SaveReceipt(const Text& receipt) {
  SendLogToService("SaveReceipt " + receipt);
  auto waiting = WaitingTransactions();
  Text transactionId = PartsOf(receipt)[0];
  KeyValueStore::SetText(transactionId, receipt);
  waiting.push_back(transactionId);
  StoreWaiting(waiting);
}

void iOSIAPManager::DeleteReceipt(const Text& transactionId) {
  SendLogToService("DeleteReceipt " + transactionId);
  List<Text> others;
  for (auto& id : WaitingTransactions())
    if (id != transactionId) others.push_back(id);
  KeyValueStore::Delete(transactionId);
  StoreWaiting(others);
}

bool iOSIAPManager::CanSendReceiptToServer() { return MeManager::MainPlayer() && !MeManager::MainGame(); }

// Sends the receipts that the server hasn't accepted yet, but only from the lobby, which calls this when it opens.
void iOSIAPManager::SendSavedReceiptToServer() {
  if (!LobbyUIRoot::Instance() || !KeyValueStore::Has(iOSIAPWaitSendReceiptsKey)) return;
  auto waiting = WaitingTransactions();
  if (waiting.empty()) return StoreWaiting(waiting);  // removes the key
  for (auto& id : waiting) {
    if (id.empty() || !KeyValueStore::Has(id)) continue;
    auto parts = PartsOf(KeyValueStore::GetText(id));
    // A broken purchase is deleted, as no server would accept it. Its id stays on the list, and is skipped from now on.
    if (parts.size() < kPartsOfPurchase)
      KeyValueStore::Delete(id);
    else
      SendReceiptToServer(parts);
  }
}

// Sends the parts of a purchase: transaction id, product name, receipt and order id. A long receipt is cut into
// several requests, of which the first and the last have types of their own. A short one goes with the last alone.
void iOSIAPManager::SendReceiptToServer(const List<Text>& rs) {
  const Text &transactionId = rs[0], &receipt = rs[2], &orderId = rs[3];
  std::string_view product = rs[1];
  if (product.starts_with(kProductPrefix)) product.remove_prefix(kProductPrefix.size());
  const auto count = static_cast<int32_t>(receipt.size() / msgSize + 1);  // The last piece may be empty.
  auto chunk = [&](Ref<PlayerCheckiOSIAPRequest> req, int32_t index) {
    req->ProductId = ToNumber<int32_t>(product).value_or(0);
    req->TransactionId = transactionId;
    req->OrderId = orderId;
    req->Receipt = receipt.substr((index - 1) * msgSize, msgSize);
    req->RequstIndex = index;
    req->RequstCount = count;
    return req;
  };
  constexpr int32_t code = ReqType::PLAYER_CHECK_IOS_IAP;
  if (count > 1) GameNetUtils::PlayerRPC(code, chunk(New<PlayerCheckiOSIAPStartRequest>(), 1));
  for (int32_t index = 2; index < count; ++index)
    GameNetUtils::PlayerRPC(code, chunk(New<PlayerCheckiOSIAPRequest>(), index));
  Callback<void(int32_t)> checked{this, [this, id = transactionId](int32_t errCode) { Checked(id, errCode); }};
  GameNetUtils::PlayerRPC(code, chunk(New<PlayerCheckiOSIAPEndRequest>(), count), checked);
}

// The server has looked at a receipt. Once it has accepted it, the device forgets it. Until then each new lobby sends
// it again.
void iOSIAPManager::Checked(const Text& transactionId, int32_t errCode) {
  if (errCode == 0) return DeleteReceipt(transactionId);
  if (ErrUtils::IsOffline(errCode)) return Prompts::Tell("shop_purchase_kept");  // so that he doesn't pay again
  // The pieces of a receipt didn't come one after the other, so all receipts are sent again.
  if (errCode != ErrCode::VERIFY_REQUST_SEQUENCE_ERROR) return ShowError(errCode);
  if (myHasResent) return;
  myHasResent = true;
  SendSavedReceiptToServer();
}

// Writes a line into the player server's log, so that the staff can find out what has become of a purchase.
void iOSIAPManager::SendLogToService(const Text& log) {
  constexpr size_t kMostLength = 200;  // A receipt has thousands of characters, which tell nothing to a reader.
  auto networks = MyTavNetwork::Instance();
  if (!networks) return;
  auto& player = MeManager::MainPlayer();
  auto line = New<StringRequest>();
  line->Val = Format("[Client log] playerId:{0} log length:{1} ios iap operater :{2}", player ? player->Id : 0,
                     static_cast<int32_t>(log.size()), Text(log.substr(0, kMostLength)));
  networks->PlayerNetwork->Send(Const::LOCAL_LOG_HANDLE, ReqType::LOG_WARN, /*session=*/0, line);
}
