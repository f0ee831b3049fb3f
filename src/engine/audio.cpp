#include "engine/audio.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alext.h>

#include <atomic>
#include <deque>

#include "engine/camera.h"
#include "engine/frame_time.h"
#include "engine/register_component.h"

REGISTER_COMPONENT(AudioSource)
REGISTER_COMPONENT(AudioListener)

MulAction<const AudioClip&> Audio::OnPlay;

namespace {

// Gives samples of a clip to a buffer of the device.
void SetSamples(ALuint buffer, const AudioClip& clip, const std::vector<int16_t>& samples) {
  alBufferData(buffer, clip.channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16, samples.data(),
               static_cast<ALsizei>(samples.size() * sizeof(int16_t)), clip.rate);
}

// Decodes a long clip a little ahead of what is heard, and hands it to the device's channel.
class Stream {
 public:
  Stream(const AudioClip& clip, double second) : myClip(clip), myReader(clip.file) {
    myReader.GoTo(static_cast<size_t>(second * clip.rate));
    alGenBuffers(kBuffers, myFreeBuffers.data());
  }
  // The channel has been freed before.
  ~Stream() {
    myFreeBuffers.insert(myFreeBuffers.end(), myQueue.begin(), myQueue.end());
    alDeleteBuffers(static_cast<ALsizei>(myFreeBuffers.size()), myFreeBuffers.data());
  }
  Stream(const Stream&) = delete;

  // Replaces what has been heard by what comes next.
  void Fill(ALuint channel, bool loops) {
    ALint heard = 0;
    alGetSourcei(channel, AL_BUFFERS_PROCESSED, &heard);
    for (; heard > 0; --heard) {
      myFreeBuffers.push_back(myQueue.front());
      myQueue.pop_front();
      alSourceUnqueueBuffers(channel, 1, &myFreeBuffers.back());
    }

    for (int i = 0; i < kMostAtOnce && !myFreeBuffers.empty(); ++i) {
      auto samples = Next(loops);
      if (samples.empty()) break;
      ALuint buffer = myFreeBuffers.back();
      myFreeBuffers.pop_back();
      SetSamples(buffer, myClip, samples);
      alSourceQueueBuffers(channel, 1, &buffer);
      myQueue.push_back(buffer);
    }

    // The channel stops by itself when a frame took so long that all was heard.
    ALint state = 0;
    alGetSourcei(channel, AL_SOURCE_STATE, &state);
    if (state != AL_PLAYING && !myQueue.empty()) alSourcePlay(channel);
  }

 private:
  // Music goes on while a scene is loaded, which can hold up a frame for seconds.
  static constexpr int kBuffers = 24;
  static constexpr int kMostAtOnce = 6;          // buffers that one frame fills, so that decoding doesn't hold it up
  static constexpr float kBufferLength = 0.25f;  // seconds

  // Decodes what one buffer takes. With `loops` the beginning of the clip follows its end; otherwise the last piece is
  // shorter, and then nothing comes.
  std::vector<int16_t> Next(bool loops) {
    auto frames = static_cast<size_t>(kBufferLength * static_cast<float>(myClip.rate));
    auto samples = myReader.Read(frames);
    size_t missing = frames - samples.size() / static_cast<size_t>(myClip.channels);
    if (missing == 0 || !loops) return samples;
    myReader.GoTo(0);
    auto beginning = myReader.Read(missing);
    samples.insert(samples.end(), beginning.begin(), beginning.end());
    return samples;
  }

  const AudioClip& myClip;
  AudioReader myReader;
  std::vector<ALuint> myFreeBuffers = std::vector<ALuint>(kBuffers);
  std::deque<ALuint> myQueue;  // the buffers that the channel has, the one that is heard first
};

// A clip that plays. It is heard while it has a channel of the device.
struct Voice {
  Weak<AudioSource> source;
  Ref<AudioClip> clip;
  double played = 0;                     // seconds of the clip
  std::optional<double> countedAt = {};  // the real time for which `played` is right; empty before its first frame
  bool isDouble = false;                 // Another voice began with the same clip at once, and is heard in its place.
  ALuint channel = 0;                    // 0 for none
  std::unique_ptr<Stream> stream = {};   // of a long clip, while it has a channel

