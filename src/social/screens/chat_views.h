#pragma once
// Chat as other screens take it in.

#include "engine/ui/buttons.h"
#include "engine/ui/input_field.h"
#include "social/chat.h"

class Animator;
class FreeSizeScrollRect;

// Tells when a view is to be filled anew: at once after a change, but in a flood of them only ten times a second.
class RefreshLimiter {
 public:
  void Request() { myIsStale = true; }
  void RequestAtOnce() {
    myIsStale = true;
    myRest = 0;
  }
  bool IsRequested() const { return myIsStale; }
  bool TakeIfDue();  // once a frame

 private:
  bool myIsStale = false;
  float myRest = 0;
};

// A list of lines that follows the newest, unless the reader has gone back.
class ChatList : public Component {
 public:
  using Source = Callback<Ref<ChatMessageInfo>(int index)>;

  void ShowChannel(uint32_t channel, const ChatLines& heading = {});  // and keeps up with it
  void Show(int count, Source source);
  void AddLines(int added, int count);  // the oldest may have gone

  static constexpr LateStep kLateStep = LateStep::Widgets;
  void LateFrame() override;
  COMPONENT(ChatList, Component, myScrollRect, Optional, myEmptyObj)

 private:
  Weak<FreeSizeScrollRect> myScrollRect;
  Weak<Node> myEmptyObj;
  Source mySource;
  int myCount = 0;
  RefreshLimiter myRefresh;
  CallbackOwner myChannel;
};

class ChatSenderUI : public Component {
 public:
  uint32_t myChannel = 0;
  MulAction<> OnSent;
  Weak<InputField> myInputField;
  void Created() override;
  COMPONENT(ChatSenderUI, Component, myInputField, mySendBtn)

 private:
  void Send();
  Weak<Button> mySendBtn;
};

// One channel, with lines of its owner above.
class ChatMonitorPanel : public ChatList {
 public:
  uint32_t myChannel = 0;
  void Refresh();
  void ClearAdditionMsg();
  void AddAdditionMsg(const Ref<ChatMessageInfo>& line);
  COMPONENT(ChatMonitorPanel, ChatList)

 private:
  ChatLines myAdditionMsg;
};

// The lobby's button: opens the chat room, and stirs when something is said.
class DefaultChatBtn : public Component {
 public:
  void Created() override;
  COMPONENT(DefaultChatBtn, Component, myButton, myAnimator)

 protected:
  static List<uint32_t> CommonChannels();
  virtual bool Hears(uint32_t channel) const;
  virtual void Open() const;

 private:
  Weak<Button> myButton;
  Weak<Animator> myAnimator;
};

// The same for a team's channel.
class ChatBtn : public DefaultChatBtn {
 public:
  uint32_t myChannel = 0;
  COMPONENT(ChatBtn, DefaultChatBtn)

 private:
  bool Hears(uint32_t channel) const override { return channel == myChannel; }
  void Open() const override;
};
