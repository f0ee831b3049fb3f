// Who pays gets something. A player who has reached every limit asks for all that costs anything. Each request must
// either be refused and change nothing, or bring him something besides the price: an item, a level, another currency or
// a step of an event. New requests with a price belong in this table.

#include <regex>

#include "../events/events_fixture.h"
#include "collection/essences_pool_manager.h"
#include "collection/hero_level_manager.h"
#include "collection/item_state.h"
#include "collection/records.h"
#include "collection/weapon_kit_manager.h"
#include "events/celebration_manager.h"
#include "events/event_requests.h"
#include "events/year_monster.h"
#include "guilds/records.h"
#include "progression/season_manager.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "server/events.h"
#include "server/guilds.h"
#include "server/object_store.h"
#include "server/shop.h"
#include "shop_fixture.h"
#include "sprays/records.h"

namespace {

struct Payment {
  const char* name;
  int32_t reqType;
  // Also brings about what must be the case before, by the player's record or by his client's requests.
  Payload (*request)(Player& payer, OtherClient& client, LocalServer& server);
};

// Owns all, has raised all, and can pay any price.
void ReachEveryLimit(Player& player) {
  for (int32_t type = 0; type <= static_cast<int32_t>(CollectionType::WeaponSkin); ++type) {
    for (auto& info : CollectionManager::GetCollectionsByType(static_cast<CollectionType>(type)))
      if (ItemState::CanReceive(player, *info) && info->CollectionType != CollectionType::PlayerItem)
        Give(player, {{info->Id, info->CanOverlap ? 50 : 1}}, DCSourceOperate::Debug);
  }
  for (auto& [hero, indexes] : player.FindCollectionsByType(CollectionType::Character)) {
    player.SetHeroExp(hero, HeroLevelManager::GetMaxExp(hero));
    for (int32_t skill : HeroSkillLevelManager::GetSkillByHero(hero))
      player.SetSkillLevel(skill, HeroSkillLevelManager::GetMaxLevel(skill));
  }
  player.EssencesPoolSpdLevel = EssencesPoolManager::SpdMaxLevel;
  player.EssencesPoolMaxLevel = EssencesPoolManager::MaxMaxLevel;
  auto& season = *SeasonManager::GetSeasonInfo(player.Season);
  player.ItemDict[PlayerItemType::BattleExp] = SeasonManager::GetAddBattleExp(season.MaxLevel, season.Id);
  using enum PlayerItemType;
  for (auto currency : {Money, Diamond, Essences, BlackCoin, CostumeVoucher}) player.ItemDict[currency] = 500'000;
  player.ItemDict[Key] = 900;
}

int32_t EventOf(CelebrationType type) { return CelebrationManager::FindActiveCelebration(DateTime::Now(), type)->ID; }
int32_t EntryOf(const Player& player, int32_t id) { return player.FindCollectionsById(id)[0]; }

Payload Purchase(int32_t id, PlayerItemType currency) {
  auto req = New<PlayerCollectionActiveRequest>();
  req->Id = id;
  req->PayCurrency = currency;
  req->Count = 1;
  return req;
}

Payload DailyPurchase(const Text& type, int32_t slot, PlayerItemType currency) {
  auto req = New<PlayerBuyDailyProductRequest>();
  req->DailyProductType = type;
  req->Slot = slot;
  req->Currency = currency;
  return req;
}

Payload NewGuild(const Text& name) {
  auto req = New<GuildCreateRequest>();
  req->GuildName = name;
  req->GuildIcon = "TeamIcon/1";
  req->GuildNotice = "";
  return req;
}

Payload NewName(const Text& name) {
  auto req = New<PlayerChangeNameRequest>();
  req->Name = name;
  return req;
}

// A spray that a sample player sells for 15 diamonds.
Payload OfferedSpray(LocalServer& server, int32_t seenPrice) {
  constexpr auto kName = "remote_offered.png";
  auto& author = server.GetPlayerToChange(LocalServer::kFirstSampleId);
  auto spray = author.GetImageInfo(kName);
  if (!spray) spray = author.AddImage(kName, ImageType::Spray, ImageState::Pass, /*like=*/0, /*deposit=*/0);
  spray->ForSale = true;
  spray->Price = 15;
  auto req = New<IntStringRequest>();
  req->Int = seenPrice;
  req->Str = kName;
  return req;
}

Payload DrawnSpray(const Player& payer, LocalServer& server) {
  auto req = New<PlayerUploadImageRequest>();
  req->ImageType = ImageType::Spray;
  req->FileName = "remote_drawn.png";
  server.Storage().TakeUpload(payer.Id, ObjectStore::PathOf(req->FileName), Bitmap(16, 16, {255, 0, 0}).Png());
  return req;
}

// As many kits of one quality as make a new one.
Payload KitsToCompose(const Player& payer) {
  Map<CollectionQuality, List<int32_t>> kits;
  for (auto& [id, indexes] : payer.FindCollectionsByType(CollectionType::WeaponKit)) {
    auto& ofQuality = kits[CollectionManager::GetCollectionInfo(id)->Quality];
    for (int32_t index : indexes) ofQuality.push_back(index);
    if (ofQuality.Count() < KitComposeFormula::kMaterialCount) continue;
    ofQuality.resize(KitComposeFormula::kMaterialCount);
    Sort(ofQuality);
    return ofQuality;
  }
  return {};
}

// A ball for the area beside the home of his side.
Payload Snowball(OtherClient& client) {
  int32_t event = EventOf(CelebrationType::SnowBall);
  int32_t side = client.SendRequest(ReqType::PLAYER_SNOW_BALL_SELECT_FACTION, List{event}).data.To<IntResponse>().Val;
  constexpr std::pair<int32_t, int32_t> kBesideHome[] = {{1, 1}, {6, 1}, {4, 5}};
  auto [x, y] = kBesideHome[side];
  return List{event, x, y, 1};
}

// A card of the duel whose task isn't done.
Payload LockedCard(const Player& payer, OtherClient& client) {
  int32_t event = EventOf(CelebrationType::YearMonster);
  client.SendRequest(ReqType::PLAYER_YEAR_MONTER_INIT, List<int32_t>{event, OperPlayerYearMonsterInit::Look});
  auto duel = CelebrationUtils::GetCelebrationPlayerData<PlayerYearMonsterInfo>(payer, event);
  auto& cards = duel->Me->Cards;
  for (int32_t slot = 0; slot < cards.Count(); ++slot)
    if (!Celebration_YearMonster::CanPlay(payer, *cards[slot])) return List{event, slot};
  return List{event, 0};
}

Payload ShuffleAfterATurn(OtherClient& client) {
  int32_t event = EventOf(CelebrationType::FanPai);
  client.SendRequest(ReqType::PLAYER_CELE_FANPAI, List<int32_t>{OperPlayerFanPai::Flip, event, 0});
  return List<int32_t>{OperPlayerFanPai::Shuffle, event};
}

using R = ReqType;
using Currency = PlayerItemType;
const Payment kPayments[] = {
    {"Costume", R::PLAYER_COLLECTION_ACTIVE, [](auto&...) { return Purchase(2020, Currency::Diamond); }},
    {"Hero", R::PLAYER_COLLECTION_ACTIVE, [](auto&...) { return Purchase(103, Currency::Money); }},
    {"Snowman", R::PLAYER_COLLECTION_ACTIVE, [](auto&...) { return Purchase(1700, Currency::Money); }},
    {"ShowcaseCostume", R::PLAYER_BUY_DAILY_PRODUCT,
     [](auto&...) { return DailyPurchase("Toy", 0, Currency::Diamond); }},
    {"DailyItem", R::PLAYER_BUY_DAILY_PRODUCT, [](auto&...) { return DailyPurchase("Item", 0, Currency::Diamond); }},
    {"RefreshOfDailyProducts", R::PLAYER_REFRESH_DAILY_PRODUCT, [](auto&...) { return Payload(Text("Daily")); }},
    {"RefreshOfTheShowcase", R::PLAYER_REFRESH_DAILY_PRODUCT, [](auto&...) { return Payload(Text("Toy")); }},
    {"Package", R::PLAYER_BUY_COLLECTION_PACKAGE, [](auto&...) { return Payload(1); }},
    {"Chest", R::PLAYER_BUY_CHEST, [](auto&...) { return Payload(1); }},
    {"KeyChest", R::PLAYER_OPEN_CHEST, [](auto&...) { return Payload(List{1}); }},
    {"IronChests", R::PLAYER_OPEN_CHEST, [](auto&...) { return Payload(List{5001, 2}); }},
    {"CostumeChest", R::PLAYER_OPEN_CHEST, [](auto&...) { return Payload(List{5002, 10}); }},
    {"Capsule", R::PLAYER_OPEN_CHEST, [](auto&...) { return Payload(List{5003, 1}); }},
    {"Gold", R::PLAYER_BUY_MONEY, [](auto&...) { return Payload(1); }},
    {"KeyPool", R::PLAYER_BUY_KEY_POOL, [](auto&...) { return Payload(); }},
    {"Choice", R::PLAYER_USE_SELECTABLE_ITEM,
     [](auto& player, auto&...) { return Payload(List{EntryOf(player, 5400), -1}); }},
    {"LentCostume", R::PLAYER_USE_USABLE_ITEM,
     [](auto& player, auto&...) { return Payload(List{EntryOf(player, 6600)}); }},
    {"GoldCard", R::PLAYER_USE_AFFECT_PROP_ITEM, [](auto&...) { return Payload(5300); }},
    {"PoolCard", R::PLAYER_USE_AFFECT_PROP_ITEM, [](auto&...) { return Payload(5301); }},
    {"HeroLevel", R::PLAYER_HERO_LEVEL_UP, [](auto&...) { return Payload(List{100, 500}); }},
    {"SkillLevel", R::PLAYER_HERO_SKILL_UPGRADE, [](auto&...) { return Payload(10001); }},
    {"PoolSpeed", R::PLAYER_ESS_POOL_SPD_UPGRADE, [](auto&...) { return Payload(); }},
    {"PoolSize", R::PLAYER_ESS_POOL_MAX_UPGRADE, [](auto&...) { return Payload(); }},
    {"Pass", R::PLAYER_BUY_SEASON_BATTLE_PASS, [](auto&...) { return Payload(false); }},
    {"PassWithLevels", R::PLAYER_BUY_SEASON_BATTLE_PASS, [](auto&...) { return Payload(true); }},
    {"PassLevels", R::PLAYER_BUY_BATTLE_LEVEL,
     [](auto& player, auto&...) {
       player.HasBattlePass = true;
       return Payload(1);
     }},
    {"GrowthFund", R::PLAYER_BUY_GROWTH_FUND, [](auto&...) { return Payload(EventOf(CelebrationType::GrowthFund)); }},
    {"Dice", R::PLAYER_ROLL_DICE, [](auto&...) { return Payload(List{EventOf(CelebrationType::RollDice)}); }},
    {"LuckyDraw", R::PLAYER_CELEBRATION_OP, [](auto&...) { return Payload(List{EventOf(CelebrationType::Spysies)}); }},
    {"Card", R::PLAYER_CELE_FANPAI,
     [](auto&...) { return Payload(List<int32_t>{OperPlayerFanPai::Flip, EventOf(CelebrationType::FanPai), 0}); }},
    {"CardShuffle", R::PLAYER_CELE_FANPAI, [](auto&, auto& client, auto&) { return ShuffleAfterATurn(client); }},
    {"CardOfTheDuel", R::PLAYER_YEAR_MONTER_BUY_CARD,
     [](auto& player, auto& client, auto&) { return LockedCard(player, client); }},
    {"Snowball", R::PLAYER_SNOW_BALL_THROW_BALL, [](auto&, auto& client, auto&) { return Snowball(client); }},
    {"CarnivalTicket", R::PLAYER_ADD_CARNIVAL_TICKET, [](auto&...) { return Payload(); }},
    {"EventMarket", R::PLAYER_BUY_CELEBRATION,
     [](auto&...) { return Payload(List{EventOf(CelebrationType::Sell), 34000}); }},
    {"Exchange", R::PLAYER_EXCHANGE_ITEM, [](auto&...) { return Payload(EventOf(CelebrationType::Exchange)); }},
    {"Guild", R::PLAYER_CREATE_GUILD, [](auto&...) { return NewGuild("Payers"); }},
    {"GuildName", R::PLAYER_CHANGE_GUILD_NAME,
     [](auto&, auto& client, auto&) {
       client.SendRequest(R::PLAYER_CREATE_GUILD, NewGuild("Namers"));
       return Payload(Text("Renamed"));
     }},
    {"Name", R::PLAYER_CHANGE_NAME, [](auto&...) { return NewName("Renamed"); }},
    {"TakenName", R::PLAYER_CHANGE_NAME,
     [](auto&, auto&, auto& server) { return NewName(server.FindPlayer(LocalServer::kFirstSampleId)->Name); }},
    {"Spray", R::PLAYER_BUY_SPRAY, [](auto&, auto&, auto& server) { return OfferedSpray(server, /*seenPrice=*/15); }},
    {"DearerSpray", R::PLAYER_BUY_SPRAY,
     [](auto&, auto&, auto& server) { return OfferedSpray(server, /*seenPrice=*/10); }},
    {"OwnSpray", R::PLAYER_UPLOAD_IMAGE, [](auto& player, auto&, auto& server) { return DrawnSpray(player, server); }},
    {"Kits", R::PLAYER_KIT_COMPOSE, [](auto& player, auto&...) { return KitsToCompose(player); }},
    {"Drawing", R::PLAYER_DRAWING_MAKE, [](auto&...) { return Payload(5202); }},
    {"UniqueDrawing", R::PLAYER_DRAWING_MAKE,
     [](auto& player, auto&...) {
       player.AddCompleteDrawing(5200);
       return Payload(5200);
     }},
    {"DrawingAtOnce", R::PLAYER_DRAWING_COMPLETE,
     [](auto& player, auto&...) {
       player.SetDrawingTime(5202, LocalServer::Now());
       return Payload(5202);
     }},
};

struct FairPrice : ShopTest {
  // All that his record tells, a line for each value. What he owns has a line for each piece, so that a loss and a gain
  // don't cancel each other.
  static std::set<std::string> AllOf(const Player& player) {
    std::set<std::string> lines;
    auto add = [&](auto& self, const std::string& path, const Json& value) -> void {
      if (value.IsObject()) {
        for (auto& [key, member] : value.AsObject()) self(self, path + '/' + std::string(key), member);
      } else {
        lines.insert(path + ' ' + value.ToString());
      }
    };
    add(add, "", RecordToJson(&player));
    std::erase_if(lines, [](auto& line) { return line.starts_with("/Tasks "); });  // They come and go by the clock.
    return lines;
  }
  static std::map<PlayerItemType, int32_t> Purse(const Player& player) {
    std::map<PlayerItemType, int32_t> purse;
    for (auto& [type, amount] : player.ItemDict) purse[type] = amount;
    return purse;
  }
  void Pay(const Payment& payment);
};

void FairPrice::Pay(const Payment& payment) {
  OtherClient client(*this, payment.name);
  auto& payer = server.GetPlayerToChange(client.id);
  ReachEveryLimit(payer);
  Wait(0.1);  // Some titles follow from what he owns.
  auto request = payment.request(payer, client, server);
  auto all = AllOf(payer);
  auto purse = Purse(payer);
  std::map<int32_t, int32_t> items;
  for (auto& [index, entry] : payer.CollectionDict) items[entry->Id] += entry->Count;
  int32_t passLevel = payer.BattleLevel();
  auto sharedGains = [&] {  // of which his record tells nothing
    auto guild = GuildOf(server, payer);
    return std::pair(server.Get<EventService>().CarnivalTickets(), guild ? guild->Name : Text());
  };
  auto sharedBefore = sharedGains();

  auto reply = client.SendRequest(payment.reqType, request);
  std::vector<std::string> changes;
  std::ranges::set_symmetric_difference(all, AllOf(payer), std::back_inserter(changes));
  if (reply.errCode != 0) {
    EXPECT_EQ(changes, std::vector<std::string>()) << "refused by " << reply.errCode;
    return;
  }

  std::vector<std::string> gains;
  for (auto& [type, amount] : Purse(payer)) {
    bool counts = type != PlayerItemType::BattleExp || payer.BattleLevel() > passLevel;
    if (counts && amount > purse[type]) gains.emplace_back(NameOf(type));
  }
  std::map<int32_t, int32_t> itemsNow;
  for (auto& [index, entry] : payer.CollectionDict) itemsNow[entry->Id] += entry->Count;
  for (auto& [id, count] : itemsNow)
    if (count > items[id]) gains.push_back(std::to_string(id));
  // Anything else that isn't a price: a level, a state of an event, new products.
  static const std::regex mayBePrice("^/(ItemDict|CollectionDict|CollectionIndex|RewardTimes|RewardAtTimes|Last)");
  for (auto& line : changes)
    if (!std::regex_search(line, mayBePrice)) gains.push_back(line);
  if (sharedGains() != sharedBefore) gains.emplace_back("shared");
  EXPECT_FALSE(gains.empty()) << "paid for nothing";
}

TEST_F(FairPrice, BringsSomethingOrIsRefused) {
  for (auto& payment : kPayments) {
    SCOPED_TRACE(payment.name);
    Pay(payment);
  }
}

// His links are closed, but a request may already be on its way.
TEST_F(FairPrice, WhoIsBarredPaysNothing) {
  OtherClient client(*this, "barred");
  auto& payer = server.GetPlayerToChange(client.id);
  ReachEveryLimit(payer);
  Wait(0.1);
  std::vector<Payload> requests;
  for (auto& payment : kPayments) requests.push_back(payment.request(payer, client, server));
  OtherClient staff(*this, "staff");
  server.GetPlayerToChange(staff.id).IsGM = true;
  auto ban = New<StringArrayRequest>();
  ban->List = {ToText(client.id), "1", "cheating"};
  ASSERT_EQ(staff.SendRequest(R::PLAYER_GM_BAN, ban).errCode, 0);
  auto before = AllOf(payer);
  for (size_t i = 0; i < requests.size(); ++i) {
    SCOPED_TRACE(kPayments[i].name);
    EXPECT_NE(client.SendRequest(kPayments[i].reqType, requests[i]).errCode, 0);
  }
  EXPECT_EQ(AllOf(payer), before);
}

// What the windows ask before they take something.
struct ShownPrice : EventsTest {
  struct Offer {
    const char* name;
    int32_t reqType;
    Currency currency;
    std::function<void()> open;
    const char* button;
    const char* question = "ConfirmDialog";  // the window that names the price
  };

