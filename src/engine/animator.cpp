#include "engine/animator.h"

#include <algorithm>
#include <cmath>

#include "core/codec.h"
#include "engine/frame_time.h"
#include "engine/node.h"
#include "engine/register.h"
#include "engine/ui/rect.h"

REGISTER_COMPONENT(Animator)

// ---- tables

namespace {

AnimatorTable::Track ReadTrack(const std::string& name, const Json& json) {
  AnimatorTable::Track track;
  std::string member = name;
  if (size_t colon = name.find(':'); colon != name.npos)
    track.node = name.substr(0, colon), member = name.substr(colon + 1);
  if (size_t point = member.find('.'); point != member.npos && member[0] >= 'A' && member[0] <= 'Z')
    track.component = member.substr(0, point), member = member.substr(point + 1);
  track.member = member;
  for (auto& entry : json.AsArray()) {
    auto& pair = entry.AsArray();
    if (pair.size() != 2) entry.Fail("a time and a value");
    AnimatorTable::Key key{static_cast<float>(pair[0].AsNumber()), pair[1], {}};
    if (pair[1].IsNumber()) {
      std::fill_n(key.numbers, 4, static_cast<float>(pair[1].AsNumber()));
    } else if (pair[1].IsArray() && pair[1].AsArray().size() <= 4) {
      size_t i = 0;
      for (auto& number : pair[1].AsArray()) key.numbers[i++] = static_cast<float>(number.AsNumber());
    } else if (pair[1].IsString() && pair[1].AsString().starts_with('#')) {
      Color color;
      Codec<Color>::FromJson(pair[1], color);
      key.numbers[0] = color.r, key.numbers[1] = color.g, key.numbers[2] = color.b, key.numbers[3] = color.a;
    } else {
      track.step = true;
    }
    if (!track.keys.empty() && key.time < track.keys.back().time) entry.Fail("a later time than before");
    track.keys.push_back(std::move(key));
  }
  return track;
}

// "open", "!open", "speed>0.5", "speed<0.5"
void ReadTest(const std::string& text, AnimatorTable::Change& change) {
  size_t sign = text.find_first_of("<>");
  if (sign != text.npos) {
    change.parameter = text.substr(0, sign);
    change.test = text[sign] == '>' ? AnimatorTable::Change::Above : AnimatorTable::Change::Below;
    change.value = std::strtof(text.c_str() + sign + 1, nullptr);
  } else if (text.starts_with('!')) {
    change.parameter = text.substr(1), change.test = AnimatorTable::Change::IsNotSet;
  } else {
    change.parameter = text, change.test = AnimatorTable::Change::IsSet;
  }
}

AnimatorTable::State ReadState(const std::string& name, const Json& json) {
  AnimatorTable::State state;
  state.name = name;
  if (auto* tracks = json.Find("tracks"))
    for (auto& [track, keys] : tracks->AsObject()) {
      state.tracks.push_back(ReadTrack(track, keys));
      if (!state.tracks.back().keys.empty())
        state.length = std::max(state.length, state.tracks.back().keys.back().time);
    }
  if (auto* length = json.Find("length")) state.length = static_cast<float>(length->AsNumber());
  if (auto* speed = json.Find("speed")) state.speed = static_cast<float>(speed->AsNumber());
  if (auto* loop = json.Find("loop")) state.loop = loop->AsBool();
  if (auto* calls = json.Find("calls"))
    for (auto& call : calls->AsArray())
      state.calls.push_back({static_cast<float>(call.AsArray().at(0).AsNumber()), call.AsArray().at(1).AsString()});
  if (auto* next = json.Find("next"))
    for (auto& entry : next->AsArray()) {
      AnimatorTable::Change change;
      change.to = entry.at("to").AsString();
      if (auto* when = entry.Find("when")) ReadTest(when->AsString(), change);
      if (auto* fade = entry.Find("fade")) change.fade = static_cast<float>(fade->AsNumber());
      auto* atEnd = entry.Find("atEnd");
      change.atEnd = atEnd ? atEnd->AsBool() : change.test == AnimatorTable::Change::Always;
      state.next.push_back(change);
    }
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
  auto readLayer = [&](const Json& from) {
    auto& layer = table->layers.emplace_back();
    if (auto* name = from.Find("name")) layer.name = name->AsString();
    for (auto& [name, state] : from.at("states").AsObject()) layer.states.push_back(ReadState(name, state));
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
  myTable = table;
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
  if (playing) Enter(layer, playing, share * Current(layer).length);
}

Animator::StateInfo Animator::Current(int layer) const { return Describe(const_cast<Animator*>(this)->At(layer).now); }
Animator::StateInfo Animator::Next(int layer) const { return Describe(const_cast<Animator*>(this)->At(layer).next); }
void Animator::SetLayerWeight(int layer, float weight) { At(layer).weight = weight; }

void Animator::Enter(int index, Playing playing, float fade) {
  auto& layer = At(index);
  Playing left[2];
  if (layer.next) left[0] = std::exchange(layer.now, std::exchange(layer.next, {}));
  if (fade > 0 && layer.now)
    layer.next = playing, layer.fade = fade, layer.faded = 0;
  else
    left[1] = std::exchange(layer.now, playing);
  auto held = myTable;  // whoever hears of it may play from another one
  for (auto& one : left)
    if (one) Leave(index, one);
  OnStateEnter(index, Describe(playing));
}

void Animator::Leave(int layer, const Playing& playing) { OnStateExit(layer, Describe(playing)); }

void Animator::Set(std::string_view parameter, float value) { At(0), myParameters[Text(parameter)] = value; }
void Animator::SetTrigger(std::string_view parameter) { At(0), myTriggers.Add(Text(parameter)); }
float Animator::Get(std::string_view parameter) const {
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
void Animator::EachFrame() { Step((realTime ? FrameTime::realDelta : FrameTime::delta) * speed); }

void Animator::Advance(Playing& playing, float seconds) {
  auto* state = playing.state;
  auto* from = table.get();
  if (!state) return;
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
void Animator::Change(int index) {
  auto& layer = At(index);
  if (layer.next || !layer.now.state) return;
  bool over = layer.now.time >= layer.now.state->length;
  for (auto& change : layer.now.state->next) {
    if (change.atEnd && !over) continue;
    Text parameter(change.parameter);
    float value = myParameters.Get(parameter, 0.f);
    using Test = AnimatorTable::Change;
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
    if (seconds != 0) Change(i);
    auto layer = At(i);
    Apply(layer.now, layer.weight);
    if (layer.next) Apply(layer.next, layer.weight * layer.faded / layer.fade);
  }
}

// ---- writing members

namespace {

void Mix(float* to, const float* from, int count, float weight) {
  for (int i = 0; i < count; ++i) to[i] += (from[i] - to[i]) * weight;
}

void Write(const Member& member, void* object, const float* numbers, const Json& value, float weight) {
  void* place = member.In(object);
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

}  // namespace

void Animator::Apply(const Playing& playing, float weight) {
  if (!playing.state) return;
  float time = playing.time, length = playing.state->length;
  if (playing.state->loop && length > 0) time = std::fmod(time, length);
  for (auto& track : playing.state->tracks) {
    Node* target = track.node.empty() ? node : node->Child(track.node);
    if (!target || track.keys.empty()) continue;
    auto after = std::upper_bound(track.keys.begin(), track.keys.end(), time,
                                  [](float time, auto& key) { return time < key.time; });
    auto& to = after == track.keys.end() ? track.keys.back() : *after;
    auto& from = after == track.keys.begin() ? track.keys.front() : *std::prev(after);
    float numbers[4];
    std::copy_n(from.numbers, 4, numbers);
    if (to.time > from.time)
      Mix(numbers, to.numbers, 4, std::clamp((time - from.time) / (to.time - from.time), 0.f, 1.f));
    Vector3 vector{numbers[0], numbers[1], numbers[2]};
    auto mixed = [&](Vector3 now) { return now + (vector - now) * weight; };
    if (!track.component.empty()) {
      for (auto& component : target->Components())
        if (component->GetClass().name == track.component)
          if (auto* member = component->GetClass().FindMember(track.member))
            Write(*member, component.get(), numbers, from.value, weight);
    } else if (track.member == "active") {
      if (weight >= 0.5f) target->SetActive(from.value.IsBool() ? from.value.AsBool() : from.numbers[0] != 0);
    } else if (track.member == "position") {
      target->SetLocalPosition(mixed(target->LocalPosition()));
    } else if (track.member == "scale") {
      target->SetLocalScale(mixed(target->LocalScale()));
    } else if (track.member == "rotation") {
      target->SetLocalRotation(Quaternion::Lerp(target->LocalRotation(), Quaternion::Euler(vector), weight));
    } else if (target->rect && track.member.starts_with("rect.")) {
      auto data = target->rect->Get();
      for (auto& member : Codec<NodeRect::Data>::Members())
        if (member.name == std::string_view(track.member).substr(5)) Write(member, &data, numbers, from.value, weight);
      target->rect->Set(data);
    }
  }
}
