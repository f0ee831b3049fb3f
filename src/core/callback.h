#pragma once
// What is to be called later, as when a reply comes. An object that may be destroyed by then names itself as the owner:
//
//   OperPlayerLike::DoOperation(id, {this, &PlayerCard::Refresh});
//   ConfirmDialog::Popup(text, {this, [this] { Leave(); }});
//
// Once the owner is destroyed, the call does nothing. A method or lambda without parameters fits every signature.

#include <functional>
#include <optional>

#include "core/ref.h"

template <class Signature>
class Callback;

// A std::function that may stay empty: calling it then does nothing and returns R().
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
  Object* NewOwner() { return &myOwner.emplace(); }  // Callbacks of the owner before do nothing any more.
  Object* CurrentOwner() { return myOwner ? &*myOwner : NewOwner(); }
  void DropCallbacks() { myOwner.reset(); }

 private:
  std::optional<Object> myOwner;
};
