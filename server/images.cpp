// The images that players have put into the storage, and the market of their sprays. Photos pass the review at once,
// sprays after a few seconds, unless they are blank.

#include "account/records.h"
#include "core/to_number.h"
#include "server/object_store.h"
#include "server/rewards.h"
#include "sprays/records.h"
#include "sprays/spray_manager.h"

// The left half of each, from the top: # outline, o its colour, w white, r red.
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

static std::string SamplePicture(size_t number) {
  constexpr int kSide = 16, kRow = kSide / 2 + 1;
  auto shape = kShapes[number % std::size(kShapes)];
  Bitmap picture(kSide, kSide);
  for (int at = 0; at < static_cast<int>(shape.size()); ++at) {
    char mark = shape[at];
    if (mark == '.' || mark == ' ') continue;
    Pixel pixel = mark == '#'   ? Pixel(43, 33, 69)
                  : mark == 'w' ? Pixel(255, 255, 255)
                  : mark == 'r' ? Pixel(226, 69, 61)
                                : kTones[number % std::size(kTones)];
    picture.At(at % kRow, kSide - 2 - at / kRow) = picture.At(kSide - 1 - at % kRow, kSide - 2 - at / kRow) = pixel;
  }
  return picture.Png();
}

class SprayService : public Service {
 public:
  static constexpr int32_t kArtists = 10;  // of the sample players
  static constexpr int64_t kReviewMs = 3000;
  struct Kept {
    Map<Text, List<int32_t>> Fans;
    DESCRIBE(Kept, Fans)
  } kept;

  void Started() override {
    size_t number = 0;
    for (auto& name : Const::DEF_SPRAY) server->Store().Put(name, SamplePicture(number++));
    for (int32_t i = 0; i < kArtists; ++i) server->Store().Put(SampleName(i), SamplePicture(number++));
  }

  void Found(Player& player) override {
    for (auto& name : Const::DEF_SPRAY) player.AddImage(name, ImageType::Spray, ImageState::Pass, 0, 0);
    player.SprayFileName = Const::DEF_SELECT_SPRAY;
    int32_t artist = player.Id - LocalServer::kFirstSampleId;
    if (artist < 0 || artist >= kArtists) return;
    auto& image = *player.AddImage(SampleName(artist), ImageType::Spray, ImageState::Pass, 7 * (kArtists - artist), 0);
    image.ForSale = artist % 4 != 3, image.Price = Const::SPRAY_MIN_PRICE * (1 + artist * 3 % 10);
  }

  void Coming(Player& player) override {
    for (auto& [spray, indexes] : player.FindCollectionsByType(CollectionType::Spray))
      SprayManager::AddTo(player, spray);
  }
  void Entered(Player& player, bool) override { Review(player.Id); }
  void Review(int32_t playerId) { myReviews[playerId] = LocalServer::Now() + kReviewMs; }

  void Step() override {
    size_t place = 0;
    while (auto* id = myReviews.KeyAt(place)) {
      if (LocalServer::Now() < myReviews.at(*id)) continue;
      auto& player = server->GetPlayer(*id);
      myReviews.erase(player.Id);
      for (auto& image : player.GetImageList(ImageType::Spray))
        if (image->State == ImageState::Wait) Judge(player, *image);
    }
  }

  // As its author has it.
  Ref<ImageInfo> Original(const Text& name) const {
    for (auto& [id, player] : server->Players())
      if (auto image = player->GetImageInfo(name); image && image->PlayerId == id && image->State == ImageState::Pass)
        return image;
    Require(false, ErrCode::PLAYER_BUY_SPRAY_CLOSE);
    return {};
  }

