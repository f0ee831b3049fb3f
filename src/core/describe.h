#pragma once
// Describes a class by the list of its members. That one list serves the wire,
// JSON, table rows, templates, scripts, copies and comparisons:
//
//   struct IntBoolRequest : RequestData {
//     int32_t Val = 0;
//     bool ValB = false;
//     RECORD(IntBoolRequest, RequestData, Val, ValB)
//   };
//
//   struct BossRow {
//     int32_t id = 0;
//     Text name;
//     DESCRIBE(BossRow, id, name)
//   };
//
// RECORD is for records, components and entities, whose actual class is found at run time. They are known by their
// ClassInfo, and registered once (core/register_class.h). On the wire a record is the array of its members: `Gap` in
// the list leaves a place free there, and members behind `OffWire` never travel. A template may lack the parts behind
// `Optional` (engine/component.h).

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <typeinfo>
#include <vector>

#include "core/each.h"

class Json;
class WeakBase;
class WireReader;
class WireWriter;
struct ClassInfo;

enum class ValueKind : uint8_t {
  Bool,
  Integer,
  Enum,
  Float,
  Double,
  Text,
  Binary,
  Decimal,
  DateTime,
  Vector2,
  Vector3,
  Quaternion,
  Color,
  Struct,  // a described class held by value
  Record,  // a Ref; `declaredClass` tells its class
  List,
  Set,
  Map,
  Any,
  Scene,  // a Weak to a component, of which `declaredClass` tells the class, or to a node, which has none
  Asset,  // a Ref to a sprite, mesh or the like; `assetClass` tells its class
  Gap,
  OffWire,
  Optional,
};

// Lets others keep, walk and change a List, Set, Map or struct without knowing its type.
struct ContainerAccess {
  void* (*copy)(const void* value);  // makes a copy on the heap; of null an empty value
  void (*drop)(void* value);
  // Null for a struct. The key of a list's item is its index, a size_t; an item of a set is its own key.
  size_t (*count)(const void* items) = nullptr;
  void* (*find)(void* items, const void* key, bool add) = nullptr;  // null when it is missing and `add` is false
  void (*erase)(void* items, const void* key) = nullptr;
  const void* (*next)(void* items, size_t& slot) = nullptr;  // as Map::NextKey; null for a list
};

struct Member;
struct GapMark {};
struct OffWireMark {};
struct OptionalMark {};

// What can be done with the values of one C++ type, whoever holds them.
struct ValueType {
  ValueKind kind;
  uint32_t size;
  void (*write)(WireWriter&, const void*);
  void (*read)(WireReader&, void*);
  Json (*toJson)(const void*);
  void (*fromJson)(const Json&, void*);
  bool (*same)(const void*, const void*);  // compares records by their members, not by their address
  void (*copy)(const void* from, void* to);
  void (*reset)(void*);             // sets zero, absent or null
  bool hasSceneReferences = false;  // whether a value can hold references to nodes and components
  // Calls `visit` with each of them.
  void (*visitSceneReferences)(void* value, void (*visit)(WeakBase& link, void* context), void* context) = nullptr;
  bool isSigned = false;                           // of an integer
  const ClassInfo* declaredClass = nullptr;        // of Record and Scene
  const std::type_info* assetClass = nullptr;      // of Asset
  std::span<const Member> (*members)() = nullptr;  // of Struct
  const ValueType* item = nullptr;                 // of List, Set and Map
  const ValueType* key = nullptr;                  // of Map
  std::string_view enumList = {};                  // of Enum: "Left = 1, Right", as in the source
  const ContainerAccess* container = nullptr;      // of List, Set, Map and Struct
  const std::type_info* pointerType = nullptr;     // of a pointer to the type
};

// Scripts find the types of values through the registered classes. What those don't lead to, as the rows of tables, is
// remembered here. Any thread may call these.
void MakeKnownToScripts(const ValueType& type);
std::vector<const ValueType*> RememberedTypes();

template <class T>
struct ValueTypeOf;  // in core/codec.h, which only those include that register or read tables

struct Member {
  std::string_view name;
  const ValueType* type = nullptr;
  uint32_t offset = 0;
  uint32_t adjacentInts = 0;  // how many int32_t members lie one behind the other from here on; 0 for other types
  bool isOptional = false;    // of a component: a template may lack the part that it refers to

