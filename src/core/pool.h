#pragma once
// Memory for records and containers, of which many small blocks come and go. Any thread may take and free them.

#include <cstddef>

struct Pool {
  static void* Allocate(size_t size);           // `size` is above 0
  static void Free(void* memory, size_t size);  // with the size that was asked for
};

template <class T>
struct PoolAllocator {
  using value_type = T;
  PoolAllocator() = default;
  template <class U>
  PoolAllocator(const PoolAllocator<U>&) {}
  T* allocate(size_t count) { return static_cast<T*>(Pool::Allocate(count * sizeof(T))); }
  void deallocate(T* items, size_t count) { Pool::Free(items, count * sizeof(T)); }
  bool operator==(const PoolAllocator&) const = default;
};
