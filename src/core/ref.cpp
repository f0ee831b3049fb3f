#include "core/ref.h"

#include <new>

namespace {
// The table never shrinks, as a Weak may look at its slot at any time.
#if __has_feature(address_sanitizer)
constexpr uint32_t kSlots = 1u << 18;  // The sanitizer reads the whole table when a process ends, as each test does.
#else
constexpr uint32_t kSlots = 1u << 20;
#endif
uint32_t sSlotsUsed = 1;  // Slot 0 stays empty: it stands for no slot.
uint32_t sFirstFree = 0;
}  // namespace

WeakBase::Slot WeakBase::Slots[kSlots];

Object::Object() {
  if (sFirstFree != 0) {
    mySlot = sFirstFree;
    sFirstFree = WeakBase::Slots[mySlot].nextFree;
  } else {
    if (sSlotsUsed == kSlots) throw std::bad_alloc();
    mySlot = sSlotsUsed++;
    WeakBase::Slots[mySlot].use = 1;
  }
  WeakBase::Slots[mySlot].object = this;
}

void Object::EndWeakReferences() {
  if (mySlot == 0) return;
  auto& slot = WeakBase::Slots[mySlot];
  slot.object = nullptr;
  ++slot.use;
  // When the count has come round to 0, an old Weak could fit again. Such a slot is never used any more.
  if (slot.use != 0) {
    slot.nextFree = sFirstFree;
    sFirstFree = mySlot;
  }
  mySlot = 0;
}

Object::~Object() { EndWeakReferences(); }

WeakBase::WeakBase(const Object* object) {
  if (object && object->mySlot != 0) {  // One that is being destroyed has no slot any more.
    mySlot = object->mySlot;
    myUse = Slots[mySlot].use;
  }
}
