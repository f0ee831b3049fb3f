#pragma once
// Shows an item as a model instead of a picture: a hero, a skin or a toy as it is, a pose as a plain figure strikes it.
// The component stands on a node with a ModelView.

#include "battle/triggers/effect_handle.h"
#include "collection/collection_manager.h"
#include "engine/node.h"

class ModelViewer;

class RewardModel : public Component {
 public:
  bool Init(const CollectionInfo& info);  // false when it can't show the item; its node is then hidden
  void Play();                            // lets the model act: a new hero cheers, and a pose is struck
  void TurnBy(ModelViewer& viewer);       // lets the player turn the model there by a finger

  void Disabled() override;
  COMPONENT(RewardModel, Component, myTypes)

 private:
  List<CollectionType> myTypes;  // the types that it shows
  Ptr<const CollectionInfo> myInfo;
  EffectHandle myActionTrigger;
};