  // How many times as fast as it was recorded the clip plays: up to 10 times, and 0 while it stands still.
  float Pitch() const { return source->pitch > 0 ? std::min(source->pitch, 10.f) : 0; }
  void CountTime() {  // brings `played` up to the present
    if (!source || !countedAt) return;
    played += (FrameTime::realNow - *countedAt) * Pitch();
    countedAt = FrameTime::realNow;
    if (source->loop && clip->Length() > 0) played = std::fmod(played, clip->Length());
  }
  // Whether the source is gone, or the clip had ended when the time was last counted.
  bool IsOver() const { return !source || (countedAt && played >= clip->Length()); }
};

constexpr float kCenterGain = 1.68f;  // makes up for what the library takes off a sound that comes from straight ahead
constexpr float kHeadroom = 0.9f;     // 1 dB less; the library itself holds back what a scuffle has too much

struct Device {
  ALCdevice* device = nullptr;
  ALCcontext* context = nullptr;
  bool inMemory = false;  // for Audio::Mix
  std::vector<ALuint> freeChannels;
  std::vector<std::pair<Ref<AudioClip>, ALuint>> buffers;  // of the clips that have been heard
};

auto& sVoices = *new std::vector<Voice>;
auto& sDevice = *new Device;
std::atomic<bool> sHasDevice = false;
std::optional<double> sReopenTime;  // when a lost device is tried again, by FrameTime::realNow; empty if none is lost
std::vector<AudioListener*> sListeners;  // the active ones; the last one counts

// Nothing is heard of the voice any more. Its time goes on, and it may get a channel again.
void FreeChannel(Voice& voice) {
  if (!voice.channel) return;
  alSourceStop(voice.channel);
  alSourcei(voice.channel, AL_BUFFER, 0);
  voice.stream = nullptr;
  sDevice.freeChannels.push_back(voice.channel);
  voice.channel = 0;
}

// Ends all voices for which `ends` is true.
template <class F>
void EndVoices(F ends) {
  std::erase_if(sVoices, [&](auto& voice) {
    bool isOver = ends(voice);
    if (isOver) FreeChannel(voice);
    return isOver;
  });
}

// The device's buffer with the samples of a short clip, which is filled when the clip is first heard.
ALuint BufferOf(const Ref<AudioClip>& clip) {
  for (auto& [known, buffer] : sDevice.buffers)
    if (known == clip) return buffer;
  // Clips that only this list still holds are never asked for again.
  std::erase_if(sDevice.buffers, [](auto& clipAndBuffer) {
    bool isUnused = !clipAndBuffer.first->IsShared();
    if (isUnused) alDeleteBuffers(1, &clipAndBuffer.second);
    return isUnused;
  });
  ALuint buffer = 0;
  alGenBuffers(1, &buffer);
  SetSamples(buffer, *clip, clip->samples);
  sDevice.buffers.emplace_back(clip, buffer);
  return buffer;
}

// The node from which sounds are heard. Null without a listener and a camera.
Node* Ear() {
  if (!sListeners.empty()) return sListeners.back()->node;
  auto camera = Camera::Main();
  return camera ? camera->node : nullptr;
}

// Where a source stands as seen by the listener, along the listener's own axes.
Vector3 PositionFromListener(const AudioSource& source) {
  Node* ear = Ear();
  return ear ? ear->Rotation().Inverse() * (source.node->Position() - ear->Position()) : source.node->Position();
}

// How loud a voice is heard, from 0 for silence to 1.
float GainOf(const Voice& voice) {
  auto& source = *voice.source;
  float distance = std::min(PositionFromListener(source).Length(), source.maxDistance);
  float nearness = 1;  // falls with the distance
  if (distance > source.minDistance) {
    if (source.rolloff == AudioRolloff::Linear)
      nearness = (source.maxDistance - distance) / (source.maxDistance - source.minDistance);
    else
      nearness = source.minDistance / distance;
  }
  float blend = std::clamp(source.spatialBlend, 0.f, 1.f);
  float groupGain = source.group ? source.group->Gain() : 1;
  return source.volume * (1 - blend + blend * nearness) * groupGain;
}

// Begins to count a voice's time. The same clip twice at once would only be twice as loud, so that of two such voices
// only the louder one is heard.
void Begin(Voice& voice) {
  constexpr double kAtOnce = 0.03;  // seconds
  voice.countedAt = FrameTime::realNow;
  if (voice.source->loop) return;  // It is still to be heard when the other one has ended.
  for (auto& other : sVoices) {
    // Only voices with the same clip matter that have just begun, too.
    if (&other == &voice || !(other.clip == voice.clip) || !other.countedAt || other.played >= kAtOnce) continue;
    if (other.isDouble || other.source->loop) continue;  // It isn't heard itself, or goes on for longer.
    Voice& quieter = GainOf(other) < GainOf(voice) ? other : voice;
    quieter.isDouble = true;
  }
}

// Gives a voice a channel if it has none, and brings that up to date with its source.
void UpdateChannel(Voice& voice) {
  bool isNew = !voice.channel;
  if (isNew) {
    voice.channel = sDevice.freeChannels.back();
    sDevice.freeChannels.pop_back();
    if (voice.clip->samples.empty()) {
      voice.stream = std::make_unique<Stream>(*voice.clip, voice.played);
    } else {
      alSourcei(voice.channel, AL_BUFFER, static_cast<ALint>(BufferOf(voice.clip)));
      alSourcef(voice.channel, AL_SEC_OFFSET, static_cast<float>(voice.played));
    }
  }
  // Only left (-0.5) and right (0.5) are told apart, and the less the nearer the source is.
  Vector3 position = PositionFromListener(*voice.source);
  float side = position.x / std::max({position.Length(), voice.source->minDistance, 0.01f});
  side *= std::clamp(voice.source->spatialBlend, 0.f, 1.f) / 2;
  alSource3f(voice.channel, AL_POSITION, side, 0, -std::sqrt(1 - side * side));  // always at a distance of 1
  // Each clip shall be as loud in the louder ear as a clip from straight ahead is in both. The library plays a mono
  // clip at the side up to half as loud again in the near ear. It plays a stereo clip as it is, from no direction, so
  // the listener's kCenterGain is too much for that.
  float excess = voice.clip->channels == 2 ? kCenterGain : 1 + std::abs(side);
  alSourcef(voice.channel, AL_GAIN, GainOf(voice) / excess);
  alSourcef(voice.channel, AL_PITCH, voice.Pitch());
  alSourcei(voice.channel, AL_LOOPING, voice.source->loop && !voice.stream);
  if (voice.stream) return voice.stream->Fill(voice.channel, voice.source->loop);
  if (isNew) alSourcePlay(voice.channel);
}

// Takes over the opened device. False when it can't be used. In `attributes` each one stands before its value, and 0
// ends them.
bool Start(ALCdevice* device, const ALCint* attributes) {
  // The library's own silent device catches up when the clock jumps: after a day that takes minutes, in which it can't
  // be closed.
  bool isSilent = device && std::string_view(alcGetString(device, ALC_ALL_DEVICES_SPECIFIER)) == "No Output";
  auto* context = device && !isSilent ? alcCreateContext(device, attributes) : nullptr;
  if (!context) {
    if (device) alcCloseDevice(device);
    return false;
  }
  alcMakeContextCurrent(context);
  alDistanceModel(AL_NONE);  // GainOf counts the distance.
  alListenerf(AL_GAIN, kCenterGain * kHeadroom);
  sDevice.device = device;
  sDevice.context = context;
  sHasDevice = true;
  sDevice.freeChannels.resize(Audio::kVoices);
  alGenSources(Audio::kVoices, sDevice.freeChannels.data());
  return true;
}

// A device is lost when headphones are pulled or the system's sound server ends. We open it again, or the one that has
// taken its place, which may only be there after some seconds.
void ReopenLostDevice() {
  constexpr double kPauseBetweenTries = 2;  // seconds
  ALCint isConnected = 1;
  if (sDevice.device) alcGetIntegerv(sDevice.device, ALC_CONNECTED, 1, &isConnected);
  if (!isConnected) {
    LogUtils::Info("Sound: the device is lost");
    Audio::Close();
    sReopenTime = FrameTime::realNow;
  }
  if (!sReopenTime || FrameTime::realNow < *sReopenTime) return;
  if (Audio::Open())
    sReopenTime.reset();
  else
    sReopenTime = FrameTime::realNow + kPauseBetweenTries;
}

}  // namespace

