#pragma once
// Components that show a value: a number on a thing of the world, a counter, the texts of an id.

#include "core/containers.h"
#include "core/vector.h"
#include "engine/node.h"

class Label;
class Material;
class Picture;
class TextMesh;
struct Sprite;

// The base of what shows a text, mostly a number. Who sets it needn't know whether that is drawn by letters or
// pictures.
class StringSetter : public Component {
 public:
  virtual void Set(const Text&) {}
  virtual void SetColor(Color) {}
  COMPONENT(StringSetter, Component)
};

class Text3DSetter : public StringSetter {
 public:
  void Set(const Text& number) override;
  void SetColor(Color color) override;
  COMPONENT(Text3DSetter, StringSetter, myTextMesh)

 private:
  Weak<TextMesh> myTextMesh;
};

class TextMeshNumberSetter : public StringSetter {
 public:
  void Set(const Text& text) override;
  void SetColor(Color color) override;
  void SetN();  // shows myNum; for the authors of templates, who call it by its name
  MESSAGES(SetN)
  COMPONENT(TextMeshNumberSetter, StringSetter, myText, myReactiveWhileSet, myNum)

 private:
  Weak<TextMesh> myText;
  bool myReactiveWhileSet = false;  // its effects play again at each change
  Text myNum;
};

// A whole number as a row of pictures, around the middle of its container.
class SpriteNumberSetter : public StringSetter {
 public:
  void Set(const Text& text) override;
  void SetN();  // shows myNum; for the authors of templates, who call it by its name
  MESSAGES(SetN)
  COMPONENT(SpriteNumberSetter, StringSetter, myNumSprites, myCharSpace, myFontSize, myColor, myMat, myContainer, myNum)

 private:
  void CreateSprite(size_t number, size_t index, size_t totalCount);
  List<Ref<Sprite>> myNumSprites;  // by digit
  float myCharSpace = 0, myFontSize = 1;
  Color myColor;
  Ref<Material> myMat;
  Weak<Node> myContainer;
  Text myNum;
};

// Counts up or down to its new value.
class RollIntText : public Component {
 public:
  void Init(int32_t val);
  void UpdateValue(int32_t val);
  void Disabled() override;
  COMPONENT(RollIntText, Component, myText, myRollTime)

 private:
  Routine Roll();
  void Show(int32_t val);
  Weak<Label> myText;
  float myRollTime = 0.5f;
  int32_t myVal = 0, myTarget = 0;
};

// ---- the texts of an id

class SkillNameText : public Component {
 public:
  void Init(int32_t skillId);
  COMPONENT(SkillNameText, Component, myText)

 private:
  Weak<Label> myText;
};
class SkillDetailText : public Component {
 public:
  void Init(int32_t skillId, int32_t valuation);  // 0 to 4 stand for D to S; -1 is none
  COMPONENT(SkillDetailText, Component, myText)

 private:
  Weak<Label> myText;
};
class RewardNameText : public Component {
 public:
  void Init(int32_t rewardId);
  COMPONENT(RewardNameText, Component, myText)

 private:
  Weak<Label> myText;
};
// Tells about a hero, and not about an item as RewardNameText does.
class RewardDetailText : public Component {
 public:
  void Init(int32_t characterId);
  COMPONENT(RewardDetailText, Component, myText)

 private:
  Weak<Label> myText;
};
class SkillIcon : public Component {
 public:
  void Init(int32_t skillId);
  COMPONENT(SkillIcon, Component, myImage)

 private:
  Weak<Picture> myImage;
};
