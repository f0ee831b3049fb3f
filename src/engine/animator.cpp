#include "engine/animator.h"

#include <algorithm>
#include <cmath>

#include "core/codec.h"
#include "engine/frame_time.h"
#include "engine/node.h"
#include "engine/register.h"
#include "engine/renderer.h"
#include "engine/ui/node_rect.h"

REGISTER_COMPONENT(Animator)
REGISTER_COMPONENT(StateBehaviour)

// ---- tables

namespace {

AnimatorTable::Track ReadTrack(const std::string& name, const Json& json) {
  AnimatorTable::Track track;
  std::string member = name;
  if (size_t colon = name.find(':'); colon != name.npos) {
    track.node = name.substr(0, colon);
    member = name.substr(colon + 1);
  }
  if (size_t point = member.find('.'); point != member.npos && member[0] >= 'A' && member[0] <= 'Z') {
    track.component = member.substr(0, point);
    member = member.substr(point + 1);
  }
  track.member = member;
  for (auto& entry : json.AsArray()) {
    auto& pair = entry.AsArray();
    if (pair.size() != 2) entry.ThrowExpected("a time and a value");
    AnimatorTable::Key key{static_cast<float>(pair[0].AsNumber()), pair[1], {}};
    if (pair[1].IsNumber()) {
      std::fill_n(key.numbers, 4, static_cast<float>(pair[1].AsNumber()));
    } else if (pair[1].IsArray() && pair[1].AsArray().size() <= 4) {
      size_t i = 0;
      for (auto& number : pair[1].AsArray()) key.numbers[i++] = static_cast<float>(number.AsNumber());
    } else if (pair[1].IsString() && pair[1].AsString().starts_with('#')) {
      Color color;
      Codec<Color>::FromJson(pair[1], color);
      key.numbers[0] = color.r;
      key.numbers[1] = color.g;
      key.numbers[2] = color.b;
      key.numbers[3] = color.a;
    } else {
      track.step = true;
    }
    if (!track.keys.empty() && key.time < track.keys.back().time) entry.ThrowExpected("a later time than before");
    track.keys.push_back(std::move(key));
  }
  return track;
}

// "open", "!open", "speed>0.5", "speed<0.5"
void ReadTest(const std::string& text, AnimatorTable::Transition& change) {
  size_t sign = text.find_first_of("<>");
  if (sign != text.npos) {
    change.parameter = text.substr(0, sign);
    change.test = text[sign] == '>' ? AnimatorTable::Transition::Above : AnimatorTable::Transition::Below;
    change.value = std::strtof(text.c_str() + sign + 1, nullptr);
  } else if (text.starts_with('!')) {
    change.parameter = text.substr(1);
    change.test = AnimatorTable::Transition::IsNotSet;
  } else {
    change.parameter = text;
    change.test = AnimatorTable::Transition::IsSet;
  }
}

void ReadChanges(const Json& json, AnimatorTable::State& state) {
  auto* next = json.Find("next");
  if (!next) return;
  for (auto& entry : next->AsArray()) {
    AnimatorTable::Transition change;
    change.to = entry.at("to").AsString();
    if (auto* when = entry.Find("when")) ReadTest(when->AsString(), change);
    if (auto* fade = entry.Find("fade")) change.fade = static_cast<float>(fade->AsNumber());
    auto* atEnd = entry.Find("atEnd");
    change.atEnd = atEnd ? atEnd->AsBool() : change.test == AnimatorTable::Transition::Always;
    state.next.push_back(change);
  }
}

AnimatorTable::State ReadState(const std::string& name, const Json& json, AnimatorTable& table) {
  AnimatorTable::State state;
  if (auto* like = json.IsString() ? &json : json.Find("like")) {
    auto* earlier = table.layers.back().Find(like->AsString());
    if (!earlier) like->ThrowExpected("the name of an earlier state");
    state = *earlier;
  }
  state.name = name;
  if (json.IsString()) return state;
  if (auto* tracks = json.Find("tracks"))
    for (auto& [path, keys] : tracks->AsObject()) {
      auto track = ReadTrack(path, keys);
      auto target = std::ranges::find(table.targets, track.node);
      track.target = static_cast<uint32_t>(target - table.targets.begin());
      if (target == table.targets.end()) table.targets.push_back(track.node);
      if (!track.keys.empty()) state.length = std::max(state.length, track.keys.back().time);
      state.tracks.push_back(std::move(track));
    }
  if (auto* length = json.Find("length")) state.length = static_cast<float>(length->AsNumber());
  if (auto* speed = json.Find("speed"); speed && speed->IsString())
    state.speedParameter = speed->AsString();
  else if (speed)
    state.speed = static_cast<float>(speed->AsNumber());
  if (auto* loop = json.Find("loop")) state.loop = loop->AsBool();
  if (auto* smooth = json.Find("smooth")) state.smooth = smooth->AsBool();
  if (auto* behaviours = json.Find("behaviours")) state.behaviours = ReadTemplate(*behaviours, "the state " + name);
  if (auto* calls = json.Find("calls"))
    for (auto& call : calls->AsArray())
      state.calls.push_back({static_cast<float>(call.AsArray().at(0).AsNumber()), call.AsArray().at(1).AsString()});
  if (json.Find("next")) state.next.clear();
  ReadChanges(json, state);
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
    AnimatorTable::State any;
    ReadChanges(from, any);
    for (auto& state : layer.states)
      std::ranges::copy_if(any.next, std::back_inserter(state.next), [&](auto& one) { return one.to != state.name; });
  };
  if (auto* layers = json.Find("layers"))
    for (auto& layer : layers->AsArray()) readLayer(layer);
  else
    readLayer(json);
  return table;
}

