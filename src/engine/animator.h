#pragma once
// Plays named states: a table of layers and states with their lengths, which works without any art. A
// state may also carry tracks that write members of nodes and components by name:
//
//   {"layers": [{"states": {
//      "idle": {"loop": true, "length": 2, "next": [{"to": "show", "when": "open", "fade": 0.1}]},
//      "show": {"tracks": {"Panel:scale": [[0, 0.8], [0.2, 1]], "Panel:CanvasGroup.alpha": [[0, 0], [0.2, 1]]},
//               "calls": [[0.2, "OnShown"]]}}}]}
//
// The first state of a layer is where it begins. An animator without a table takes every state as known
// and over at once.
//
// Tracks: "active", "position", "rotation", "scale", "rect.MEMBER", "Component.member", "material._Value".
// A state may have "speed" (a number or a parameter's name), "smooth" (curves through the keys in place of lines) and
// "behaviours": {"SomeStateBehaviour": {members}}; with "like": "run" it begins as a copy of that earlier state, and
// "walk": "run" says only that. The "next" of a layer counts for all its states.
//
// A table with "relative": true fits every model with those bones: its positions, rotations and scales count from each
// bone's rest pose, to which a bone returns while no state moves it.

#include <functional>

#include "core/containers.h"
#include "core/event.h"
#include "core/json.h"
#include "engine/node.h"

struct AnimatorTable : RefCounted {
  struct Key {
    float time;
    Json value;
    float numbers[4];
  };
  struct Track {
    std::string node, component, member;  // no component: of the node or its rectangle
    std::vector<Key> keys;
    bool step = false;    // values that can't be blended
    uint32_t target = 0;  // its node among `targets`
  };
  struct Transition {  // to another state by itself
    std::string to, parameter;
    enum Test { Always, IsSet, IsNotSet, Above, Below } test = Always;
    float value = 0, fade = 0;
    bool atEnd = false;
  };
  struct Call {
    float time;
    std::string operation;  // sent to the animator's node
  };
  struct State {
    std::string name;
    float length = 0, speed = 1;
    bool loop = false, smooth = false;
    std::string speedParameter;
    std::shared_ptr<Node> behaviours;  // a template with one component for each
    std::vector<Track> tracks;
    std::vector<Transition> next;
    std::vector<Call> calls;
  };
  struct Layer {
    std::string name;
    std::vector<State> states;
    const State* Find(std::string_view name) const;
  };
  std::vector<Layer> layers;
  Map<Text, float> parameters;       // with their first values
  std::vector<std::string> targets;  // the paths of all nodes that tracks write
  bool relative = false;

  static Ref<AnimatorTable> Read(const Json& json);
};

class Animator : public Component {
 public:
  enum class Culling { AlwaysAnimate, CullUpdateTransforms, CullCompletely };
  struct StateInfo {
    Text name;  // empty when there is none
    float length = 0;
    bool loop = false;
    float normalizedTime = 0;  // 1 is its end; loops count on
    bool Is(std::string_view state) const { return name == state; }
    bool IsOver() const { return !loop && normalizedTime >= 1; }
  };

  Ref<AnimatorTable> table;
  float speed = 1;
  bool realTime = false;                     // unscaled
  Culling culling = Culling::AlwaysAnimate;  // while no camera sees the renderers below it
  // Layer, state and how much of it has been played.
  MulAction<int, const StateInfo&> OnStateEnter, OnStateExit;

  // From the start, or from that part of it. A state that its layer lacks is logged and changes nothing.
  void Play(std::string_view state, int layer = 0, float normalizedTime = 0);
  // `seconds` are those of the fade, `offset` those at which the new state begins.
  void CrossFade(std::string_view state, float seconds, int layer = 0, float offset = 0);
  // The same with the fade as a share of the present state's length.
  void CrossFadeNormalized(std::string_view state, float share, int layer = 0, float normalizedTime = 0);
  bool HasState(std::string_view state, int layer = 0) const;
  StateInfo CurrentState(int layer = 0) const;
  StateInfo NextState(int layer = 0) const;  // while it fades
  int LayerCount() const { return table ? static_cast<int>(table->layers.size()) : 1; }
  void Step(float seconds);  // 0 applies the present state at once

  void SetParameter(std::string_view parameter, float value);  // booleans are 0 and 1
  void SetTrigger(std::string_view parameter);                 // set until a state change uses it
  float GetParameter(std::string_view parameter) const;
  const Map<Text, float>& Parameters() const { return myParameters; }

  void Enabled() override;
  void Disabled() override;
  void EachFrame() override;
  COMPONENT(Animator, Component, table, speed, realTime)

 private:
  struct Playing {
    const AnimatorTable::State* state = nullptr;
    Text name;
    float time = 0;
    explicit operator bool() const { return !name.empty(); }
  };
  struct Layer {
    Playing now, next;
    float fade = 0, faded = 0;
  };
  void Begin();
  Playing Find(std::string_view state, int layer);  // logs when there is none
  Layer& At(int layer);
  void Enter(int layer, Playing playing, float fade);
  void Leave(int layer, const Playing& playing);
  void Advance(Playing& playing, float seconds);
  void FollowTransition(int layer);
  struct Pose {
    Vector3 position, scale{1, 1, 1};
    Quaternion rotation = Quaternion::Identity();
  };
  struct Target {
    Weak<Node> node;
    Pose rest;
    Pose pose, from, to;  // counted from `rest`: what the layers so far give, and the two states of the present one
  };
  Node* Bind(uint32_t target);
  bool IsSeen();
  void Apply(const Playing& playing, float weight, Pose Target::* pose);
  void RaiseStateEvent(int layer, const Playing& playing, bool enters);
  static StateInfo Describe(const Playing& playing);

  std::vector<Layer> myLayers;
  Map<Text, float> myParameters;
  ::Set<Text> myTriggers;
  Ref<AnimatorTable> myTable;  // what the layers point into
  std::vector<Target> myTargets;
  std::vector<Weak<class Renderer>> myRenderers;
  std::vector<std::pair<const AnimatorTable::State*, std::shared_ptr<Node>>> myBehaviours;  // its own copies
};

// Belongs to a state of a table, and is written and registered as components are. Each animator has its own copy,
// which stands in no scene: of its life it has only these two calls.
class StateBehaviour : public Component {
 public:
  virtual void OnStateEnter(Animator&, const Animator::StateInfo&, int /*layer*/) {}
  virtual void OnStateExit(Animator&, const Animator::StateInfo&, int /*layer*/) {}
  COMPONENT(StateBehaviour, Component)
};
