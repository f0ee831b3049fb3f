#pragma once
// The editions of the app, one for each store, and what differs between them.

#include <functional>

#include "account/orvell_sdk.h"
#include "core/containers.h"
#include "engine/component.h"

struct OrvellAuthInfo;

struct SDKUtils {
  static constexpr std::string_view YYB = "120001", ORVELL = "110001", APPSTORE = "210009",
                                    TAPTAP = OrvellSdk::TAPTAP_MEDIA;

  static bool IsOrvell();  // the publisher's own editions
  static bool IsYYB();
  static bool IsTapTap();
  // Opens that store's app at the reviews of the game, which is also where it can be updated.
  static constexpr const char* kTapTapApp = "taptap://taptap.com/app?tab_name=review";
  static inline std::string_view AppIdentifier = "com.vantor.tfy";
  static Text CanPopupReview();  // package name of the store's app that takes reviews; absent if there is none

  // The credentials in the result of a login to the publisher's account; null if that login failed.
  static Ref<OrvellAuthInfo> AuthInfo(const Text& data);
  static bool HasPublishersAccount();  // whether the player has logged in by one; false while that isn't known
  // Ties the player's account to one of the publisher's accounts: the player logs in to that one, and afterwards is
  // logged out of the game, so that he comes back by the new way.
  static void Bind();
  static void Bind(const Text& data);  // The second half of it: `data` is the result of the publisher's login.
};

// Starts the publisher's service, and follows what it reports without being asked: logouts, verified identities and
// redeemed gifts.
class OrvellSDKManager : public Component {
 public:
  // If the player has redeemed a gift in the store, asks him whether this account shall have it. `makeOrder` asks the
  // player server for an order of that product, and calls `made` with it.
  using MakeOrder = std::function<void(int32_t productId, std::function<void(const Text& order)> made)>;
  static void CheckiOSRedeem(MakeOrder makeOrder);
  void Created() override;
  COMPONENT(OrvellSDKManager, Component)

 private:
  void RedeemHandler(const Text& obj);
};
