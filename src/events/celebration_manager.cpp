/*
 * Turns the rows of the event table into shared records and answers which of them are listed,
 * running or still to come at a given time. Init has to run before the queries: it sends each row
 * through ReadRow, which fills the plain fields and lets ReadSettings choose the record for the
 * type's settings. The results land in one static map, which the finders walk with different
 * tests. The last part handles a player's state in an event, which a push from the server replaces
 * before listeners are told.
 */
#include "events/celebration_manager.h"

#include "core/config_steps.h"
#include "core/register_class.h"
#include "core/table.h"
#include "core/to_number.h"
#include "net/my_event_manager.h"
#include "net/push.h"

CONFIG_STEP(CelebrationManager)
[[maybe_unused]] static const bool sRegistered = RegisterClasses<CelebrationInfo>();

// The finders hand out references to these same records, not copies. Init puts new records in
// their place, so a Ref taken earlier then no longer points to the one in the map.
static Map<int32_t, Ref<CelebrationInfo>> sInfoDict;

// ---- reading the table

// The settings of a row, whose "info" cell holds a T in JSON.
template <class T>
static std::any Parse(const CsvRow& cells) {
  T config = cells.At<T>("info");
  // The test is made at compile time, so a settings type without a Check() needs no empty one.
  if constexpr (requires { config.Check(); }) config.Check();
  // The any remembers exactly T. FindConfig finds the settings only when asked for that same type,
  // not for a base or a similar record.
  return config;
}

// Empty for types without settings. Throws when the "info" cell is absent, but for types that can do without it.
static std::any ReadSettings(CelebrationType type, const CsvRow& cells) {
  using enum CelebrationType;
  // clang-format off
  switch (type) {
    // Each case fixes the type that later code must name in Config<T>(): a row of type RollDice,
    // for example, answers only to Config<RollDiceConfig>().
    case ChestAdditionRewardRule: return Parse<ChestAdditionRewardRuleInfo>(cells);
    case ChestAdditionReward: return Parse<ChestAdditionRewardInfo>(cells);
    case Exchange: return Parse<ItemExchangeInfo>(cells);
    case Christmas: return Parse<ChristmasConfig>(cells);
    case ChristmasEnd: return Parse<ChristmasEndConfig>(cells);
    case MonthlyCardReward: return Parse<MonthlyCardRewardConfig>(cells);
    case ChargeReward: return Parse<ChargeRewardConfig>(cells);
    case Share: return Parse<ShareRewardConfig>(cells);
    case SignInOld: case ReturnSignIn: return Parse<SignInOldRewardConfig>(cells);
    // Four types share one record, so the controllers of novice, returning and ordinary tasks can
    // all read TaskIds in the same way.
    case Task: case NoviceTask: case TestTask: case ReturnTask: return Parse<TaskRewardConfig>(cells);
    case ValentinesDay: return Parse<ValentinesDayConfig>(cells);
    case ZHSDiscount: return Parse<ZHSDiscountConfig>(cells);
    case KaiHei: return Parse<KaiHeiConfig>(cells);
    case ExchangeList: return Parse<ItemExchangeListInfo>(cells);
    case ReturnCallback: return Parse<ReturnCallbackConfig>(cells);
    case GrowthFund: return Parse<GrowthFundConfig>(cells);
    case DirectLink: return Parse<DirectLinkConfig>(cells);
    case BuyPackage: return Parse<BuyPackageConfig>(cells);
    case FanPai: return Parse<FanPaiConfig>(cells);
    case NiuDan: return Parse<NiuDanConfig>(cells);
    case CollectionDiscount: return Parse<CollectionDiscountConfig>(cells);
    case Carnival: return Parse<CarnivalConfig>(cells);
    case MultipleKey: return Parse<MultipleKeyConfig>(cells);
    case MultipleExp: return Parse<MultipleExpConfig>(cells);
    case SnowBall: return Parse<SnowBallConfig>(cells);
    case YearMonster: return Parse<YearMonsterConfig>(cells);
    case RollDice: return Parse<RollDiceConfig>(cells);
    case SignIn: return Parse<SignInRewardConfig>(cells);
    case EverydayReward: return Parse<EverydayRewardConfig>(cells);
    case Spysies: return Parse<SpysiesConfig>(cells);
    // These keep the cell as plain text, to be read with Config<Text>(). At insists on the cell,
    // while Get in the next case lets it be absent.
    case UIBtn: case AddShopRecommand: case Popup: case CheckPopup: return cells.At<Text>("info");
    case Lua: case Simple: return cells.Get<Text>("info");
    // The any stays empty, so FindConfig gives null for whatever type it is asked.
    case SkinDiscount: case Morvesh: case FirstCharge: case AllDiscount: return {};
    case Sell: {
      // Here the cell names a second table. With "sale.csv" in it, Init reads the products from
      // AssetBundles/Config/sale.csv.
      SellConfig sale{.Csv = cells.At<Text>("info"), .SellProductList = Empty};
      sale.Init();
      return sale;
    }
  }
  // clang-format on
  LogUtils::Error("CelebrationManager init, type not supported: {}", static_cast<int32_t>(type));
  // The row isn't lost: ReadRow goes on and the event enters the table with empty settings.
  return {};
}

