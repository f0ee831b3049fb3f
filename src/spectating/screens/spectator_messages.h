#pragma once
// What crosses the spectators' screen from right to left, in lanes: their comments, and the gifts that they make.

#include <deque>

#include "core/callback.h"
#include "core/containers.h"
#include "engine/node.h"

class BulletScreen;
class Label;
class Picture;
class RemoteIcon;
class UGUITweener;

// Its anchor lies on the right edge of its screen.
class IBullet : public Component {
 public:
  Callback<void(IBullet&, int32_t line)> OnComplete;
  void Init(int32_t line);
  bool IsShowAll() const { return Offset > static_cast<float>(MsgLength); }  // its lane can take the next one
  virtual void ClearIcon() {}
  void EachFrame() override;
  COMPONENT(IBullet, Component, myScreen, myAdditionalLength)

 private:
  void Place();
  Weak<BulletScreen> myScreen;
  int32_t myAdditionalLength = 0;  // the gap behind it
  int32_t TotalLength = 0, MsgLength = 0, Speed = 0, Line = 0;
  float Offset = 0;
};

class BulletMsg : public IBullet {
 public:
  void Init(int32_t playerId, const Text& playerIcon, const Text& playerName, const Text& msg, int32_t line);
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
            const Text& targetPlayerName, int32_t line);
  COMPONENT(AwardMsg, IBullet, myName, myIcon, myVoucherImage, myName2, myCount)

 private:
  Weak<Label> myName, myName2, myCount;
  Weak<RemoteIcon> myIcon;
  Weak<Picture> myVoucherImage;
};

class BulletScreen : public Component {
 public:
  int32_t myLineHeight = 100, BulletTime = 10;  // seconds for its width
  int32_t StartLine = 0;
  bool RandomLine = false;
  int32_t ScreenWidth = 0, MaxLine = 0;  // measured for the first item

  void FireMsg(const std::function<void(int32_t line, IBullet& item)>& initFun);  // which calls the item's Init
  COMPONENT(BulletScreen, Component, myItemPrefab, myLineHeight, BulletTime, StartLine, RandomLine)

 private:
  IBullet& GetBulletMsg();
  int32_t GetLine() const;
  void OnMsgComplete(IBullet& item, int32_t line);
  Weak<Node> myItemPrefab;
  std::deque<Weak<IBullet>> myCache;
  List<Weak<IBullet>> myLastMsgs;  // by lane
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
