#pragma once
#include "ui/dialogs/dialog.h"

// Tells the player something:
//
//   MessageDialog::Popup(LanguageManager::GetText("team_full"));
//   MessageDialog::Popup(errCode, {this, &Panel::Leave});   // the text of an error; runs once, when it closes
class MessageDialog : public Dialog {
 public:
  static void Popup(std::string_view msg, Action onClose = {});
  static void Popup(int32_t errCode, Action onClose = {});
  static void Popup(std::string_view dialogName, std::string_view msg, Action onClose = {});
  static void PopupEx(std::string_view msg);  // for long texts

  void Init(std::string_view msg);
  COMPONENT(MessageDialog, Dialog, myText)

 private:
  Weak<Label> myText;
};
