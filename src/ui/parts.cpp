#include "ui/parts.h"

#include "engine/animator.h"
#include "startup/resource_manager.h"

void Parts::Paint(const Weak<Picture>& part, const Text& sprite) {
  if (part) part->sprite = ResourceManager::LoadSprite(sprite);
}

void Parts::Play(const Weak<Animator>& part, const Text& state, int layer) {
  if (part && !state.empty()) part->Play(state, layer);
}
