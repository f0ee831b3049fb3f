#pragma once
#include "core/containers.h"
#include "engine/component.h"

class Label;
class RawImage;

// The picture and name of a game mode that has just opened for the player.
class LevelUpGameImage : public Component {
 public:
  void Init(int32_t gameId);
  COMPONENT(LevelUpGameImage, Component, myImages, myNameText)

 private:
  List<Weak<RawImage>> myImages;
  Weak<Label> myNameText;
};
