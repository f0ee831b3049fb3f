#include "battle/objects/entity_holders.h"

#include "battle/objects/record_holders.h"
#include "engine/register_component.h"
#include "engine/renderer.h"
#include "model/game_entity_manager.h"

#define X(Name, Kind) Name,
[[maybe_unused]] static const bool sRegistered =
    RegisterClasses<MyPhyInfo, MyPhyCircleInfo, MyPhyPolygonInfo, MyPhyRectInfo, MyEntityInfo,
                    PLAIN_ENTITY_HOLDERS(X) FIXTURE_HOLDERS(X) AREA_HOLDERS(X) MyCharacterInfo, MySkillInfo,
                    MyAccessoryC4Info, MyWeaponCoverInfo, MyWeaponShieldInfo, MyWeaponBallInfo, MyWeaponSkinInfo,
                    MyPatrolSkillInfo, MyGameToyInfo, MyPlaneInfo, MyMonsterSpawnInfo, MyGarbageInfo, MyPortalInfo,
                    MyEntityTag>();
#undef X

// Takes the configuration of that class, unless the template has a record of its own for it.
void MyEntityInfo::UseClassInfo(int32_t classId) {
  myClassId = classId;
  if (auto own = GetRecord(); own && own->ClassId == classId) return;
  // Holders can fill a record, hence the cast. Nobody changes this one.
  SetRecord(Ref(const_cast<EntityInfo*>(GameEntityManager::GetEntityInfo(classId).get())));
  // A record of another kind than the holder's reads as none.
  if (!GetRecord()) LogUtils::Error("{} can't hold the class {}", GetClass().name, classId);
}

MyEntityInfo::Shapes MyEntityInfo::GetPhyInfoDict() const { return ShapesWith({}); }

// The object's shapes by name: its body, and those of `more` that the template has.
MyEntityInfo::Shapes MyEntityInfo::ShapesWith(
    std::initializer_list<std::pair<const char*, Weak<MyPhyInfo>>> more) const {
  Shapes shapes = Empty;
  if (myPhyInfo) shapes["phy"] = myPhyInfo;
  for (auto& [key, shape] : more)
    if (shape) shapes[key] = shape;
  return shapes;
}

// Fixtures list their body under this name alone, and toys under both.
MyEntityInfo::Shapes MyEntityInfo::BodyOnly() const {
  return myPhyInfo ? Shapes{{"rtbody_phy", myPhyInfo}} : Shapes(Empty);
}

// The shapes that stand on the node of the object itself, and not below it.
List<Weak<MyPhyInfo>> MyEntityInfo::OwnShapes() const {
  List<Weak<MyPhyInfo>> shapes = Empty;
  for (auto* shape : node->GetAll<MyPhyInfo>())
    if (shape->node == node) shapes.push_back(shape);
  return shapes;
}

// A patrol always has these two shapes besides its body, even if the template leaves them empty.
MyEntityInfo::Shapes MyPatrolSkillInfo::GetPhyInfoDict() const {
  auto shapes = MyEntityInfo::GetPhyInfoDict();
  shapes["rush"] = myRushPhyInfo;
  shapes["rt_body"] = myRtBodyPhyInfo;
  return shapes;
}
