/*
 * Fills and animates a title bar, which PanelTitleItem makes from its template. The item's calls
 * go through Title(), which runs Init first, so they work before Created too.
 */
#include "ui/windows/panel_title.h"

#include "core/language_manager.h"
#include "ui/ui_utils.h"

REGISTER_COMPONENT(PanelTitle)
REGISTER_COMPONENT(PanelTitleItem)

void PanelTitle::SetTitle(std::string_view name) { myTitleText->text = name; }
void PanelTitle::Show() { myAnimator->Play("show"); }
void PanelTitle::Hide() { myAnimator->Play("hide"); }

void PanelTitle::Init(std::string_view name, Ref<Sprite> icon, Vector2 iconScale) {
  SetTitle(name);
  myIcon->sprite = std::move(icon);
  // The size comes from the sprite, so the new one must be set before.
  myIcon->SetNativeSize();
  myIcon->node->SetLocalScale({iconScale.x, iconScale.y, 1});
}

void PanelTitle::Enabled() {
  if (autoShowOnEnable) Show();
}

void PanelTitleItem::Show() { Title().Show(); }
void PanelTitleItem::Hide() { Title().Hide(); }
void PanelTitleItem::SetTitle(std::string_view name) { Title().SetTitle(name); }
void PanelTitleItem::SetAutoShowOnEnable(bool value) { Title().autoShowOnEnable = value; }
void PanelTitleItem::Created() { Init(); }

void PanelTitleItem::Init() {
  // Without this, each call would make another bar and lose a title set since.
  if (myTitle) return;
  myTitle = UIUtils::Instantiate(*myTitlePrefab, *node)->Get<PanelTitle>();
  myTitle->Init(LanguageManager::GetText(myTitleNameKey), myIcon, myIconScale);
}