// Cells read with At are mandatory, and a row without one is dropped by the guard in Init. Those
// read with Get may be absent.
static Ref<CelebrationInfo> ReadRow(int32_t id, const CsvRow& cells) {
  auto cel = New<CelebrationInfo>();
  cel->ID = id;
  cel->Name = cells.At<Text>("name");
  cel->StartTime = cells.At<DateTime>("start_time");
  cel->StartTimeShow = cells.Get<DateTime>("start_time_show", cel->StartTime);
  if (cel->StartTimeShow > cel->StartTime) LogUtils::Error("活动({}) StartTimeShow 配置有误，要小于等于 StartTime", id);
  cel->EndTime = cel->EndTimeShow = cells.At<DateTime>("end_time");  // It leaves the lobby as soon as it is over.
  cel->TimeDesc = cells.Get<Text>("time_desc", "");
  auto typeNumber = ToNumber<int32_t>(cells.CellText("type"));  // The table can name the type or give its number.
  // A number is taken over as it is, even if the enum has no name for it; ReadSettings then logs
  // it. Other text is looked up as a name.
  cel->Type = typeNumber ? static_cast<CelebrationType>(*typeNumber) : cells.At<CelebrationType>("type");
  cel->IsNotice = cells.At<bool>("is_notice");
  cel->DisplayOrder = cells.Get<int32_t>("order");
  cel->Controller = cells.Get<Text>("ctrl", "");
  cel->Prefab = cells.Get<Text>("prefab", "");
  cel->InfoText = cells.Get<Text>("info", "");
  cel->Info = ReadSettings(cel->Type, cells);
  return cel;
}

void CelebrationManager::Init() {
  // Without this, rows of an earlier load would stay beside the new ones when Init runs again.
  sInfoDict.clear();
  for (auto& row : CsvUtils::OpenCSV<int32_t>(FilePath, "id"))
    // A row that can't be read is logged and left out.
    CsvUtils::GuardRow(row.second, [&] { sInfoDict.Add(row.first, ReadRow(row.first, row.second)); });
}

void SellConfig::Init() { SellProductList = ReadRows<SellProductInfo>("AssetBundles/Config/" + Csv); }

// Each wheel has a prize for every round, so all must have equally many. The event runs even if they don't.
void ChargeRewardConfig::Check() const {
  // Wheels with 0, 3, 3 and 2 prizes: the empty first one passes, the second sets the count to 3,
  // the third matches and the fourth is logged. An empty wheel after a filled one is logged, too.
  size_t count = 0;  // prizes on the first wheel that has any
  for (auto& item : Rewards) {
    if (count == 0) count = item.RewardIds.size();
    if (count != item.RewardIds.size()) LogUtils::Error("ChargeRewardConfig count != item.RewardIds.Count");
  }
}

// ---- asking it

template <class F>
static Celebrations FindCelebrations(F fits) {
  Celebrations found = Empty;
  for (auto& [id, cel] : sInfoDict)
    if (fits(*cel)) found.push_back(cel);
  return found;
}

const Map<int32_t, Ref<CelebrationInfo>>& CelebrationManager::GetAll() { return sInfoDict; }
Ref<CelebrationInfo> CelebrationManager::GetInfo(int32_t id) { return sInfoDict.Get(id); }

// Both ends are excluded. As ReadRow gives EndTimeShow the value of EndTime, an event leaves the
// list at the moment it stops being active.
bool CelebrationManager::IsShow(const CelebrationInfo& info, DateTime time) {
  return info.StartTimeShow < time && time < info.EndTimeShow;
}

bool CelebrationManager::IsActive(const CelebrationInfo& info, DateTime time) {
  return info.StartTime < time && time < info.EndTime;
}

Ref<CelebrationInfo> CelebrationManager::FindActiveCelebration(DateTime time, CelebrationType type) {
  // When two events of one type overlap, the one whose row comes first wins.
  for (auto& [id, cel] : sInfoDict)
    if (cel->Type == type && IsActive(*cel, time)) return cel;
  return nullptr;
}

Celebrations CelebrationManager::FindActiveCelebrations(DateTime time, CelebrationType type) {
  return FindCelebrations([&](auto& cel) { return cel.Type == type && IsActive(cel, time); });
}

Celebrations CelebrationManager::FindActiveCelebrations(DateTime time) {
  return FindCelebrations([&](auto& cel) { return IsActive(cel, time); });
}

Celebrations CelebrationManager::FindShowingCelebrations(DateTime time) {
  return FindCelebrations([&](auto& cel) { return IsShow(cel, time); });
}

Celebrations CelebrationManager::GetAllFutureCelebrations(DateTime time) {
  // Goes by StartTime, not StartTimeShow, so the lobby can already list an event that is found
  // here. At exactly StartTime an event is neither future nor active.
  return FindCelebrations([&](auto& cel) { return cel.StartTime > time; });
}

// ---- the player's state

DateTime Celebration_Common::Now() { return TimeManager::GetDateTime(); }

Text CelebrationUtils::ToCelKey(int32_t celId) { return "Cel" + std::to_string(celId); }

bool CelebrationUtils::CheckIndex(int64_t index, size_t count, std::string_view what) {
  static Set<Text> sLogged;
  // A count of 5 accepts 0 to 4; both -1 and 5 fall through to the log.
  if (index >= 0 && static_cast<size_t>(index) < count) return true;
  // Add tells whether the name was new. The set lives as long as the program, so a bad index that
  // comes with every message fills no log.
  bool isFirst = sLogged.Add(Text(what));
  if (isFirst) LogUtils::Error("the server names {} {}, of {}", what, index, count);
  return false;
}

// The server has changed the player's state in an event.
static void MsgPlayerCelebrationInfo(Player& player, const PlayerCelebrationInfoMsg& msg) {
  // Stored before the event is raised, so that listeners who read the state see the new one. For
  // an id outside the table they are given null.
  player.SetNewTmpInfo(CelebrationUtils::ToCelKey(msg.CelId), msg.InfoStr);
  MyEventManager::OnPlayerCelebrationInfoUpdate(CelebrationManager::GetInfo(msg.CelId));
}
PLAYER_PUSH(PLAYER_CELEBRATION_INFO, MsgPlayerCelebrationInfo)
