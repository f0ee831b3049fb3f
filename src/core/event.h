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

template <OnThrow Policy, class... Args>
class EventOf {
  using Operation = std::array<std::byte, 16>;  // what tells an operation from others of its object
  struct Listener {
    const void* owner;
    Operation operation;
    Weak<const Object> alive;
    std::function<void(Args...)> call;
    bool Is(const void* who, const Operation& what) const { return owner == who && operation == what; }
    bool IsDead() const { return alive.WasSet() && !alive; }
  };
  using Listeners = std::vector<Listener>;

 public:
  template <class T, class F>
  void Add(T* owner, F operation) {
    Remove(owner, operation);
    AddAgain(owner, operation);
  }
  // Adds it also when it is there: it is then called as often as it was added.
  template <class T, class F>
  void AddAgain(T* owner, F operation) {
    Listener listener{owner, Key(operation), {}, {}};
    if constexpr (std::is_base_of_v<Object, std::remove_const_t<T>>) listener.alive = Weak<const Object>(owner);
    if constexpr (std::is_member_function_pointer_v<F>)
      listener.call = [owner, operation](Args... args) { (void)(owner->*operation)(args...); };
    else
      listener.call = std::move(operation);
    Change().push_back(std::move(listener));
  }
  // Free functions and static operations.
  void Add(void (*operation)(Args...)) { Add(static_cast<void*>(nullptr), operation); }
  void Remove(void (*operation)(Args...)) { Remove(static_cast<void*>(nullptr), operation); }

  // Removes the listener added last, if there is one.
  template <class T, class F>
  void Remove(T* owner, const F& operation) {
    if (!myListeners) return;
    for (size_t i = myListeners->size(); i-- > 0;)
      if ((*myListeners)[i].Is(owner, Key(operation))) return void(Change().erase(Change().begin() + static_cast<std::ptrdiff_t>(i)));
  }
  void RemoveAll(const void* owner) {
    if (myListeners) std::erase_if(Change(), [&](auto& listener) { return listener.owner == owner; });
  }
  void Clear() { myListeners.reset(); }
  size_t Count() const { return myListeners ? myListeners->size() : 0; }

  void operator()(Args... args) const {
    if (!myListeners || myListeners->empty()) return;
    bool dead = false;
    auto snapshot = myListeners;
    for (auto& listener : *snapshot) {
      if (listener.IsDead()) {
        dead = true;
      } else if constexpr (Policy == OnThrow::Raise) {
        listener.call(args...);
      } else {
        try {
          listener.call(args...);
        } catch (const std::exception& error) {
          LogUtils::Error("MulAction exception: {}", error.what());
        }
      }
    }
    snapshot.reset();
    if (dead && myListeners) std::erase_if(Change(), [](auto& listener) { return listener.IsDead(); });
  }

 private:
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
  // The list to change: a copy while a call walks the present one.
  Listeners& Change() const {
    if (!myListeners) myListeners = std::make_shared<Listeners>();
    else if (myListeners.use_count() > 1) myListeners = std::make_shared<Listeners>(*myListeners);
    return *myListeners;
  }
  mutable std::shared_ptr<Listeners> myListeners;
};

template <class... Args>
using Event = EventOf<OnThrow::Raise, Args...>;
template <class... Args>
using MulAction = EventOf<OnThrow::Log, Args...>;
