#pragma once
// The robot's screen: the game modes, or the page of a console.

#include "lobby/robot/robot.h"

class Camera;
class CanvasGroup;
class LobbyRobotScreenUIRoot;
class Texture;

// The base of its pages, which hear of the robot's buttons.
class LobbyRobotScreenUI : public PlayerUIBase {
 public:
  Weak<LobbyRobotController> RobotController;
  Weak<LobbyRobotScreenUIRoot> Root;
  virtual void OnBtnClick(RobotKey) {}
  COMPONENT(LobbyRobotScreenUI, PlayerUIBase)
};

// Shows one page at a time. Its camera draws what glows behind a page onto the robot; the page itself is a user
// interface, kept over that place so that its letters stay sharp.
class LobbyRobotScreenUIRoot : public SceneInstance<LobbyRobotScreenUIRoot> {
 public:
  static constexpr std::string_view ROBOT_SCREEN_UI_PATH = "Bundles/Prefabs/NewUI/RobotScreenUI/{0}",
                                    ROBOT_CONSOLE = "RobotConsole", ROBOT_COMMAND = "RobotCommand";
  void StartConsole();  // in which a new player names himself
  void StartCommand();
  void ExitConsole();
  bool LeaveCommands();  // Closes the console that StartCommand has opened. Returns false if it isn't open.
  void ShowUI(std::string_view name);  // Shows that page in place of the present one; "" shows none.
  Ref<Texture> GetRenderTexture();
  void ReleaseRenderTexture();

  void Created() override;
  void LateFrame() override;
  COMPONENT(LobbyRobotScreenUIRoot, Component, myRobotController, mySlot, myScreen, myCamera, myButtonLeft,
            myButtonRight)

 private:
  void HandleOnScreenOpen();
  Weak<LobbyRobotController> myRobotController;
  Weak<Node> mySlot, myScreen;  // the screen is a square of 1 x 1 in the world
  Weak<Camera> myCamera;
  Weak<Node> myButtonLeft, myButtonRight;  // the lights of the lower buttons for commands
  Weak<LobbyRobotScreenUI> myCurrentUI;
  std::optional<std::pair<bool, bool>> myPreButtonState;  // whether the left and the right light were on before
};

enum class RobotScreenCameraFlag { WindowOpen, Invisible };

// The camera that draws the robot's screen. Each flag is a reason to switch it off; it runs while none is set.
class RobotScreenCamera : public SceneInstance<RobotScreenCamera> {
 public:
  void EnableCamera(RobotScreenCameraFlag flag);
  void DisableCamera(RobotScreenCameraFlag flag);
  void Created() override;
  void Started() override;
  COMPONENT(RobotScreenCamera, Component, myCamera, myPages, myScreen)

 private:
  void SetFlags(int32_t flags);
  Weak<Camera> myCamera;
  Weak<CanvasGroup> myPages;
  Weak<Node> myScreen;
  int32_t _flag = 0;
};
