#include "engine/particles.h"

#include <numbers>

#include "core/numbers.h"
#include "core/random_utils.h"
#include "engine/draw/scene_drawer.h"
#include "engine/frame_time.h"
#include "engine/register_component.h"

REGISTER_COMPONENT(ParticleSystem)
REGISTER_COMPONENT(ParticleRenderer)

namespace {

constexpr float kRadians = std::numbers::pi_v<float> / 180;

// Random numbers of 0..1 that follow from the seed alone, by the SplitMix64 generator. Its upper 24 bits are used.
struct RandomNumbers {
  uint64_t state;  // the seed at first
  float Next() {
    state += 0x9E3779B97F4A7C15;
    uint64_t mixed = state;
    mixed = (mixed ^ mixed >> 30) * 0xBF58476D1CE4E5B9;
    mixed = (mixed ^ mixed >> 27) * 0x94D049BB133111EB;
    return static_cast<float>(mixed >> 40) * 0x1p-24f;
  }
  float Between(Vector2 ends) { return ends.x + (ends.y - ends.x) * Next(); }
};

float Largest(Vector2 ends) { return std::max(ends.x, ends.y); }

// The part of its texture that a material shows, in 0..1.
Rect TexturePartOf(const Material& material) {
  auto* sizeAndCorner = material.Find("_MainTex_ST");
  if (!sizeAndCorner) return {0, 0, 1, 1};
  Color value = sizeAndCorner->vector;  // the size in r and g, the corner in b and a
  return {value.b, value.a, value.r, value.g};
}

// A particle takes the values of the list one after the other, in equal times. This gives what it has at `part` (0..1)
// of its life, between two of them a mixture. `none` for an empty list.
template <class T>
T ValueAlong(const List<T>& values, float part, T none) {
  if (values.empty()) return none;
  float position = part * static_cast<float>(values.size() - 1);
  size_t before = std::min(static_cast<size_t>(position), values.size() - 1);
  const T &from = values[before], &to = values[std::min(before + 1, values.size() - 1)];
  float rest = position - static_cast<float>(before);
  if constexpr (std::is_same_v<T, Color>)
    return Color::Lerp(from, to, rest);
  else
    return from + (to - from) * rest;
}

}  // namespace

void ParticleSystem::Created() { node->GetOrAdd<ParticleRenderer>(); }

void ParticleSystem::Enabled() {
  if (playOnEnable && myState != State::ByHand) Play();
}

void ParticleSystem::Restart() {
  myParticles.clear();
  myTime = 0;
  myDue = 0;
  myEmitted = 0;
  bool looksAlwaysAlike = seed != 0;
  mySeed = static_cast<uint64_t>(looksAlwaysAlike ? seed : RandomUtils::Below(INT32_MAX));
}

void ParticleSystem::Play() {
  Restart();
  myState = State::Plays;
  // After the time for which a particle may live there are as many of them as at any later time. It is rounded up to
  // whole turns of `duration` seconds, so that what is seen first is the beginning of a turn.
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
  double from = myTime;
  myTime += seconds;
  std::erase_if(myParticles, [&](auto& particle) { return particle.time + particle.lifetime <= myTime; });

  // New particles come between `from` and `end`.
  double end = myTime;
  if (!loop) {
    end = std::min<double>(end, duration);
    bool bringsNoMore = end <= from;  // Otherwise some may be born below, in the last part of the turn.
    bool isOver = myTime >= duration && bringsNoMore && myParticles.empty();
    if (isOver && myState == State::Plays) myState = State::Over;
  }
  if (!emission || end <= from) return;

  // In a long step, particles that were born before this time have ended again. They are counted, but not made.
  double firstAlive = std::max(from, myTime - Largest(lifetime));
  if (rate > 0) {
    // With each whole number that myDue reaches, a particle is born: the first one of this step at 1, as myDue was
    // below that.
    myDue += (end - from) * rate;
    auto count = ClampTo<int64_t>(myDue);
    auto first = std::max<int64_t>(1, ClampTo<int64_t>(myDue - (end - firstAlive) * rate));
    for (int64_t i = first; i <= count; ++i) {
      double birth = end - (myDue - static_cast<double>(i)) / rate;  // when myDue would have reached i
      Emit(birth, myEmitted + static_cast<uint64_t>(i));
    }
    myDue -= static_cast<double>(count);
    myEmitted += static_cast<uint64_t>(count);
  }

  // The bursts come again in each turn, which lasts `duration` seconds.
  double turnLength = std::max(duration, 0.01f);  // so that the loop below has an end
  for (auto turn = ClampTo<int64_t>(firstAlive / turnLength); static_cast<double>(turn) * turnLength < end; ++turn) {
    for (size_t i = 0; i < bursts.size(); ++i) {
      double birth = static_cast<double>(turn) * turnLength + bursts[i].time;
      if (birth < from || birth >= end || bursts[i].time >= duration) continue;
      uint64_t burstNumber = static_cast<uint64_t>(turn) * bursts.size() + i + 1;
      uint64_t firstNumber = burstNumber << 32;  // far from the numbers that the rate gives
      for (int32_t j = 0; j < bursts[i].count; ++j) Emit(birth, firstNumber + static_cast<uint64_t>(j));
    }
  }
}

