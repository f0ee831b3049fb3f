#include "battle/triggers/trigger_manager.h"

#include <deque>
#include <unordered_map>

#include "battle/objects/my_character.h"
#include "battle/triggers/trigger_kit.h"
#include "startup/preload_manager.h"

REGISTER_COMPONENT(TriggerManager)

namespace {

// Keeps a value for each node. It is forgotten together with the node.
template <class V>
class ByNode {
 public:
  V* Find(const Weak<Node>& node) {
    auto entry = myEntries.find(node.get());
    return entry != myEntries.end() && entry->second.node ? &entry->second.value : nullptr;
  }
  V& operator[](const Weak<Node>& node) {
    if (auto* found = Find(node)) return *found;
    if (myEntries.size() >= mySweepAt) {  // Now and then the entries of all dead nodes are forgotten.
      std::erase_if(myEntries, [](auto& entry) { return !entry.second.node; });
      mySweepAt = myEntries.size() * 2 + 16;
    }
    myEntries.erase(&*node);  // a dead node that lay at the same address may still have one
    auto& entry = myEntries.try_emplace(&*node).first->second;
    entry.node = node;
    return entry.value;
  }

 private:
  struct Entry {
    Weak<Node> node;
    V value;
  };
  std::unordered_map<const Node*, Entry> myEntries;
  size_t mySweepAt = 16;  // with so many entries the dead ones are forgotten; then twice as many as are left may come
};

// The ended instances of one template, the oldest first.
struct Spares : std::deque<Weak<TriggerInfo>> {
  ~Spares() { Drop(); }
  void Drop() {
    for (; !empty(); pop_front())
      if (front()) front()->node->Destroy();
  }
};

// The running triggers of one kind, in the scene or on one source.
struct Kinds {
  struct Running {
    Weak<BaseTrigger> holder;              // the trigger that has ended all others of its kind
    TriggerManager::Triggers paral, heap;  // triggers side by side, and a pile of triggers with the top one at the end
  };
  std::unordered_map<TriggerManager::Kind, Running> byKind;
  Running& Of(const BaseTrigger& trigger, TriggerManager::Kind kind = nullptr) {
    return byKind[kind ? kind : &trigger.GetClass()];
  }
};

struct Source : Kinds {
  Map<Text, TriggerParams::Value> params;
  Map<Text, Weak<Node>> objects;
};

// Ends the effect that has been the only one of its kind, if there is one.
void EndHolder(Weak<BaseTrigger> holder, bool immediate) {
  if (holder) Guard([&] { holder->EndAndDestroy(immediate); });
}

}  // namespace

struct TriggerManager::Registry {
  Map<int32_t, Ref<Template>> prefabs;
  ByNode<Spares> pools;
  Kinds scene;
  ByNode<Source> sources;
  Source nobody;
  uint32_t runs = 0;
  double lastHitTime = 0;
  float lastHitDist = 0;
  Weak<Node> lastHitSound;

  Source& Of(const Weak<Node>& source) {
    if (source) return sources[source];
    nobody = {};  // Without a source nothing is kept.
    return nobody;
  }
  Kinds::Running& OnSource(const BaseTrigger& trigger, Kind kind) { return Of(trigger.mySource()).Of(trigger, kind); }
};

TriggerManager::TriggerManager() : myRegistry(std::make_unique<Registry>()) {}
TriggerManager::~TriggerManager() = default;

void TriggerManager::Created() {
  SetInstance();
  // By these two the preloader loads an effect before it is needed, and drops it again.
  PreloadManager::Triggers = {Callback<void(int32_t)>(this, &TriggerManager::GetPrefabByTriggerID),
                              Callback<void(int32_t)>(this, &TriggerManager::RemovePrefab)};
}

// From now on Instance() is null. So while the scene is closed, the ends of effects start no other effects.
void TriggerManager::Destroyed() { EndWeakReferences(); }

// ---- templates

