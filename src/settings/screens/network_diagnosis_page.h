#pragma once
// The page that looks for the cause of a slow connection: it shows each stretch of the way to the game servers, as the
// accelerator's service has measured it.

#include "core/containers.h"
#include "core/vector.h"
#include "engine/component.h"

class Button;
class Label;
class Picture;
struct RevezaRet;

// The row of one stretch of the way to the servers, such as the router.
class RevezaRow : public Component {
 public:
  static Color Status2Color(int32_t status);
  // `value` is what was measured, such as "35ms", and `desc` says the same in words. The service calls a value a jump.
  void Show(int32_t status, const Text& value, const Text& desc);
  COMPONENT(RevezaRow, Component, myStatusImage, myJumpText, myDescText)

 private:
  Weak<Picture> myStatusImage;
  Weak<Label> myJumpText, myDescText;
};

class RevezaPage : public Component {
 public:
  Text myLastQueryCookie;  // the mark of the diagnosis that runs; results with another mark are old
  static Text GetJumpNetwork(int32_t kind);
  void OnStartReveza();
  void OnGetResult(const RevezaRet& ret);
  void Enabled() override;
  void Disabled() override;
  COMPONENT(RevezaPage, Component, myWifiRoot, my4GRoot, myJumpNetworkText, myStartBtn, myStartText)

 private:
  void ShowStart(bool possible, std::string_view caption);
  // The groups of rows for a device on Wi-Fi and for one on a phone network. Both have rows for the direct way and for
  // the accelerator's exit; on Wi-Fi there are also one for the device and one for the router.
  Weak<Node> myWifiRoot, my4GRoot;
  Weak<Label> myJumpNetworkText, myStartText;
  Weak<Button> myStartBtn;
};
