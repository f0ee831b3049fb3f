#pragma once
// The hooks by which scripts replace methods. tools/add_script_hooks.cpp sets one behind the opening brace of each
// method of a source while that is compiled; no source names anything from here. What it sets reads:
//
//   void Panel::Refresh(int count) { {
//     static HookType* const types_[] = {&HookTypeOf<void>::type, &HookTypeOf<decltype(count)>::type, nullptr};
//     HOOK static constinit HookMethod hook_{0, HookFlags<Panel>, "Panel.Refresh(int)", &typeid(Panel), types_,
//         [](HookCall& call_) {
//         static_cast<Panel*>(call_.self)->Refresh(HookArgument<decltype(count)>(call_.arguments[0])); }};
//     if (HOOKED(Panel, hook_) && hook_.IsReplaced(this)) [[unlikely]] {
//       void* given_[] = {&count};
//       return hook_.Call<void>(this, given_);
//     }
//   } …
//
// Who answers for the replaced methods sets Hooks (engine/script_classes.cpp).

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <typeinfo>

#include "core/codec.h"
#include "core/ref.h"

struct HookFunction;
struct HookItems;

// How a value that isn't described lives on in a script's hands.
struct HookMoves {
  void* (*take)(void* from);  // to the heap
  void (*drop)(void* value);
  void (*give)(void* from, void* result);  // as HookResult keeps it
};

// What must be known of the type of an argument or result to hand it to a script.
struct HookType {
  enum Kind : uint8_t {
    Void,
    Value,  // with a codec, or else an object that is given by reference
    Enum,
    String,
    View,
    CString,
    Record,  // a Ref
    Scene,   // a Weak
    Pointer,
    Lasting,  // a Ptr
    Function,
    Optional,
    Items,  // a list without a codec
    Routine,
  } kind;
  enum Pass : uint8_t { ByValue, ByConst, ByReference } pass;
  const std::type_info* id;                // of a pointer to the type, or to what it refers to
  uint16_t size = 0;                       // of an Enum
  const ValueType* value = nullptr;        // of a Value with a codec
  const HookMoves* moves = nullptr;        // of another one that is passed by value
  const HookFunction* function = nullptr;  // of Function
  const HookItems* items = nullptr;        // of Optional and Items
};

// A call of a method or function that a script has asked for.
struct HookCall {
  void* self;
  void* const* arguments;  // where each of them lies
  bool exact;              // the method of that very class, not one that overrides it
  void (*take)(HookCall&, void* result) = nullptr;
  [[gnu::cold]] void GiveResult(const void* result) { take(*this, const_cast<void*>(result)); }
};

// A function of a script that the client holds as a std::function.
class HookCallback : public RefCounted {
 public:
  virtual void Run(HookType* const* types, void** given, void* result) = 0;  // as Hooks::RunReplacement
};

struct HookFunction {
  HookType* const* types;  // as in HookMethod
  void (*call)(const void* function, HookCall&);
  void* (*copy)(const void* function);  // on the heap; of none an empty one
  void (*drop)(void* function);
  bool (*isSet)(const void* function);
  void (*assign)(const void* from, void* to);
  void (*set)(void* function, Ref<HookCallback> callback);
};

struct HookItems {
  const HookType* item;
  void* (*make)();  // an empty one, on the heap
  void (*drop)(void* items);
  size_t (*count)(const void* items);
  void* (*at)(void* items, size_t place);
  void* (*add)(void* items);  // none when there is no empty item
  void (*clear)(void* items);
};

struct HookMethod {
  int32_t script;  // 0 while nothing replaces it, for no object
  uint8_t flags;
  const char* name;  // "Panel.Refresh(int)"
  const std::type_info* owner;
  HookType* const* types;   // of the result, then of the parameters; ended by none
  void (*call)(HookCall&);  // none for constructors and destructors

  enum Flag : uint8_t {
    Static = 1,
    Polymorphic = 2,  // its class
    NeverThrows = 4,  // nothing may be thrown from it
    CallsOnly = 8,    // scripts can't replace it
  };

  // Whether a script runs in its place for this object, which is null for a static method. False when the method itself
  // is asked for.
  bool IsReplaced(const void* self) const;
  template <class R>
  R Call(const void* self, void** given) const;

  static std::span<HookMethod> All();
};

