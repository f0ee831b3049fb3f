#pragma once
// Previews that keep the models which were shown last, so that going back and forth costs nothing. Beside a ModelView
// they find its stage by themselves: "Bundles/Prefabs/UI/Collection/ModelPanel".

#include "core/callback.h"
#include "core/containers.h"
#include "core/event.h"
#include "engine/node.h"

class ModelViewer;
class UIModel;

class CollectionModelPanel : public Component {
 public:
  Event<Vector3> OnModelRotate;  // the angles by which the player has turned it
  Weak<Node> myCurrentObj;       // for reading

  // `loaded` is called only for a model that wasn't kept, and not when another one was asked for meanwhile.
  void Show(int32_t classID, Callback<void()> loaded = {}, const Text& postfix = {});
  void Show();
  void Hide();
  void TryUnloadModel(int32_t cacheCount);
  int32_t ClassId() const { return myCurrentObj ? myKeptModels.back().classId : 0; }

  void Created() override;
  void Disabled() override;
  COMPONENT(CollectionModelPanel, Component, myViewer, myCacheCount, myUnloadBatchCount, Optional, mySlot)

 private:
  struct KeptModel {
    int32_t classId = 0;
    Text postfix;
    Weak<Node> model;
  };
  Node& Slot();
  void MakeCurrent(KeptModel kept);
  void MyViewer_DragEvent(Vector3);

  Weak<ModelViewer> myViewer;
  Weak<Node> mySlot;
  int32_t myCacheCount = 3, myUnloadBatchCount = 5;
  List<KeptModel> myKeptModels;  // the latest last
  std::optional<Quaternion> mySlotDefRotation;
  CallbackOwner myRequest;
};

// Several side by side. A class has one model, which moves to the slot that shows it last.
class CollectionModels : public Component {
 public:
  void Show(int32_t classID, int32_t slotIndex, Callback<void()> loaded = {});  // a class below 1 empties the slot
  void Disabled() override;
  COMPONENT(CollectionModels, Component, myModelViewers, myUnloadBatchCount, Optional, mySlots)

 private:
  void Place(UIModel& model, int32_t classID, int32_t slotIndex);
  void TryUnloadModel();

  List<Weak<ModelViewer>> myModelViewers;
  List<Weak<Node>> mySlots;
  int32_t myUnloadBatchCount = 8;
  Map<int32_t, Weak<UIModel>> myModelDict;
  List<int32_t> myIdList, myRequests;  // by slot
  List<Quaternion> mySlotDefRotations;
};
