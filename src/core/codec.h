#pragma once
// How each type of member is written and read. Only sources that register classes or read tables include this.
//
// A new type of member is one Codec<T> with its kind and four functions: Write and Read for the wire, ToJson and
// FromJson. It may also have Same, where == doesn't serve, and Describe, which fills the rest of its ValueType.

#include <fmt/format.h>

#include <cmath>
#include <limits>
#include <span>

#include "core/containers.h"
#include "core/date_time.h"
#include "core/decimal.h"
#include "core/describe.h"
#include "core/enum_names.h"
#include "core/json.h"
#include "core/record.h"
#include "core/vector.h"
#include "core/wire.h"

template <class T>
struct Codec;

// The ValueType of T: its Codec for those who have only an address.
template <class T>
struct ValueTypeOf {
  using C = Codec<T>;
  static const T& Of(const void* value) { return *static_cast<const T*>(value); }
  static T& Of(void* value) { return *static_cast<T*>(value); }
  static void Write(WireWriter& out, const void* value) { C::Write(out, Of(value)); }
  static void Read(WireReader& in, void* value) { C::Read(in, Of(value)); }
  static Json ToJson(const void* value) { return C::ToJson(Of(value)); }
  static void FromJson(const Json& json, void* value) { C::FromJson(json, Of(value)); }
  static bool Same(const void* a, const void* b) {
    if constexpr (requires { C::Same(Of(a), Of(b)); })
      return C::Same(Of(a), Of(b));
    else
      return Of(a) == Of(b);
  }
  static void Copy(const void* from, void* to) { Of(to) = Of(from); }
  static void Reset(void* value) { Of(value) = T{}; }

  static constexpr ValueType Make() {
    ValueType type{C::kind, sizeof(T), Write, Read, ToJson, FromJson, Same, Copy, Reset};
    type.pointerType = &typeid(T*);
    if constexpr (requires { C::Describe(type); }) C::Describe(type);
    return type;
  }
  static constexpr ValueType value = Make();
};

template <class T>
inline constexpr const ValueType* TypeOf = &ValueTypeOf<T>::value;

// ---- containers and structs for those who don't know their type (ContainerAccess)

template <class T>
struct ContainerAccessOf {
  static void* Copy(const void* value) { return value ? new T(*static_cast<const T*>(value)) : new T(); }
  static void Drop(void* value) { delete static_cast<T*>(value); }
  static size_t Count(const void* items) { return static_cast<const T*>(items)->size(); }
  static constexpr ContainerAccess value{Copy, Drop};
};
template <class T>
struct ListAccessOf : ContainerAccessOf<List<T>> {
  static size_t Key(const void* key) { return *static_cast<const size_t*>(key); }
  // The item at this index, or null. With `add`, the index behind the last item makes a new one.
  static void* Find(void* items, const void* key, bool add) {
    auto& list = *static_cast<List<T>*>(items);
    if (add && Key(key) == list.size()) list.emplace_back();
    return Key(key) < list.size() ? &list[Key(key)] : nullptr;
  }
  static void Erase(void* items, const void* key) { static_cast<List<T>*>(items)->RemoveAt(Key(key)); }
  static constexpr ContainerAccess value{ListAccessOf::Copy, ListAccessOf::Drop, ListAccessOf::Count, Find, Erase};
};
template <class K, class Items>
struct KeyedAccessOf : ContainerAccessOf<Items> {
  static const K& Key(const void* key) { return *static_cast<const K*>(key); }
  // The value of this key, or null. With `add`, a missing key is added with an empty value.
  static void* Find(void* items, const void* key, bool add) {
    auto& all = *static_cast<Items*>(items);
    if constexpr (!requires { typename Items::mapped_type; }) {  // a Set
      if (add) all.Add(Key(key));
      return all.contains(Key(key)) ? const_cast<void*>(key) : nullptr;  // An item is its own key.
    } else {
      return add ? &all[Key(key)] : all.Find(Key(key));
    }
  }
  static void Erase(void* items, const void* key) { static_cast<Items*>(items)->erase(Key(key)); }
  static const void* Next(void* items, size_t& slot) { return static_cast<Items*>(items)->NextKey(slot); }
  static constexpr ContainerAccess value{
      KeyedAccessOf::Copy, KeyedAccessOf::Drop, KeyedAccessOf::Count, Find, Erase, Next};
};

// ---- plain values

