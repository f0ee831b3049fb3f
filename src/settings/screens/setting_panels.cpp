#include "settings/screens/setting_panels.h"

#include "battle_ui/entry/game_prepare_ui.h"
#include "core/json_utils.h"
#include "model/game.h"
#include "net/network_acc.h"
#include "protocol/text_utils.h"
#include "settings/setting_manager.h"
#include "settings/setting_requests.h"
#include "shop/shop_manager.h"
#include "shop/shop_requests.h"
#include "ui/controls/drag_panels.h"
#include "ui/dialogs/message_dialog.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/tween_kinds.h"
#include "ui/err_utils.h"

REGISTER_COMPONENT(BattleCustomUI)
REGISTER_COMPONENT(BattleCustomPanel)
REGISTER_COMPONENT(FeedbackPanel)
REGISTER_COMPONENT(FeedbackOptionToggle)
REGISTER_COMPONENT(EnterGiftCodePanel)
REGISTER_COMPONENT(RevezaRow)
REGISTER_COMPONENT(RevezaPage)
REGISTER_COMPONENT(ExitPrivateGameBtn)

// ---- the editor of the skill buttons' layout

void BattleCustomUI::Created() {
  myDragMove->OnDragEvent.Add(this, &BattleCustomUI::DragMove);
  myDragScale->OnDragEvent.Add(this, &BattleCustomUI::DragScale);
}

void BattleCustomUI::SetPosition(Vector3 position) {
  myCurPos = position;
  node->rect->SetPosition({position.x, position.y});
}

void BattleCustomUI::SetScale(float scale) { node->SetLocalScale(myCurScale = scale); }

void BattleCustomUI::DragMove(Vector3, Vector3 delta) {
  SetPosition({std::clamp(myCurPos.x + delta.x, myDragMoveMin.x, myDragMoveMax.x),
               std::clamp(myCurPos.y + delta.y, myDragMoveMin.y, myDragMoveMax.y), 0});
}

void BattleCustomUI::DragScale(Vector3 finger, Vector3) {
  Vector2 anchor = myAnchorPoint->rect->Position(), handleOffset = myDragScalePoint->rect->Position() - anchor;
  Vector2 fingerOffset = Vector2{finger.x - myCurPos.x, finger.y - myCurPos.y} - anchor;
  float scale = std::abs(fingerOffset.x * handleOffset.x + fingerOffset.y * handleOffset.y) /
                (handleOffset.x * handleOffset.x + handleOffset.y * handleOffset.y);
  SetScale(std::clamp(scale, myDragScaleRange.x, myDragScaleRange.y));
}

