#include "ui/windows/tooltips.h"

#include "core/language_manager.h"
#include "engine/draw/screen.h"
#include "engine/frame_time.h"
#include "engine/input.h"
#include "engine/ui/buttons.h"
#include "engine/ui/canvas.h"
#include "engine/ui/node_rect.h"
#include "startup/art_cache.h"
#include "ui/effects/effect_lists.h"
#include "ui/ui_hooks.h"
#include "ui/windows/window_manager.h"
#include "ui/windows/window_parts.h"

REGISTER_COMPONENT(MemoObj)
REGISTER_COMPONENT(MemoObjItem)
REGISTER_COMPONENT(ItemDescMemoObj)
REGISTER_COMPONENT(ItemDescMemoManager)
REGISTER_COMPONENT(DescMemoItemUI)

// ---- panels

void MemoObj::Created() {
  if (myBtn) myBtn->OnClick.Add(this, &MemoObj::Show);
  if (myCloseBtn) myCloseBtn->OnClick.Add(this, &MemoObj::HandleOnCloseClick);
  if (auto panel = myMemoObj->Get<HidesOnEscape>()) panel->OnEscape.Add(this, &MemoObj::HandleOnCloseClick);
}

void MemoObj::Hide() {
  StopRoutines();  // Close may be waiting for the end of its effect, to hide the panel then.
  if (myFadeoutEffect) myFadeoutEffect->Stop();
  myMemoObj->SetActive(false);
}

void MemoObj::Show() {
  myClosing = false;
  if (myMemoObj->IsActive()) Hide();  // its effect begins anew
  myMemoObj->SetActive(true);
  myShowTime = FrameTime::now;
  if (!myCloseByMouseUp) return;
  // This listener and the next one replace those of the last tooltip.
  Input::OnMouseUp.Add(this, &MemoObj::HandleOnMouseUp);
  // The back key may take away the page whose item it explains.
  if (auto windows = WindowManager::Instance()) {
    windows->OnWindowChanged.Add(this, [this, page = windows->GetTopPage()] {
      if (WindowManager::Instance()->GetTopPage() != page) HandleOnCloseClick();
    });
  }
}

void MemoObj::HandleOnCloseClick() {
  if (!myClosing && myMemoObj->IsActive()) Close();
}

void MemoObj::HandleOnMouseUp() {
  constexpr double kOpeningTap = 0.2;  // seconds in which the tap that has opened the tooltip may still end
  if (FrameTime::now - myShowTime >= kOpeningTap) Close();
}

// The tooltip fades out, and is hidden after that.
void MemoObj::Close() {
  myClosing = true;
  Input::OnMouseUp.Remove(this, &MemoObj::HandleOnMouseUp);
  if (myEnableEffect) myEnableEffect->Stop();
  if (myFadeoutEffect) {
    myFadeoutEffect->ResetToStart();
    myFadeoutEffect->PlayForward();
  }
  After(myFadeoutTime, [this] { myMemoObj->SetActive(false); });
}

void MemoObj::Disabled() {
  Input::OnMouseUp.Remove(this, &MemoObj::HandleOnMouseUp);
  if (!myMemoObj || !myMemoObj->IsActiveSelf()) return;
  if (myEnableEffect) myEnableEffect->Stop();
  Hide();
}

// ---- items

void ItemDescMemoObj::Show(Node& rtIcon, int32_t collectionId, int32_t amount, Side posType) {
  if (!InitContent(collectionId, amount)) return;
  CalcScreenPos(rtIcon, posType);
  MemoObj::Show();
}

void ItemDescMemoObj::Show(Node& rt, const Text& name, const Text& desc, Side posType) {
  myMemoObjItem->myName->text = name;
  myMemoObjItem->myDesc->text = desc;
  CalcScreenPos(rt, posType);
  MemoObj::Show();
}

