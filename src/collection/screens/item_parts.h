#pragma once
// Small helpers for screens that show items. A "part" is a member that a template fills; as with ui/parts.h it may be
// missing, and then nothing happens.

#include "collection/collection_manager.h"
#include "ui/parts.h"

struct ItemParts {
  // The row of an item, whose id must exist; see CollectionManager::GetCollectionInfo for others.
  static const CollectionInfo& InfoOf(int32_t id) { return *CollectionManager::GetCollectionInfo(id); }
  // The names in the player's language.
  static Text Name(int32_t id) { return LanguageManager::GetText(InfoOf(id).Name); }
  static Text Name(PlayerItemType currency) { return LanguageManager::GetText(NameOf(currency)); }
  // As it is called within a sentence: "diamonds", where the item's name is "Diamonds".
  static Text NameInSentence(PlayerItemType currency);

  // What the item is. A skin can be had before its hero, and is of no use until then: the text says so to a player who
  // lacks the hero.
  static Text Description(const CollectionInfo& info);

  // How long the player still has the item, as "3 d left". Empty if he has it for good, or has several.
  static Text TimeLeft(const CollectionInfo& info);

  // Sets a picture; by an empty name it stays as it is.
  static void ShowIcon(const Weak<Picture>& part, const Text& sprite);
  static void ShowIcon(const Weak<Picture>& part, int32_t id) { ShowIcon(part, InfoOf(id).Icon); }
  static void ShowIcon(const Weak<Picture>& part, PlayerItemType currency) {
    ShowIcon(part, InfoOf(static_cast<int32_t>(currency)).Icon);
  }
  // Shows the first item of a reward in the slot. Of none, or of an empty one, the slot stays empty.
  static void ShowFirst(Node& slot, Ptr<const Map<int32_t, int32_t>> reward);

  // Puts a copy of `shape` into the slot and shows it. Null when either is missing.
  static Node* ShowCopy(const Weak<Node>& shape, const Weak<Node>& slot);
  static void Remove(const Weak<Node>& part);  // hides the node at once and destroys it

  // For a window that is about to ask for something which the player pays with this item. If the link breaks before the
  // reply, his next record tells whether he has paid. Then the window closes, or he could pay twice.
  static void CloseWindowIfPaid(const Component& part, int32_t id);

  // A list with one reward, for windows that show such lists. The player isn't given anything.
  static List<Ref<ChestRewardData>> SingleReward(int32_t id, int32_t amount);

  // For two lists of which each value belongs to the key at the same index. `other` is the result when there is none.
  template <class K, class V>
  static V ValueAt(const List<V>& values, const List<K>& keys, const K& key, V other = {}) {
    return ValueAt(values, keys.IndexOf(key), other);
  }
  template <class V>
  static V ValueAt(const List<V>& values, int index, V other = {}) {
    return values.HasIndex(index) ? values[index] : other;
  }
  template <class V>
  static V ValueAtOrLast(const List<V>& values, int index) {  // An index behind the end gives the last value.
    return ValueAt(values, std::min(index, values.Count() - 1));
  }
};