// An event that scripts can listen to and raise.
struct HookEventType {
  HookType* const* types;                                                                      // as in HookMethod
  void (*add)(void* event, const void* key, const Object* owner, Ref<HookCallback> listener);  // an owner may lack
  void (*remove)(void* event, const void* key);
  void (*raise)(void* event, HookCall&);
};
struct HookEvent {
  const char* name;
  const std::type_info* owner;
  void* address;  // of a static one
  size_t offset;  // in its object
  const HookEventType* type;

  static std::span<HookEvent> All();
};

struct Hooks {
  static inline bool (*IsReplaced)(const HookMethod& method, void* self) = [](const HookMethod&, void*) {
    return false;
  };
  static inline void (*RunReplacement)(const HookMethod& method, void* self, void** given, void* result) = nullptr;
};

// Scripts call the methods of records, but don't replace them.
struct GSerializable;
template <class T>
inline constexpr bool HookIsRecord = std::is_base_of_v<GSerializable, T>;
template <class T>
inline constexpr uint8_t HookFlags =
    (std::is_polymorphic_v<T> ? HookMethod::Polymorphic : 0) | (HookIsRecord<T> ? HookMethod::CallsOnly : 0);

#define HOOK alignas(8) [[gnu::section("hooks"), gnu::used]]
#define HOOK_EVENT alignas(8) [[gnu::section("hook_events"), gnu::used]]
#define HOOKED(Owner, hook) (!HookIsRecord<Owner> && __atomic_load_n(&hook.script, __ATOMIC_RELAXED))

// Lets `run` set a result and gives it; of a reference it sets a pointer, and of what can't be empty, as a
// Routine, a std::optional.
template <class R, class F>
R HookResult(F&& run) {
  if constexpr (std::is_void_v<R>) {
    run(nullptr);  // There is no result to set.
  } else if constexpr (std::is_reference_v<R>) {
    std::remove_reference_t<R>* result = nullptr;
    run(&result);
    return static_cast<R>(*result);
  } else if constexpr (std::is_default_constructible_v<R>) {
    R result{};
    run(&result);
    return result;
  } else {
    std::optional<R> result;
    run(&result);
    return std::move(result).value();
  }
}

template <class R>
[[gnu::cold, gnu::noinline]] R HookMethod::Call(const void* self, void** given) const {
  return HookResult<R>([&](void* result) { Hooks::RunReplacement(*this, const_cast<void*>(self), given, result); });
}

template <class T>
inline constexpr bool HasCodec = requires { Codec<T>::kind; };
template <class T>
inline constexpr bool HasCodec<List<T>> = HasCodec<T>;
template <class T>
inline constexpr bool HasCodec<Set<T>> = HasCodec<T>;
template <class K, class V>
inline constexpr bool HasCodec<Map<K, V>> = HasCodec<K> && HasCodec<V>;

// How a value is taken from where it lies: moved out, but for what a script holds itself and may hand on again.
template <class T>
using HookTaken =
    std::conditional_t<std::is_class_v<T> && !HasCodec<T> && std::is_copy_constructible_v<T>, const T&, T&&>;
template <class T>
HookTaken<T> HookArgument(void* place) {
  return static_cast<HookTaken<T>>(*static_cast<std::remove_reference_t<T>*>(place));
}

// ---- the types

// What only points to the items of another can't outlive its call.
template <class T>
inline constexpr bool HookIsView = false;
template <class T>
inline constexpr bool HookIsView<std::initializer_list<T>> = true;
template <class T>
inline constexpr bool HookIsView<std::span<T>> = true;

template <class T>
struct HookMovesOf {
  // Moves a result of the client to the heap, where it lives as long as the script holds it.
  static void* Take(void* from) { return new T(std::move(*static_cast<T*>(from))); }
  static void Drop(void* value) { delete static_cast<T*>(value); }
  // Gives the client an object that a script holds: a copy, or if there can be none, the object itself. `result` is a
  // T, or a std::optional if there is no empty T (see HookResult).
  static void Give(void* from, void* result) {
    if constexpr (!std::is_default_constructible_v<T>)
      static_cast<std::optional<T>*>(result)->emplace(HookArgument<T>(from));
    else if constexpr (std::is_assignable_v<T&, HookTaken<T>>)  // Otherwise the result stays empty.
      *static_cast<T*>(result) = HookArgument<T>(from);
  }
  static constexpr HookMoves value{Take, Drop, Give};
};

