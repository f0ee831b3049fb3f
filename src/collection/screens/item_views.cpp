#include "collection/screens/item_views.h"

#include "engine/app.h"
#include "ui/controls/press_buttons.h"
#include "ui/ui_hooks.h"
#include "ui/widgets/quality_color.h"
#include "ui/windows/tooltips.h"

REGISTER_COMPONENT(CollectionItemUI)
REGISTER_COMPONENT(CollectionItemManager)
REGISTER_COMPONENT(PlayerItemUI)

// `ui/` doesn't know this folder, so it shows items by this hook.
static const bool sStarts = App::OnStart(App::FirstScene, [] {
  UiHooks::ShowCollectionItem = [](Node& slot, int32_t id, int32_t count) {
    CollectionItemManager::Instance()->ShowIn(slot, id, count);
  };
});

// Null, and an error line, for an unknown id.
static Ptr<const CollectionInfo> FindOrLog(int32_t classId) {
  auto info = CollectionManager::GetCollectionInfo(classId);
  if (!info) LogUtils::Error("info == null, id: {}", classId);
  return info;
}

Node& TypedTemplates::Choose(CollectionType type, const List<CollectionType>& types, const List<Weak<Node>>& templates,
                             Node& other) {
  int typeIndex = types.IndexOf(type);
  return templates.HasIndex(typeIndex) ? *templates[typeIndex] : other;
}

// ---- the view

void CollectionItemUI::Init(int32_t classId, int32_t count, bool showRedPoint) {
  if (auto info = FindOrLog(classId)) Init(*info, count, showRedPoint);
}

void CollectionItemUI::Init(const CollectionInfo& info, int32_t count, bool showRedPoint) {
  myShown.DropCallbacks();  // An effect that is still loading belongs to the item before.
  if (myIconEffect) myIconEffect->Destroy();
  myInfo = &info;
  myCount = count;
  if (myNameText) myNameText->text = LanguageManager::GetText(info.Name);
  if (myTypeText) myTypeText->text = LanguageManager::GetEnumName(info.CollectionType);
  if (!myImage.empty()) ShowIcon();
  if (myCountText) {
    if (!myCountGo) myCountGo = myCountText->node;  // Templates can name more that goes away with the number.
    myCountGo->SetActive(myAlwaysShowCount || count > 1);
    myCountText->text = ToText(count);
  }
  if (myQualityColor) myQualityColor->Init(static_cast<int32_t>(info.Quality));
  InitRedPoint(showRedPoint);
}

void CollectionItemUI::ShowIcon() {
  using enum CollectionType;
  if (myDefScales.empty()) {
    for (auto& image : myImage) {
      myDefScales.push_back(image->node->LocalScale());
      myDefPos.push_back(image->node->LocalPosition());
    }
  }

  auto type = myInfo->CollectionType;
  bool isPose = type == WinAction || type == LoseAction || type == MVPAction;
  bool isChestToKeep = type == Chest && !myInfo->CanGive;  // Other chests can be given to a friend.
  float scale = 1;
  Vector3 shift;
  if (isPose) {
    scale = 1.05f;  // These pictures have a wide margin.
  } else if (isChestToKeep) {
    scale = 0.95f;  // These are drawn a little larger, and too far to the left.
    shift.x = 6;
  }

  auto sprite = ResourceManager::LoadSprite(GetIcon(*myInfo, myCount));
  for (size_t i = 0; i < myImage.size(); ++i) {
    auto& image = *myImage[i];
    image.node->SetLocalScale(myDefScales[i] * scale);
    image.node->SetLocalPosition(myDefPos[i] + shift);
    image.color = {};  // white: the picture keeps its own colours
    image.sprite = sprite;
  }
  AfterImageConfig();
  if (sprite && !myInfo->IconEffect.empty()) ShowIconEffect();
}

// The effect is made to fit the sprite in its own size. The picture shows the sprite larger or smaller than that, and
// the effect is scaled by as much.
void CollectionItemUI::ShowIconEffect() {
  auto& image = *myImage[0];
  Vector2 size = image.node->rect->Size();
  Vector2 spriteSize = image.sprite->rect.Size();
  Vector3 scale{size.x / spriteSize.x, size.y / spriteSize.y, 1};
  if (image.keepAspect) scale.x = scale.y = std::min(scale.x, scale.y);
  auto arrived = [=, shown = Weak<Object>(myShown.NewOwner()), this](Node& effect) {
    if (!shown) return effect.Destroy();  // By now the view shows another item.
    myIconEffect = &effect;
    effect.SetLocalScale(scale);
  };
  UIUtils::InstantiateAsync(myInfo->IconEffect, *image.node, {this, arrived});
}

void CollectionItemUI::AfterImageConfig() {
  if (myUseRawSize)
    for (auto& image : myImage) image->SetNativeSize();
}

