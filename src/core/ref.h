#pragma once
// The three kinds of references. Using an empty one throws an AccessError.
//
//   Ref<T>   owns a shared record: the record is deleted with its last Ref.
//   Weak<T>  points to a scene object, component or listener, and becomes empty when that is destroyed.
//   Ptr<T>   is a plain pointer, for what outlives its users, as a table's row does.

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <utility>

#include "core/error.h"
#include "core/pool.h"

class RefCounted {
 public:
  RefCounted() = default;
  RefCounted(const RefCounted&) {}
  RefCounted& operator=(const RefCounted&) { return *this; }
  virtual ~RefCounted() = default;
  static void* operator new(size_t size) { return Pool::Allocate(size); }
  static void operator delete(void* object, size_t size) { Pool::Free(object, size); }
  bool IsHeld() const { return myCount.load(std::memory_order_relaxed) > 0; }    // by at least one Ref
  bool IsShared() const { return myCount.load(std::memory_order_relaxed) > 1; }  // by several

 private:
  template <class T>
  friend class Ref;
  std::atomic<int32_t> myCount{0};
};

// The part of a Ref that also works where the class it refers to is only declared.
class AnyRef {
 public:
  AnyRef() = default;
  AnyRef(const AnyRef&) = delete;
  RefCounted* Base() const { return myObject; }
  void Swap(AnyRef& other) { std::swap(myObject, other.myObject); }  // Each must fit the class of the other.

 protected:
  RefCounted* myObject = nullptr;
};

template <class T>
class Ref : public AnyRef {
 public:
  using element_type = T;
  Ref() = default;
  Ref(std::nullptr_t) {}
  explicit Ref(T* object) : Ref(static_cast<RefCounted*>(const_cast<std::remove_const_t<T>*>(object)), Raw()) {}
  Ref(const Ref& other) : Ref(other.myObject, Raw()) {}
  Ref(Ref&& other) noexcept { Swap(other); }
  template <class U>
    requires std::is_convertible_v<U*, T*>
  Ref(const Ref<U>& other) : Ref(other.Base(), Raw()) {}
  ~Ref() { Release(); }
  Ref& operator=(Ref other) noexcept {
    Swap(other);
    return *this;
  }

  T* get() const { return static_cast<T*>(myObject); }
  T* operator->() const { return Checked(); }
  T& operator*() const { return *Checked(); }
  explicit operator bool() const { return myObject != nullptr; }
  template <class U>
  bool operator==(const Ref<U>& other) const {
    return myObject == other.Base();
  }
  bool operator==(const T* other) const { return get() == other; }

  // A reference to an object that the caller knows to be a T, also where T is only declared.
  static Ref FromBase(RefCounted* object) { return Ref(object, Raw()); }
  static Ref FromBase(AnyRef&& other) {
    Ref taken;
    taken.Swap(other);
    return taken;
  }

  // Refers to an object that no other thread knows yet, which saves an atomic step.
  static Ref OfNew(T* object) {
    Ref ref;
    ref.myObject = object;
    ref.myObject->myCount.store(ref.myObject->myCount.load(std::memory_order_relaxed) + 1, std::memory_order_relaxed);
    return ref;
  }

  // The object as a U. Empty when it isn't one.
  template <class U>
  Ref<U> As() const {
    return Ref<U>(dynamic_cast<U*>(myObject));
  }
  // The object as a U. Throws when it isn't one.
  template <class U>
  U& To() const {
    auto* object = dynamic_cast<U*>(myObject);
    if (!object) ThrowEmptyReference(typeid(U));
    return *object;
  }

 private:
  struct Raw {};
  Ref(RefCounted* object, Raw) {
    myObject = object;
    if (object) object->myCount.fetch_add(1, std::memory_order_relaxed);
  }
  void Release() {
    // The only one left needs no atomic step: nobody else can take a reference now.
    if (myObject && (myObject->myCount.load(std::memory_order_acquire) == 1 ||
                     myObject->myCount.fetch_sub(1, std::memory_order_acq_rel) == 1))
      delete myObject;
  }
  T* Checked() const {
    if (!myObject) [[unlikely]]
      ThrowEmptyReference(typeid(T));
    return static_cast<T*>(myObject);
  }
};

template <class T, class... A>
Ref<T> New(A&&... args) {
  return Ref<T>::OfNew(new T(std::forward<A>(args)...));
}

template <class T>
class Ptr {
 public:
  Ptr() = default;
  Ptr(std::nullptr_t) {}
  Ptr(T* object) : myObject(object) {}
  template <class U>
    requires std::is_convertible_v<U*, T*>
  Ptr(const Ptr<U>& other) : myObject(other.get()) {}

  T* get() const { return myObject; }
  T* operator->() const { return &**this; }
  T& operator*() const {
    if (!myObject) [[unlikely]]
      ThrowEmptyReference(typeid(T));
    return *myObject;
  }
  explicit operator bool() const { return myObject != nullptr; }
  bool operator==(const Ptr&) const = default;

 private:
  T* myObject = nullptr;
};

// The base of everything that a Weak can point to. Main thread only.
//
// Each object has a slot in a table, and a Weak remembers the slot's number and its count of uses. When the object
// ends, its slot is emptied and counts one use more; the next object may then have it, and old Weaks no longer fit.
class Object {
 public:
  Object();
  Object(const Object&) : Object() {}
  Object& operator=(const Object&) { return *this; }
  virtual ~Object();

  // Empties every Weak to this object before the object itself is destroyed.
  void EndWeakReferences();

 private:
  friend class WeakBase;
  uint32_t mySlot;
};

class WeakBase {
 public:
  explicit operator bool() const { return Target() != nullptr; }
  // Whether it has ever pointed to an object, which may be destroyed by now.
  bool WasSet() const { return myUse != 0; }
  bool operator==(const WeakBase& other) const { return Target() == other.Target(); }
  Object* Target() const { return myUse != 0 && Slots[mySlot].use == myUse ? Slots[mySlot].object : nullptr; }

 protected:
  WeakBase() = default;
  explicit WeakBase(const Object* object);

 private:
  friend class Object;
  struct Slot {
    Object* object;
    uint32_t use;       // how many objects have had this slot, this one included
    uint32_t nextFree;  // of a free slot the next one, 0 at the end
  };
  static Slot Slots[];
  uint32_t mySlot = 0, myUse = 0;  // 0 when it was never set
};

template <class T>
class Weak : public WeakBase {
 public:
  Weak() = default;
  Weak(std::nullptr_t) {}
  Weak(T* object) : WeakBase(object) {}
  template <class U>
    requires std::is_convertible_v<U*, T*>
  Weak(const Weak<U>& other) : WeakBase(other) {}
  template <class U>
    requires std::is_convertible_v<U*, T*>
  Weak(const Ptr<U>& other) : Weak(static_cast<T*>(other.get())) {}

  T* get() const { return static_cast<T*>(Target()); }
  T* operator->() const { return Checked(); }
  T& operator*() const { return *Checked(); }
  bool operator==(const T* other) const { return get() == other; }
  bool operator==(std::nullptr_t) const { return !Target(); }
  template <class U>
  bool operator==(const Weak<U>& other) const {
    return Target() == other.Target();
  }
  template <class U>
  bool operator==(const Ptr<U>& other) const {
    return get() == other.get();
  }

 private:
  T* Checked() const {
    Object* target = Target();
    if (!target) [[unlikely]]
      ThrowEmptyReference(typeid(T));
    return static_cast<T*>(target);
  }
};
template <class T>
Weak(Ptr<T>) -> Weak<T>;