template <class T>
struct HookItemsOf;

template <class T>
struct HookKind {
  // How scripts see a T. What fits none of these cases stays a Value without a codec: an object of the client.
  static constexpr HookType Make(HookType::Pass pass) {
    HookType type{HookType::Value, pass, &typeid(T*)};
    if constexpr (std::is_enum_v<T>) {
      type.kind = HookType::Enum;
      type.size = sizeof(T);
    } else if constexpr (requires { typename T::promise_type; }) {  // a coroutine
      type.kind = HookType::Routine;
    } else if constexpr (HasCodec<T>) {
      type.value = &ValueTypeOf<T>::value;
    } else if constexpr (requires {  // what is built on a Map, as a Table
                           requires HasCodec<Map<typename T::key_type, typename T::mapped_type>>;
                         }) {
      return HookKind<Map<typename T::key_type, typename T::mapped_type>>::Make(pass);
    } else if constexpr (requires(T items) { items.pop_back(); }) {  // a list, as a std::vector
      type.kind = HookType::Items;
      type.items = &HookItemsOf<T>::value;
    }
    return type;
  }
};
template <HookType::Kind Kind, class Id = void>
struct HookPlainKind {
  static constexpr HookType Make(HookType::Pass pass) { return {Kind, pass, &typeid(Id*)}; }
};
template <>
struct HookKind<void> : HookPlainKind<HookType::Void> {};
template <>
struct HookKind<char32_t> : HookKind<uint32_t> {};
template <>
struct HookKind<std::string> : HookPlainKind<HookType::String> {};
template <>
struct HookKind<std::string_view> : HookPlainKind<HookType::View> {};
template <>
struct HookKind<const char*> : HookPlainKind<HookType::CString> {};
template <class T>
struct HookKind<Ref<T>> : HookPlainKind<HookType::Record, std::remove_const_t<T>> {};
template <class T>
struct HookKind<Weak<T>> : HookPlainKind<HookType::Scene, std::remove_const_t<T>> {};
template <class T>
struct HookKind<T*> : HookPlainKind<HookType::Pointer, std::remove_const_t<T>> {};
template <class T>
struct HookKind<Ptr<T>> : HookPlainKind<HookType::Lasting, std::remove_const_t<T>> {};

template <class T>
struct HookTypeOf {
  static constexpr HookType Make() {
    HookType type = HookKind<T>::Make(HookType::ByValue);
    // A script keeps an object without a codec by moving it to the heap. A view there would outlive its items.
    if constexpr (std::is_class_v<T> && !HasCodec<T> && !HookIsView<T>)
      if (type.kind == HookType::Value) type.moves = &HookMovesOf<T>::value;
    return type;
  }
  static inline constinit HookType type = Make();
};
template <class T>
struct HookTypeOf<T&&> : HookTypeOf<T> {};
template <class T>
struct HookTypeOf<const T> : HookTypeOf<T> {};
template <class T>
struct HookTypeOf<T&> {
  static inline constinit HookType type = HookKind<T>::Make(HookType::ByReference);
};
template <class T>
struct HookTypeOf<const T&> {
  static inline constinit HookType type = HookKind<T>::Make(HookType::ByConst);
};

template <class T>
struct HookItemsOf {
  using Item = typename T::value_type;
  static constexpr bool isOptional = !requires(T items) { items.size(); };
  static T& Of(void* items) { return *static_cast<T*>(items); }
  static size_t Count(const void* items) {
    if constexpr (isOptional)
      return static_cast<const T*>(items)->has_value();
    else
      return static_cast<const T*>(items)->size();
  }
  static void* At(void* items, size_t place) {
    if constexpr (isOptional)
      return &*Of(items);  // its only item
    else
      return &Of(items)[place];
  }
  // Adds an empty item, which the caller then fills with a script's value.
  static void* Add(void* items) {
    if constexpr (!std::is_default_constructible_v<Item>)
      return nullptr;  // There is no empty item. The script gets an error.
    else if constexpr (isOptional)
      return &Of(items).emplace();
    else
      return &Of(items).emplace_back();
  }
  static void Clear(void* items) {
    if constexpr (isOptional)
      Of(items).reset();
    else
      Of(items).clear();
  }
  static constexpr HookItems value{
      &HookTypeOf<Item>::type, []() -> void* { return new T(); }, HookMovesOf<T>::Drop, Count, At, Add, Clear};
};
template <class T>
struct HookKind<std::optional<T>> {
  static constexpr HookType Make(HookType::Pass pass) {
    HookType type{HookType::Optional, pass, &typeid(std::optional<T>*)};
    type.items = &HookItemsOf<std::optional<T>>::value;
    return type;
  }
};

