#include "sprays/share_manager.h"

#include "account/me.h"
#include "account/sdk_utils.h"
#include "analytics/records.h"
#include "collection/collection_manager.h"
#include "core/random_utils.h"
#include "core/string_util.h"
#include "core/to_number.h"
#include "device/permissions.h"
#include "engine/register_component.h"
#include "events/celebration_manager.h"
#include "events/event_requests.h"
#include "net/my_event_manager.h"
#include "protocol/req_type.h"
#include "sprays/screens/share_panels.h"
#include "startup/channel_manager.h"

REGISTER_COMPONENT(ShareManager)

void ShareManager::Created() {
  MyEventManager::OnShareSuccess.Add(this, &ShareManager::ShareSuccessHandler);
  MyEventManager::OnShareSuccess.Add(this, &ShareManager::ShareSuccessHandler_Cel);
  if (MeManager::MainPlayer()) PlayerUpdateHandler();
  MeManager::Instance()->OnPlayerUpdate.Add(this, &ShareManager::PlayerUpdateHandler);
}

// When the player gets a hero, a window offers to share that.
void ShareManager::PlayerUpdateHandler() {
  Me().OnCollectionActive.Add(this, [](Player&, int32_t, const CollectionInfo& info, int32_t) {
    if (info.CollectionType != CollectionType::Character || !WindowManager::Instance()) return;
    WindowManager::Queue<ShareHeroPanel>(OrderedPopupPriority::Low,
                                         [id = info.Id](ShareHeroPanel& panel) { panel.InitShareCharacter(id); });
  });
}

Ref<Texture> ShareManager::GetQRCode(ShareType shareType) {
  using enum ShareType;
  static const Map<ShareType, Text> myQRCodeDict = {{Football, "Share/qrcode_football"},
                                                    {Hero, "Share/qrcode_hero"},
                                                    {MVP, "Share/qrcode_mvp"},
                                                    {Record, "Share/qrcode_mvp"},
                                                    {Spray, "Share/qrcode_spray"}};
  auto* path = myQRCodeDict.Find(shareType);
  return path ? ResourceManager::LoadTexture(*path) : nullptr;
}

// ---- out

void ShareManager::ShareGame(const Text& channel) {
  Text base = Format("Share/game{0}", RandomUtils::Range(1, 6));  // one of five posters
  LogUtils::Debug("Share:{}", base);
  auto encoded = [](const Text& path) {
    auto bytes = ResourceManager::LoadTexture(path)->Read().Jpeg();
    ResourceManager::UnloadTexture(path);
    return bytes;
  };
  auto image = encoded(base + (SDKUtils::IsOrvell() ? "" : "_noqrcode")), thumb = encoded(base + "_thumb");
  LogUtils::Debug("asset:{},{}", image.size(), thumb.size());
  ShareImage(channel, image, thumb, ShareType::Game, kNoDetail);
}

void ShareManager::ShareURL(const Text& channel) {
  DeviceManager::Instance().ShareURL(channel, LanguageManager::GetText("share_title"),
                                     LanguageManager::GetText("share_desc"), ChannelManager::UpdateUrl(),
                                     NameOf(ShareType::Game), {this, &ShareManager::ShareHandler});
}

void ShareManager::ShareImage(const Text& channel, std::string_view image, std::string_view thumbData,
                              ShareType shareType, const Text& data, DeviceManager::ResultCallback callback) {
  auto answered = [=, this](const Text& usedChannel, int32_t errCode, const Text& echo) {
    callback(usedChannel, errCode, echo);
    ShareHandler(usedChannel, errCode, echo);
  };
  DeviceManager::Instance().ShareImage(channel, image, thumbData, std::string(NameOf(shareType)) + ':' + data,
                                       {this, answered});
}

// ---- and back

