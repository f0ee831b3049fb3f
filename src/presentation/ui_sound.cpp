#include "presentation/ui_sound.h"

#include "engine/register_component.h"
#include "engine/ui/clicks.h"
#include "ui/controls/choice_fields.h"
#include "ui/controls/press_buttons.h"

REGISTER_COMPONENT(SoundPlayer)
REGISTER_COMPONENT(SoundManager)
REGISTER_COMPONENT(SoundManagerClick)
REGISTER_COMPONENT(UISound)
REGISTER_COMPONENT(UISoundPrefab)
REGISTER_COMPONENT(EventSound)
REGISTER_COMPONENT(UIPlaySound)
REGISTER_COMPONENT(ButtonSound)
REGISTER_COMPONENT(ToggleSound)
REGISTER_COMPONENT(ModelButtonSound)
REGISTER_COMPONENT(IDropDownSound)
REGISTER_COMPONENT(EnableSound)
REGISTER_COMPONENT(DisableSound)
REGISTER_COMPONENT(WindowPopupSound)
REGISTER_COMPONENT(AutoDestroySound)

// ---- the players

void SoundPlayer::Start(const Ref<AudioClip>& clip, float volume) {
  myVolume = volume;
  UpdateVolume();
  myAudioSource->clip = clip;
  myAudioSource->Play();
}

void SoundPlayer::Stop() {
  myVolume = 0;
  UpdateVolume();
}

void SoundPlayer::UpdateVolume() {
  myAudioSource->volume = myVolume;
  myAudioSource->SetEnabled(myVolume > 0);
}

void SoundManager::Created() { SetInstance(); }
void SoundManager::Play(const Ref<AudioClip>& clip, float volume, bool loop) {
  if (!clip) return;
  Start(clip, volume);
  myAudioSource->loop = loop;
}

void SoundManagerClick::Created() { SetInstance(); }
void SoundManagerClick::Play(const Ref<AudioClip>& clip, float volume) {
  if (clip) Start(clip, volume);
}

// Beside the player of clicks: what buttons and toggles sound like that have no sound of their own. A UIPlaySound or
// IDropDownSound needn't be asked for: it plays after this one, and so cuts it off.
class PlainClickSounds : public Component {
 public:
  void Created() override { Clicks::OnAnyClick.Add(this, &PlainClickSounds::Sound); }
  COMPONENT(PlainClickSounds, Component, myButton, myCloseButton, myToggle, myVolume)

 private:
  void Sound(Node& clicked) {
    auto widget = clicked.Get<Selectable>();
    if (!widget || !widget->IsInteractable() || clicked.Get<ButtonSound>() || clicked.Get<ToggleSound>()) return;
    bool closes = clicked.name.starts_with("Close") || clicked.name.starts_with("Back");
    auto& button = closes ? myCloseButton : myButton;
    SoundManagerClick::Instance()->Play(clicked.Get<Button>() ? button : myToggle, myVolume);
  }
  Ref<AudioClip> myButton, myCloseButton, myToggle;
  float myVolume = 1;
};
REGISTER_COMPONENT(PlainClickSounds)

// ---- played by code

void UISound::Created() {
  if (!myAudioSource) return;
  myAudioSource->playOnEnable = false;
  myAudioSource->spatialBlend = 0;  // It sounds the same wherever the ear is.
}

void UISound::Play() {
  if (myAudioSource) {
    if (myClip) myAudioSource->clip = myClip;
    myAudioSource->Play();
  } else if (auto player = SoundManager::Instance()) {
    player->Play(myClip, myVolume, myLoop);
  }
}

void UISound::Stop() {
  if (myAudioSource)
    myAudioSource->Stop();
  else if (auto player = SoundManager::Instance())
    player->Stop();
}

void UISound::Clone(UISound& sound) const {
  sound.myClip = myClip;
  sound.myVolume = myVolume;
}

void UISoundPrefab::Created() {
  auto shared = myPrefab ? myPrefab->Get<UISound>() : nullptr;
  if (!shared) return;
  mySound = node->Add<UISound>();
  shared->Clone(*mySound);  // mySound gets the clip and volume of the shared one.
}
void UISoundPrefab::Play() {
  if (mySound) mySound->Play();
}
void UISoundPrefab::Stop() {
  if (mySound) mySound->Stop();
}

// ---- played by their widgets

void EventSound::PlayClick() {
  if (auto player = SoundManagerClick::Instance()) player->Play(myClip, myVolume);
}
void EventSound::PlaySound(bool loop) {
  if (auto player = SoundManager::Instance()) player->Play(myClip, myVolume, loop);
}

void UIPlaySound::OnPointerClick(PointerEvent&) { PlayClick(); }

void ButtonSound::Created() {
  if (auto button = node->Get<Button>()) button->OnClick.Add(this, [this] { PlayClick(); });
}

void ToggleSound::Created() {
  if (auto toggle = node->Get<Toggle>()) {
    toggle->OnValueChanged.Add(this, [this](bool on) {
      if (on || !myOnlyPlayWhileOn) PlayClick();
    });
  }
}

void ModelButtonSound::Created() {
  if (auto button = node->Get<ModelButton>()) button->OnClick.Add(this, [this] { PlayClick(); });
}

void IDropDownSound::Play() { PlayClick(); }
void IDropDownSound::Created() {
  if (auto list = node->Get<IDropDown>())
    for (auto* event : {&list->OnClick, &list->OnSelected}) event->Add(this, &IDropDownSound::Play);
}

// An object that is hidden again at once makes no sound.
void EnableSound::Enabled() {
  After(0, [this] { PlaySound(myLoop); });
}
void EnableSound::Disabled() {
  if (auto player = SoundManager::Instance(); myLoop && player && player->myAudioSource->clip == myClip) player->Stop();
}

void DisableSound::Disabled() { PlaySound(/*loop=*/false); }

// A window that is closed again at once makes no sound.
void WindowPopupSound::OnOpen() {
  After(0.1, [this] { PlaySound(myLoop); });
}

void AutoDestroySound::Created() {
  mySource = node->Get<AudioSource>();
  if (mySource->loop) return LogUtils::Error("循环的音效无法自动销毁");  // "A looped sound never ends."
  Run(Watch());
}

// Looks only now and then, as it doesn't matter when exactly the node goes. The first look comes later than the others,
// so that a sound which begins a little late isn't taken for one that has ended.
Routine AutoDestroySound::Watch() {
  constexpr double kFirstLook = 1;  // seconds
  constexpr double kNextLook = 0.5;
  co_await Seconds(kFirstLook);
  while (mySource->IsPlaying()) co_await Seconds(kNextLook);
  node->Destroy();
}