  void Book(Player& player, int32_t push, PlayerItemType type, int32_t amount) const {
    auto msg = New<PlayerAwardItemMsg>();
    msg->AwardDict = {{type, amount}}, msg->SourceOperate = DCSourceOperate::Buy;
    server->PushTo(player.Id, push, msg);
  }
  void Charge(Player& player, PlayerItemType type, int32_t amount) const {
    Pay(player, type, amount, DCSourceOperate::Buy);
    Book(player, MsgType::PLAYER_COST, type, amount);
  }
  void Credit(Player& player, PlayerItemType type, int32_t amount) const {
    Give(player, {{static_cast<int32_t>(type), amount}}, DCSourceOperate::Buy);
    Book(player, MsgType::PLAYER_AWARD_ITEM, type, amount);
  }

 private:
  static Text SampleName(int32_t artist) { return Format("remote_spray_sample_{0}.png", artist); }

  static bool IsBlank(const Text& bytes) {
    try {
      auto picture = Bitmap::Decode(bytes);
      return std::none_of(picture.Data(), picture.Data() + picture.Width() * picture.Height(),
                          [](Pixel p) { return p.a; });
    } catch (const std::exception&) {
      return !bytes.IsAbsent();
    }
  }

  // Every second one that fails bars him for a day.
  void Judge(Player& player, ImageInfo& image) const {
    bool passes = !IsBlank(server->Store().Get(image.FileName));
    auto msg = New<PlayerSprayStateMsg>();
    msg->FileName = image.FileName, msg->State = image.State = passes ? ImageState::Pass : ImageState::Block;
    server->PushTo(player.Id, MsgType::PLAYER_SPRAY_STATE_CHANGE, msg);
    if (passes) return Credit(player, PlayerItemType::Money, image.Deposit);
    if (++player.SprayBlockTimes % 2 == 0) player.NextUploadSprayTime = LocalServer::Now() + Const::BLOCK_SPRAY_TIME;
  }

  Map<int32_t, int64_t> myReviews;  // when those of each player are due
};
SERVICE(SprayService)

static auto Showing(const Ref<ImageInfo>& image) {
  auto rep = New<PlayerImageResponse>();
  rep->ImageInfo = image;
  return rep;
}

static Ref<ResponseData> UploadImage(LocalServer& server, SprayService& sprays, Player& player, Call& call,
                                     const PlayerUploadImageRequest& req) {
  if (auto own = player.GetImageInfo(req.FileName); own && own->PlayerId == player.Id)
    return Showing(own);  // he asks again after a lost link
  Require(!req.FileName.empty());
  for (auto& [id, other] : server.Players()) Require(!other->GetImageInfo(req.FileName));
  Require(player.GetImageCount(req.ImageType, true) < Const::MAX_IMAGE.at(req.ImageType),
          ErrCode::PLAYER_IMAGE_OUT_OF_RANGE);
  bool spray = req.ImageType == ImageType::Spray;
  if (int64_t barred = player.NextUploadSprayTime - LocalServer::Now(); spray && barred > 0)
    return call.errCode = ErrCode::PLAYER_BLOCK_UPLOAD_SPRAY, Carrying<LongResponse>(barred);
  if (spray) sprays.Charge(player, PlayerItemType::Money, Const::SPRAY_DEPOSIT), sprays.Review(player.Id);
  auto image = player.AddImage(req.FileName, req.ImageType, spray ? ImageState::Wait : ImageState::Pass, 0,
                               spray ? Const::SPRAY_DEPOSIT : 0);
  image->Time = LocalServer::Now();
  return Showing(image);
}
ANSWER(PLAYER_UPLOAD_IMAGE, UploadImage)

static void DeleteImage(Player& player, const StringRequest& req) {
  auto image = player.GetImageInfo(req.Val);
  Require(!image || image->PlayerId > 0);  // those of the collection stay
  player.RemoveImage(req.Val);
}
ANSWER(PLAYER_DELETE_IMAGE, DeleteImage)

static ImageInfo& Passed(Player& player, const Text& name) {
  auto image = player.GetImageInfo(name);
  Require(image && image->ImageType == ImageType::Spray && image->State == ImageState::Pass,
          ErrCode::PLAYER_SPRAY_NOT_PASS);
  return *image;
}

