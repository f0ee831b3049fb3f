#pragma once
// What a node does. A component names its authored members once; templates fill them, copies keep
// them, and a reference like myOkButton finds the node "OkButton" below its own without further words:
//
//   class QuitDialog : public Component {
//    public:
//     void Created() override { myOkButton->OnClick.Add(this, &QuitDialog::Quit); }
//     COMPONENT(QuitDialog, Component, myOkButton, Optional, myHint)
//
//    private:
//     void Quit();
//     Weak<Button> myOkButton;
//     Weak<Label> myHint;
//   };
//
// and in the source file: REGISTER_COMPONENT(QuitDialog).
//
// A template that lacks a part, such as a node "OkButton", is logged as an error when it is read. It may lack those
// behind `Optional`, so the code asks for them first: if (myHint) …

#include <any>
#include <memory>
#include <string_view>

#include "core/describe.h"
#include "core/ref.h"
#include "engine/routine.h"

class Node;
class UIElement;

// The order within the late pass. All that the others have changed is then laid out for the picture.
enum class LateStep : uint8_t { Bones, Attachments, Aim, Camera, Followers, Windows, Network, Widgets, Layout, Count };

class Component : public Object {
 public:
  Node* node = nullptr;  // lives at least as long as the component

  // The life of a component. What one of these throws is logged, and the others go on.
  virtual void Created() {}          // once, inside the call that first makes it active
  virtual void Enabled() {}          // each time it becomes active, after all of its tree are created
  virtual void Started() {}          // once, before its first frame
  virtual void EachFrame() {}        // only classes that override it cost anything
  virtual void LateFrame() {}        // after all of EachFrame, in the order of kLateStep
  virtual void Disabled() {}         // inside the call that hides or removes it
  virtual void Destroyed() {}        // only when it was created
  virtual void Resized() {}          // the rectangle of its node has another size; also after Enabled
  virtual void ChildrenChanged() {}  // while active: a child of its node came, went, was moved or switched
  static constexpr LateStep kLateStep = LateStep::Followers;
  static constexpr int32_t kStartOrder = 0;  // of those that start in the same frame, lower ones come first

  bool IsEnabled() const { return myEnabled; }  // its own switch
  void SetEnabled(bool enabled);
  bool IsActive() const { return myActive; }  // switched on, and its node is active in the scene
  void Destroy();                             // at the end of the frame; it is switched off at once
  bool IsDoomed() const { return myDoomed; }  // Destroy was called.

  void Run(Routine routine);
  void Run(RoutineSlot& slot, Routine routine);
  void StopRoutines();
  // Runs `step` once after so many seconds of game time, unless the component is switched off before.
  void After(double seconds, std::function<void()> step);

  using DescribedRoot = Component;
  using DescribedBase = void;
  using DescribedSelf = Component;
  static constexpr std::string_view DescribedName = "Component";
  template <class Self>
  static const Member* DescribedMembers() {
    static constexpr Member none{};
    return &none;
  }
  virtual const ClassInfo& GetClass() const { return ClassOf<Component>(); }
  [[no_unique_address]] OptionalMark Optional;  // for the lists of members; see above
  struct MessageOwner {};
  template <class Self>
  static const struct MessageEntry* DescribedMessages() {
    return nullptr;
  }

 private:
  friend class Node;
  friend class World;
  friend struct WorldLists;
  friend struct WorldAccess;
  bool myEnabled = true, myActive = false, myCreated = false, myStarted = false, myDoomed = false;
  int32_t myFrameIndex = -1, myLateIndex = -1;  // in the World's lists
  std::vector<std::shared_ptr<RoutineRun>> myRoutines;
};

// Operations that others call by name on all components of a node; see Node::Send. Each takes nothing or
// one value.
struct MessageEntry {
  std::string_view name;
  void (*call)(Component*, const std::any&);
};
template <auto Operation, class Self>
void CallMessage(Component* component, const std::any& value) {
  auto call = [&]<class Owner, class... A>(void (Owner::*operation)(A...)) {
    static_assert(sizeof...(A) <= 1);
    (static_cast<Self*>(component)->*operation)(std::any_cast<std::remove_cvref_t<A>>(value)...);
  };
  call(Operation);
}

// What the engine knows of a component class beyond its members.
struct ComponentTraits {
  bool eachFrame, lateFrame, resized, childrenChanged;  // which of them it overrides
  bool element;                                         // whether it is a UIElement
  LateStep lateStep;
  int32_t startOrder;
  const MessageEntry* (*messages)();  // its own, ended by one without a name; none without MESSAGES
  Component* (*instance)();           // what T::Instance() gives; none for a class without it
};
template <class Self>
constexpr auto InstanceOf() -> Component* (*)() {
  if constexpr (requires { Self::Instance().get(); })
    return []() -> Component* { return Self::Instance().get(); };
  else
    return nullptr;
}

#define OVERRIDES(hook) !std::is_same_v<decltype(&Self::hook), void (Component::*)()>
// In the class's public part.
#define COMPONENT(Class, Base, ...)                                                  \
  RECORD(Class, Base, __VA_ARGS__)                                                   \
  template <class Self>                                                              \
  static constexpr ComponentTraits DescribedTraits() {                               \
    return {OVERRIDES(EachFrame),                                                    \
            OVERRIDES(LateFrame),                                                    \
            OVERRIDES(Resized),                                                      \
            OVERRIDES(ChildrenChanged),                                              \
            std::is_base_of_v<UIElement, Self>,                                      \
            Self::kLateStep,                                                         \
            Self::kStartOrder,                                                       \
            std::is_same_v<typename Self::MessageOwner, typename Base::MessageOwner> \
                ? nullptr                                                            \
                : &Self::template DescribedMessages<Self>,                           \
            InstanceOf<Self>()};                                                     \
  }

#define MESSAGE_ENTRY(x) MessageEntry{#x, &CallMessage<&Self::x, Self>},
// MESSAGES(OnOpen, OnClose), in the class's public part, too.
#define MESSAGES(...)                                                            \
  struct MessageOwner {};                                                        \
  template <class Self>                                                          \
  static const MessageEntry* DescribedMessages() {                               \
    static constexpr MessageEntry list[] = {EACH(MESSAGE_ENTRY, __VA_ARGS__){}}; \
    return list;                                                                 \
  }
