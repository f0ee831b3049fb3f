#pragma once
// Music: one track at a time, the old one fading out before the new one fades in. A screen asks for its own with
//
//   "Bgm": {"myClip": "lobby"}

#include "core/callback.h"
#include "engine/audio.h"
#include "engine/world.h"

class BgmManager : public SceneInstance<BgmManager> {
 public:
  // With `def` the clip becomes the screen's own track, which returns after other music. Times are in seconds.
  void Play(const Ref<AudioClip>& clip, float volume, float fadeoutTime, float fadeinTime, bool loop,
            const Ref<AudioMixerGroup>& group, bool def);
  void ResumeDef();
  void Resume(float fadeinTime);  // plays the last track again, from its beginning
  void Fadeout(float time, Callback<void()> callback = {});
  void Fadein(float time);
  void UpdateVolume();

  void Created() override;
  COMPONENT(BgmManager, Component)

 private:
  struct Track {
    Ref<AudioClip> clip;
    float volume = 0, fadeoutTime = 0, fadeinTime = 0;
    bool loop = false;
    Ref<AudioMixerGroup> group;
  };
  void StartTarget();
  Routine Fade(float from, float to, float time, Callback<void()> callback);

  Weak<AudioSource> myAudioSource;
  Ref<AudioMixerGroup> myOriginGroup;
  float myVolume = 1, myFadeValue = 0;
  Track myTarget, myDef;
  RoutineSlot myFade;
};

// Plays while it is shown; without a clip it asks for silence.
class Bgm : public Component {
 public:
  Ref<AudioClip> myClip;
  float myVolume = 1, myFadeoutTime = 0.5f, myFadeinTime = 1;
  bool myPlayOnStart = true, myLoop = true;
  Ref<AudioMixerGroup> myGroup;
  bool myResumeOnEnd = false;  // music that lasts only for a while; the screen's own track follows

  void Play();
  void Enabled() override;
  void Disabled() override;
  COMPONENT(Bgm, Component, myClip, myVolume, myFadeoutTime, myFadeinTime, myPlayOnStart, myLoop, myGroup,
            myResumeOnEnd)
};

// Plays one of its tracks, chosen by chance.
class BgmList : public Component {
 public:
  void Play();
  void GetClip(Ref<AudioClip>& clip, float& volume) const;
  Routine NextBgm();
  void Started() override;
  void Destroyed() override;
  COMPONENT(BgmList, Component, myClips, myVolumes, myFadeoutTime, myFadeinTime, myLoop, myMinInterval, myMaxInterval,
            myGroup, myResumeOnEnd)

 private:
  List<Ref<AudioClip>> myClips;
  List<float> myVolumes;
  float myFadeoutTime = 0.5f, myFadeinTime = 1;
  bool myLoop = true;
  float myMinInterval = 0, myMaxInterval = 0;
  Ref<AudioMixerGroup> myGroup;
  bool myResumeOnEnd = false;
};

// Plays its track when the button of the same node is clicked.
class ButtonBgm : public Component {
 public:
  void HandleOnClick();
  void Created() override;
  COMPONENT(ButtonBgm, Component, myClip, myVolume, myGroup, myDef)

 private:
  Ref<AudioClip> myClip;
  float myVolume = 1;
  Ref<AudioMixerGroup> myGroup;
  bool myDef = true;
};

// Plays its track when code calls Play. Without one it plays that of the scene, which stands on its node "Music".
class UIBgm : public Component {
 public:
  void Play();
  COMPONENT(UIBgm, Component, myClip, myVolume, myFadeoutTime, myFadeinTime, myLoop, myGroup, myDef)

 private:
  Ref<AudioClip> myClip;
  float myVolume = 1, myFadeoutTime = 0, myFadeinTime = 0;
  bool myLoop = false;
  Ref<AudioMixerGroup> myGroup;
  bool myDef = true;
};
