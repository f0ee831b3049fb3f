#include "collection/screens/model_panels.h"

#include "lobby/ui_models.h"
#include "startup/lua_hot_fixer.h"

REGISTER_COMPONENT(CollectionModelPanel)
REGISTER_COMPONENT(CollectionModels)

// Destroys a model, if there is one, and forgets its template.
static void Unload(int32_t classId, Node* model) {
  if (model) model->Destroy();
  if (auto manager = UIModelManager::Instance()) manager->RemovePrefab(classId);
}

// ---- one model at a time

void CollectionModelPanel::Created() { myViewer->DragEvent.Add(this, &CollectionModelPanel::MyViewer_DragEvent); }

void CollectionModelPanel::Disabled() { TryUnloadModel(/*cacheCount=*/1); }

// The player turns the slot by his finger, so its first rotation is noted, for the next model to begin with.
Node& CollectionModelPanel::Slot() {
  if (!mySlot) mySlot = &node->Get<ModelView>()->Slot();
  if (!mySlotDefRotation) mySlotDefRotation = mySlot->LocalRotation();
  return *mySlot;
}

void CollectionModelPanel::MyViewer_DragEvent(Vector3) {
  OnModelRotate((mySlotDefRotation->Inverse() * mySlot->LocalRotation()).EulerAngles());
}

void CollectionModelPanel::Show(int32_t classID, Callback<void()> loaded, const Text& postfix) {
  Slot().SetLocalRotation(*mySlotDefRotation);
  if (myCurrentObj) myCurrentObj->SetActive(false);
  myCurrentObj = nullptr;
  auto* request = myRequest.NewOwner();  // A model that was asked for before and comes now is ignored.

  for (int i = 0; i < myKeptModels.Count(); ++i) {
    KeptModel kept = myKeptModels[i];
    if (kept.classId != classID || kept.postfix != postfix || !kept.model) continue;
    myKeptModels.RemoveAt(i);
    return MakeCurrent(kept);  // Callers find it in myCurrentObj, so `loaded` isn't called.
  }

  auto arrived = [=, this](const Weak<UIModel>& model) {
    if (!model) return;
    model->AttachIgnoreLight(Slot());
    MakeCurrent({classID, postfix, model->node});
    if (myKeptModels.Count() > myCacheCount + myUnloadBatchCount) TryUnloadModel(myCacheCount);
    model->UpdateLight();  // The model's lights are taken off it, so that they don't turn with it.
    loaded();
  };
  UIModelManager::Instance()->InstantiateModelAsync(classID, {request, arrived}, postfix);
}

void CollectionModelPanel::MakeCurrent(KeptModel kept) {
  myCurrentObj = myKeptModels.emplace_back(std::move(kept)).model;
  myCurrentObj->SetActive(true);
  myViewer->Init(*myCurrentObj, &Slot());
}

void CollectionModelPanel::Show() {
  if (myCurrentObj) myViewer->Show();
  Slot().SetActive(true);
}

void CollectionModelPanel::Hide() { Slot().SetActive(false); }

void CollectionModelPanel::TryUnloadModel(int32_t cacheCount) {
  // The last one always stays. It is the model that is shown, unless the next one is still being loaded.
  while (myKeptModels.Count() > std::max(1, cacheCount)) {
    Unload(myKeptModels[0].classId, myKeptModels[0].model.get());
    myKeptModels.RemoveAt(0);
  }
  LuaHotFixer::Instance().GC();  // Scripts let go of unloaded models, too.
}

// ---- several models side by side

void CollectionModels::PrepareSlots() {
  if (mySlots.empty()) {  // The template names none, so each viewer uses its own.
    for (auto& viewer : myModelViewers) mySlots.push_back(&viewer->node->Get<ModelView>()->Slot());
  }
  for (auto& slot : mySlots) mySlotDefRotations.push_back(slot->LocalRotation());
  myIdList.resize(mySlots.size());
  myRequests.resize(mySlots.size());
}

void CollectionModels::Show(int32_t classID, int32_t slotIndex, Callback<void()> loaded) {
  bool isFirstCall = myIdList.empty();
  if (isFirstCall) PrepareSlots();
  if (!mySlots.HasIndex(slotIndex)) return LogUtils::Error("SlotIndex out of range :{}", slotIndex);

  // The slot is emptied, and the player's turning of it undone.
  mySlots[slotIndex]->SetLocalRotation(mySlotDefRotations[slotIndex]);
  if (auto shownBefore = myModelDict.Get(myIdList[slotIndex])) shownBefore->node->SetActive(false);
  myIdList[slotIndex] = 0;
  ++myRequests[slotIndex];  // A model that was asked for before is ignored when it comes.
  if (classID < 1) return loaded();

  if (auto kept = myModelDict.Get(classID)) {
    Place(*kept, classID, slotIndex);
    return loaded();
  }
  auto arrived = [=, request = myRequests[slotIndex], this](const Weak<UIModel>& model) {
    if (!model || request != myRequests[slotIndex]) return;
    // Another slot may have loaded the same model meanwhile. UIModelManager destroys each model that has no parent
    // after this call.
    auto kept = myModelDict.Get(classID);
    Place(kept ? *kept : *model, classID, slotIndex);
    if (myModelDict.Count() > myUnloadBatchCount) TryUnloadModel();
    loaded();
  };
  UIModelManager::Instance()->InstantiateModelAsync(classID, {this, arrived});
}

void CollectionModels::Place(UIModel& model, int32_t classID, int32_t slotIndex) {
  std::ranges::replace(myIdList, classID, 0);  // It leaves the slot where it stood.
  myIdList[slotIndex] = classID;
  myModelDict[classID] = &model;
  model.Attach(*mySlots[slotIndex]);
  model.node->SetActive(true);
  myModelViewers[slotIndex]->Init(*model.node, mySlots[slotIndex].get());
}

void CollectionModels::Disabled() { TryUnloadModel(); }

// Lets go of all kept models that no slot shows.
void CollectionModels::TryUnloadModel() {
  for (auto& [classId, model] : Map(myModelDict)) {
    if (!myIdList.contains(classId)) {
      Unload(classId, model ? model->node : nullptr);
      myModelDict.erase(classId);
    }
  }
  LuaHotFixer::Instance().GC();  // Scripts let go of unloaded models, too.
}
