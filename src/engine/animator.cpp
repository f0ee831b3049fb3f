#include "engine/animator.h"

#include <algorithm>
#include <cmath>

#include "core/codec.h"
#include "engine/frame_time.h"
#include "engine/last_picture.h"
#include "engine/node.h"
#include "engine/register_component.h"
#include "engine/renderer.h"
#include "engine/ui/node_rect.h"

REGISTER_COMPONENT(Animator)
REGISTER_COMPONENT(StateBehaviour)

// ---- tables

namespace {

// Reads [time, value]. For a bool, and a text that is no colour, the numbers stay 0.
AnimatorTable::Key ReadKey(const Json& json) {
  auto& pair = json.AsArray();
  if (pair.size() != 2) json.ThrowExpected("a time and a value");
  const Json& value = pair[1];
  AnimatorTable::Key key{static_cast<float>(pair[0].AsNumber()), value, {}};
  if (value.IsNumber()) {
    // A single number counts for all parts of a vector.
    std::fill_n(key.numbers, 4, static_cast<float>(value.AsNumber()));
  } else if (value.IsArray() && value.AsArray().size() <= 4) {
    size_t i = 0;
    for (auto& number : value.AsArray()) key.numbers[i++] = static_cast<float>(number.AsNumber());
  } else if (value.IsString() && value.AsString().starts_with('#')) {
    Color color;
    Codec<Color>::FromJson(value, color);
    key.numbers[0] = color.r;
    key.numbers[1] = color.g;
    key.numbers[2] = color.b;
    key.numbers[3] = color.a;
  }
  return key;
}

// Whether a track can write this member of a node, of its rectangle or of its material.
bool IsOfNode(std::string_view member) {
  if (member == "active" || member == "position" || member == "rotation" || member == "scale") return true;
  auto isOfRect = [&](const Member& known) { return member == fmt::format("rect.{}", known.name); };
  return member.starts_with("material.") || std::ranges::any_of(Codec<NodeRect::Data>::Members(), isOfRect);
}

// `path` is "Panel:CanvasGroup.alpha", of which the node and the component may be missing.
AnimatorTable::Track ReadTrack(const std::string& path, const Json& json) {
  AnimatorTable::Track track;
  track.member = path;
  if (size_t colon = path.find(':'); colon != path.npos) {
    track.node = path.substr(0, colon);
    track.member = path.substr(colon + 1);
  }
  bool isUpperCase = track.member[0] >= 'A' && track.member[0] <= 'Z';  // as the names of components, not "rect.size"
  bool isKnown = IsOfNode(track.member);
  if (size_t point = track.member.find('.'); point != path.npos && isUpperCase) {
    track.component = track.member.substr(0, point);
    track.member = track.member.substr(point + 1);
    auto* info = ClassInfo::Find(track.component, ClassOf<Component>());
    isKnown = info && info->FindMember(track.member);
  }
  if (!isKnown) throw JsonError("there is no member to change for the track " + path);
  for (auto& entry : json.AsArray()) {
    auto key = ReadKey(entry);
    if (!track.keys.empty() && key.time < track.keys.back().time) entry.ThrowExpected("a later time than before");
    track.keys.push_back(std::move(key));
  }
  return track;
}

// Reads the test of a transition: "open", "!open", "speed>0.5" or "speed<0.5".
void ReadTest(const std::string& text, AnimatorTable::Transition& transition) {
  using Transition = AnimatorTable::Transition;
  size_t sign = text.find_first_of("<>");
  if (sign != text.npos) {
    transition.parameter = text.substr(0, sign);
    transition.test = text[sign] == '>' ? Transition::Above : Transition::Below;
    transition.value = std::strtof(text.c_str() + sign + 1, nullptr);
  } else if (text.starts_with('!')) {
    transition.parameter = text.substr(1);
    transition.test = Transition::IsNotSet;
  } else {
    transition.parameter = text;
    transition.test = Transition::IsSet;
  }
}

// Adds the transitions of "next" to a state.
void ReadTransitions(const Json& json, AnimatorTable::State& state) {
  auto* next = json.Find("next");
  if (!next) return;
  for (auto& entry : next->AsArray()) {
    AnimatorTable::Transition transition;
    transition.to = entry.at("to").AsString();
    if (auto* when = entry.Find("when")) ReadTest(when->AsString(), transition);
    if (auto* fade = entry.Find("fade")) transition.fade = static_cast<float>(fade->AsNumber());
    // A transition without a test waits for the end of the state, if it doesn't say otherwise.
    auto* atEnd = entry.Find("atEnd");
    transition.atEnd = atEnd ? atEnd->AsBool() : transition.test == AnimatorTable::Transition::Always;
    state.next.push_back(transition);
  }
}

AnimatorTable::State ReadState(const std::string& name, const Json& json, AnimatorTable& table) {
  AnimatorTable::State state;
  // "walk": "run" is short for "walk": {"like": "run"}.
  if (auto* like = json.IsString() ? &json : json.Find("like")) {
    auto* earlier = table.layers.back().Find(like->AsString());  // of the layer that is being read
    if (!earlier) like->ThrowExpected("the name of an earlier state");
    state = *earlier;
  }
  state.name = name;
  if (json.IsString()) return state;

  if (auto* tracks = json.Find("tracks")) {
    for (auto& [path, keys] : tracks->AsObject()) {
      auto track = ReadTrack(path, keys);
      auto target = std::ranges::find(table.targets, track.node);
      track.target = static_cast<uint32_t>(target - table.targets.begin());
      if (target == table.targets.end()) table.targets.push_back(track.node);
      if (!track.keys.empty()) state.length = std::max(state.length, track.keys.back().time);
      // It replaces the one for the same member that the state has from an earlier state.
      std::erase_if(state.tracks, [&](const AnimatorTable::Track& copied) {
        return copied.node == track.node && copied.component == track.component && copied.member == track.member;
      });
      state.tracks.push_back(std::move(track));
    }
  }
  // The state ends with its last key, if it doesn't say otherwise.
  if (auto* length = json.Find("length")) state.length = static_cast<float>(length->AsNumber());
  if (auto* speed = json.Find("speed")) {  // This replaces both kinds of speed of the state that it is like.
    state.speedParameter = speed->IsString() ? speed->AsString() : "";
    state.speed = speed->IsString() ? 1 : static_cast<float>(speed->AsNumber());
  }
  if (auto* loop = json.Find("loop")) state.loop = loop->AsBool();
  if (auto* smooth = json.Find("smooth")) state.smooth = smooth->AsBool();
  if (auto* behaviours = json.Find("behaviours")) state.behaviours = ReadTemplate(*behaviours, "the state " + name);
  if (auto* calls = json.Find("calls")) {
    for (auto& call : calls->AsArray()) {
      auto& timeAndOperation = call.AsArray();
      state.calls.push_back({.time = static_cast<float>(timeAndOperation.at(0).AsNumber()),
                             .operation = timeAndOperation.at(1).AsString()});
    }
  }
  if (json.Find("next")) state.next.clear();  // those of the state that it is like
  ReadTransitions(json, state);
  return state;
}

}  // namespace

