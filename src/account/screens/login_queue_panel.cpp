#include "account/screens/login_queue_panel.h"

#include "core/language_manager.h"
#include "core/numbers.h"
#include "engine/frame_time.h"
#include "engine/register_component.h"
#include "ui/dialogs/prompts.h"

REGISTER_COMPONENT(LoginQueuePanel)

void LoginQueuePanel::Init(int32_t count, float time, Callback<void()> callback) {
  myCount = count;
  myTime = time + 0.5f;  // a little more, so that the place is surely free by then
  myCallback = std::move(callback);
  myStartTime = FrameTime::realNow;
}

void LoginQueuePanel::Show(int32_t count) { myCountText->text = LanguageManager::GetText(myStr, count); }

// The server tells the length of the queue only once, so the number shown goes down evenly until the time is over.
void LoginQueuePanel::EachFrame() {
  if (!myCallback) return;
  double left = myTime - (FrameTime::realNow - myStartTime);
  if (left > 0) return Show(ClampTo<int32_t>(left * myCount / myTime));
  Show(0);
  auto callback = std::exchange(myCallback, {});
  Prompts::CloseWindowOf(*this);
  callback();
}
