#pragma once
// The publisher's accounts and payments. Each result is a JSON object whose values are texts. Its "status" is "1" on
// success.
//
//   OrvellSdk::Instance().Login([this](const Text& data) { ... });

#include <memory>

#include "core/callback.h"
#include "core/containers.h"
#include "core/event.h"
#include "engine/component.h"

// What the publisher's service knows of the device and of this build.
ENUM(PropEnum, channelType, game, mac, imei, osVer, terminInfo, media, exitGame, oaid)

struct OrvellEvent {
  Event<const Text&> PayEvent, LoginEvent, LogoutEvent, QuitEvent, BindIdcardEvent, DismissGMContractEvent, LocateEvent,
      RedeemEvent;
};

class OrvellSdk : public OrvellEvent {
 public:
  static constexpr std::string_view TAPTAP_MEDIA = "taptap";  // the media code of that store's edition

  using Handler = Callback<void(const Text& data)>;
  static OrvellSdk& Instance();
  static void Replace(std::unique_ptr<OrvellSdk> sdk);  // by a scripted one, or none for the real one
  virtual ~OrvellSdk() = default;

  virtual void Init() = 0;
  // A handler may be called before the call returns.
  virtual void Login(Handler loginEvent) = 0;
  virtual void Pay(const Text& data, Handler payEvent) = 0;
  virtual void Logout() = 0;  // LogoutEvent tells when it is done
  virtual void Quit(Handler quitEvent) = 0;
  virtual void QQLogin(Handler) {}
  virtual void WxLogin(Handler) {}
  virtual void AccountCenter() = 0;
  virtual void SwitchAccount() = 0;
  virtual void Helper(const Text& level, const Text& name, const Text& zone) = 0;  // absent where nobody is logged in
  virtual void ShowHelpPage() = 0;
  virtual Text GetPhoneBindMessage() { return {}; }
  virtual void CreateRoleReport(const Text&) {}
  virtual void LevelUpReport(const Text&) {}
  virtual void LoginReport(const Text&) {}
  virtual void EventReport(const Text&, const Text&, const Text&) {}
  virtual Text GetProperties(PropEnum prop) = 0;
  virtual void ShowStoreReview() {}
  virtual void Redeem(const Text&) {}
  virtual void ChangeScreen() = 0;
};

// Where the publisher's service is absent: each device is an account of its own, and purchases can only be tried.
class OrvellSdkDefault : public OrvellSdk {
 public:
  void Init() override {}
  void Login(Handler loginEvent) override;
  void Pay(const Text& data, Handler payEvent) override;
  void Logout() override;
  void Quit(Handler quitEvent) override;
  void QQLogin(Handler loginEvent) override;
  void WxLogin(Handler loginEvent) override;
  void AccountCenter() override;
  void SwitchAccount() override {}
  void Helper(const Text&, const Text&, const Text&) override;
  void ShowHelpPage() override {}
  Text GetPhoneBindMessage() override { return Empty; }
  Text GetProperties(PropEnum prop) override;
  void ChangeScreen() override {}
};

// Hears the results of the publisher's service, which it sends to the node "OrvellSdk".
class OrvellSdkCallBack : public Component {
 public:
  static void Init();  // makes that node, before the service is started
  void LoginCallBack(const Text& data);
  void PayCallBack(const Text& data);
  void LogoutCallBack(const Text& data);
  void QuitCallBack(const Text& data);
  void BindIdCallBack(const Text& data);
  void DisMisGMContractCallBack(const Text& data);
  void DidLocateUserCallBack(const Text& data);
  void RedeemCallBack(const Text& data);
  MESSAGES(LoginCallBack, PayCallBack, LogoutCallBack, QuitCallBack, BindIdCallBack, DisMisGMContractCallBack,
           DidLocateUserCallBack, RedeemCallBack)
  COMPONENT(OrvellSdkCallBack, Component)
};

struct PayUtils {
  static void PayOrvell(int32_t productId);  // buys a product for real money; in shop/shop_requests.cpp
  static Text DeviceData();                  // what orders and logins tell of the device, as JSON
};
