#pragma once
// Text, List, Set and Map: the containers of records, tables and templates.
//
// A container can be absent, which means that nobody has set it yet. The wire and a few rules tell that from one that
// is set and empty; everywhere else an absent container behaves as an empty one.
//
//   List<int32_t> ids;          // absent
//   List<int32_t> ids = Empty;  // set, without items

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "core/error.h"
#include "core/pool.h"

inline constexpr struct EmptyTag {
} Empty;
inline constexpr struct AbsentTag {
} Absent;

class Text : public std::string {
 public:
  using std::string::string;
  Text() = default;
  Text(EmptyTag) : myPresent(true) {}
  Text(AbsentTag) {}
  Text(const char* text) : std::string(text), myPresent(true) {}
  Text(std::string text) : std::string(std::move(text)), myPresent(true) {}
  explicit Text(std::string_view text) : std::string(text), myPresent(true) {}
  template <class S>  // as a template it doesn't take `= {}`, which makes the text absent
    requires(std::is_convertible_v<const S&, std::string_view> && !std::is_same_v<S, Text>)
  Text& operator=(const S& text) {
    assign(std::string_view(text));
    myPresent = true;
    return *this;
  }

  bool IsAbsent() const { return !myPresent && empty(); }
  // Whether both have the same characters and both or neither are absent.
  static bool Same(const Text& a, const Text& b) { return a.IsAbsent() == b.IsAbsent() && a == b; }

 private:
  bool myPresent = false;
};

template <class T>
class List {
 public:
  using Item = std::conditional_t<std::is_same_v<T, bool>, uint8_t, T>;  // there are no references to a vector's bools
  using Items = std::vector<Item, PoolAllocator<Item>>;
  using value_type = T;
  using iterator = typename Items::iterator;
  using const_iterator = typename Items::const_iterator;

  List() = default;
  List(EmptyTag) : myPresent(true) {}
  List(AbsentTag) {}
  List(std::initializer_list<T> items) : myItems(items.begin(), items.end()), myPresent(true) {}
  List(std::initializer_list<EmptyTag>) : myPresent(true) {}  // `= {Empty}`, which would else be one empty text
  List(std::initializer_list<AbsentTag>) {}
  template <class It, class = typename std::iterator_traits<It>::iterator_category>
  List(It first, It last) : myItems(first, last), myPresent(true) {}

  bool IsAbsent() const { return !myPresent && myItems.empty(); }
  bool empty() const { return myItems.empty(); }
  size_t size() const { return myItems.size(); }
  int Count() const { return static_cast<int>(myItems.size()); }
  auto begin() { return myItems.begin(); }
  auto end() { return myItems.end(); }
  auto begin() const { return myItems.begin(); }
  auto end() const { return myItems.end(); }
  auto data() { return myItems.data(); }
  auto data() const { return myItems.data(); }
  auto& front() { return (*this)[0]; }
  const auto& front() const { return (*this)[0]; }
  auto& back() { return (*this)[size() - 1]; }
  const auto& back() const { return (*this)[size() - 1]; }

  // Checked: an index out of range throws.
  auto& operator[](size_t index) {
    Check(index);
    return myItems[index];
  }
  const auto& operator[](size_t index) const {
    Check(index);
    return myItems[index];
  }
  bool HasIndex(int64_t index) const { return index >= 0 && index < static_cast<int64_t>(size()); }

  void push_back(T item) {
    myItems.push_back(std::move(item));
    myPresent = true;
  }
  template <class... A>
  auto& emplace_back(A&&... args) {
    myPresent = true;
    return myItems.emplace_back(std::forward<A>(args)...);
  }
  void pop_back() {
    Check(0);
    myItems.pop_back();
  }
  template <class... A>
  auto insert(const_iterator before, A&&... args) {
    myPresent = true;
    return myItems.insert(before, std::forward<A>(args)...);
  }
  auto erase(const_iterator item) { return myItems.erase(item); }
  auto erase(const_iterator first, const_iterator last) { return myItems.erase(first, last); }
  void RemoveAt(size_t index) {
    Check(index);
    myItems.erase(myItems.begin() + static_cast<std::ptrdiff_t>(index));
  }
  // Removes the first item that equals this one. False when there is none.
  bool Remove(const T& item) {
    int index = IndexOf(item);
    if (index < 0) return false;
    RemoveAt(static_cast<size_t>(index));
    return true;
  }
  bool contains(const T& item) const { return std::find(myItems.begin(), myItems.end(), item) != myItems.end(); }
  int IndexOf(const T& item) const {  // -1 when there is none
    auto found = std::find(myItems.begin(), myItems.end(), item);
    return found == myItems.end() ? -1 : static_cast<int>(found - myItems.begin());
  }
  void clear() {
    myItems.clear();
    myPresent = true;
  }
  void reserve(size_t count) { myItems.reserve(count); }
  void resize(size_t count) {
    myItems.resize(count);
    myPresent = true;
  }
  friend bool operator==(const List& a, const List& b) { return a.myItems == b.myItems; }

