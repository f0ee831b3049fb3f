/*
 * Lists a player's entries of one type for display: ids are sorted by quality, each id is expanded
 * into its entries with their flags, and a last stable sort groups these.
 */
#include "collection/owned_entries.h"

#include "collection/new_marks.h"
#include "collection/weapon_kit_manager.h"

int32_t OwnedEntry::Id() const { return Data ? Data->Id : 0; }

List<OwnedEntry> OwnedEntry::ListOf(const Player& player, CollectionType type) {
  Set<int32_t> wornKits;
  for (auto& [weapon, slots] : player.WeaponKits)
    for (int32_t index : slots) wornKits.Add(index);

  auto& indexesById = player.FindCollectionsByType(type);
  List<int32_t> ids;
  for (auto& [id, indexes] : indexesById) ids.push_back(id);
  Sort(ids, WeaponKitManager::IsBefore);  // It orders all kinds of items by quality, not only kits.

  List<OwnedEntry> entries = Empty;
  for (int32_t id : ids) {
    for (int32_t index : indexesById.at(id)) {
      OwnedEntry entry{.Data = player.GetCollectionData(index),
                       .IsNew = NewMarks().IsNewCollection(index),
                       .IsLock = player.IsCollectionLocked(index),
                       .IsMark = type == CollectionType::Decoration && player.DecorationsInUse.contains(id)};
      // A worn kit is left out by its index, not its id, so a spare copy of the same kit stays in
      // the list.
      if (entry.Data && !wornKits.contains(index)) entries.push_back(std::move(entry));
    }
  }

  // Within each group the order by quality stays.
  auto groupOf = [](const OwnedEntry& entry) {
    // The sort key is this order: an entry both new and locked gives New, 0, and precedes one only
    // locked, 1.
    enum Group { New, LockedOrInUse, Other };
    if (entry.IsNew) return New;
    return entry.IsLock || entry.IsMark ? LockedOrInUse : Other;
  };
  std::ranges::stable_sort(entries, {}, groupOf);
  return entries;
}
