#pragma once
// Event<Args...>: whoever wants to know of something adds himself as a listener, and the event calls all of them in
// order.
//
//   OnBagChanged.Add(this, &Panel::Me_OnBagChanged);
//   OnBagChanged.Add(this, [this](int id) { ... });
//   OnBagChanged.Remove(this, &Panel::Me_OnBagChanged);
//   OnBagChanged(42);
//
// An object's method or lambda listens once: adding it again only moves it to the end. A lambda is known by its place
// in the source, not by what it captures, so of those that a loop adds to one event only the last would stay:
//
//   for (int id : ids) OnBagChanged.AddWithoutReplacing(this, [this, id] { ... });  // all of them listen
//
// A listener whose object is destroyed is passed over and dropped. Who is added during a call is called from the next
// one on. What a listener of an Event throws ends the call and reaches whoever raised it; a MulAction logs it and goes
// on.

#include <array>
#include <cstring>
#include <functional>
#include <memory>
#include <vector>

#include "core/log.h"
#include "core/ref.h"

enum class OnThrow { Raise, Log };

// The part of an event that doesn't depend on its arguments, so that it is compiled only once.
class EventListeners {
 public:
  void RemoveAll(const void* owner);
  void Clear() { myList.reset(); }
  size_t Count() const { return myList ? myList->size() : 0; }

 protected:
  using Operation = std::array<std::byte, 16>;  // tells the method or lambda from others of its owner; see Key
  struct Listener {
    const void* owner;  // null for a free function
    Operation operation;
    Weak<const Object> alive;  // the owner, if it is an Object
    Ref<RefCounted> function;  // the lambda; empty for a method
    void (*call)();            // in truth void (*)(const Listener&, Args...)
    bool IsDead() const { return alive.WasSet() && !alive; }
  };
  using List = std::vector<Listener>;

  void AddListener(Listener listener) { ListToChange().push_back(std::move(listener)); }
  void RemoveListener(const void* owner, const Operation& operation);  // of several equal ones the one added last

  // One call of the event. It walks over the listeners as they are at its beginning, and drops the dead ones at its
  // end, unless another call walks over the same list.
  class Walk {
   public:
    explicit Walk(const EventListeners& event) : myList(event.myList), myIsOutermost(myList.use_count() == 2) {}
    Walk(const Walk&) = delete;
    ~Walk();
    const Listener* Next();  // null at the end

   private:
    std::shared_ptr<List> myList;
    bool myIsOutermost;  // Only the event and this call hold the list, so that no other call is walking over it.
    size_t myNext = 0;
    bool myFoundDead = false;
  };

 private:
  // The list, to be changed. While a call walks over the present one it is a copy, which takes the other's place.
  List& ListToChange() const;
  mutable std::shared_ptr<List> myList;
};

template <OnThrow Policy, class... Args>
class EventOf : public EventListeners {
 public:
  template <class T, class F>
  void Add(T* owner, F operation) {
    Remove(owner, operation);
    AddWithoutReplacing(owner, std::move(operation));
  }
  // Adds it also when it listens already: it is then called as often as it was added.
  template <class T, class F>
  void AddWithoutReplacing(T* owner, F operation) {
    Listener listener{owner, Key(operation), {}, {}, {}};
    if constexpr (std::is_base_of_v<Object, std::remove_const_t<T>>) listener.alive = Weak<const Object>(owner);
    if constexpr (std::is_member_function_pointer_v<F>) {
      listener.call = reinterpret_cast<void (*)()>(&CallMember<T, F>);
    } else {
      listener.function = Ref<RefCounted>(new Function<F>(std::move(operation)));
      listener.call = reinterpret_cast<void (*)()>(&CallFunction<F>);
    }
    AddListener(std::move(listener));
  }
  // Free functions and static operations.
  void Add(void (*operation)(Args...)) { Add(static_cast<void*>(nullptr), operation); }
  void Remove(void (*operation)(Args...)) { Remove(static_cast<void*>(nullptr), operation); }

  // Of a listener that was added several times only the last one goes. Nothing happens when it doesn't listen.
  template <class T, class F>
  void Remove(T* owner, const F& operation) {
    if (Count() > 0) RemoveListener(owner, Key(operation));
  }

  void operator()(Args... args) const {
    if (Count() == 0) return;
    Walk walk(*this);
    while (auto* listener = walk.Next()) {
      auto call = reinterpret_cast<void (*)(const Listener&, Args...)>(listener->call);
      if constexpr (Policy == OnThrow::Raise) {
        call(*listener, args...);
      } else {
        try {
          call(*listener, args...);
        } catch (const std::exception& error) {
          LogUtils::Error("MulAction exception: {}", error.what());
        }
      }
    }
  }

 private:
  template <class F>
  struct Function : RefCounted {
    explicit Function(F function) : function(std::move(function)) {}
    F function;
  };
  template <class F>
  static void CallFunction(const Listener& listener, Args... args) {
    (void)static_cast<Function<F>*>(listener.function.get())->function(args...);
  }
  template <class T, class F>
  static void CallMember(const Listener& listener, Args... args) {
    F operation;  // the pointer to the owner's method, of which Key has stored the bytes
    std::memcpy(&operation, listener.operation.data(), sizeof(F));
    (void)(static_cast<T*>(const_cast<void*>(listener.owner))->*operation)(args...);
  }
  // What Remove finds a listener by: the pointer to its method or function. Lambdas can't be compared, but each has a
  // type F of its own, and for each F there is another `ofThisType`, whose address stands for the lambda.
  template <class F>
  static Operation Key(const F& operation) {
    Operation key{};
    if constexpr (std::is_member_function_pointer_v<F> || std::is_pointer_v<F>) {
      static_assert(sizeof(F) <= sizeof(key));
      std::memcpy(key.data(), &operation, sizeof(F));
    } else {
      static const char ofThisType = 0;
      const void* address = &ofThisType;
      std::memcpy(key.data(), &address, sizeof(address));
    }
    return key;
  }
};

template <class... Args>
using Event = EventOf<OnThrow::Raise, Args...>;
template <class... Args>
using MulAction = EventOf<OnThrow::Log, Args...>;