// ---- components

void AudioSource::Play() {
  // A source has one voice at a time. Those of others that have ended meanwhile go as well.
  EndVoices([this](Voice& voice) {
    voice.CountTime();
    return voice.IsOver() || voice.source == this;
  });
  if (!clip || !IsActive()) return;
  sVoices.push_back({this, clip});  // RunFrame begins it.
  Audio::OnPlay(*clip);
}
void AudioSource::Stop() {
  EndVoices([this](Voice& voice) { return voice.source == this; });
}
bool AudioSource::IsPlaying() const {
  return std::ranges::any_of(sVoices, [this](Voice& voice) {
    if (!(voice.source == this)) return false;
    voice.CountTime();  // IsOver only knows the time of the last count.
    return !voice.IsOver();
  });
}

void AudioSource::Enabled() {
  if (playOnEnable) Play();
}
void AudioSource::Disabled() { Stop(); }

void AudioListener::Enabled() { sListeners.push_back(this); }
void AudioListener::Disabled() { std::erase(sListeners, this); }

// ---- the device

bool Audio::Open() {
  Close();
  // Many devices limit nothing unless they are asked to. The 0 ends the list.
  const ALCint attributes[] = {ALC_OUTPUT_LIMITER_SOFT, ALC_TRUE, 0};
  return Start(alcOpenDevice(nullptr), attributes);
}