template <>
struct Codec<bool> {
  static constexpr auto kind = ValueKind::Bool;
  static void Write(WireWriter& out, bool value) { out.Bool(value); }
  static void Read(WireReader& in, bool& value) { value = in.Bool(); }
  static Json ToJson(bool value) { return value; }
  static void FromJson(const Json& json, bool& value) {
    value = json.IsNumber() ? json.AsInteger() != 0 : json.AsBool();
  }
};

template <class T>
  requires std::is_integral_v<T>
struct Codec<T> {
  static constexpr auto kind = ValueKind::Integer;
  static constexpr void Describe(ValueType& type) { type.isSigned = std::is_signed_v<T>; }
  static void Write(WireWriter& out, T value) {
    if constexpr (std::is_signed_v<T>)
      out.Int(value);
    else
      out.Uint(value);
  }
  static void Read(WireReader& in, T& value) { value = in.Int<T>(); }
  static Json ToJson(T value) { return value; }
  static void FromJson(const Json& json, T& value) {
    int64_t number = json.AsInteger();
    if (!std::in_range<T>(number)) json.ThrowExpected("a smaller number");
    value = static_cast<T>(number);
  }
};

template <class T>
  requires std::is_enum_v<T>
struct Codec<T> {
  static_assert(sizeof(T) == 4);
  static constexpr auto kind = ValueKind::Enum;
  static constexpr void Describe(ValueType& type) {
    if constexpr (requires { EnumList(T()); }) type.enumList = EnumList(T());
  }
  static void Write(WireWriter& out, T value) { out.Int(static_cast<int32_t>(value)); }
  static void Read(WireReader& in, T& value) { value = static_cast<T>(in.Int<int32_t>()); }
  static Json ToJson(T value) { return static_cast<int32_t>(value); }
  static void FromJson(const Json& json, T& value) {
    if constexpr (requires { EnumList(T()); }) {
      if (json.IsString()) {
        auto found = EnumNames::Of(EnumList(T())).Value(json.AsString());
        if (!found) json.ThrowExpected("the name of a value");
        return void(value = static_cast<T>(*found));
      }
    }
    int32_t number;
    Codec<int32_t>::FromJson(json, number);
    value = static_cast<T>(number);
  }
};

template <class T>
  requires std::is_floating_point_v<T>
struct Codec<T> {
  static constexpr auto kind = sizeof(T) == 4 ? ValueKind::Float : ValueKind::Double;
  static void Write(WireWriter& out, T value) {
    if constexpr (sizeof(T) == 4)
      out.Float(value);
    else
      out.TypeAndValue(WireForm::Float64, std::bit_cast<uint64_t>(value));
  }
  static void Read(WireReader& in, T& value) {
    if constexpr (sizeof(T) == 4)
      value = in.Float();
    else if (uint8_t form = in.Byte(); form == WireForm::Float64)
      value = std::bit_cast<T>(in.Raw<uint64_t>());
    else
      WireReader::ThrowBadCode(form);
  }
  // The shortest text that reads back as the same float, not the float's digits as a double.
  static Json ToJson(T value) {
    if constexpr (sizeof(T) == 4)
      return std::isfinite(value) ? std::stod(fmt::format("{}", value)) : static_cast<double>(value);
    else
      return value;
  }
  static void FromJson(const Json& json, T& value) { value = static_cast<T>(json.AsNumber()); }
  static bool Same(T a, T b) { return a == b || (std::isnan(a) && std::isnan(b)); }
};

template <>
struct Codec<Text> {
  static constexpr auto kind = ValueKind::Text;
  static void Write(WireWriter& out, const Text& value) {
    if (value.IsAbsent())
      out.Nil();
    else
      out.String(value);
  }
  static void Read(WireReader& in, Text& value) {
    auto text = in.String();
    bool isNil = !text.data();
    if (!isNil)
      value = text;
    else
      value = Text();
  }
  static Json ToJson(const Text& value) { return value.IsAbsent() ? Json() : Json(std::string(value)); }
  static void FromJson(const Json& json, Text& value) { value = json.IsNull() ? Text() : Text(json.AsString()); }
  static bool Same(const Text& a, const Text& b) { return Text::Same(a, b); }
};

