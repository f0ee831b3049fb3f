#pragma once
// Every screen shows an item of the collection by the same view:
//
//   CollectionItemManager::Instance()->Instantiate(id, *mySlot, count)->SetClickShowDesc();
//   CollectionItemManager::Instance()->ShowIn(*mySlot, id, count);   // in place of what the slot has shown
//
// A scene gets the factory by "Bundles/Prefabs/UI/Collection/Items".

#include "collection/collection_manager.h"
#include "core/callback.h"
#include "engine/world.h"
#include "ui/ui_utils.h"

class Label;
class Mask;
class QualityColor;

// One template a type of item, and one for the others.
struct TypedTemplates {
  static Node& Choose(CollectionType type, const List<CollectionType>& types, const List<Weak<Node>>& templates,
                      Node& other);
};

class CollectionItemUI : public Component {
 public:
  virtual void Init(int32_t classId, int32_t count, bool showRedPoint = false);
  virtual void Init(const CollectionInfo& info, int32_t count, bool showRedPoint = false);
  Ptr<const CollectionInfo> Info() const { return myInfo; }
  static Text GetIcon(const CollectionInfo& info, int32_t count);

  void SetClickShowDesc(std::optional<UIUtils::PosType> posType = {});
  Button& GetOrAddBtn();
  void SetNameVisible(bool b);
  void HideBg();
  void HideBgAndBorder();
  void HideCount();  // until the next Init
  void HideMask();
  COMPONENT(CollectionItemUI, Component, myUseRawSize, myAlwaysShowCount, Optional, myTypeText, myNameText, myImage,
            myCountGo, myCountText, myQualityColor, myBorder, myMask)

 protected:
  virtual void InitRedPoint(bool /*active*/) {}
  virtual void AfterImageConfig();

  Ptr<const CollectionInfo> myInfo;
  List<Weak<Picture>> myImage;

 private:
  void ShowIcon();
  void ShowIconEffect();

  Weak<Label> myTypeText, myNameText, myCountText;
  Weak<Node> myCountGo, myBorder, myIconEffect;
  Weak<QualityColor> myQualityColor;
  Weak<Mask> myMask;
  bool myUseRawSize = false, myAlwaysShowCount = false;
  int32_t myCount = 0;
  List<Vector3> myDefScales, myDefPos;  // of the pictures, as they were authored
  CallbackOwner myShown;
};

class CollectionItemManager : public SceneInstance<CollectionItemManager> {
 public:
  // The view fills its slot's height. An id without a row is logged and gets an empty view.
  Ptr<CollectionItemUI> Instantiate(int32_t classId, Node& slot, int32_t count = 1, bool showRedPoint = false);
  Ptr<CollectionItemUI> Instantiate(const CollectionInfo& info, Node& slot, int32_t count = 1,
                                    bool showRedPoint = false);
  Ptr<CollectionItemUI> InstantiateModel(int32_t classId, Node& slot, int32_t count = 1, bool showRedPoint = false);
  Ptr<CollectionItemUI> InstantiateModel(const CollectionInfo& info, Node& slot, int32_t count = 1,
                                         bool showRedPoint = false);
  Ptr<CollectionItemUI> ShowIn(Node& slot, int32_t classId, int32_t count = 1);  // a click explains it

  void Created() override;
  COMPONENT(CollectionItemManager, Component, myIdList, myTypeList, myPrefabList, myDefPrefab, myTypeModelList,
            myPrefabModelList, Optional, myIdPrefabList)

 private:
  List<int32_t> myIdList;
  List<CollectionType> myTypeList, myTypeModelList;
  List<Weak<Node>> myIdPrefabList, myPrefabList, myPrefabModelList;
  Weak<Node> myDefPrefab;
};

// A small sign of an item's type.
class CollectionTypeIcon : public Component {
 public:
  void Init(int32_t collectionId);
  void Init(const CollectionInfo& info) { Init(info.CollectionType); }
  void Init(CollectionType type);
  void HideAll();
  COMPONENT(CollectionTypeIcon, Component, myCollectionTypes, myObjs)

 private:
  List<CollectionType> myCollectionTypes;
  List<Weak<Node>> myObjs;  // one a type
};

// An amount of a currency.
class PlayerItemUI : public Component {
 public:
  void Init(PlayerItemType itemType, int32_t val);
  COMPONENT(PlayerItemUI, Component, myImage, myMoneyText)

 private:
  Weak<Picture> myImage;
  Weak<Label> myMoneyText;
};
