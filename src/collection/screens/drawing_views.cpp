/*
 * Turns the player's record into what the cells and the card of drawings show, and starts or
 * completes the making. Init binds a view to one drawing and must come before any status update,
 * since those read myInfo. Events of the player and of DrawingMakeManager then lead to
 * UpdateStatus, which works out the status and hands it to the virtual OnUpdateStatus; the cell
 * and the card extend that and call the base version first. Starting goes through
 * DrawingMakeDialog, completing through HandleCompleteClick. After a successful request, both show
 * the product with ShowProduct.
 */
#include "collection/screens/drawing_views.h"

#include "account/me.h"
#include "collection/collection_requests.h"
#include "collection/drawing_make_manager.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/item_views.h"
#include "lobby/lobby_ui_root.h"
#include "model/formula.h"
#include "protocol/source_operate.h"
#include "shop/screens/shop_panel.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/gray_ui.h"
#include "ui/parts.h"
#include "ui/windows/window_name.h"

using enum DrawingBaseUI::DrawingUIStatus;

// The window after a press on "Make". Its bar fills, and only when it is full the server is asked. A player who closes
// the window before that makes nothing.
class DrawingMakeDialog : public Component {
 public:
  void Init(const DrawingInfo& info);
  void EachFrame() override;
  COMPONENT(DrawingMakeDialog, Component, mySlider, myMakeTime, myCompleteText)

 private:
  void ShowResult(const DrawingInfo& info, int32_t errCode);
  Weak<Slider> mySlider;
  // Seconds until the bar is full. This wait is the window's own and is separate from
  // DrawingInfo::Time, the time that the making itself takes.
  float myMakeTime = 5;
  Text myCompleteText = "DrawingCompleteDialog.text";
  Ptr<const DrawingInfo> myInfo;  // what is made; null once the server is asked
  float myElapsed = 0;            // seconds
};

REGISTER_COMPONENT(TimeSpanUI)
REGISTER_COMPONENT(DrawingBaseUI)
REGISTER_COMPONENT(DrawingItem)
REGISTER_COMPONENT(DrawingDetailPanel)
REGISTER_COMPONENT(DrawingMakeDialog)

// Shows what the player has made. Some drawings have no product, but raise the heroes' values.
static void ShowProduct(const DrawingInfo& info) {
  if (info.ProductId > 0) LobbyUIRoot::PopupRewardInQueue(ItemParts::SingleReward(info.ProductId, info.ProductCount));
}

// Picks the largest unit that fits at least once and drops the rest: 7300 seconds are shown as 2
// hours. Seconds count one up, so 0 is shown as 1 and 59 as 60. A negative whole number matches no
// unit and leaves the inner text empty.
void TimeSpanUI::Init(float seconds) {
  constexpr int64_t kMinute = 60;
  constexpr int64_t kHour = 60 * kMinute;
  constexpr int64_t kDay = 24 * kHour;
  auto whole = ClampTo<int64_t>(seconds);
  Text time;
  if (whole >= kDay)
    time = LanguageManager::GetText(myDayStr, whole / kDay);
  else if (whole >= kHour)
    time = LanguageManager::GetText(myHourStr, whole / kHour);
  else if (whole >= kMinute)
    time = LanguageManager::GetText(myMinuteStr, whole / kMinute);
  else if (whole >= 0)
    time = LanguageManager::GetText(mySecondStr, whole + 1);  // The last second isn't shown as 0.
  myTimeText->text = LanguageManager::GetText(myStr, time);
}

// ---- what the cell and the card have in common

void DrawingBaseUI::Created() {
  // Reads myInfo at the press, not here, because no drawing is bound yet when the component is
  // created.
  if (myMakeBtn) myMakeBtn->OnClick.Add(this, [this] { WindowManager::Open<DrawingMakeDialog>()->Init(*myInfo); });
  myCompleteBtn->OnClick.Add(this, &DrawingBaseUI::HandleCompleteClick);
}

// myInfo must be set before FollowPlayer, which ends with a status update. That update already
// reaches the overrides of the derived class.
void DrawingBaseUI::Init(const DrawingInfo& info) {
  myInfo = &info;
  myNameText->text = ItemParts::Name(info.Id);
  Parts::SetSprite(myImage, ItemParts::InfoOf(info.Id).Icon);
  FollowPlayer();
  MeManager::Instance()->OnPlayerUpdate.Add(this, &DrawingBaseUI::FollowPlayer);
}

// Called with each new record of the player, whose events must be listened to anew.
void DrawingBaseUI::FollowPlayer() {
  // The drawing that must come before counts too: when drawing 7 is completed, a view whose
  // PreDrawing is 7 may have to unlock.
  auto changed = [this](int32_t id) {
    if (id == myInfo->Id || id == myInfo->PreDrawing) UpdateStatus();
  };
  DrawingMakeManager::Instance()->OnDrawingReady.Add(this, changed);
  auto changedOfPlayer = [=](Player&, int32_t id) { changed(id); };
  Me().OnAddDrawingTime.Add(this, changedOfPlayer);
  Me().OnCompleteDrawingUpdate.Add(this, changedOfPlayer);
  Me().OnPlayerItemUpdate.Add(this, [this](Player&, PlayerItemType type, DCSourceOperate, int32_t) {
    // Amounts of items decide only between Normal and CostNotFit, so in any other status a change
    // of them is ignored.
    if (AsksForCost() && myInfo->Cost.contains(type)) UpdateStatus();
  });
  UpdateStatus();
}

