#include "engine/audio.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alext.h>

#include "engine/camera.h"
#include "engine/frame_time.h"
#include "engine/register.h"

REGISTER_COMPONENT(AudioSource)
REGISTER_COMPONENT(AudioListener)

MulAction<const AudioClip&> Audio::OnPlay;

namespace {

// A clip that plays. It is heard while it has a channel of the device.
struct Voice {
  Weak<AudioSource> source;
  Ref<AudioClip> clip;
  double played = 0;                // seconds of the clip
  std::optional<double> asOf = {};  // real time; it begins with the first frame that is heard
  bool doubles = false;             // another voice has begun with the same clip just now
  ALuint channel = 0;

  float Pitch() const { return source->pitch > 0 ? std::min(source->pitch, 10.f) : 0; }
  bool IsOver() {
    if (!source) return true;
    if (!asOf) return false;
    played += (FrameTime::realNow - *std::exchange(asOf, FrameTime::realNow)) * Pitch();
    if (source->loop && clip->Length() > 0) played = std::fmod(played, clip->Length());
    return played >= clip->Length();
  }
};

constexpr float kCenterGain = 1.68f;  // what a point in front of the listener loses on each side

struct Device {
  ALCdevice* device = nullptr;
  ALCcontext* context = nullptr;
  bool inMemory = false;
  std::vector<ALuint> free;                                // channels
  std::vector<std::pair<Ref<AudioClip>, ALuint>> buffers;  // of the clips that have been heard
};

auto& sVoices = *new std::vector<Voice>;
auto& sDevice = *new Device;
std::vector<AudioListener*> sListeners;

void Silence(Voice& voice) {
  if (!voice.channel) return;
  alSourceStop(voice.channel);
  alSourcei(voice.channel, AL_BUFFER, 0);
  sDevice.free.push_back(std::exchange(voice.channel, 0));
}

template <class F>
void EndVoices(F ends) {
  std::erase_if(sVoices, [&](const Voice& one) {
    auto& voice = const_cast<Voice&>(one);
    return ends(voice) && (Silence(voice), true);
  });
}

ALuint BufferOf(const Ref<AudioClip>& clip) {
  for (auto& [known, buffer] : sDevice.buffers)
    if (known == clip) return buffer;
  std::erase_if(sDevice.buffers,
                [](auto& one) { return !one.first->IsShared() && (alDeleteBuffers(1, &one.second), true); });
  ALuint buffer = 0;
  alGenBuffers(1, &buffer);
  alBufferData(buffer, clip->channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16, clip->samples.data(),
               ALsizei(clip->samples.size() * sizeof(int16_t)), clip->rate);
  return sDevice.buffers.emplace_back(clip, buffer).second;
}

// From the listener, along his own axes.
Vector3 PositionFromListener(const AudioSource& source) {
  auto camera = Camera::Main();
  Node* ear = !sListeners.empty() ? sListeners.back()->node : camera ? camera->node : nullptr;
  return ear ? ear->Rotation().Inverse() * (source.node->Position() - ear->Position()) : source.node->Position();
}

float GainOf(const Voice& voice) {
  auto& source = *voice.source;
  float distance = std::min(PositionFromListener(source).Length(), source.maxDistance), near = 1;
  if (distance > source.minDistance)
    near = source.rolloff == AudioRolloff::Linear
               ? (source.maxDistance - distance) / (source.maxDistance - source.minDistance)
               : source.minDistance / distance;
  float blend = std::clamp(source.spatialBlend, 0.f, 1.f);
  return source.volume * (1 - blend + blend * near) * (source.group ? source.group->Gain() : 1);
}

// The same clip twice at once would only be twice as loud: the nearer one is heard.
void Begin(Voice& voice) {
  constexpr double kAtOnce = 0.03;
  voice.asOf = FrameTime::realNow;
  for (auto& other : sVoices)
    if (&other != &voice && other.clip == voice.clip && other.asOf && other.played < kAtOnce && !other.doubles &&
        !other.source->loop)
      (GainOf(other) < GainOf(voice) ? other : voice).doubles = true;
}

void Sound(Voice& voice) {
  bool begins = !voice.channel;
  if (begins) {
    voice.channel = sDevice.free.back();
    sDevice.free.pop_back();
    alSourcei(voice.channel, AL_BUFFER, ALint(BufferOf(voice.clip)));
    alSourcef(voice.channel, AL_SEC_OFFSET, static_cast<float>(voice.played));
  }
  // Only left and right are told apart, and the less the nearer it is.
  Vector3 place = PositionFromListener(*voice.source);
  float side = place.x / std::max({place.Length(), voice.source->minDistance, 0.01f});
  side *= std::clamp(voice.source->spatialBlend, 0.f, 1.f) / 2;
  alSource3f(voice.channel, AL_POSITION, side, 0, -std::sqrt(1 - side * side));
  alSourcef(voice.channel, AL_GAIN, GainOf(voice) / (1 + std::abs(side)));  // no louder on one side than on both
  alSourcef(voice.channel, AL_PITCH, voice.Pitch());
  alSourcei(voice.channel, AL_LOOPING, voice.source->loop);
  if (begins) alSourcePlay(voice.channel);
}

bool Start(ALCdevice* device, const ALCint* wishes) {
  // The library's own silence catches up when the clock jumps, for minutes after a day, and can't be closed meanwhile.
  bool silent = device && std::string_view(alcGetString(device, ALC_ALL_DEVICES_SPECIFIER)) == "No Output";
  auto* context = device && !silent ? alcCreateContext(device, wishes) : nullptr;
  if (!context) {
    if (device) alcCloseDevice(device);
    LogUtils::Info("Sound: no device");
    return false;
  }
  alcMakeContextCurrent(context);
  alDistanceModel(AL_NONE);
  alListenerf(AL_GAIN, kCenterGain);
  sDevice = {device, context, wishes != nullptr, std::vector<ALuint>(Audio::kVoices)};
  alGenSources(Audio::kVoices, sDevice.free.data());
  return true;
}

}  // namespace