static void ChangeSpray(Player& player, const StringRequest& req) {
  player.SetSprayFileName(Passed(player, req.Val).FileName);
}
ANSWER(PLAYER_CHANGE_SPRAY, ChangeSpray)

// ---- the market

static auto Wall(LocalServer& server) {
  auto rep = New<SprayListResponse>();
  for (auto& [id, player] : server.Players())
    for (auto& image : player->GetPasswdImageList(ImageType::Spray))
      if (image->PlayerId == id && !Const::DEF_SPRAY.contains(image->FileName)) rep->List.push_back(image);
  std::ranges::stable_sort(rep->List, std::greater(), [](auto& image) { return std::pair(image->Time, image->Like); });
  rep->List.resize(std::min(rep->List.Count(), Const::SPRAY_WALL_MAX));
  return rep;
}
ANSWER(PLAYER_SPRAY_WALL, Wall)

static void SetPrice(Player& player, const PlayerSprayPriceRequest& req) {
  auto& image = Passed(player, req.FileName);
  Require(image.PlayerId == player.Id && !Const::DEF_SPRAY.contains(req.FileName), ErrCode::PLAYER_BUY_SPRAY_CLOSE);
  Require(!req.ForSale || (req.Price >= Const::SPRAY_MIN_PRICE && req.Price <= Const::SPRAY_MAX_PRICE));
  if ((image.ForSale = req.ForSale)) image.Price = req.Price;
}
ANSWER(PLAYER_MODIFY_SPRAY_PRICE, SetPrice)

static void RequireRoom(const Player& player) {
  Require(player.GetImageCount(ImageType::Spray, false) < Const::MAX_OTHERS_SPARY, ErrCode::PLAYER_BUY_SPRAY_LIMIT);
}

static auto FetchSpray(SprayService& sprays, Player& player, const StringRequest& req) {
  Require(player.BuySprayHistory.contains(req.Val));
  RequireRoom(player);
  player.AddImage(New<ImageInfo>(*sprays.Original(req.Val)));
  return Showing(player.GetImageInfo(req.Val));
}
ANSWER(PLAYER_FETCH_SPRAY, FetchSpray)

static auto BuySpray(LocalServer& server, SprayService& sprays, Player& player, const IntStringRequest& req) {
  auto image = sprays.Original(req.Str);
  Require(image->ForSale && !player.HasBuySpray(req.Str), ErrCode::PLAYER_BUY_SPRAY_CLOSE);
  Require(image->Price == req.Int, ErrCode::PLAYER_SPRAY_PRICE_NEED_UPDATE);
  RequireRoom(player);
  sprays.Charge(player, PlayerItemType::Diamond, image->Price);
  sprays.Credit(server.GetPlayer(image->PlayerId), PlayerItemType::Diamond, image->Price);
  ++image->SellCount;
  server.PushTo(image->PlayerId, MsgType::PLAYER_SPRAY_SELL_ADDED, Carrying<StringMsg>(req.Str));
  player.AddImage(New<ImageInfo>(*image));
  player.AddBuySprayHistory(req.Str);
  return Showing(image);
}
ANSWER(PLAYER_BUY_SPRAY, BuySpray)

// Its author's id, and its name.
static void LikeSpray(LocalServer& server, SprayService& sprays, Player& player, const StringArrayRequest& req) {
  Require(req.List.size() == 2);
  auto& author = server.GetPlayer(ToNumber<int32_t>(req.List[0]).value_or(0));
  auto& image = Passed(author, req.List[1]);
  auto& fans = sprays.kept.Fans[image.FileName];
  Require(!fans.contains(player.Id), ErrCode::PLAYER_SPRAY_LIKE_TIME_ERROR);
  fans.push_back(player.Id);
  ++image.Like;
  server.PushTo(author.Id, MsgType::PLAYER_SPRAY_LIKE_ADDED, Carrying<StringMsg>(image.FileName));
}
ANSWER(PLAYER_LIKE_SPRAY, LikeSpray)