const AnimatorTable::State* AnimatorTable::Layer::Find(std::string_view name) const {
  for (auto& state : states)
    if (state.name == name) return &state;
  return nullptr;
}

Ref<AnimatorTable> AnimatorTable::Read(const Json& json) {
  auto table = New<AnimatorTable>();
  if (auto* parameters = json.Find("parameters"))
    for (auto& [name, value] : parameters->AsObject())
      table->parameters[Text(name)] = value.IsBool() ? value.AsBool() : static_cast<float>(value.AsNumber());
  if (auto* relative = json.Find("relative")) table->relative = relative->AsBool();
  auto readLayer = [&](const Json& from) {
    auto& layer = table->layers.emplace_back();
    if (auto* name = from.Find("name")) layer.name = name->AsString();
    for (auto& [name, state] : from.at("states").AsObject()) layer.states.push_back(ReadState(name, state, *table));
    AnimatorTable::State forAll;  // holds the transitions that count for all states of the layer
    ReadTransitions(from, forAll);
    for (auto& state : layer.states) {
      auto leadsElsewhere = [&](auto& transition) { return transition.to != state.name; };
      std::ranges::copy_if(forAll.next, std::back_inserter(state.next), leadsElsewhere);
    }
  };
  if (auto* layers = json.Find("layers"))
    for (auto& layer : layers->AsArray()) readLayer(layer);
  else
    readLayer(json);
  return table;
}

