// The images that players have put into the storage, and the market of their sprays. They pass the review after a few
// seconds, unless they are blank.

#include "server/images.h"

#include "account/records.h"
#include "core/to_number.h"
#include "server/object_store.h"
#include "server/rewards.h"
#include "sprays/spray_manager.h"
#include "sprays/spray_score.h"

using Source = DCSourceOperate;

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

Ref<ImageInfo> AddUpload(Player& player, const Text& name, ImageType type, ImageState state) {
  auto image = player.AddImage(name, type, state, 0, 0);
  image->Time = LocalServer::Now();
  image->ScoreFactor = 1;
  return image;
}

class SprayService : public Service {
 public:
  static constexpr int32_t kArtists = 10;  // of the sample players
  static constexpr int64_t kReviewMs = 3000;
  struct Saved {
    SavedMap<Text, List<int32_t>> Fans;
    bool AllCount = false;  // images had no score factor once
    DESCRIBE(Saved, Fans, AllCount)
  } saved;

  void Started() override {
    size_t number = 0;
    for (auto& name : Const::DEF_SPRAY) server->Storage().Put(name, SamplePicture(number++));
    for (int32_t i = 0; i < kArtists; ++i) server->Storage().Put(SampleName(i), SamplePicture(number++));
    bool allCount = std::exchange(saved.AllCount, true);
    for (auto& entry : server->Players()) {
      auto& player = server->GetPlayer(entry.first);
      AddDefaults(player);
      for (auto& image : player.GetAllImages())
        if (!allCount && image->ScoreFactor == 0) image->ScoreFactor = 1;
    }
  }

  void PlayerCreated(Player& player) override {
    AddDefaults(player);
    player.SprayFileName = Const::DEF_SELECT_SPRAY;
    int32_t artist = player.Id - LocalServer::kFirstSampleId;
    if (artist < 0 || artist >= kArtists) return;
    constexpr int64_t kAge = 3 * 86'400'000;  // what a player draws comes before them
    auto& image = *AddUpload(player, SampleName(artist), ImageType::Spray, ImageState::Pass);
    image.Time -= kAge;
    image.Like = 7 * (kArtists - artist);
    image.ForSale = artist % 4 != 3;
    image.Price = Const::SPRAY_MIN_PRICE * (1 + artist * 3 % 10);
  }

  void PlayerConnecting(Player& player) override {
    for (auto& [spray, indexes] : player.FindCollectionsByType(CollectionType::Spray))
      SprayManager::AddTo(player, spray);
  }
  void PlayerConnected(Player& player, bool) override { Review(player.Id); }
  void Review(int32_t playerId) { myReviews[playerId] = LocalServer::Now() + kReviewMs; }

  void Step() override {
    size_t place = 0;
    while (auto* id = myReviews.NextKey(place)) {
      if (LocalServer::Now() < myReviews.at(*id)) continue;
      auto& player = server->GetPlayer(*id);
      myReviews.erase(player.Id);
      for (auto& image : player.GetAllImages())
        if (image->State == ImageState::Wait)
          Decide(*image, IsBlank(server->Storage().Get(image->FileName)) ? ImageState::Block : ImageState::Pass);
    }
  }

  // Every second spray of his that fails bars its author for a day.
  void Decide(const ImageInfo& image, ImageState verdict) const {
    if (image.State == verdict) return;
    const bool isFirst = image.State == ImageState::Wait;
    auto msg = New<PlayerSprayStateMsg>();
    msg->FileName = image.FileName;
    msg->State = verdict;
    for (auto& [id, player] : server->Players()) {
      auto held = player->GetImageInfo(image.FileName);
      if (!held || held->PlayerId != image.PlayerId) continue;
      server->GetPlayer(id).ChangeImageState(image.FileName, verdict);
      server->PushTo(id, MsgType::PLAYER_SPRAY_STATE_CHANGE, msg);
    }
    auto& author = server->GetPlayer(image.PlayerId);
    if (image.ImageType != ImageType::Spray) return;
    if (isFirst && verdict == ImageState::Pass && image.Deposit > 0)
      Credit(author, PlayerItemType::Money, image.Deposit, Source::SprayDepositBack);
    if (verdict == ImageState::Block && ++author.SprayBlockTimes % 2 == 0)
      author.NextUploadSprayTime = LocalServer::Now() + Const::BLOCK_SPRAY_TIME;
  }

