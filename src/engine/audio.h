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
  Ref<AudioMixerGroup> group;  // Its volume counts, too. The settings don't change a source without a group.
  float volume = 1, pitch = 1;
  bool loop = false;
  bool playOnEnable = true;
  float spatialBlend = 0;  // 0: as loud everywhere and on both sides; 1: heard from its node
  AudioRolloff rolloff = AudioRolloff::Linear;
  // Up to the first distance it has its full volume. Linear ones are silent at the second.
  float minDistance = 1, maxDistance = 500;
  int32_t priority = 128;  // When too many sound at once, those with lower numbers are heard.

  void Play();  // from the beginning; does nothing while it isn't active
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
  static constexpr size_t kVoices = 32;  // So many sources are heard at once.
  static bool Open();                    // false without a device: then nothing is heard
  static bool OpenInMemory();            // in place of Open, so that Mix gives what is heard
  static void Close();
  static bool HasDevice();  // any thread
  static void RunFrame();   // App calls it after the scene's frame.

  static constexpr int kMixRate = 44100;
  static std::vector<int16_t> Mix(double seconds);  // what is heard in the next seconds; left and right in turn
  static MulAction<const AudioClip&> OnPlay;        // raised when a clip begins
};
