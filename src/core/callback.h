#pragma once
#include <functional>

template <class Signature>
class Callback;

// A std::function that may be left out: calling an empty one does nothing and gives the result's zero value.
template <class R, class... A>
class Callback<R(A...)> : public std::function<R(A...)> {
 public:
  using std::function<R(A...)>::function;
  Callback(std::function<R(A...)> call) : std::function<R(A...)>(std::move(call)) {}
  R operator()(A... args) const { return *this ? std::function<R(A...)>::operator()(std::forward<A>(args)...) : R(); }
};