// An array of bytes is one value on the wire, and a list of numbers elsewhere.
template <>
struct Codec<List<uint8_t>> {
  static constexpr auto kind = ValueKind::Binary;
  static void Write(WireWriter& out, const List<uint8_t>& value) {
    if (value.IsAbsent())
      out.Nil();
    else
      out.Binary({value.data(), value.size()});
  }
  static void Read(WireReader& in, List<uint8_t>& value) {
    auto bytes = in.Binary();
    bool isNil = !bytes.data();
    if (!isNil)
      value = List<uint8_t>(bytes.begin(), bytes.end());
    else
      value = Absent;
  }
  static Json ToJson(const List<uint8_t>& value) {
    return value.IsAbsent() ? Json() : Json::Array(value.begin(), value.end());
  }
  static void FromJson(const Json& json, List<uint8_t>& value) {
    value = Absent;
    if (json.IsNull()) return;
    value = Empty;
    for (auto& item : json.AsArray()) value.push_back(static_cast<uint8_t>(item.AsInteger()));
  }
  static bool Same(const List<uint8_t>& a, const List<uint8_t>& b) { return a.IsAbsent() == b.IsAbsent() && a == b; }
};

template <>
struct Codec<Decimal> {
  static constexpr auto kind = ValueKind::Decimal;
  static void Write(WireWriter& out, const Decimal& value) { out.String(value.ToString()); }
  static void Read(WireReader& in, Decimal& value) { value = Decimal::Parse(in.String()); }
  static Json ToJson(const Decimal& value) { return value.ToString(); }
  static void FromJson(const Json& json, Decimal& value) {
    value = Decimal::Parse(json.IsString() ? json.AsString() : json.ToString());
  }
};

template <>
struct Codec<DateTime> {
  static constexpr auto kind = ValueKind::DateTime;
  static void Write(WireWriter& out, DateTime value);
  static void Read(WireReader& in, DateTime& value);
  static Json ToJson(DateTime value) { return value.ToString(); }
  static void FromJson(const Json& json, DateTime& value) { value = DateTime::Parse(json.AsString()); }
};

// Vectors are {"x": 1, "y": 2} in JSON, or a plain list of numbers. On the wire a Vector2 is an array, the others are
// just their numbers.
template <class T, ValueKind Kind, size_t N>
struct FloatsCodec {
  static constexpr auto kind = Kind;
  static constexpr const char* names[] = {"x", "y", "z", "w"};
  static constexpr const char* colours[] = {"r", "g", "b", "a"};
  static const char* Name(size_t i) { return Kind == ValueKind::Color ? colours[i] : names[i]; }
  static float* Floats(T& value) { return reinterpret_cast<float*>(&value); }
  static void Write(WireWriter& out, const T& value) {
    if (Kind == ValueKind::Vector2) out.ArrayHeader(2);
    for (size_t i = 0; i < N; ++i) out.Float(Floats(const_cast<T&>(value))[i]);
  }
  static void Read(WireReader& in, T& value) {
    value = T{};
    if (Kind != ValueKind::Vector2) {  // Only a Vector2 has an array header before its numbers.
      for (size_t i = 0; i < N; ++i) Floats(value)[i] = in.Float();
      return;
    }
    size_t count;
    if (!in.ArrayHeader(count)) throw WireError("typecode is null, struct not supported");
    for (size_t i = 0; i < count; ++i) {
      if (i < N)
        Floats(value)[i] = in.Float();
      else
        in.Skip();
    }
  }
  static Json ToJson(const T& value) {
    Json json{Json::Object()};
    for (size_t i = 0; i < N; ++i) json[Name(i)] = Codec<float>::ToJson(Floats(const_cast<T&>(value))[i]);
    return json;
  }
  static void FromJson(const Json& json, T& value) {
    if (json.IsArray()) {
      if (json.AsArray().size() > N) json.ThrowExpected("fewer numbers");
      for (size_t i = 0; i < json.AsArray().size(); ++i) Codec<float>::FromJson(json.AsArray()[i], Floats(value)[i]);
      return;
    }
    json.AsObject();
    for (size_t i = 0; i < N; ++i)
      if (auto* part = json.Find(Name(i))) Codec<float>::FromJson(*part, Floats(value)[i]);
  }
};
template <>
struct Codec<Vector2> : FloatsCodec<Vector2, ValueKind::Vector2, 2> {};
template <>
struct Codec<Vector3> : FloatsCodec<Vector3, ValueKind::Vector3, 3> {};
template <>
struct Codec<Quaternion> : FloatsCodec<Quaternion, ValueKind::Quaternion, 4> {};
template <>
struct Codec<Color> : FloatsCodec<Color, ValueKind::Color, 4> {
  static void FromJson(const Json& json, Color& value);  // also "#RRGGBB" and "#RRGGBBAA"
};