void BattleCustomPanel::Enabled() {
  myConfirmBtn->OnClick.Add(this, &BattleCustomPanel::Confirm);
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

void FeedbackPanel::OptionChanged(int32_t option, bool on) {
  uint32_t bit = 1u << (option & 31);
  myOption = on ? myOption | bit : myOption & ~bit;
}

void FeedbackPanel::Submit() {
  if (myOption == 0 && myInputText->GetText().empty()) return Prompts::Tell("msg_null_feedback");
  Weak<FeedbackPanel> panel = this;  // he is told the outcome also when it has gone
  OperPlayerFeedback::DoOperation(myOption, myInputText->GetText(), [panel](int32_t errCode) {
    Prompts::Tell(errCode == 0 ? "msg_feedback_success" : "msg_feedback_error");
    if (errCode == 0 && panel) panel->Reset();
  });
  Prompts::CloseWindowOf(*this);
}

void FeedbackPanel::Reset() {
  for (auto& toggle : myOptionToggle) toggle->SetOn(false);
  myInputText->SetText("");
}

void FeedbackOptionToggle::Created() {
  myToggle->SetOn(false);
  myToggle->OnValueChanged.Add(this, [this](bool on) { myFeedback->OptionChanged(int32_t(myOption), on); });
}

// ---- gift codes

void EnterGiftCodePanel::Enabled() {
  After(0, [this] { myInputField->StartEditing(); });
}

void EnterGiftCodePanel::ConfirmBtnClickHandler() {
  if (myInputField->GetText().empty()) return myBlinkTween->BeginPlay();
  OperPlayerRedeemGiftCode::DoOperation(
      myInputField->GetText(),
      [](const Ref<IntResponse>&, int32_t) {
        WindowManager::Instance()->CloseAll();
        Prompts::Tell("redeem_gift_code_success");
      },
      [](const Ref<IntResponse>& rep, int32_t errCode) { MessageDialog::Popup(Refusal(errCode, rep ? rep->Val : 0)); });
}

Text EnterGiftCodePanel::Refusal(int32_t errCode, int32_t giftId) {
  if (errCode != ErrCode::GIFT_CODE_MUTEX) return ErrUtils::GetErrorText(errCode, "GIFT_CODE_");
  auto gift = GiftManager::GetGift(giftId);
  return LanguageManager::GetErrTextParam(errCode, {LanguageManager::GetText(gift ? gift->Name : "gift_code")});
}

// ---- the diagnosis of the network

Color RevezaRow::Status2Color(int32_t status) {
  const Color colors[] = {{0.35f, 0.83f, 0.37f, 1}, {1, 0.82f, 0.2f, 1}, {1, 0.33f, 0.3f, 1}};
  return status >= 0 && status < 3 ? colors[status] : Color{0.5f, 0.5f, 0.5f, 1};
}

void RevezaRow::Show(int32_t status, const Text& value, const Text& desc) {
  myStatusImage->color = Status2Color(status);
  myJumpText->text = value;
  myDescText->text = desc;
}

Text RevezaPage::GetJumpNetwork(int32_t kind) {
  constexpr const char* kNames[] = {"none", "2G", "3G", "4G", "wifi"};
  return kind >= 0 && kind < 5 ? kNames[kind] : "unknow";
}

void RevezaPage::Enabled() {
  myStartBtn->OnClick.Add(this, &RevezaPage::OnStartReveza);
  for (auto* row : myWifiRoot->GetAll<RevezaRow>()) row->Show(-1, "", LanguageManager::GetText("等待检测"));
  myWifiRoot->SetActive(true);
  my4GRoot->SetActive(false);
  myJumpNetworkText->text = LanguageManager::GetText("未知");
  ShowStart(NetworkAcc::Instance() && NetworkAcc::Instance()->AccEnable(), "开始检测");
}

void RevezaPage::Disabled() {
  myLastQueryCookie = "";
  if (auto acc = NetworkAcc::Instance()) acc->AbandonQuery();
}

void RevezaPage::ShowStart(bool possible, std::string_view caption) {
  UIUtils::EnableButton(*myStartBtn, possible);
  myStartText->text = LanguageManager::GetText(caption);
}

void RevezaPage::OnStartReveza() {
  if (!myLastQueryCookie.empty()) return Prompts::Tell("查询中...");
  LogUtils::Info("start kartin!!!");
  myLastQueryCookie = NetworkAcc::Instance()->QueryReveza(
      {this, [this](const Text& result) { OnGetResult(JsonUtils::FromJson<RevezaRet>(result)); }});
  if (myLastQueryCookie.empty()) return Prompts::Tell("过于频繁, 请稍等几秒再试");
  ShowStart(false, "检测中...");
}

void RevezaPage::OnGetResult(const RevezaRet& ret) {
  if (!IsActive() || myLastQueryCookie.empty() || ret.tag != myLastQueryCookie) return;
  myLastQueryCookie = "";
  ShowStart(true, "开始检测");
  if (ret.flag != 0) return Prompts::Tell("诊断结果: {0}", ret.desc);
  myJumpNetworkText->text = GetJumpNetwork(ret.jump_network);
  bool wifi = ret.jump_network == RevezaRet::kWifi;
  if (!wifi && ret.jump_network != RevezaRet::kMobile) return;
  myWifiRoot->SetActive(wifi);
  my4GRoot->SetActive(!wifi);
  auto rows = (wifi ? myWifiRoot : my4GRoot)->GetAll<RevezaRow>();
  rows.at(0)->Show(ret.direct_status, Format("{0}ms", ret.jump_direct), ret.direct_desc);
  rows.at(1)->Show(ret.export_status, Format("{0}ms", ret.jump_export), ret.export_desc);
  if (!wifi) return;
  rows.at(2)->Show(ret.terminal_status, LanguageManager::GetText("{0}台", ret.jump_terminal), ret.terminal_desc);
  rows.at(3)->Show(ret.router_status, Format("{0}ms", ret.jump_router), ret.router_desc);
}

// ---- leaving

void ExitPrivateGameBtn::Enabled() {
  myButton->OnClick.Add(this, &ExitPrivateGameBtn::ButtonClickHandler);
  auto& game = MeManager::MainGame();
  if (!game || !game->IsPrivate()) return node->SetActive(false);
  if (game->GameListType != GameListType::Solo && game->GameListType != GameListType::Guild) return;
  auto& players = MeManager::Instance()->GamePlayerList;
  myButton->node->SetActive(
      std::ranges::all_of(players, [&](auto& one) { return one->Faction == players[0]->Faction; }));
}

void ExitPrivateGameBtn::ButtonClickHandler() { ExitGameBtn::Leave(myButton); }
