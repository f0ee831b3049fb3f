#include "collection/new_marks.h"

#include "engine/app.h"
#include "net/my_event_manager.h"
#include "ui/parts.h"

REGISTER_COMPONENT(CollectionNewMarkManager)
REGISTER_COMPONENT(CollectionNewMark)
REGISTER_COMPONENT(CollectionListNewMark)
REGISTER_COMPONENT(CollectionTypesNewMark)

static const bool sStarts = App::OnStart(App::FirstScene, [] {
  Player::OnNewCollection = [](int32_t index) {
    if (auto marks = CollectionNewMarkManager::Instance()) marks->AddNewCollections(index);
  };
});

// The kind of item that the player has under this index; null for none.
static Ptr<const CollectionInfo> RowAt(int32_t index) {
  auto& me = MeManager::MainPlayer();
  auto entry = me ? me->GetCollectionData(index) : nullptr;
  return entry ? CollectionManager::GetCollectionInfo(entry->Id) : nullptr;
}

static Weak<Component> AsComponent(ICollectionNewMark& mark) { return &dynamic_cast<Component&>(mark); }

void CollectionNewMarkManager::Created() {
  if (auto me = MeManager::Instance()) me->OnPlayerUpdate.Add(this, &CollectionNewMarkManager::PlayerUpdateHandler);
  // The first title is put on by itself. A mark on it would only lead the player to take it off.
  MyEventManager::OnTitleChanged.Add(this, [this] { RemoveNewCollectionsById(Me().Title); });
  PlayerUpdateHandler();
}

void CollectionNewMarkManager::PlayerUpdateHandler() {
  auto& me = MeManager::MainPlayer();
  if (!me) return;
  PlayerId = me->Id;  // After a change of accounts the old record may still raise events. They are known by its id.
  NewCollections.clear();  // Marks are only for what comes from now on.
  me->OnCollectionEquip.Add(this, &CollectionNewMarkManager::OnCollectionEquip);
  me->OnCollectionRemove.Add(this, &CollectionNewMarkManager::OnCollectionRemove);
  TriggerUpdate();
}

// What the player puts on is no longer new to him.
void CollectionNewMarkManager::OnCollectionEquip(Player& player, CollectionType, int32_t id) {
  if (player.Id == PlayerId) RemoveNewCollectionsById(id);
}

void CollectionNewMarkManager::OnCollectionRemove(Player& player, int32_t index, const CollectionInfo&, int32_t) {
  if (player.Id == PlayerId && !player.HasCollectionData(index)) RemoveNewCollections(index);
}

// ---- the marks

// While the components are being told of the marks, these must not change. Then this logs an error and gives true.
bool CollectionNewMarkManager::CheckUpdating() const {
  if (Updating) LogUtils::Error("Can not Do this operation in Updating");
  return Updating;
}

List<int32_t> CollectionNewMarkManager::MarkedEntries(const Condition& condition) const {
  List<int32_t> indexes = Empty;
  for (int32_t index : NewCollections)
    if (auto info = RowAt(index); info && condition(*info)) indexes.push_back(index);
  return indexes;
}

void CollectionNewMarkManager::AddNewCollections(int32_t index) {
  if (CheckUpdating()) return;
  bool isNew = NewCollections.Add(index);
  if (isNew) TriggerUpdate();
}

void CollectionNewMarkManager::RemoveNewCollections(int32_t index) {
  if (CheckUpdating()) return;
  bool wasMarked = NewCollections.erase(index);
  if (wasMarked) TriggerUpdate();
}

void CollectionNewMarkManager::RemoveNewCollectionsById(int32_t collectionId) {
  if (CheckUpdating()) return;
  auto indexes = MarkedEntries([=](auto& info) { return info.Id == collectionId; });
  // Of several entries with this id only one loses its mark, as the bag shows each of them in a cell of its own.
  if (!indexes.empty()) RemoveNewCollections(indexes[0]);
}

void CollectionNewMarkManager::RemoveNewCollections(const Condition& condition) {
  if (CheckUpdating()) return;
  for (int32_t index : MarkedEntries(condition)) RemoveNewCollections(index);
}

void CollectionNewMarkManager::RemoveNewCollectionTypes(const List<CollectionType>& types) {
  RemoveNewCollections([&](auto& info) { return types.contains(info.CollectionType); });
}

List<int32_t> CollectionNewMarkManager::GetNewCollectionList(const List<CollectionType>& types) const {
  return MarkedEntries([&](auto& info) { return types.contains(info.CollectionType); });
}

// ---- the components that show them

void CollectionNewMarkManager::Register(ICollectionNewMark& newMark) {
  if (CheckUpdating()) return;
  if (!RegisteredNewMarks.contains(AsComponent(newMark))) RegisteredNewMarks.push_back(AsComponent(newMark));
  TriggerUpdateAddition(newMark);
}

void CollectionNewMarkManager::UnRegister(ICollectionNewMark& newMark) {
  if (CheckUpdating()) return;
  RegisteredNewMarks.Remove(AsComponent(newMark));
  AdditionNewMarks.Remove(AsComponent(newMark));
}

// At the end of this frame this component is told, even if no mark has changed.
void CollectionNewMarkManager::TriggerUpdateAddition(ICollectionNewMark& newMark) {
  if (!AdditionNewMarks.contains(AsComponent(newMark))) AdditionNewMarks.push_back(AsComponent(newMark));
}

void CollectionNewMarkManager::LateFrame() {
  if (!NeedUpdate && AdditionNewMarks.empty()) return;
  auto& all = RegisteredNewMarks;
  all.erase(std::remove_if(all.begin(), all.end(), [](auto& mark) { return !mark; }), all.end());
  Observers told;
  // All are told when a mark has changed, otherwise only those that have asked for it.
  if (NeedUpdate) told = all;
  for (auto& mark : AdditionNewMarks)
    if (!told.contains(mark)) told.push_back(mark);
  NeedUpdate = false;
  AdditionNewMarks.clear();
  UpdateNewMarks(told);
}

// Tells each observer the begin, each marked entry, and the end. A fault in one doesn't keep the others from it.
void CollectionNewMarkManager::UpdateNewMarks(const Observers& observers) {
  auto tellAll = [&](auto step) {
    for (auto& mark : observers)
      if (mark) Guard([&] { step(dynamic_cast<ICollectionNewMark&>(*mark)); });
  };
  Updating = true;
  tellAll([](auto& mark) { mark.BeforeNewCollectionUpdate(); });
  for (int32_t index : NewCollections)
    if (auto info = RowAt(index)) tellAll([&](auto& mark) { mark.OnNewCollectionUpdate(index, *info); });
  tellAll([](auto& mark) { mark.AfterNewCollectionUpdate(); });
  Updating = false;
}

void CollectionNewMark::Started() { CollectionNewMarkManager::Instance()->Register(*this); }

void CollectionNewMark::OnNewCollectionUpdate(int32_t, const CollectionInfo& info) {
  if (myContent && Watches(info)) ++myFoundCount;
}

void CollectionNewMark::AfterNewCollectionUpdate() {
  Parts::Show(myContent, myFoundCount > 0);
  Show(myFoundCount > 0);
}