template <class R, class... A>
struct HookSignature {
  static inline HookType* const types[] = {&HookTypeOf<R>::type, &HookTypeOf<A>::type..., nullptr};

  // A script calls a function of the client: with the arguments that lie in `call`, which also takes the result.
  template <class F>
  static void Call(const F& function, HookCall& call) {
    [&]<size_t... I>(std::index_sequence<I...>) {
      if constexpr (std::is_void_v<R>) {
        function(HookArgument<A>(call.arguments[I])...);
      } else {
        auto&& result = function(HookArgument<A>(call.arguments[I])...);
        call.GiveResult(&result);
      }
    }(std::index_sequence_for<A...>());
  }
};
// Finds the signature of one of several methods by its parameters.
template <class... A>
struct HookHead {
  template <class C, class R>
  static HookSignature<R, A...> Of(R (C::*method)(A...));
  template <class R>
  static HookSignature<R, A...> Of(R (*method)(A...));
  template <class C, class R>
  static HookSignature<R, A...> Const(R (C::*method)(A...) const);
};

template <class Function, class R, class... A>
struct HookFunctionKind : HookSignature<R, A...> {
  using Signature = HookSignature<R, A...>;
  // The client calls a function of a script, which sets `result`; null when there is none.
  static void Run(const Ref<HookCallback>& callback, A&... a, void* result) {
    // The null at the end is never read, but without parameters the array would be empty.
    void* given[] = {const_cast<void*>(static_cast<const void*>(&a))..., nullptr};
    callback->Run(Signature::types, given, result);
  }
  static constexpr HookFunction function{
      Signature::types,
      [](const void* function, HookCall& call) { Signature::Call(*static_cast<const Function*>(function), call); },
      [](const void* function) -> void* {
        return function ? new Function(*static_cast<const Function*>(function)) : new Function();
      },
      [](void* function) { delete static_cast<Function*>(function); },
      [](const void* function) { return bool(*static_cast<const Function*>(function)); },
      [](const void* from, void* to) { *static_cast<Function*>(to) = *static_cast<const Function*>(from); },
      [](void* function, Ref<HookCallback> callback) {
        auto& set = *static_cast<Function*>(function);
        if (!callback) return void(set = Function());  // The script has given nil.
        set = Function(
            [callback](A... a) -> R { return HookResult<R>([&](void* result) { Run(callback, a..., result); }); });
      }};

  static constexpr HookType Make(HookType::Pass pass) {
    HookType type{HookType::Function, pass, &typeid(Function*)};
    type.function = &function;
    return type;
  }
};
template <class R, class... A>
struct HookKind<std::function<R(A...)>> : HookFunctionKind<std::function<R(A...)>, R, A...> {};

template <class Signature>
class Callback;
template <class R, class... A>
struct HookKind<Callback<R(A...)>> : HookFunctionKind<Callback<R(A...)>, R, A...> {};

enum class OnThrow;
template <OnThrow, class...>
class EventOf;
template <class E>
struct HookEventKind;
template <OnThrow Policy, class... A>
struct HookEventKind<EventOf<Policy, A...>> {
  using Event = EventOf<Policy, A...>;
  using Kind = HookFunctionKind<std::function<void(A...)>, void, A...>;
  static constexpr HookEventType type{
      Kind::types,
      // `key` is the address of the script's function. The event takes it for the listener's owner, so that RemoveAll
      // finds it. The true owner may be null: then the listener stays until it is removed.
      [](void* event, const void* key, const Object* owner, Ref<HookCallback> listener) {
        static_cast<Event*>(event)->AddWithoutReplacing(key, [listener, alive = Weak<const Object>(owner)](A... a) {
          if (alive || !alive.WasSet()) Kind::Run(listener, a..., /*result=*/nullptr);
        });
      },
      [](void* event, const void* key) { static_cast<Event*>(event)->RemoveAll(key); },
      [](void* event, HookCall& call) { Kind::Call(*static_cast<const Event*>(event), call); }};
};
