#include "presentation/pre_cull_scene.h"

#include "engine/register_component.h"
#include "engine/renderer.h"
#include "presentation/visual_field.h"

REGISTER_COMPONENT(PreCullScene)
REGISTER_COMPONENT(PreCullSceneLm)

void PreCullScene::AddCopyToPool(const Node& prefab) {
  Node* object = prefab.Copy(node);
  object->SetActive(false);
  myPools[Text(prefab.name)].push_back(object);
}

void PreCullScene::Created() {
  constexpr int kPoolSize = 5;  // the copies of each prefab at first; OnSpawn makes more when all are in use
  for (auto& prefab : myItemDatas.Prefabs)
    for (int i = 0; i < kPoolSize; ++i) AddCopyToPool(*prefab);
}

void PreCullScene::Started() {
  auto field = VisualFieldManager::Instance();
  // When the camera sees more than usual, no more of the scenery is shown (IgnoreVisualScale).
  myVisualSystemIndex = field->RegisterVisualSystem({this, &PreCullScene::OnSpawn}, {this, &PreCullScene::OnDespawn},
                                                    {VisualFieldOption::IgnoreVisualScale});
  myShown.resize(myItemDatas.Items.size());
  // The id of an item is its index. None is in view yet, as the field only begins to work with the match. From then on
  // it calls OnSpawn.
  for (int32_t id = 0; id < myItemDatas.Items.Count(); ++id)
    field->AddVisualObj(myVisualSystemIndex, myItemDatas.Items[static_cast<size_t>(id)].pos, id);
}

void PreCullScene::Destroyed() {
  if (auto field = VisualFieldManager::Instance(); field && myVisualSystemIndex > 0)
    field->UnregisterVisualSystem(myVisualSystemIndex);
}

void PreCullScene::OnSpawn(const Set<int32_t>& ids) {
  for (int32_t id : ids) {
    auto& item = myItemDatas.Items[static_cast<size_t>(id)];
    auto& object = myShown[static_cast<size_t>(id)];
    if (object) {
      LogUtils::Error("视野系统出现重复创建问题");  // "The item is there already."
      continue;
    }
    auto& pool = myPools[Text(item.prefab->name)];
    if (pool.empty()) AddCopyToPool(*item.prefab);
    object = pool.back();
    pool.pop_back();
    object->SetPosition(item.pos);
    object->SetRotation(item.qua);
    object->SetLocalScale(item.scale);
    ApplyBakedLight(*object, item);
    object->SetActive(true);
  }
}

void PreCullScene::OnDespawn(const Set<int32_t>& ids) {
  for (int32_t id : ids) {
    auto object = std::exchange(myShown[static_cast<size_t>(id)], nullptr);
    if (!object) continue;
    object->SetActive(false);
    myPools[Text(object->name)].push_back(object);
  }
}

void PreCullSceneLm::ApplyBakedLight(Node& object, const SceneItem& item) {
  if (auto renderer = object.Get<Renderer>()) {
    renderer->lightmapIndex = item.lmIdx;
    renderer->lightmapScaleOffset = item.lmData;
  }
}