  // As its author has it.
  Ref<ImageInfo> Original(const Text& name) const {
    for (auto& [id, player] : server->Players())
      if (auto image = player->GetImageInfo(name); image && image->PlayerId == id && image->State == ImageState::Pass)
        return image;
    Require(false, ErrCode::PLAYER_BUY_SPRAY_CLOSE);
    return {};
  }

  void Book(Player& player, int32_t push, PlayerItemType type, int32_t amount, Source source) const {
    auto msg = New<PlayerAwardItemMsg>();
    msg->AwardDict = {{type, amount}};
    msg->SourceOperate = source;
    server->PushTo(player.Id, push, msg);
  }
  void Charge(Player& player, PlayerItemType type, int32_t amount, Source source) const {
    TakeCurrency(player, type, amount, source);
    Book(player, MsgType::PLAYER_COST, type, amount, source);
  }
  void Credit(Player& player, PlayerItemType type, int32_t amount, Source source) const {
    Give(player, {{static_cast<int32_t>(type), amount}}, source);
    Book(player, MsgType::PLAYER_AWARD_ITEM, type, amount, source);
  }

 private:
  static Text SampleName(int32_t artist) { return Format("remote_spray_sample_{0}.png", artist); }

  // Everybody has them, and nobody has drawn them.
  static void AddDefaults(Player& player) {
    for (auto& name : Const::DEF_SPRAY) player.AddImage(name, ImageType::Spray, ImageState::Pass, 0, 0)->PlayerId = 0;
  }

  static bool IsBlank(const Text& bytes) {
    try {
      auto picture = Bitmap::Decode(bytes);
      return std::none_of(picture.Data(), picture.Data() + picture.Width() * picture.Height(),
                          [](Pixel p) { return p.a; });
    } catch (const std::exception&) {
      return !bytes.IsAbsent();
    }
  }

  Map<int32_t, int64_t> myReviews;  // when those of each player are due
};
SERVICE(SprayService)

Ref<ImageInfo> FindUpload(LocalServer& server, const Text& name, int32_t authorId) {
  Ref<ImageInfo> found;
  for (auto& [id, player] : server.Players())
    if (auto image = player->GetImageInfo(name); image && image->PlayerId == authorId && (!found || id == authorId))
      found = server.GetPlayer(id).GetImageInfo(name);
  return found;
}

void SetImageState(LocalServer& server, const ImageInfo& image, ImageState verdict) {
  server.Get<SprayService>().Decide(image, verdict);
}

List<Ref<ImageInfo>> SpraysOf(LocalServer& server, const Player& player) {
  auto sprays = player.GetPasswdImageList(ImageType::Spray);
  for (auto& spray : sprays) {
    auto author = spray->PlayerId == player.Id ? nullptr : server.FindPlayer(spray->PlayerId);
    if (!author) continue;
    auto original = author->GetImageInfo(spray->FileName);
    if (!original) {
      original = New<ImageInfo>(*spray);
      original->ForSale = false;
    }
    spray = original;
  }
  return sprays;
}

static auto Showing(const Ref<ImageInfo>& image) {
  auto rep = New<PlayerImageResponse>();
  rep->ImageInfo = image;
  return rep;
}