// ---- playing

// Seconds of a state that is played: 0 without a table, where it is only a name.
static float LengthOf(const auto& playing) { return playing.state ? playing.state->length : 0; }

Animator::StateInfo Animator::Describe(const Playing& playing) {
  if (!playing) return {};
  // Without a table, as without a length, it is over at once.
  float length = LengthOf(playing);
  return {.name = playing.name,
          .length = length,
          .loop = playing.state && playing.state->loop,
          .normalizedTime = length > 0 ? playing.time / length : 1};
}

static std::vector<Weak<Animator>> sNewlyBegun;  // since the last call of ShowFirstPoses
static std::vector<Weak<Animator>> sFirstShown;  // by that call

void Animator::ShowFirstPoses() {
  sFirstShown = std::exchange(sNewlyBegun, {});
  for (auto& animator : sFirstShown)
    if (animator && animator->IsActive()) Guard([&] { animator->Step(0); });
}

// Whether the player has seen no more of it than its first pose.
static bool HasJustBegun(const Animator& animator) {
  auto isThisOne = [&](auto& begun) { return begun == &animator; };
  return std::ranges::any_of(sNewlyBegun, isThisOne) || std::ranges::any_of(sFirstShown, isThisOne);
}

// Starts the present table from its first states. When it has replaced another one, what that one has moved goes back.
void Animator::Begin() {
  if (!(myTable == table)) {
    for (auto& target : myTargets) {
      if (!target.node || !myTable->relative) continue;  // Only for relative tables the rest pose is noted.
      target.node->SetLocalPosition(target.rest.position);
      target.node->SetLocalScale(target.rest.scale);
      target.node->SetLocalRotation(target.rest.rotation);
    }
    myTargets.assign(table ? table->targets.size() : 0, {});
    myBehaviours.clear();
  }
  myTable = table;
  myRenderers.clear();  // IsSeen finds them anew.
  myParameters = table ? table->parameters : Map<Text, float>();
  myTriggers.clear();
  myLayers.assign(static_cast<size_t>(LayerCount()), {});
  if (!table) return;
  sNewlyBegun.push_back(this);  // for ShowFirstPoses
  for (int i = 0; i < LayerCount(); ++i) {
    auto& states = table->layers[static_cast<size_t>(i)].states;
    if (!states.empty()) Enter(i, {&states[0], Text(states[0].name), 0}, /*fade=*/0);
  }
}

// What a layer plays. Starts the table first when another one has been set; some call this function for that alone.
// Without a table there are as many layers as are asked for.
Animator::Layer& Animator::At(int layer) {
  bool hasNewTable = !(myTable == table);
  if (hasNewTable || myLayers.empty()) Begin();
  auto index = static_cast<size_t>(layer);
  if (index >= myLayers.size() && (table || layer < 0)) ThrowIndexError(index, myLayers.size());
  if (index >= myLayers.size()) myLayers.resize(index + 1);
  return myLayers[index];
}

bool Animator::HasState(std::string_view state, int layer) const {
  // Without a table any state can be played, and shows nothing.
  if (!table) return true;
  auto& layers = table->layers;
  return layer >= 0 && layer < LayerCount() && layers[static_cast<size_t>(layer)].Find(state);
}

