#include "collection/drawing_manager.h"

#include "collection/screens/item_parts.h"
#include "core/config_steps.h"

CONFIG_STEP(DrawingManager)

static Table<int32_t, DrawingInfo> sDrawings;

void DrawingManager::Init() {
  sDrawings.Load("AssetBundles/Config/drawing.csv", "id", [](DrawingInfo& drawing, const CsvRow&) {
    // What the cost adds to the player's items is less than 0.
    for (auto& [type, amount] : drawing.Cost) drawing.CostAddDict[type] = -amount;
  });
  // The item with the same id, whose table is loaded already, points to its drawing from now on.
  for (auto& [id, drawing] : sDrawings) CollectionManager::Attach(id, drawing);
}
Ptr<const DrawingInfo> DrawingManager::GetDrawingInfo(int32_t id) { return std::as_const(sDrawings).Find(id); }
const Map<int32_t, DrawingInfo>& DrawingManager::All() { return sDrawings; }

// A line such as "Health+50,Speed+3", or an empty text when there are no values. `shown` turns a value of the table
// into the one that the player sees.
template <class Props, class Shown>
static Text LineOf(const Props& props, Shown shown) {
  Text line = Empty;
  for (auto& [type, amount] : props)
    line += Format("{0}{1}+{2}", line.empty() ? "" : ",", LanguageManager::GetEnumName(type), shown(type, amount));
  return line;
}

Text DrawingInfo::GetDesc() const {
  Text gives = Empty;
  auto addLine = [&](const Text& line) {
    if (!line.empty()) gives += (gives.empty() ? "" : "\n") + line;
  };
  // The table has all values but health in ten-thousandths, and players see them in hundredths.
  addLine(LineOf(CharacterProp,
                 [](PropType type, int32_t amount) { return type == PropType::MaxHp ? amount : amount / 100; }));
  addLine(LineOf(PlayerProp, [](PlayerPropType, int32_t amount) { return amount; }));
  if (ProductId > 0) {
    Text count = ProductCount > 1 ? Format(" x{0}", ProductCount) : Text("");
    addLine(LanguageManager::GetText("drawing_product") + ItemParts::Name(ProductId) + count);
  }
  return LanguageManager::GetText(CollectionInfo->Desc, gives);
}
