// The institute, where the player makes things by drawings: its button in the lobby, the window with all drawings, and
// the red points that tell of those which are ready.

#include "account/me.h"
#include "collection/drawing_make_manager.h"
#include "collection/new_marks.h"
#include "collection/screens/drawing_views.h"
#include "model/entity_info.h"
#include "model/game_entity_manager.h"
#include "progression/function_limits.h"
#include "ui/parts.h"
#include "ui/windows/window_name.h"

class InstituteBtn : public PlayerUIBase {
 public:
  void Created() override;
  COMPONENT(InstituteBtn, PlayerUIBase, myBtn, myDisableGo)

 private:
  void HandlePlayerUpdate() override;
  Weak<Button> myBtn;
  Weak<Node> myDisableGo;
};

// A red point that shows while a drawing is ready.
class DrawingReadyMark : public RedPoint {
 public:
  void Started() override;
  COMPONENT(DrawingReadyMark, RedPoint, Optional, myObj)

 protected:
  virtual bool Watches(int32_t /*drawingId*/) const { return true; }  // whether this drawing counts
  void Refresh();

 private:
  Weak<Node> myObj;
};

// The same for drawings of one type.
class DrawingReadyMarkType : public DrawingReadyMark {
 public:
  void Init(DrawingType type);
  COMPONENT(DrawingReadyMarkType, DrawingReadyMark)

 private:
  using DrawingReadyMark::Init;
  bool Watches(int32_t drawingId) const override;
  DrawingType myType{};
};

class DrawingTypeTab : public Component {
 public:
  Event<DrawingType> OnClick;
  void Init(DrawingType type);
  void Select(bool selected);
  COMPONENT(DrawingTypeTab, Component, myText, myBtn, mySelectedObjs, myReadyMark, Optional, myUnSelectedObjs)

 private:
  List<Weak<Label>> myText;
  Weak<Button> myBtn;
  List<Weak<Node>> mySelectedObjs, myUnSelectedObjs;
  Weak<DrawingReadyMarkType> myReadyMark;
};

class InstitutePanel : public Component {
 public:
  void Select(const DrawingInfo& info);
  bool CanShowItem(const DrawingInfo& info) const;
  void Created() override;
  void Enabled() override;
  COMPONENT(InstitutePanel, Component, myTabPrefab, myTabSlot, myTitlePrefab, myItemPrefab, myItemSlot, myDetailPanel,
            myShowCompleteToggle, myEmptyObj)

 private:
  void Ui_OnClick(DrawingType type);
  void UpdateContent();
  void FollowPlayer();
  void MainPlayer_OnCompleteDrawingUpdate(Player& player, int32_t id);

  Weak<Node> myTabPrefab, myTabSlot, myTitlePrefab, myItemPrefab, myItemSlot, myEmptyObj;
  Weak<DrawingDetailPanel> myDetailPanel;
  Weak<Toggle> myShowCompleteToggle;
  DrawingType myType = DrawingType::Intensive;
  Ptr<const DrawingInfo> myInfo;
  Map<int32_t, Weak<Node>> myTitleDict;        // by hero: the heading above his drawings
  Map<int32_t, Weak<DrawingItem>> myItemDict;  // by drawing, in the order in which they are listed
  Map<DrawingType, Weak<DrawingTypeTab>> myTabDict;
};

// The window with the pages for composing kits and of the essences pool. Others open it by sending one of these
// messages.
class InstituteNewPanel : public Component {
 public:
  void ShowCompose();
  void ShowEssencePool();
  MESSAGES(ShowCompose, ShowEssencePool)
  COMPONENT(InstituteNewPanel, Component, myComposeToggle, myEssencePoolToggle)

 private:
  Weak<Toggle> myComposeToggle, myEssencePoolToggle;
};

REGISTER_COMPONENT(InstituteBtn)
REGISTER_COMPONENT(DrawingReadyMark)
REGISTER_COMPONENT(DrawingReadyMarkType)
REGISTER_COMPONENT(DrawingTypeTab)
REGISTER_COMPONENT(InstitutePanel)
REGISTER_COMPONENT(InstituteNewPanel)

void InstituteBtn::Created() {
  myBtn->OnClick.Add(this, [] { WindowManager::Instance()->Popup(WindowName::INSTITUTE_PANEL); });
}

// Called with each new record of the player, whose event must be listened to anew, and whenever his level rises. Add
// keeps only one listener.
void InstituteBtn::HandlePlayerUpdate() {
  myBtn->interactable = !FunctionLimitManager::IsLimit(&Me(), FunctionType::Institute);
  myDisableGo->SetActive(!myBtn->interactable);
  Me().OnLevelUpdate.Add(this, [this](Player&) { HandlePlayerUpdate(); });
}

void InstituteNewPanel::ShowCompose() { myComposeToggle->SetOn(true); }
void InstituteNewPanel::ShowEssencePool() { myEssencePoolToggle->SetOn(true); }

// ---- red points and tabs

void DrawingReadyMark::Started() {
  auto& maker = *DrawingMakeManager::Instance();
  auto changed = [this](auto...) { Refresh(); };
  maker.OnDrawingReady.Add(this, changed);
  maker.OnDrawingReadyEnd.Add(this, changed);    // The player has taken what was ready.
  maker.OnDrawingReadyReset.Add(this, changed);  // The list of what is ready begins anew.
  Refresh();
}

