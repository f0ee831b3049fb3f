#include "battle/objects/regions.h"

#include "battle/objects/entity_holders.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "battle/terrain/grass_manager.h"

[[maybe_unused]] static const bool sRegistered =
    RegisterClasses<Grass, ReduceRegionObject, SmokeRegionObject, RoofRegionObject, FallRegionObject, C4RegionObject,
                    DriftingRegionObject, FactionRegionObject, OperateObject, OperateSkillObject, MonsterSpawnObject,
                    GarbageObject, Exit, Portal>();

// DoStart is called once an object has its entity, the record in the match.

// Plays the animation of vanishing after that time, if there is one. The time counts from when this client shows the
// region. Who comes into the match later sees no fading, as the server removes the region before.
static void FadeOutLater(Component& owner, Weak<Animator> animator, float seconds) {
  owner.After(seconds, [animator] {
    if (animator && animator->HasState("fadeout")) animator->Play("fadeout");
  });
}

// Grass that a character has made hides his side, and may wither after a while.
void Grass::DoStart() {
  MyGameObject::DoStart();
  auto& entity = myEntity.To<GrassEntity>();
  if (auto maker = GameObjectManager::Find<MyCharacter>(entity.SourceInfo.Id)) myFaction = maker->GetFaction();
  if (entity.DestroyTime > 0) FadeOutLater(*this, myAnimator, entity.DestroyTime);
}

void Grass::Enter(const Ref<CharacterEntity>& entity) {
  if (auto manager = GrassManager::Instance()) manager->Enter(entity, this);
}

void Grass::Leave(const Ref<CharacterEntity>& entity) {
  if (auto manager = GrassManager::Instance()) manager->Leave(entity, this);
}

int32_t Grass::GetFaction() const { return myGrassInfo->myInfo->FactionLimit ? myFaction : -1; }

void ReduceRegionObject::Created() {
  SetInstance();
  MyGameObject::Created();
}

float ReduceRegionObject::Radius() const {
  return myReduceRegionInfo->myInfo->PhyInfo.To<PhyCircleInfo>().Radius * Scale;
}

void ReduceRegionObject::DoStart() {
  MyGameObject::DoStart();
  Run(Shrink());
}

// The region shrinks from its start on, a little at each tick, until it has its least size.
Routine ReduceRegionObject::Shrink() {
  auto entity = myEntity.As<ReduceRegionEntity>();
  auto info = entity->ReduceRegionInfo();
  for (int64_t start = entity->StartTime();; co_await Seconds(info->ReduceTick)) {
    float left = 1 - TimeManager::CalcTimeElapsed(start) * info->ScaleReduceSpeed;
    Scale = MathUtils::Clamp(/*min=*/info->MinScale, /*max=*/1.f, left);
    node->SetLocalScale({Scale, 1, Scale});
    if (Scale <= info->MinScale) break;
  }
}

// Smoke fades before the server takes it away.
void SmokeRegionObject::DoStart() {
  MyGameObject::DoStart();
  auto& entity = myEntity.To<SmokeRegionEntity>();
  node->SetLocalScale({entity.Scale, 1, entity.Scale});
  FadeOutLater(*this, myAnimator, entity.DestroyTime - myPreFadeoutTime);
}

// A roof is hidden while the player's character is below it.
void RoofRegionObject::Hide() { myRoof->SetActive(false); }
void RoofRegionObject::Show() { myRoof->SetActive(true); }

void OperateObject::DoStart() {
  MyGameObject::DoStart();
  if (myHideForFaction) myVisibleObj->SetActive(MeManager::Faction() == myEntity.To<OperateEntity>().Faction);
}
