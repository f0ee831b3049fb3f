#include "engine/audio_clip.h"

#include <cmath>
#include <cstring>

#include "core/error.h"

namespace {

// Reads a number of the file.
template <class T>
T At(std::string_view bytes, size_t offset) {
  if (offset + sizeof(T) > bytes.size()) throw AccessError("the sound file is cut short");
  T value;
  std::memcpy(&value, bytes.data() + offset, sizeof value);
  return value;
}

// The content of a part of the file: after a head of 12 bytes each has a name, a size and its bytes. Throws when it is
// missing.
std::string_view Chunk(std::string_view wav, std::string_view name) {
  constexpr size_t kFileHead = 12;
  constexpr size_t kChunkHead = 8;
  for (size_t start = kFileHead;;) {
    size_t size = At<uint32_t>(wav, start + 4);
    if (size > wav.size() - start - kChunkHead) throw AccessError("the sound file is cut short");
    if (wav.substr(start, 4) == name) return wav.substr(start + kChunkHead, size);
    bool isPadded = size % 2 != 0;  // Parts begin at even places.
    start += kChunkHead + size + isPadded;
  }
}

}  // namespace

float AudioClip::Length() const { return static_cast<float>(samples.size()) / static_cast<float>(channels * rate); }

AudioClip AudioClip::Decode(std::string_view wav) {
  if (wav.size() < 12 || !wav.starts_with("RIFF") || wav.substr(8, 4) != "WAVE") throw AccessError("no WAV file");
  auto format = Chunk(wav, "fmt "), data = Chunk(wav, "data");
  constexpr int kPlainSamples = 1;
  int encoding = At<uint16_t>(format, 0);
  AudioClip clip;
  clip.channels = At<uint16_t>(format, 2);
  clip.rate = At<int32_t>(format, 4);
  size_t bits = At<uint16_t>(format, 14);
  bool isKnown = encoding == kPlainSamples && (bits == 8 || bits == 16) && (clip.channels == 1 || clip.channels == 2);
  if (!isKnown || clip.rate < 1000 || clip.rate > 192000)
    throw AccessError("a sound must have one or two channels of plain 8 or 16 bits");

  auto channels = static_cast<size_t>(clip.channels);
  size_t frames = data.size() / (bits / 8) / channels;
  clip.samples.resize(frames * channels);
  if (clip.samples.empty()) throw AccessError("the sound is empty");
  if (bits == 16) {
    std::memcpy(clip.samples.data(), data.data(), clip.samples.size() * 2);
  } else {  // 0 to 255, where 128 is silence
    for (size_t i = 0; i < clip.samples.size(); ++i) clip.samples[i] = int16_t((uint8_t(data[i]) - 128) * 256);
  }
  return clip;
}

float AudioMixerGroup::Gain() const {
  return decibels <= -80 ? 0 : std::pow(10.f, decibels / 20) * (parent ? parent->Gain() : 1);
}

Ref<AudioMixerGroup> AudioMixerGroup::Find(std::string_view name) {
  static auto& groups = *[] {
    auto* made = new std::vector<Ref<AudioMixerGroup>>;
    auto add = [&](const char* name, Ref<AudioMixerGroup> parent) {
      auto group = New<AudioMixerGroup>();
      group->name = name;
      group->parent = std::move(parent);
      made->push_back(group);
      return group;
    };
    add("Music", nullptr);
    auto sound = add("Sound", nullptr);
    for (auto* part : {"ui", "voice", "hit", "boom"}) add(part, sound);
    return made;
  }();
  for (auto& group : groups)
    if (group->name == name) return group;
  return {};
}