Weak<Node> TriggerManager::GetPrefabByTriggerID(int32_t triggerID) {
  if (triggerID <= 0) return {};
  auto& prefabs = myRegistry->prefabs;
  if (!prefabs.contains(triggerID)) {
    auto loaded = Template::Find(fmt::format("Bundles/Prefabs/Trigger/{}", triggerID));
    if (!loaded) LogUtils::Error("load trigger failed!!!{}", triggerID);
    prefabs[triggerID] = loaded;
  }
  auto& prefab = prefabs[triggerID];
  return prefab ? prefab->Root() : nullptr;
}

// Drops the template of an effect, with the instances that wait in its pool. The next use loads it again.
void TriggerManager::RemovePrefab(int32_t triggerID) {
  auto prefab = myRegistry->prefabs.Get(triggerID);
  myRegistry->prefabs.erase(triggerID);
  if (auto* pool = prefab ? myRegistry->pools.Find(prefab->Root()) : nullptr) pool->Drop();
}

Weak<Node> TriggerManager::GetGlobalPrefab(Slot slot) { return Instance() ? Instance().get()->*slot : nullptr; }

// Id of the effect that all statuses of this type share; 0 if there is none. myStatusTriggerList holds it at the index
// that the type has in myStatusList.
int32_t TriggerManager::GetStatusTrigger(MyActionType type) {
  auto manager = Instance();
  int index = manager ? manager->myStatusList.IndexOf(type) : -1;
  return index < 0 ? 0 : manager->myStatusTriggerList[static_cast<size_t>(index)];
}

// ---- running

TriggerRun TriggerManager::ExecuteTrigger(int32_t triggerID, Weak<Node> source, Weak<Node> target, Weak<Node> parentObj,
                                          Ref<TriggerParams> param, BaseTrigger* parentTrigger, float fastForward) {
  if (!Instance()) return {};
  return ExecuteTrigger(Instance()->GetPrefabByTriggerID(triggerID), source, target, parentObj, std::move(param),
                        parentTrigger, fastForward);
}

TriggerRun TriggerManager::ExecuteGlobal(Slot slot, Weak<Node> source, Weak<Node> target, Weak<Node> parentObj,
                                         Ref<TriggerParams> param, BaseTrigger* parentTrigger, float fastForward) {
  return ExecuteTrigger(GetGlobalPrefab(slot), source, target, parentObj, std::move(param), parentTrigger, fastForward);
}

TriggerRun TriggerManager::ExecuteTrigger(Weak<Node> prefab, Weak<Node> source, Weak<Node> target, Weak<Node> parentObj,
                                          Ref<TriggerParams> param, BaseTrigger* parentTrigger, float fastForward) {
  auto* manager = Instance().get();
  auto* info = manager && prefab && source ? manager->TakeInstance(*prefab) : nullptr;
  if (!info) return {};
  info->myRunNumber = ++manager->myRegistry->runs;
  info->myPrefab = prefab;
  info->mySource = source;
  info->myTarget = target;
  info->SourceCharacter = source->Get<MyCharacter>();
  info->TargetCharacter = TriggerKit::Get<MyCharacter>(target);
  info->myParam = std::move(param);
  info->SetParentObject(parentObj);     // This may give the run to the parent skill, so the run has its number by now.
  TriggerRun run = info->CurrentRun();  // The run may be over at the end of Begin, and the instance in use again.
  info->Begin(parentTrigger, fastForward);
  return run;
}

// An instance of the template that nobody uses: from the pool, or a new one.
TriggerInfo* TriggerManager::TakeInstance(Node& prefab) {
  for (auto* pool = myRegistry->pools.Find(&prefab); pool && !pool->empty();) {
    auto* info = pool->front().get();
    pool->pop_front();
    if (!info || info->node->IsDoomed()) continue;
    ++BufferCount;  // This and NoneBufferCount tell how well the pool serves; nothing depends on them.
    info->node->SetLocalPosition(prefab.LocalPosition());
    info->node->SetLocalRotation(prefab.LocalRotation());
    info->node->SetLocalScale(prefab.LocalScale());
    info->myFadeoutTime = prefab.Get<TriggerInfo>()->myFadeoutTime;  // the last run may have changed it
    info->OnTriggerResetBase();
    return info;
  }

  ++NoneBufferCount;
  if (!prefab.Get<TriggerInfo>()) {
    LogUtils::Error("Trigger Component not exists, name = {}", prefab.name);
    return nullptr;
  }

  auto info = prefab.Copy(node)->Get<TriggerInfo>();
  for (auto& component : info->node->Components())
    if (auto* trigger = dynamic_cast<BaseTrigger*>(component.get())) info->myTriggers.push_back(trigger);
  return info.get();
}

