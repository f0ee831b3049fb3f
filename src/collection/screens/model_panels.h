#pragma once
// Previews of heroes, weapons and other things as models, which the player can turn by a finger. They keep the models
// that were shown last, so that going back and forth between items loads nothing.

#include "core/callback.h"
#include "core/containers.h"
#include "core/event.h"
#include "engine/node.h"

class ModelViewer;
class UIModel;

// Shows one model at a time. A template gets it by "Bundles/Prefabs/UI/Collection/ModelPanel".
class CollectionModelPanel : public Component {
 public:
  Event<Vector3> OnModelRotate;  // The player has turned the model by these angles.
  Weak<Node> myCurrentObj;       // the model that is shown, or null while it is being loaded; only to be read

  // Replaces the model. One that was kept is there at once, and `loaded` isn't called. Any other is loaded first, and
  // `loaded` is called when it is there, unless yet another one has been asked for meanwhile. `postfix` names a variant
  // of the model, such as "complete". This doesn't undo Hide.
  void Show(int32_t classID, Callback<void()> loaded = {}, const Text& postfix = {});
  void Show();                              // undoes Hide
  void Hide();                              // hides the model, whichever it is or will be
  void TryUnloadModel(int32_t cacheCount);  // keeps only so many of the models, the latest ones
  int32_t ClassId() const { return myCurrentObj ? myKeptModels.back().classId : 0; }  // the shown model's; 0 for none

  void Created() override;
  void Disabled() override;
  COMPONENT(CollectionModelPanel, Component, myViewer, myCacheCount, myUnloadBatchCount, Optional, mySlot)

 private:
  struct KeptModel {
    int32_t classId = 0;
    Text postfix;
    Weak<Node> model;
  };
  Node& Slot();                      // the node that holds the models
  void MakeCurrent(KeptModel kept);  // shows it, and notes it as the latest
  void MyViewer_DragEvent(Vector3);

  Weak<ModelViewer> myViewer;
  Weak<Node> mySlot;
  int32_t myCacheCount = 3;        // how many models stay when others are unloaded
  int32_t myUnloadBatchCount = 5;  // how many more there may be before that happens
  List<KeptModel> myKeptModels;    // in the order in which they were shown, the latest last
  std::optional<Quaternion> mySlotDefRotation;
  CallbackOwner myRequest;
};

// Shows several models side by side, each in its slot. There is only one model for each class: when a second slot shows
// the same class, the model moves there, and the first slot is empty.
class CollectionModels : public Component {
 public:
  // `loaded` is called when the model is there, also if it was kept, but not if the slot has been given another class
  // meanwhile. A class below 1 empties the slot.
  void Show(int32_t classID, int32_t slotIndex, Callback<void()> loaded = {});
  void Disabled() override;
  COMPONENT(CollectionModels, Component, myModelViewers, myUnloadBatchCount, Optional, mySlots)

 private:
  void PrepareSlots();
  void Place(UIModel& model, int32_t classID, int32_t slotIndex);
  void TryUnloadModel();

  List<Weak<ModelViewer>> myModelViewers;
  List<Weak<Node>> mySlots;
  int32_t myUnloadBatchCount = 8;
  Map<int32_t, Weak<UIModel>> myModelDict;  // by class: all models that are kept
  // The following lists have one entry for each slot.
  List<int32_t> myIdList;    // the class that it shows; 0 for none
  List<int32_t> myRequests;  // how many models it has been asked to show, so that late ones are recognised
  List<Quaternion> mySlotDefRotations;
};