template <>
struct Codec<Json> {
  static constexpr auto kind = ValueKind::Any;
  static void Write(WireWriter& out, const Json& value);
  static void Read(WireReader& in, Json& value);
  static Json ToJson(const Json& value) { return value; }
  static void FromJson(const Json& json, Json& value) { value = json; }
};

// What the codecs of containers share, so that each type of item doesn't bring its own copy.
Json ItemsToJson(const ValueType& type, const void* items, size_t count);
void ItemsFromJson(const Json& json, const ValueType& type, void* items);
bool SameItems(const ValueType& type, const void* a, const void* b, size_t count);
// Keys are the names of a JSON object: numbers and enumerations as their text.
void EntryToJson(Json& object, const ValueType& keyType, const void* key, const ValueType& type, const void* value);
void KeyFromJson(const std::string& name, uint32_t line, const ValueType& type, void* key);

// ---- described classes

// `declared` is the class that the member names, of which the record may be a derived one. Null is nil on the wire.
void WriteRecord(WireWriter& out, const ClassInfo& declared, const GSerializable* record);
void ReadRecord(WireReader& in, const ClassInfo& declared, AnyRef& value);
// Reads the entries of a map, each a 32-bit key and a record, into memory where they lie `step` bytes apart.
void ReadRecords(WireReader& in, const ClassInfo& declared, size_t count, size_t step, void* firstKey,
                 AnyRef* firstRecord);
Json RecordToJson(const GSerializable* record);
Ref<GSerializable> RecordFromJson(const Json& json, const ClassInfo& declared);
Json MembersToJson(std::span<const Member> members, const void* object);
// Reads members that another version of the program may have written: fewer of them, or more. Those that weren't sent
// are reset, and values that this version doesn't know are passed over.
void ReadSentMembers(WireReader& in, std::span<const Member> members, void* object, size_t sentCount);
// Members that the text leaves out keep their value; names that the class lacks are passed over.
void MembersFromJson(const Json& json, std::span<const Member> members, void* object);

template <class T>
concept DescribedValue =
    std::is_same_v<typename T::DescribedSelf, T> && !std::is_base_of_v<RefCounted, T> && !std::is_base_of_v<Object, T>;

template <DescribedValue T>
struct Codec<T> {
  static constexpr auto kind = ValueKind::Struct;
  static std::span<const Member> Members() {
    static const auto members = [] {
      std::vector<Member> all;
      Collect<T>(all);
      return all;
    }();
    return members;
  }
  template <class C>
  static void Collect(std::vector<Member>& all) {  // those of the bases first
    if constexpr (requires { requires std::is_same_v<typename C::DescribedChild, C>; })
      Collect<typename C::DescribedParent>(all);
    for (auto* member = C::template DescribedMembers<T>(); member->type; ++member) all.push_back(*member);
  }
  static constexpr void Describe(ValueType& type) {
    type.members = Members;
    type.container = &ContainerAccessOf<T>::value;
    type.hasSceneReferences = true;
    type.visitSceneReferences = [](void* value, auto visit, void* context) {
      for (auto& member : Members())
        if (member.type->hasSceneReferences) member.type->visitSceneReferences(member.AddressIn(value), visit, context);
    };
  }
  static void Write(WireWriter& out, const T& value) {
    out.ArrayHeader(Members().size());
    for (auto& member : Members()) member.type->write(out, member.AddressIn(&value));
  }
  static void Read(WireReader& in, T& value) {
    WireReader::DepthLimit nest(in);
    ReadSentMembers(in, Members(), &value, in.ArrayHeader());
  }
  static Json ToJson(const T& value) { return MembersToJson(Members(), &value); }
  static void FromJson(const Json& json, T& value) { MembersFromJson(json, Members(), &value); }
  static bool Same(const T& a, const T& b) {
    return std::all_of(Members().begin(), Members().end(),
                       [&](auto& member) { return member.type->same(member.AddressIn(&a), member.AddressIn(&b)); });
  }
};

