#include "collection/drawing_manager.h"

#include "collection/screens/item_parts.h"
#include "core/codec.h"
#include "core/config_steps.h"

CONFIG_STEP(DrawingManager)

static Table<int32_t, DrawingInfo> sDrawings;

void DrawingManager::Init() {
  sDrawings.Load("AssetBundles/Config/drawing.csv", "id", [](DrawingInfo& drawing, const CsvRow&) {
    for (auto& [type, amount] : drawing.Cost) drawing.CostAddDict[type] = -amount;
  });
  for (auto& [id, drawing] : sDrawings) CollectionManager::Attach(id, drawing);
}
Ptr<const DrawingInfo> DrawingManager::GetDrawingInfo(int32_t id) { return std::as_const(sDrawings).Find(id); }
const Map<int32_t, DrawingInfo>& DrawingManager::All() { return sDrawings; }

Text DrawingInfo::GetDesc() const {
  Text gives = Empty;
  auto addLine = [&](const auto& props, auto shown) {
    std::string_view between = gives.empty() ? "" : "\n";
    for (auto& [type, amount] : props)
      gives +=
          Format("{0}{1}+{2}", std::exchange(between, ","), LanguageManager::GetEnumName(type), shown(type, amount));
  };
  addLine(CharacterProp, [](PropType type, int32_t amount) { return type == PropType::MaxHp ? amount : amount / 100; });
  addLine(PlayerProp, [](PlayerPropType, int32_t amount) { return amount; });
  if (ProductId > 0) {
    gives += (gives.empty() ? "" : "\n") + LanguageManager::GetText("drawing_product") + ItemParts::Name(ProductId);
    if (ProductCount > 1) gives += Format("x{0}", ProductCount);
  }
  return LanguageManager::GetText(CollectionInfo->Desc, gives);
}
