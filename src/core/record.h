#pragma once
// The root of everything that travels between client and servers, with the types its members have.

#include "core/containers.h"
#include "core/date_time.h"
#include "core/decimal.h"
#include "core/describe.h"
#include "core/ref.h"
#include "core/vector.h"
#include "core/wire.h"

class GSerializable : public RefCounted {
 public:
  using DescribedRoot = GSerializable;
  using DescribedBase = void;
  using DescribedPolymorphic = GSerializable;
  using DescribedSelf = GSerializable;
  static constexpr std::string_view DescribedName = "GSerializable";
  template <class Self>
  static const Member* DescribedMembers() {
    static constexpr Member none{};
    return &none;
  }
  virtual const ClassInfo& GetClass() const { return ClassOf<GSerializable>(); }

  uint16_t GetOpCode() const;  // the type code of its class, or of the nearest base class with one; 0 when none has

  // Called before a record is written, and after it has been read.
  virtual void OnBeforeSerialize() {}
  virtual void OnAfterDeserialize() {}

  // Marks for a class's list of members; see core/describe.h.
  [[no_unique_address]] GapMark Gap;
  [[no_unique_address]] OffWireMark OffWire;
};

// The body of a message: the type code of the record's class, low byte first, and its members. Of null, and of a record
// whose class has no code, which is logged, only the code 0 is written.
void WriteBody(WireWriter& out, const GSerializable* record);
// Null for the code 0, and for a code that no class has. With `strict` such a code throws, since nobody could tell
// where the record ends and the next value begins.
Ref<GSerializable> ReadBody(WireReader& in, bool strict = false);

// A copy with all that the record refers to. It is made through the wire form, so members that never travel are as the
// constructor sets them.
Ref<GSerializable> CloneRecord(const GSerializable& record);
template <class T>
Ref<T> Clone(const T& record) {
  return CloneRecord(record).template As<T>();
}
template <class T>
Ref<T> Clone(const Ref<T>& record) {
  return record ? Clone(*record) : nullptr;
}
// Whether both are null, or of one class with equal members.
bool SameRecord(const GSerializable* a, const GSerializable* b);
