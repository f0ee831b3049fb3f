#pragma once
// How sounds find their group of the mixer, and how loud the groups are.

#include "engine/audio.h"
#include "engine/world.h"

class AudioMixerManager : public SceneInstance<AudioMixerManager> {
 public:
  Ref<AudioMixerGroup> LoadMixerGroup(const Text& name) const;  // null for an unknown name
  Text GetClipGroup(const Text& name) const;  // name of the group that a clip belongs to; absent for an unknown clip
  void Created() override;
  COMPONENT(AudioMixerManager, Component, myNameList, myMixerList, myClipNameList, myClipGroupList)

 private:
  List<Text> myNameList;
  List<Ref<AudioMixerGroup>> myMixerList;
  List<Text> myClipNameList, myClipGroupList;
};

// Gives the source beside it a group, unless that has one.
class AudioMixerGroupFixer : public Component {
 public:
  void Created() override;
  COMPONENT(AudioMixerGroupFixer, Component, myAudioMixerName)

 private:
  Text myAudioMixerName;
};

// Sets the groups "Music" and "Sound" by the player's settings.
class MyAudioMixer : public SceneInstance<MyAudioMixer> {
 public:
  void UpdateVolume();
  void HandleOnSettingChanged(const Text& key);
  void Created() override;
  void Started() override;
  COMPONENT(MyAudioMixer, Component)
};

class MyAudioClipHolder : public Component {
 public:
  Ref<AudioClip> myClip;
  COMPONENT(MyAudioClipHolder, Component, myClip)
};
