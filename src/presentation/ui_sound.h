#pragma once
// The sounds of the user interface. Two shared players play one clip at a time each: one the clicks, one all else.
//
//   {"name": "WinSound", "UISound": {"myClip": "win"}}   ...   myWinSound->Play();

#include "engine/audio.h"
#include "engine/ui/pointer.h"
#include "engine/world.h"
#include "ui/effects/widget_sound.h"

class SoundPlayer : public Component {
 public:
  Weak<AudioSource> myAudioSource;
  void Stop();
  void UpdateVolume();  // its source is switched off while that is 0
  COMPONENT(SoundPlayer, Component, myAudioSource, myVolume)

 protected:
  void Start(const Ref<AudioClip>& clip, float volume);
  float myVolume = 1;
};

class SoundManager : public SceneInstance<SoundManager, SoundPlayer> {
 public:
  void Play(const Ref<AudioClip>& clip, float volume, bool loop);
  void Created() override;
  COMPONENT(SoundManager, SoundPlayer)
};

class SoundManagerClick : public SceneInstance<SoundManagerClick, SoundPlayer> {
 public:
  void Play(const Ref<AudioClip>& clip, float volume);
  void Created() override;
  COMPONENT(SoundManagerClick, SoundPlayer)
};

// Played by code. If it has a source of its own, the sound is as loud as that says, and repeats if that does. Otherwise
// SoundManager plays it, with myVolume and myLoop.
class UISound : public WidgetSound {
 public:
  Weak<AudioSource> myAudioSource;
  Ref<AudioClip> myClip;
  float myVolume = 1;
  bool myLoop = false;

  void Play() override;
  void Stop() override;
  void Clone(UISound& sound) const;  // gives it its clip and volume
  void Created() override;
  COMPONENT(UISound, WidgetSound, myClip, myVolume, myLoop, Optional, myAudioSource)
};

// The sound of another template.
class UISoundPrefab : public WidgetSound {
 public:
  void Play() override;
  void Stop() override;
  MESSAGES(Play, Stop)
  void Created() override;
  COMPONENT(UISoundPrefab, WidgetSound, myPrefab, Optional, mySound)

 private:
  Weak<Node> myPrefab;
  Weak<UISound> mySound;
};

// ---- sounds that a moment in the life of their widget plays

class EventSound : public Component {
 public:
  Ref<AudioClip> myClip;
  float myVolume = 1;
  COMPONENT(EventSound, Component, myClip, myVolume)

 protected:
  void PlayClick();
  void PlaySound(bool loop);
};

class UIPlaySound : public EventSound, public IClickHandler {
 public:
  void OnPointerClick(PointerEvent& event) override;
  COMPONENT(UIPlaySound, EventSound)
};

// The sound of a button, in place of the usual click. Without a clip the button is silent, as those of a fight are:
// there one hears what they do.
class ButtonSound : public EventSound {
 public:
  void Created() override;
  COMPONENT(ButtonSound, EventSound)
};

class ToggleSound : public EventSound {
 public:
  bool myOnlyPlayWhileOn = true;
  void Created() override;
  COMPONENT(ToggleSound, EventSound, myOnlyPlayWhileOn)
};

class ModelButtonSound : public EventSound {
 public:
  void Created() override;
  COMPONENT(ModelButtonSound, EventSound)
};

class IDropDownSound : public EventSound {
 public:
  void Play();
  void Created() override;
  COMPONENT(IDropDownSound, EventSound)
};

class EnableSound : public EventSound {
 public:
  bool myLoop = false;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(EnableSound, EventSound, myLoop)
};

class DisableSound : public EventSound {
 public:
  void Disabled() override;
  COMPONENT(DisableSound, EventSound)
};

class WindowPopupSound : public EventSound {
 public:
  bool myLoop = false;
  void OnOpen();
  MESSAGES(OnOpen)
  COMPONENT(WindowPopupSound, EventSound, myLoop)
};

// Destroys its node once the source beside it has ended.
class AutoDestroySound : public Component {
 public:
  void Created() override;
  COMPONENT(AutoDestroySound, Component)

 private:
  Routine Watch();
  Weak<AudioSource> mySource;
};
