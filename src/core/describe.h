#pragma once
// One description a class. A class names its members once, in order, and that table serves the wire,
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
// RECORD is for classes with a virtual root (records, components, entities): they are known by their
// ClassInfo at run time and registered once (core/register.h). A list may hold marks beside its members:
// `Gap` leaves a key free on the wire; members behind `OffWire` never travel; and a template may lack the parts behind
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
  Scene,  // a node, component or asset of a template; `declaredClass` tells its class
  Gap,
  OffWire,
  Optional,
};

// Lets others keep, walk and change a List, Set, Map or struct without knowing its type.
struct ContainerAccess {
  void* (*copy)(const void* value);  // on the heap; of none an empty one
  void (*drop)(void* value);
  // Of containers. A list's keys are size_t; an item of a set is its key.
  size_t (*count)(const void* items) = nullptr;
  void* (*find)(void* items, const void* key, bool add) = nullptr;  // none when it is absent
  void (*erase)(void* items, const void* key) = nullptr;
  const void* (*next)(void* items, size_t& place) = nullptr;  // the key at the place or behind it, none at the end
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
  bool (*same)(const void*, const void*);  // records are compared by what they hold
  void (*copy)(const void* from, void* to);
  void (*reset)(void*);             // to zero, absent or none
  bool hasSceneReferences = false;  // whether it can hold scene references
  // Calls `visit` with each of them.
  void (*visitSceneReferences)(void* value, void (*visit)(WeakBase& link, void* context), void* context) = nullptr;
  bool isSigned = false;                           // of an integer
  const ClassInfo* declaredClass = nullptr;        // of Record and Scene
  std::span<const Member> (*members)() = nullptr;  // of Struct
  const ValueType* item = nullptr;                 // of List, Set and Map
  const ValueType* key = nullptr;                  // of Map
  std::string_view enumList = {};                  // of Enum: its list as written
  // Of List: lets others walk and fill it without knowing its type.
  size_t (*count)(const void*) = nullptr;
  void* (*at)(void*, size_t) = nullptr;
  void* (*append)(void*) = nullptr;
  const ContainerAccess* container = nullptr;   // of List, Set, Map and Struct
  const std::type_info* pointerType = nullptr;  // of a pointer to the type
};

// The types that no registered class leads to, as the rows of tables; each once. Any thread.
void RememberType(const ValueType& type);
std::vector<const ValueType*> RememberedTypes();

template <class T>
struct ValueTypeOf;  // in core/codec.h, which only those include that register or read tables

struct Member {
  std::string_view name;
  const ValueType* type = nullptr;
  uint32_t offset = 0;
  uint32_t adjacentInts = 0;  // of a class's keys: how many of type int32_t lie here in a row
  bool isOptional = false;    // of a component: a template may lack the part that it refers to

  void* AddressIn(void* object) const { return static_cast<std::byte*>(object) + offset; }
  const void* AddressIn(const void* object) const { return static_cast<const std::byte*>(object) + offset; }
};

// What is known of a RECORD class at run time.
struct ClassInfo {
  std::string_view name;
  ClassInfo* base = nullptr;
  const Member* (*ownMembers)() = nullptr;
  void* (*create)() = nullptr;   // none for an abstract class
  bool polymorphic = false;      // members declared with it carry the code of their actual class
  const void* traits = nullptr;  // what the root's own library keeps of each class
  uint16_t typeCode = 0;         // of the class itself; see protocol/register.h

  // The members with those of the bases first; the same without the ones that never travel, by key.
  const std::vector<Member>& Members() const { return MemberLists().members; }
  const std::vector<Member>& WireMembers() const { return MemberLists().wireMembers; }
  const Member* FindMember(std::string_view name) const;  // exact, else in other case
  bool IsKindOf(const ClassInfo& other) const {
    for (auto* info = this; info; info = info->base)
      if (info == &other) return true;
    return false;
  }

  static const ClassInfo* Find(std::string_view name, const ClassInfo& root);  // of those below `root`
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

// Filled when the class is registered; until then only its address is of use, so that a record may hold
// one that its own library doesn't know.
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

// A base whose members, list elements and map values carry the code of their actual class on the wire.
#define RECORD_BASE(Class, Base, ...) \
  RECORD(Class, Base, __VA_ARGS__)    \
  using DescribedPolymorphic = Class;

// ENUM(Side, Left = 1, Right): an enumeration of 32 bits whose values are known by name.
#define ENUM(Name, ...)                      \
  enum class Name : int32_t { __VA_ARGS__ }; \
  constexpr std::string_view EnumList(Name) { return #__VA_ARGS__; }

// CONSTANTS(ErrCode, NOT_FOUND = 5): whole numbers in a scope of their own, known by name. Of two names
// with one number ToString gives the later.
std::string_view NameIn(std::string_view list, int64_t value);  // empty when there is none
#define CONSTANTS(Name, ...)                                                          \
  struct Name {                                                                       \
    enum : int32_t { __VA_ARGS__ };                                                   \
    static constexpr std::string_view List() { return #__VA_ARGS__; }                 \
    static std::string_view ToString(int32_t value) { return NameIn(List(), value); } \
  };
