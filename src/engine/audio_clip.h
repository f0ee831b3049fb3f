#pragma once
// What templates name of sound; engine/audio.h plays it.

#include <memory>
#include <string>
#include <vector>

#include "core/ref.h"

// An Ogg Vorbis file. By its path below Bundles/Audio: "clip": "click".
struct AudioClip : RefCounted {
  std::string name;      // the last part of its path
  int32_t rate = 44100;  // samples a second
  int32_t channels = 1;  // Of two, the first is always heard left and the other right.
  size_t frames = 0;     // how many samples each channel has
  // All samples, the channels in turn. Those of a long clip would take much memory: it is decoded while it plays, by an
  // AudioReader, and this stays empty.
  std::vector<int16_t> samples;
  std::string file;      // the bytes of a long clip
  float Length() const;  // seconds

  static constexpr float kLong = 5;  // seconds
  // Throws when it is broken. Clips of more seconds than `longest` count as long ones.
  static AudioClip Decode(std::string_view file, float longest = kLong);
};

// Reads the samples of an Ogg Vorbis file in turn.
class AudioReader {
 public:
  explicit AudioReader(std::string_view file);  // which must outlive the reader; throws when it is no such file
  ~AudioReader();

  int32_t Rate() const;
  int32_t Channels() const;
  size_t Frames() const;
  void GoTo(size_t frame);
  // The next samples, the channels in turn: `frames` of each, or fewer at the file's end or before a broken place.
  std::vector<int16_t> Read(size_t frames);

 private:
  struct State;
  std::unique_ptr<State> myState;
};

// Sources with a common volume. By its name: "Music", "Sound", and below the latter "ui", "voice", "hit" and "boom".
struct AudioMixerGroup : RefCounted {
  std::string name;
  Ref<AudioMixerGroup> parent;
  float decibels = 0;  // -80 and less is silent
  float Gain() const;  // as a factor, multiplied with that of its parents

  static Ref<AudioMixerGroup> Find(std::string_view name);  // empty for an unknown name
};
