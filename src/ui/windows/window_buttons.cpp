#include "ui/windows/window_buttons.h"

#include "engine/ui/buttons.h"
#include "startup/channel_manager.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/effects/effect_lists.h"
#include "ui/windows/window_manager.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(WindowBtn)
REGISTER_COMPONENT(CloseWindowBtn)
REGISTER_COMPONENT(CloseWindowNamedBtn)
REGISTER_COMPONENT(PopupWindowBtn)
REGISTER_COMPONENT(FeedbackBtn)
REGISTER_COMPONENT(GiftCodeBtn)
REGISTER_COMPONENT(CloseWindowFadeBtn)
REGISTER_COMPONENT(EmotionBtn)

void WindowBtn::Created() {
  if (!myButton) myButton = node->Get<Button>();
  if (myButton)
    myButton->OnClick.Add(this, &WindowBtn::Click);
  else
    UGUIEventListener::Get(*node).onClick.Add(this, [this](Node&) { Click(); });
}

// Closes the window on which the button lies. If the button lies on none that is open, the topmost window closes.
void CloseWindowBtn::CloseFor(const Component& button) {
  auto& windows = *WindowManager::Instance();
  auto own = button.node->GetAbove<PopupWindow>();
  if (own && windows.myWindowList.contains(own.get()))
    windows.Close(*own->node);
  else
    windows.CloseLast();
}

void CloseWindowBtn::Click() { CloseFor(*this); }
void CloseWindowNamedBtn::Click() { WindowManager::Instance()->Close(myWindowName); }
void PopupWindowBtn::Click() { WindowManager::Instance()->Popup(myWindowName); }
void FeedbackBtn::Click() { WindowManager::Instance()->Popup(WindowName::FEEDBACK_PANEL); }

void GiftCodeBtn::Created() {
  WindowBtn::Created();
  (myButton ? myButton->node : node)->SetActive(CanShow());
}

bool GiftCodeBtn::CanShow() { return ChannelManager::IsInit() && ChannelManager::CurrentServer().showGiftCode; }
void GiftCodeBtn::Click() { WindowManager::Instance()->Popup(WindowName::ENTER_GIFT_CODE_PANEL); }

// Plays the effect by which the window fades out, forward or in reverse, and closes it after that.
void CloseWindowFadeBtn::Click() {
  if (myForward) {
    myEffect->ResetToStart();
    myEffect->PlayForward();
  } else {
    myEffect->ResetToEnd();
    myEffect->PlayReverse();
  }
  Run(DelayClose());
}

Routine CloseWindowFadeBtn::DelayClose() {
  co_await Seconds(myEffect->myTime());
  if (auto window = node->GetAbove<PopupWindow>()) WindowManager::Instance()->Close(*window->node);
}

// ---- emotes

void EmotionBtn::Created() { UGUIEventListener::Get(*node).onClick.Add(this, &EmotionBtn::Click); }

void EmotionBtn::Started() { WindowManager::Instance()->OnWindowChanged.Add(this, &EmotionBtn::HandleOnWindowChanged); }

void EmotionBtn::HandleOnWindowChanged() { myContent->SetActive(!WindowManager::Instance()->HasFullscreenWindow()); }

void EmotionBtn::OnPointerDown(PointerEvent&) {
  alreadyShow = myEmotionPanel->IsActive();
  myEmotionPanel->SetActive(true);
}

// A tap: the press has opened the panel, if it wasn't open. It stays so, or closes if it was open before.
void EmotionBtn::Click(Node&) {
  myEmotionPanel->SetActive(!alreadyShow);
  alreadyShow = false;
}
void EmotionBtn::OnEndDrag(PointerEvent&) { myEmotionPanel->SetActive(false); }
