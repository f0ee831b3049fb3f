/*
 * Shows recent log lines on the screen after repeated taps. A listener gathers lines in a locked
 * buffer from whichever thread logs, and the frame update copies them to the label once OpenNow
 * has set the switches.
 */
#include "account/log_viewer_msg.h"

#include "core/log.h"
#include "engine/register_component.h"
#include "engine/world.h"
#include "protocol/text_utils.h"

REGISTER_COMPONENT(LogViewerMsg)
REGISTER_COMPONENT(Reporter)

void LogViewerMsg::OnPointerClick(PointerEvent&) {
  constexpr int32_t kTaps = 5;
  ++myClickCount;
  // The count is never reset, so taps 5, 10 and 15 each open the view, however slowly they come.
  if (myClickCount % kTaps == 0) OpenNow();
}

void LogViewerMsg::OpenNow() {
  auto& reporter = *World::Find("Reporter")->Get<Reporter>();
  reporter.updates = reporter.shows = reporter.showsOnError = true;
}

void Reporter::Created() {
  constexpr size_t kLines = 24;
  constexpr int kLength = 110;
  // Any thread may log. The lines are only kept here, and EachFrame shows them.
  myListening = LogUtils::Listen([log = myLog](LogType type, std::string_view line) {
    std::lock_guard lock(log->mutex);
    log->lines.emplace_back(TextUtils::Shorten(line.substr(0, line.find('\n')), kLength));
    if (log->lines.size() > kLines) log->lines.pop_front();
    log->changed = true;
    log->error |= type == LogType::Error;
  });
  // Leaves showsOnError as it is, so after OpenNow the next error line opens the view again.
  myCloseBtn->OnClick.Add(this, [this] { shows = false; });
}

void Reporter::EachFrame() {
  if (!updates) return;
  std::string text;
  {
    std::lock_guard lock(myLog->mutex);  // Logging needs it, too. So what may log is done below, without the lock.
    if (myLog->error && showsOnError) shows = true;
    myLog->error = false;
    // While the view is hidden, `changed` stays set, so lines gathered meanwhile appear when it
    // opens.
    if (shows && myLog->changed) {
      for (auto& line : myLog->lines) text += line + '\n';
      myLog->changed = false;
    }
  }
  if (myView->IsActiveSelf() != shows) myView->SetActive(shows);
  if (!text.empty()) myLines->text = text;
}
