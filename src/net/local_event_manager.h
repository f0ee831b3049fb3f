#pragma once
#include "core/callback.h"
#include "core/containers.h"
#include "core/event.h"
#include "core/vector.h"
#include "engine/world.h"

class MyCharacter;
class SkillScenario;
struct Sprite;
enum class VoiceMsgType : int32_t;

// The events of the match scene. They end with the scene, and so do their listeners. Outside of a match there is no
// such object:
//
//   if (auto events = LocalEventManager::Instance()) events->OnKill(dead, killer);
class LocalEventManager : public SceneInstance<LocalEventManager> {
 public:
  void Created() override;

  Event<SkillScenario*, const Vector3&> OnSkillAimUpdate;        // the skill, its new aim point
  Event<SkillScenario*, bool> OnSkillAimUp;                      // cancelled, not released
  Event<MyCharacter*, int32_t> OnSkillUpdate;                    // skillIndex
  Event<MyCharacter*, const Text&, int32_t> OnSkillImageUpdate;  // icon, skillIndex; only scripts raise it
  Event<int32_t, int32_t, int32_t, int32_t> OnKillData;          // killer, dead, noDieCount, comboCount
  Event<int32_t, int32_t> OnKill;                                // dead, killer
  Event<MyCharacter*, int32_t> OnEmotion, OnExtraAnimation;      // its id
  Event<MyCharacter*, const Text&> OnSpray;                      // the image's file name
  Event<Node*, const Text&, float> OnSpeek;                      // msg, seconds that the bubble stays
  Event<Node*, const Text&, const Text&> OnDebugTag;             // tag, msg
  Event<MyCharacter*, VoiceMsgType> OnVoiceMsgReceived;
  Event<int32_t> OnDoCharacterSkillFailed;  // the error code of a refused skill

  struct KillContribute {
    int32_t playerId = 0;
    bool isKiller = false;
    float hp = 0;
    bool revenge = false, killBig = false;
    int32_t killCount = 0;
  };
  Event<const KillContribute&> OnKillContribute;

  struct SpeekEmoji {
    Node* go = nullptr;
    Ref<Sprite> emoji;
    Text msg;
    Vector3 offset;
    float skipTime = -1, disappearTime = 0;
    Callback<void()> destroyCallback;
  };
  Event<const SpeekEmoji&> OnSpeekEmoji;

  COMPONENT(LocalEventManager, Component)
};
