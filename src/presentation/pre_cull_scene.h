#pragma once
// Things of a scene that exist only while they are in view. They are listed in its template, and made from a pool.

#include "core/containers.h"
#include "engine/node.h"

struct SceneItem {
  Weak<Node> prefab;
  Vector3 pos, scale{1, 1, 1};
  Quaternion qua = Quaternion::Identity();  // rotation
  int32_t lmIdx = -1;                       // for Renderer::lightmapIndex
  Color lmData{1, 1, 0, 0};                 // for Renderer::lightmapScaleOffset
  DESCRIBE(SceneItem, prefab, pos, scale, qua, lmIdx, lmData)
};
struct SceneItemDatas {
  List<SceneItem> Items;
  List<Weak<Node>> Prefabs;
  DESCRIBE(SceneItemDatas, Items, Prefabs)
};

class PreCullScene : public Component {
 public:
  void Created() override;
  void Started() override;
  void Destroyed() override;
  COMPONENT(PreCullScene, Component, myItemDatas)

 protected:
  virtual void ApplyBakedLight(Node&, const SceneItem&) {}

 private:
  void OnSpawn(const Set<int32_t>& ids);
  void OnDespawn(const Set<int32_t>& ids);
  void AddCopyToPool(const Node& prefab);
  SceneItemDatas myItemDatas;
  int32_t myVisualSystemIndex = 0;
  std::vector<Weak<Node>> myShown;      // by item
  Map<Text, List<Weak<Node>>> myPools;  // by the template's name
};

// Things of a scene that have baked light.
class PreCullSceneLm : public PreCullScene {
  void ApplyBakedLight(Node& object, const SceneItem& item) override;

 public:
  COMPONENT(PreCullSceneLm, PreCullScene)
};
