#pragma once
#include "core/containers.h"
#include "engine/world.h"

class BaseAction;
class MyCharacter;

// Plays the emotes that heroes act out in a match; their weapon is out of sight meanwhile.
class ExtraAnimationManager : public SceneInstance<ExtraAnimationManager> {
 public:
  int32_t ActionId = 0;  // id of the action that asks the server for an emote
  Set<int32_t> DoExtraAnimationCharacterList;

  static Text GetAnimationName(int32_t animationId);  // name of the animator's state, for preview models as well
  void AnimationStateEnter(MyCharacter& character);
  void AnimationStateExit(MyCharacter& character);
  void DoEndAnimation(MyCharacter& character);

  void Created() override;
  void Started() override;
  COMPONENT(ExtraAnimationManager, Component, ActionId)

 private:
  void LocalEventManager_OnExtraAnimation(MyCharacter* character, int32_t animationId);
  void DancerActs(Node* dancer, BaseAction& action);
};
