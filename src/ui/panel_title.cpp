/*
 * Fills a title with name and icon, and lets an item make its own title from a prefab below its
 * node, once only.
 */
#include "ui/panel_title.h"

#include "core/language_manager.h"
#include "ui/ui_utils.h"

REGISTER_COMPONENT(PanelTitle)
REGISTER_COMPONENT(PanelTitleItem)

void PanelTitle::Init(std::string_view name, Ref<Sprite> icon, Vector2 iconScale) {
  SetTitle(name);
  myIcon->sprite = std::move(icon);
  // The native size is the sprite's, so the sprite must be set first.
  myIcon->SetNativeSize();
  myIcon->node->SetLocalScale({iconScale.x, iconScale.y, 1});
}

void PanelTitle::Enabled() {
  if (autoShowOnEnable) Show();
}

void PanelTitleItem::Init() {
  if (myTitle) return;
  myTitle = UIUtils::Instantiate(*myTitlePrefab, *node)->Get<PanelTitle>();
  myTitle->Init(LanguageManager::GetText(myTitleNameKey), myIcon, myIconScale);
}