Text CollectionItemUI::GetIcon(const CollectionInfo& info, int32_t count) {
  Text heapIcon;  // Much gold looks like more than a little.
  if (info.CollectionType == CollectionType::PlayerItem)
    heapIcon = UIUtils::GetPlayerItemSpriteName(static_cast<PlayerItemType>(info.Id), count);
  return heapIcon.empty() ? info.GetIcon() : heapIcon;
}

void CollectionItemUI::SetClickShowDesc(std::optional<UIUtils::PosType> posType) {
  auto& clicked = GetOrAddBtn().OnClick;
  clicked.Clear();
  clicked.Add(this, [this, posType] {
    if (auto tips = ItemDescMemoManager::Instance(); tips && myInfo) tips->Show(*node, myInfo->Id, myCount, posType);
  });
}

Button& CollectionItemUI::GetOrAddBtn() {
  if (auto button = node->Get<Button>()) return *button;
  if (!node->Get<Graphic>()) node->Add<NoDrawingRayCast>();  // A touch only finds nodes that have a graphic.
  return *node->Add<Button>();
}

void CollectionItemUI::SetNameVisible(bool visible) {
  if (myNameText) myNameText->node->SetActive(visible);
}
void CollectionItemUI::HideBg() {
  if (myQualityColor) myQualityColor->HideAll();
}
void CollectionItemUI::HideBgAndBorder() {
  HideBg();
  if (myBorder) myBorder->SetActive(false);
}
void CollectionItemUI::HideCount() {
  if (myCountGo) myCountGo->SetActive(false);
}
// For pages that show the bare picture: neither cut off by the mask, nor on the ground that the mask's node draws.
void CollectionItemUI::HideMask() {
  if (!myMask) return;
  myMask->SetEnabled(false);
  if (auto graphic = myMask->node->Get<Graphic>()) graphic->SetEnabled(false);
}

// ---- the manager

// Makes an empty view as high as the slot.
static Ptr<CollectionItemUI> MakeEmpty(const Node& shape, Node& slot) {
  auto* view = UIUtils::Instantiate(shape, slot);
  if (slot.rect && slot.rect->Height() > 0) view->SetLocalScale(slot.rect->Height() / view->rect->Height());
  return view->Get<CollectionItemUI>();
}

static Ptr<CollectionItemUI> Make(const Node& shape, const CollectionInfo& info, Node& slot, int32_t count,
                                  bool showRedPoint) {
  auto view = MakeEmpty(shape, slot);
  view->Init(info, count, showRedPoint);
  return view;
}

void CollectionItemManager::Created() { SetInstance(); }

Ptr<CollectionItemUI> CollectionItemManager::Instantiate(int32_t classId, Node& slot, int32_t count,
                                                         bool showRedPoint) {
  auto info = FindOrLog(classId);
  return info ? Instantiate(*info, slot, count, showRedPoint) : MakeEmpty(*myDefPrefab, slot);
}

Ptr<CollectionItemUI> CollectionItemManager::Instantiate(const CollectionInfo& info, Node& slot, int32_t count,
                                                         bool showRedPoint) {
  int idIndex = myIdList.IndexOf(info.Id);  // A few items have a template of their very own.
  auto& shape = idIndex >= 0 ? *myIdPrefabList[idIndex]
                             : TypedTemplates::Choose(info.CollectionType, myTypeList, myPrefabList, *myDefPrefab);
  return Make(shape, info, slot, count, showRedPoint);
}

Ptr<CollectionItemUI> CollectionItemManager::InstantiateModel(int32_t classId, Node& slot, int32_t count,
                                                              bool showRedPoint) {
  auto info = CollectionManager::GetCollectionInfo(classId);
  return info ? InstantiateModel(*info, slot, count, showRedPoint) : MakeEmpty(*myDefPrefab, slot);
}

Ptr<CollectionItemUI> CollectionItemManager::InstantiateModel(const CollectionInfo& info, Node& slot, int32_t count,
                                                              bool showRedPoint) {
  auto& shape = TypedTemplates::Choose(info.CollectionType, myTypeModelList, myPrefabModelList, *myDefPrefab);
  return Make(shape, info, slot, count, showRedPoint);
}

Ptr<CollectionItemUI> CollectionItemManager::ShowIn(Node& slot, int32_t classId, int32_t count) {
  // Only the item before goes. What else the template has in the slot stays.
  UIUtils::DestroyChildren(slot, [](Node& child) { return child.Get<CollectionItemUI>() != nullptr; });
  auto view = Instantiate(classId, slot, count);
  view->SetClickShowDesc();
  return view;
}

void PlayerItemUI::Init(PlayerItemType itemType, int32_t val) {
  myImage->sprite = ResourceManager::LoadSprite(UIUtils::GetPlayerItemSpriteName(itemType));
  myMoneyText->text = std::to_string(val);
}
