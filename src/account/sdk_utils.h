#pragma once
// The editions of the app, one for each store, and what differs between them.

#include <functional>

#include "core/containers.h"
#include "device/orvell_sdk.h"
#include "engine/component.h"

struct OrvellAuthInfo;

struct SDKUtils {
  static constexpr std::string_view YYB = "120001", ORVELL = "110001", APPSTORE = "210009",
                                    TAPTAP = OrvellSdk::TAPTAP_MEDIA;

  static bool IsOrvell();  // the publisher's own editions
  static bool IsYYB();
  static bool IsTapTap();
  static inline std::string_view AppIdentifier = "com.vantor.tfy";
  static Text CanPopupReview();  // the package of the store's app that takes reviews, absent without one

  // The credentials in the result of a login to the publisher's account; none when it failed.
  static Ref<OrvellAuthInfo> AuthInfo(const Text& data);
  // Ties the player's account to one of the publisher's, which he logs in to for it. He then starts anew.
  static void Bind();
  static void Bind(const Text& data);  // with the result of that login
};

// Joins the publisher's service to the session: what it reports of itself counts from here on.
class OrvellSDKManager : public Component {
 public:
  // Offers a gift that the player has redeemed in the store. `makeOrder` has it ordered, and then calls with the order.
  using MakeOrder = std::function<void(int32_t productId, std::function<void(const Text& order)> made)>;
  static void CheckiOSRedeem(MakeOrder makeOrder);
  void Created() override;
  COMPONENT(OrvellSDKManager, Component)

 private:
  void RedeemHandler(const Text& obj);
};

// Buttons, each on a node with a Button.
class LogoutBtn : public Component {
 public:
  void Created() override;
  COMPONENT(LogoutBtn, Component)
};
class OrvellHelpBtn : public Component {
 public:
  void Created() override;
  COMPONENT(OrvellHelpBtn, Component)
};
class OrvellUserCenterBtn : public Component {
 public:
  void Created() override;
  COMPONENT(OrvellUserCenterBtn, Component)
};
class AppReviewBtn : public Component {
 public:
  void Created() override;
  COMPONENT(AppReviewBtn, Component)
};
class TapTapBtn : public Component {  // the store's forum
 public:
  void Created() override;
  COMPONENT(TapTapBtn, Component)
};