// A state to be played from its beginning. It is false when the layer has none of this name.
Animator::Playing Animator::Find(std::string_view state, int layer) {
  At(layer);  // only to start the table, if another one has been set
  if (!HasState(state, layer)) {
    LogUtils::Warn("{} has no animation \"{}\"", node->name, state);
    return {};
  }
  auto* found = table ? table->layers[static_cast<size_t>(layer)].Find(state) : nullptr;
  return {found, Text(state), /*time=*/0};
}

void Animator::Play(std::string_view state, int layer, float normalizedTime) {
  auto playing = Find(state, layer);
  playing.time = LengthOf(playing) * normalizedTime;
  if (playing) Enter(layer, playing, /*fade=*/0);
}

void Animator::CrossFade(std::string_view state, float seconds, int layer, float offset) {
  auto playing = Find(state, layer);
  playing.time = offset;
  if (playing) Enter(layer, playing, seconds);
}

void Animator::CrossFadeNormalized(std::string_view state, float share, int layer, float normalizedTime) {
  auto playing = Find(state, layer);
  playing.time = LengthOf(playing) * normalizedTime;
  if (playing) Enter(layer, playing, share * CurrentState(layer).length);
}

Animator::StateInfo Animator::CurrentState(int layer) const {
  return Describe(const_cast<Animator*>(this)->At(layer).now);
}
Animator::StateInfo Animator::NextState(int layer) const {
  return Describe(const_cast<Animator*>(this)->At(layer).next);
}

// Lets a layer go over to another state, at once or by fading for so many seconds.
void Animator::Enter(int index, Playing playing, float fade) {
  auto& layer = At(index);
  Playing left[2];   // the states that end now
  if (layer.next) {  // It was fading to another state, which it now takes as reached.
    left[0] = layer.now;
    layer.now = std::exchange(layer.next, {});
  }
  if (fade > 0 && layer.now) {
    layer.next = playing;
    layer.fade = fade;
    layer.faded = 0;
  } else {
    left[1] = std::exchange(layer.now, playing);
  }
  auto held = myTable;  // Whoever hears of it may set another table, while these states belong to the old one.
  for (auto& state : left)
    if (state) Leave(index, state);
  TellBehaviours(index, playing, /*enters=*/true);
}

void Animator::Leave(int layer, const Playing& playing) { TellBehaviours(layer, playing, /*enters=*/false); }

void Animator::TellBehaviours(int layer, const Playing& playing, bool enters) {
  auto* state = playing.state;
  if (!state || !state->behaviours) return;
  // Animators share the table, so each makes its own copy of a state's behaviours when it first needs them.
  auto own = std::ranges::find(myBehaviours, state, [](auto& entry) { return entry.first; });
  if (own == myBehaviours.end()) own = myBehaviours.emplace(own, state, state->behaviours->CopyAsTemplate());
  auto held = own->second;  // One of them may replace the table, which drops them all.
  StateInfo info = Describe(playing);
  for (auto* behaviour : held->GetAll<StateBehaviour>()) {
    Guard([&] {
      if (enters)
        behaviour->OnStateEnter(*this, info, layer);
      else
        behaviour->OnStateExit(*this, info, layer);
    });
  }
}

void Animator::SetParameter(std::string_view parameter, float value) {
  At(0);  // only to start a newly set table, which brings its own parameters
  myParameters[Text(parameter)] = value;
}
void Animator::SetTrigger(std::string_view parameter) {
  At(0);  // only to start a newly set table, which drops the triggers of the old one
  myTriggers.Add(Text(parameter));
}
float Animator::GetParameter(std::string_view parameter) const {
  const_cast<Animator*>(this)->At(0);  // only to start a newly set table, which brings its own parameters
  return myParameters.Get(Text(parameter), 0.f);
}