 private:
  void Check(size_t index) const {
    if (index >= myItems.size()) [[unlikely]]
      ThrowIndexError(index, myItems.size());
  }
  Items myItems;
  bool myPresent = false;
};

// The hash table of a Map: it finds the slot in which the entry of a key lies. A map makes it when it is searched and
// has more than a few entries. As several threads may search a map at once, the first one to have made a table sets it.
// Copies of a map make a table of their own.
class SlotIndex {
 public:
  SlotIndex() = default;
  SlotIndex(const SlotIndex&) {}
  SlotIndex(SlotIndex&& other) noexcept { Swap(other); }
  SlotIndex& operator=(SlotIndex other) noexcept {
    Swap(other);
    return *this;
  }
  ~SlotIndex() { Drop(); }

  bool IsMade() const { return Get() != nullptr; }
  void Make(size_t slots);  // an empty table with room for so many
  // Takes over the table of `made`, unless another thread has been faster.
  void TakeOverIfNone(SlotIndex& made) const;
  // Adds the slot of a new key. A table that gets too full is dropped instead, and the map makes a larger one.
  void Add(size_t hash, int32_t slot);
  void Remove(size_t hash, int32_t slot);
  // The slot with this hash of which `hasKey` says that it has the right key, or -1.
  template <class F>
  int32_t Find(size_t hash, F hasKey) const {
    for (const Table& table = *Get();; ++hash) {
      int32_t place = table.places[hash & table.mask];
      if (place > 0 && hasKey(place - 1)) return place - 1;
      if (place == kFree) return -1;
    }
  }
  void Drop() {
    if (Get()) Free();
  }

 private:
  // A slot is noted at the place that its hash gives, or at the next free one behind it.
  static constexpr int32_t kFree = 0;
  static constexpr int32_t kRemoved = -1;  // a search goes on behind it
  struct Table {
    uint32_t mask;      // number of places - 1
    uint32_t used;      // places that aren't free
    int32_t places[1];  // in truth mask + 1: a slot's number + 1, kFree or kRemoved
  };
  Table* Get() const { return myTable.load(std::memory_order_acquire); }
  void Swap(SlotIndex& other) {
    Table* mine = Get();
    myTable.store(other.Get(), std::memory_order_relaxed);
    other.myTable.store(mine, std::memory_order_relaxed);
  }
  void Free();
  mutable std::atomic<Table*> myTable{nullptr};
};

// Keeps its entries in the order in which they were added, but a new one takes the place of the entry removed last.
//
//   map.at(key)      // throws when the key is missing
//   map[key]         // adds the key when it is missing
//   map.Get(key, 5)  // a copy of the value, or 5
//   map.Find(key)    // a pointer to the value, or null
template <class K, class V>
class Map {
  static constexpr int32_t kUsed = -2;  // `next` of a slot that holds an entry
  static constexpr int32_t kEnd = -1;   // `next` of the last free slot
  struct Slot {
    std::pair<K, V> entry{};
    int32_t next = kUsed;  // of a free slot the next free one
  };
  using Slots = std::vector<Slot, PoolAllocator<Slot>>;

  template <bool Const>
  class Iterator {
   public:
    using Vector = std::conditional_t<Const, const Slots, Slots>;
    using iterator_category = std::forward_iterator_tag;
    using value_type = std::pair<K, V>;
    using difference_type = std::ptrdiff_t;
    using reference = std::conditional_t<Const, const value_type&, value_type&>;
    using pointer = std::remove_reference_t<reference>*;
    Iterator() = default;
    Iterator(Vector* slots, size_t slot) : mySlots(slots), mySlot(slot) { SkipFreeSlots(); }
    reference operator*() const { return (*mySlots)[mySlot].entry; }
    pointer operator->() const { return &(*mySlots)[mySlot].entry; }
    Iterator& operator++() {
      ++mySlot;
      SkipFreeSlots();
      return *this;
    }
    Iterator operator++(int) {
      auto old = *this;
      ++*this;
      return old;
    }
    bool operator==(const Iterator& other) const { return mySlot == other.mySlot; }
    size_t Index() const { return mySlot; }

   private:
    void SkipFreeSlots() {
      while (mySlot < mySlots->size() && (*mySlots)[mySlot].next != kUsed) ++mySlot;
    }
    Vector* mySlots = nullptr;
    size_t mySlot = 0;
  };

