#pragma once
// The colours of collection items by their quality: white, blue, purple, gold and none, 0 to 4. One table
// a scene, and on each item the component that paints its parts.

#include "core/containers.h"
#include "engine/world.h"

class Graphic;
class Label;

ENUM(QualityColorType, Image, Text, Outline, ImageBg, ImageBottom, ImageShadow, ImagePrice, TextShop, OutlineShop,
     TextRankAward, OutlineRankAward, ImageRankAward)

struct ColorList {
  List<Color> myColors;  // by quality
  DESCRIBE(ColorList, myColors)
};

class GlobalColors : public SceneInstance<GlobalColors> {
 public:
  Color GetColorByQuality(QualityColorType type, int32_t quality) const;  // white when the table lacks it
  void Created() override;
  COMPONENT(GlobalColors, Component, myTypes, myColors)

 private:
  List<QualityColorType> myTypes;
  List<ColorList> myColors;  // of each type
};

class QualityColor : public Component {
 public:
  void InitItem(int32_t id);  // by an item of the collection
  void Init(int32_t quality);
  void HideAll();
  COMPONENT(QualityColor, Component, myColorType, myShadowColorType, Optional, myImages, myObjs, myShadows)

 private:
  void ShowOnly(int32_t quality);
  List<QualityColorType> myColorType;  // of each image
  List<Weak<Graphic>> myImages;
  List<Weak<Node>> myObjs;  // decorations, one a quality
  List<QualityColorType> myShadowColorType;
  List<Weak<Label>> myShadows;  // texts whose outline is painted
};
