#pragma once
// Shows a credit score in its three bands: high, normal and low.

#include "core/containers.h"
#include "engine/component.h"

class Label;

// Without a call of Init it shows the player's own score, and follows it.
class CreditScorePanel : public Component {
 public:
  void Init(int32_t score);  // another player's score
  void Enabled() override;
  COMPONENT(CreditScorePanel, Component, myScoreTexts, myHighScoreObjs, myNormalScoreObjs, myLowScoreObjs,
            myRewardTextKey, myRewardText, myBanTextKey, myBanText, myWarnTextKey, myWarnText)

 private:
  void OnPlayerUpdate();
  void RefreshUI(int32_t score);
  Routine CountDownBanTime();
  List<Weak<Label>> myScoreTexts;
  List<Weak<Node>> myHighScoreObjs, myNormalScoreObjs, myLowScoreObjs;
  Text myRewardTextKey, myBanTextKey, myWarnTextKey;
  Weak<Label> myRewardText, myBanText, myWarnText;
  bool myOutsideScore = false;  // Init was called
};