 public:
  using key_type = K;
  using mapped_type = V;
  using value_type = std::pair<K, V>;
  using iterator = Iterator<false>;
  using const_iterator = Iterator<true>;

  Map() = default;
  Map(EmptyTag) : myPresent(true) {}
  Map(AbsentTag) {}
  Map(std::initializer_list<value_type> entries) : myPresent(true) {
    for (auto& [key, value] : entries) (*this)[key] = value;
  }

  bool IsAbsent() const { return !myPresent && empty(); }
  bool empty() const { return myCount == 0; }
  size_t size() const { return myCount; }
  int Count() const { return static_cast<int>(myCount); }
  iterator begin() { return {&mySlots, 0}; }
  iterator end() { return {&mySlots, mySlots.size()}; }
  const_iterator begin() const { return {&mySlots, 0}; }
  const_iterator end() const { return {&mySlots, mySlots.size()}; }

  template <class Q>
  V* Find(const Q& key) {
    int32_t slot = Locate(key);
    return slot < 0 ? nullptr : &mySlots[slot].entry.second;
  }
  template <class Q>
  const V* Find(const Q& key) const {
    int32_t slot = Locate(key);
    return slot < 0 ? nullptr : &mySlots[slot].entry.second;
  }
  template <class Q>
  iterator find(const Q& key) {
    int32_t slot = Locate(key);
    return slot < 0 ? end() : iterator(&mySlots, slot);
  }
  template <class Q>
  const_iterator find(const Q& key) const {
    int32_t slot = Locate(key);
    return slot < 0 ? end() : const_iterator(&mySlots, slot);
  }
  template <class Q>
  bool contains(const Q& key) const {
    return Locate(key) >= 0;
  }
  template <class Q>
  V& at(const Q& key) {
    V* found = Find(key);
    if (!found) ThrowKeyError("Map");
    return *found;
  }
  template <class Q>
  const V& at(const Q& key) const {
    const V* found = Find(key);
    if (!found) ThrowKeyError("Map");
    return *found;
  }
  template <class Q>
  V Get(const Q& key, V fallback = {}) const {
    const V* found = Find(key);
    return found ? *found : std::move(fallback);
  }

  // Walks over the keys of a map that may change meanwhile: `slot` begins at 0 and is moved on by each call. Null at
  // the end.
  const K* NextKey(size_t& slot) const {
    while (slot < mySlots.size() && mySlots[slot].next != kUsed) ++slot;
    if (slot >= mySlots.size()) return nullptr;
    return &mySlots[slot++].entry.first;
  }