// Keeps the instance of an ended effect for its template's next run, unless that template has been dropped meanwhile or
// one of its triggers can't run twice.
void TriggerManager::RecyleTrigger(TriggerInfo& info) {
  info.node->SetActive(false);
  if (!info.myPrefab || !std::ranges::all_of(info.myTriggers, &BaseTrigger::IsPooled)) return info.node->Destroy();
  info.node->SetParent(node, /*keepWorld=*/false);
  myRegistry->pools[info.myPrefab].emplace_back(&info);
}

// ---- triggers of which only one of a kind runs

// Makes the trigger the only one of its kind in the scene. An earlier one ends.
void TriggerManager::NotifyStartMutexTrigger(BaseTrigger& trigger, Kind kind, bool immediate) {
  EndHolder(myRegistry->scene.Of(trigger, kind).holder, immediate);
  myRegistry->scene.Of(trigger, kind).holder = &trigger;  // found anew, as the end may have changed the registry
}

// Nothing happens if a newer trigger has taken the place of this one.
void TriggerManager::NotifyEndMutexTrigger(BaseTrigger& trigger, Kind kind) {
  if (auto& holder = myRegistry->scene.Of(trigger, kind).holder; holder == &trigger) holder = nullptr;
}

void TriggerManager::EndMutexTrigger(Kind kind) {
  auto holder = std::exchange(myRegistry->scene.byKind[kind].holder, nullptr);
  EndHolder(holder, /*immediate=*/false);
}

Weak<BaseTrigger> TriggerManager::GetMutexTrigger(Kind kind) { return myRegistry->scene.byKind[kind].holder; }

// Makes the trigger the only one of its kind on its source. An earlier one ends.
void TriggerManager::NotifyStartObjectMutexTrigger(BaseTrigger& trigger, Kind kind) {
  EndHolder(myRegistry->OnSource(trigger, kind).holder, /*immediate=*/false);
  myRegistry->OnSource(trigger, kind).holder = &trigger;  // found anew, as the end may have changed the registry
}

// Nothing happens if a newer trigger has taken the place of this one.
void TriggerManager::NotifyEndObjectMutexTrigger(BaseTrigger& trigger, Kind kind) {
  if (auto& holder = myRegistry->OnSource(trigger, kind).holder; holder == &trigger) holder = nullptr;
}

Weak<BaseTrigger> TriggerManager::GetObjectMutexTrigger(BaseTrigger& trigger, Kind kind) {
  return myRegistry->OnSource(trigger, kind).holder;
}

// ---- triggers of a kind that run side by side. The client's own effects use neither these lists nor the piles below;
// scripts can.

void TriggerManager::NotifyStartParalTrigger(BaseTrigger& trigger) {
  myRegistry->scene.Of(trigger).paral.push_back(&trigger);
}

void TriggerManager::NotifyEndParalTrigger(BaseTrigger& trigger) {
  myRegistry->scene.Of(trigger).paral.Remove(&trigger);
}

int32_t TriggerManager::GetParalTriggerCount(BaseTrigger& trigger) {
  return myRegistry->scene.Of(trigger).paral.Count();
}

Weak<BaseTrigger> TriggerManager::GetParalTrigger(BaseTrigger& trigger, int32_t index) {
  return myRegistry->scene.Of(trigger).paral[static_cast<size_t>(index)];
}

void TriggerManager::NotifyStartObjectParalTrigger(BaseTrigger& trigger, Kind kind) {
  myRegistry->OnSource(trigger, kind).paral.push_back(&trigger);
}

void TriggerManager::NotifyEndObjectParalTrigger(BaseTrigger& trigger, Kind kind) {
  myRegistry->OnSource(trigger, kind).paral.Remove(&trigger);
}

