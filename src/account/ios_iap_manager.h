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
  static constexpr size_t msgSize = 3072;  // the most of a receipt in one request
  static constexpr std::string_view iOSIAPWaitSendReceiptsKey = "iOSIAPWaitSendReceipts";
  std::unique_ptr<AppStore> Store = std::make_unique<AppStore>();

  void Init();
  void Pay(const Text& orderStr);  // a PayOrder in JSON
  void SendSavedReceiptToServer();

  // ---- the store's answers; their parts are joined by tabs
  void RequstProductInfoCallBack(const Text& productInfo);  // the product's name first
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

  Ref<PayOrder> order;  // of the purchase under way
  Weak<MessageBlock> messageBlock;
  bool myHasResent = false;  // after a sequence error on this connection
};
