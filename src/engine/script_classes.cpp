#include "engine/script_classes.h"

#include <cxxabi.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <span>
#include <thread>
#include <unordered_map>

#include "engine/node.h"

namespace {

struct Methods {  // all methods of a class that have the same name
  std::vector<HookMethod*> overloads;
};

struct Entry {  // what scripts can call of a class, or of the handler of a push
  const std::type_info* type;
  bool polymorphic;
  std::map<std::string, Methods, std::less<>> methods;
  std::map<std::string, const HookEvent*, std::less<>> events;
};

std::string_view NameAndTypesOf(const HookMethod& method) {  // "Refresh(int)" of "Panel.Refresh(int)"
  std::string_view name = method.name;
  return name.substr(name.find('.') + 1);
}

std::string_view NameOf(const HookMethod& method) {
  return NameAndTypesOf(method).substr(0, NameAndTypesOf(method).find('('));
}

struct Classes {
  std::map<std::string, Entry, std::less<>> byName;
  std::unordered_map<std::string_view, Entry*> byType;  // by the name of its type_info
  std::vector<Entry*> extensions;                       // see script_extension.cpp

  Classes() {
    for (auto& method : HookMethod::All()) {
      bool isHandler = *method.owner == typeid(void);  // of a push, which belongs to no class
      auto& entry =
          byName[isHandler ? std::string(method.name, strchr(method.name, '.')) : ScriptClass::NameOf(*method.owner)];
      entry.type = method.owner;
      entry.polymorphic = method.flags & HookMethod::Polymorphic;
      auto& overloads = entry.methods[std::string(NameOf(method))].overloads;
      // A method that a header defines has a hook in each source that includes it. All of these share their `types`.
      if (std::none_of(overloads.begin(), overloads.end(), [&](auto* other) { return other->types == method.types; }))
        overloads.push_back(&method);
      if (!isHandler) byType[method.owner->name()] = &entry;
    }
    for (auto& event : HookEvent::All()) byType.at(event.owner->name())->events[event.name] = &event;
    for (auto& [name, entry] : byName)
      if (name.ends_with("Extension")) extensions.push_back(&entry);
  }
};
Classes& All() {
  static Classes classes;
  return classes;
}
const Entry* Find(const std::type_info& type) {
  auto found = All().byType.find(type.name());
  return found == All().byType.end() ? nullptr : found->second;
}

// `types` begins with the type of the result, and null ends it.
std::span<HookType* const> ParametersOf(HookType* const* types) {
  size_t count = 0;
  while (types[count + 1]) ++count;
  return {types + 1, count};
}

// Calls ask(base, offset) for each direct base of a class, until the result isn't null. The compiler's own tables tell
// which bases there are.
template <class F>
auto AskBases(const std::type_info& type, F&& ask) -> decltype(ask(type, 0)) {
  if (auto* one = dynamic_cast<const abi::__si_class_type_info*>(&type)) return ask(*one->__base_type, 0);
  if (auto* many = dynamic_cast<const abi::__vmi_class_type_info*>(&type)) {
    for (unsigned i = 0; i < many->__base_count; ++i) {
      auto& base = many->__base_info[i];
      if (base.__is_virtual_p()) continue;  // Its offset depends on the object.
      if (auto answer = ask(*base.__base_type, base.__offset())) return answer;
    }
  }
  return nullptr;
}

// Null when neither the class nor a base class has a method of this name.
const Methods* FindMethods(const std::type_info& type, std::string_view name) {
  if (auto* entry = Find(type))
    if (auto found = entry->methods.find(name); found != entry->methods.end()) return &found->second;
  // NodeExtension::SetName(Node&, …) counts as a method of Node: it is found by the class of its first parameter.
  for (auto* extension : All().extensions) {
    if (auto found = extension->methods.find(name); found != extension->methods.end()) {
      // An extension is made for one class, so all overloads of its method begin with the same parameter. Its `id` is
      // that of a pointer to the class, also for a reference (Pointee).
      auto parameters = ParametersOf(found->second.overloads[0]->types);
      if (parameters.empty()) continue;
      if (ScriptClass::Same(ScriptClass::Pointee(*parameters[0]->id), type)) return &found->second;
    }
  }
  return AskBases(ScriptClass::FullType(type),
                  [&](const std::type_info& base, ptrdiff_t) { return FindMethods(base, name); });
}

// Null when neither the class nor a base class has an event of this name.
const HookEvent* FindEvent(const std::type_info& type, std::string_view name) {
  if (auto* entry = Find(type))
    if (auto found = entry->events.find(name); found != entry->events.end()) return found->second;
  return AskBases(ScriptClass::FullType(type),
                  [&](const std::type_info& base, ptrdiff_t) { return FindEvent(base, name); });
}

// ---- the client calls

std::thread::id sScriptThread;
// The next call of this method runs the client's own code, as a replacement has asked for that. Null for none.
const HookMethod* sNextRunsOriginal = nullptr;

// A script may replace a method for one class of components that only inherits it. The other classes that have the
// method keep the client's own; those derived from the heir get the replacement, too.
struct HeirScript {
  const ClassInfo* heir;
  int32_t script;  // as HookMethod::script
};
std::unordered_map<const HookMethod*, std::vector<HeirScript>> sHeirScripts;
constexpr int32_t kOnlyForHeirs = -1;  // the HookMethod::script of a method that is replaced for none but them

// Where the function that replaces the method for this object stands in Lua's registry. 0 when there is none.
int32_t FindScript(const HookMethod& method, void* self) {
  auto heirs = sHeirScripts.find(&method);
  if (heirs == sHeirScripts.end()) return method.script;
  // A replacement for one class of components goes before that for all, and of several the one for the nearest class.
  auto* component = dynamic_cast<const Component*>(ScriptClass::SceneObjectAt(self, *method.owner));
  for (auto* info = component ? &component->GetClass() : nullptr; info; info = info->base)
    for (auto& [heir, script] : heirs->second)
      if (heir == info) return script;
  return method.script == kOnlyForHeirs ? 0 : method.script;
}

// A method that has a replacement is called. Returns true when the replacement is to run, and false when the client's
// own code is.
bool BeginReplacedCall(const HookMethod& method, void* self) {
  if (std::this_thread::get_id() != sScriptThread) return false;
  if (sNextRunsOriginal != &method) return FindScript(method, self) != 0;
  sNextRunsOriginal = nullptr;  // It counted for this call alone.
  return false;
}

// Puts the arguments of a call on the stack, and returns how many they are.
int PushGiven(lua_State* L, HookType* const* types, void** given) {
  auto parameters = ParametersOf(types);
  for (size_t i = 0; i < parameters.size(); ++i)
    ScriptValues::Push(L, *parameters[i], given[i], ScriptLifetime::ThisCall);
  return static_cast<int>(parameters.size());
}
// How many results a script gives: that of the method, and one for each parameter that it may change.
int CountResults(HookType* const* types) {
  auto& resultType = *types[0];
  int count = resultType.kind == HookType::Void ? 0 : 1;
  for (auto* parameter : ParametersOf(types)) count += ScriptValues::IsReturned(*parameter);
  return count;
}

// Reads a result that the client gets as a reference, or as a text that it doesn't own. So what this leads to must live
// on after the call: it is kept until the next call of the same method or function, which `called` stands for.
void ReadReferenceResult(lua_State* L, int index, const HookType& type, void* result, const void* called) {
  static std::unordered_map<const void*, std::vector<ScriptValues::OwnedValue>> kept;
  auto& madeValues = kept[called];
  madeValues.clear();
  if (type.pass != HookType::ByValue) {
    *static_cast<void**>(result) = ScriptValues::MakeArgument(L, index, type, madeValues);
    return;
  }
  auto text = std::make_unique<std::string>(luaL_tolstring(L, index, nullptr));
  lua_pop(L, 1);
  if (type.kind == HookType::View)
    *static_cast<std::string_view*>(result) = *text;
  else
    *static_cast<const char**>(result) = text->c_str();
  madeValues.push_back({text.release(), [](void* value) { delete static_cast<std::string*>(value); }});
}

// Copies the results of a script from the stack to where the client wants them. `called` is the address of the method
// or function that gives them.
void ReadResults(lua_State* L, HookType* const* types, void** given, void* result, const void* called) {
  int resultIndex = -CountResults(types);  // They lie on top of the stack.
  auto& type = *types[0];
  if (type.kind != HookType::Void) {
    bool isReference = type.pass != HookType::ByValue || type.kind == HookType::View || type.kind == HookType::CString;
    if (isReference)
      ReadReferenceResult(L, resultIndex, type, result, called);
    else if (!lua_isnil(L, resultIndex))  // With nil the result stays zero or empty.
      ScriptValues::Read(L, resultIndex, type, result);
    ++resultIndex;
  }

  auto parameters = ParametersOf(types);
  for (size_t i = 0; i < parameters.size(); ++i) {
    if (!ScriptValues::IsReturned(*parameters[i])) continue;
    // With nil the parameter stays as it was.
    if (!lua_isnil(L, resultIndex)) ScriptValues::Read(L, resultIndex, *parameters[i], given[i]);
    ++resultIndex;
  }
}

// At its end, takes off the stack what has been put there since its beginning.
struct StackCleaner {
  lua_State* L;
  int top = lua_gettop(L);
  ~StackCleaner() { lua_settop(L, top); }
};

// What a script waits for by coroutine.yield(), whose values lie on top of the stack: without a value for the next
// frame, with a number for so many seconds, with a function until that returns true.
Wait ReadWait(lua_State* L, int valueCount) {
  if (valueCount == 0 || lua_isnil(L, -valueCount)) return NextFrame();
  if (lua_type(L, -valueCount) == LUA_TNUMBER) {
    double seconds = lua_tonumber(L, -valueCount);
    return seconds >= 0 ? Seconds(seconds) : NextFrame();
  }
  std::function<bool()> done;
  ScriptValues::Read(L, -valueCount, HookTypeOf<std::function<bool()>>::type, &done);
  return Until(done);
}

// Runs a script's function as a routine. It lies below its arguments on L, the stack of `thread`.
Routine RunRoutine(std::shared_ptr<ScriptReference> thread, lua_State* L, int arguments, const HookMethod& method,
                   void* self, uint64_t callId) {
  for (;;) {
    Wait wait = NextFrame();
    {
      // PutOnStack throws when the script's environment has ended meanwhile. What it puts there isn't needed.
      lua_pop(thread->PutOnStack(), 1);
      ScriptCall call(&method, self, callId);  // one call for all steps, so that its arguments stay good
      // What the routine calls in the client, and what that calls back, uses the routine's own stack.
      auto* outer = std::exchange(ScriptValues::lua, L);
      int results = 0;
      int state = lua_resume(L, outer, arguments, &results);
      ScriptValues::lua = outer;
      arguments = 0;            // Only the first step has any.
      if (state > LUA_YIELD) {  // All above are errors.
        luaL_traceback(L, L, lua_tostring(L, -1), 0);
        throw ScriptError(lua_tostring(L, -1));
      }
      if (state == LUA_OK) co_return;
      wait = ReadWait(L, results);
      lua_pop(L, results);
    }
    co_await wait;
  }
}

// Runs the script that has replaced a method. `given` are the addresses of the arguments.
void RunReplacement(const HookMethod& method, void* self, void** given, void* result) {
  auto* L = ScriptValues::lua;
  StackCleaner cleaner{L};
  auto run = [&] {
    // Room for the function and its object. ScriptValues::Push makes room for each argument.
    luaL_checkstack(L, 8, "calls are nested too deeply");
    ScriptCall call(&method, self);
    auto& resultType = *method.types[0];
    bool isRoutine = resultType.kind == HookType::Routine;
    auto* stack = isRoutine ? lua_newthread(L) : L;  // A routine goes on after this call, on a stack of its own.
    lua_rawgeti(stack, LUA_REGISTRYINDEX, FindScript(method, self));
    int arguments = 0;
    if (!(method.flags & HookMethod::Static)) {
      ScriptValues::PushObjectAt(stack, self, *method.owner, ScriptLifetime::ThisCall);
      ++arguments;
    }
    arguments += PushGiven(stack, method.types, given);
    if (isRoutine) {
      auto thread = ScriptReference::Take(L);  // the new thread itself
      static_cast<std::optional<Routine>*>(result)->emplace(
          RunRoutine(std::move(thread), stack, arguments, method, self, call.id));
      return;
    }
    CallScript(L, arguments, CountResults(method.types));
    ReadResults(L, method.types, given, result, /*called=*/&method);
  };
  if (method.flags & HookMethod::NeverThrows)
    Guard(run);
  else
    run();
}

// A script's function that the client calls as a std::function. `types` are those of its result and its parameters, see
// ParametersOf.
class ScriptCallback : public HookCallback {
 public:
  ScriptCallback(std::shared_ptr<ScriptReference> function) : myFunction(std::move(function)) {}
  void Run(HookType* const* types, void** given, void* result) override {
    auto* L = myFunction->PutOnStack();
    StackCleaner cleaner{L, lua_gettop(L) - 1};  // The function goes, too.
    // What the script is lent is good until this call is over. The function doesn't replace a method of the client, so
    // there is none to be named.
    ScriptCall call(/*method=*/nullptr, /*self=*/nullptr);
    int arguments = PushGiven(L, types, given);
    CallScript(L, arguments, CountResults(types));
    ReadResults(L, types, given, result, /*called=*/this);
  }

