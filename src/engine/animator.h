#pragma once
// Plays named states: a table of layers and states with their lengths, which works without any art. A
// state may also carry tracks that write members of nodes and components by name:
//
//   {"layers": [{"states": {
//      "idle": {"loop": true, "length": 2, "next": [{"to": "show", "when": "open", "fade": 0.1}]},
//      "show": {"tracks": {"Panel:scale": [[0, 0.8], [0.2, 1]], "Panel:CanvasGroup.alpha": [[0, 0], [0.2, 1]]},
//               "calls": [[0.2, "OnShown"]]}}}]}
//
// A layer begins with its first state. An animator without a table accepts the name of every state, and each is over at
// once.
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
  struct Key {  // a value at a time
    float time;
    Json value;        // as written
    float numbers[4];  // the value as numbers; a single number stands in all of them
  };
  struct Track {                          // changes one member over time
    std::string node, component, member;  // without a component it is a member of the node or its rectangle
    std::vector<Key> keys;
    uint32_t target = 0;  // index of its node in `targets`
  };
  struct Transition {  // to another state by itself
    std::string to, parameter;
    enum Test { Always, IsSet, IsNotSet, Above, Below } test = Always;
    float value = 0, fade = 0;
    bool atEnd = false;  // only when the state has been played to its end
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
    std::shared_ptr<Node> behaviours;  // a template that has them as components; null for none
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
    float normalizedTime = 0;  // 0 at the beginning, 1 at the end, 2 after the second round of a loop
    bool Is(std::string_view state) const { return name == state; }
    bool IsOver() const { return !loop && normalizedTime >= 1; }
  };

  Ref<AnimatorTable> table;
  float speed = 1;
  bool realTime = false;                     // goes on while game time stands still or is slowed down
  Culling culling = Culling::AlwaysAnimate;  // what is saved while no camera sees the renderers below it

  // Plays a state from its beginning, or from a part of its length. A state that the layer lacks is logged, and changes
  // nothing.
  void Play(std::string_view state, int layer = 0, float normalizedTime = 0);
  // Fades from the present state to another one in so many seconds. The new one begins at `offset` seconds.
  void CrossFade(std::string_view state, float seconds, int layer = 0, float offset = 0);
  // The same with times as shares: `share` of the present state's length, `normalizedTime` of the new one's.
  void CrossFadeNormalized(std::string_view state, float share, int layer = 0, float normalizedTime = 0);
  bool HasState(std::string_view state, int layer = 0) const;
  StateInfo CurrentState(int layer = 0) const;
  StateInfo NextState(int layer = 0) const;  // the one that it is fading to; without a name when there is none
  int LayerCount() const { return table ? static_cast<int>(table->layers.size()) : 1; }
  void Step(float seconds);  // moves on by that time; 0 only applies the present states

  void SetParameter(std::string_view parameter, float value);  // false is 0 and true is 1
  void SetTrigger(std::string_view parameter);  // a parameter that is set until a state has changed because of it
  float GetParameter(std::string_view parameter) const;
  const Map<Text, float>& Parameters() const { return myParameters; }

  // Lets the animators that have begun since the last call show how their states begin. World calls it once a frame,
  // when nobody shows nodes any more. Those that were shown behind EachFrame would otherwise be drawn once as their
  // templates have them: in full size, for example, before they grow from nothing.
  static void ShowFirstPoses();

  void Enabled() override;
  void Disabled() override;
  void EachFrame() override;
  COMPONENT(Animator, Component, table, speed, realTime)

 private:
  struct Playing {                                // a state that is played
    const AnimatorTable::State* state = nullptr;  // null without a table
    Text name;
    float time = 0;
    explicit operator bool() const { return !name.empty(); }
  };
  struct Layer {
    Playing now, next;          // `next` only while the layer fades to it
    float fade = 0, faded = 0;  // seconds: all of the fade, and what has passed of it
  };
  void Begin();
  Playing Find(std::string_view state, int layer);  // Without a name when there is none, which is logged.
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
    // Differences from the rest pose: what the layers give so far, and the two states between which the present one
    // fades.
    Pose pose, from, to;
  };
  Node* FindTarget(uint32_t index);  // null when there is no such node
  bool IsSeen();
  void Apply(const Playing& playing, float weight, Pose Target::* pose);
  void TellBehaviours(int layer, const Playing& playing, bool enters);
  static StateInfo Describe(const Playing& playing);

  std::vector<Layer> myLayers;
  Map<Text, float> myParameters;
  ::Set<Text> myTriggers;
  Ref<AnimatorTable> myTable;  // what the layers point into
  std::vector<Target> myTargets;
  std::vector<Weak<class Renderer>> myRenderers;
  std::vector<std::pair<const AnimatorTable::State*, std::shared_ptr<Node>>> myBehaviours;  // its own copies
};

// The base of what accompanies a state ("behaviours" in its table). It is written and registered as a component. Each
// animator has its own copy, which stands in no scene, so that only these two functions are ever called.
class StateBehaviour : public Component {
 public:
  virtual void OnStateEnter(Animator&, const Animator::StateInfo&, int /*layer*/) {}
  virtual void OnStateExit(Animator&, const Animator::StateInfo&, int /*layer*/) {}
  COMPONENT(StateBehaviour, Component)
};
