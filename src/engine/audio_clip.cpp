/*
 * Turns the bytes of an Ogg Vorbis file into 16-bit samples, and keeps the tree of volume groups.
 * The library reads through callbacks from a view of the bytes in memory, with the reader's state
 * as their cursor. Decoding a clip opens such a reader, checks rate, channels and length, and then
 * keeps either all samples or, for a long clip, the bytes themselves. The groups are independent
 * of this: they are built at the first lookup and shared from then on.
 */
#include "engine/audio_clip.h"

#define OV_EXCLUDE_STATIC_CALLBACKS
#include <vorbis/vorbisfile.h>

#include <cmath>
#include <cstring>

#include "core/error.h"

// ---- the reader

struct AudioReader::State {
  std::string_view file;
  size_t position = 0;  // of the library's next read, in bytes
  OggVorbis_File ogg = {};

  // What the library calls to read the file.
  static size_t Read(void* target, size_t size, size_t count, void* state) {
    auto& self = *static_cast<State*>(state);
    // Near the end substr gives fewer bytes than asked for, and none at the end itself, which
    // tells the library that the file is over. It would throw for a position beyond the end, but
    // Seek lets none through.
    auto bytes = self.file.substr(self.position, size * count);
    std::memcpy(target, bytes.data(), bytes.size());
    self.position += bytes.size();
    return bytes.size() / size;
  }
  static int Seek(void* state, ogg_int64_t offset, int origin) {
    auto& self = *static_cast<State*>(state);
    auto size = static_cast<ogg_int64_t>(self.file.size());
    if (origin == SEEK_CUR) offset += static_cast<ogg_int64_t>(self.position);
    if (origin == SEEK_END) offset += size;
    if (offset < 0 || offset > size) return -1;  // as fseek does
    self.position = static_cast<size_t>(offset);
    return 0;
  }
  static long Tell(void* state) { return static_cast<long>(static_cast<State*>(state)->position); }
};

// The library keeps the address of the state for its callbacks, so the state must stay in one
// place on the heap. There is nothing to close, as the bytes belong to the caller.
AudioReader::AudioReader(std::string_view file) : myState(new State{file}) {
  ov_callbacks callbacks = {State::Read, State::Seek, /*close_func=*/nullptr, State::Tell};
  if (ov_open_callbacks(myState.get(), &myState->ogg, /*bytesReadBefore=*/nullptr, /*theirCount=*/0, callbacks) != 0)
    throw AccessError("no Ogg Vorbis file");
  // A file may hold several sounds, one after the other, and each could have other channels.
  if (ov_streams(&myState->ogg) != 1) {
    // The destructor doesn't run when a constructor throws, so the library's memory is released
    // here.
    ov_clear(&myState->ogg);
    throw AccessError("a sound file must hold one sound");
  }
}
AudioReader::~AudioReader() { ov_clear(&myState->ogg); }

int32_t AudioReader::Rate() const { return static_cast<int32_t>(ov_info(&myState->ogg, -1)->rate); }
int32_t AudioReader::Channels() const { return ov_info(&myState->ogg, -1)->channels; }
size_t AudioReader::Frames() const {
  constexpr int kWholeFile = -1;
  // The library reports failure as a negative number. It becomes 0, which Decode rejects as empty.
  return static_cast<size_t>(std::max<ogg_int64_t>(ov_pcm_total(&myState->ogg, kWholeFile), 0));
}
void AudioReader::GoTo(size_t frame) { ov_pcm_seek(&myState->ogg, static_cast<ogg_int64_t>(frame)); }

std::vector<int16_t> AudioReader::Read(size_t frames) {
  constexpr int kLittleEndian = 0;
  constexpr int kSigned = 1;
  constexpr size_t kMostBytesAtOnce = 1 << 20;  // The library counts them by an int.
  std::vector<int16_t> samples(frames * static_cast<size_t>(Channels()));
  size_t filled = 0;
  // One call of ov_read may give far less than there is room for, so it is repeated until all is
  // filled.
  while (filled < samples.size()) {
    auto room = static_cast<int>(std::min((samples.size() - filled) * sizeof(int16_t), kMostBytesAtOnce));
    int soundOfFile = 0;  // always the first one
    long bytes = ov_read(&myState->ogg, reinterpret_cast<char*>(samples.data() + filled), room, kLittleEndian,
                         sizeof(int16_t), kSigned, &soundOfFile);
    bool isEndOrBroken = bytes <= 0;
    if (isEndOrBroken) break;
    filled += static_cast<size_t>(bytes) / sizeof(int16_t);
  }
  // Decode knows a broken file by this shorter size.
  samples.resize(filled);
  return samples;
}

// ---- clips

float AudioClip::Length() const { return static_cast<float>(frames) / static_cast<float>(rate); }

AudioClip AudioClip::Decode(std::string_view file, float longest) {
  AudioReader reader(file);
  AudioClip clip;
  clip.rate = reader.Rate();
  clip.channels = reader.Channels();
  clip.frames = reader.Frames();
  if (clip.channels > 2 || clip.rate < 1000 || clip.rate > 192000)
    throw AccessError("a sound must have one or two channels, and 1000 to 192000 samples a second");
  if (clip.frames == 0) throw AccessError("the sound is empty");

  // At 44100 samples a second, 220500 frames are exactly 5 seconds and still decoded at once; one
  // more makes the clip long.
  if (clip.Length() > longest) {
    clip.file = file;  // It is decoded piece by piece while it plays.
    return clip;
  }
  clip.samples = reader.Read(clip.frames);
  if (clip.samples.size() != clip.frames * static_cast<size_t>(clip.channels))
    throw AccessError("the sound file is broken");
  return clip;
}

float AudioMixerGroup::Gain() const {
  // With -20 on a group and -20 on its parent, the factor is 0.1 * 0.1 = 0.01.
  return decibels <= -80 ? 0 : std::pow(10.f, decibels / 20) * (parent ? parent->Gain() : 1);
}

// The settings change how loud "Music" and "Sound" are. The other groups are parts of "Sound", and change with it. Null
// for any other name.
Ref<AudioMixerGroup> AudioMixerGroup::Find(std::string_view name) {
  // The list is never deleted, and each call gives the same group objects, so a change of decibels
  // reaches all who hold the group.
  static auto& groups = *[] {
    auto* list = new std::vector<Ref<AudioMixerGroup>>;
    auto add = [&](const char* name, Ref<AudioMixerGroup> parent) {
      auto group = New<AudioMixerGroup>();
      group->name = name;
      group->parent = std::move(parent);
      list->push_back(group);
      return group;
    };
    add("Music", nullptr);
    auto sound = add("Sound", nullptr);
    for (auto* part : {"ui", "voice", "hit", "boom"}) add(part, sound);
    return list;
  }();
  for (auto& group : groups)
    if (group->name == name) return group;
  return {};
}
