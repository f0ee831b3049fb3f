#pragma once
// What is to be called later. Whoever may be gone by then names himself first, as with Event::Add:
//
//   OperPlayerLike::DoOperation(id, {this, &PlayerCard::Refresh});
//   ConfirmDialog::Popup(text, {this, [this] { Leave(); }});
//
// The call is then dropped once he is destroyed. An operation without parameters fits every signature.

#include <functional>
#include <optional>

#include "core/ref.h"

template <class Signature>
class Callback;

// A std::function that may be left out: calling an empty one does nothing and gives the result's zero value.
template <class R, class... A>
class Callback<R(A...)> : public std::function<R(A...)> {
 public:
  using std::function<R(A...)>::function;
  Callback(std::function<R(A...)> call) : std::function<R(A...)>(std::move(call)) {}
  template <std::derived_from<Object> T, class F>
  Callback(T* owner, F operation)
      : std::function<R(A...)>([alive = Weak<T>(owner), operation = std::move(operation)](A... args) mutable -> R {
          if (!alive) return R();
          if constexpr (!std::is_member_function_pointer_v<F>) {
            if constexpr (std::is_invocable_v<F&, A...>)
              return static_cast<R>(operation(std::forward<A>(args)...));
            else
              return static_cast<R>(operation());
          } else if constexpr (std::is_invocable_v<F, T*, A...>) {
            return static_cast<R>((alive.get()->*operation)(std::forward<A>(args)...));
          } else {
            return static_cast<R>((alive.get()->*operation)());
          }
        }) {}
  R operator()(A... args) const { return *this ? std::function<R(A...)>::operator()(std::forward<A>(args)...) : R(); }
};

// The owner of callbacks that count only until the next one is asked for, as in a row of a list that is used again:
//
//   Images::Load(name, {myShown.NewOwner(), [this](auto& picture) { myIcon->texture = picture; }});
class CallbackOwner {
 public:
  Object* NewOwner() { return &myOwner.emplace(); }  // the earlier ones are dropped
  Object* CurrentOwner() { return myOwner ? &*myOwner : NewOwner(); }
  void DropCallbacks() { myOwner.reset(); }

 private:
  std::optional<Object> myOwner;
};
