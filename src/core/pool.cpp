#include "core/pool.h"

#include <cstdint>
#include <mutex>
#include <new>
#include <utility>

// Each thread keeps the blocks that it has freed, by size, and takes them again without a lock. What becomes too
// many moves on to the other threads: the main thread frees the records that the connections' threads have made.
namespace {

#if __has_feature(address_sanitizer) || __has_feature(thread_sanitizer)
constexpr size_t kMaxPooledSize = 0;  // so that they see each block
#else
constexpr size_t kMaxPooledSize = 1024;
#endif
constexpr size_t kSizeStep = 16;
constexpr uint32_t kBlocksPerPile = 32;

// A free block holds the links that lead to others; a block in use is all its user's.
struct Block {
  Block* next;      // in the same pile
  Block* nextPile;  // of the first block of a pile that waits in sPiles
};
// The free blocks of one size that a thread keeps.
struct alignas(32) Shelf {
  Block* first;   // up to a pile of free blocks
  Block* spare;   // a full pile, or null
  uint32_t room;  // how many more blocks `first` takes

  // Only while `first` holds a block.
  void* Take() {
    Block* block = first;
    first = block->next;
    ++room;
    return block;
  }
  // Keeps freed memory, which then holds the link to the next free block itself.
  void Give(void* memory) {
    auto* block = new (memory) Block;
    block->next = first;
    first = block;
    --room;
  }
};
constinit thread_local Shelf sShelves[kMaxPooledSize / kSizeStep + 1] = {};

constinit std::mutex sMutex;
constinit Block* sPiles[kMaxPooledSize / kSizeStep + 1] = {};  // piles that any thread may take, by size

// Puts a pile of free blocks where any thread can take it.
void GiveToOtherThreads(Shelf& shelf, Block* pile) {
  if (!pile) return;
  std::lock_guard lock(sMutex);
  pile->nextPile = std::exchange(sPiles[&shelf - sShelves], pile);
}
// Sees to it that the blocks of the calling thread aren't lost when it ends. Only its first call on a thread does
// something: it makes `leave`, which is destroyed with the thread.
void GiveAllWhenThreadEnds() {
  struct Leave {
    ~Leave() {
      for (auto& shelf : sShelves) {
        GiveToOtherThreads(shelf, shelf.first);
        GiveToOtherThreads(shelf, shelf.spare);
        shelf = {};
      }
    }
  };
  static thread_local Leave leave;
}

// Frees a block for which `first` has no room: that pile becomes the spare one, and a new one begins.
[[gnu::noinline]] void GiveToFull(Shelf& shelf, void* memory) {
  GiveAllWhenThreadEnds();
  GiveToOtherThreads(shelf, shelf.spare);
  shelf = {nullptr, shelf.first, kBlocksPerPile};
  shelf.Give(memory);
}

// A pile of new blocks of so many bytes. Their memory is kept until the program ends.
Block* NewPile(size_t size) {
  Block* pile = nullptr;
  auto* memory = new std::byte[size * kBlocksPerPile];
  for (uint32_t i = 0; i < kBlocksPerPile; ++i) pile = new (memory + i * size) Block{pile, nullptr};
  return pile;
}

// Takes a block when `first` has none: from the spare pile, one of another thread, or a new one.
[[gnu::noinline]] void* TakeFromEmpty(Shelf& shelf) {
  GiveAllWhenThreadEnds();
  size_t shelfIndex = &shelf - sShelves;
  shelf.first = std::exchange(shelf.spare, nullptr);
  shelf.room = 0;  // The pile that it gets now counts as full, also a smaller one that an ended thread has left.
  if (!shelf.first) {
    std::lock_guard lock(sMutex);
    shelf.first = sPiles[shelfIndex];
    if (shelf.first) sPiles[shelfIndex] = shelf.first->nextPile;
  }
  if (!shelf.first) shelf.first = NewPile(shelfIndex * kSizeStep);
  return shelf.Take();
}

}  // namespace

// Small blocks come from those that this thread keeps, on a shelf for each size.
void* Pool::Allocate(size_t size) {
  if (size > kMaxPooledSize) return ::operator new(size);
  Shelf& shelf = sShelves[(size + kSizeStep - 1) / kSizeStep];
  return shelf.first ? shelf.Take() : TakeFromEmpty(shelf);
}

void Pool::Free(void* memory, size_t size) {
  if (size > kMaxPooledSize) return ::operator delete(memory);
  Shelf& shelf = sShelves[(size + kSizeStep - 1) / kSizeStep];
  if (shelf.room > 0)
    shelf.Give(memory);
  else
    GiveToFull(shelf, memory);
}
