#pragma once
// Many small pictures that fly out of a node's place along its +z: sparks, smoke, a fountain.
//
//   {"name": "Sparks", "rotation": [-90, 0, 0],
//    "ParticleSystem": {"loop": false, "rate": 0, "bursts": [{"count": 20}], "speed": [2, 4], "sizes": [1, 0]},
//    "ParticleRenderer": {"color": "#FFC040", "materials": [{"shader": "Additive"}]}}
//
// Where a particle is follows from its birth alone: the length of the frames makes no difference, and the same
// seed always gives the same picture.

#include "engine/renderer.h"

ENUM(ParticleScaling, Local, Hierarchy)  // the scale of its node alone, or with that of all above it

struct ParticleBurst {
  float time = 0;  // in each turn
  int32_t count = 10;
  DESCRIBE(ParticleBurst, time, count)
};

class ParticleSystem : public Component {
 public:
  float duration = 1;        // of a turn
  bool loop = true;          // turn after turn
  bool prewarm = false;      // a looping one begins as if it had run for long
  bool playOnEnable = true;  // from its beginning, unless it is simulated by hand
  bool emission = true;      // without it those that are there fly on, and no new ones come
  float rate = 10;           // a second
  List<ParticleBurst> bursts;
  int32_t maxCount = 1000;
  int32_t seed = 0;  // 0: another one each time

  // Each particle has its own value between the two.
  Vector2 lifetime{1, 1}, speed{1, 1}, size{0.2f, 0.2f};
  float angle = 25;   // in which they spread, from +z outwards; 180 is everywhere
  float radius = 0;   // of the disc where they begin
  float gravity = 0;  // how much faster they fall each second, straight down
  // From birth to end, evenly spread: factors of the size, and colours.
  bool sizeOverLifetime = true;
  List<float> sizes;
  List<Color> colors;
  ParticleScaling scaling = ParticleScaling::Local;

  void Play();                          // from the beginning
  void Simulate(double seconds);        // moves it on
  void SimulateByHand(double seconds);  // from the beginning; until Play it then moves by Simulate alone
  void Clear() { myParticles.clear(); }
  bool IsPlaying() const { return myState == State::Plays; }  // until the last particle of its only turn has gone

  struct Particle {
    Vector3 position;  // from the node, before its scale
    float size;
    Color color;
  };
  size_t Count() const { return myParticles.size(); }
  Particle At(size_t index) const;

  void Created() override;  // draws itself plainly when there is no ParticleRenderer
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
  double myTime = 0, myDue = 0;  // due: the part of the next particle that the rate has brought
  uint64_t mySeed = 0, myNumber = 0;
};

// Draws the particle system of its node; without a texture as round dots.
class ParticleRenderer : public Renderer {
 public:
  float nearer = 0;  // they look the same, but cover what stands up to so far before them
  void Paint(Painter& painter) const override;
  Bounds LocalBounds() const override;
  Matrix4 LocalToWorld() const override;
  COMPONENT(ParticleRenderer, Renderer, nearer)
};
