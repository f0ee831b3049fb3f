// The views of items that show more than a picture.

#include "battle/triggers/effect_handle.h"
#include "collection/screens/item_views.h"
#include "collection/screens/kit_points.h"
#include "collection/weapon_kit_manager.h"
#include "lobby/ui_models.h"
#include "social/emotions.h"
#include "ui/parts.h"

// A pose, struck by the plain model.
class CollectionItemActionModelUI : public CollectionItemUI {
 public:
  COMPONENT(CollectionItemActionModelUI, CollectionItemUI, myCharacterSlot)

 private:
  void Init(const CollectionInfo& info, int32_t count, bool showRedPoint) override;
  Weak<ModelView> myCharacterSlot;
  EffectHandle myTrigger;
};

class CollectionItemCharacterModelUI : public CollectionItemUI {
 public:
  COMPONENT(CollectionItemCharacterModelUI, CollectionItemUI, myCharacterSlot)

 private:
  void Init(const CollectionInfo& info, int32_t count, bool showRedPoint) override;
  Weak<ModelView> myCharacterSlot;
};

class CollectionItemEmotionUI : public CollectionItemUI {
 public:
  COMPONENT(CollectionItemEmotionUI, CollectionItemUI, myGifItem)

 private:
  void Init(const CollectionInfo& info, int32_t count, bool showRedPoint) override;
  Weak<GifEmotionItem> myGifItem;
};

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
  bool moves = EmotionInfoManager::IsGif(info.Id);
  if (moves) myGifItem->Init(info.Id);
  myGifItem->SetEnabled(moves);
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
