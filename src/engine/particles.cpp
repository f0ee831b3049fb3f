#include "engine/particles.h"

#include <numbers>

#include "core/numbers.h"
#include "core/random_utils.h"
#include "engine/camera.h"
#include "engine/draw/painter.h"
#include "engine/frame_time.h"
#include "engine/register.h"

REGISTER_COMPONENT(ParticleSystem)
REGISTER_COMPONENT(ParticleRenderer)

namespace {

constexpr float kRadians = std::numbers::pi_v<float> / 180;

// Numbers of 0..1 that follow from the seed alone.
struct RandomNumbers {
  uint64_t state;
  float Next() {
    uint64_t mixed = state += 0x9E3779B97F4A7C15;
    mixed = (mixed ^ mixed >> 30) * 0xBF58476D1CE4E5B9;
    mixed = (mixed ^ mixed >> 27) * 0x94D049BB133111EB;
    return static_cast<float>(mixed >> 40) * 0x1p-24f;
  }
  float Between(Vector2 ends) { return ends.x + (ends.y - ends.x) * Next(); }
};

float Largest(Vector2 ends) { return std::max(ends.x, ends.y); }

// The value at a part of the way along evenly spread ones.
template <class T>
T Along(const List<T>& values, float part, T none) {
  if (values.empty()) return none;
  float place = part * static_cast<float>(values.size() - 1);
  size_t before = std::min(static_cast<size_t>(place), values.size() - 1);
  const T &from = values[before], &to = values[std::min(before + 1, values.size() - 1)];
  if constexpr (std::is_same_v<T, Color>)
    return Color::Lerp(from, to, place - static_cast<float>(before));
  else
    return from + (to - from) * (place - static_cast<float>(before));
}

}  // namespace

void ParticleSystem::Created() { node->GetOrAdd<ParticleRenderer>(); }

void ParticleSystem::Enabled() {
  if (playOnEnable && myState != State::ByHand) Play();
}

void ParticleSystem::Restart() {
  myParticles.clear();
  myTime = myDue = 0;
  myNumber = 0;
  mySeed = static_cast<uint64_t>(seed != 0 ? seed : RandomUtils::Below(INT32_MAX));
}

void ParticleSystem::Play() {
  Restart();
  myState = State::Plays;
  if (prewarm && loop && duration > 0) Simulate(std::ceil(Largest(lifetime) / duration) * duration);
}

void ParticleSystem::SimulateByHand(double seconds) {
  Restart();
  myState = State::ByHand;
  Simulate(seconds);
}

void ParticleSystem::EachFrame() {
  if (myState == State::Plays) Simulate(FrameTime::delta);
}

void ParticleSystem::Simulate(double seconds) {
  double from = myTime, end = myTime += seconds;
  std::erase_if(myParticles, [&](auto& one) { return one.time + one.lifetime <= myTime; });
  if (!loop) {
    end = std::min<double>(end, duration);
    if (myTime >= duration && end <= from && myParticles.empty() && myState == State::Plays) myState = State::Over;
  }
  if (!emission || end <= from) return;
  double alive = std::max(from, myTime - Largest(lifetime));  // what was born earlier has gone again
  if (rate > 0) {
    myDue += (end - from) * rate;
    auto count = ClampTo<int64_t>(myDue);
    for (auto i = std::max<int64_t>(1, ClampTo<int64_t>(myDue - (end - alive) * rate)); i <= count; ++i)
      Emit(end - (myDue - static_cast<double>(i)) / rate, myNumber + static_cast<uint64_t>(i));
    myDue -= static_cast<double>(count);
    myNumber += static_cast<uint64_t>(count);
  }
  double turn = std::max(duration, 0.01f);
  for (auto turns = ClampTo<int64_t>(alive / turn); static_cast<double>(turns) * turn < end; ++turns)
    for (size_t i = 0; i < bursts.size(); ++i) {
      double time = static_cast<double>(turns) * turn + bursts[i].time;
      if (time < from || time >= end || bursts[i].time >= duration) continue;
      uint64_t group = (static_cast<uint64_t>(turns) * bursts.size() + i + 1) << 32;
      for (int32_t number = 0; number < bursts[i].count; ++number) Emit(time, group + static_cast<uint64_t>(number));
    }
}

void ParticleSystem::Emit(double time, uint64_t number) {
  RandomNumbers draws{mySeed + number * 0xD1342543DE82EF95};
  float life = draws.Between(lifetime);
  if (time + life <= myTime || std::cmp_greater_equal(myParticles.size(), maxCount)) return;
  float out = std::sqrt(draws.Next()), lean = out * angle * kRadians, turn = draws.Next() * 360 * kRadians;
  Vector3 side{std::cos(turn), std::sin(turn), 0}, ahead = side * std::sin(lean) + Vector3{0, 0, std::cos(lean)};
  myParticles.push_back({side * (out * radius), ahead * draws.Between(speed), time, life, draws.Between(size)});
}

ParticleSystem::Particle ParticleSystem::At(size_t index) const {
  const Birth& one = myParticles.at(index);
  auto age = static_cast<float>(myTime - one.time);
  float part = std::clamp(age / one.lifetime, 0.f, 1.f);
  Vector3 position = one.position + one.velocity * age;
  if (gravity != 0) position += node->Rotation().Inverse() * Vector3{0, -gravity * age * age / 2, 0};
  float grown = sizeOverLifetime ? Along(sizes, part, 1.f) : 1;
  return {position, one.size * grown, Along(colors, part, Color())};
}

// ---- drawing

Matrix4 ParticleRenderer::LocalToWorld() const {
  auto system = node->Get<ParticleSystem>();
  bool all = system && system->scaling == ParticleScaling::Hierarchy;
  return Matrix4::Transform(node->Position(), node->Rotation(), all ? node->Scale() : node->LocalScale());
}

// As far as any of them may come.
Bounds ParticleRenderer::LocalBounds() const {
  auto system = node->Get<ParticleSystem>();
  if (!system) return {};
  float time = Largest(system->lifetime), grown = 1;
  for (float one : system->sizes) grown = std::max(grown, one);
  float reach = system->radius + std::abs(Largest(system->speed)) * time + std::abs(system->gravity) * time * time / 2 +
                Largest(system->size) * grown;
  return {{}, {reach, reach, reach}};
}

void ParticleRenderer::Paint(Painter& painter) const {
  auto system = node->Get<ParticleSystem>();
  if (!system) return;
  Ref<Texture> texture;
  Rect part{0, 0, 1, 1};
  if (!materials.empty()) {
    texture = materials[0]->GetTexture("_MainTex");
    if (auto* shown = materials[0]->Find("_MainTex_ST"))
      part = {shown->vector.b, shown->vector.a, shown->vector.r, shown->vector.g};
  }
  float scale = painter.transform.TransformDirection({1, 0, 0}).Length();
  auto camera = nearer > 0 ? Camera::Main() : nullptr;
  Vector3 eye = camera ? camera->node->Position() : Vector3();
  float pull = camera ? std::min(0.5f, nearer / Vector3::Distance(eye, node->Position())) : 0;
  for (size_t i = 0; i < system->Count(); ++i) {
    auto one = system->At(i);
    painter.FacingPicture(Vector3::Lerp(painter.transform.TransformPoint(one.position), eye, pull),
                          one.size * scale * (1 - pull), texture, part, color * one.color);
  }
}