// When only the animator was switched off, it goes on where it stood. When its node was hidden, it begins anew.
void Animator::Enabled() {
  if (myLayers.empty() || !myLayers[0].now) Begin();
}
void Animator::Disabled() {
  bool isOnlyAnimatorOff = node->IsActive();
  if (isOnlyAnimatorOff) return;  // It will go on where it stands.
  // A hidden node begins anew. The behaviours of its states don't hear that these end.
  auto hidden = myLayers;
  for (auto& layer : myLayers) {
    layer.now = {};
    layer.next = {};
  }

  // Its first state may not move what the present one does, and that would stay half way: a row that was fading in
  // would stay half transparent. So what was still under way goes to its end. The bones of a relative table return to
  // their rest pose by themselves.
  if (!myTable || myTable->relative || node->IsDoomed()) return;
  for (auto& layer : hidden) {
    for (auto& playing : {layer.now, layer.next}) {
      bool isUnderWay = playing.state && !playing.state->loop && playing.time < playing.state->length;
      if (!isUnderWay || playing.state->speed <= 0) continue;
      Playing ended = playing;
      ended.time = playing.state->length;
      Apply(ended, /*weight=*/1, &Target::from);
    }
  }
}
void Animator::EachFrame() {
  if (culling == Culling::CullCompletely && !IsSeen()) return;
  float seconds = realTime ? FrameTime::realDelta : FrameTime::delta;
  // The frame in which it has begun may have taken long, as that also opened its page.
  if (LastPicture::seenShare < 1 && HasJustBegun(*this)) seconds *= LastPicture::seenShare;
  Step(seconds * speed);
}

// Whether a camera saw any renderer on the node or below it. Without renderers it counts as seen. They are
// remembered until the table begins anew. What is hung on the model later, as a weapon, doesn't count: it is seen when
// the model is.
bool Animator::IsSeen() {
  if (myRenderers.empty())
    for (auto* renderer : node->GetAll<Renderer>(/*includeInactive=*/true)) myRenderers.emplace_back(renderer);
  return myRenderers.empty() || std::ranges::any_of(myRenderers, [](auto& one) { return one && one->IsSeen(); });
}

// Moves a state on, and makes the calls whose time has come.
void Animator::Advance(Playing& playing, float seconds) {
  auto* state = playing.state;
  if (!state) return;
  auto* playedTable = table.get();
  if (!state->speedParameter.empty()) seconds *= myParameters.Get(Text(state->speedParameter), 1.f);
  float before = playing.time, after = before + seconds * state->speed;
  playing.time = after;
  for (auto& call : state->calls) {
    float callTime = call.time;
    if (state->loop && state->length > 0) {  // the first time from now on, in whichever round of the loop
      float rounds = std::ceil((before - callTime) / state->length);
      callTime += rounds * state->length;
    }
    if (callTime >= before && callTime < after) node->Send(call.operation);
    // The call may have made the animator play something else, and then the state's other calls no longer count.
    bool playsOther = !(table == playedTable) || playing.state != state || playing.time != after;
    if (playsOther) return;
  }
}

