#include "presentation/bgm.h"

#include "core/random_utils.h"
#include "engine/register_component.h"
#include "engine/ui/buttons.h"

REGISTER_COMPONENT(BgmManager)
REGISTER_COMPONENT(Bgm)
REGISTER_COMPONENT(BgmList)
REGISTER_COMPONENT(ButtonBgm)
REGISTER_COMPONENT(UIBgm)

void BgmManager::Created() {
  SetInstance();
  myAudioSource = node->Get<AudioSource>();
  myOriginGroup = myAudioSource->group;
}

void BgmManager::Play(const Ref<AudioClip>& clip, float volume, float fadeoutTime, float fadeinTime, bool loop,
                      const Ref<AudioMixerGroup>& group, bool def) {
  myTarget = {clip, volume, fadeoutTime, fadeinTime, loop, group};
  if (def) myDef = myTarget;
  if (fadeoutTime == 0 || myFadeValue == 0) return StartTarget();  // Nothing is heard that could fade out.
  Fadeout(fadeoutTime, {this, &BgmManager::StartTarget});
}

void BgmManager::ResumeDef() {
  Play(myDef.clip, myDef.volume, myDef.fadeoutTime, myDef.fadeinTime, myDef.loop, myDef.group, /*def=*/false);
}

void BgmManager::Resume(float fadeinTime) {
  myTarget.fadeinTime = fadeinTime;
  StartTarget();
}

void BgmManager::StartTarget() {
  myAudioSource->clip = myTarget.clip;
  myAudioSource->loop = myTarget.loop;
  myAudioSource->group = myTarget.group ? myTarget.group : myOriginGroup;
  myVolume = myTarget.volume;
  Fadein(myTarget.fadeinTime);
  myAudioSource->Play();
}

void BgmManager::Fadeout(float time, Callback<void()> callback) {
  // `time` is for the full volume. What is quieter already takes less.
  Run(myFade, Fade(myFadeValue, 0, myFadeValue * time, std::move(callback)));
}
void BgmManager::Fadein(float time) { Run(myFade, Fade(/*from=*/0, /*to=*/1, time, /*callback=*/{})); }
void BgmManager::UpdateVolume() { myAudioSource->volume = myVolume * myFadeValue; }

Routine BgmManager::Fade(float from, float to, float time, Callback<void()> callback) {
  for (float gone = FrameTime::delta;; gone += FrameTime::delta) {
    myFadeValue = gone < time ? std::lerp(from, to, gone / time) : to;
    UpdateVolume();
    co_await NextFrame();  // The last volume is heard for a frame, too, before `callback` may start another track.
    if (gone >= time) break;
  }
  callback();
}

// ---- who asks for music

static void PlayScreensOwnTrack() {
  if (auto player = BgmManager::Instance()) player->ResumeDef();
}

void Bgm::Enabled() {
  if (myPlayOnStart) Play();
}
void Bgm::Disabled() {
  if (myResumeOnEnd) PlayScreensOwnTrack();
}

void Bgm::Play() {
  auto player = BgmManager::Instance();
  if (!player) return;
  if (!myClip) return player->Fadeout(myFadeoutTime);
  // Either the music from before comes back afterwards (`myResumeOnEnd`), or this becomes the screen's own.
  player->Play(myClip, myVolume, myFadeoutTime, myFadeinTime, myLoop, myGroup, /*def=*/!myResumeOnEnd);
}

void BgmList::Started() { Play(); }
void BgmList::Destroyed() {
  if (myResumeOnEnd) PlayScreensOwnTrack();
}

void BgmList::GetClip(Ref<AudioClip>& clip, float& volume) const {
  auto index = static_cast<size_t>(RandomUtils::Below(myClips.Count()));
  clip = index < myClips.size() ? myClips[index] : nullptr;
  volume = index < myVolumes.size() ? myVolumes[index] : 1;
}

void BgmList::Play() {
  auto player = BgmManager::Instance();
  if (!player) return;
  Ref<AudioClip> clip;  // null, which plays silence, if the template lists none
  float volume = 1;
  GetClip(clip, volume);
  // As with Bgm: without `myResumeOnEnd` the track becomes the screen's own.
  player->Play(clip, volume, myFadeoutTime, myFadeinTime, myLoop, myGroup, /*def=*/!myResumeOnEnd);
}

// For scripts: nothing else starts it.
Routine BgmList::NextBgm() {
  co_await Seconds(RandomUtils::Range(myMinInterval, myMaxInterval));
  Play();
}

void ButtonBgm::Created() {
  if (auto button = node->Get<Button>()) button->OnClick.Add(this, &ButtonBgm::HandleOnClick);
}

void ButtonBgm::HandleOnClick() {
  if (auto player = BgmManager::Instance())
    player->Play(myClip, myVolume, /*fadeoutTime=*/0, /*fadeinTime=*/0, /*loop=*/false, myGroup, myDef);
}

void UIBgm::Play() {
  auto clip = myClip;
  if (!clip) {
    if (Ptr<Node> music = World::Find("Music")) clip = music->Get<Bgm>()->myClip;
  }
  if (auto player = BgmManager::Instance())
    player->Play(clip, myVolume, myFadeoutTime, myFadeinTime, myLoop, myGroup, myDef);
}
