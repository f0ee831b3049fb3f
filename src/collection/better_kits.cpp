#include "collection/better_kits.h"

#include "account/me.h"
#include "collection/weapon_kit_manager.h"
#include "model/formula.h"

REGISTER_COMPONENT(KitBluePointManager)

static KitRating Compare(const WeaponKitInfo& kit, const WeaponKitInfo& worn) {
  if (kit.Quality() > worn.Quality()) return KitRating::Up;
  return kit.Quality() == worn.Quality() ? KitRating::Equal : KitRating::Down;
}

KitRating RateKit(const Player& player, const WeaponKitInfo& kit) {
  auto& wornIndexes = player.GetWearedKitsByWeapon(kit.FitWeapon);

  // A weapon wears only one unique kit, so another one can replace just that.
  for (int32_t index : wornIndexes) {
    auto worn = WeaponKitManager::KitAt(player, index);
    if (!worn || !worn->Unique || !kit.Unique) continue;
    return player.IsCollectionLocked(index) ? KitRating::None : Compare(kit, *worn);
  }

  if (wornIndexes.Count() < Formula::MAX_KIT_SLOT) return KitRating::Up;  // A slot is free.
  auto best = KitRating::None;
  for (int32_t index : wornIndexes) {
    if (player.IsCollectionLocked(index)) continue;
    auto worn = WeaponKitManager::KitAt(player, index);
    auto rating = worn ? Compare(kit, *worn) : KitRating::Up;     // A slot whose index is 0 is free, too.
    if (best == KitRating::None || rating < best) best = rating;  // The better rating has the lower value.
  }
  return best;
}

namespace {
// What a kit must exceed to be better than one that a weapon wears. Locked kits don't count, as they are never
// replaced.
struct WearedInfo {
  int32_t Quality = -1;        // for a usual kit; -1: any kit is better
  int32_t UniqueQuality = -1;  // for a unique kit
  // Every kit that the weapon wears is locked, or all have been taken off. We take that as the player's wish, so that
  // nothing counts as better here, even if a slot is free. Only RateKit says Up for such a slot.
  bool AllLocked = false;
};

// Finds the lowest qualities among the unlocked kits that the weapon wears: a better kit could replace those. -1 stands
// for a free slot, for which any kit is good enough.
WearedInfo GetWearedInfo(const Player& player, int32_t weaponId) {
  constexpr int32_t kNothingIsBetter = std::numeric_limits<int32_t>::max();
  if (!player.WeaponKits.contains(weaponId)) return {};  // The weapon wears no kit, so any is better.
  auto& slots = player.GetWearedKitsByWeapon(weaponId);
  bool hasFreeSlot = slots.Count() < Formula::MAX_KIT_SLOT;
  WearedInfo info{.Quality = hasFreeSlot ? -1 : kNothingIsBetter, .UniqueQuality = kNothingIsBetter, .AllLocked = true};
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
  // A unique kit can only replace the worn unique one. If there is none, it takes a free slot or replaces a usual kit.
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
    int32_t qualityToExceed = kit->Unique ? worn.UniqueQuality : worn.Quality;
    if (worn.AllLocked || static_cast<int32_t>(kit->Quality()) <= qualityToExceed) continue;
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

// One message can change many kits, so they are compared only once a frame.
void KitBluePointManager::EachFrame() {
  if (!myNeedUpdate) return;
  myNeedUpdate = false;
  if (MeManager::MainPlayer()) InitBlueCount();
}

void KitBluePointManager::InitBlueCount() {
  myBlueCountDict = CountBetterKits(Me());
  OnBlueCountUpdated();
}
