#pragma once
// The shop's pages of what costs real money, and of gold, which costs diamonds. The windows here are other ways to pay.

#include "device/device_manager.h"
#include "engine/component.h"
#include "shop/records.h"
#include "ui/controls/single_request.h"
#include "ui/player_ui_base.h"

class Button;
class Label;

// A banner for the gift that the player gets with his first payment. It counts what he has paid so far.
class PayBanner : public PlayerUIBase {
 public:
  static bool CanShow();

  void Created() override;
  void Enabled() override;
  COMPONENT(PayBanner, PlayerUIBase, myBtn, myPayAmount)

 private:
  void HandlePlayerUpdate() override;
  void Refresh();

  Weak<Button> myBtn;
  Weak<Label> myPayAmount;
};

// Lets the player choose a payment service.
class SelectPayPanel : public Component {
 public:
  static void Popup(int32_t productId);  // a row of pay.csv
  void Init(int32_t productId) { myProductId = productId; }

  void Created() override;
  COMPONENT(SelectPayPanel, Component, myIAPBtn, myWxBtn, myAlipayBtn, myOrvellBtn, Optional, myTestBtn)

 private:
  void Order(PayType payType, DeviceManager::ResultCallback onResult = [](auto&&...) {});
  void IAPClickHandler();
  void WxClickHandler() { Order(PayType::weixinApp); }
  void AlipayClickHandler() { Order(PayType::alipay); }
  void TestClickHandler() { Order(PayType::test); }
  void OrvellClickHandler();

  Weak<Button> myIAPBtn, myWxBtn, myAlipayBtn, myOrvellBtn, myTestBtn;
  int32_t myProductId = 0;
  SingleRequest myRequest;
};

// The products of a phone's own store. It is closed, and says so when one of them is pressed.
class IAPStorePanel : public Component {
 public:
  void Init();
  void HandleOnPurchase(const Text& identifier);
  COMPONENT(IAPStorePanel, Component, mySlot)

 private:
  Weak<Node> mySlot;
};
