#pragma once
// What templates name of sound; engine/audio.h plays it.

#include <string>
#include <vector>

#include "core/ref.h"

// By its path below Bundles/Audio: "clip": "click".
struct AudioClip : RefCounted {
  std::string name;              // the last part of its path
  int32_t rate = 44100;          // samples a second
  int32_t channels = 1;          // Of two, the first is always heard left and the other right.
  std::vector<int16_t> samples;  // the channels in turn
  float Length() const;          // seconds

  static AudioClip Decode(std::string_view wav);  // throws when it is broken
};

// Sources with a common volume. By its name: "Music", "Sound", and below the latter "ui", "voice", "hit" and "boom".
struct AudioMixerGroup : RefCounted {
  std::string name;
  Ref<AudioMixerGroup> parent;
  float decibels = 0;  // -80 and less is silent
  float Gain() const;  // as a factor, multiplied with that of its parents

  static Ref<AudioMixerGroup> Find(std::string_view name);  // empty for an unknown name
};