// Adds the particle of this number, born at that time. All about it follows from the number and the seed.
void ParticleSystem::Emit(double birth, uint64_t number) {
  constexpr uint64_t kSpread = 0xD1342543DE82EF95;  // Any large odd number keeps neighbours from looking alike.
  RandomNumbers random{mySeed + number * kSpread};
  float life = random.Between(lifetime);
  if (birth + life <= myTime || std::cmp_greater_equal(myParticles.size(), maxCount)) return;
  // 0 in the middle of the disc, 1 at its edge. The root spreads them evenly.
  float outwards = std::sqrt(random.Next());
  float lean = outwards * angle * kRadians;
  float around = random.Next() * 360 * kRadians;
  Vector3 side{std::cos(around), std::sin(around), 0};
  Vector3 direction = side * std::sin(lean) + Vector3{0, 0, std::cos(lean)};
  myParticles.push_back(
      {side * (outwards * radius), direction * random.Between(speed), birth, life, random.Between(size)});
}

ParticleSystem::Particle ParticleSystem::At(size_t index) const {
  const Birth& birth = myParticles.at(index);
  auto age = static_cast<float>(myTime - birth.time);
  float part = std::clamp(age / birth.lifetime, 0.f, 1.f);  // of its life
  Vector3 position = birth.position + birth.velocity * age;
  // Particles fall straight down in the world, however the node is turned. Their positions are in the node's space.
  if (gravity != 0) position += node->Rotation().Inverse() * Vector3{0, -gravity * age * age / 2, 0};
  float sizeFactor = sizeOverLifetime ? ValueAlong(sizes, part, 1.f) : 1;
  return {position, birth.size * sizeFactor, ValueAlong(colors, part, Color())};
}

// ---- drawing

Matrix4 ParticleRenderer::LocalToWorld() const {
  auto system = node->Get<ParticleSystem>();
  bool scalesWithParents = system && system->scaling == ParticleScaling::Hierarchy;
  return Matrix4::Transform(node->Position(), node->Rotation(), scalesWithParents ? node->Scale() : node->LocalScale());
}

// As far as any particle may come.
Bounds ParticleRenderer::LocalBounds() const {
  auto system = node->Get<ParticleSystem>();
  if (!system) return {};
  float time = Largest(system->lifetime), largestFactor = 1;
  for (float factor : system->sizes) largestFactor = std::max(largestFactor, factor);
  float reach = system->radius + std::abs(Largest(system->speed)) * time + std::abs(system->gravity) * time * time / 2 +
                Largest(system->size) * largestFactor;
  return {{}, {reach, reach, reach}};
}

void ParticleRenderer::Draw(SceneDrawer& drawer) {
  myEye = drawer.Eye();
  Renderer::Draw(drawer);
}

void ParticleRenderer::Paint(Painter& painter) const {
  auto system = node->Get<ParticleSystem>();
  if (!system) return;
  Ref<Texture> texture;
  Rect texturePart{0, 0, 1, 1};
  if (!materials.empty()) {
    texture = materials[0]->GetTexture("_MainTex");
    texturePart = TexturePartOf(*materials[0]);
  }
  float scale = painter.transform.TransformDirection({1, 0, 0}).Length();

  // With `nearer` they are moved towards the camera and shrunk by as much, so that they look the same.
  // `pull` is the part of the way to the camera that they are moved, at most half of it.
  float pull = nearer > 0 ? std::min(0.5f, nearer / Vector3::Distance(myEye, node->Position())) : 0;
  for (size_t i = 0; i < system->Count(); ++i) {
    auto particle = system->At(i);
    Vector3 position = painter.transform.TransformPoint(particle.position);
    painter.FacingPicture(Vector3::Lerp(position, myEye, pull), particle.size * scale * (1 - pull), texture,
                          texturePart, color * particle.color);
  }
}
