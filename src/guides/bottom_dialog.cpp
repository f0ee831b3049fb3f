#include "guides/bottom_dialog.h"

#include "battle/triggers/trigger_manager.h"
#include "engine/animator.h"
#include "engine/frame_time.h"
#include "lobby/ui_models.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/effect_lists.h"

REGISTER_COMPONENT(BottomDialog)

void BottomDialog::Created() { myNextBtn->OnClick.Add(this, &BottomDialog::HandleOnNextBtnClick); }
void BottomDialog::HandleOnNextBtnClick() { myNextWanted = true; }

void BottomDialog::OnClose() {
  myTextList.clear();
  OnCloseEvent(*this);
}

// The window comes back from below another one, which has ended Talk. The figure begins anew, as only the end of Talk
// closes the window.
void BottomDialog::Enabled() {
  if (!myTextList.empty()) Run(myTalk, Talk());
}

void BottomDialog::Init(const List<DialogText>& lines) {
  myText->text = "";
  myTextList = lines;
  Run(myTalk, Talk());
}

// Shows line after line. The next one comes by itself after a while, or when the player presses the button, which
// appears a little after each line.
Routine BottomDialog::Talk() {
  myNextBtn->node->SetActive(false);
  ShowIcon(myTextList[0]);
  myUIEffect->ResetToStart();
  myUIEffect->PlayForward();
  co_await Seconds(myStartDelay);
  for (auto& line : myTextList) {
    Print(line);
    myNextWanted = false;
    for (double since = FrameTime::now; !myNextWanted && FrameTime::now - since < myAutoNextDelay;) {
      myNextBtn->node->SetActive(FrameTime::now - since >= myNextPrintDelay);
      co_await NextFrame();
    }
  }
  myUIEffect->PlayReverse();
  myNextBtn->node->SetActive(false);
  co_await Seconds(myHideDelay);
  Prompts::CloseWindowOf(*this);
}

void BottomDialog::Print(const DialogText& line) {
  myShowTextEffect->ResetToStart();
  myShowTextEffect->PlayForward();
  ShowIcon(line);
  if (!line.myAnim.empty() && myAnimator) myAnimator->CrossFade(line.myAnim, /*seconds=*/0.15f);
  myText->text = LanguageManager::GetText(line.myText);
  // The line may have an effect, which plays on the figure that speaks.
  if (line.myTrigger > 0) TriggerManager::ExecuteTrigger(line.myTrigger, /*source=*/myIconObj, /*target=*/myIconObj);
}

// Brings the figure that speaks this line, unless it is there already.
void BottomDialog::ShowIcon(const DialogText& line) {
  if (myPrePrefab == line.myPrefab) return;
  myPrePrefab = line.myPrefab;
  if (myIconObj) myIconObj->Destroy();
  auto* figureTemplate = Assets::Template(Format("Bundles/Prefabs/{0}{1}", PREFAB_PATH, line.myPrefab));
  myIconObj = figureTemplate ? figureTemplate->Copy(&myFigure->Slot()) : nullptr;
  myAnimator = myIconObj ? myIconObj->GetBelow<Animator>() : nullptr;
}