// ---- playing

Animator::StateInfo Animator::Describe(const Playing& playing) {
  if (!playing) return {};
  if (!playing.state) return {playing.name, 0, false, 1};
  float length = playing.state->length;
  return {playing.name, length, playing.state->loop, length > 0 ? playing.time / length : 1};
}

// Another table starts from its first states.
void Animator::Begin() {
  if (!(myTable == table)) {
    for (auto& target : myTargets)
      if (target.node && myTable->relative) {
        target.node->SetLocalPosition(target.rest.position);
        target.node->SetLocalScale(target.rest.scale);
        target.node->SetLocalRotation(target.rest.rotation);
      }
    myTargets.assign(table ? table->targets.size() : 0, {});
    myBehaviours.clear();
  }
  myTable = table;
  myRenderers.clear();
  myParameters = table ? table->parameters : Map<Text, float>();
  myTriggers.clear();
  myLayers.assign(static_cast<size_t>(LayerCount()), {});
  if (!table) return;
  for (int i = 0; i < LayerCount(); ++i)
    if (auto& states = table->layers[static_cast<size_t>(i)].states; !states.empty())
      Enter(i, {&states[0], Text(states[0].name), 0}, 0);
}

Animator::Layer& Animator::At(int layer) {
  if (!(myTable == table) || myLayers.empty()) Begin();
  auto index = static_cast<size_t>(layer);
  if (index >= myLayers.size() && (table || layer < 0)) ThrowIndexError(index, myLayers.size());
  if (index >= myLayers.size()) myLayers.resize(index + 1);
  return myLayers[static_cast<size_t>(layer)];
}

bool Animator::HasState(std::string_view state, int layer) const {
  if (!table) return true;
  auto& layers = table->layers;
  return layer >= 0 && layer < LayerCount() && layers[static_cast<size_t>(layer)].Find(state);
}

Animator::Playing Animator::Find(std::string_view state, int layer) {
  At(layer);
  if (!HasState(state, layer))
    LogUtils::Warn("{} has no animation \"{}\"", node->name, state);
  else if (!table)
    return {nullptr, Text(state), 0};
  else
    return {table->layers[static_cast<size_t>(layer)].Find(state), Text(state), 0};
  return {};
}

void Animator::Play(std::string_view state, int layer, float normalizedTime) {
  auto playing = Find(state, layer);
  if (playing.state) playing.time = playing.state->length * normalizedTime;
  if (playing) Enter(layer, playing, 0);
}

void Animator::CrossFade(std::string_view state, float seconds, int layer, float offset) {
  auto playing = Find(state, layer);
  playing.time = offset;
  if (playing) Enter(layer, playing, seconds);
}

