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

  uint16_t GetOpCode() const;  // the code of its class, else that of the nearest base that has one; 0 for none
  virtual void OnBeforeSerialize() {}
  virtual void OnAfterDeserialize() {}

  // Marks for a class's list of members; see core/describe.h.
  [[no_unique_address]] GapMark Gap;
  [[no_unique_address]] OffWireMark OffWire;
};

// A whole body: the code of the record's class, low byte first, and its members. An absent record is
// code 0; one whose class has no code is logged and written like it.
void WriteBody(WireWriter& out, const GSerializable* record);
// A code without a class reads as none, or fails where `strict` says that more follows.
Ref<GSerializable> ReadBody(WireReader& in, bool strict = false);

// A deep copy made through the wire form; what doesn't travel is as the constructor sets it.
Ref<GSerializable> CloneRecord(const GSerializable& record);
template <class T>
Ref<T> Clone(const T& record) {
  return CloneRecord(record).template As<T>();
}
template <class T>
Ref<T> Clone(const Ref<T>& record) {
  return record ? Clone(*record) : nullptr;
}
bool SameRecord(const GSerializable* a, const GSerializable* b);
