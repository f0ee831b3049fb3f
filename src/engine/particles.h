#pragma once
// Many small pictures that fly out of a node's place along its +z: sparks, smoke, a fountain.
//
//   {"name": "Sparks", "rotation": [-90, 0, 0],
//    "ParticleSystem": {"loop": false, "rate": 0, "bursts": [{"count": 20}], "speed": [2, 4], "sizes": [1, 0]},
//    "ParticleRenderer": {"color": "#FFC040", "materials": [{"shader": "Additive"}]}}
//
// A particle's place follows from its birth alone. So the length of the frames makes no difference, and the same
// seed always gives the same picture. A turn is what happens in `duration` seconds; a looping system begins it again.

#include "engine/renderer.h"

// Which scale counts: that of its node alone, or also those of all nodes above it.
ENUM(ParticleScaling, Local, Hierarchy)

struct ParticleBurst {
  float time = 0;  // seconds from the beginning of a turn
  int32_t count = 10;
  DESCRIBE(ParticleBurst, time, count)
};

class ParticleSystem : public Component {
 public:
  float duration = 1;    // seconds
  bool loop = true;      // turn after turn
  bool prewarm = false;  // A looping one begins as if it had run for long.
  bool playOnEnable = true;
  bool emission = true;  // When it is off, no new particles come, and the others fly on.
  float rate = 10;       // particles a second
  List<ParticleBurst> bursts;
  int32_t maxCount = 1000;
  int32_t seed = 0;  // With 0 each run looks different.

  // Each particle has its own value between the two.
  Vector2 lifetime{1, 1}, speed{1, 1}, size{0.2f, 0.2f};
  float angle = 25;   // degrees from +z in which they spread; 180 is everywhere
  float radius = 0;   // of the disc on which they begin
  float gravity = 0;  // how much faster they fall with each second, straight down
  // How they change from birth to end: factors for the size, and colours, at even distances.
  bool sizeOverLifetime = true;
  List<float> sizes;
  List<Color> colors;
  ParticleScaling scaling = ParticleScaling::Local;

  void Play();                    // from the beginning
  void Simulate(double seconds);  // lets so much time pass
  // Begins anew with that time passed. Until Play is called, only Simulate moves it.
  void SimulateByHand(double seconds);
  void Clear() { myParticles.clear(); }
  bool IsPlaying() const { return myState == State::Plays; }  // until the last particle has gone

  struct Particle {
    Vector3 position;  // from the node, before its scale
    float size;
    Color color;
  };
  size_t Count() const { return myParticles.size(); }
  Particle At(size_t index) const;

  void Created() override;  // adds a plain ParticleRenderer when there is none
  void Enabled() override;
  void EachFrame() override;
  COMPONENT(ParticleSystem, Component, duration, loop, prewarm, playOnEnable, emission, rate, bursts, maxCount, seed,
            lifetime, speed, size, angle, radius, gravity, sizeOverLifetime, sizes, colors, scaling)

 private:
  struct Birth {
    Vector3 position, velocity;
    double time;
    float lifetime, size;
  };
  void Restart();
  void Emit(double time, uint64_t number);
  enum class State : uint8_t { Over, Plays, ByHand } myState = State::Over;
  std::vector<Birth> myParticles;
  double myTime = 0;  // seconds since the beginning
  double myDue = 0;   // 0..1: how much of the next particle the rate has brought so far
  uint64_t mySeed = 0;
  uint64_t myEmitted = 0;  // particles that the rate has brought
};

// Draws the particle system of its node; without a texture as round dots.
class ParticleRenderer : public Renderer {
 public:
  float nearer = 0;  // units: the particles also cover things that stand up to so far before them
  void Draw(SceneDrawer& drawer) override;
  void Paint(Painter& painter) const override;
  Bounds LocalBounds() const override;
  Matrix4 LocalToWorld() const override;
  COMPONENT(ParticleRenderer, Renderer, nearer)

 private:
  Vector3 myEye;  // where the camera stands that draws them at this moment
};