void Animator::CrossFadeNormalized(std::string_view state, float share, int layer, float normalizedTime) {
  auto playing = Find(state, layer);
  if (playing.state) playing.time = playing.state->length * normalizedTime;
  if (playing) Enter(layer, playing, share * CurrentState(layer).length);
}

Animator::StateInfo Animator::CurrentState(int layer) const {
  return Describe(const_cast<Animator*>(this)->At(layer).now);
}
Animator::StateInfo Animator::NextState(int layer) const {
  return Describe(const_cast<Animator*>(this)->At(layer).next);
}

void Animator::Enter(int index, Playing playing, float fade) {
  auto& layer = At(index);
  Playing left[2];
  if (layer.next) left[0] = std::exchange(layer.now, std::exchange(layer.next, {}));
  if (fade > 0 && layer.now) {
    layer.next = playing;
    layer.fade = fade;
    layer.faded = 0;
  } else {
    left[1] = std::exchange(layer.now, playing);
  }
  auto held = myTable;  // whoever hears of it may play from another one
  for (auto& one : left)
    if (one) Leave(index, one);
  RaiseStateEvent(index, playing, true);
}

void Animator::Leave(int layer, const Playing& playing) { RaiseStateEvent(layer, playing, false); }

void Animator::RaiseStateEvent(int layer, const Playing& playing, bool enters) {
  StateInfo info = Describe(playing);
  if (auto* state = playing.state; state && state->behaviours) {
    auto own = std::ranges::find(myBehaviours, state, [](auto& one) { return one.first; });
    if (own == myBehaviours.end()) own = myBehaviours.emplace(own, state, state->behaviours->CopyAsTemplate());
    auto held = own->second;
    for (auto* behaviour : held->GetAll<StateBehaviour>())
      Guard([&] { enters ? behaviour->OnStateEnter(*this, info, layer) : behaviour->OnStateExit(*this, info, layer); });
  }
  (enters ? OnStateEnter : OnStateExit)(layer, info);
}

void Animator::SetParameter(std::string_view parameter, float value) {
  At(0);
  myParameters[Text(parameter)] = value;
}
void Animator::SetTrigger(std::string_view parameter) {
  At(0);
  myTriggers.Add(Text(parameter));
}
float Animator::GetParameter(std::string_view parameter) const {
  const_cast<Animator*>(this)->At(0);
  return myParameters.Get(Text(parameter), 0.f);
}

// Switched off by itself it stands still; hidden with its node it begins anew.
void Animator::Enabled() {
  if (myLayers.empty() || !myLayers[0].now) Begin();
}
void Animator::Disabled() {
  if (node->IsActive()) return;
  for (auto& layer : myLayers) layer.now = layer.next = {};
}
void Animator::EachFrame() {
  if (culling == Culling::CullCompletely && !IsSeen()) return;
  Step((realTime ? FrameTime::realDelta : FrameTime::delta) * speed);
}

bool Animator::IsSeen() {
  if (myRenderers.empty())
    for (auto* renderer : node->GetAll<Renderer>(true)) myRenderers.emplace_back(renderer);
  return myRenderers.empty() || std::ranges::any_of(myRenderers, [](auto& one) { return one && one->IsSeen(); });
}

void Animator::Advance(Playing& playing, float seconds) {
  auto* state = playing.state;
  auto* from = table.get();
  if (!state) return;
  if (!state->speedParameter.empty()) seconds *= myParameters.Get(Text(state->speedParameter), 1.f);
  float before = playing.time, after = before + seconds * state->speed;
  playing.time = after;
  for (auto& call : state->calls) {
    float at = call.time;
    if (state->loop && state->length > 0) at += std::ceil((before - at) / state->length) * state->length;
    if (at >= before && at < after) node->Send(call.operation);
    if (!(table == from) || playing.state != state || playing.time != after) return;  // it plays something else now
  }
}

