#pragma once
// SavedMap and SavedSet: a Map and a Set whose entries are saved one by one, for what grows with the number of players.
// They know which entries may have changed, so that a save looks at no others.
//
//   struct Saved {
//     SavedMap<int32_t, List<Letter>> Boxes;  // by player
//     int64_t LastId = 0;
//     DESCRIBE(Saved, Boxes, LastId)
//   } saved;
//
// They work only as members of a struct that is saved, not within other containers. Whoever walks through one can only
// read; an entry is changed through `[]`, `at`, `Find` or `Get`:
//
//   for (auto& [id, guild] : saved.Guilds)                     // `guild` is a const Guild*
//     if (guild->Members.empty()) saved.Guilds.at(id)->Name = "";
//
// A record (Ref) may be kept and changed later: it is looked at in each save as long as somebody else holds it.

#include <functional>

#include "core/codec.h"

// What a SavedMap is to the one who saves it.
class SavedRows {
 public:
  // `value` is empty for an entry that is gone; else it holds at least one byte.
  using TakeRow = std::function<void(Bytes key, Bytes value)>;
  virtual void CollectRows(const TakeRow& take) const = 0;  // those that may have changed since the last save
  virtual void CollectAllRows(const TakeRow& take) const = 0;
  virtual void RowsWereSaved() = 0;
  virtual void ReadRow(WireReader& key, WireReader& value) = 0;

  // By this a described member is known to be a SavedMap.
  static constexpr ContainerAccess kAccess{};

 protected:
  ~SavedRows() = default;
};

template <class K, class V>
class SavedMap : public SavedRows {
  static constexpr bool kHoldsRecords = Codec<V>::kind == ValueKind::Record;

 public:
  SavedMap() = default;
  SavedMap(EmptyTag) {}

  bool empty() const { return myEntries.empty(); }
  size_t size() const { return myEntries.size(); }
  int Count() const { return myEntries.Count(); }
  bool contains(const K& key) const { return myEntries.contains(key); }

  // To read an entry; null when there is none. An entry that is a record is read by `Read`.
  const V* Find(const K& key) const
    requires(!kHoldsRecords)
  {
    return myEntries.Find(key);
  }
  V Get(const K& key, V fallback = {}) const
    requires(!kHoldsRecords)
  {
    return myEntries.Get(key, std::move(fallback));
  }
  auto Read(const K& key) const  // null when there is none
    requires(kHoldsRecords)
  {
    const V* found = myEntries.Find(key);
    return static_cast<const typename V::element_type*>(found ? found->get() : nullptr);
  }

  // To change an entry, or to get a record that may be changed.
  V* Find(const K& key) {
    V* found = myEntries.Find(key);
    if (found) MarkForSave(key);
    return found;
  }
  V Get(const K& key, V fallback = {})
    requires(kHoldsRecords)
  {
    V* found = Find(key);
    return found ? *found : std::move(fallback);
  }
  V& at(const K& key) {
    MarkForSave(key);
    return myEntries.at(key);
  }
  V& operator[](const K& key) {
    MarkForSave(key);
    return myEntries[key];
  }
  bool erase(const K& key) {
    if (contains(key)) MarkForSave(key);  // before its end, as `key` may be a part of the entry
    return myEntries.erase(key);
  }
  void clear() {
    for (auto& [key, value] : myEntries) MarkForSave(key);
    myEntries.clear();
  }

  // ---- walking through it

  class ConstRecordIterator;
  auto begin() const {
    if constexpr (kHoldsRecords)
      return ConstRecordIterator(myEntries.begin(), myEntries.end());
    else
      return myEntries.begin();
  }
  auto end() const {
    if constexpr (kHoldsRecords)
      return ConstRecordIterator(myEntries.end(), myEntries.end());
    else
      return myEntries.end();
  }

  // ---- saving it

