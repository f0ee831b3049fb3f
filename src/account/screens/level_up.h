#pragma once
#include "core/containers.h"
#include "engine/component.h"

class Label;
class RawImage;

// A game that has just opened for the player.
class LevelUpGameImage : public Component {
 public:
  void Init(int32_t gameId);
  COMPONENT(LevelUpGameImage, Component, myImages, myNameText)

 private:
  List<Weak<RawImage>> myImages;
  Weak<Label> myNameText;
};
