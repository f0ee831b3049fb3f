#include "core/ref.h"

#include <new>

namespace {
// Slots are never given back, so that a Weak may be read at any time; the first one stays free.
constexpr uint32_t kSlots = 1u << 20;
uint32_t sUsed = 1, sFree = 0;
}  // namespace

WeakBase::Slot WeakBase::Slots[kSlots];

Object::Object() {
  if (sFree != 0) {
    mySlot = sFree;
    sFree = WeakBase::Slots[mySlot].next;
  } else {
    if (sUsed == kSlots) throw std::bad_alloc();
    mySlot = sUsed++;
    WeakBase::Slots[mySlot].use = 1;
  }
  WeakBase::Slots[mySlot].object = this;
}

void Object::EndWeakReferences() {
  if (mySlot == 0) return;
  auto& slot = WeakBase::Slots[mySlot];
  slot.object = nullptr;
  if (++slot.use != 0) {  // a slot whose uses are all spent is left out for good
    slot.next = sFree;
    sFree = mySlot;
  }
  mySlot = 0;
}

Object::~Object() { EndWeakReferences(); }

WeakBase::WeakBase(const Object* object) {
  if (object && object->mySlot != 0) {
    mySlot = object->mySlot;
    myUse = Slots[mySlot].use;
  }
}
