#pragma once
// What a character says and shouts.

#include "battle/objects/my_character.h"

class AudioSource;
struct AudioClip;

ENUM(CharacterSoundType, Damage, Attack, Kill, Die, MeSkill, EnemySkill, Idle, MeSkillSmall, EnemySkillSmall)
ENUM(CharacterSoundPriority, Low, Normal, High)

// Plays one sound at a time.
class SoundAgent : public CharacterPart {
 public:
  using Clips = List<Ref<AudioClip>>;
  Weak<AudioSource> myAudioSource;
  Clips myDamageSounds, myAttackSounds, myKillSounds, myDieSounds, myDieCvs, myMeSkillSounds, myEnemySkillSounds,
      myIdleSounds, myMeSmallSkillSounds, myEnemySmallSkillSounds;
  float myMinDuration = 2;  // seconds between two sounds of the same type
  float myVolume = 1;
  bool my2D = false;

  // Both play nothing while a stronger sound is heard. An index out of range stands for any clip of the type. A type
  // isn't repeated within myMinDuration, unless `force` is set.
  void PlaySound(CharacterSoundType type, int32_t index, bool force, CharacterSoundPriority priority);
  void PlaySound(const Ref<AudioClip>& clip, CharacterSoundPriority priority);
  void Created() override;
  COMPONENT(SoundAgent, CharacterPart, myDamageSounds, myAttackSounds, myKillSounds, myDieSounds, myDieCvs,
            myMeSkillSounds, myEnemySkillSounds, myIdleSounds, myMeSmallSkillSounds, myEnemySmallSkillSounds,
            myMinDuration, myVolume, my2D, Optional, myAudioSource)

 private:
  const Clips* ClipsOf(CharacterSoundType type) const;
  void Play(const Ref<AudioClip>& clip, float volume);
  double myPrePlayTime = -1e9;
  CharacterSoundType myPreSoundType{};
  CharacterSoundPriority myPriority{};
  bool myPreCv = false;  // the last sound was a voice
};

// Lets the player's own character say something now and then while it only walks about.
class MoveSoundAgent : public CharacterPart {
 public:
  static inline float myMinTime = 5, myMaxTime = 15, myMinInterval = 30;
  static bool IsIdle(BaseAction& action);
  static bool IsMove(BaseAction& action);
  bool IsMoving() const;
  int32_t CalcNotIdleCount() const;
  void Started() override;
  COMPONENT(MoveSoundAgent, CharacterPart)

 private:
  void MyActionAgent_OnActionStart(Node* obj, BaseAction& action);
  void MyActionAgent_OnActionEnd(Node* obj, BaseAction& action, bool isBreak);
  Routine DelayTalk();
  int32_t myNotIdleCount = 0;
  double myLastSpeekTime = 0;
};
