#pragma once
// Every screen shows an item by the same view, a small picture with a frame in the colour of its quality:
//
//   CollectionItemManager::Instance()->ShowIn(*mySlot, id, count);
//
// It looks the same everywhere, but some types of items have a template of their own. The manager comes into a scene by
// "Bundles/Prefabs/UI/Collection/Items".

#include "collection/collection_manager.h"
#include "core/callback.h"
#include "engine/world.h"
#include "ui/ui_utils.h"

class Label;
class Mask;
class QualityColor;

// Chooses the template for a type of item. `types` and `templates` belong together; `other` is for all other types.
struct TypedTemplates {
  static Node& Choose(CollectionType type, const List<CollectionType>& types, const List<Weak<Node>>& templates,
                      Node& other);
};

class CollectionItemUI : public Component {
 public:
  // `classId` is the item's id, and a count of 1 isn't written. `showRedPoint` lets kits tell whether they are better
  // than what their weapon wears.
  virtual void Init(int32_t classId, int32_t count, bool showRedPoint = false);
  virtual void Init(const CollectionInfo& info, int32_t count, bool showRedPoint = false);
  Ptr<const CollectionInfo> Info() const { return myInfo; }        // null before Init
  static Text GetIcon(const CollectionInfo& info, int32_t count);  // of currencies it depends on the count

  // A click opens a tip that explains the item, at the given side of the view or where there is room.
  void SetClickShowDesc(std::optional<UIUtils::PosType> posType = {});
  Button& GetOrAddBtn();  // the button that covers the view
  void SetNameVisible(bool visible);
  void HideBg();
  void HideBgAndBorder();
  void HideCount();  // The next Init shows it again.
  void HideMask();
  COMPONENT(CollectionItemUI, Component, myUseRawSize, myAlwaysShowCount, Optional, myTypeText, myNameText, myImage,
            myCountGo, myCountText, myQualityColor, myBorder, myMask)

 protected:
  virtual void InitRedPoint(bool /*active*/) {}
  virtual void AfterImageConfig();  // once the pictures are set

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
  List<Vector3> myDefScales, myDefPos;  // the size and the place that each picture has in the template
  CallbackOwner myShown;                // drops an effect that arrives when another item is shown already
};

class CollectionItemManager : public SceneInstance<CollectionItemManager> {
 public:
  // Both make a view as high as the slot, beside what is in there already. An unknown id gets an empty view.
  // InstantiateModel prefers templates that show the item as a model.
  Ptr<CollectionItemUI> Instantiate(int32_t classId, Node& slot, int32_t count = 1, bool showRedPoint = false);
  Ptr<CollectionItemUI> Instantiate(const CollectionInfo& info, Node& slot, int32_t count = 1,
                                    bool showRedPoint = false);
  Ptr<CollectionItemUI> InstantiateModel(int32_t classId, Node& slot, int32_t count = 1, bool showRedPoint = false);
  Ptr<CollectionItemUI> InstantiateModel(const CollectionInfo& info, Node& slot, int32_t count = 1,
                                         bool showRedPoint = false);
  // Replaces the view that the slot has shown; its other children stay. A click on the new view explains the item.
  Ptr<CollectionItemUI> ShowIn(Node& slot, int32_t classId, int32_t count = 1);

  void Created() override;
  COMPONENT(CollectionItemManager, Component, myIdList, myTypeList, myPrefabList, myDefPrefab, myTypeModelList,
            myPrefabModelList, Optional, myIdPrefabList)

 private:
  List<int32_t> myIdList;
  List<CollectionType> myTypeList, myTypeModelList;
  List<Weak<Node>> myIdPrefabList, myPrefabList, myPrefabModelList;
  Weak<Node> myDefPrefab;
};

// A small picture that tells an item's type.
class CollectionTypeIcon : public Component {
 public:
  void Init(int32_t collectionId);
  void Init(const CollectionInfo& info) { Init(info.CollectionType); }
  void Init(CollectionType type);
  void HideAll();
  COMPONENT(CollectionTypeIcon, Component, myCollectionTypes, myObjs)

 private:
  List<CollectionType> myCollectionTypes;
  List<Weak<Node>> myObjs;  // one for each type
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
