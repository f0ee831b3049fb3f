#include "server/images.h"

#include "account/records.h"
#include "engine/draw/bitmap.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/source_operate.h"
#include "server/object_store.h"
#include "server/rewards.h"
#include "sprays/spray_manager.h"

SERVICE(SprayService)

using Source = DCSourceOperate;

static constexpr int32_t kArtists = 10;  // the first sample players, who have each drawn a spray

// ---- the sample's pictures

// The left half of each picture, from the top; the right half mirrors it. ColorOf tells what the marks are.
static constexpr std::string_view kShapes[] = {
    ".....### ...##ooo ..#ooooo .#oooooo #ooooooo #ooww#oo #oow##oo #oow##oo #ooooooo #rrooooo #oo#oooo #ooo#### "
    ".#ooo#rr ..##oo## ....####",
    "........ ..####.. .#oooo#. #owwooo# #owooooo #ooooooo #ooooooo .#oooooo ..#ooooo ...#oooo ....#ooo .....#oo "
    "......#o .......#",
    ".....### ...##ooo ..#ooooo .#oooooo .#owwwoo .#ow##oo .#ow##oo .#oooooo .#oooooo .#oooo#r .#ooooo# .#oooooo "
    ".#o#oo#o .##.##.#",
    ".##..... #oo#.... #oro#### #ooooooo #ooooooo #oow#ooo #oo##ooo #ooooowr ##oooww# #ooow#w# .#oww##w ..#wwwww "
    "...#####",
    ".......# ......#o ......#o .....#oo ######oo #ooooooo .#oooo#o ..#ooo#o ...#oooo ...#ooor ..#ooooo ..#ooo## "
    ".#oo##.. .###....",
    ".....### ...##oow ..#wooww .#wwwooo #owwwooo #oowooww #oooowww .####### ...#wwww ...#wwww ...#wwww ...#wwww "
    "....####",
};
static constexpr Pixel kTones[] = {{255, 210, 62},  {255, 110, 150}, {110, 200, 255}, {255, 160, 70},
                                   {150, 225, 110}, {170, 130, 245}, {240, 80, 70}};

// Colours the marks of kShapes: # is the outline, w white, r red, and o the picture's own colour.
static Pixel ColorOf(char mark, Pixel ownColor) {
  if (mark == '#') return Pixel(43, 33, 69);
  if (mark == 'w') return Pixel(255, 255, 255);
  return mark == 'r' ? Pixel(226, 69, 61) : ownColor;
}

// Returns a PNG file. The shape has two rows less than the picture, of which one stays free above it and one below.
static std::string SamplePicture(size_t number) {
  constexpr int kSide = 16;
  constexpr int kTextPerRow = kSide / 2 + 1;  // half a row of marks, and the blank behind it
  auto shape = kShapes[number % std::size(kShapes)];
  Bitmap picture(kSide, kSide);
  for (int i = 0; i < static_cast<int>(shape.size()); ++i) {
    if (shape[i] == '.' || shape[i] == ' ') continue;
    Pixel color = ColorOf(shape[i], kTones[number % std::size(kTones)]);
    int x = i % kTextPerRow;
    int y = kSide - 2 - i / kTextPerRow;  // counted from the bottom
    picture.At(x, y) = color;
    picture.At(kSide - 1 - x, y) = color;  // The right half mirrors the left one.
  }
  return picture.Png();
}

static Text SampleName(int32_t artist) { return Format("remote_spray_sample_{0}.png", artist); }

// The sprays that everybody has, and nobody has drawn.
static void AddDefaults(Player& player) {
  for (auto& name : Const::DEF_SPRAY)
    player.AddImage(name, ImageType::Spray, ImageState::Pass, /*like=*/0, /*deposit=*/0)->PlayerId = 0;
}

// ---- images and their review

Ref<ImageInfo> AddUpload(Player& player, const Text& name, ImageType type, ImageState state) {
  auto image = player.AddImage(name, type, state, /*like=*/0, /*deposit=*/0);
  image->Time = LocalServer::Now();
  image->ScoreFactor = 1;  // Its place on the wall is neither raised nor lowered.
  return image;
}

void SprayService::Started() {
  List<Text> samples(Const::DEF_SPRAY.begin(), Const::DEF_SPRAY.end());
  for (int32_t i = 0; i < kArtists; ++i) samples.push_back(SampleName(i));
  for (size_t i = 0; i < samples.size(); ++i) server->Storage().Put(samples[i], SamplePicture(i));

  // An early version saved images without a score factor, with which they never come up on the wall.
  // `AllCount` notes that these have got theirs, which happens below.
  bool needFactors = !std::exchange(saved.AllCount, true);
  for (auto& entry : server->Players()) {
    auto& player = server->GetPlayerToChange(entry.first);
    AddDefaults(player);  // There may be new ones since he was created.
    for (auto& image : player.GetAllImages())
      if (needFactors && image->ScoreFactor == 0) image->ScoreFactor = 1;
  }
}