void ShareManager::ShareHandler(const Text& channel, int32_t errCode, const Text& data) {
  LogUtils::Debug("ShareHandler:{}, {}, {}", channel, errCode, data);
  if (errCode == DeviceErrorCode::PERMISSION_DENY || errCode == DeviceErrorCode::PERMISSION_SHOW_REASON)
    return ExplainMissingPermission("share", errCode == DeviceErrorCode::PERMISSION_SHOW_REASON);
  if (errCode != DeviceErrorCode::NONE || data.empty()) return;  // Mostly the player has changed his mind.
  // The kind and its data, as ShareImage has sent them. ShareURL sends the kind alone.
  auto parts = StringUtil::ExplodeString(data, ":");
  auto kind = ValueOf<ShareType>(parts[0]);
  if (!kind) return LogUtils::Error("ShareHandler: no kind of share: {}", parts[0]);
  MyEventManager::OnShareSuccess(channel, *kind, parts.HasIndex(1) ? parts[1] : Text(Empty));
}

void ShareManager::ShareSuccessHandler(const Text& shareChannel, ShareType shareType, const Text& data) {
  OperPlayerDCOperateShare::DoOperation(shareType, shareChannel, data);
  // While the player was in the other app, the link may have broken. Then these two are sent again.
  if (shareType == ShareType::Game) OperPlayerGetShareGameReward::DoOperation({}, /*retryOnce=*/true);
  if (auto hero = ToNumber<int32_t>(data); hero && shareType == ShareType::Hero)
    OperPlayerGetShareReward::DoOperation(GiftType::ShareHeroGift, ToText(*hero), /*callback=*/{}, /*retryOnce=*/true);
}

// Reports the share to the events that reward sharing. They want the game to be shared with everybody, but heroes,
// sprays and honours with a friend.
void ShareManager::ShareSuccessHandler_Cel(const Text& shareChannel, ShareType shareType, const Text& data) {
  using enum ShareType;
  bool isForAll = shareChannel == ShareChannel::WX_TIMELINE || shareChannel == ShareChannel::QZONE;
  bool isForFriend = shareChannel == ShareChannel::WX_SESSSION || shareChannel == ShareChannel::QQFRIEND;
  if (shareType == Game && !isForAll) return;
  if ((shareType == Hero || shareType == Spray || shareType == MVP) && !isForFriend) return;
  // `data` is the id of a shared hero. Of other things the server isn't told which was shared.
  int32_t param = shareType == Hero ? ToNumber<int32_t>(data).value_or(0) : 0;
  if (shareType == Hero && param < 1) {
    return LogUtils::Error("CelebrationShareController.OnShareSuccess() data is invalid. shareType: {}, data: {}",
                           NameOf(shareType), data);
  }
  for (auto& event : CelebrationManager::FindActiveCelebrations(Celebration_Common::Now(), CelebrationType::Share))
    OperPlayerGetShareRewardCele::ShareSuccess(event->ID, shareType, param);
}

// ---- requests

// Tells the server of each share. It counts them; the rewards for sharing have requests of their own.
void OperPlayerDCOperateShare::DoOperation(ShareType operate, const Text& shareChannel, const Text& shareData,
                                           Callback<void()> callback) {
  auto req = New<PlayerDCOperateShareRequest>();
  req->ShareType = operate;
  req->ShareChannel = shareChannel;
  req->Data = shareData;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_DC_OPERATE_SHARE, req, IgnoreError, callback);
}

void OperPlayerGetShareGameReward::DoOperation(Callback<void()> callback, bool retryOnce) {
  auto taken = [=] {
    Me().SetShare();  // The player has had this reward, which is given only once.
    callback();
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_SHARE_GAME_REWARD, {}, IgnoreError, taken, retryOnce);
}

void OperPlayerGetShareReward::DoOperation(GiftType giftType, const Text& key, Callback<void()> callback,
                                           bool retryOnce) {
  auto req = New<StringArrayRequest>();
  req->List = {Text(NameOf(giftType)), key};
  auto taken = [=] {
    Me().SetShare(Player::GetShareKey(giftType, key));  // notes that the player has had this gift
    callback();
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_SHARE_REWARD, req, IgnoreError, taken, retryOnce);
}
