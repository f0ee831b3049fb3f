#pragma once
// Event<Args...>: listeners known by (object, operation), called in order over a snapshot.
//
//   OnBagChanged.Add(this, &Panel::Me_OnBagChanged);    // held once: adding again moves it to the end
//   OnBagChanged.Add(this, [this](int id) { ... });     // the same; a lambda is known by its place in the source
//   OnBagChanged.Remove(this, &Panel::Me_OnBagChanged);
//   OnBagChanged(42);
//
// A listener whose object is destroyed is skipped and dropped. What a listener of an Event throws
// reaches the raiser and ends the call; a MulAction logs it and goes on with the next one.

#include <array>
#include <cstring>
#include <functional>
#include <memory>
#include <vector>

#include "core/log.h"
#include "core/ref.h"

enum class OnThrow { Raise, Log };

// What events of all kinds have in common; kept out of their templates, which every user compiles.
class EventListeners {
 public:
  void RemoveAll(const void* owner);
  void Clear() { myList.reset(); }
  size_t Count() const { return myList ? myList->size() : 0; }

 protected:
  using Operation = std::array<std::byte, 16>;  // what tells an operation from others of its object
  struct Listener {
    const void* owner;
    Operation operation;
    Weak<const Object> alive;
    Ref<RefCounted> function;  // none for a member function
    void (*call)();            // in truth void (*)(const Listener&, Args...)
    bool IsDead() const { return alive.WasSet() && !alive; }
  };
  using List = std::vector<Listener>;

  void AddListener(Listener listener) { ListToChange().push_back(std::move(listener)); }
  void RemoveListener(const void* owner, const Operation& operation);  // the one added last

  // Those that there are when it begins; the dead ones are passed over, and dropped at its end.
  class Walk {
   public:
    explicit Walk(const EventListeners& event) : myEvent(event), myList(event.myList) {}
    Walk(const Walk&) = delete;
    ~Walk();
    const Listener* Next();

   private:
    const EventListeners& myEvent;
    std::shared_ptr<List> myList;
    size_t myNext = 0;
    bool myDead = false;
  };

 private:
  List& ListToChange() const;  // the list to change: a copy while a call walks the present one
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
  // Adds it also when it is there: it is then called as often as it was added.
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

  // Removes the listener added last, if there is one.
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
    F operation;
    std::memcpy(&operation, listener.operation.data(), sizeof(F));
    (void)(static_cast<T*>(const_cast<void*>(listener.owner))->*operation)(args...);
  }
  // A member function is known by its pointer, a lambda by its type.
  template <class F>
  static Operation Key(const F& operation) {
    Operation key{};
    if constexpr (std::is_member_function_pointer_v<F> || std::is_pointer_v<F>) {
      static_assert(sizeof(F) <= sizeof(key));
      std::memcpy(key.data(), &operation, sizeof(F));
    } else {
      static const char place = 0;
      const void* address = &place;
      std::memcpy(key.data(), &address, sizeof(address));
    }
    return key;
  }
};

template <class... Args>
using Event = EventOf<OnThrow::Raise, Args...>;
template <class... Args>
using MulAction = EventOf<OnThrow::Log, Args...>;