template <class T>
struct Codec<Ref<T>> {
  static constexpr auto kind = ValueKind::Record;
  static constexpr void Describe(ValueType& type) { type.declaredClass = &Described<T>::info; }
  // static_cast<T*> won't do, as T may only be declared here.
  static GSerializable* Record(const Ref<T>& value) { return static_cast<GSerializable*>(value.Base()); }
  static void Write(WireWriter& out, const Ref<T>& value) { WriteRecord(out, ClassOf<T>(), Record(value)); }
  static void Read(WireReader& in, Ref<T>& value) { ReadRecord(in, ClassOf<T>(), value); }
  static Json ToJson(const Ref<T>& value) { return RecordToJson(Record(value)); }
  static void FromJson(const Json& json, Ref<T>& value) {
    value = Ref<T>::FromBase(RecordFromJson(json, ClassOf<T>()));
  }
  static bool Same(const Ref<T>& a, const Ref<T>& b) { return SameRecord(Record(a), Record(b)); }
};

// ---- containers

template <class T>
struct Codec<List<T>> {
  static constexpr auto kind = ValueKind::List;
  static constexpr void Describe(ValueType& type) {
    type.item = TypeOf<T>;
    type.container = &ListAccessOf<T>::value;
    type.hasSceneReferences = TypeOf<T>->hasSceneReferences;
    if constexpr (TypeOf<T>->hasSceneReferences) {
      type.visitSceneReferences = [](void* list, auto visit, void* context) {
        for (auto& item : *static_cast<List<T>*>(list)) TypeOf<T>->visitSceneReferences(&item, visit, context);
      };
    }
  }
  static void Write(WireWriter& out, const List<T>& value) {
    if (value.IsAbsent()) return out.Nil();
    out.ArrayHeader(value.size());
    if constexpr (std::is_integral_v<T> && !std::is_same_v<T, bool>) return out.Ints(value.data(), value.size());
    for (auto& item : value) Codec<T>::Write(out, item);
  }
  [[gnu::noinline]] static void Read(WireReader& in, List<T>& value) {
    size_t count;
    if (!in.ArrayHeader(count)) return void(value = Absent);
    if constexpr (std::is_integral_v<T> && !std::is_same_v<T, bool>) {
      value.resize(count);
      return in.Ints(value.data(), count);
    }
    value.clear();
    value.reserve(in.CountToReserve<T>(count));
    while (count-- > 0) {
      if constexpr (std::is_same_v<T, bool>)
        value.push_back(in.Bool());
      else
        Codec<T>::Read(in, value.emplace_back());
    }
  }
  static Json ToJson(const List<T>& value) {
    return value.IsAbsent() ? Json() : ItemsToJson(*TypeOf<T>, value.data(), value.size());
  }
  static void FromJson(const Json& json, List<T>& value) {
    value = Absent;
    if (json.IsNull()) return;
    value.resize(json.AsArray().size());
    ItemsFromJson(json, *TypeOf<T>, value.data());
  }
  static bool Same(const List<T>& a, const List<T>& b) {
    return a.IsAbsent() == b.IsAbsent() && a.size() == b.size() && SameItems(*TypeOf<T>, a.data(), b.data(), a.size());
  }
};

template <class T>
struct Codec<Set<T>> {
  static constexpr auto kind = ValueKind::Set;
  static constexpr void Describe(ValueType& type) {
    type.item = TypeOf<T>;
    type.container = &KeyedAccessOf<T, Set<T>>::value;
  }
  static void Write(WireWriter& out, const Set<T>& value) {
    if (value.IsAbsent()) return out.Nil();
    out.ArrayHeader(value.size());
    for (auto& item : value) Codec<T>::Write(out, item);
  }
  [[gnu::noinline]] static void Read(WireReader& in, Set<T>& value) {
    size_t count;
    if (!in.ArrayHeader(count)) return void(value = Absent);
    value.clear();
    value.reserve(in.CountToReserve<T>(count));
    while (count-- > 0) {
      T item{};
      Codec<T>::Read(in, item);
      value.Add(std::move(item));
    }
  }
  static Json ToJson(const Set<T>& value) {
    if (value.IsAbsent()) return {};
    Json::Array items;
    for (auto& item : value) items.push_back(TypeOf<T>->toJson(&item));
    return items;
  }
  static void FromJson(const Json& json, Set<T>& value) {
    if (json.IsNull()) return void(value = Absent);
    value = Empty;
    for (auto& item : json.AsArray()) {
      T read{};
      TypeOf<T>->fromJson(item, &read);
      value.Add(std::move(read));
    }
  }
  static bool Same(const Set<T>& a, const Set<T>& b) {
    return a.IsAbsent() == b.IsAbsent() && a.size() == b.size() &&
           std::equal(a.begin(), a.end(), b.begin(), [](auto& x, auto& y) { return TypeOf<T>->same(&x, &y); });
  }
};