// Follows the first transition of the present state whose test holds.
void Animator::FollowTransition(int index) {
  auto& layer = At(index);
  bool isFading = bool(layer.next);
  if (isFading || !layer.now.state) return;
  bool isOver = layer.now.time >= layer.now.state->length;  // A loop is over from its second round on.
  auto holds = [&](const AnimatorTable::Transition& transition) {
    if (transition.atEnd && !isOver) return false;
    Text parameter(transition.parameter);
    float value = myParameters.Get(parameter, 0.f);
    switch (transition.test) {
      case AnimatorTable::Transition::Always:
        return true;
      case AnimatorTable::Transition::IsSet:
        return value != 0 || myTriggers.contains(parameter);
      case AnimatorTable::Transition::IsNotSet:
        return value == 0;  // Triggers don't matter: they let a transition happen, and none waits for their absence.
      case AnimatorTable::Transition::Above:
        return value > transition.value;
      case AnimatorTable::Transition::Below:
        return value < transition.value;
    }
    return false;
  };
  auto& transitions = layer.now.state->next;
  auto transition = std::ranges::find_if(transitions, holds);
  if (transition == transitions.end()) return;

  // Between two frames the state may have come to its end, after a slow frame even from its beginning. What the next
  // state doesn't move would stay where the last frame has drawn it, so it is first moved to where this state ends.
  // Bones of a relative table return to their rest pose by themselves: `from` is set anew before it is used.
  auto held = myTable;       // An "active" track may switch on somebody who plays something else.
  Playing left = layer.now;  // the state that the layer is about to leave
  Apply(left, /*weight=*/1, &Target::from);
  if (!(myTable == held) || At(index).now.state != left.state) return;

  myTriggers.erase(Text(transition->parameter));  // A trigger serves for one transition only.
  CrossFade(transition->to, transition->fade, index);
}

// Sets what the layers give so far to a mixture of the two states between which the present one fades. `faded` is how
// far the second one has faded in, 0..1.
static void MixPoses(auto& targets, float faded) {
  for (auto& target : targets) {
    auto &from = target.from, &to = target.to;
    if (faded <= 0)
      target.pose = from;
    else if (faded >= 1)
      target.pose = to;
    else
      target.pose = {Vector3::Lerp(from.position, to.position, faded), Vector3::Lerp(from.scale, to.scale, faded),
                     Quaternion::Lerp(from.rotation, to.rotation, faded)};
  }
}

// Moves the bones of a relative table from their rest poses to what all layers give together.
static void MoveBones(auto& targets) {
  for (auto& target : targets) {
    if (!target.node) continue;
    target.node->SetLocalPosition(target.rest.position + target.pose.position);
    target.node->SetLocalRotation(target.rest.rotation * target.pose.rotation);
    target.node->SetLocalScale(target.rest.scale * target.pose.scale);
  }
}

void Animator::Step(float seconds) {
  At(0);                // only to start the table, if another one has been set
  auto held = myTable;  // Whoever hears of a change may set another one.
  // Who asks for no time wants to see the present states.
  bool isShown = seconds == 0 || culling == Culling::AlwaysAnimate || IsSeen();
  for (auto& target : myTargets) target.pose = {};
  for (int i = 0; i < static_cast<int>(myLayers.size()); ++i) {
    if (!myLayers[static_cast<size_t>(i)].now) continue;

    // Whoever hears of a change may play something else, so the layer is looked up again each time.
    Advance(At(i).now, seconds);
    if (At(i).next) {
      Advance(At(i).next, seconds);
      auto& layer = At(i);
      layer.faded += seconds;
      if (layer.next && layer.faded >= layer.fade) {
        Playing left = layer.now;  // the state that has faded out
        layer.now = std::exchange(layer.next, {});
        Leave(i, left);
      }
    }
    if (seconds != 0) FollowTransition(i);
    auto layer = At(i);  // a copy, as the tracks may switch on somebody who plays another state
    auto* layerTable = myTable.get();
    if (!isShown) continue;

    // A layer begins with what those before it give. While it fades, its two states are posed apart and then mixed.
    float faded = layer.next ? layer.faded / layer.fade : 0;  // 0..1: how far the next state has faded in
    for (auto& target : myTargets) target.from = target.to = target.pose;
    Apply(layer.now, /*weight=*/1, &Target::from);
    // The first state may have switched on somebody who set another table.
    if (layer.next && myTable.get() == layerTable) Apply(layer.next, /*weight=*/faded, &Target::to);
    if (myTable && myTable->relative) MixPoses(myTargets, faded);
  }
  if (isShown && myTable && myTable->relative) MoveBones(myTargets);
}

// ---- writing members