bool DrawingBaseUI::LacksLevel() const { return Me().Level < myInfo->Level; }

// A PreDrawing of 0 or less means that no other drawing is needed.
bool DrawingBaseUI::LacksPreDrawing() const {
  return myInfo->PreDrawing > 0 && !Me().CompleteDrawingDict.contains(myInfo->PreDrawing);
}

// The order of the checks sets which status wins. A drawing that isn't Unique passes the first
// check even when completed, so it can be made again. One that has been started stays Making or
// Ready whatever its conditions say. If both the level and the cost are lacking, the result is
// ConditionNotFit.
DrawingBaseUI::DrawingUIStatus DrawingBaseUI::CalcStatus() const {
  if (myInfo->Unique && Me().CompleteDrawingDict.contains(myInfo->Id)) return Complete;
  if (Me().DrawingTimeDict.contains(myInfo->Id))
    return DrawingMakeManager::Instance()->IsDrawingReady(myInfo->Id) ? Ready : Making;
  if (LacksLevel() || LacksPreDrawing()) return ConditionNotFit;
  constexpr int32_t kNoError = 0;
  // Level and preceding drawing have been checked above, so whatever error is left here is shown
  // as a cost that can't be paid.
  return Me().CanMakeDrawing(*myInfo) == kNoError ? Normal : CostNotFit;
}

void DrawingBaseUI::UpdateStatus() {
  // Must be stored before the call below, since the overrides and AsksForCost read myStatus.
  myStatus = CalcStatus();
  OnUpdateStatus();
}

int32_t DrawingBaseUI::CompleteCost() const {
  return Formula::DRAWING_COMPLETE_DIAMOND(DrawingMakeManager::CalcRemainTime(*myInfo));
}

void DrawingBaseUI::OnUpdateStatus() {
  bool isReady = myStatus == Ready;
  bool isBeingMade = myStatus == Making;
  bool canPayToFinish = bool(myFastCompleteObj);  // Only the card has this part, not the cell.

  Parts::Show(myMakeBtn, AsksForCost());
  if (myMakeBtn && myMakeGray) {
    myMakeGray->SetGray(myStatus == CostNotFit);
    myMakeBtn->interactable = myStatus == Normal;
  }

  // Without the part for fast completion, the button appears only once the drawing is ready; with
  // it, also while the drawing is being made.
  Parts::Show(myCompleteBtn, isReady || (isBeingMade && canPayToFinish));
  if (!canPayToFinish) return;
  Parts::Show(myFastCompleteObj, isBeingMade);
  Parts::Show(myCompleteObj, isReady);
  int32_t cost = CompleteCost();
  for (auto& text : myCompleteCostText) text->text = ToText(cost);
  Parts::Show(myCostEnableObj, Me().Diamond() >= cost);
  Parts::Show(myCostDisableObj, Me().Diamond() < cost);
}

void DrawingBaseUI::HandleCompleteClick() {
  // Keeps its own pointer to the drawing, so the request and the reward still concern the one that
  // was pressed if this view is bound to another before the player confirms.
  auto complete = [info = myInfo] {
    OperPlayerDrawingComplete::DoOperation(info->Id, [=](int32_t errCode) {
      if (!Prompts::ToastError(errCode)) ShowProduct(*info);
    });
  };
  // Reckoned anew at the press, as the price on the card dates from the last status update. Below
  // 1 there is nothing to pay, and the request goes out without a question.
  int32_t cost = CompleteCost();
  if (cost < 1) return myRequest.Run(complete, myCompleteBtn);

  // The player wants to pay for the time that is still left.
  if (cost > Me().Diamond())
    Prompts::Ask([] { ShopPanel::SwitchToPanel(ShopPanel::DIAMOND); }, "Diamond_not_enough");
  else
    WindowManager::Open<ConfirmDialog>(WindowName::DRAWING_FAST_COMPLETE_DIALOG)
        ->Init(ToText(cost), {this, [=, this] { myRequest.Run(complete, myCompleteBtn); }}, /*cancelCallback=*/{});
}

// ---- a cell

void DrawingItem::Created() {
  DrawingBaseUI::Created();
  myBtn->OnClick.Add(this, [this] { OnClick(*myInfo); });
}

void DrawingItem::Enabled() {
  // Before Init there is no drawing to show. Afterwards this also restarts the progress routine,
  // which OnUpdateStatus starts only on an active cell.
  if (myInfo) UpdateStatus();
}

