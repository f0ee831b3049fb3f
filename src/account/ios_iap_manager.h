#pragma once
// Purchases through the App Store. A receipt is kept on the device until the player server has accepted it.

#include <memory>

#include "core/containers.h"
#include "engine/world.h"

class MessageBlock;
struct PayOrder;

// The store's own service, which answers to the manager. The base is a device without one.
class AppStore {
 public:
  virtual ~AppStore() = default;
  virtual void InitIAPManager() {}
  virtual bool CanMakePayment() { return false; }
  virtual void RequstProductInfo(const Text& /*productName*/) {}
  virtual void BuyProduct(const Text& /*productNameAndOrderId*/) {}
};

class iOSIAPManager : public MonoSingleton<iOSIAPManager> {
 public:
  static constexpr size_t msgSize = 3072;  // bytes of a receipt that one request can carry; longer ones are split
  static constexpr std::string_view iOSIAPWaitSendReceiptsKey = "iOSIAPWaitSendReceipts";
  std::unique_ptr<AppStore> Store = std::make_unique<AppStore>();

  void Init();
  void Pay(const Text& orderStr);  // Starts a purchase. `orderStr` is a PayOrder in JSON.
  void SendSavedReceiptToServer();

  // ---- The store's answers. Each is one text whose parts are joined by tabs.
  void RequstProductInfoCallBack(const Text& productInfo);  // begins with the product's name
  void RequstProductInfoFaild(const Text& s);
  void OnPaySuccess(const Text& receipt);  // transaction id, product name, receipt, order id
  void OnPayFaild(const Text& s);
  MESSAGES(RequstProductInfoCallBack, RequstProductInfoFaild, OnPaySuccess, OnPayFaild)

  void Created() override;
  COMPONENT(iOSIAPManager, Component)

 private:
  void SetMessage(std::string_view key);
  void CloseMessage();
  void Relese();
  void Fail(std::string_view key);
  void Reconnected();
  static void SaveReceipt(const Text& receipt);
  static void DeleteReceipt(const Text& transactionId);
  static bool CanSendReceiptToServer();
  void SendReceiptToServer(const List<Text>& rs);
  void Checked(const Text& transactionId, int32_t errCode);
  static void SendLogToService(const Text& log);

  Ref<PayOrder> order;  // the purchase under way; null when there is none
  Weak<MessageBlock> messageBlock;
  bool myHasResent = false;  // The receipts were sent again after a sequence error. That is done once a connection.
};
