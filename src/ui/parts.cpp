/*
 * Loads a sprite or plays a state only if the part exists, so a missing one costs no load.
 */
#include "ui/parts.h"

#include "engine/animator.h"
#include "startup/art_cache.h"

void Parts::SetSprite(const Weak<Picture>& part, const Text& sprite) {
  if (part) part->sprite = ResourceManager::LoadSprite(sprite);
}

void Parts::Play(const Weak<Animator>& part, const Text& state, int layer) {
  if (part && !state.empty()) part->Play(state, layer);
}
