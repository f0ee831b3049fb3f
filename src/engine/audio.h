#pragma once
// Sound: sources on nodes, heard flat or from where they stand.
//
//   {"name": "Bang", "AudioSource": {"clip": "boom", "spatialBlend": 1, "group": "boom"}}
//
// Whether a source plays follows from real time as the frames count it, so that all goes on alike without a device.

#include "core/containers.h"
#include "core/event.h"
#include "engine/audio_clip.h"
#include "engine/node.h"

ENUM(AudioRolloff, Linear, Logarithmic)

// Changes of its members are heard from the next frame on, those of its clip from the next Play.
class AudioSource : public Component {
 public:
  Ref<AudioClip> clip;
  Ref<AudioMixerGroup> group;  // without one no volume setting reaches it
  float volume = 1, pitch = 1;
  bool loop = false;
  bool playOnEnable = true;
  float spatialBlend = 0;  // 0 flat, 1 from its place
  AudioRolloff rolloff = AudioRolloff::Linear;
  float minDistance = 1, maxDistance = 500;  // full volume within the first; linear ones end at the second
  int32_t priority = 128;                    // when voices run short, lower numbers stay

  void Play();  // from the beginning; only while it is active
  void Stop();
  bool IsPlaying() const;

  void Enabled() override;
  void Disabled() override;
  COMPONENT(AudioSource, Component, clip, group, volume, pitch, loop, playOnEnable, spatialBlend, rolloff, minDistance,
            maxDistance, priority)
};

// Where sounds are heard from: the one enabled last, else the main camera.
class AudioListener : public Component {
 public:
  void Enabled() override;
  void Disabled() override;
  COMPONENT(AudioListener, Component)
};

struct Audio {
  static constexpr size_t kVoices = 32;
  static bool Open();          // false without a device: then nothing is heard
  static bool OpenInMemory();  // for Mix
  static void Close();
  static void RunFrame();  // by App, after the scene's frame

  static constexpr int kMixRate = 44100;
  static std::vector<int16_t> Mix(double seconds);  // what is heard next; left and right in turn
  static MulAction<const AudioClip&> OnPlay;        // whenever a clip begins
};
