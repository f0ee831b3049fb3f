#pragma once
// What templates load by themselves when they are shown.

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

// Any one of several pictures.
class RandomRawImage : public Component {
 public:
  void Started() override;
  COMPONENT(RandomRawImage, Component, myImageNames, myImage)

 private:
  List<Text> myImageNames;
  Weak<RawImage> myImage;
};

// The next tip at each showing, also from one run of the client to the next.
class RandomTip : public Component {
 public:
  void Started() override;
  COMPONENT(RandomTip, Component, myText)

 private:
  Weak<Label> myText;
};

// Nodes of a template by name, for code that looks for them.
class ScriptData : public Component {
 public:
  Node* Get(std::string_view key) const;  // none for an unknown one; of several the last
  COMPONENT(ScriptData, Component, myNames, myObjects)

 private:
  List<Text> myNames;
  List<Weak<Node>> myObjects;
};
