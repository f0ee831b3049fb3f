#include "collection/screens/kit_points.h"

#include "account/me.h"
#include "collection/better_kits.h"
#include "collection/new_marks.h"
#include "collection/weapon_kit_manager.h"
#include "collection/weapon_skins.h"
#include "ui/parts.h"

// For the kits and skins of all weapons.
class AllWeaponKitAndSkinRedPoint : public KitAndSkinPoints {
 public:
  COMPONENT(AllWeaponKitAndSkinRedPoint, KitAndSkinPoints)

 private:
  bool IsCounted(const CollectionInfo& info) const override;
  int32_t RedCount() const override { return 0; }  // Its red point has no number.
  int32_t BlueCount() const override;
};

REGISTER_COMPONENT(KitAndSkinPoints)
REGISTER_COMPONENT(AllWeaponKitAndSkinRedPoint)
REGISTER_COMPONENT(WeaponSkinRedPoint)
REGISTER_COMPONENT(WeaponKitAndSkinRedPoint)
REGISTER_COMPONENT(FreeWeaponKitRedPoint)

void KitAndSkinPoints::Started() {
  NewMarks().Register(*this);
  // Only the lobby has this counter. Elsewhere there are no blue points.
  if (auto counter = KitBluePointManager::Instance()) counter->OnBlueCountUpdated.Add(this, &KitAndSkinPoints::Refresh);
  Refresh();
}

void KitAndSkinPoints::Refresh() {
  // In place of a higher number the red point has dots, and the blue one its myMaxText.
  constexpr int32_t kHighestShown = 99;
  bool isRed = myFitKitCount >= 1;
  int32_t blueCount = !isRed && KitBluePointManager::Instance() ? BlueCount() : 0;
  Parts::Show(myRedPoint, isRed);
  Parts::Show(myBluePoint, blueCount >= 1);
  Parts::SetText(myRedCount, RedCount() > kHighestShown ? "..." : ToText(RedCount()));
  Parts::SetText(myBlueCount, ToText(blueCount));
  if (myBlueCount) myBlueCount->SetEnabled(blueCount <= kHighestShown);
  Parts::Show(myMaxText, blueCount > kHighestShown);
  Show(isRed);  // RedPoint tells the group of points above this one. Blue points don't count there.
}

bool AllWeaponKitAndSkinRedPoint::IsCounted(const CollectionInfo& info) const {
  return info.CollectionType == CollectionType::WeaponSkin || WeaponKitManager::GetInfo(info.Id);
}

// Refresh calls this only if the scene has a KitBluePointManager.
int32_t AllWeaponKitAndSkinRedPoint::BlueCount() const {
  int32_t sum = 0;
  for (auto& [weapon, count] : KitBluePointManager::Instance()->myBlueCountDict) sum += count;
  return sum;
}

void WeaponSkinRedPoint::Init(int32_t weaponId) {
  myWeaponId = weaponId;
  NewMarks().TriggerUpdateAddition(*this);
}

bool WeaponSkinRedPoint::IsCounted(const CollectionInfo& info) const {
  return info.CollectionType == CollectionType::WeaponSkin && WeaponSkinManager::GetWeaponId(info.Id) == myWeaponId;
}

bool WeaponKitAndSkinRedPoint::IsCounted(const CollectionInfo& info) const {
  return WeaponSkinRedPoint::IsCounted(info) || WeaponKitManager::CanWear(Me(), myWeaponId, info.Id);
}

int32_t WeaponKitAndSkinRedPoint::BlueCount() const {
  return KitBluePointManager::Instance()->myBlueCountDict.Get(myWeaponId);
}

// ---- the arrow

void FreeWeaponKitRedPoint::Init(Ptr<const WeaponKitInfo> info) {
  myInfo = info;
  if (IsActive()) Enabled();
}

void FreeWeaponKitRedPoint::Enabled() {
  MeManager::Instance()->OnPlayerUpdate.Add(this, &FreeWeaponKitRedPoint::FollowPlayer);
  FollowPlayer();
}

// Called with each new record of the player, whose events must be listened to anew.
void FreeWeaponKitRedPoint::FollowPlayer() {
  if (!myInfo || !MeManager::MainPlayer()) return;
  auto changed = [this](Player&, int32_t weaponId, auto...) {
    if (IsActive() && myInfo && weaponId == myInfo->FitWeapon) UpdateObj();
  };
  Me().OnWeaponKitWearChanged.Add(this, changed);
  Me().OnWearedKitLock.Add(this, changed);
  UpdateObj();
}

// There is no arrow when all kits that this one could replace are locked.
void FreeWeaponKitRedPoint::UpdateObj() {
  auto rating = RateKit(Me(), *myInfo);
  Parts::Show(myUpObj, rating == KitRating::Up);
  Parts::Show(myEqualObj, rating == KitRating::Equal);
  Parts::Show(myDownObj, rating == KitRating::Down);
}