void DrawingReadyMark::Refresh() {
  Show(std::ranges::any_of(DrawingMakeManager::Instance()->myReadyList, [this](int32_t id) { return Watches(id); }));
  Parts::Show(myObj, CanShow());
}

void DrawingReadyMarkType::Init(DrawingType type) {
  myType = type;
  Refresh();
}

bool DrawingReadyMarkType::Watches(int32_t drawingId) const {
  return DrawingManager::GetDrawingInfo(drawingId)->Type == myType;
}

void DrawingTypeTab::Init(DrawingType type) {
  for (auto& text : myText) text->text = LanguageManager::GetEnumName(type);
  if (myReadyMark) myReadyMark->Init(type);
  myBtn->OnClick.Add(this, [this, type] { OnClick(type); });
}

void DrawingTypeTab::Select(bool selected) {
  Parts::Show(mySelectedObjs, selected);
  Parts::Show(myUnSelectedObjs, !selected);
}

// ---- the list

void InstitutePanel::Created() {
  for (auto type : {DrawingType::Intensive, DrawingType::Function, DrawingType::Produce}) {
    auto& tab = myTabDict[type] = UIUtils::Instantiate(*myTabPrefab, *myTabSlot)->Get<DrawingTypeTab>();
    tab->Init(type);
    tab->OnClick.Add(this, &InstitutePanel::Ui_OnClick);
  }
  myShowCompleteToggle->OnValueChanged.Add(this, [this](bool) { UpdateContent(); });
  MeManager::Instance()->OnPlayerUpdate.Add(this, &InstitutePanel::FollowPlayer);
  FollowPlayer();
}

void InstitutePanel::Enabled() { UpdateContent(); }

// Called with each new record of the player, whose events must be listened to anew.
void InstitutePanel::FollowPlayer() {
  Me().OnCompleteDrawingUpdate.Add(this, &InstitutePanel::MainPlayer_OnCompleteDrawingUpdate);
}

void InstitutePanel::Ui_OnClick(DrawingType type) {
  if (type == myType) return;
  myType = type;
  UpdateContent();
}

bool InstitutePanel::CanShowItem(const DrawingInfo& info) const {
  bool isDoneForGood = info.Unique && Me().CompleteDrawingDict.contains(info.Id);
  return info.Type == myType && (!isDoneForGood || myShowCompleteToggle->IsOn());
}

void InstitutePanel::UpdateContent() {
  for (auto& [type, tab] : myTabDict) tab->Select(type == myType);
  myItemSlot->DestroyChildren();
  myItemDict.clear();
  myTitleDict.clear();

  List<const DrawingInfo*> infos;
  for (auto& [id, info] : DrawingManager::All())
    if (CanShowItem(info)) infos.push_back(&info);
  myEmptyObj->SetActive(infos.empty());
  Parts::Show(myDetailPanel, !infos.empty());
  if (infos.empty()) return;

  // The drawings of a hero stand together, below a heading with his name, and in the order of their own ids.
  constexpr int32_t kMoreThanAnyId = 10'000;
  auto sortValue = [](auto* info) { return info->CharacterId * kMoreThanAnyId + info->Id; };
  Sort(infos, [&](auto* a, auto* b) { return sortValue(a) < sortValue(b); });

  for (auto* info : infos) {
    if (info->CharacterId > 0 && !myTitleDict.contains(info->CharacterId)) {
      auto& title = myTitleDict[info->CharacterId] = UIUtils::Instantiate(*myTitlePrefab, *myItemSlot);
      title->GetBelow<Label>()->text =
          LanguageManager::GetText(GameEntityManager::GetEntityInfo(info->CharacterId)->Name);
    }
    auto& item = myItemDict[info->Id] = UIUtils::Instantiate(*myItemPrefab, *myItemSlot)->Get<DrawingItem>();
    item->Init(*info);
    item->OnClick.Add(this, &InstitutePanel::Select);
  }

  bool isChosenOneListed = myInfo && myItemDict.contains(myInfo->Id);
  Select(isChosenOneListed ? *myInfo : *infos[0]);
}

void InstitutePanel::Select(const DrawingInfo& info) {
  myInfo = &info;
  myDetailPanel->Init(info);
  for (auto& [id, item] : myItemDict) item->Select(id == info.Id);
  NewMarks().RemoveNewCollectionsById(info.Id);  // A drawing is also an item, and the player has seen it now.
}

// Takes a completed drawing off the list, if it isn't to be shown there any more, and with the hero's last one the
// heading, too. The card beside the list stays, even beside an empty one, so that the player sees what he has achieved.
void InstitutePanel::MainPlayer_OnCompleteDrawingUpdate(Player&, int32_t id) {
  auto item = myItemDict.Get(id);
  if (!item || CanShowItem(*item->myInfo)) return;
  int32_t hero = item->myInfo->CharacterId;
  item->node->Destroy();
  myItemDict.erase(id);

  if (hero < 1) return;  // The drawing belongs to no hero, and so has no heading.
  auto isHeroes = [=](auto& other) { return other.second->myInfo->CharacterId == hero; };
  if (std::ranges::any_of(myItemDict, isHeroes)) return;
  myTitleDict.at(hero)->Destroy();
  myTitleDict.erase(hero);
}
