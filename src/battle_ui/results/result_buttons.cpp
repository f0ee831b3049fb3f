// The buttons of a result that keep something of the match: its recording, and a picture of its best player.

#include "analytics/records.h"
#include "battle_ui/hud_utils.h"
#include "core/containers.h"
#include "engine/component.h"
#include "engine/draw/geometry.h"
#include "engine/draw/screen.h"
#include "guilds/screens/waiting_bars.h"
#include "model/game_complete.h"
#include "spectating/observe_requests.h"
#include "sprays/screens/share_panels.h"
#include "sprays/share_manager.h"
#include "teams/game_lists.h"

class Button;

// Saves the recording of the match. It is shown only if the match was one of those that may be saved.
class SaveRecordBtn : public Component {
 public:
  void Created() override;
  void BtnClickHandler();
  COMPONENT(SaveRecordBtn, Component, myBtn)

 private:
  Weak<Button> myBtn;
};

// Takes a picture of the screen without its buttons, and offers to share it.
class ShareMVPBtn : public Component {
 public:
  void Created() override;
  // The middle of the screen: the largest area of 16 to 9 that is at most 1920 pixels wide.
  static Rect CaptureArea(int screenWidth, int screenHeight);
  COMPONENT(ShareMVPBtn, Component, myBtn, myWindowName, myHideObjs)

 private:
  Routine Capture();
  Weak<Button> myBtn;
  Text myWindowName;
  List<Weak<Node>> myHideObjs;
};

REGISTER_COMPONENT(SaveRecordBtn)
REGISTER_COMPONENT(ShareMVPBtn)

using Result = GameCompleteManager;

// ---- the recording

void SaveRecordBtn::Created() {
  auto list = GameListManager::GetGameListConfig(Result::GameListType);
  myBtn->OnClick.Add(this, &SaveRecordBtn::BtnClickHandler);
  Parts::Show(myBtn, list && list->RecordGame);
}

void SaveRecordBtn::BtnClickHandler() {
  OperGaMaSaveGameRecordSelf::DoOperation(Result::GameId, Result::GameFingerprint, /*needConfirm=*/true, [] {
    MessageDialog::PopupEx(LanguageManager::GetText("save_record_success"));
  });
}

// ---- the picture of the best player

class ShareMVPPanel : public SharePreview {
 public:
  void Init(const Bitmap& picture);
  COMPONENT(ShareMVPPanel, SharePreview, myShareType)

 private:
  void Send(const Bitmap& picture) override;
  ShareType myShareType = ShareType::MVP;
};
REGISTER_COMPONENT(ShareMVPPanel)

// Shows what will be shared: the picture with the player's name and id on it.
void ShareMVPPanel::Init(const Bitmap& picture) {
  constexpr int kWidth = 1280;
  constexpr int kHeight = 720;
  RenderPicture(*myRenderObj, kWidth, kHeight).Get<RenderPlayerIdObj>()->Init(New<Texture>(picture), ShareType::MVP);
}

void ShareMVPPanel::Send(const Bitmap& picture) {
  SharePanel::Share(picture.Jpeg(), picture.Scaled(128, 128).Jpeg(), myShareType, ShareManager::kNoDetail);
}

void ShareMVPBtn::Created() {
  myBtn->OnClick.Add(this, [this] { Run(Capture()); });
}

Rect ShareMVPBtn::CaptureArea(int screenWidth, int screenHeight) {
  int width = std::min({1920, screenWidth, screenHeight * 16 / 9});
  int height = width * 9 / 16;
  return {static_cast<float>((screenWidth - width) / 2), static_cast<float>((screenHeight - height) / 2),
          static_cast<float>(width), static_cast<float>(height)};
}

Routine ShareMVPBtn::Capture() {
  Parts::Show(myHideObjs, false);
  Parts::Show(TopWaitPanel::Instance(), false);  // the bars at the top that tell what the player waits for
  co_await FrameDrawn();
  Rect area = CaptureArea(Screen::Width(), Screen::Height());
  auto picture = Screen::TakeScreenshot().Part(static_cast<int>(area.x), static_cast<int>(area.y),
                                               static_cast<int>(area.width), static_cast<int>(area.height));
  Parts::Show(myHideObjs, true);
  Parts::Show(TopWaitPanel::Instance(), true);
  WindowManager::Open<ShareMVPPanel>(myWindowName)->Init(picture);
}
