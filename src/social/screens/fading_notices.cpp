// Short notices over the scene, which fade in and out by themselves: those of a match, and those of the system.

#include "ui/effects/ugui_tweener.h"
#include "ui/windows/broadcast_manager.h"

class GameMsgPanel : public Component {
 public:
  void Show(const Text& msg);
  void Enabled() override { BroadcastManager::OnGameMsg.Add(this, &GameMsgPanel::Show); }
  void Disabled() override { BroadcastManager::OnGameMsg.RemoveAll(this); }
  COMPONENT(GameMsgPanel, Component, myContent, myMsgText, myFadein, myFadeout)

 private:
  Weak<Node> myContent;
  Weak<Label> myMsgText;
  Weak<UGUITweener> myFadein, myFadeout;
};

void GameMsgPanel::Show(const Text& msg) {
  myMsgText->text = msg;
  myContent->SetActive(true);
  myFadeout->SetOnFinished(this, [this] { myContent->SetActive(false); });
  // Both begin now, but the template gives the fading out a delay: the time to read.
  for (auto& fade : {myFadein, myFadeout}) {
    fade->ResetToBeginning();
    fade->PlayForward();
  }
}

// Shows what Prompts::Toast tells.
class SystemMsgPanel : public GameMsgPanel {
 public:
  void HandleOnSystemMsg(const Text& msg, bool immediately);
  void Enabled() override { BroadcastManager::OnSystemMsg.Add(this, &SystemMsgPanel::HandleOnSystemMsg); }
  void Disabled() override { BroadcastManager::OnSystemMsg.RemoveAll(this); }
  COMPONENT(SystemMsgPanel, GameMsgPanel, myDelay)

 private:
  // Seconds until a notice is shown. If another one comes meanwhile, only that one is shown.
  float myDelay = 0;
};

void SystemMsgPanel::HandleOnSystemMsg(const Text& msg, bool immediately) {
  StopRoutines();
  if (immediately || myDelay <= 0) return Show(msg);
  After(myDelay, [this, msg] { Show(msg); });
}

REGISTER_COMPONENT(GameMsgPanel)
REGISTER_COMPONENT(SystemMsgPanel)