namespace {

// Moves numbers towards others: not at all for a weight of 0, all the way for 1.
void Mix(float* numbers, const float* wanted, int count, float weight) {
  for (int i = 0; i < count; ++i) numbers[i] += (wanted[i] - numbers[i]) * weight;
}

// Sets a member of an object to what a track says: to its numbers, or to its value as written where numbers don't
// serve.
void Write(const Member& member, void* object, const float* numbers, const Json& value, float weight) {
  void* address = member.AddressIn(object);
  switch (member.type->kind) {
    case ValueKind::Float:
      return Mix(static_cast<float*>(address), numbers, 1, weight);
    case ValueKind::Vector2:
      return Mix(static_cast<float*>(address), numbers, 2, weight);
    case ValueKind::Vector3:
      return Mix(static_cast<float*>(address), numbers, 3, weight);
    case ValueKind::Color:
      return Mix(static_cast<float*>(address), numbers, 4, weight);
    case ValueKind::Double: {
      double& number = *static_cast<double*>(address);
      number += (numbers[0] - number) * weight;
      return;
    }
    case ValueKind::Integer:  // It would never arrive by small steps that are rounded, so it doesn't fade in.
      return member.type->fromJson(static_cast<double>(std::round(numbers[0])), address);
    default:
      return member.type->fromJson(value, address);
  }
}

// How steeply a smooth curve passes a key, for one of its numbers. It is chosen so that the curve has no kink there,
// and never goes beyond its keys: at its highest and lowest keys it is level, and at the others it has the harmonic
// mean of the slopes on both sides.
float Slope(const AnimatorTable::State& state, const std::vector<AnimatorTable::Key>& keys, size_t key, int number) {
  bool isEnd = key == 0 || key + 1 == keys.size();
  if (isEnd && !state.loop) return 0;
  auto slopeAfter = [&](size_t index) {  // of the straight line from a key to the next one
    auto &from = keys[index], &to = keys[index + 1];
    return to.time > from.time ? (to.numbers[number] - from.numbers[number]) / (to.time - from.time) : 0;
  };
  float before = slopeAfter(isEnd ? keys.size() - 2 : key - 1);  // In a loop the last piece leads to the first one.
  float after = slopeAfter(isEnd ? 0 : key);
  return before * after > 0 ? 2 * before * after / (before + after) : 0;
}

// Finds the numbers of a track at a time. Returns the last key before that, whose value counts where numbers don't
// serve.
const AnimatorTable::Key& Sample(const AnimatorTable::State& state, const std::vector<AnimatorTable::Key>& keys,
                                 float time, float* numbers) {
  auto next = static_cast<size_t>(std::ranges::upper_bound(keys, time, {}, &AnimatorTable::Key::time) - keys.begin());
  auto& from = keys[std::max<size_t>(next, 1) - 1];
  std::copy_n(from.numbers, 4, numbers);
  if (next == 0 || next == keys.size()) return from;
  auto& to = keys[next];
  float length = to.time - from.time;
  float passed = (time - from.time) / length, left = 1 - passed;
  if (!state.smooth) {
    Mix(numbers, to.numbers, 4, passed);
    return from;
  }
  // A cubic curve through both keys with their slopes.
  Mix(numbers, to.numbers, 4, passed * passed * (1 + 2 * left));
  for (int i = 0; i < 4; ++i)
    numbers[i] +=
        length * passed * left * (left * Slope(state, keys, next - 1, i) - passed * Slope(state, keys, next, i));
  return from;
}

// Sets the member that a track names, on all components of that class.
void WriteComponents(Node& node, const AnimatorTable::Track& track, const float* numbers, const Json& value,
                     float weight) {
  for (auto& component : node.Components()) {
    if (component->GetClass().name != track.component) continue;
    auto* member = component->GetClass().FindMember(track.member);
    if (member) Write(*member, component.get(), numbers, value, weight);
  }
}

void WriteRect(NodeRect& rect, std::string_view name, const float* numbers, const Json& value, float weight) {
  auto data = rect.Get();
  for (auto& member : Codec<NodeRect::Data>::Members())
    if (member.name == name) Write(member, &data, numbers, value, weight);
  rect.Set(data);
}

// Sets a value that the shaders of the node's renderer take: a number, or else a colour or vector of four numbers.
void WriteMaterial(Node& node, std::string_view name, const float* numbers, bool isSingleNumber) {
  auto renderer = node.Get<Renderer>();
  if (!renderer) return;
  if (isSingleNumber) return renderer->shaderValues.SetFloat(name, numbers[0]);
  renderer->shaderValues.SetColor(name, {numbers[0], numbers[1], numbers[2], numbers[3]});
}

}  // namespace

