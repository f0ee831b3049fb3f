#pragma once
// What screens show of items. As with ui/parts.h, each part may be missing.

#include "battle/triggers/effect_handle.h"
#include "collection/collection_manager.h"
#include "ui/parts.h"

class ModelView;
class ModelViewer;

struct ItemParts {
  static const CollectionInfo& InfoOf(int32_t id) { return *CollectionManager::GetCollectionInfo(id); }
  static Text Name(int32_t id) { return LanguageManager::GetText(InfoOf(id).Name); }
  static Text Name(PlayerItemType currency) { return LanguageManager::GetText(NameOf(currency)); }
  // As it is called within a sentence: "diamonds", where the item's name is "Diamonds".
  static Text NameInSentence(PlayerItemType currency);

  static void ShowIcon(const Weak<Picture>& part, const Text& sprite);
  static void ShowIcon(const Weak<Picture>& part, int32_t id) { ShowIcon(part, InfoOf(id).Icon); }
  static void ShowIcon(const Weak<Picture>& part, PlayerItemType currency) {
    ShowIcon(part, InfoOf(static_cast<int32_t>(currency)).Icon);
  }
  static void ShowFirst(Node& slot, Ptr<const Map<int32_t, int32_t>> reward);  // or nothing

  static Node* ShowCopy(const Weak<Node>& shape, const Weak<Node>& slot);  // a copy, shown
  static void Remove(const Weak<Node>& part);

  static List<Ref<ChestRewardData>> SingleReward(int32_t id, int32_t amount);  // a list of one reward, only to be shown

  // Of two lists side by side: the entry at the place of a key.
  template <class K, class V>
  static V ValueAt(const List<V>& values, const List<K>& keys, const K& key, V other = {}) {
    return ValueAt(values, keys.IndexOf(key), other);
  }
  template <class V>
  static V ValueAt(const List<V>& values, int index, V other = {}) {
    return values.HasIndex(index) ? values[index] : other;
  }
  template <class V>
  static V ValueAtOrLast(const List<V>& values, int index) {  // the last one serves all places behind it
    return ValueAt(values, std::min(index, values.Count() - 1));
  }
};

// An item as a model, for the types of its list: a hero, a skin or a toy itself, a pose as the plain figure strikes it.
// It stands beside a ModelView, and hides its node for other items.
class RewardModel : public Component {
 public:
  bool Init(const CollectionInfo& info);  // whether it shows it
  void Play();
  void TurnBy(ModelViewer& viewer);

  void Disabled() override;
  COMPONENT(RewardModel, Component, myTypes)

 private:
  List<CollectionType> myTypes;
  Ptr<const CollectionInfo> myInfo;
  EffectHandle myActionTrigger;
};
