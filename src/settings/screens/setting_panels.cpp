#include "settings/screens/setting_panels.h"

#include "device/setting_manager.h"
#include "protocol/err_code.h"
#include "protocol/text_utils.h"
#include "shop/shop_manager.h"
#include "shop/shop_requests.h"
#include "ui/controls/drag_panels.h"
#include "ui/dialogs/message_dialog.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/tween_kinds.h"
#include "ui/err_utils.h"
#include "ui/windows/window_opening.h"

REGISTER_COMPONENT(BattleCustomUI)
REGISTER_COMPONENT(BattleCustomPanel)
REGISTER_COMPONENT(FeedbackPanel)
REGISTER_COMPONENT(FeedbackOptionToggle)
REGISTER_COMPONENT(EnterGiftCodePanel)

// ---- the editor of the skill buttons' layout

void BattleCustomUI::Created() {
  myDragMove->OnDragEvent.Add(this, &BattleCustomUI::DragMove);
  myDragScale->OnDragEvent.Add(this, &BattleCustomUI::DragScale);
}

void BattleCustomUI::SetPosition(Vector3 position) {
  myCurPos = position;
  node->rect->SetPosition({position.x, position.y});
}

void BattleCustomUI::SetScale(float scale) {
  myCurScale = scale;
  node->SetLocalScale(scale);
}

void BattleCustomUI::DragMove(Vector3, Vector3 delta) {
  SetPosition({std::clamp(myCurPos.x + delta.x, myDragMoveMin.x, myDragMoveMax.x),
               std::clamp(myCurPos.y + delta.y, myDragMoveMin.y, myDragMoveMax.y), 0});
}

// The player drags the handle at the corner of the buttons, which makes them larger or smaller.
void BattleCustomUI::DragScale(Vector3 finger, Vector3) {
  Vector2 anchor = myAnchorPoint->rect->Position(), handleOffset = myDragScalePoint->rect->Position() - anchor;
  Vector2 fingerOffset = Vector2{finger.x - myCurPos.x, finger.y - myCurPos.y} - anchor;
  // How far the finger is from the anchor in the handle's direction, on either side of the anchor. 1 is where the
  // handle lies at scale 1.
  float scale = std::abs(fingerOffset.x * handleOffset.x + fingerOffset.y * handleOffset.y) /
                (handleOffset.x * handleOffset.x + handleOffset.y * handleOffset.y);
  SetScale(std::clamp(scale, myDragScaleRange.x, myDragScaleRange.y));
}

void BattleCustomPanel::Enabled() {
  myConfirmBtn->OnClick.Add(this, &BattleCustomPanel::Confirm);  // in place of the one from the last time
  auto layout = SettingManager::SkillControlCustom();
  myBattleSkillUI->SetPosition(layout.Position);
  myBattleSkillUI->SetScale(layout.Scale);
}

void BattleCustomPanel::Confirm() {
  SettingManager::SetSkillControlCustom({myBattleSkillUI->myPosition(), myBattleSkillUI->myScale()});
  SettingManager::SetSkillControl(SkillControlType::CUSTOM);
  Prompts::CloseWindowOf(*this);
}

// ---- feedback

void FeedbackPanel::Created() {
  mySubmit->OnClick.Add(this, &FeedbackPanel::Submit);
  myInputText->OnValueChanged.Add(this, &FeedbackPanel::ShowLength);
  ShowLength(myInputText->GetText());
}

void FeedbackPanel::ShowLength(const Text& text) {
  myLimit->text = Format("{0}/{1}", TextUtils::Length(text), myInputText->limit);
}

// The server gets the ticked options as one number, with a bit for each.
void FeedbackPanel::OptionChanged(int32_t option, bool on) {
  uint32_t bit = 1u << (option & 31);  // The number has 32 bits, and more options than that couldn't be told apart.
  myOption = on ? myOption | bit : myOption & ~bit;
}

void FeedbackPanel::Submit() {
  if (myOption == 0 && myInputText->GetText().empty()) return Prompts::Tell("msg_null_feedback");
  // The player is told the outcome even if he has left this window. What he has begun to write since stays.
  auto answered = [panel = Weak<FeedbackPanel>(this), sent = myInputText->GetText()](int32_t errCode) {
    if (errCode != 0) return Prompts::Tell("msg_feedback_error");
    Prompts::Toast("msg_feedback_success");
    if (panel && panel->myInputText->GetText() == sent) panel->Reset();
  };
  OperPlayerFeedback::DoOperation(myOption, myInputText->GetText(), answered);
  Prompts::CloseWindowOf(*this);
}

void FeedbackPanel::Reset() {
  for (auto& toggle : myOptionToggle) toggle->SetOn(false);
  myInputText->SetText("");
}

void FeedbackOptionToggle::Created() {
  myToggle->SetOn(false);
  myToggle->OnValueChanged.Add(this,
                               [this](bool on) { myFeedback->OptionChanged(static_cast<int32_t>(myOption), on); });
}

// ---- gift codes

// The field becomes active only after the window, so it gets the keyboard in the next frame.
void EnterGiftCodePanel::Enabled() {
  After(0, [this] { myInputField->StartEditing(); });
}

void EnterGiftCodePanel::ConfirmBtnClickHandler() {
  if (myInputField->GetText().empty()) return myBlinkTween->BeginPlay();
  // A player who has left this window by the time of the reply stays where he is.
  Callback<void()> closeAll{WindowOpening::UntilClosed(*this), [] { WindowManager::Instance()->CloseAll(); }};
  auto redeemed = [closeAll](const Ref<IntResponse>&, int32_t) {
    closeAll();
    Prompts::Tell("redeem_gift_code_success");
  };
  auto refused = [](const Ref<IntResponse>& rep, int32_t errCode) {
    int32_t giftId = rep ? rep->Val : 0;
    MessageDialog::Popup(Refusal(errCode, giftId));
  };
  myRequest.Run([&] { OperPlayerRedeemGiftCode::DoOperation(myInputField->GetText(), redeemed, refused); });
}

// A player can use only one code of each gift. If he has had this gift by another code, the text names it.
Text EnterGiftCodePanel::Refusal(int32_t errCode, int32_t giftId) {
  if (errCode != ErrCode::GIFT_CODE_MUTEX) return ErrUtils::GetErrorText(errCode, "GIFT_CODE_");
  auto gift = GiftManager::GetGift(giftId);
  return LanguageManager::GetErrTextParam(errCode, {LanguageManager::GetText(gift ? gift->Name : "gift_code")});
}
