#pragma once
// Ref<T>: a counted reference to a shared record; using an empty one throws.
// Weak<T>: what scene objects, components and listeners are known by; it reads as none once its
// target is destroyed, and using it then throws.
// Ptr<T>: a plain pointer to what outlives its users, as a table's row does; using an empty one throws.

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
  bool IsHeld() const { return myCount.load(std::memory_order_relaxed) > 0; }  // by a Ref
  bool IsShared() const { return myCount.load(std::memory_order_relaxed) > 1; }

 private:
  template <class T>
  friend class Ref;
  std::atomic<int32_t> myCount{0};
};

// What a Ref is to those who know only the declaration of its class.
class AnyRef {
 public:
  AnyRef() = default;
  AnyRef(const AnyRef&) = delete;
  RefCounted* Base() const { return myObject; }
  void Swap(AnyRef& other) { std::swap(myObject, other.myObject); }  // of a class that both can refer to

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

  // References taken from those of another class, for those who know only the declaration of T.
  static Ref FromBase(RefCounted* object) { return Ref(object, Raw()); }
  static Ref FromBase(AnyRef&& other) {
    Ref taken;
    taken.Swap(other);
    return taken;
  }

  // Takes an object that no other thread knows yet.
  static Ref OfNew(T* object) {
    Ref ref;
    ref.myObject = object;
    ref.myObject->myCount.store(ref.myObject->myCount.load(std::memory_order_relaxed) + 1, std::memory_order_relaxed);
    return ref;
  }

  // The object as a U, or none when it is no U.
  template <class U>
  Ref<U> As() const {
    return Ref<U>(dynamic_cast<U*>(myObject));
  }
  // The same for those who rely on it: throws when it is no U.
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
class Object {
 public:
  Object();
  Object(const Object&) : Object() {}
  Object& operator=(const Object&) { return *this; }
  virtual ~Object();

  // Ends every Weak to this object now; destruction does it otherwise.
  void EndWeakReferences();

 private:
  friend class WeakBase;
  uint32_t mySlot;
};

class WeakBase {
 public:
  explicit operator bool() const { return Target() != nullptr; }
  // Whether it ever pointed at something, be that gone or not.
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
    uint32_t use, next;
  };
  static Slot Slots[];
  uint32_t mySlot = 0, myUse = 0;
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