void SprayService::PlayerCreated(Player& player) {
  AddDefaults(player);
  player.SprayFileName = Const::DEF_SELECT_SPRAY;
  int32_t artist = player.Id - LocalServer::kFirstSampleId;
  if (artist < 0 || artist >= kArtists) return;
  constexpr int64_t kAge = 3 * 86'400'000;  // Newer sprays stand first on the wall: what real players draw.
  auto& image = *AddUpload(player, SampleName(artist), ImageType::Spray, ImageState::Pass);
  image.Time -= kAge;
  // The samples differ in likes and price, and some aren't for sale.
  image.Like = 7 * (kArtists - artist);
  image.ForSale = artist % 4 != 3;
  image.Price = Const::SPRAY_MIN_PRICE * (1 + artist * 3 % 10);
}

// Sprays that the player owns as items are images of his, too.
void SprayService::PlayerConnecting(Player& player) {
  for (auto& [spray, indexes] : player.FindCollectionsByType(CollectionType::Spray)) SprayManager::AddTo(player, spray);
}

void SprayService::Review(int32_t playerId) {
  constexpr int64_t kReviewTime = 3000;
  myReviews[playerId] = LocalServer::Now() + kReviewTime;
}

// A file that can't be read as an image counts as blank. A missing one doesn't: it was there when the player added the
// image, so that the server must have lost it.
static bool IsBlank(const Text& file) {
  try {
    constexpr int kLongestSide = 1024;  // A small file can hold a picture that takes seconds to read.
    auto picture = Bitmap::Decode(file, kLongestSide);
    auto isVisible = [](Pixel pixel) { return pixel.a > 0; };
    return std::none_of(picture.Data(), picture.Data() + picture.Width() * picture.Height(), isVisible);
  } catch (const std::exception&) {
    return !file.IsAbsent();
  }
}

void SprayService::Step() {
  for (auto& [playerId, due] : Map(myReviews)) {  // a copy, as entries are erased
    if (LocalServer::Now() < due) continue;
    myReviews.erase(playerId);
    for (auto& image : server->GetPlayerToChange(playerId).GetAllImages()) {
      if (image->State != ImageState::Wait) continue;
      // Only a blank image is refused here. What else is wrong with one is for the staff.
      bool isBlank = IsBlank(server->Storage().Get(image->FileName));
      Decide(*image, isBlank ? ImageState::Block : ImageState::Pass);
    }
  }
}

void SprayService::Decide(const ImageInfo& image, ImageState verdict) const {
  if (image.State == verdict) return;
  const bool isFirstVerdict = image.State == ImageState::Wait;  // asked now, as the loop changes `image`, too
  auto msg = New<PlayerSprayStateMsg>();
  msg->FileName = image.FileName;
  msg->State = verdict;
  for (auto& [id, player] : server->Players()) {
    auto held = player->GetImageInfo(image.FileName);
    if (!held || held->PlayerId != image.PlayerId) continue;
    server->GetPlayerToChange(id).ChangeImageState(image.FileName, verdict);
    server->PushTo(id, MsgType::PLAYER_SPRAY_STATE_CHANGE, msg);
  }

  if (image.ImageType != ImageType::Spray) return;  // Only sprays have a deposit, and can bar their author.
  auto& author = server->GetPlayerToChange(image.PlayerId);
  if (isFirstVerdict && verdict == ImageState::Pass && image.Deposit > 0)
    Credit(author, PlayerItemType::Money, image.Deposit, Source::SprayDepositBack);
  if (verdict != ImageState::Block) return;
  // Every second spray that is blocked bars its author from new ones for a day.
  ++author.SprayBlockTimes;
  if (author.SprayBlockTimes % 2 == 0) author.NextUploadSprayTime = LocalServer::Now() + Const::BLOCK_SPRAY_TIME;
}

// Has the player's client book what the server has booked: `msgType` says whether the amount is taken or given.
static void PushAmount(LocalServer& server, const Player& player, int32_t msgType, PlayerItemType type, int32_t amount,
                       Source source) {
  auto msg = New<PlayerAwardItemMsg>();
  msg->AwardDict = {{type, amount}};
  msg->SourceOperate = source;
  server.PushTo(player.Id, msgType, msg);
}

void SprayService::Charge(Player& player, PlayerItemType type, int32_t amount, Source source) const {
  TakeCurrency(player, type, amount, source);
  PushAmount(*server, player, MsgType::PLAYER_COST, type, amount, source);
}

void SprayService::Credit(Player& player, PlayerItemType type, int32_t amount, Source source) const {
  Give(player, {{static_cast<int32_t>(type), amount}}, source);
  PushAmount(*server, player, MsgType::PLAYER_AWARD_ITEM, type, amount, source);
}

// ---- finding images

