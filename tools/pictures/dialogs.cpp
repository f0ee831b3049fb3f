// The standard dialogs as a player meets them.

#include "core/language_manager.h"
#include "engine/template.h"
#include "engine/ui/widgets.h"
#include "engine/world.h"
#include "pictures.h"
#include "protocol/err_code.h"
#include "startup/art_cache.h"
#include "ui/dialogs/button3_dialog.h"
#include "ui/dialogs/confirm_dialog.h"
#include "ui/dialogs/delay_confirm_dialog.h"
#include "ui/dialogs/message_block.h"
#include "ui/dialogs/message_dialog.h"
#include "ui/dialogs/mini_dialog.h"
#include "ui/dialogs/observe_award_confirm_dialog.h"
#include "ui/dialogs/watch_ad_dialogs.h"
#include "ui/texts/link_image_text.h"
#include "ui/windows/global_ui_manager.h"
#include "ui/windows/user_operate_block_manager.h"
#include "ui/windows/window_manager.h"
#include "ui/windows/window_name.h"

namespace {

// The layer in which windows open.
void AddWindowLayer() { Assets::Template("Bundles/Prefabs/UI/Common/Windows")->Copy(); }

// Four tips, each with a line break at its end, and then the same again: eight tips in all.
Text LongText() {
  Text text;
  for (int i = 1; i < 5; ++i) text += LanguageManager::GetText("splash_tip_" + std::to_string(i)) + "\n";
  return text + text;
}

}  // namespace

// The layer has to be there before Popup, as the dialog opens in it. The same holds for the other
// dialogs here that call AddWindowLayer.
PICTURE(MessageDialog) {
  AddWindowLayer();
  MessageDialog::Popup(LanguageManager::GetText("msg_kick"));
}
PICTURE(MessageDialogLong) {
  AddWindowLayer();
  MessageDialog::Popup(LongText());
}
// Has the same text as MessageDialogLong, so the two ways of showing a long message can be
// compared.
PICTURE(MessageDialogEx) {
  AddWindowLayer();
  MessageDialog::PopupEx(LongText());
}
PICTURE(ConfirmDialog) {
  AddWindowLayer();
  ConfirmDialog::Popup(LanguageManager::GetText("exit_confirm"), {});
}
// Unlike the plain ConfirmDialog picture, this one forbids closing, so the dialog has to be
// answered.
PICTURE(ConfirmDialogMust) {
  AddWindowLayer();
  ConfirmDialog::Popup(LanguageManager::GetErrText(218), {}, {}, /*canClose=*/false);
}
PICTURE(DelayConfirmDialog) {
  AddWindowLayer();
  DelayConfirmDialog::Popup(LanguageManager::GetText("exit_confirm"), {}, 9);
}
PICTURE(Button3Dialog) {
  AddWindowLayer();
  Button3Dialog::Popup(LanguageManager::GetText("exit_confirm"), {}, {});
}
PICTURE(MessageBlock) {
  AddWindowLayer();
  MessageBlock::Popup(LanguageManager::GetText("LoginDialog.msg2"));
}
// The gift's name is looked up by itself and then filled into the sentence together with the
// player's name, so both texts follow the language.
PICTURE(ObserveAwardConfirmDialog) {
  Text gift = LanguageManager::GetText("voucher_gold");
  AddWindowLayer();
  ObserveAwardConfirmDialog::Popup2(LanguageManager::GetText("observe_award_confirm", "Momo", gift), {});
}
// The same class as ConfirmDialog but in another window. It is therefore opened by the window's
// name and given its text through Init, as the Popup used above takes no such name.
PICTURE(HotFixConfirmDialog) {
  AddWindowLayer();
  WindowManager::Open<ConfirmDialog>(WindowName::HOTFIX_CONFIRM_DIALOG)
      ->Init(LanguageManager::GetErrText(ErrCode::AAA_HOT_UPDATE), {}, {});
}
PICTURE(WatchAdConfirmDialog) {
  AddWindowLayer();
  WatchAdConfirmDialog::Popup(AdRewardItemType::Diamond, 20, {});
}
PICTURE(WatchAdRewardDialog) {
  AddWindowLayer();
  WatchAdRewardDialog::Popup(AdRewardItemType::Money, 200);
}
// This dialog has a template of its own and does without the window layer. The copy must exist
// before Instance is asked for it.
PICTURE(MiniDialog) {
  Assets::Template("Bundles/Prefabs/UI/Common/MiniDialog")->Copy();
  MiniDialog::Instance()->Show(LanguageManager::GetText("asked_team_sit", "Momo"), {});
}
// The bar is put straight on the canvas, apart from the window layer, and lives through a frame
// before its button is given the focus.
PICTURE(Focus) {
  AddWindowLayer();
  auto* bar = Assets::Template("Bundles/Prefabs/UI/Common/DialogButtons")->Copy(World::Find("Canvas").get());
  World::RunFrame(0.1);
  GlobalUIManager::Instance()->FocusUI(*bar->Find("ConfirmBtn"));
}
// The text mixes what the component must lay out together: Chinese without spaces, English words,
// a picture within a line, and two links, one coloured by a tag and one without. The literals are
// joined into one string, so the only forced break besides the first is the one after "x 200".
PICTURE(LinkImageText) {
  auto* panel = Assets::Template("Bundles/Prefabs/UI/Common/DialogPanel")->Copy(World::Find("Canvas").get());
  auto* text = (new Node("Text", panel))->Add<LinkImageText>();
  text->node->rect->Attach(Anchor::Fill, 0, 40);
  text->alignment = TextAnchor::UpperLeft;
  text->text =
      "亲爱的玩家，新赛季已经开始，快来领取你的奖励吧！\n<quad name=PlayerItemType/Diamond size=40 width=1 /> x 200\n"
      "<a href=a><color=#7FC4FF>点击这里查看</color></a> or read <a href=b>what is new in this season</a>, with all "
      "its modes, heroes and prizes.";
}
PICTURE(PanelChrome) {
  auto* bar = new Node("Bar", World::Find("Canvas").get());
  bar->Add<Picture>()->box = BoxStyle::Panel;
  bar->rect->Attach(Anchor::FillTop, 100);
  // Only the first element names its type; the others are converted to it, which is why the first
  // position is written as a float.
  for (auto [name, x] : {std::pair{"PanelBtnBack", 70.f}, {"PanelTitle", 130.f}}) {
    auto* piece = Assets::Template("Bundles/Prefabs/UI/Common/" + std::string(name))->Copy(bar);
    // Both anchors are at the middle of the bar's left edge, so 70 and 130 are measured from
    // there, however wide the bar is.
    piece->rect->SetAnchors({0, 0.5f}, {0, 0.5f});
    piece->rect->SetPosition({x, 0});
  }
  // The bar has no children of its own, so TitleText and Icon can be found only once the loop has
  // copied the pieces.
  bar->Find("TitleText")->Get<Label>()->text = "邮件";
  bar->Find("Icon")->Get<Picture>()->sprite = ResourceManager::LoadSprite("PlayerItemType/Medal");
}
PICTURE(Waiting) {
  AddWindowLayer();
  World::RunFrame(0.1);
  UserOperateBlockManager::Instance()->AddBlock();
  World::RunFrame(0.8);
}
