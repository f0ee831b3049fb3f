#pragma once
// Which of the player's entries have come in this session and haven't been looked at. A button of the lobby gets its
// flag by a child with {"CollectionTypesNewMark": {"myRewardTypes": ["Spray"], "myContent": …}}.

#include "collection/collection_manager.h"
#include "lobby/red_points.h"

// A component that shows marks. It is told at the end of a frame, at most once, and may change no mark meanwhile.
struct ICollectionNewMark {
  virtual ~ICollectionNewMark() = default;
  virtual void BeforeNewCollectionUpdate() = 0;
  virtual void OnNewCollectionUpdate(int32_t index, const CollectionInfo& info) = 0;  // for each marked entry
  virtual void AfterNewCollectionUpdate() = 0;
};

class CollectionNewMarkManager : public MonoSingleton<CollectionNewMarkManager> {
 public:
  using Condition = std::function<bool(const CollectionInfo&)>;

  void AddNewCollections(int32_t index);
  void RemoveNewCollections(int32_t index);
  void RemoveNewCollectionsById(int32_t collectionId);  // of one entry only
  void RemoveNewCollections(const Condition& condition);
  void RemoveNewCollectionType(CollectionType type) { RemoveNewCollectionTypes({type}); }
  void RemoveNewCollectionTypes(const List<CollectionType>& types);
  List<int32_t> GetNewCollectionList(CollectionType type) const { return GetNewCollectionList(List{type}); }
  List<int32_t> GetNewCollectionList(const List<CollectionType>& types) const;
  bool IsNewCollection(int32_t index) const { return NewCollections.contains(index); }

  void Register(ICollectionNewMark& newMark);  // until it is destroyed
  void UnRegister(ICollectionNewMark& newMark);
  void TriggerUpdate() { NeedUpdate = true; }
  void TriggerUpdateAddition(ICollectionNewMark& newMark);  // of this one alone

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

  Set<int32_t> NewCollections;
  Observers RegisteredNewMarks, AdditionNewMarks;
  int32_t PlayerId = 0;
  bool NeedUpdate = false, Updating = false;
};

inline CollectionNewMarkManager& NewMarks() { return *CollectionNewMarkManager::Instance(); }

// A flag that shows while any marked entry is one of its own.
class CollectionNewMark : public RedPoint, public ICollectionNewMark {
 public:
  void BeforeNewCollectionUpdate() override { myFound = false; }
  void OnNewCollectionUpdate(int32_t index, const CollectionInfo& info) override;
  void AfterNewCollectionUpdate() override;
  RedPointType GetRedPointType() override { return RedPointType::New; }
  void Started() override;
  COMPONENT(CollectionNewMark, RedPoint, myContent)

 protected:
  virtual bool Watches(const CollectionInfo&) const { return true; }

 private:
  Weak<Node> myContent;
  bool myFound = false;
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