// The first change whose test holds.
void Animator::FollowTransition(int index) {
  auto& layer = At(index);
  if (layer.next || !layer.now.state) return;
  bool over = layer.now.time >= layer.now.state->length;
  for (auto& change : layer.now.state->next) {
    if (change.atEnd && !over) continue;
    Text parameter(change.parameter);
    float value = myParameters.Get(parameter, 0.f);
    using Test = AnimatorTable::Transition;
    bool holds =
        change.test == Test::Always || (change.test == Test::IsSet && (value != 0 || myTriggers.contains(parameter))) ||
        (change.test == Test::IsNotSet && value == 0) || (change.test == Test::Above && value > change.value) ||
        (change.test == Test::Below && value < change.value);
    if (!holds) continue;
    myTriggers.erase(parameter);
    return CrossFade(change.to, change.fade, index);
  }
}

void Animator::Step(float seconds) {
  At(0);
  auto held = myTable;  // whatever is played meanwhile
  bool shown = seconds == 0 || culling == Culling::AlwaysAnimate || IsSeen();
  for (auto& target : myTargets) target.pose = {};
  for (int i = 0; i < static_cast<int>(myLayers.size()); ++i) {
    if (!myLayers[static_cast<size_t>(i)].now) continue;
    // Whoever hears of a change may play something else: look the layer up again each time.
    Advance(At(i).now, seconds);
    if (At(i).next) {
      Advance(At(i).next, seconds);
      auto& layer = At(i);
      layer.faded += seconds;
      if (layer.next && layer.faded >= layer.fade) Leave(i, std::exchange(layer.now, std::exchange(layer.next, {})));
    }
    if (seconds != 0) FollowTransition(i);
    auto layer = At(i);
    if (!shown) continue;
    float faded = layer.next ? layer.faded / layer.fade : 0;
    for (auto& target : myTargets) target.from = target.to = target.pose;
    Apply(layer.now, 1, &Target::from);
    if (layer.next) Apply(layer.next, faded, &Target::to);
    if (!myTable || !myTable->relative) continue;
    auto mix = [](const Pose& a, const Pose& b, float part) {
      if (part <= 0 || part >= 1) return part <= 0 ? a : b;
      return Pose{Vector3::Lerp(a.position, b.position, part), Vector3::Lerp(a.scale, b.scale, part),
                  Quaternion::Lerp(a.rotation, b.rotation, part)};
    };
    for (auto& target : myTargets) target.pose = mix(target.from, target.to, faded);
  }
  if (!shown || !myTable || !myTable->relative) return;
  for (auto& [bone, rest, pose, from, to] : myTargets) {
    if (!bone) continue;
    bone->SetLocalPosition(rest.position + pose.position);
    bone->SetLocalRotation(rest.rotation * pose.rotation);
    bone->SetLocalScale(rest.scale * pose.scale);
  }
}

// ---- writing members

namespace {

void Mix(float* to, const float* from, int count, float weight) {
  for (int i = 0; i < count; ++i) to[i] += (from[i] - to[i]) * weight;
}

void Write(const Member& member, void* object, const float* numbers, const Json& value, float weight) {
  void* place = member.AddressIn(object);
  switch (member.type->kind) {
    case ValueKind::Float:
      return Mix(static_cast<float*>(place), numbers, 1, weight);
    case ValueKind::Vector2:
      return Mix(static_cast<float*>(place), numbers, 2, weight);
    case ValueKind::Vector3:
      return Mix(static_cast<float*>(place), numbers, 3, weight);
    case ValueKind::Color:
      return Mix(static_cast<float*>(place), numbers, 4, weight);
    case ValueKind::Integer:
    case ValueKind::Double:
      return member.type->fromJson(static_cast<double>(std::round(numbers[0])), place);
    default:
      return member.type->fromJson(value, place);
  }
}

// Through the keys without a kink, and never beyond them.
float Slope(const AnimatorTable::State& state, const std::vector<AnimatorTable::Key>& keys, size_t at, int number) {
  bool end = at == 0 || at + 1 == keys.size();
  if (end && !state.loop) return 0;
  auto rise = [&](size_t from) {
    auto &a = keys[from], &b = keys[from + 1];
    return b.time > a.time ? (b.numbers[number] - a.numbers[number]) / (b.time - a.time) : 0;
  };
  float before = rise(end ? keys.size() - 2 : at - 1), after = rise(end ? 0 : at);
  return before * after > 0 ? 2 * before * after / (before + after) : 0;
}

// Gives the last key that has come.
const AnimatorTable::Key& Sample(const AnimatorTable::State& state, const std::vector<AnimatorTable::Key>& keys,
                                 float time, float* numbers) {
  auto after = static_cast<size_t>(std::ranges::upper_bound(keys, time, {}, &AnimatorTable::Key::time) - keys.begin());
  auto& from = keys[std::max<size_t>(after, 1) - 1];
  std::copy_n(from.numbers, 4, numbers);
  if (after == 0 || after == keys.size()) return from;
  auto& to = keys[after];
  float length = to.time - from.time, t = (time - from.time) / length, u = 1 - t;
  Mix(numbers, to.numbers, 4, state.smooth ? t * t * (1 + 2 * u) : t);
  for (int i = 0; i < 4 && state.smooth; ++i)
    numbers[i] += length * t * u * (u * Slope(state, keys, after - 1, i) - t * Slope(state, keys, after, i));
  return from;
}

void WriteMaterial(Node& node, std::string_view name, const float* numbers, bool single) {
  auto renderer = node.Get<Renderer>();
  if (!renderer) return;
  if (single) return renderer->shaderValues.SetFloat(name, numbers[0]);
  renderer->shaderValues.SetColor(name, {numbers[0], numbers[1], numbers[2], numbers[3]});
}

}  // namespace

