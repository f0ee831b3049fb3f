// Kinds that play the AudioSource of their node, or let a character speak. An effect's source, which is always there
// when the effect starts, is another thing: the object on which the effect runs.
// KeepRunningIf ends the effect unless its condition holds, and returns whether it does.

#include "battle/actions/action_agent.h"
#include "battle/match/follow_camera.h"
#include "battle/objects/character_voice.h"
#include "battle/triggers/trigger_kit.h"
#include "core/random_utils.h"
#include "lobby/ui_models.h"
#include "presentation/audio_mixer.h"

// The base of kinds with a sound. A sound that doesn't loop ends the effect when it is over.
struct SoundBase : BaseTrigger {
  Weak<AudioSource> myAudioSource;
  void SetUp(Text group);  // group of the mixer; empty: the one that the clip belongs to
  void Play();
  Routine OnDestroyWhenPlayOver();
  void OnTriggerEnd() override;
  COMPONENT(SoundBase, BaseTrigger)
};
REGISTER_COMPONENT(SoundBase)

// Prepares the AudioSource beside this trigger.
void SoundBase::SetUp(Text group) {
  myAudioSource = node->Get<AudioSource>();
  if (!myAudioSource) return;
  myAudioSource->playOnEnable = false;
  auto mixer = AudioMixerManager::Instance();
  if (mixer && group.empty() && myAudioSource->clip) group = mixer->GetClipGroup(myAudioSource->clip->name);
  if (mixer && !group.empty()) myAudioSource->group = mixer->LoadMixerGroup(group);
}

void SoundBase::Play() {
  if (myAudioSource->IsEnabled()) myAudioSource->Play();
  if (!myAudioSource->loop) Run(OnDestroyWhenPlayOver());
}

// Ends the effect soon after its sound is over. It need not be at once, so this only looks now and then.
Routine SoundBase::OnDestroyWhenPlayOver() {
  co_await Seconds(1);
  while (myAudioSource->IsPlaying()) co_await Seconds(0.5);
  EndAndDestroy();
}

void SoundBase::OnTriggerEnd() {
  if (myAudioSource) myAudioSource->Stop();
}

// Plays a sound that is as loud everywhere.
struct SoundTrigger2d : SoundBase {
  void Created() override;
  void OnTriggerStart() override;
  COMPONENT(SoundTrigger2d, SoundBase)
};
REGISTER_COMPONENT(SoundTrigger2d)

void SoundTrigger2d::Created() {
  SetUp({});
  if (myAudioSource) myAudioSource->spatialBlend = 0;
}

void SoundTrigger2d::OnTriggerStart() {
  if (KeepRunningIf(myAudioSource && myAudioSource->clip)) Play();
}

// Plays a sound at the place of the effect. If it can't be heard from there, the effect ends at once.
struct SoundTrigger : SoundBase {
  static constexpr float MIN_DIST = 3;
  static constexpr float MAX_DIST = 8.5f;
  List<int32_t> myWeights;
  List<Ref<AudioClip>> myClips;  // one of these is played in place of the AudioSource's own clip
  Text myAudioMixerGroupName;
  bool myUseDefault3DSetting = true;
  bool myForcePlay = false;     // plays the sound however far away it is
  bool myIgnoreRepeat = false;  // held back if the same sound has just played, as all sounds of the group "hit" are
  float myOthersVolume = 1;     // how much of it is heard when the player has no part in it
  int32_t myAuthoredPriority = 0;
  float myAuthoredPitch = 1, myAuthoredVolume = 1;
  void Created() override;
  void OnTriggerStart() override;
  void Attach_OnPositionSet();
  bool IsOfGroup(std::string_view name) const { return myAudioSource->group && myAudioSource->group->name == name; }
  bool IsMine() const;  // whether the player's own character does it, or has it done to him
  int32_t Priority(float dist) const;
  COMPONENT(SoundTrigger, SoundBase, myWeights, myClips, myAudioMixerGroupName, myUseDefault3DSetting, myForcePlay,
            myIgnoreRepeat, myOthersVolume)
};
REGISTER_COMPONENT(SoundTrigger)

// Keeps what the template says, as each run of the effect changes the AudioSource.
void SoundTrigger::Created() {
  SetUp(myAudioMixerGroupName);
  if (!myAudioSource) return;
  myAuthoredPriority = myAudioSource->priority;
  myAuthoredPitch = myAudioSource->pitch;
  myAuthoredVolume = myAudioSource->volume;
  if (!myUseDefault3DSetting) return;
  myAudioSource->spatialBlend = 1;
  myAudioSource->rolloff = AudioRolloff::Linear;
  myAudioSource->minDistance = MIN_DIST;
  myAudioSource->maxDistance = MAX_DIST;
}

void SoundTrigger::OnTriggerStart() {
  if (!KeepRunningIf(myAudioSource && (myAudioSource->clip || !myClips.empty()))) return;
  if (!myClips.empty()) {
    int index = myWeights.empty() ? RandomUtils::Range(0, myClips.Count())
                                  : WeightRandomSelector(myWeights).SelectIndexByWeight();
    myAudioSource->clip = myClips[static_cast<size_t>(index)];
  }
  // Whether and how loud it is heard depends on where it is. Without a place it isn't played.
  if (node->Get<PositionTrigger>()) return PositionTrigger::WhenPlaced(this, &SoundTrigger::Attach_OnPositionSet);
  LogUtils::Info("SoundTrigger without positionTrigger, skill:{}", std::max(0, myParentClassID()));
  EndAndDestroy();
}

