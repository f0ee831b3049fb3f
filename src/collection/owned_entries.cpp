#include "collection/owned_entries.h"

#include "account/me.h"
#include "collection/new_marks.h"
#include "collection/weapon_kit_manager.h"
#include "model/formula.h"

REGISTER_COMPONENT(KitBluePointManager)

int32_t OwnedEntry::Id() const { return Data ? Data->Id : 0; }

List<OwnedEntry> OwnedEntry::ListOf(const Player& player, CollectionType type) {
  Set<int32_t> worn;
  for (auto& [weapon, slots] : player.WeaponKits)
    for (int32_t index : slots) worn.Add(index);
  auto& byId = player.FindCollectionsByType(type);
  List<int32_t> ids;
  for (auto& [id, indexes] : byId) ids.push_back(id);
  Sort(ids, WeaponKitManager::IsBefore);

  auto& marks = *CollectionNewMarkManager::Instance();
  List<OwnedEntry> fresh = Empty, marked, others;
  for (int32_t id : ids) {
    for (int32_t index : byId.at(id)) {
      OwnedEntry entry{player.GetCollectionData(index), marks.IsNewCollection(index), player.IsCollectionLocked(index),
                       type == CollectionType::Decoration && player.DecorationsInUse.contains(id)};
      if (!entry.Data || worn.contains(index)) continue;
      auto& rest = entry.IsLock || entry.IsMark ? marked : others;
      (entry.IsNew ? fresh : rest).push_back(std::move(entry));
    }
  }
  for (auto* group : {&marked, &others})
    fresh.insert(fresh.end(), std::make_move_iterator(group->begin()), std::make_move_iterator(group->end()));
  return fresh;
}

// ---- better kits

KitRating RateKit(const Player& player, const WeaponKitInfo& kit) {
  auto against = [&](const WeaponKitInfo& worn) {
    if (worn.Quality() < kit.Quality()) return KitRating::Up;
    if (worn.Quality() == kit.Quality()) return KitRating::Equal;
    return KitRating::Down;
  };
  auto& slots = player.GetWearedKitsByWeapon(kit.FitWeapon);
  for (int32_t index : slots)
    if (auto worn = WeaponKitManager::KitAt(player, index); worn && worn->Unique && kit.Unique)
      return player.IsCollectionLocked(index) ? KitRating::None : against(*worn);
  if (slots.Count() < Formula::MAX_KIT_SLOT) return KitRating::Up;
  auto best = KitRating::None;
  for (int32_t index : slots) {
    if (player.IsCollectionLocked(index)) continue;
    auto worn = WeaponKitManager::KitAt(player, index);
    auto rating = worn ? against(*worn) : KitRating::Up;
    if (best == KitRating::None || rating < best) best = rating;
  }
  return best;
}

namespace {
// The qualities above which a kit is better than one that a weapon wears. A locked one is never replaced.
struct WearedInfo {
  int32_t Quality = -1, UniqueQuality = -1;
  bool AllLocked = false;
};

WearedInfo GetWearedInfo(const Player& player, int32_t weaponId) {
  constexpr int32_t kNone = std::numeric_limits<int32_t>::max();
  if (!player.WeaponKits.contains(weaponId)) return {};
  auto& slots = player.GetWearedKitsByWeapon(weaponId);
  WearedInfo info{slots.Count() < Formula::MAX_KIT_SLOT ? -1 : kNone, kNone, true};
  bool wearsUnique = false;
  for (int32_t index : slots) {
    auto kit = WeaponKitManager::KitAt(player, index);
    if (!kit) info.Quality = -1;
    wearsUnique |= kit && kit->Unique;
    if (!kit || player.IsCollectionLocked(index)) continue;
    info.AllLocked = false;
    auto& lowestQuality = kit->Unique ? info.UniqueQuality : info.Quality;
    lowestQuality = std::min(lowestQuality, static_cast<int32_t>(kit->Quality()));
  }
  if (!wearsUnique) info.UniqueQuality = info.Quality;
  return info;
}
}  // namespace

Map<int32_t, int32_t> KitBluePointManager::CountBetterKits(const Player& player) {
  Map<int32_t, int32_t> counts = Empty;
  Map<int32_t, WearedInfo> weapons;
  for (auto& [id, indexes] : player.FindCollectionsByType(CollectionType::WeaponKit)) {
    auto kit = WeaponKitManager::GetInfo(id);
    if (!kit) continue;
    if (!weapons.contains(kit->FitWeapon)) weapons[kit->FitWeapon] = GetWearedInfo(player, kit->FitWeapon);
    auto& worn = weapons.at(kit->FitWeapon);
    if (worn.AllLocked || static_cast<int32_t>(kit->Quality()) <= (kit->Unique ? worn.UniqueQuality : worn.Quality))
      continue;
    auto& count = counts[kit->FitWeapon];
    for (int32_t index : indexes)
      if (auto entry = player.GetCollectionData(index); entry && !player.IsKitWeared(index)) count += entry->Count;
  }
  return counts;
}

void KitBluePointManager::Created() { SetInstance(); }

void KitBluePointManager::HandlePlayerUpdate() {
  auto changed = [this](auto&&...) { myNeedUpdate = true; };
  auto cameOrWent = [this](Player&, int32_t, const CollectionInfo& info, int32_t) {
    myNeedUpdate |= info.CollectionType == CollectionType::WeaponKit;
  };
  auto& me = Me();
  me.OnWeaponKitWearChanged.Add(this, changed);
  me.OnWearedKitLock.Add(this, changed);
  me.OnCollectionActive.Add(this, cameOrWent);
  me.OnCollectionRemove.Add(this, cameOrWent);
  changed();
}

void KitBluePointManager::EachFrame() {
  if (std::exchange(myNeedUpdate, false) && MeManager::MainPlayer()) InitBlueCount();
}

void KitBluePointManager::InitBlueCount() {
  myBlueCountDict = CountBetterKits(Me());
  OnBlueCountUpdated();
}
