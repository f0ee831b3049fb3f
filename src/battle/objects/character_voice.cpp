#include "battle/objects/character_voice.h"

#include "battle/actions/action_agent.h"
#include "core/random_utils.h"
#include "engine/audio.h"
#include "engine/register_component.h"
#include "model/game_info.h"

REGISTER_COMPONENT(SoundAgent)
REGISTER_COMPONENT(MoveSoundAgent)

// ---- sounds

static bool Chance(float share) { return RandomUtils::Range(0.f, 1.f) < share; }
static bool VoicesAreOn() { return MeManager::MainGame() && MeManager::MainGame()->Info()->EnableCV; }

void SoundAgent::Created() {
  CharacterPart::Created();
  if (!myAudioSource) myAudioSource = node->GetOrAdd<AudioSource>();
  myAudioSource->spatialBlend = my2D ? 0 : 1;
  if (my2D) return;  // Such a sound is equally loud everywhere.
  // In world units: nearer than the first distance it is at its loudest, and from the second on nobody hears it.
  myAudioSource->rolloff = AudioRolloff::Linear;
  myAudioSource->minDistance = 3;
  myAudioSource->maxDistance = 8.5f;
}

const SoundAgent::Clips* SoundAgent::ClipsOf(CharacterSoundType type) const {
  // in the order of CharacterSoundType
  const Clips* clips[] = {&myDamageSounds, &myAttackSounds,       &myKillSounds,
                          &myDieSounds,    &myMeSkillSounds,      &myEnemySkillSounds,
                          &myIdleSounds,   &myMeSmallSkillSounds, &myEnemySmallSkillSounds};
  return static_cast<size_t>(type) < std::size(clips) ? clips[static_cast<size_t>(type)] : nullptr;
}

void SoundAgent::PlaySound(CharacterSoundType type, int32_t index, bool force, CharacterSoundPriority priority) {
  using enum CharacterSoundType;
  // Now and then an attack is shouted like a kill (`index` then counts in those clips), and most small skills are cast
  // in silence.
  if (type == Attack && !myKillSounds.empty() && VoicesAreOn() && Chance(0.2f)) type = Kill;
  if ((type == MeSkillSmall || type == EnemySkillSmall) && Chance(0.7f)) return;
  // The same type isn't heard twice within a short time, and nothing cuts short what is more important.
  if (!force && type == myPreSoundType && FrameTime::now - myPrePlayTime < myMinDuration) return;
  if (myAudioSource->IsPlaying() && (priority < myPriority || (priority == myPriority && myPreCv))) return;

  auto* clips = ClipsOf(type);
  if (!clips) return LogUtils::Error("Unsupported CharacterSoundType: {}", static_cast<int32_t>(type));
  bool own = myCharacter && myCharacter == MeManager::MainCharacter();
  bool lastWords = type == Die && !myDieCvs.empty() && VoicesAreOn() && Chance(own ? 0.5f : 0.2f);
  if (lastWords) clips = &myDieCvs;
  if (clips->empty()) return;

  // Words aren't cut short by other sounds of the same priority. Only these three types have sounds without words.
  myPreCv = lastWords || (type != Damage && type != Attack && type != Die);
  myPrePlayTime = FrameTime::now;
  myPreSoundType = type;
  myPriority = priority;
  int32_t chosen = clips->HasIndex(index) ? index : RandomUtils::Below(clips->Count());
  constexpr float kOthersVolume = 0.7f;  // a share of the usual one, so that the player hears his own character best
  Play((*clips)[chosen], own ? myVolume : myVolume * kOthersVolume);
}

// Plays a clip that an effect brings. The type, time and voice that are noted stay those of the last sound that was
// chosen by its type.
void SoundAgent::PlaySound(const Ref<AudioClip>& clip, CharacterSoundPriority priority) {
  if (myAudioSource->IsPlaying() && priority < myPriority) return;
  myPriority = priority;
  Play(clip, myVolume);
}

void SoundAgent::Play(const Ref<AudioClip>& clip, float volume) {
  myAudioSource->clip = clip;
  myAudioSource->volume = volume;
  myAudioSource->Play();
}

// ---- idle talk

bool MoveSoundAgent::IsMove(BaseAction& action) {
  using enum MyActionType;
  return action.myType() == Move || action.myType() == NavMove || action.myType() == Roll;
}

// Whether the character may still chat while this goes on.
bool MoveSoundAgent::IsIdle(BaseAction& action) {
  using enum MyActionType;
  static const List<MyActionType> calm = {ArmWeapon, SpareWeapon, SuperArmor, Invincible, Status, Turn};
  return IsMove(action) || calm.contains(action.myType());
}

bool MoveSoundAgent::IsMoving() const {
  return std::ranges::any_of(myCharacter->myActionAgent->Actions(), [](auto& action) { return IsMove(*action); });
}

int32_t MoveSoundAgent::CalcNotIdleCount() const {
  auto& actions = myCharacter->myActionAgent->Actions();
  return static_cast<int32_t>(std::ranges::count_if(actions, [](auto& action) { return !IsIdle(*action); }));
}

// Only the player's own character chats, in matches with voices.
void MoveSoundAgent::Started() {
  if (!myCharacter || !myCharacter->mySoundAgent || myCharacter != MeManager::MainCharacter() || !VoicesAreOn()) return;
  myCharacter->myActionAgent->OnActionStart.Add(this, &MoveSoundAgent::MyActionAgent_OnActionStart);
  myCharacter->myActionAgent->OnActionEnd.Add(this, &MoveSoundAgent::MyActionAgent_OnActionEnd);
  myNotIdleCount = CalcNotIdleCount();
}

// A character who is busy doesn't chat.
void MoveSoundAgent::MyActionAgent_OnActionStart(Node* obj, BaseAction& action) {
  if (action.IsEnd() || IsIdle(action)) return;
  if (myNotIdleCount == 0) StopRoutines();  // This ends DelayTalk.
  ++myNotIdleCount;
}

// With the end of the last thing that kept him busy, the character begins to chat again.
void MoveSoundAgent::MyActionAgent_OnActionEnd(Node* obj, BaseAction& action, bool isBreak) {
  if (myNotIdleCount < 1 || IsIdle(action)) return;
  --myNotIdleCount;
  if (myNotIdleCount == 0) Run(DelayTalk());
}

// Waits some seconds, again and again, until the character walks and hasn't spoken lately. Then he says something, and
// no more until he has been busy with something else.
Routine MoveSoundAgent::DelayTalk() {
  do co_await Seconds(RandomUtils::Range(myMinTime, myMaxTime));
  while (!IsMoving() || FrameTime::now - myLastSpeekTime <= myMinInterval);
  myCharacter->mySoundAgent->PlaySound(CharacterSoundType::Idle, /*index=*/-1, /*force=*/false,
                                       CharacterSoundPriority::Normal);
  myLastSpeekTime = FrameTime::now;
}