static Ref<ResponseData> UploadImage(LocalServer& server, SprayService& sprays, Player& player, Call& call,
                                     const PlayerUploadImageRequest& req) {
  if (auto own = player.GetImageInfo(req.FileName); own && own->PlayerId == player.Id)
    return Showing(own);  // he asks again after a lost link
  constexpr size_t kLongestName = 100;
  Require(!req.FileName.empty() && req.FileName.size() <= kLongestName);
  for (auto& [id, other] : server.Players()) Require(!other->GetImageInfo(req.FileName));
  Require(player.GetImageCount(req.ImageType, true) < Const::MAX_IMAGE.at(req.ImageType),
          ErrCode::PLAYER_IMAGE_OUT_OF_RANGE);
  bool spray = req.ImageType == ImageType::Spray;
  if (int64_t barred = player.NextUploadSprayTime - LocalServer::Now(); spray && barred > 0) {
    call.errCode = ErrCode::PLAYER_BLOCK_UPLOAD_SPRAY;
    return WithValue<LongResponse>(barred);
  }
  if (spray) sprays.Charge(player, PlayerItemType::Money, Const::SPRAY_DEPOSIT, Source::SprayDeposit);
  auto image = AddUpload(player, req.FileName, req.ImageType, ImageState::Wait);
  if (spray) image->Deposit = Const::SPRAY_DEPOSIT;
  sprays.Review(player.Id);
  return Showing(image);
}
ANSWER(PLAYER_UPLOAD_IMAGE, UploadImage)

static void DeleteImage(Player& player, const StringRequest& req) {
  auto image = player.GetImageInfo(req.Val);
  Require(!image || image->PlayerId > 0);  // what nobody has drawn stays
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
      if (image->PlayerId == id) rep->List.push_back(image);
  std::ranges::stable_sort(rep->List, std::greater(), [](auto& image) { return SprayScore(*image).total; });
  rep->List.resize(std::min(rep->List.Count(), Const::SPRAY_WALL_MAX));
  return rep;
}
ANSWER(PLAYER_SPRAY_WALL, Wall)

static void SetPrice(Player& player, const PlayerSprayPriceRequest& req) {
  auto& image = Passed(player, req.FileName);
  Require(image.PlayerId == player.Id, ErrCode::PLAYER_BUY_SPRAY_CLOSE);
  Require(!req.ForSale || (req.Price >= Const::SPRAY_MIN_PRICE && req.Price <= Const::SPRAY_MAX_PRICE));
  if ((image.ForSale = req.ForSale)) image.Price = req.Price;
}
ANSWER(PLAYER_MODIFY_SPRAY_PRICE, SetPrice)

static void RequireRoom(const Player& player) {
  auto bought = std::ranges::count_if(player.GetImageList(ImageType::Spray),
                                      [&](auto& it) { return it->PlayerId > 0 && it->PlayerId != player.Id; });
  Require(bought < Const::MAX_OTHERS_SPARY, ErrCode::PLAYER_BUY_SPRAY_LIMIT);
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
  Require(image->ForSale && image->PlayerId != player.Id && !player.HasBuySpray(req.Str),
          ErrCode::PLAYER_BUY_SPRAY_CLOSE);
  Require(image->Price == req.Int, ErrCode::PLAYER_SPRAY_PRICE_NEED_UPDATE);
  RequireRoom(player);
  sprays.Charge(player, PlayerItemType::Diamond, image->Price, Source::BuySpray);
  sprays.Credit(server.GetPlayer(image->PlayerId), PlayerItemType::Diamond, image->Price, Source::SellSpray);
  ++image->SellCount;
  server.PushTo(image->PlayerId, MsgType::PLAYER_SPRAY_SELL_ADDED, WithValue<StringMsg>(req.Str));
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
  Require(image.PlayerId == author.Id, ErrCode::PLAYER_SPRAY_NOT_PASS);  // else likes would go to a buyer's copy
  auto& fans = sprays.saved.Fans[image.FileName];
  Require(!fans.contains(player.Id), ErrCode::PLAYER_SPRAY_LIKE_TIME_ERROR);
  fans.push_back(player.Id);
  ++image.Like;
  server.PushTo(author.Id, MsgType::PLAYER_SPRAY_LIKE_ADDED, WithValue<StringMsg>(image.FileName));
}
ANSWER(PLAYER_LIKE_SPRAY, LikeSpray)