int32_t TriggerManager::GetObjectParalTriggerCount(BaseTrigger& trigger, Kind kind) {
  return myRegistry->OnSource(trigger, kind).paral.Count();
}

TriggerManager::Triggers TriggerManager::GetObjectParalTrigger(BaseTrigger& trigger, Kind kind) {
  return myRegistry->OnSource(trigger, kind).paral;
}

// ---- triggers of a kind in a pile, of which the top one counts

// Puts the trigger on top of the others of its kind on the same source.
void TriggerManager::NotifyStartObjectHeapTrigger(BaseTrigger& trigger, Kind kind) {
  if (auto& heap = myRegistry->OnSource(trigger, kind).heap; !heap.contains(&trigger)) heap.push_back(&trigger);
}

// Takes a trigger out of the pile of its kind on the source. If it was the top one, the next below gets the message
// "Start". True if the pile is empty now.
bool TriggerManager::NotifyEndObjectHeapTrigger(BaseTrigger& trigger, Kind kind) {
  auto& heap = myRegistry->OnSource(trigger, kind).heap;
  bool wasTop = !heap.empty() && heap.back() == &trigger;
  heap.Remove(&trigger);
  if (heap.empty()) return true;
  if (wasTop && heap.back()) heap.back()->node->Send("Start");
  return false;
}

int32_t TriggerManager::GetObjectHeapTriggerCount(BaseTrigger& trigger, Kind kind) {
  return myRegistry->OnSource(trigger, kind).heap.Count();
}

TriggerManager::Triggers TriggerManager::GetObjectHeapTrigger(BaseTrigger& trigger, Kind kind) {
  return myRegistry->OnSource(trigger, kind).heap;
}

Weak<BaseTrigger> TriggerManager::GetObjHeapLastTrigger(BaseTrigger& trigger, Kind kind) {
  auto& heap = myRegistry->OnSource(trigger, kind).heap;
  return heap.empty() ? nullptr : heap.back();
}

// ---- other services

// True if the sound may play; it then counts as the last one. The same sound is held back for a moment, unless this one
// is clearly nearer.
bool TriggerManager::NotifyHitSoundTrigger(Weak<Node> prefab, float dist) {
  constexpr float kPause = 0.1f;  // seconds between two sounds of one kind
  constexpr float kNearer = 3;    // a sound that is so many world units nearer plays all the same
  auto& registry = *myRegistry;
  bool isSameSound = prefab == registry.lastHitSound;
  bool isSoonAfter = FrameTime::now - registry.lastHitTime <= kPause;
  bool isMuchNearer = registry.lastHitDist - dist > kNearer;
  if (isSameSound && isSoonAfter && !isMuchNearer) return false;
  registry.lastHitTime = FrameTime::now;
  registry.lastHitDist = dist;
  registry.lastHitSound = prefab;
  return true;
}

void TriggerManager::AddGlobalParam(Weak<Node> object, std::string_view key, TriggerParams::Value value) {
  myRegistry->Of(object).params[Text(key)] = std::move(value);
}

std::optional<TriggerParams::Value> TriggerManager::FetchGlobalParam(Weak<Node> object, std::string_view key) {
  auto& params = myRegistry->Of(object).params;
  if (!params.contains(key)) return std::nullopt;
  auto value = std::move(params.at(key));
  params.erase(key);
  return value;
}

// Registers an object under a key, by which the other effects of the trigger's source find it.
void TriggerManager::NotifyAddGlobalObject(BaseTrigger& trigger, std::string_view key, Weak<Node> object) {
  auto& objects = myRegistry->Of(trigger.mySource()).objects;
  if (objects.contains(key)) LogUtils::Error("TriggerManager --- NotifyGlobalObject --- duplicate key");
  objects[Text(key)] = object;
}

void TriggerManager::NotifyRemoveGloablObject(BaseTrigger& trigger, std::string_view key) {
  myRegistry->Of(trigger.mySource()).objects.erase(key);
}

Weak<Node> TriggerManager::FetchGlobalObject(BaseTrigger& trigger, std::string_view key) {
  return myRegistry->Of(trigger.mySource()).objects.Get(key);
}
