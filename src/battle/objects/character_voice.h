#pragma once
// The face of a character, and its sounds.

#include "battle/objects/my_character.h"

class AudioSource;
class MeshRenderer;
class Texture;
struct AudioClip;

struct Face {
  Text myFaceName, myFaceTexturePath;  // below Bundles/Image/Face
  DESCRIBE(Face, myFaceName, myFaceTexturePath)
};

// Swaps the texture of the face, and blinks. It is for bodies with a painted face, as the training dummy's; the heroes'
// eyes and mouths are bodies of their own, which their animations move and let blink (art/models/poses.py).
class FaceAgent : public Component {
 public:
  static constexpr const char *NormalFace = "normal", *BlinkFace = "blink";
  Text myCurrentFace = NormalFace;
  void ChangeFace(const Text& faceName);  // one that it lacks changes nothing
  bool LoadFaceTexture(const Text& faceName);
  void StartBlink();
  void StopBlink();
  void Created() override;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(FaceAgent, Component, myRenderer, myFaceMaterialIndex, myFaces)

 private:
  Routine Blink();
  Weak<MeshRenderer> myRenderer;
  int32_t myFaceMaterialIndex = 1;
  List<Face> myFaces;
  bool myChangeFaceSupport = false, myNeedBlink = false;
  Text facePropertyName = "_AlbedoMap";
  Map<Text, Ref<Texture>> myFaceDic;
  RoutineSlot myBlinkCocoutine;
};

ENUM(CharacterSoundType, Damage, Attack, Kill, Die, MeSkill, EnemySkill, Idle, MeSkillSmall, EnemySkillSmall)
ENUM(CharacterSoundPriority, Low, Normal, High)

// Plays one sound at a time.
class SoundAgent : public CharacterPart {
 public:
  using Clips = List<Ref<AudioClip>>;
  Weak<AudioSource> myAudioSource;
  Clips myDamageSounds, myAttackSounds, myKillSounds, myDieSounds, myDieCvs, myMeSkillSounds, myEnemySkillSounds,
      myIdleSounds, myMeSmallSkillSounds, myEnemySmallSkillSounds;
  float myMinDuration = 2;  // seconds between two of a kind
  float myVolume = 1;
  bool my2D = false;

  // An index out of range takes any clip of the kind; `force` plays it however recent the last one is.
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
  bool myPreCv = false;  // the last one was a voice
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
