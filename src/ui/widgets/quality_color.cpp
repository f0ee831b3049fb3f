/*
 * Paints the parts of an item in the colours that the scene's GlobalColors holds for its quality,
 * and shows the decoration of that quality alone. That instance must exist before Init runs, even
 * if there is nothing to paint.
 */
#include "ui/widgets/quality_color.h"

#include "engine/ui/graphic.h"
#include "ui/ui_hooks.h"

REGISTER_COMPONENT(GlobalColors)
REGISTER_COMPONENT(QualityColor)

void GlobalColors::Created() { SetInstance(); }

Color GlobalColors::GetColorByQuality(QualityColorType type, int32_t quality) const {
  // A type has the same position in myTypes as its colours have in myColors.
  int typeIndex = myTypes.IndexOf(type);
  if (!myColors.HasIndex(typeIndex)) return {};
  auto& colors = myColors[static_cast<size_t>(typeIndex)].myColors;
  return colors.HasIndex(quality) ? colors[static_cast<size_t>(quality)] : Color();
}

// No index is -1, so every decoration goes off.
void QualityColor::HideAll() { ShowOnly(-1); }

void QualityColor::InitItem(int32_t id) {
  // An unknown id leaves the former look.
  if (auto item = UiHooks::FindCollection(id)) Init(item->quality);
}

void QualityColor::Init(int32_t quality) {
  auto& colors = *GlobalColors::Instance();
  // Stops at the shorter list, so an image without a type keeps its colour.
  for (size_t i = 0; i < std::min(myColorType.size(), myImages.size()); ++i)
    myImages[i]->color = colors.GetColorByQuality(myColorType[i], quality);
  for (size_t i = 0; i < std::min(myShadowColorType.size(), myShadows.size()); ++i)
    myShadows[i]->outline = colors.GetColorByQuality(myShadowColorType[i], quality);
  ShowOnly(quality);  // of the decorations in myObjs
}

void QualityColor::ShowOnly(int32_t quality) {
  for (int i = 0; i < myObjs.Count(); ++i)
    if (auto& decoration = myObjs[static_cast<size_t>(i)]) decoration->SetActive(i == quality);
}
