#include "engine/audio_clip.h"

#include <cmath>
#include <cstring>

#include "core/error.h"

namespace {

template <class T>
T At(std::string_view bytes, size_t offset) {
  if (offset + sizeof(T) > bytes.size()) throw AccessError("the sound file is cut short");
  T value;
  std::memcpy(&value, bytes.data() + offset, sizeof value);
  return value;
}

std::string_view Chunk(std::string_view wav, std::string_view name) {
  for (size_t at = 12;;) {
    size_t size = At<uint32_t>(wav, at + 4);
    if (size > wav.size() - at - 8) throw AccessError("the sound file is cut short");
    if (wav.substr(at, 4) == name) return wav.substr(at + 8, size);
    at += 8 + size + size % 2;
  }
}

}  // namespace

float AudioClip::Length() const { return static_cast<float>(samples.size()) / static_cast<float>(channels * rate); }

AudioClip AudioClip::Decode(std::string_view wav) {
  if (wav.size() < 12 || !wav.starts_with("RIFF") || wav.substr(8, 4) != "WAVE") throw AccessError("no WAV file");
  auto format = Chunk(wav, "fmt "), data = Chunk(wav, "data");
  AudioClip clip;
  clip.channels = At<uint16_t>(format, 2);
  clip.rate = At<int32_t>(format, 4);
  size_t bits = At<uint16_t>(format, 14);
  if (At<uint16_t>(format, 0) != 1 || (bits != 8 && bits != 16) || clip.channels < 1 || clip.channels > 2 ||
      clip.rate < 1000 || clip.rate > 192000)
    throw AccessError("a sound must have one or two channels of plain 8 or 16 bits");
  auto channels = static_cast<size_t>(clip.channels);
  clip.samples.resize(data.size() / (bits / 8) / channels * channels);
  if (clip.samples.empty()) throw AccessError("the sound is empty");
  if (bits == 16)
    std::memcpy(clip.samples.data(), data.data(), clip.samples.size() * 2);
  else
    for (size_t i = 0; i < clip.samples.size(); ++i) clip.samples[i] = int16_t((uint8_t(data[i]) - 128) * 256);
  return clip;
}

float AudioMixerGroup::Gain() const {
  return decibels <= -80 ? 0 : std::pow(10.f, decibels / 20) * (parent ? parent->Gain() : 1);
}

Ref<AudioMixerGroup> AudioMixerGroup::Find(std::string_view name) {
  static auto& groups = *[] {
    auto* made = new std::vector<Ref<AudioMixerGroup>>;
    for (auto* known : {"Music", "Sound", "ui", "voice", "hit", "boom"}) {
      auto group = New<AudioMixerGroup>();
      group->name = known;
      if (made->size() > 1) group->parent = (*made)[1];
      made->push_back(group);
    }
    return made;
  }();
  for (auto& group : groups)
    if (group->name == name) return group;
  return {};
}