void AudioSource::Play() {
  EndVoices([this](Voice& voice) { return voice.IsOver() || voice.source == this; });
  if (!clip || !IsActive()) return;
  sVoices.push_back({this, clip});
  Audio::OnPlay(*clip);
}
void AudioSource::Stop() {
  EndVoices([this](Voice& voice) { return voice.source == this; });
}
bool AudioSource::IsPlaying() const {
  return std::ranges::any_of(sVoices, [this](Voice& voice) { return voice.source == this && !voice.IsOver(); });
}

void AudioSource::Enabled() {
  if (playOnEnable) Play();
}
void AudioSource::Disabled() { Stop(); }

void AudioListener::Enabled() { sListeners.push_back(this); }
void AudioListener::Disabled() { std::erase(sListeners, this); }

bool Audio::Open() {
  Close();
  return Start(alcOpenDevice(nullptr), nullptr);
}

bool Audio::OpenInMemory() {
  const ALCint format[] = {
      ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT, ALC_SHORT_SOFT, ALC_FREQUENCY, kMixRate, 0};
  Close();
  return Start(alcLoopbackOpenDeviceSOFT(nullptr), format);
}

void Audio::Close() {
  if (!sDevice.device) return;
  for (auto& voice : sVoices) Silence(voice);
  alDeleteSources(ALsizei(sDevice.free.size()), sDevice.free.data());
  for (auto& [clip, buffer] : sDevice.buffers) alDeleteBuffers(1, &buffer);
  alcMakeContextCurrent(nullptr);
  alcDestroyContext(sDevice.context);
  alcCloseDevice(sDevice.device);
  sDevice = {};
}

void Audio::RunFrame() {
  EndVoices([](Voice& voice) { return voice.IsOver(); });
  for (auto& voice : sVoices)
    if (!voice.asOf) Begin(voice);
  if (!sDevice.device) return;
  std::vector<Voice*> heard;
  for (auto& voice : sVoices)
    if (!voice.doubles && GainOf(voice) > 0 && voice.Pitch() > 0)
      heard.push_back(&voice);
    else
      Silence(voice);
  std::ranges::stable_sort(heard, {}, [](Voice* voice) { return std::pair(voice->source->priority, -GainOf(*voice)); });
  for (; heard.size() > kVoices; heard.pop_back()) Silence(*heard.back());
  for (auto* voice : heard) Sound(*voice);
}

std::vector<int16_t> Audio::Mix(double seconds) {
  auto count = static_cast<size_t>(seconds * kMixRate);
  std::vector<int16_t> samples(count * 2);
  RunFrame();
  if (sDevice.inMemory) alcRenderSamplesSOFT(sDevice.device, samples.data(), ALCsizei(count));
  return samples;
}
