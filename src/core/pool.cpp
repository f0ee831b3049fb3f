#include "core/pool.h"

#include <cstdint>
#include <mutex>
#include <new>
#include <utility>

// Each thread keeps the blocks that it has freed, by size, and takes them again without a lock. What becomes too
// many moves on to the other threads: the main thread frees the records that the connections' threads have made.
namespace {

#if __has_feature(address_sanitizer) || __has_feature(thread_sanitizer)
constexpr size_t kLargest = 0;  // so that they see each block
#else
constexpr size_t kLargest = 1024;
#endif
constexpr size_t kStep = 16;
constexpr uint32_t kPile = 32;

struct Block {
  Block *next, *nextPile;
};
struct alignas(32) Shelf {
  Block* first;   // up to a pile of free blocks
  Block* spare;   // a whole pile, or none
  uint32_t room;  // how many more `first` takes

  void* Take() {
    Block* block = first;
    first = block->next;
    ++room;
    return block;
  }
  void Give(void* memory) {
    auto* block = new (memory) Block;
    block->next = first;
    first = block;
    --room;
  }
};
constinit thread_local Shelf sShelves[kLargest / kStep + 1] = {};

constinit std::mutex sMutex;
constinit Block* sPiles[kLargest / kStep + 1] = {};  // of all threads

void HandOn(Shelf& shelf, Block* pile) {
  if (!pile) return;
  std::lock_guard lock(sMutex);
  pile->nextPile = std::exchange(sPiles[&shelf - sShelves], pile);
}
void HandOnAtEnd() {  // what the calling thread has left
  struct Leave {
    ~Leave() {
      for (auto& shelf : sShelves) {
        HandOn(shelf, shelf.first);
        HandOn(shelf, shelf.spare);
        shelf = {};
      }
    }
  };
  static thread_local Leave leave;
}

[[gnu::noinline]] void GiveToFull(Shelf& shelf, void* memory) {
  HandOnAtEnd();
  HandOn(shelf, shelf.spare);
  shelf = {nullptr, shelf.first, kPile};
  shelf.Give(memory);
}

Block* NewPile(size_t size) {
  Block* pile = nullptr;
  auto* memory = new std::byte[size * kPile];
  for (uint32_t i = 0; i < kPile; ++i) pile = new (memory + i * size) Block{pile, nullptr};
  return pile;
}

[[gnu::noinline]] void* TakeFromEmpty(Shelf& shelf) {
  HandOnAtEnd();
  size_t place = &shelf - sShelves;
  shelf.first = std::exchange(shelf.spare, nullptr);
  shelf.room = 0;
  if (!shelf.first) {
    std::lock_guard lock(sMutex);
    shelf.first = sPiles[place];
    if (shelf.first) sPiles[place] = shelf.first->nextPile;
  }
  if (!shelf.first) shelf.first = NewPile(place * kStep);
  return shelf.Take();
}

}  // namespace

void* Pool::Take(size_t size) {
  if (size > kLargest) return ::operator new(size);
  Shelf& shelf = sShelves[(size + kStep - 1) / kStep];
  return shelf.first ? shelf.Take() : TakeFromEmpty(shelf);
}

void Pool::Give(void* memory, size_t size) {
  if (size > kLargest) return ::operator delete(memory);
  Shelf& shelf = sShelves[(size + kStep - 1) / kStep];
  shelf.room > 0 ? shelf.Give(memory) : GiveToFull(shelf, memory);
}
