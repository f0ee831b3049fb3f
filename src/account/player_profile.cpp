// Name, icon, images, emotions, and the child protection's code.

#include "account/me.h"
#include "account/player.h"
#include "account/player_requests.h"
#include "core/json_utils.h"
#include "core/key_value_store.h"
#include "protocol/const.h"
#include "sprays/oss_manager.h"
#include "sprays/records.h"
#include "sprays/spray_requests.h"

// A reconnect may bring a new record before the reply to a request comes. So the replies change `Me()`, never `this`.

void Player::ChangeName(const Text& name, Callback<void()> success, Callback<void(int32_t errCode)> error) {
  auto changed = [success] {
    Me().OnNameChanged();
    success();
  };
  OperPlayerChangeName::DoOperation(name, changed, error);
}
void Player::ChangeGender(GenderType gender) {
  OperPlayerChangeGender::DoOperation(gender, [] { Me().OnGenderChanged(); });
}
void Player::ChangeIcon(const Text& icon) { OperPlayerChangeIcon::DoOperation(icon); }
void Player::ChangeSpray(const Text& fileName) { OperPlayerChangeSpray::DoOperation(fileName); }
void Player::DeleteImage(const Text& fileName) { OperPlayerDeleteImage::DoOperation(fileName); }

// ---- uploaded and bought images

// `deposit` is the gold that the author gets back if the image passes the review. Whoever adds an upload sets its Time.
Ref<ImageInfo> Player::AddImage(const Text& fileName, ImageType type, ImageState state, int32_t like, int32_t deposit) {
  auto image = New<ImageInfo>();
  image->FileName = fileName;
  image->ImageType = type;
  image->State = state;
  image->PlayerId = Id;
  image->Like = like;
  image->Deposit = deposit;
  AddImage(image);
  return image;
}
void Player::AddImage(const Ref<ImageInfo>& image) {
  ImageURLDict[image->FileName] = image;
  OnRemoteImageUpdate();
}

// The player's newest photo or spray takes the place of one that is gone or blocked. Without another photo, his icon is
// the last of the heads that come with the client. Their files are numbered by the last three digits of their ids.
// The server does the same in its own record, so nothing is sent.
static void StopUsing(Player& player, const Text& fileName) {
  auto latest = [&](ImageType type, const Text& fallback) {
    auto images = player.GetPasswdImageList(type);
    // Not by their order, which can differ between client and server.
    auto newest = std::ranges::max_element(images, {}, [](auto& it) { return std::tuple(it->Time, it->FileName); });
    return newest == images.end() ? fallback : (*newest)->FileName;
  };
  if (player.Icon == fileName)
    player.SetIcon(latest(ImageType::Photo, "PlayerIcon/pi" + std::to_string(Const::DEF_PLAYER_ICON.back() % 1000)));
  else if (player.SprayFileName == fileName)
    player.SetSprayFileName(latest(ImageType::Spray, ""));
}

void Player::RemoveImage(const Text& fileName) {
  ImageURLDict.erase(fileName);
  OnRemoteImageUpdate();
  StopUsing(*this, fileName);
}

bool Player::ChangeImageState(const Text& fileName, ImageState state) {
  auto image = GetImageInfo(fileName);
  if (!image) return false;
  image->State = state;
  OnRemoteImageUpdate();
  if (state == ImageState::Block) StopUsing(*this, fileName);
  return true;
}

template <class F>
static List<Ref<ImageInfo>> ImagesWhere(const Map<Text, Ref<ImageInfo>>& images, F&& fits) {
  List<Ref<ImageInfo>> found = Empty;
  for (auto& [name, image] : images)
    if (image && fits(*image)) found.push_back(image);
  return found;
}
List<Ref<ImageInfo>> Player::GetAllImages() const {
  return ImagesWhere(ImageURLDict, [](auto&) { return true; });
}
List<Ref<ImageInfo>> Player::GetImageList(ImageType type) const {
  return ImagesWhere(ImageURLDict, [&](auto& image) { return image.ImageType == type; });
}
List<Ref<ImageInfo>> Player::GetPasswdImageList(ImageType type) const {
  return ImagesWhere(ImageURLDict, [&](auto& i) { return i.ImageType == type && i.State == ImageState::Pass; });
}
// An image's PlayerId names who drew it: a bought one has another player's.
int32_t Player::GetImageCount(ImageType type, bool isSelfDraw) const {
  return ImagesWhere(ImageURLDict, [&](auto& i) { return i.ImageType == type && (i.PlayerId == Id) == isSelfDraw; })
      .Count();
}

// Notes a purchase, so that the player can't buy the same spray again after he has deleted it (HasBuySpray).
void Player::AddBuySprayHistory(const Text& fileName) {
  constexpr int kKept = 100;
  if (!BuySprayHistory.contains(fileName)) BuySprayHistory.push_back(fileName);
  // The oldest go, but not those that the player still has. If these are too many, the list stays longer.
  for (size_t i = 0; i < BuySprayHistory.size() && BuySprayHistory.Count() > kKept;) {
    if (ImageURLDict.contains(BuySprayHistory[i]))
      ++i;
    else
      BuySprayHistory.RemoveAt(i);
  }
}
bool Player::HasBuySpray(const Text& fileName) const {
  return BuySprayHistory.contains(fileName) || ImageURLDict.contains(fileName);
}

// ---- emotions

// Puts an emotion into a slot; 0 empties it. False if there is no such slot, or the player hasn't got the emotion.
bool Player::SetCommonEmotion(int32_t index, int32_t emotionId) {
  if (!CommonEmotions.HasIndex(index) || emotionId < 0) return false;
  if (emotionId > 0) {
    if (!ExistCollection(emotionId)) return false;
    // An emotion can stand in one slot only, so it leaves its old one.
    std::replace(CommonEmotions.begin(), CommonEmotions.end(), emotionId, 0);
  }
  CommonEmotions[index] = emotionId;
  return true;
}
bool Player::SwitchCommonEmotion(int32_t index1, int32_t index2) {
  if (!CommonEmotions.HasIndex(index1) || !CommonEmotions.HasIndex(index2)) return false;
  std::swap(CommonEmotions[index1], CommonEmotions[index2]);
  return true;
}

static constexpr std::string_view kEmojiKey = "player_common_emoji";

// The player has used this emoji or toy: it comes first among those used last.
void Player::NotifyCommonEmoji(int32_t emojiId) {
  if (!CommonEmojiIds.empty() && CommonEmojiIds[0] == emojiId) return;
  CommonEmojiIds.Remove(emojiId);
  CommonEmojiIds.insert(CommonEmojiIds.begin(), emojiId);
  OnCommonEmojiUpdate();
  SaveCommonEmoji();
}
void Player::SaveCommonEmoji() const { KeyValueStore::SetText(kEmojiKey, JsonUtils::ToJson(CommonEmojiIds)); }
// The list is kept on the device, not in his record, so it may name what this player doesn't own.
void Player::LoadCommonEmoji() {
  CommonEmojiIds = Empty;
  for (int32_t id : ParseInfo<List<int32_t>>(KeyValueStore::GetText(kEmojiKey)))
    if (ExistCollection(id)) CommonEmojiIds.push_back(id);
}

// `errCode` tells why the player may not play on; 0 lifts the limit.
void Player::ChildProtect(int32_t errCode) {
  CPErrCode = errCode;
  OnChildProtect(errCode);
}