void DrawingItem::OnUpdateStatus() {
  DrawingBaseUI::OnUpdateStatus();
  myLockObj->SetActive(myStatus == ConditionNotFit);
  myCostParent->SetActive(AsksForCost());
  // The price entries are rebuilt with each update; without this, they would pile up.
  myCostSlot->DestroyChildren();
  if (AsksForCost()) {
    for (auto& [type, amount] : myInfo->Cost) {
      // Having exactly the amount is enough: with a cost of 50, an owned 50 takes the success
      // prefab and 49 the failed one.
      auto& shape = Me().GetPlayerItem(type) < amount ? myCostFailedPrefab : myCostSuccessPrefab;
      UIUtils::Instantiate(*shape, *myCostSlot)->Get<PlayerItemUI>()->Init(type, amount);
    }
  }
  myProgressObj->SetActive(myStatus == Making);
  if (myStatus == Making && IsActive()) Run(myProgress, ShowProgress());
  Select(mySelected);  // The cell's frame depends on the status, too.
}

// Runs once a frame until an update moves myStatus away from Making. With a Time of 600 and 150
// seconds left, the slider stands at 450.
Routine DrawingItem::ShowProgress() {
  myProgressSlider->SetRange(0, myInfo->Time);
  while (myStatus == Making) {
    // A negative rest would push the slider past its range and leave the time text empty.
    float left = std::max(0.f, DrawingMakeManager::CalcRemainTime(*myInfo));
    myProgressSlider->SetValue(myInfo->Time - left);
    myLeftTime->Init(left);
    co_await NextFrame();
  }
}

void DrawingItem::Select(bool selected) {
  // Remembered so that OnUpdateStatus can apply the same choice again after the status has
  // changed.
  mySelected = selected;
  Parts::Show(mySelectedObjs, selected);
  // A cell has three frames: chosen, complete, and any other.
  Parts::Show(myNormalObjs, !selected && myStatus != Complete);
  // Being chosen takes precedence: a complete cell that is chosen shows only the chosen frame.
  Parts::Show(myCompleteObjs, !selected && myStatus == Complete);
}

// ---- the card

void DrawingDetailPanel::Init(const DrawingInfo& info) {
  DrawingBaseUI::Init(info);
  myDescText->text = info.GetDesc();
  // This is the full time that the making takes, not what is left of it.
  if (myTimeText) myTimeText->Init(info.Time);
}

void DrawingDetailPanel::OnUpdateStatus() {
  DrawingBaseUI::OnUpdateStatus();
  // Asked directly, since ConditionNotFit doesn't tell which condition fails. Both can fail at
  // once, and then both lines are shown.
  bool namesLevel = myLevelText && LacksLevel();
  bool namesPreDrawing = myPreDrawingText && LacksPreDrawing();
  Parts::Show(myLevelText, namesLevel);
  Parts::Show(myPreDrawingText, namesPreDrawing);
  if (namesLevel) myLevelText->text = LanguageManager::GetText(myLevelStr, myInfo->Level);
  if (namesPreDrawing)
    myPreDrawingText->text = LanguageManager::GetText(myPreDrawingStr, ItemParts::Name(myInfo->PreDrawing));
  myConditionObj->SetActive(namesLevel || namesPreDrawing);
  bool isTimeOver = myStatus == Ready || myStatus == Complete;
  Parts::Show(myTimeText, !isTimeOver);
}

// ---- making

void DrawingMakeDialog::Init(const DrawingInfo& info) {
  myInfo = &info;
  myElapsed = 0;
}

void DrawingMakeDialog::EachFrame() {
  if (!myInfo) return;  // The server is asked already.
  myElapsed += FrameTime::delta;
  // The last frame can overshoot myMakeTime, so the share is capped at 1. With 5 seconds, the bar
  // is half full after 2.5.
  mySlider->SetValue(std::min(myElapsed / myMakeTime, 1.f));
  if (myElapsed < myMakeTime) return;
  // Clearing myInfo makes the next frames return early, so the request is sent once; the local
  // copy serves the answer.
  auto info = std::exchange(myInfo, nullptr);
  auto answered = [this, info, close = Prompts::WindowCloser(*this)](int32_t errCode) {
    close();
    ShowResult(*info, errCode);
  };
  OperPlayerDrawingMake::DoOperation(info->Id, {this, answered});
}

// On success, a drawing without making time shows its product, or a message with its name if it
// has none. One that takes time shows nothing here; its product comes later through
// HandleCompleteClick.
void DrawingMakeDialog::ShowResult(const DrawingInfo& info, int32_t errCode) {
  bool takesTime = info.Time > 0;
  // A drawing that takes time isn't complete yet.
  if (Prompts::ToastError(errCode) || takesTime) return;
  if (info.ProductId > 0) return ShowProduct(info);
  MessageDialog::Popup(WindowName::DRAWING_COMPLETE_DIALOG,
                       LanguageManager::GetText(myCompleteText, ItemParts::Name(info.Id)));
}
