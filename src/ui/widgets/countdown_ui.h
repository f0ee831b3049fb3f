#pragma once
#include "core/containers.h"
#include "engine/node.h"

class Label;
class UIEffectList;
class WidgetSound;

// A text that counts seconds, down to 0 or another number, or up without end. It ends when it is hidden.
class CountdownUI : public Component {
 public:
  int32_t myTime = 0;  // the seconds that it shows next
  Weak<Label> myText;
  void StartCountdown(int32_t time);
  // Keeps the number that is shown, except that a 1 becomes 0: the end of the time is told a moment before its last
  // second is over.
  void Stop();
  void Init(int32_t time);  // shows that many seconds without counting
  Text ConvertTimeString(int32_t time) const;
  void Test();  // to try a template
  MESSAGES(Test)
  void Disabled() override;
  COMPONENT(CountdownUI, Component, test, myAdd, myLast, myAutoZero, myFormat, myText, mySoundTimeList, Optional,
            myCountEffect, myCountUIEffect, mySoundList)

 private:
  Routine Count();
  void Show(int32_t time);
  int32_t test = 0;
  bool myAdd = false;        // counts up
  int32_t myLast = 0;        // the number that stays when it has counted down
  bool myAutoZero = true;    // 01:05, not 1:5
  Text myFormat;             // such as mm:ss
  Weak<Node> myCountEffect;  // these begin anew at each second
  Weak<UIEffectList> myCountUIEffect;
  List<int32_t> mySoundTimeList;  // at which second each of mySoundList is heard
  List<Weak<WidgetSound>> mySoundList;
  Weak<WidgetSound> myCurSound;
};
