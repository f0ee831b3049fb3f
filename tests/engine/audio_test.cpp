/*
 * Mixes sounds in memory and measures their peaks, to check what is heard, how loud and on which
 * side. A test opens the in-memory device or goes without one, starts sources and moves the
 * world's clock with RunFrame(); Mix() takes out the samples, mostly by way of Heard(). World,
 * device and mixer groups outlive a test, so the fixture puts them back afterwards.
 */
#include "engine/audio.h"

#include <gtest/gtest.h>

namespace {

constexpr float kLoudest = 7200;  // of a tone with peaks at 8000: all sounds are 1 dB softer than their clips

Ref<AudioClip> Tone(float seconds) {
  auto clip = New<AudioClip>();
  for (int i = 0; i < seconds * 44100; ++i) clip->samples.push_back(static_cast<int16_t>(8000 * std::sin(i * 0.06)));
  clip->frames = clip->samples.size();
  return clip;
}

struct Sounds : testing::Test {
  ~Sounds() override {
    World::ShutDown();
    Audio::Close();
    AudioMixerGroup::Find("Sound")->decibels = 0;
  }
  static AudioSource* Source(Vector3 position = {}) {
    auto* source = (new Node("Source"))->Add<AudioSource>();
    source->node->SetPosition(position);
    source->clip = Tone(1);
    source->Play();
    return source;
  }
  // The peaks to the left and to the right, once changes have settled.
  static Vector2 Heard() {
    // This piece is thrown away: it gives changes of volume or place the time to take full effect.
    Audio::Mix(0.05);
    auto samples = Audio::Mix(0.02);
    Vector2 peaks;
    // Left and right samples alternate, so the index's parity picks the side.
    for (size_t i = 0; i < samples.size(); ++i) peaks[i % 2] = std::max<float>(peaks[i % 2], samples[i]);
    return peaks;
  }
};

TEST_F(Sounds, WithoutADeviceAClipLastsAsItsPitchSays) {
  auto *plain = Source(), *fast = Source(), *looping = Source(), *hidden = Source();
  fast->pitch = 2;
  looping->loop = true;
  hidden->node->SetActive(false);
  Audio::RunFrame();
  // At double pitch 0.6 seconds use up 1.2 seconds of a one-second clip, so fast is over while
  // plain isn't.
  World::RunFrame(0.6);
  EXPECT_TRUE(plain->IsPlaying() && !fast->IsPlaying() && !hidden->IsPlaying());
  World::RunFrame(0.6);
  EXPECT_TRUE(!plain->IsPlaying() && looping->IsPlaying());
}

TEST_F(Sounds, WhatATapStartsIsHeardFromItsFirstSample) {
  ASSERT_TRUE(Audio::OpenInMemory());
  auto* source = Source();
  // The clip is shorter than the frame that follows; if that frame's time counted against it,
  // nothing would be left to hear.
  source->clip = Tone(0.03f);
  source->Play();
  World::RunFrame(0.033);  // the tap comes before the frame's clock moves on
  auto samples = Audio::Mix(0.03);
  EXPECT_NEAR(*std::ranges::max_element(samples), kLoudest, 400) << "a flat sound loses nothing else";
  World::RunFrame(0.033);
  EXPECT_FALSE(source->IsPlaying());
}

TEST_F(Sounds, ANewDeviceGoesOnWhereTheLastOneWasLost) {
  ASSERT_TRUE(Audio::OpenInMemory());
  auto* source = Source();
  std::fill_n(source->clip->samples.begin(), 44100 / 2, int16_t{0});
  source->loop = true;
  EXPECT_LT(Heard().x, 100);
  Audio::Close();
  // Time goes on without a device. With the 0.07 seconds mixed before, the loop stands near 2.67,
  // in the loud half of its third round.
  World::RunFrame(2.6);
  ASSERT_TRUE(Audio::OpenInMemory());
  EXPECT_NEAR(Heard().x, kLoudest, 400) << "the second half of the clip";
}

TEST_F(Sounds, TheSameClipIsNotHeardTwiceAtOnce) {
  ASSERT_TRUE(Audio::OpenInMemory());
  auto *first = Source(), *second = Source();
  second->clip = first->clip;
  second->Play();
  // Two equal tones in step would add up to twice this peak.
  EXPECT_NEAR(Heard().x, kLoudest, 400);
  World::RunFrame(0.05);
  auto* later = Source();
  later->clip = first->clip;
  later->Play();
  Heard();
  first->Stop();
  EXPECT_NEAR(Heard().x, kLoudest, 400);
}

TEST_F(Sounds, PlaceAndGroupDecideWhatIsHeard) {
  ASSERT_TRUE(Audio::OpenInMemory());
  auto* ear = (new Node("Ear"))->Add<AudioListener>();
  auto* source = Source({6, 0, 0});
  source->minDistance = 3;
  source->maxDistance = 9;
  source->group = AudioMixerGroup::Find("hit");
  Vector2 flat = Heard();
  EXPECT_GT(flat.x, 3000);
  EXPECT_NEAR(flat.x, flat.y, 50);
  AudioMixerGroup::Find("Sound")->decibels = -20;
  // hit lies below Sound, and 20 decibels less is a tenth of the amplitude.
  EXPECT_NEAR(Heard().x, flat.x / 10, 50);
  AudioMixerGroup::Find("Sound")->decibels = 0;

  source->spatialBlend = 1;
  Vector2 right = Heard();
  EXPECT_TRUE(right.y > 2 * right.x && right.y < flat.y) << right.x << " " << right.y;
  ear->node->SetRotation(Quaternion::Euler(0, 180, 0));
  EXPECT_NEAR(Heard().x, right.y, 50);
  // Now 10 units away, beyond maxDistance.
  ear->node->SetPosition({-4, 0, 0});
  EXPECT_LT(Heard().Length(), 5);
}

TEST_F(Sounds, WhenVoicesRunShortLowNumbersStay) {
  ASSERT_TRUE(Audio::OpenInMemory());
  for (size_t i = 0; i < Audio::kVoices; ++i) Source()->volume = 0.0001f;
  auto* loud = Source();
  // The quiet sources are enough to fill the voices; 200 ranks behind their default priority and
  // 100 ahead of it.
  loud->priority = 200;
  EXPECT_LT(Heard().x, 100);
  loud->priority = 100;
  EXPECT_GT(Heard().x, 3000);
}

}  // namespace
