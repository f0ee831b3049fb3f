#include "lobby/acceleration_bg_move.h"

#include "core/math_utils.h"
#include "core/to_number.h"
#include "engine/draw/screen.h"
#include "engine/input.h"
#include "lobby/robot_console_manager.h"

REGISTER_COMPONENT(AccelerationBgMove)

void AccelerationBgMove::Started() {
  myMiddle = node->LocalPosition();
  // The speed can be changed in the console of the lobby robot.
  if (auto console = RobotConsoleManager::Instance())
    console->Register(GMPARAM, [this](const Text& param) { OnGMParam(param); });
}

void AccelerationBgMove::Destroyed() {
  if (auto console = RobotConsoleManager::Instance()) console->UnRegister(GMPARAM);
}

void AccelerationBgMove::EachFrame() {
  // The pointer's place on the screen stands for the device's tilt: -1 at one edge, 1 at the other.
  auto tilt = [](float place, int size) {
    return MathUtils::Clamp(/*min=*/-1.f, /*max=*/1.f, 2 * place / static_cast<float>(size) - 1);
  };
  Vector2 pointer = Input::PointerPosition();
  Vector3 aim = myMiddle +
                Vector3{tilt(pointer.x, Screen::Width()) * myRange.x, tilt(pointer.y, Screen::Height()) * myRange.y, 0};
  // In a long frame it arrives at once: Lerp never goes beyond `aim`.
  node->SetLocalPosition(Vector3::Lerp(node->LocalPosition(), aim, mySpeed * FrameTime::delta));
}

void AccelerationBgMove::OnGMParam(const Text& param) {
  auto speed = ToNumber<float>(param);
  if (!speed) throw AccessError("no number: " + param);
  mySpeed = *speed;
}