  void* AddressIn(void* object) const { return static_cast<std::byte*>(object) + offset; }
  const void* AddressIn(const void* object) const { return static_cast<const std::byte*>(object) + offset; }
};

// What is known of a RECORD class at run time.
struct ClassInfo {
  std::string_view name;
  ClassInfo* base = nullptr;
  const Member* (*ownMembers)() = nullptr;
  void* (*create)() = nullptr;   // null for an abstract class
  bool polymorphic = false;      // A member declared with this class is sent with the code of its actual class.
  const void* traits = nullptr;  // what an upper layer adds, as the ComponentTraits of components
  uint16_t typeCode = 0;         // on the wire; 0 for none, see protocol/register_records.h

  // All members, those of the base classes first.
  const std::vector<Member>& Members() const { return MemberLists().members; }
  // The members in their places on the wire, gaps included, without those that never travel.
  const std::vector<Member>& WireMembers() const { return MemberLists().wireMembers; }
  // By its name, or else by its name in other capitals. Null when there is none.
  const Member* FindMember(std::string_view name) const;
  bool IsKindOf(const ClassInfo& other) const {
    for (auto* info = this; info; info = info->base)
      if (info == &other) return true;
    return false;
  }

  // These two give null when there is none. The class found by name is `root` or derived from it.
  static const ClassInfo* Find(std::string_view name, const ClassInfo& root);
  static const ClassInfo* FindByTypeCode(uint16_t code);
  static const std::vector<const ClassInfo*>& All();
  static void Register(ClassInfo& info);

 private:
  struct Lists {
    std::vector<Member> members, wireMembers;
  };
  const Lists& MemberLists() const {
    const Lists* lists = myLists.load(std::memory_order_acquire);
    return lists ? *lists : MakeMemberLists();
  }
  const Lists& MakeMemberLists() const;
  mutable std::atomic<const Lists*> myLists{nullptr};
};

// The ClassInfo of a class is there from the start, but filled only when the class is registered. So its address can be
// taken by a library that doesn't know the class itself.
template <class T>
struct Described {
  static inline constinit ClassInfo info;
};
template <class T>
ClassInfo& ClassOf() {
  return Described<std::remove_const_t<T>>::info;
}

#define DESCRIBED_MEMBER(x) \
  Member{#x, &ValueTypeOf<decltype(Self::x)>::value, static_cast<uint32_t>(offsetof(Self, x))},

#define DESCRIBE(Class, ...)                                                         \
  template <class Self = Class>                                                      \
  static const Member* DescribedMembers() {                                          \
    static constexpr Member list[] = {EACH(DESCRIBED_MEMBER, __VA_ARGS__) Member{}}; \
    return list;                                                                     \
  }                                                                                  \
  using DescribedSelf = Class;                                                       \
  static constexpr std::string_view DescribedName = #Class;

// The same for a class whose base is described too: the base's members come first.
#define DESCRIBE_DERIVED(Class, Base, ...) \
  DESCRIBE(Class, __VA_ARGS__)             \
  using DescribedChild = Class;            \
  using DescribedParent = Base;

#define RECORD(Class, Base, ...) \
  DESCRIBE(Class, __VA_ARGS__)   \
  using DescribedBase = Base;    \
  const ClassInfo& GetClass() const override { return ClassOf<Class>(); }

// For a base class of which members, lists and maps hold derived records: these travel with their type codes.
#define RECORD_BASE(Class, Base, ...) \
  RECORD(Class, Base, __VA_ARGS__)    \
  using DescribedPolymorphic = Class;

// ENUM(Side, Left = 1, Right): an enumeration of 32 bits whose values are known by name.
#define ENUM(Name, ...)                      \
  enum class Name : int32_t { __VA_ARGS__ }; \
  constexpr std::string_view EnumList(Name) { return #__VA_ARGS__; }

// CONSTANTS(ErrCode, NOT_FOUND = 5): whole numbers in a scope of their own, known by name. Of two names
// with one number ToString gives the later.
std::string_view NameIn(std::string_view list, int64_t value);  // empty when no name has this value
#define CONSTANTS(Name, ...)                                                          \
  struct Name {                                                                       \
    enum : int32_t { __VA_ARGS__ };                                                   \
    static constexpr std::string_view List() { return #__VA_ARGS__; }                 \
    static std::string_view ToString(int32_t value) { return NameIn(List(), value); } \
  };