// The effect has its place, so the sound starts, unless it is too far away or the same one has just been heard.
void SoundTrigger::Attach_OnPositionSet() {
  auto listener = MyAudioListener::Instance();
  float dist = listener ? Vector3::Distance(listener->node->Position(), node->Position()) : 0;
  if (!KeepRunningIf(myForcePlay || dist <= myAudioSource->maxDistance)) return;
  if (myIgnoreRepeat || IsOfGroup("hit")) {
    // The manager remembers this sound as the last one if it may play.
    bool mayPlay = TriggerManager::Instance()->NotifyHitSoundTrigger(Info().myPrefab, dist);
    if (!KeepRunningIf(mayPlay)) return;
  }
  myAudioSource->priority = Priority(dist);
  myAudioSource->volume = myAuthoredVolume * (MeManager::MainCharacter() && !IsMine() ? myOthersVolume : 1);
  // What is heard again and again sounds a little different each time.
  if (!myAudioSource->loop) myAudioSource->pitch = myAuthoredPitch * RandomUtils::Range(0.94f, 1.06f);
  Play();
}

// Whether the player's character has caused what is heard, or is its target. Often the sound is the effect of an
// effect, and only the first one knows that.
bool SoundTrigger::IsMine() const {
  auto me = MeManager::MainCharacter();
  if (!me) return false;
  for (const BaseTrigger* cause = this; cause; cause = cause->myParentTrigger().get())
    if (cause->mySourceCharacter() == me || cause->myTargetCharacter() == me || cause->myParentAttacker() == me->node)
      return true;
  return false;
}

// When too many sounds play at once, those with the lowest numbers are heard, and of equal ones the loudest. Sounds
// that are far away or that the player has no part in get lower numbers: otherwise the loud ones around him would
// always silence them, and he wouldn't hear what goes on elsewhere. The numbers only weigh the reasons against each
// other.
int32_t SoundTrigger::Priority(float dist) const {
  auto& source = *myAudioSource;
  auto me = MeManager::MainCharacter();
  int32_t priority = myAuthoredPriority;
  if (!me || (mySourceCharacter() != me && myTargetCharacter() != me)) priority -= 20;
  if (source.spatialBlend > 0 && dist > source.minDistance && source.maxDistance > source.minDistance)
    priority -= ClampTo<int16_t>((dist - source.minDistance) * 30 / (source.maxDistance - source.minDistance));
  if (!source.loop) priority -= 10;
  if (source.group && !IsOfGroup("boom")) priority -= IsOfGroup("hit") ? 30 : 20;
  return std::max(0, priority);
}

// The faster the source spins, the higher the sound.
struct SoundSpeedByRotateTrigger : BaseTrigger {
  float myBaseSpeed = 0;  // degrees per second at which the sound has its own pitch
  struct {
    Weak<AudioSource> source;
    float prePitch = 1, speed = 0;
  } run;
  void OnTriggerStart() override;
  void EachFrame() override;
  void OnTriggerEnd() override;
  TRIGGER(SoundSpeedByRotateTrigger, BaseTrigger, myBaseSpeed)
};
REGISTER_COMPONENT(SoundSpeedByRotateTrigger)

void SoundSpeedByRotateTrigger::OnTriggerStart() {
  if (auto source = node->Get<AudioSource>(); KeepRunningIf(mySourceCharacter() && source))
    run = {source, source->pitch};
}

void SoundSpeedByRotateTrigger::EachFrame() {
  if (!run.source || !mySourceCharacter() || myBaseSpeed == 0) return;
  float speed = TriggerKit::RotateSpeed(*mySourceCharacter()->myActionAgent);
  if (run.speed != speed) {  // Until the source spins for the first time, the sound keeps its own pitch.
    run.speed = speed;
    run.source->pitch = speed / myBaseSpeed;
  }
}

void SoundSpeedByRotateTrigger::OnTriggerEnd() {
  if (run.source) run.source->pitch = run.prePitch;
}

// ---- voices

// Lets the source speak one of his sounds of a type.
struct CharacterSoundTrigger : BaseTrigger {
  CharacterSoundType mySoundType = CharacterSoundType::Damage;
  int32_t mySoundIndex = -1;  // index among the sounds of that type; -1: any
  float myPrecent = 1;        // chance that the sound plays, as a share
  bool myForce = false;
  CharacterSoundPriority myPriority = CharacterSoundPriority::Normal;
  void OnTriggerStart() override;
  COMPONENT(CharacterSoundTrigger, BaseTrigger, mySoundType, mySoundIndex, myPrecent, myForce, myPriority)
};
REGISTER_COMPONENT(CharacterSoundTrigger)

void CharacterSoundTrigger::OnTriggerStart() {
  auto voice = mySourceCharacter() ? mySourceCharacter()->mySoundAgent : nullptr;
  if (voice && RandomUtils::Range(0.f, 1.f) <= myPrecent)
    voice->PlaySound(mySoundType, mySoundIndex, myForce, myPriority);
  EndAndDestroy();
}

// Plays a clip by the source's voice, also in the lobby.
struct CharacterSoundIndTrigger : BaseTrigger {
  Ref<AudioClip> myClip;
  float myPrecent = 1;  // chance that the clip plays, as a share
  CharacterSoundPriority myPriority = CharacterSoundPriority::Normal;
  void OnTriggerStart() override;
  COMPONENT(CharacterSoundIndTrigger, BaseTrigger, myClip, myPrecent, myPriority)
};
REGISTER_COMPONENT(CharacterSoundIndTrigger)

void CharacterSoundIndTrigger::OnTriggerStart() {
  auto model = mySource()->Get<UIModel>();
  auto* voice = model ? model->mySoundAgent.get() : nullptr;
  if (mySourceCharacter()) voice = mySourceCharacter()->mySoundAgent.get();
  if (voice && RandomUtils::Range(0.f, 1.f) <= myPrecent) voice->PlaySound(myClip, myPriority);
  EndAndDestroy();
}