Ref<ImageInfo> FindUpload(LocalServer& server, const Text& name, int32_t authorId) {
  Ref<ImageInfo> found;
  for (auto& [id, player] : server.Players()) {
    auto image = player->GetImageInfo(name);
    if (!image || image->PlayerId != authorId) continue;
    if (!found || id == authorId) found = server.GetPlayerToChange(id).GetImageInfo(name);
  }
  return found;
}

List<Ref<ImageInfo>> SpraysOf(LocalServer& server, const Player& player) {
  auto sprays = player.GetPasswdImageList(ImageType::Spray);  // those that have passed the review
  // Of a bought spray the player has an old copy. Its author's record has the present likes and price.
  for (auto& spray : sprays) {
    auto author = spray->PlayerId == player.Id ? nullptr : server.FindPlayer(spray->PlayerId);
    if (!author) continue;
    auto original = author->GetImageInfo(spray->FileName);
    if (!original) {  // Its author has deleted it, so that nobody can buy it any more.
      original = New<ImageInfo>(*spray);
      original->ForSale = false;
    }
    spray = original;
  }
  return sprays;
}

Ref<PlayerImageResponse> ImageReply(const Ref<ImageInfo>& image) {
  auto rep = New<PlayerImageResponse>();
  rep->ImageInfo = image;
  return rep;
}

ImageInfo& RequirePassedSpray(Player& player, const Text& name) {
  auto image = player.GetImageInfo(name);
  Require(image && image->ImageType == ImageType::Spray && image->State == ImageState::Pass,
          ErrCode::PLAYER_SPRAY_NOT_PASS);
  return *image;
}

// ---- requests

// The client has put the image into the storage under this name, and now adds it to its player's images.
static Ref<ResponseData> UploadImage(LocalServer& server, SprayService& sprays, Player& player, Call& call,
                                     const PlayerUploadImageRequest& req) {
  auto own = player.GetImageInfo(req.FileName);
  if (own && own->PlayerId == player.Id) return ImageReply(own);  // The player asks again after a lost link.
  // Who has an image can also delete its file. So it must be what this player has put into the storage, and have a name
  // that only images have: a recording of a match might yet come there under any other one.
  constexpr size_t kLongestName = 100;
  Require(req.FileName.starts_with("remote_") && req.FileName.size() <= kLongestName);
  Require(server.Storage().HasUpload(player.Id, req.FileName));
  for (auto& [id, other] : server.Players()) Require(!other->GetImageInfo(req.FileName));
  Require(player.GetImageCount(req.ImageType, /*isSelfDraw=*/true) < Const::MAX_IMAGE.at(req.ImageType),
          ErrCode::PLAYER_IMAGE_OUT_OF_RANGE);

  bool isSpray = req.ImageType == ImageType::Spray;
  int64_t barredFor = player.NextUploadSprayTime - LocalServer::Now();  // in ms
  if (isSpray && barredFor > 0) {
    constexpr int64_t kHour = 3'600'000;  // in ms
    call.errCode = ErrCode::PLAYER_BLOCK_UPLOAD_SPRAY;
    // The client tells the time in hours, with all decimals. So it gets whole hours, rounded up.
    return WithValue<LongResponse>((barredFor + kHour - 1) / kHour * kHour);
  }

  if (isSpray) sprays.Charge(player, PlayerItemType::Money, Const::SPRAY_DEPOSIT, Source::SprayDeposit);
  server.Storage().KeepUpload(req.FileName);
  auto image = AddUpload(player, req.FileName, req.ImageType, ImageState::Wait);
  if (isSpray) image->Deposit = Const::SPRAY_DEPOSIT;
  sprays.Review(player.Id);
  return ImageReply(image);
}
ANSWER(PLAYER_UPLOAD_IMAGE, UploadImage)

static void DeleteImage(LocalServer& server, SprayService& sprays, Player& player, const StringRequest& req) {
  auto image = player.GetImageInfo(req.Val);
  if (!image) return;            // The player asks again after a lost link.
  Require(image->PlayerId > 0);  // The sprays that everybody has stay.
  // Only a verdict can cost the player his deposit, and now there will be none.
  if (image->State == ImageState::Wait && image->PlayerId == player.Id && image->Deposit > 0)
    sprays.Credit(player, PlayerItemType::Money, image->Deposit, Source::SprayDepositBack);
  player.RemoveImage(req.Val);
  auto holds = [&](auto& other) { return bool(other.second->GetImageInfo(req.Val)); };
  if (std::ranges::none_of(server.Players(), holds)) server.Storage().Remove(req.Val);
}
ANSWER(PLAYER_DELETE_IMAGE, DeleteImage)

static void ChangeSpray(Player& player, const StringRequest& req) {
  player.SetSprayFileName(RequirePassedSpray(player, req.Val).FileName);
}
ANSWER(PLAYER_CHANGE_SPRAY, ChangeSpray)
