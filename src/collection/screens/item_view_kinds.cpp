// The views of items (item_views.h) for types that show more than a picture, and the small picture of an item's type.

#include "battle/triggers/effect_handle.h"
#include "collection/screens/item_views.h"
#include "collection/screens/kit_points.h"
#include "collection/weapon_kit_manager.h"
#include "lobby/ui_models.h"
#include "social/emotions.h"
#include "ui/parts.h"

// A pose, which a plain figure strikes.
class CollectionItemActionModelUI : public CollectionItemUI {
 public:
  COMPONENT(CollectionItemActionModelUI, CollectionItemUI, myCharacterSlot)

 private:
  void Init(const CollectionInfo& info, int32_t count, bool showRedPoint) override;
  Weak<ModelView> myCharacterSlot;
  EffectHandle myTrigger;
};

// A hero or a skin as a model.
class CollectionItemCharacterModelUI : public CollectionItemUI {
 public:
  COMPONENT(CollectionItemCharacterModelUI, CollectionItemUI, myCharacterSlot)

 private:
  void Init(const CollectionInfo& info, int32_t count, bool showRedPoint) override;
  Weak<ModelView> myCharacterSlot;
};

// An emotion, which may be animated.
class CollectionItemEmotionUI : public CollectionItemUI {
 public:
  COMPONENT(CollectionItemEmotionUI, CollectionItemUI, myGifItem)

 private:
  void Init(const CollectionInfo& info, int32_t count, bool showRedPoint) override;
  Weak<GifEmotionItem> myGifItem;
};

// A kit, with an arrow that tells whether it is better than what its weapon wears.
class CollectionItemWeaponKitUI : public CollectionItemUI {
 public:
  COMPONENT(CollectionItemWeaponKitUI, CollectionItemUI, myKitRedPoint)

 private:
  void InitRedPoint(bool active) override;
  Weak<FreeWeaponKitRedPoint> myKitRedPoint;
};

REGISTER_COMPONENT(CollectionItemActionModelUI)
REGISTER_COMPONENT(CollectionItemCharacterModelUI)
REGISTER_COMPONENT(CollectionItemEmotionUI)
REGISTER_COMPONENT(CollectionItemWeaponKitUI)
REGISTER_COMPONENT(CollectionTypeIcon)

void CollectionItemActionModelUI::Init(const CollectionInfo& info, int32_t count, bool showRedPoint) {
  CollectionItemUI::Init(info, count, showRedPoint);
  myTrigger.End();
  if (auto model = myCharacterSlot->Show(Const::BLACK_MAN_ID))
    myTrigger = CompleteActionManager::PlayCompleteAction(*model->node, info.Id);
}

void CollectionItemCharacterModelUI::Init(const CollectionInfo& info, int32_t count, bool showRedPoint) {
  CollectionItemUI::Init(info, count, showRedPoint);
  myCharacterSlot->Show(info.Id);
}

void CollectionItemEmotionUI::Init(const CollectionInfo& info, int32_t count, bool showRedPoint) {
  CollectionItemUI::Init(info, count, showRedPoint);
  bool isAnimated = EmotionInfoManager::IsGif(info.Id);
  if (isAnimated) myGifItem->Init(info.Id);
  myGifItem->SetEnabled(isAnimated);
}

void CollectionItemWeaponKitUI::InitRedPoint(bool active) {
  Parts::Show(myKitRedPoint, active);
  if (myKitRedPoint && active) myKitRedPoint->Init(WeaponKitManager::GetInfo(myInfo->Id));
}

void CollectionTypeIcon::Init(int32_t collectionId) { Init(*CollectionManager::GetCollectionInfo(collectionId)); }

void CollectionTypeIcon::Init(CollectionType type) {
  for (int i = 0; i < myObjs.Count(); ++i) Parts::Show(myObjs[i], myCollectionTypes[i] == type);
}

void CollectionTypeIcon::HideAll() { Parts::Show(myObjs, false); }
