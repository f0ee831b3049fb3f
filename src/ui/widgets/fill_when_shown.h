#pragma once
// Components that fill their node by themselves when it is first shown: with templates, pictures or a tip.

#include "core/containers.h"
#include "engine/node.h"

class Label;
class RawImage;

// Fills each slot with a copy of a template, once that is loaded.
class LoadPrefabAsync : public Component {
 public:
  void Started() override;
  COMPONENT(LoadPrefabAsync, Component, mySlots, myPrefabs)

 private:
  List<Weak<Node>> mySlots;
  List<Text> myPrefabs;
};

class LoadRawImageAsync : public Component {
 public:
  void Started() override;
  COMPONENT(LoadRawImageAsync, Component, myImages, myTextures)

 private:
  List<Weak<RawImage>> myImages;
  List<Text> myTextures;
};

// Shows any one of several pictures.
class RandomRawImage : public Component {
 public:
  void Started() override;
  COMPONENT(RandomRawImage, Component, myImageNames, myImage)

 private:
  List<Text> myImageNames;
  Weak<RawImage> myImage;
};

// Shows the tips in turn, another one each time, also after a restart.
class RandomTip : public Component {
 public:
  void Started() override;
  COMPONENT(RandomTip, Component, myText)

 private:
  Weak<Label> myText;
};