 private:
  std::shared_ptr<ScriptReference> myFunction;
};

// ---- scripts call

struct Call : HookCall {
  lua_State* L;
  const HookType* result;
  bool lasting;  // What a result refers to lives on after the call, as with static methods.
};

// Starts a routine that a script has called, and puts a function on the stack that tells whether the routine is over.
void StartRoutine(lua_State* L, Routine& routine) {
  // The arguments still lie on the stack. The first one is the object whose method the routine is.
  auto* component = static_cast<Component*>(ScriptValues::ObjectAs(L, 1, typeid(Component)));
  if (!component) throw ScriptError("a routine runs on a component");
  auto slot = std::make_shared<RoutineSlot>();
  component->Run(*slot, std::move(routine));
  std::function<bool()> done = [slot] { return !slot->IsRunning(); };
  ScriptValues::Push(L, HookTypeOf<std::function<bool()>>::type, &done, ScriptLifetime::Copy);
}

// Puts the result of a method on the stack of the script that has called it.
void TakeResult(HookCall& call, void* result) {
  auto& own = static_cast<Call&>(call);
  auto& type = *own.result;
  if (type.kind == HookType::Routine) return StartRoutine(own.L, *static_cast<Routine*>(result));

  // What a static method refers to lives on after the call. The reference of another method is good until the script
  // returns, and of a const one the script gets a copy.
  bool isReference = type.pass != HookType::ByValue || type.kind == HookType::Pointer;
  auto life = ScriptLifetime::Copy;
  if (isReference && own.lasting)
    life = ScriptLifetime::Lasting;
  else if (type.pass == HookType::ByReference)
    life = ScriptLifetime::ThisCall;
  ScriptValues::Push(own.L, type, result, life);
}

// Makes the arguments from what lies on the stack from `first` on, and calls run(). Returns how many results are on top
// of the stack: that of the method, and the parameters that it may have changed.
template <class F>
int CallWith(lua_State* L, HookType* const* types, int first, Call& call, F&& run) {
  std::vector<ScriptValues::OwnedValue> madeValues;  // keep what is made for the arguments
  std::vector<void*> arguments;
  auto parameters = ParametersOf(types);
  int end = first + static_cast<int>(parameters.size());
  // Arguments that the script has left out are nil.
  lua_settop(L, std::max(lua_gettop(L), end - 1));
  for (int i = first; i < end; ++i)
    arguments.push_back(ScriptValues::MakeArgument(L, i, *parameters[static_cast<size_t>(i - first)], madeValues));

  int topBefore = lua_gettop(L);
  call.arguments = arguments.data();
  call.take = TakeResult;
  call.L = L;
  call.result = types[0];
  run();  // TakeResult puts the result on the stack.
  for (size_t i = 0; i < parameters.size(); ++i)
    if (ScriptValues::IsReturned(*parameters[i]))
      ScriptValues::Push(L, *parameters[i], arguments[i], ScriptLifetime::Copy);
  return lua_gettop(L) - topBefore;
}

// Whether the method takes the values on the stack, neither more nor less.
bool TakesValues(lua_State* L, const HookMethod& method) {
  int first = method.flags & HookMethod::Static ? 1 : 2;  // Before the arguments of other methods lies the object.
  auto parameters = ParametersOf(method.types);
  if (std::cmp_not_equal(lua_gettop(L) - first + 1, parameters.size())) return false;
  for (size_t i = 0; i < parameters.size(); ++i)
    if (!ScriptValues::Fits(L, first + static_cast<int>(i), *parameters[i])) return false;
  return true;
}

// Of several methods of one name the one that takes the values on the stack. If there is only one,
// nothing is compared: the script may leave out arguments, and an error names the value that doesn't fit.
const HookMethod& Choose(lua_State* L, const Methods& methods) {
  if (methods.overloads.size() == 1) return *methods.overloads[0];
  for (auto* method : methods.overloads)
    if (TakesValues(L, *method)) return *method;
  throw ScriptError(fmt::format("none of the methods like {} takes these values", methods.overloads[0]->name));
}

// Whether both have the same name, result and parameters, so that one can override the other.
bool Overrides(const HookMethod& one, const HookMethod& other) {
  return NameOf(one) == NameOf(other) && one.types[0] == other.types[0] &&
         std::ranges::equal(ParametersOf(one.types), ParametersOf(other.types));
}

// `exact` calls the method of that very class, also when the object's class overrides it.
int CallMethod(lua_State* L, const Methods& found, bool exact) {
  auto* method = &Choose(L, found);
  bool isStatic = method->flags & HookMethod::Static;
  void* self = isStatic ? nullptr : ScriptValues::ObjectAs(L, 1, *method->owner);
  if (!isStatic && !self)
    throw ScriptError(fmt::format("{} needs its object first, as in object:Method()", method->name));

  // When a replacement calls the method that it replaces, it wants the client's own code.
  bool wantsOriginal = false;
  if (auto* running = ScriptCall::sCurrent; running && running->method) {
    void* object = isStatic ? nullptr : ScriptValues::ObjectAs(L, 1, *running->method->owner);
    // self:Refresh() may have found the method in a base class or a derived one. It means the replaced one all the
    // same.
    bool meansReplaced = !isStatic && !exact && Overrides(*method, *running->method);
    wantsOriginal = object == running->self && (method == running->method || meansReplaced);
    if (wantsOriginal) {
      method = running->method;
      self = object;
      exact = true;  // Otherwise an override that has called the replaced method would run again.
    }
  }

  if (!method->call) throw ScriptError(fmt::format("{} can't be called", method->name));
  Call call{};  // CallWith sets the rest.
  call.self = self;
  call.exact = exact;
  call.lasting = isStatic;
  // If the call fails before the method runs, no later call may take `sNextRunsOriginal` for its own.
  struct Once {
    ~Once() { sNextRunsOriginal = nullptr; }
  } once;
  int firstArgument = isStatic ? 1 : 2;  // behind the object
  return CallWith(L, method->types, firstArgument, call, [&] {
    if (wantsOriginal) sNextRunsOriginal = method;
    method->call(call);
  });
}

template <bool Exact>
int CallMethod(lua_State* L) {
  return FromScript(
      L, [&] { return CallMethod(L, *static_cast<const Methods*>(lua_touserdata(L, lua_upvalueindex(1))), Exact); });
}

// ---- what scripts find by name

// The methods that the class itself defines and a script can replace by this name: "Add(int)" is one of them, "Add" are
// all of that name.
std::vector<HookMethod*> FindOwnReplaceable(std::string_view owner, std::string name) {
  auto entry = All().byName.find(owner);
  if (entry == All().byName.end()) return {};
  std::erase(name, ' ');  // Scripts may write "Add(int,Text)" or "Add(int, Text)".
  bool hasTypes = name.find('(') != name.npos;
  auto methods = entry->second.methods.find(name.substr(0, name.find('(')));
  if (methods == entry->second.methods.end()) return {};
  std::vector<HookMethod*> found;
  for (auto* method : methods->second.overloads) {
    std::string nameAndTypes(NameAndTypesOf(*method));
    std::erase(nameAndTypes, ' ');
    bool isMeant = !hasTypes || nameAndTypes == name;
    if (isMeant && !(method->flags & HookMethod::CallsOnly)) found.push_back(method);
  }
  return found;
}

struct Replaceable {
  std::vector<HookMethod*> methods;
  const ClassInfo* heir = nullptr;  // the class of components for which alone they are replaced; null for all
};

// The methods of that name that the class itself defines. A class of components that defines none gets those that it
// inherits from the nearest base which has some, to be replaced for this class alone.
Replaceable FindReplaceable(const std::string& owner, const std::string& name) {
  if (auto own = FindOwnReplaceable(owner, name); !own.empty()) return {own};
  auto* heir = ScriptClass::InfoOf(owner);
  if (!heir || !heir->IsKindOf(ClassOf<Component>())) return {};
  for (auto* base = heir->base; base; base = base->base) {
    auto inherited = FindOwnReplaceable(base->name, name);
    // A static method has no object whose class could tell which replacement counts.
    std::erase_if(inherited, [](auto* method) { return method->flags & HookMethod::Static; });
    if (!inherited.empty()) return {inherited, heir};
  }
  return {};
}

// Sets which script replaces the method, and returns which one did so before. 0 stands for none. With an `heir` this
// counts for that class of components alone, and with null for all that have no script of their own.
int32_t SetScript(HookMethod& method, const ClassInfo* heir, int32_t script) {
  auto& heirs = sHeirScripts[&method];
  int32_t forOthers = method.script == kOnlyForHeirs ? 0 : method.script;
  int32_t before = 0;
  if (heir) {
    auto found = std::ranges::find(heirs, heir, &HeirScript::heir);
    if (found != heirs.end()) {
      before = found->script;
      heirs.erase(found);
    }
    if (script != 0) heirs.push_back({heir, script});
  } else {
    before = forOthers;
    forOthers = script;
  }

  bool isOnlyForHeirs = forOthers == 0 && !heirs.empty();
  if (heirs.empty()) sHeirScripts.erase(&method);
  // Other threads may read `script` meanwhile.
  __atomic_store_n(&method.script, isOnlyForHeirs ? kOnlyForHeirs : forOthers, __ATOMIC_RELAXED);
  return before;
}

// hotfix(class, method, function): replaces the method by the function. nil in place of the function ends that.
int HotFix(lua_State* L) {
  return FromScript(L, [&] {
    std::string owner = luaL_checkstring(L, 1), name = luaL_checkstring(L, 2);
    lua_settop(L, 3);
    if (!lua_isnil(L, 3)) luaL_checktype(L, 3, LUA_TFUNCTION);
    auto [methods, heir] = FindReplaceable(owner, name);
    if (methods.empty()) throw ScriptError(fmt::format("there is no method {}.{} to replace", owner, name));
    for (auto* method : methods) {
      int32_t script = 0;  // no replacement
      if (!lua_isnil(L, 3)) {
        lua_pushvalue(L, 3);
        script = luaL_ref(L, LUA_REGISTRYINDEX);
      }
      int32_t before = SetScript(*method, heir, script);
      if (before != 0) luaL_unref(L, LUA_REGISTRYINDEX, before);  // Lua may now free the former function.
    }
    return 0;
  });
}

// IntBoolRequest{Val = 1}: makes a record, and sets its members from the table, which is at index 2. The first upvalue
// is the name of the class.
int NewRecord(lua_State* L) {
  return FromScript(L, [&] {
    lua_settop(L, 2);  // What a script passes beside the table is ignored.
    auto* info = ScriptClass::InfoOf(lua_tostring(L, lua_upvalueindex(1)));
    if (!info || !info->create || !info->IsKindOf(ClassOf<GSerializable>()))
      throw ScriptError(fmt::format("{} is no class of records", lua_tostring(L, lua_upvalueindex(1))));
    Ref<GSerializable> record(static_cast<GSerializable*>(info->create()));
    ScriptValues::Push(L, HookTypeOf<Ref<GSerializable>>::type, &record, ScriptLifetime::Copy);
    if (lua_istable(L, 2)) {
      for (lua_pushnil(L); lua_next(L, 2);) {
        // The record is at index 3. lua_next needs the key once more.
        lua_pushvalue(L, -2);
        lua_insert(L, -2);
        lua_settable(L, 3);
      }
    }
    return 1;
  });
}

// Counter.Instance(): the first upvalue is what the engine knows of that class of components.
int CallInstance(lua_State* L) {
  return FromScript(L, [&] {
    auto* traits = static_cast<const ComponentTraits*>(lua_touserdata(L, lua_upvalueindex(1)));
    ScriptValues::PushObject(L, traits->instance());
    return 1;
  });
}

// Puts a static event or a method of a class on the stack. False when there is none of this name.
bool PushClassMember(lua_State* L, const Entry& entry, std::string_view name) {
  auto* event = FindEvent(*entry.type, name);
  if (event && event->address) {  // a static one
    ScriptClass::PushMember(L, *entry.type, name);
    return true;
  }
  // FindMethods knows only classes. But the entry can also be the handler of a push, as in MsgPlayerPunish.OnMessage.
  auto own = entry.methods.find(name);
  auto* methods = own != entry.methods.end() ? &own->second : FindMethods(*entry.type, name);
  if (!methods) return false;
  lua_pushlightuserdata(L, const_cast<Methods*>(methods));
  lua_pushcclosure(L, CallMethod</*Exact=*/true>, 1);
  return true;
}

// ShopManager.Find: a method, an event, or a class within the class. The first upvalue is the name of the class.
int ClassMember(lua_State* L) {
  return FromScript(L, [&] {
    std::string owner = lua_tostring(L, lua_upvalueindex(1)), name = luaL_checkstring(L, 2);
    auto* info = ScriptClass::InfoOf(owner);
    auto* traits =
        info && info->IsKindOf(ClassOf<Component>()) ? static_cast<const ComponentTraits*>(info->traits) : nullptr;
    // Instance() comes from a template, which has no methods for scripts, so it is made here.
    if (name == "Instance" && traits && traits->instance) {
      lua_pushlightuserdata(L, const_cast<ComponentTraits*>(traits));
      lua_pushcclosure(L, CallInstance, 1);
      return 1;
    }
    auto entry = All().byName.find(owner);
    if (entry != All().byName.end() && PushClassMember(L, entry->second, name)) return 1;
    lua_getglobal(L, (owner + "." + name).c_str());  // a class within the class, or nil
    return 1;
  });
}

// Lua calls this when a script names a global that isn't there. If it is a class of the client, it becomes a table that
// finds its methods and events by ClassMember, and makes its records by NewRecord.
int FindGlobal(lua_State* L) {
  if (lua_type(L, 2) != LUA_TSTRING) return 0;
  std::string_view name = lua_tostring(L, 2);
  if (!ScriptClass::InfoOf(name) && !All().byName.contains(name)) return 0;
  lua_newtable(L);  // for the class
  lua_newtable(L);  // its metatable
  lua_pushvalue(L, 2);
  lua_pushcclosure(L, ClassMember, 1);
  lua_setfield(L, -2, "__index");
  lua_pushvalue(L, 2);
  lua_pushcclosure(L, NewRecord, 1);
  lua_setfield(L, -2, "__call");
  lua_setmetatable(L, -2);
  // The table stays as that global, so that Lua won't ask for it again.
  lua_pushvalue(L, 2);
  lua_pushvalue(L, -2);
  lua_rawset(L, 1);
  return 1;
}

}  // namespace