// As long as an object of this class lives, what this thread reads from JSON leaves out all maps.
class SkipMapsInJson {
 public:
  SkipMapsInJson() { ++ourCount; }
  SkipMapsInJson(const SkipMapsInJson&) = delete;
  ~SkipMapsInJson() { --ourCount; }
  static bool IsActive() { return ourCount > 0; }

 private:
  static inline thread_local int ourCount = 0;
};

template <class K, class V>
struct Codec<Map<K, V>> {
  static constexpr auto kind = ValueKind::Map;
  static constexpr void Describe(ValueType& type) {
    type.key = TypeOf<K>;
    type.item = TypeOf<V>;
    type.container = &KeyedAccessOf<K, Map<K, V>>::value;
  }
  static void Write(WireWriter& out, const Map<K, V>& value) {
    if (value.IsAbsent()) return out.Nil();
    out.MapHeader(value.size());
    for (auto& [key, item] : value) {
      Codec<K>::Write(out, key);
      Codec<V>::Write(out, item);
    }
  }
  [[gnu::noinline]] static void Read(WireReader& in, Map<K, V>& value) {
    size_t count;
    if (!in.MapHeader(count)) {
      if (!value.IsAbsent()) value = Absent;
      return;
    }
    value.clear();
    // Memory is taken in steps, as the announced count may be a lie.
    while (count > 0) {
      size_t room = in.CountToReserve<std::pair<K, V>>(count);
      count -= room;
      auto slots = value.AddSlots(room);
      if constexpr (Codec<V>::kind == ValueKind::Record && (std::is_same_v<K, int32_t> || std::is_enum_v<K>)) {
        // ReadRecords fills all these slots: from the first key and record it goes on in steps of a slot's size.
        auto& [key, record] = slots[0].entry;
        ReadRecords(in, ClassOf<typename V::element_type>(), room, sizeof(slots[0]), &key, &record);
      } else {
        for (auto& slot : slots) {
          Codec<K>::Read(in, slot.entry.first);
          Codec<V>::Read(in, slot.entry.second);
        }
      }
    }
    value.RequireUniqueKeys();
  }
  static Json ToJson(const Map<K, V>& value) {
    if (value.IsAbsent()) return {};
    Json json{Json::Object()};
    for (auto& [key, item] : value) EntryToJson(json, *TypeOf<K>, &key, *TypeOf<V>, &item);
    return json;
  }
  static void FromJson(const Json& json, Map<K, V>& value) {
    if (SkipMapsInJson::IsActive()) return;  // The caller builds the maps from lists afterwards.
    if (json.IsNull()) return void(value = Absent);
    value = Empty;
    for (auto& [name, item] : json.AsObject()) {
      K key{};
      KeyFromJson(name, item.line, *TypeOf<K>, &key);
      V& entry = value[std::move(key)];
      entry = V{};  // The key may come twice. Its last value counts.
      TypeOf<V>->fromJson(item, &entry);
    }
  }
  static bool Same(const Map<K, V>& a, const Map<K, V>& b) {
    return a.IsAbsent() == b.IsAbsent() && a.size() == b.size() &&
           std::equal(a.begin(), a.end(), b.begin(), [](auto& x, auto& y) {
             return TypeOf<K>->same(&x.first, &y.first) && TypeOf<V>->same(&x.second, &y.second);
           });
  }
};

// ---- the marks Gap and OffWire in a class's list, which hold no value

template <class T, ValueKind Kind>
struct MarkCodec {
  static constexpr auto kind = Kind;
  static void Write(WireWriter& out, T) { out.Nil(); }
  static void Read(WireReader& in, T&) { in.Skip(); }
  static Json ToJson(T) { return {}; }
  static void FromJson(const Json&, T&) {}
  static bool Same(T, T) { return true; }
};
template <>
struct Codec<GapMark> : MarkCodec<GapMark, ValueKind::Gap> {};
template <>
struct Codec<OffWireMark> : MarkCodec<OffWireMark, ValueKind::OffWire> {};
template <>
struct Codec<OptionalMark> : MarkCodec<OptionalMark, ValueKind::Optional> {};
