#pragma once
// What the player owns, in counters that follow his record. "Bundles/Prefabs/UI/Common/Currencies" is a bar of them.

#include <optional>

#include "core/containers.h"
#include "core/vector.h"
#include "protocol/enums.h"
#include "ui/player_ui_base.h"

class Animator;
class AttractEffect;
class Label;
class Picture;
struct Player;
enum class DCSourceOperate : int32_t;

// The counter of one kind of item.
class MePlayerItemUI : public PlayerUIBase {
 public:
  PlayerItemType myType = PlayerItemType::Money;
  // the counter shown last; null if none is on the screen
  static Weak<MePlayerItemUI> GetInstance(PlayerItemType type);
  // Shows what the player would have left after a purchase, until the real amount changes or TempChangeEnd is called.
  void TempChangeValue(int32_t value, DCSourceOperate sourceOper);
  // Hides a gain that is booked already, until TempChangeEnd: the player hasn't seen yet how he wins it.
  void TempHideGain(int32_t gain);
  void TempChangeEnd();
  void Test();  // lets icons fly as after a watched advertisement
  MESSAGES(Test)

  void Enabled() override;
  void Disabled() override;
  COMPONENT(MePlayerItemUI, PlayerUIBase, myImage, myMoneyText, myChangeText, myChangeTextAddColor,
            myChangeTextMinusColor, myType, myAttract, mySources, myAnimator, myAddAnim, Optional, myIconEffect)

 private:
  // How the counter shows a change from one source, such as a chest. Changes from sources that aren't listed in
  // mySources show at once, and no icons fly.
  struct Source {
    DCSourceOperate mySourceOperate{};
    float myDelay = 0;                    // seconds until the number changes
    float myAttractCountPerVal = 0;       // icons that fly to the counter for each unit
    Text myFlySourceTag, myFlyTargetTag;  // tags of the nodes between which they fly
    bool myPlayChangeEffect = true;       // whether the change itself is written beside the number, as "+50"
    DESCRIBE(Source, mySourceOperate, myDelay, myAttractCountPerVal, myFlySourceTag, myFlyTargetTag, myPlayChangeEffect)
  };
  void HandlePlayerUpdate() override;
  void MainPlayer_OnPlayerItemUpdate(Player& player, PlayerItemType type, DCSourceOperate sourceOperate, int32_t delta);
  void DoChangeValue(int32_t value, DCSourceOperate sourceOperate);
  Source SourceOf(DCSourceOperate sourceOperate) const;
  void Show(int32_t value);
  void PlayChangeEffect(int32_t add, const Source& source);
  void Fly(int icons, const Source& source);
  void MyAttract_OnArrived();

  Weak<Picture> myImage;
  Weak<Label> myMoneyText, myChangeText;
  Color myChangeTextAddColor, myChangeTextMinusColor;
  Weak<AttractEffect> myAttract;
  Weak<Node> myIconEffect;
  List<Source> mySources;
  Weak<Animator> myAnimator;
  Text myAddAnim;
  int32_t myShownAmount = 0;
  std::optional<DCSourceOperate> myTmp;  // set while the counter shows a preview: how its end is to be shown
};