void ScriptClass::Open(lua_State* L) {
  sScriptThread = std::this_thread::get_id();  // Other threads always run the client's own code.
  Hooks::IsReplaced = ::BeginReplacedCall;
  Hooks::RunReplacement = ::RunReplacement;
  lua_pushcfunction(L, HotFix);
  lua_setglobal(L, "hotfix");
  // A global that isn't there is looked for among the client's classes.
  lua_pushglobaltable(L);
  lua_newtable(L);
  lua_pushcfunction(L, FindGlobal);
  lua_setfield(L, -2, "__index");
  lua_setmetatable(L, -2);
  lua_pop(L, 1);
}

void ScriptClass::Close() {
  for (auto& method : HookMethod::All()) method.script = 0;
  sHeirScripts.clear();
}

const ClassInfo* ScriptClass::InfoOf(std::string_view name) {
  static std::unordered_map<std::string_view, const ClassInfo*> infos;
  if (infos.size() < ClassInfo::All().size())  // More have been registered since the last call.
    for (auto* info : ClassInfo::All()) infos.emplace(info->name, info);
  auto found = infos.find(name);
  return found == infos.end() ? nullptr : found->second;
}

// Types are kept as the type_info of a pointer to them: unlike their own, it also exists where a class is only
// declared.
const std::type_info& ScriptClass::Pointee(const std::type_info& pointer) {
  return *static_cast<const abi::__pointer_type_info*>(&pointer)->__pointee;
}

