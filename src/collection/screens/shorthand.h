#pragma once
// What the sources of the collection's screens say again and again.

#include "account/me.h"
#include "collection/new_marks.h"
#include "engine/animator.h"
#include "ui/parts.h"
#include "ui/windows/broadcast_manager.h"

namespace shorthand {
inline CollectionNewMarkManager& Marks() { return *CollectionNewMarkManager::Instance(); }
inline const CollectionInfo& RowOf(int32_t id) { return *CollectionManager::GetCollectionInfo(id); }
inline Text NameOfItem(int32_t id) { return LanguageManager::GetText(RowOf(id).Name); }

inline void Toast(std::string_view key) { BroadcastManager::SystemMsg(LanguageManager::GetText(key)); }
inline bool Refused(int32_t errCode) {  // and tells why
  if (errCode != 0) BroadcastManager::SystemMsg(LanguageManager::GetErrText(errCode));
  return errCode != 0;
}

// Each does nothing for a part or a state that the template leaves out.
inline void Paint(const Weak<Picture>& image, const Text& sprite) {
  if (image) image->sprite = ResourceManager::LoadSprite(sprite);
}
inline void Play(const Weak<Animator>& animator, const Text& state, int layer = 0) {
  if (animator && !state.empty()) animator->Play(state, layer);
}
inline bool IsShown(const Weak<Node>& part) { return part && part->IsActiveSelf(); }
template <class T>
void ShowOnly(const List<Weak<T>>& parts, int at) {
  for (int i = 0; i < parts.Count(); ++i) Parts::Show(parts[i], i == at);
}
}  // namespace shorthand