  void CollectRows(const TakeRow& take) const override {
    for (auto& key : myToSave) TakeEntry(key, myEntries.Find(key), take);
    for (auto& key : myToSaveAgain)
      if (!myToSave.contains(key)) TakeEntry(key, myEntries.Find(key), take);
  }
  void CollectAllRows(const TakeRow& take) const override {
    for (auto& [key, value] : myEntries) TakeEntry(key, &value, take);
  }
  // What has just been saved is saved once more the next time, as steps after a reply may still change it.
  void RowsWereSaved() override {
    Set<K> savedTwice = std::exchange(myToSaveAgain, Empty);
    myToSaveAgain = std::exchange(myToSave, Empty);
    // Whoever still holds a record may change it at any time, so it is saved again and again.
    if constexpr (kHoldsRecords) {
      for (auto& key : savedTwice) {
        const V* record = myEntries.Find(key);
        if (record && *record && (*record)->IsShared()) myToSaveAgain.Add(key);
      }
    }
  }
  void ReadRow(WireReader& keyBytes, WireReader& valueBytes) override {
    K key{};
    V value{};
    Codec<K>::Read(keyBytes, key);
    Codec<V>::Read(valueBytes, value);
    if constexpr (kHoldsRecords)
      if (!value) throw AccessError("it holds no record");  // Loops read the records without a check.
    myEntries[key] = std::move(value);
  }

 private:
  void MarkForSave(const K& key) { myToSave.Add(key); }
  // `value` is null for an entry that is gone.
  static void TakeEntry(const K& key, const V* value, const TakeRow& take) {
    WireWriter keyBytes, valueBytes;
    Codec<K>::Write(keyBytes, key);
    if (value) Codec<V>::Write(valueBytes, *value);
    take(keyBytes.Written(), valueBytes.Written());
  }

  Map<K, V> myEntries = Empty;
  Set<K> myToSave = Empty;       // keys whose entries may have changed since the last save
  Set<K> myToSaveAgain = Empty;  // the same between the last two saves, or records that somebody else still holds
};

// Gives the key and a pointer to the record, through which one can only read.
template <class K, class V>
class SavedMap<K, V>::ConstRecordIterator {
 public:
  using Inner = typename Map<K, V>::const_iterator;
  using iterator_category = std::forward_iterator_tag;
  using value_type = std::pair<K, const typename V::element_type*>;
  using difference_type = std::ptrdiff_t;
  using reference = const value_type&;
  using pointer = const value_type*;
  ConstRecordIterator() = default;
  ConstRecordIterator(Inner position, Inner end) : myPosition(position), myEnd(end) { ReadEntry(); }
  reference operator*() const { return myEntry; }
  pointer operator->() const { return &myEntry; }
  ConstRecordIterator& operator++() {
    ++myPosition;
    ReadEntry();
    return *this;
  }
  ConstRecordIterator operator++(int) {
    auto old = *this;
    ++*this;
    return old;
  }
  bool operator==(const ConstRecordIterator& other) const { return myPosition == other.myPosition; }

 private:
  void ReadEntry() {
    if (myPosition != myEnd) myEntry = {myPosition->first, myPosition->second.get()};
  }
  Inner myPosition, myEnd;
  value_type myEntry{};
};

template <class T>
class SavedSet : public SavedMap<T, bool> {
  using Base = SavedMap<T, bool>;

 public:
  SavedSet() = default;
  SavedSet(EmptyTag) {}
  bool Add(const T& item) {  // whether it is new
    if (this->contains(item)) return false;
    return (*this)[item] = true;
  }
};

// Within its struct it is written as none, since its entries have rows of their own.
template <class S>
struct SavedRowsCodec {
  static constexpr auto kind = ValueKind::Map;
  static constexpr void Describe(ValueType& type) { type.container = &SavedRows::kAccess; }
  static void Write(WireWriter& out, const S&) { out.Nil(); }
  static void Read(WireReader& in, S&) {
    if (!in.SkipNil()) throw AccessError("it holds entries that should have rows of their own");
  }
  static Json ToJson(const S&) { return {}; }
  static void FromJson(const Json&, S&) {}
  static bool Same(const S& a, const S& b) { return &a == &b; }
};
template <class K, class V>
struct Codec<SavedMap<K, V>> : SavedRowsCodec<SavedMap<K, V>> {};
template <class T>
struct Codec<SavedSet<T>> : SavedRowsCodec<SavedSet<T>> {};

// Calls `visit(name, savedRows)` for each SavedMap in a described struct. By kAccess it is told from other members.
inline void VisitSavedRows(const ValueType& type, void* object, auto visit) {
  for (auto& member : type.members())
    if (member.type->container == &SavedRows::kAccess)
      visit(member.name, *static_cast<SavedRows*>(member.AddressIn(object)));
}