// "Panel.Row" for Panel::Row. Unnamed namespaces are left out.
std::string ScriptClass::NameOf(const std::type_info& type) {
  char* text = abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr);
  constexpr std::string_view kUnnamed = "(anonymous namespace)::";
  std::string name;
  for (const char* c = text ? text : type.name(); *c; ++c) {
    if (std::string_view(c).starts_with(kUnnamed)) c += kUnnamed.size();
    // Of the two colons between names the first is left out, and the second becomes a point.
    if (c[0] != ':' || c[1] != ':') name += c[0] == ':' ? '.' : c[0];
  }
  std::free(text);
  return name;
}

const std::type_info& ScriptClass::FullType(const std::type_info& type) {
  auto* entry = Find(type);
  return entry ? *entry->type : type;
}

void* ScriptClass::FindBase(void* address, const std::type_info& type, const std::type_info& wanted) {
  if (Same(type, wanted)) return address;
  return AskBases(type, [&](const std::type_info& base, ptrdiff_t offset) {
    return FindBase(static_cast<std::byte*>(address) + offset, base, wanted);
  });
}

// The part of an object that is a Root: an Object of the scene, or a RefCounted. Null if it has none. Of a class
// without methods for scripts only its description is known. Then it must be derived from Described, the described
// class that is such a Root.
template <class Root, class Described>
static Root* RootAt(void* address, const std::type_info& type) {
  if (auto* entry = Find(type)) {
    if (void* part = ScriptClass::FindBase(address, *entry->type, typeid(Root))) return static_cast<Root*>(part);
    if (!entry->polymorphic) return nullptr;
    // The object may be of a derived class, which is also a Root.
    auto as = [](const std::type_info& one) { return static_cast<const abi::__class_type_info*>(&one); };
    return static_cast<Root*>(abi::__dynamic_cast(address, as(*entry->type), as(typeid(Root)), /*hint=*/-1));
  }
  auto* info = ScriptClass::InfoOf(ScriptClass::NameOf(type));
  return info && info->IsKindOf(ClassOf<Described>()) ? static_cast<Described*>(address) : nullptr;
}
Object* ScriptClass::SceneObjectAt(void* address, const std::type_info& type) {
  if (Same(type, typeid(Node))) return static_cast<Node*>(address);
  return RootAt<Object, Component>(address, type);
}
RefCounted* ScriptClass::CountedAt(void* address, const std::type_info& type) {
  return RootAt<RefCounted, GSerializable>(address, type);
}