// False for an unknown item: then no tooltip is shown.
bool ItemDescMemoObj::InitContent(int32_t collectionId, int32_t amount) {
  auto info = UiHooks::FindCollection(collectionId);
  if (!info) {
    LogUtils::Error("{} collectionInfo is null", collectionId);
    return false;
  }
  auto& item = *myMemoObjItem;
  // Money and the like have the same number as their PlayerItemType. They are shown as a heap, larger for more of it.
  // There is no heap for any other number: then the item has a picture of its own.
  item.myIcon->sprite = UIUtils::GetPlayerItemSprite(static_cast<PlayerItemType>(collectionId), amount);
  if (!item.myIcon->sprite) item.myIcon->sprite = ResourceManager::LoadSprite(info->icon);
  item.myName->text = LanguageManager::GetText(info->name);
  item.myDesc->text = LanguageManager::TextOrItself(info->desc);
  auto showExtra = [](Weak<Label>& label, const Text& text) {
    if (!label) return;
    label->text = text;
    label->node->SetActive(!text.empty());
  };
  showExtra(item.myUnderName, info->underName.empty() ? Text() : LanguageManager::GetText(info->underName));
  showExtra(item.myAfterName, info->unique ? Text(fmt::format("({})", LanguageManager::GetText("unique"))) : Text());
  return true;
}

void ItemDescMemoObj::CalcScreenPos(Node& rt, Side posType) {
  auto side = posType ? *posType : ChoosePosType(rt);
  UIUtils::Align(*myMemoObj, rt, side, myDistanceBetween);
  // It slides along that side until it is all on the screen. Places count from the middle of that.
  auto corners = myMemoObj->rect->WorldCorners();
  Vector3 size = corners[2] - corners[0];  // from the lower left corner to the upper right one
  Vector3 place = myMemoObj->Position();
  // `room` is what the panel leaves free of the screen, half of it on each side when the panel is in the middle.
  auto within = [](float coordinate, float room) { return std::max(std::min(coordinate, room / 2), -room / 2); };
  if (side == UIUtils::PosType::Left || side == UIUtils::PosType::Right)
    place.y = within(place.y, Canvas::Size().y - size.y);
  else
    place.x = within(place.x, Canvas::Size().x - size.x);
  myMemoObj->SetPosition(place);
}

UIUtils::PosType ItemDescMemoObj::ChoosePosType(const Node& target) const {
  auto corners = target.rect->WorldCorners();
  Vector3 scale = myMemoObj->Scale();
  Vector2 room = myMemoObj->rect->Size() + Vector2{myDistanceBetween, myDistanceBetween};
  // For each side, in the order of PosType, whether the panel has room there: its far edge must be on the screen. One
  // gets there from a corner of the target, by the size of the panel and the gap. Corners count clockwise from the
  // lower left one.
  struct Reach {
    size_t corner;
    Vector2 away;  // the direction from the target to the panel
  };
  constexpr Reach kSides[] = {{1, {-1, 0}}, {2, {1, 0}}, {1, {0, 1}}, {0, {0, -1}}};
  for (int32_t side : myPosOrder) {
    if (side < 0 || side > 3) continue;
    auto& [corner, away] = kSides[side];
    Vector2 far = Canvas::ToScreen(corners[corner] + Vector3{away.x * room.x * scale.x, away.y * room.y * scale.y, 0});
    if (far.x >= 0 && far.y >= 0 && far.x <= static_cast<float>(Screen::Width()) &&
        far.y <= static_cast<float>(Screen::Height()))
      return static_cast<UIUtils::PosType>(side);
  }
  return static_cast<UIUtils::PosType>(myPosOrder.front());  // No side has room.
}

void ItemDescMemoManager::Created() { SetInstance(); }

void ItemDescMemoManager::Show(Node& rtIcon, int32_t collectionId, int32_t amount, ItemDescMemoObj::Side posType) {
  myItemIconDescObj->Show(rtIcon, collectionId, amount, posType);
}

void ItemDescMemoManager::Show(Node& rt, const Text& name, const Text& desc, ItemDescMemoObj::Side posType) {
  myItemTextDescObj->Show(rt, name, desc, posType);
}

void DescMemoItemUI::Created() { myBtn->OnClick.Add(this, &DescMemoItemUI::HandleOnButtonClick); }

void DescMemoItemUI::HandleOnButtonClick() {
  if (auto memo = ItemDescMemoManager::Instance())
    memo->Show(*myItemRect, LanguageManager::GetText(myNameKey), LanguageManager::GetText(myDescKey),
               UIUtils::PosType::Right);
}
