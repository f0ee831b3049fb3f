#include "presentation/audio_mixer.h"

#include "device/setting_manager.h"
#include "engine/register_component.h"

REGISTER_COMPONENT(AudioMixerManager)
REGISTER_COMPONENT(AudioMixerGroupFixer)
REGISTER_COMPONENT(MyAudioMixer)
REGISTER_COMPONENT(MyAudioClipHolder)

// The entry of `values` with the index that `name` has in `names`; a default value without it.
template <class T>
static T Beside(const List<Text>& names, const List<T>& values, const Text& name) {
  auto found = std::ranges::find(names, name);
  return found == names.end() ? T() : values[static_cast<size_t>(found - names.begin())];
}

void AudioMixerManager::Created() { SetInstance(); }
Ref<AudioMixerGroup> AudioMixerManager::LoadMixerGroup(const Text& name) const {
  return Beside(myNameList, myMixerList, name);
}
Text AudioMixerManager::GetClipGroup(const Text& name) const { return Beside(myClipNameList, myClipGroupList, name); }

void AudioMixerGroupFixer::Created() {
  auto source = node->Get<AudioSource>();
  if (!source || source->group) return;
  auto known = AudioMixerManager::Instance();  // null if it stands in the same scene and isn't created yet
  if (auto groups = known ? known.get() : World::FindComponent<AudioMixerManager>())
    source->group = groups->LoadMixerGroup(myAudioMixerName);
}

void MyAudioMixer::Created() { SetInstance(); }

void MyAudioMixer::Started() {
  UpdateVolume();
  SettingManager::OnSettingChanged.Add(this, &MyAudioMixer::HandleOnSettingChanged);
}

void MyAudioMixer::HandleOnSettingChanged(const Text& key) {
  if (key == SettingManager::SOUND || key == SettingManager::MUSIC) UpdateVolume();
}

void MyAudioMixer::UpdateVolume() {
  // The natural logarithm makes low settings quieter than that of base 10 would. At -80 decibels nothing is heard.
  auto decibels = [](float volume) { return volume > 0.001f ? 20 * std::log(std::min(volume, 1.f)) : -80; };
  AudioMixerGroup::Find("Music")->decibels = decibels(SettingManager::Music());
  AudioMixerGroup::Find("Sound")->decibels = decibels(SettingManager::Sound());
}
