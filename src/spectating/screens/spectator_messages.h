#pragma once
// The spectators' comments and vouchers, which cross the screen from right to left. They run in lanes, so that none
// covers another:
//
//   myBulletScreen->FireMsg([&](int32_t lane, IBullet& item) { … item.Init(…, lane); });

#include <deque>

#include "core/callback.h"
#include "core/containers.h"
#include "engine/node.h"

class BulletScreen;
class Label;
class Picture;
class RemoteIcon;
class UGUITweener;

// One that crosses the screen. Its template must be anchored at the right edge.
class IBullet : public Component {
 public:
  Callback<void(IBullet&, int32_t lane)> OnComplete;
  void Init(int32_t lane);                                                   // Starts it in that lane.
  bool IsShowAll() const { return Offset > static_cast<float>(MsgLength); }  // The next one can follow in its lane.
  virtual void ClearIcon() {}  // Forgets the viewer's picture: the next one may have none, or a slow one.
  void EachFrame() override;
  COMPONENT(IBullet, Component, myScreen, myAdditionalLength)

 private:
  void Place();
  Weak<BulletScreen> myScreen;
  int32_t myAdditionalLength = 0;  // the gap behind it
  int32_t TotalLength = 0;         // how far it runs until it has left the screen
  int32_t MsgLength = 0;           // its own width with the gap
  int32_t Speed = 0;               // per second
  int32_t Line = 0;                // its lane
  float Offset = 0;                // how far it has run
};

class BulletMsg : public IBullet {
 public:
  void Init(int32_t playerId, const Text& playerIcon, const Text& playerName, const Text& msg, int32_t lane);
  void ClearIcon() override;
  COMPONENT(BulletMsg, IBullet, myIcon, myName, myText, myColor, otherColor)

 private:
  Weak<RemoteIcon> myIcon;
  Weak<Label> myName, myText;
  Color myColor, otherColor;
};

class AwardMsg : public IBullet {
 public:
  void Init(const Text& playerIcon, const Text& playerName, int32_t voucherId, int32_t count,
            const Text& targetPlayerName, int32_t lane);
  void ClearIcon() override;
  COMPONENT(AwardMsg, IBullet, myName, myIcon, myVoucherImage, myName2, myCount)

 private:
  Weak<Label> myName, myName2, myCount;
  Weak<RemoteIcon> myIcon;
  Weak<Picture> myVoucherImage;
};

class BulletScreen : public Component {
 public:
  int32_t myLineHeight = 100;
  int32_t BulletTime = 10;  // seconds in which an item crosses the screen
  int32_t StartLine = 0;    // the lane that is filled first
  bool RandomLine = false;  // Takes any free lane in place of the first one.
  int32_t ScreenWidth = 0;  // This and the number of lanes are measured when the first item comes.
  int32_t MaxLine = 0;

  // `initFun` must call the item's Init.
  void FireMsg(const std::function<void(int32_t lane, IBullet& item)>& initFun);
  COMPONENT(BulletScreen, Component, myItemPrefab, myLineHeight, BulletTime, StartLine, RandomLine)

 private:
  IBullet& GetBulletMsg();
  int32_t GetLine() const;
  void OnMsgComplete(IBullet& item, int32_t lane);
  Weak<Node> myItemPrefab;
  std::deque<Weak<IBullet>> myCache;  // items that have left the screen and can be used again
  List<Weak<IBullet>> myLastMsgs;     // by lane: the item that has entered last
};

// ---- banners that fade in and out where they stand

class ObserveAwardMsg : public Component {
 public:
  void Init(const Text& playerIcon, const Text& text, Callback<void(ObserveAwardMsg&)> onFinish);
  COMPONENT(ObserveAwardMsg, Component, myFadein, myFadeout, myIcon, myText)

 private:
  void OnFadeoutFinish();
  Weak<UGUITweener> myFadein, myFadeout;
  Weak<RemoteIcon> myIcon;
  Weak<Label> myText;
  Callback<void(ObserveAwardMsg&)> OnFinish;
};

class ObserveAwardScreen : public Component {
 public:
  void FireMsg(const Text& playerIcon, const Text& text);
  COMPONENT(ObserveAwardScreen, Component, myItemPrefab)

 private:
  ObserveAwardMsg& GeAwardMsg();
  void OnFinish(ObserveAwardMsg& item);
  Weak<Node> myItemPrefab;
  std::deque<Weak<ObserveAwardMsg>> myCache;
};
