#include "collection/drawing_manager.h"

#include "core/codec.h"
#include "core/config_steps.h"

CONFIG_STEP(DrawingManager)

static Table<int32_t, DrawingInfo> sDrawings;

void DrawingManager::Init() {
  sDrawings.Load("AssetBundles/Config/drawing.csv", "id");
  for (auto& [id, drawing] : sDrawings) CollectionManager::Attach(id, drawing);
}
Ptr<const DrawingInfo> DrawingManager::GetDrawingInfo(int32_t id) { return std::as_const(sDrawings).Find(id); }