bool Audio::OpenInMemory() {
  const ALCint attributes[] = {
      ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT, ALC_SHORT_SOFT, ALC_FREQUENCY, kMixRate, 0};
  Close();
  sDevice.inMemory = Start(alcLoopbackOpenDeviceSOFT(nullptr), attributes);
  return sDevice.inMemory;
}

void Audio::Close() {
  if (!sDevice.device) return;
  for (auto& voice : sVoices) FreeChannel(voice);  // They go on in silence.
  alDeleteSources(static_cast<ALsizei>(sDevice.freeChannels.size()), sDevice.freeChannels.data());
  for (auto& [clip, buffer] : sDevice.buffers) alDeleteBuffers(1, &buffer);
  alcMakeContextCurrent(nullptr);
  alcDestroyContext(sDevice.context);
  alcCloseDevice(sDevice.device);
  sDevice = {};
  sHasDevice = false;
}

bool Audio::HasDevice() { return sHasDevice; }

void Audio::RunFrame() {
  EndVoices([](Voice& voice) {
    voice.CountTime();
    return voice.IsOver();
  });
  for (auto& voice : sVoices)
    if (!voice.countedAt) Begin(voice);  // a new one, whose node is in its place by now
  ReopenLostDevice();
  if (!sDevice.device) return;

  std::vector<Voice*> heard;
  for (auto& voice : sVoices) {
    if (!voice.isDouble && GainOf(voice) > 0 && voice.Pitch() > 0)
      heard.push_back(&voice);
    else
      FreeChannel(voice);
  }
  // When there are too many, those with the highest numbers of priority are silent, and of these the quietest.
  std::ranges::stable_sort(heard, {}, [](Voice* voice) { return std::pair(voice->source->priority, -GainOf(*voice)); });
  for (; heard.size() > kVoices; heard.pop_back()) FreeChannel(*heard.back());
  for (auto* voice : heard) UpdateChannel(*voice);
}

// Runs a frame, and gives what is heard in the next seconds. It is silent when the device isn't one in memory.
std::vector<int16_t> Audio::Mix(double seconds) {
  auto count = static_cast<size_t>(seconds * kMixRate);
  std::vector<int16_t> samples(count * 2);  // left and right in turn
  RunFrame();
  if (sDevice.inMemory) alcRenderSamplesSOFT(sDevice.device, samples.data(), ALCsizei(count));
  return samples;
}
