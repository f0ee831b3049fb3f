#pragma once
// The "new" marks: they stand for entries that the player has got in this session and hasn't looked at yet. A button of
// the lobby gets such a mark by a child with {"CollectionTypesNewMark": {"myRewardTypes": ["Spray"], "myContent": …}}.
// A screen takes the marks away when the player looks at the items: NewMarks().RemoveNewCollectionsById(id).

#include "collection/collection_manager.h"
#include "lobby/red_points.h"

// A component that shows whether there are marks. When marks have come or gone, the manager calls these three in this
// order at the end of the frame. Meanwhile no mark may be changed.
struct ICollectionNewMark {
  virtual ~ICollectionNewMark() = default;
  virtual void BeforeNewCollectionUpdate() = 0;
  virtual void OnNewCollectionUpdate(int32_t index, const CollectionInfo& info) = 0;  // once for each marked entry
  virtual void AfterNewCollectionUpdate() = 0;
};

class CollectionNewMarkManager : public MonoSingleton<CollectionNewMarkManager> {
 public:
  using Condition = std::function<bool(const CollectionInfo&)>;

  void AddNewCollections(int32_t index);  // An index is that of one of the player's entries.
  void RemoveNewCollections(int32_t index);
  void RemoveNewCollectionsById(int32_t collectionId);  // takes one mark away, also when several entries have that id
  void RemoveNewCollections(const Condition& condition);
  void RemoveNewCollectionType(CollectionType type) { RemoveNewCollectionTypes({type}); }
  void RemoveNewCollectionTypes(const List<CollectionType>& types);
  List<int32_t> GetNewCollectionList(CollectionType type) const { return GetNewCollectionList(List{type}); }
  List<int32_t> GetNewCollectionList(const List<CollectionType>& types) const;
  bool IsNewCollection(int32_t index) const { return NewCollections.contains(index); }

  void Register(ICollectionNewMark& newMark);  // ends by itself when the component is destroyed
  void UnRegister(ICollectionNewMark& newMark);
  void TriggerUpdate() { NeedUpdate = true; }               // All components are told at the end of this frame.
  void TriggerUpdateAddition(ICollectionNewMark& newMark);  // Only this component is told then.

  static constexpr LateStep kLateStep = LateStep::Widgets;
  void Created() override;
  void LateFrame() override;
  COMPONENT(CollectionNewMarkManager, Component)

 private:
  using Observers = List<Weak<Component>>;
  bool CheckUpdating() const;
  List<int32_t> MarkedEntries(const Condition& condition) const;
  void UpdateNewMarks(const Observers& observers);
  void PlayerUpdateHandler();
  void OnCollectionEquip(Player& player, CollectionType collectionType, int32_t id);
  void OnCollectionRemove(Player& player, int32_t index, const CollectionInfo& info, int32_t count);

  Set<int32_t> NewCollections;   // indexes of the marked entries
  Observers RegisteredNewMarks;  // components that are told of each change
  Observers AdditionNewMarks;    // further ones that are told at the end of this frame
  int32_t PlayerId = 0;
  bool NeedUpdate = false, Updating = false;
};

inline CollectionNewMarkManager& NewMarks() { return *CollectionNewMarkManager::Instance(); }

// Shows its content while at least one marked entry is of those that it watches: here any, in the classes below those
// with certain ids or types.
class CollectionNewMark : public RedPoint, public ICollectionNewMark {
 public:
  void BeforeNewCollectionUpdate() override { myFoundCount = 0; }
  void OnNewCollectionUpdate(int32_t index, const CollectionInfo& info) override;
  void AfterNewCollectionUpdate() override;
  RedPointType GetRedPointType() override { return RedPointType::New; }
  int32_t WaitingCount() override { return myFoundCount; }
  void Started() override;
  COMPONENT(CollectionNewMark, RedPoint, myContent)

 protected:
  virtual bool Watches(const CollectionInfo&) const { return true; }

 private:
  Weak<Node> myContent;
  int32_t myFoundCount = 0;
};

class CollectionListNewMark : public CollectionNewMark {
 public:
  List<int32_t> myIdList;
  COMPONENT(CollectionListNewMark, CollectionNewMark, myIdList)

 private:
  bool Watches(const CollectionInfo& info) const override { return myIdList.contains(info.Id); }
};

class CollectionTypesNewMark : public CollectionNewMark {
 public:
  List<CollectionType> myRewardTypes;
  COMPONENT(CollectionTypesNewMark, CollectionNewMark, myRewardTypes)

 private:
  bool Watches(const CollectionInfo& info) const override { return myRewardTypes.contains(info.CollectionType); }
};
