#include "collection/collection_manager.h"

#include "collection/time_limit_manager.h"
#include "core/config_steps.h"
#include "core/language_manager.h"
#include "core/numbers.h"
#include "core/random_utils.h"
#include "core/time_manager.h"
#include "core/value_in.h"
#include "progression/config_const_manager.h"

CONFIG_STEP(CollectionManager)

namespace {
// The items that exist in one period, which lasts from one moment at which an item comes or goes to the next one.
struct Period {
  DateTime end;
  Map<CollectionType, Collections> typed;                              // each list in the order of SortValue
  Map<CollectionQuality, Map<CollectionType, Collections>> droppable;  // None stands for all qualities, and all types
};

Table<int32_t, CollectionInfo> sInfos;
std::vector<Period> sPeriods;  // the periods, in their order

// The present period. After the last one has ended it stays the last one.
const Period& PresentPeriod() {
  static const Period none;
  if (sPeriods.empty()) return none;
  // Other tables ask while they are read, before a login has told the servers' time.
  DateTime now = TimeManager::TimeSynced ? TimeManager::GetDateTime() : DateTime::Now();
  auto endsLater = [](DateTime time, const Period& period) { return time < period.end; };
  return *std::upper_bound(sPeriods.begin(), sPeriods.end() - 1, now, endsLater);
}

// Items are listed by this, the lowest first: by quality, then by price in gold, then by id.
int64_t SortValue(const CollectionInfo& info) {
  return static_cast<int64_t>(info.Quality) * 10'000'000 + int64_t{info.GetPrice(PlayerItemType::Money)} * 100 +
         info.Id;
}

Period MakePeriod(DateTime begin, DateTime end) {
  Period period{end};
  DateTime middle{begin.ticks + (end.ticks - begin.ticks) / 2};  // What exists then exists in the whole period.
  for (auto& [id, info] : sInfos) {
    bool existsThen = !TimeLimitManager::IsCollectionLimit(id, middle);
    if (!existsThen) continue;
    period.typed[info.CollectionType].push_back(&info);
    if (!info.CanDrop) continue;
    for (auto quality : {info.Quality, CollectionQuality::None}) {
      for (auto type : {info.CollectionType, CollectionType::None}) period.droppable[quality][type].push_back(&info);
    }
  }
  for (auto& [type, infos] : period.typed) Sort(infos, [](auto& a, auto& b) { return SortValue(*a) < SortValue(*b); });
  return period;
}
}  // namespace

void CollectionManager::Init() {
  sInfos.Load("AssetBundles/Config/collection_config.csv", "id");

  // The periods lie between these moments, each of which counts once. They reach from 2019 to 2050, and as far as the
  // present moment if the device's clock stands outside of that.
  std::vector<DateTime> times = TimeLimitManager::Boundaries();
  times.insert(times.end(), {DateTime::Of(2019, 1, 1), DateTime::Now(), DateTime::Of(2050, 1, 1)});
  std::sort(times.begin(), times.end());
  times.erase(std::unique(times.begin(), times.end()), times.end());
  sPeriods.clear();
  for (size_t i = 1; i < times.size(); ++i) sPeriods.push_back(MakePeriod(times[i - 1], times[i]));

  // Tables can write this name in place of the number of heroes, as a task does that asks for all of them.
  ConfigConstManager::SetIntFun("CHARACTER_COUNT",
                                [] { return GetCollectionsByType(CollectionType::Character).Count(); });
  MinTitleId = MaxTitleId = 0;
  for (auto& [id, info] : sInfos) {
    if (info.CollectionType != CollectionType::Title) continue;
    MinTitleId = MinTitleId == 0 ? id : std::min(MinTitleId, id);
    MaxTitleId = std::max(MaxTitleId, id);
  }
}

Ptr<const CollectionInfo> CollectionManager::GetCollectionInfo(int32_t id) { return std::as_const(sInfos).Find(id); }

void CollectionManager::Attach(int32_t id, CollectionPartInfo& part) {
  auto info = sInfos.Find(id);
  if (!info) return LogUtils::Error("no collection has the id {} of its part", id);
  info->PartInfo = &part;
  part.CollectionInfo = info;
}

const Collections& CollectionManager::GetCollectionsByType(CollectionType type) {
  return ValueIn(PresentPeriod().typed, type);
}
const Map<CollectionType, Collections>& CollectionManager::GetTypedCollectionsByQuality(CollectionQuality quality) {
  return ValueIn(PresentPeriod().droppable, quality);
}
const Collections& CollectionManager::GetQualityTypedCollections(CollectionQuality quality, CollectionType type) {
  return ValueIn(GetTypedCollectionsByQuality(quality), type);
}
const Collections& CollectionManager::GetCollectionsByQuality(CollectionQuality quality) {
  return GetQualityTypedCollections(quality, CollectionType::None);
}

int32_t CollectionManager::GetTotalCollectionNumber() {
  using enum CollectionType;
  int32_t count = 0;
  for (auto type : {Character, Emotion, ExtraAnimation, WinAction, LoseAction, MVPAction, CharacterSkin, GameToy})
    count += GetCollectionsByType(type).Count();
  return count;
}
int32_t CollectionManager::GetRandomCharacterId() {
  auto& characters = GetCollectionsByType(CollectionType::Character);
  return characters.empty() ? 0 : characters[RandomUtils::Range(0, characters.Count())]->Id;
}
Ptr<const CollectionInfo> CollectionManager::FindCollectionByCharacterId(CollectionType type, int32_t characterId) {
  for (auto& info : GetCollectionsByType(type))
    if (info->CharacterId == characterId) return info;
  return nullptr;
}

// ---- rows

Text CollectionPartInfo::GetDesc() const { return LanguageManager::GetText(CollectionInfo->Desc); }
Text CollectionInfo::GetDesc() const { return PartInfo ? PartInfo->GetDesc() : LanguageManager::GetText(Desc); }

PlayerItemType CollectionInfo::PreferBuyItemType() const {
  return Price.empty() ? PlayerItemType::Money : Price.begin()->first;
}
CollectionQuality CollectionInfo::GetCountQuality(int32_t count) const {
  auto larger = std::find_if(CountQuality.begin(), CountQuality.end(), [&](int32_t size) { return size > count; });
  auto reachedSizes = larger - CountQuality.begin();
  return static_cast<CollectionQuality>(static_cast<int32_t>(Quality) + reachedSizes);
}