  // Presses the button of the offer, and returns the numbers in the question that follows.
  std::set<int32_t> Asks(const Offer& offer) {
    Click(offer.button);
    EXPECT_TRUE(WaitFor(offer.question));
    std::string question = TextOf(Format("{0}/Content", offer.question));
    static const std::regex number("[0-9]+");
    std::set<int32_t> numbers;
    for (std::sregex_iterator it(question.begin(), question.end(), number), end; it != end; ++it)
      numbers.insert(std::stoi(it->str()));
    return numbers;
  }
  void Agrees(const Offer& offer) { Click(Format("{0}/ConfirmBtn", offer.question)); }
  int32_t Has(const Offer& offer) {
    EXPECT_EQ(Me().PlayerItemGet(offer.currency), MeOnServer().PlayerItemGet(offer.currency));
    return MeOnServer().PlayerItemGet(offer.currency);
  }
  void Check(const Offer& offer);
};

void ShownPrice::Check(const Offer& offer) {
  int32_t before = Has(offer);
  auto answer = server.answers.at(offer.reqType);
  server.answers[offer.reqType] = [](Call& call) { return call.Fail(ErrCode::REQUEST_ERROR); };
  offer.open();
  Asks(offer);
  Agrees(offer);
  Wait(0.5);
  EXPECT_EQ(Has(offer), before) << "a refusal takes nothing";
  if (IsOpen("MessageDialog")) WindowManager::Instance()->Close("MessageDialog");
  server.answers[offer.reqType] = answer;

  auto asked = std::ranges::count(server.receivedRequests, offer.reqType);
  auto shown = Asks(offer);
  server.MisbehaveOnce(offer.reqType, ServerFront::Late);
  Agrees(offer);
  Wait(0.5);
  // The player doesn't wait for the reply.
  if (auto* button = FindVisible(offer.button); button && IsTouchable(*button)) {
    Click(*button);
    Wait(0.5);
    if (FindVisible(offer.question)) Agrees(offer);
  }
  server.SendHeldBack();
  Wait(0.5);
  EXPECT_EQ(std::ranges::count(server.receivedRequests, offer.reqType), asked + 1);
  EXPECT_TRUE(shown.contains(before - Has(offer))) << "took " << before - Has(offer);
  CloseWindowsAbove();
}

TEST_F(ShownPrice, IsTakenOnceAndNotByARefusal) {
  constexpr int32_t kCards = 609;
  constexpr int32_t kMarket = 641;
  constexpr int32_t kDrawing = 5202;
  ASSERT_TRUE(EnterLobby());
  auto turned = New<PlayerFanPaiInfo>();
  turned->Dict[0] = New<PlayerFanPaiResult>();
  SaveEventState(server, MeOnServer(), Row(kCards), turned);
  const Offer offers[] = {
      {"Guild", R::PLAYER_CREATE_GUILD, Currency::Money,
       [&] {
         Click("GuildBtn");
         Click("GuildInitPanel/CreateBtn");
         FindVisible("GuildNameInput")->Get<InputField>()->SetText("Payers");
       },
       "CreateGuildPanel/CreateBtn"},
      {"CardShuffle", R::PLAYER_CELE_FANPAI, Currency::Money, [&] { OpenPage(kCards); }, "RefreshBtn"},
      {"Market", R::PLAYER_BUY_CELEBRATION, Currency::Diamond, [&] { OpenPage(kMarket); }, "Market/BuyBtn"},
      {"NameCard", R::PLAYER_COLLECTION_ACTIVE, Currency::Diamond,
       [&] { WindowManager::Instance()->Popup("ChangeNamePanel"); }, "ChangeNamePanel/Btn"},
      {"DrawingAtOnce", R::PLAYER_DRAWING_COMPLETE, Currency::Diamond,
       [&] {
         for (auto* player : {&Me(), &MeOnServer()}) player->SetDrawingTime(kDrawing, LocalServer::Now());
         Click("InstituteBtn");
         Click(*FindVisible("TabSlot")->Children()[2]);
       },
       "DetailPanel/CompleteBtn", "DrawingFastCompleteDialog"},
  };
  for (auto& offer : offers) {
    SCOPED_TRACE(offer.name);
    Check(offer);
  }
}

}  // namespace