// The object is at index 1. Pushes its event or its method of that name, else nil.
void ScriptClass::PushMember(lua_State* L, const std::type_info& type, std::string_view name) {
  if (auto* event = FindEvent(type, name)) {
    NewHandle<EventHandle>(L, "event", /*userValues=*/1).event = event;
    bool isStatic = event->address != nullptr;
    if (!isStatic) {  // The handle also keeps the object.
      lua_pushvalue(L, 1);
      lua_setiuservalue(L, -2, 1);
    }
    return;
  }
  auto* methods = FindMethods(type, name);
  if (!methods) return lua_pushnil(L);
  // The function that calls these methods is made once, and kept in the registry.
  luaL_getsubtable(L, LUA_REGISTRYINDEX, "methods");
  if (lua_rawgetp(L, -1, methods) == LUA_TNIL) {
    lua_pop(L, 1);
    lua_pushlightuserdata(L, const_cast<Methods*>(methods));
    lua_pushcclosure(L, CallMethod<false>, 1);
    lua_pushvalue(L, -1);
    lua_rawsetp(L, -3, methods);
  }
  lua_remove(L, -2);
}

// The event itself is at index 1 of the stack, and its arguments come after it.
int ScriptClass::Raise(lua_State* L, const HookEventType& type, void* event) {
  Call call{};
  return CallWith(L, type.types, /*first=*/2, call, [&] { type.raise(event, call); });
}

// The function itself is at index 1 of the stack, and its arguments come after it.
int ScriptClass::CallFunction(lua_State* L, const HookFunction& type, const void* function) {
  Call call{};
  return CallWith(L, type.types, /*first=*/2, call, [&] { type.call(function, call); });
}

Ref<HookCallback> ScriptClass::Callback(lua_State* L, int index) {
  lua_pushvalue(L, index);
  return New<ScriptCallback>(ScriptReference::Take(L));
}
