#include "core/containers.h"

void SlotIndex::Make(size_t slots) {
  uint32_t size = 32;                  // always a power of two, so that a mask can cut a hash to a place
  while (size < slots * 3) size *= 2;  // Most places stay free, which keeps searches short.
  auto* table = static_cast<Table*>(Pool::Allocate(sizeof(Table) + size * sizeof(int32_t)));
  table->mask = size - 1;
  table->used = 0;
  std::fill_n(table->places, size, kFree);
  myTable.store(table, std::memory_order_relaxed);  // Only this thread knows the new index; see TakeOverIfNone.
}

void SlotIndex::Free() {
  Pool::Free(Get(), sizeof(Table) + (Get()->mask + size_t{1}) * sizeof(int32_t));
  myTable.store(nullptr, std::memory_order_relaxed);
}

// Another thread may have made the same index in the meantime. Then `made` keeps its own, and frees it.
void SlotIndex::TakeOverIfNone(SlotIndex& made) const {
  Table* none = nullptr;
  if (myTable.compare_exchange_strong(none, made.Get(), std::memory_order_acq_rel))
    made.myTable.store(nullptr, std::memory_order_relaxed);
}

void SlotIndex::Add(size_t hash, int32_t slot) {
  Table* table = Get();
  while (table->places[hash & table->mask] > 0) ++hash;  // The place is taken.
  int32_t& place = table->places[hash & table->mask];
  if (place == kFree) {
    ++table->used;
    if (table->used > table->mask / 3 * 2) return Free();  // The map makes a larger one.
  }
  place = slot + 1;
}

// The slot must be in the table, or the search wouldn't end.
void SlotIndex::Remove(size_t hash, int32_t slot) {
  Table* table = Get();
  while (table->places[hash & table->mask] != slot + 1) ++hash;
  table->places[hash & table->mask] = kRemoved;  // It isn't free again, as a search must go on behind it.
}
