#include "battle/objects/stores.h"

#include "battle/objects/entity_holders.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "battle/objects/weapon.h"
#include "battle/triggers/trigger_manager.h"
#include "battle_ui/hud/store_menu.h"
#include "core/random_utils.h"
#include "model/game_entity_manager.h"
#include "net/local_event_manager.h"
#include "presentation/uv_animation.h"
#include "ui/texts/value_texts.h"

[[maybe_unused]] static const bool sRegistered =
    RegisterClasses<Store, AutoStore, AutoStoreInType, ManualStore, SpawnStand, WeaponSpawnObject,
                    WeaponSpawnInTypeObject, WeaponSpawnCatalogObject>();

// DoStart is called once an object has its entity, the record in the match.

// Tells the stand which character the player has: now, and whenever he gets another one.
template <class Stand>
static void FollowOwnCharacter(Stand* stand) {
  if (auto character = MeManager::MainCharacter()) stand->HandleOnCharacterUpdated(/*preChar=*/{}, character);
  MeManager::Instance()->OnCharacterUpdated.Add(stand, &Stand::HandleOnCharacterUpdated);
}

// ---- stands that sell

void AutoStore::Created() {
  Store::Created();
  // The template has the stand in itself, or names one to be put there.
  if (!myStoreObj && myStorePrefab) {
    myStoreObj = myStorePrefab->Copy(node);
    myUVAnimation = myStoreObj->GetBelow<UVAnimation>();
  }
  if (myStoreObj) myText = myStoreObj->GetBelow<StringSetter>();
}

void AutoStore::Started() { FollowOwnCharacter(this); }

void AutoStore::Destroyed() {
  Store::Destroyed();
  RemoveGoods();
  if (auto me = MeManager::Instance()) me->OnCharacterUpdated.RemoveAll(this);
  if (auto character = MeManager::MainCharacterEntity()) character->OnMoneyUpdated.RemoveAll(this);
}

int32_t AutoStore::Faction() const { return myStoreInfo->myInfo->Faction; }

// Follows the money of the player's character, and shows by its colour whose store this is.
void AutoStore::HandleOnCharacterUpdated(const Weak<MyCharacter>& preChar, const Weak<MyCharacter>& postChar) {
  if (preChar) preChar->myCharacterEntity()->OnMoneyUpdated.RemoveAll(this);
  auto character = MeManager::MainCharacterEntity();
  if (!character) return;
  character->OnMoneyUpdated.Add(this, &AutoStore::HandleOnMoneyUpdated);
  UpdateCanBuy();
  if (!postChar) return;  // While the player has no character in the scene, the stand keeps its colour.
  // A store that sells to all has the same colour as one of the enemies.
  for (auto& renderer : myRenderer) Tint(*renderer, Faction() == MeManager::Faction() ? myEnableColor : myDisableColor);
}

void AutoStore::HandleOnMoneyUpdated(CharacterEntity& entity) { UpdateCanBuy(); }

// Nothing while the store has no goods.
std::optional<int32_t> AutoStore::Price() const {
  auto store = myStoreEntity();
  if (!store) return {};
  auto& goods = store->StoreInfo()->EntityIdList;
  if (!goods.HasIndex(store->GoodsIndex) || !GameEntityManager::GetEntityInfo(goods[store->GoodsIndex])) return {};
  return store->GetPrice();
}

// Whether the player's character may buy here and has the money. A store with a faction below 0 sells to all.
bool AutoStore::CanBuy() const {
  auto character = MeManager::MainCharacterEntity();
  auto price = Price();
  return character && price && (Faction() < 0 || Faction() == MeManager::Faction()) && character->Money() >= *price;
}

void AutoStore::UpdateCanBuy() {
  if (myText) myText->SetColor(CanBuy() ? myEnableColor : myDisableColor);
}

// Shows what the store offers now, and its price.
void AutoStore::ShowGoods() {
  auto store = myStoreEntity();
  auto price = Price();
  if (price)
    PutGoods(store->StoreInfo()->EntityIdList[store->GoodsIndex]);
  else
    RemoveGoods();
  if (myText) {
    myText->node->SetActive(price.has_value());  // with the coin beside it
    myText->Set(price ? std::to_string(*price) : "");
  }
  UpdateCanBuy();
}

// Shows a copy of what is for sale.
void AutoStore::PutGoods(int32_t classId) {
  RemoveGoods();
  myGo = GameObjectManager::Instance()->InstantiteModel(classId, node->Position(), node->Rotation());
  auto weapon = myGo ? myGo->Get<Weapon>() : nullptr;
  auto info = GameEntityManager::GetInfo<WeaponInfo>(classId);
  if (!weapon || !info) return;
  // A weapon is shown as where weapons appear: in its own pose, and with an effect.
  myGo->SetPosition(node->Position() + node->Rotation() * info->SpawnOffset);
  myGo->SetRotation(node->Rotation() * Quaternion::Euler(info->SpawnRotation));
  myTrigger = TriggerManager::ExecuteTrigger(weapon->mySpawnTrigger, /*source=*/myGo, /*target=*/myGo);
}

void AutoStore::RemoveGoods() {
  myTrigger.End();
  if (myGo) myGo->Destroy();
  myGo = nullptr;
}

// The ring around the stand fills within that time.
void AutoStore::StartProgress(float seconds) {
  if (seconds <= 0 || !myUVAnimation) return;
  myUVAnimation->mySpeed = {1 / seconds, 1 / seconds};
  myUVAnimation->Reset();
}

// Somebody has bought what was shown. The next goods come after a while.
void AutoStore::Buy(MyCharacter* character, int32_t goodsId) {
  RemoveGoods();
  StartProgress(myStoreEntity()->AutoStoreInfo()->DeliveryInterval);
}