// For a relative table the node is remembered with its rest pose, as it was when it was first found. All other tables
// need no rest pose, and look for the node each time.
Node* Animator::FindTarget(uint32_t index) {
  auto& target = myTargets[index];
  if (target.node && !target.node->IsDoomed()) return target.node.get();
  auto& path = myTable->targets[index];
  Node* found = path.empty() ? node : node->Child(path).get();
  if (!found || !myTable->relative) return found;
  target.node = found;
  target.rest = {found->LocalPosition(), found->LocalScale(), found->LocalRotation()};
  return found;
}

// Writes what a state says at its present time. `weight` is how far it has faded in, 0..1. For a relative table
// positions, scales and turns of nodes go to that pose of their target, and all else is written at once.
void Animator::Apply(const Playing& playing, float weight, Pose Target::* pose) {
  if (!playing.state) return;
  auto* appliedTable = myTable.get();
  float time = playing.time, length = playing.state->length;
  if (playing.state->loop && length > 0) time = std::fmod(time, length);
  for (auto& track : playing.state->tracks) {
    if (myTable.get() != appliedTable) return;  // A track has switched on somebody who set another table.
    const std::string& member = track.member;
    bool isPose = track.component.empty() && (member == "position" || member == "scale" || member == "rotation");
    Node* target = node;
    if (isPose)
      target = FindTarget(track.target);  // This also notes its rest pose.
    else if (!track.node.empty())
      target = node->Child(track.node).get();
    if (!target || track.keys.empty()) continue;

    float numbers[4];
    auto& key = Sample(*playing.state, track.keys, time, numbers);  // the last key before that time
    Vector3 vector{numbers[0], numbers[1], numbers[2]};
    auto mixed = [&](Vector3 now) { return now + (vector - now) * weight; };
    if (!track.component.empty()) {
      WriteComponents(*target, track, numbers, key.value, weight);
    } else if (isPose && appliedTable->relative) {
      Pose& changed = myTargets[track.target].*pose;
      if (member == "rotation")
        changed.rotation = Quaternion::Euler(vector);
      else if (member == "scale")
        changed.scale = vector;
      else
        changed.position = vector;
    } else if (member.starts_with("material.")) {
      auto name = std::string_view(member).substr(std::string_view("material.").size());
      WriteMaterial(*target, name, numbers, key.value.IsNumber());
    } else if (member == "active") {
      bool isActive = key.value.IsBool() ? key.value.AsBool() : key.numbers[0] != 0;
      // It can't be half active, so it changes in the middle. But whoever has hidden the animator's own node decides.
      bool wasHiddenByOthers = target == node && !node->IsActiveSelf();
      if (weight >= 0.5f && !wasHiddenByOthers) target->SetActive(isActive);
    } else if (member == "position") {
      target->SetLocalPosition(mixed(target->LocalPosition()));
    } else if (member == "scale") {
      target->SetLocalScale(mixed(target->LocalScale()));
    } else if (member == "rotation") {
      target->SetLocalRotation(Quaternion::Lerp(target->LocalRotation(), Quaternion::Euler(vector), weight));
    } else if (target->rect && member.starts_with("rect.")) {
      auto name = std::string_view(member).substr(std::string_view("rect.").size());
      WriteRect(*target->rect, name, numbers, key.value, weight);
    }
  }
}