  V& operator[](const K& key) {
    int32_t slot = Locate(key);
    return slot < 0 ? AddEntry(key) : mySlots[slot].entry.second;
  }
  void Add(K key, V value) { Add(std::move(key)) = std::move(value); }
  V& Add(K key) {  // throws when the key is there already
    if (Locate(key) >= 0) ThrowDuplicateKey();
    return AddEntry(std::move(key));
  }
  template <class Q>
  bool erase(const Q& key) {  // false when the key is missing
    int32_t slot = Locate(key);
    if (slot < 0) return false;
    if (myIndex.IsMade()) myIndex.Remove(Hash(mySlots[slot].entry.first), slot);
    mySlots[slot].entry = {};
    mySlots[slot].next = myFirstFree;
    myFirstFree = slot;
    --myCount;
    return true;
  }
  void clear() {
    mySlots.clear();
    myIndex.Drop();
    myFirstFree = kEnd;  // No slot is free.
    myCount = 0;
    myPresent = true;  // A cleared map is empty, but not absent.
  }
  void reserve(size_t count) { mySlots.reserve(count); }
  // Fills a new map quickly: AddSlots gives slots whose entries the caller sets, and RequireUniqueKeys throws
  // afterwards if a key came twice.
  std::span<Slot> AddSlots(size_t count) {
    mySlots.resize(mySlots.size() + count);
    myCount += count;
    myPresent = true;
    return std::span(mySlots).last(count);
  }
  void RequireUniqueKeys() const {
    // Most maps come with rising keys, of which none can be there twice.
    auto doesNotRise = [](const Slot& a, const Slot& b) { return !(a.entry.first < b.entry.first); };
    if (std::adjacent_find(mySlots.begin(), mySlots.end(), doesNotRise) == mySlots.end()) return;
    // Otherwise a search must find each key in its own slot, and not in one before it.
    for (size_t i = 0; i < mySlots.size(); ++i)
      if (Locate(mySlots[i].entry.first) != static_cast<int32_t>(i)) ThrowDuplicateKey();
  }
  friend bool operator==(const Map& a, const Map& b) {
    return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin());
  }

 private:
  static constexpr size_t kMaxUnindexed = 8;  // With no more slots than that they are searched one by one.
  template <class Q>
  static size_t Hash(const Q& key) {
    uint64_t hash;
    if constexpr (std::is_convertible_v<const Q&, std::string_view>)
      hash = std::hash<std::string_view>()(key);
    else
      hash = static_cast<uint64_t>(key);
    // An odd number without a pattern spreads neighbouring keys. The product's upper bits are the best mixed ones.
    constexpr uint64_t kSpread = 0x9E3779B97F4A7C15;
    return hash * kSpread >> 20;
  }
  template <class Q>
  int32_t Locate(const Q& key) const {  // the slot of a key, or -1
    // So few slots are searched without a hash table.
    if (mySlots.size() <= kMaxUnindexed) {
      for (size_t i = 0; i < mySlots.size(); ++i)
        if (mySlots[i].next == kUsed && mySlots[i].entry.first == key) return static_cast<int32_t>(i);
      return -1;
    }
    if (!myIndex.IsMade()) [[unlikely]]
      MakeIndex();
    return myIndex.Find(Hash(key), [&](int32_t slot) { return mySlots[slot].entry.first == key; });
  }
  void MakeIndex() const {
    SlotIndex made;
    made.Make(mySlots.size());
    for (size_t i = 0; i < mySlots.size(); ++i)
      if (mySlots[i].next == kUsed) made.Add(Hash(mySlots[i].entry.first), static_cast<int32_t>(i));
    myIndex.TakeOverIfNone(made);
  }
  // Adds a key that the map doesn't have yet.
  V& AddEntry(K key) {
    int32_t index = myFirstFree;
    if (index >= 0) {  // The slot of the entry removed last. Its `next` is the free slot after it, or kEnd.
      myFirstFree = mySlots[index].next;
    } else {
      index = static_cast<int32_t>(mySlots.size());
      mySlots.emplace_back();
    }
    Slot& slot = mySlots[index];
    slot.entry.first = std::move(key);
    slot.next = kUsed;  // It isn't free any more.
    ++myCount;
    myPresent = true;
    if (myIndex.IsMade()) myIndex.Add(Hash(slot.entry.first), index);
    return slot.entry.second;
  }

  Slots mySlots;
  SlotIndex myIndex;
  int32_t myFirstFree = kEnd;
  uint32_t myCount = 0;
  bool myPresent = false;
};

// A set whose items keep the order of a Map's keys.
template <class T>
class Set {
  struct Nothing {
    bool operator==(const Nothing&) const = default;
  };
  using Items = Map<T, Nothing>;

 public:
  using value_type = T;
  struct const_iterator {
    using iterator_category = std::forward_iterator_tag;
    using value_type = T;
    using difference_type = std::ptrdiff_t;
    using reference = const T&;
    using pointer = const T*;
    typename Items::const_iterator entry;
    const T& operator*() const { return entry->first; }
    const T* operator->() const { return &entry->first; }
    const_iterator& operator++() {
      ++entry;
      return *this;
    }
    const_iterator operator++(int) {
      auto old = *this;
      ++entry;
      return old;
    }
    bool operator==(const const_iterator&) const = default;
  };
  using iterator = const_iterator;

  Set() = default;
  Set(EmptyTag) : myItems(Empty) {}
  Set(AbsentTag) {}
  Set(std::initializer_list<T> items) : myItems(Empty) {
    for (auto& item : items) Add(item);
  }
  Set(std::initializer_list<EmptyTag>) : myItems(Empty) {}
  Set(std::initializer_list<AbsentTag>) {}
  bool IsAbsent() const { return myItems.IsAbsent(); }
  bool empty() const { return myItems.empty(); }
  size_t size() const { return myItems.size(); }
  int Count() const { return myItems.Count(); }
  const_iterator begin() const { return {myItems.begin()}; }
  const_iterator end() const { return {myItems.end()}; }
  template <class Q>
  bool contains(const Q& item) const {
    return myItems.contains(item);
  }
  bool Add(const T& item) {  // false when it is there already
    size_t before = size();
    myItems[item];
    return size() != before;
  }
  template <class Q>
  bool erase(const Q& item) {
    return myItems.erase(item);
  }
  void clear() { myItems.clear(); }
  const T* NextKey(size_t& slot) const { return myItems.NextKey(slot); }  // as Map::NextKey
  void reserve(size_t count) { myItems.reserve(count); }
  friend bool operator==(const Set&, const Set&) = default;

 private:
  Items myItems;
};