int32_t AutoStoreInType::Faction() const { return myStoreInTypeInfo->myInfo->Faction; }

// The server names the class that is for sale; below 1 there is none, and Buy has taken away what was shown. Stores of
// this kind show no price.
void AutoStoreInType::ShowGoods() {
  auto store = myStoreInTypeEntity();
  if (store->GoodsClassId < 1) return;
  PutGoods(store->GoodsClassId);
  StartProgress(store->AutoStoreInfo()->RefreshInterval);  // until other goods take the place of these
}

// ---- shops

// A store that belongs to one side looks friendly or hostile to the player.
void ManualStore::DoStart() {
  Store::DoStart();
  int32_t faction = myStoreInfo->myInfo->Faction;
  bool belongsToASide = faction != -1;
  if (belongsToASide && myRenderer)
    myRenderer->materials = faction == MeManager::Faction() ? myFriendMats : myEnermyMats;
}

// The player's own character has come in; others aren't noticed. The store may turn to him, and sometimes greets
// him.
void ManualStore::EnterStore() {
  auto character = MeManager::MainCharacter();
  if (myFollowRot && character && !MeManager::Instance()->IsObserve && !myFollow.IsRunning())
    StartFollow(character->node);
  if (auto events = LocalEventManager::Instance();
      events && mySpeek && RandomUtils::Range(0.f, 1.f) < myRobotSpeekPercent) {
    int32_t line = RandomUtils::Range(myRobotSpeekStartIndex, myRobotSpeekMaxIndex + 1);
    events->OnSpeek(node, LanguageManager::GetText(myRobotSpeekPrefix + std::to_string(line)), /*seconds=*/2);
  }
  PlayOnSelf(myEnterTrigger);
}

void ManualStore::LeaveStore() {
  // The player may have opened the store's menu by the shop button.
  if (auto menus = StoreMenuManager::Instance()) menus->Hide(myEntity->_ClassID);
  if (myFollowRot) StopFollow();
}

void ManualStore::StartFollow(Weak<Node> target) { Run(myFollow, Follow(target)); }
void ManualStore::StopFollow() { myFollow.Stop(); }

// Keeps the store turned to the target. Each frame makes a fifth of the turn that is left.
Routine ManualStore::Follow(Weak<Node> target) {
  for (; target; co_await NextFrame()) {
    Vector3 toTarget = target->Position() - node->Position();
    node->SetRotation(Quaternion::Lerp(node->Rotation(), Quaternion::LookRotation({toTarget.x, 0, toTarget.z}), 0.2f));
  }
}

// ---- weapon spawns

void SpawnStand::DoStart() {
  MyGameObject::DoStart();
  GameInit();
}

// The ring around the stand fills within `interval` seconds, and is full at `spawnTime` (ms).
void SpawnStand::InitProgress(float interval, int64_t spawnTime) {
  auto& game = MeManager::MainGame();
  // The weapon has come before the player was in the match.
  if (game && game->Started && TimeManager::CalTimeRemain(spawnTime) <= 0) Spawn();
  if (interval <= 0) return;
  // A ring that is full already needs its speed for the next weapon.
  mySpeed = 1 / interval;
  if (!myUVAnimation) return;
  // Rounded so that the ring is full rather a moment too early than still filling when the weapon appears.
  float done = (interval - std::floor(TimeManager::CalTimeRemain(spawnTime))) / interval;
  myUVAnimation->mySpeed = {mySpeed, mySpeed};
  myUVAnimation->myOffset = {done, done};
}

// The weapon has been taken, and the ring begins to fill for the next one.
void SpawnStand::StartWait() {
  if (myEffect) myEffect->Destroy();
  myEffect = nullptr;
  if (myUVAnimation) myUVAnimation->Reset();
}

// The weapon is there. An effect marks the stand until it is taken.
void SpawnStand::Spawn() {
  if (!myEffect && myEffectPrefab) myEffect = myEffectPrefab->Copy(node);
}

void WeaponSpawnObject::GameInit() {
  InitProgress(myWeaponSpawnEntity()->WeaponSpawnInfo()->Interval, myWeaponSpawnEntity()->SpawnTime());
}

void WeaponSpawnCatalogObject::GameInit() {
  InitProgress(myWeaponSpawnEntity()->WeaponSpawnInfo()->Interval, myWeaponSpawnEntity()->SpawnTime());
  FollowOwnCharacter(this);
}

void WeaponSpawnCatalogObject::Destroyed() {
  if (auto me = MeManager::Instance()) me->OnCharacterUpdated.RemoveAll(this);
  SpawnStand::Destroyed();
}

void WeaponSpawnCatalogObject::Spawn() {
  SpawnStand::Spawn();
  if (myUVAnimation) myUVAnimation->Stop();  // The ring is full now, even if the weapon has come early.
}

// The player has a character, so his side is known. He sees the stands of his enemies in other colours.
void WeaponSpawnCatalogObject::HandleOnCharacterUpdated(const Weak<MyCharacter>& preChar,
                                                        const Weak<MyCharacter>& postChar) {
  if (!postChar) return;
  int32_t faction = myWeaponSpawnInfo->myInfo->Faction;
  bool belongsToASide = faction != -1;
  if (belongsToASide && faction != MeManager::Faction() && myEnemyColor.size() == myRenderer.size())
    for (size_t i = 0; i < myRenderer.size(); ++i) Tint(*myRenderer[i], myEnemyColor[i]);
  if (myFactionObj) myFactionObj->SetActive(belongsToASide);
}