// In a relative table only what is posed is kept, with its rest pose.
Node* Animator::Bind(uint32_t index) {
  auto& target = myTargets[index];
  if (target.node && !target.node->IsDoomed()) return target.node.get();
  auto& path = myTable->targets[index];
  Node* found = path.empty() ? node : node->Child(path).get();
  if (!found || !myTable->relative) return found;
  target.node = found;
  target.rest = {found->LocalPosition(), found->LocalScale(), found->LocalRotation()};
  return found;
}

void Animator::Apply(const Playing& playing, float weight, Pose Target::* pose) {
  if (!playing.state) return;
  auto* from = myTable.get();
  float time = playing.time, length = playing.state->length;
  if (playing.state->loop && length > 0) time = std::fmod(time, length);
  for (auto& track : playing.state->tracks) {
    if (myTable.get() != from) return;  // somebody whom a track has switched on plays from another table
    bool poses = track.component.empty() &&
                 (track.member == "position" || track.member == "scale" || track.member == "rotation");
    Node* target = poses ? Bind(track.target) : track.node.empty() ? node : node->Child(track.node).get();
    if (!target || track.keys.empty()) continue;
    float numbers[4];
    auto& key = Sample(*playing.state, track.keys, time, numbers);
    Vector3 vector{numbers[0], numbers[1], numbers[2]};
    auto mixed = [&](Vector3 now) { return now + (vector - now) * weight; };
    if (!track.component.empty()) {
      for (auto& component : target->Components())
        if (component->GetClass().name == track.component)
          if (auto* member = component->GetClass().FindMember(track.member))
            Write(*member, component.get(), numbers, key.value, weight);
    } else if (poses && from->relative) {
      auto& [position, scale, rotation] = myTargets[track.target].*pose;
      if (track.member == "rotation")
        rotation = Quaternion::Euler(vector);
      else
        (track.member == "scale" ? scale : position) = vector;
    } else if (track.member.starts_with("material.")) {
      WriteMaterial(*target, std::string_view(track.member).substr(9), numbers, key.value.IsNumber());
    } else if (track.member == "active") {
      if (weight >= 0.5f) target->SetActive(key.value.IsBool() ? key.value.AsBool() : key.numbers[0] != 0);
    } else if (track.member == "position") {
      target->SetLocalPosition(mixed(target->LocalPosition()));
    } else if (track.member == "scale") {
      target->SetLocalScale(mixed(target->LocalScale()));
    } else if (track.member == "rotation") {
      target->SetLocalRotation(Quaternion::Lerp(target->LocalRotation(), Quaternion::Euler(vector), weight));
    } else if (target->rect && track.member.starts_with("rect.")) {
      auto data = target->rect->Get();
      for (auto& member : Codec<NodeRect::Data>::Members())
        if (member.name == std::string_view(track.member).substr(5)) Write(member, &data, numbers, key.value, weight);
      target->rect->Set(data);
    }
  }
}
