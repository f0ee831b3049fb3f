#pragma once
// The parts of a chat that other screens use: a list of lines, the field to write one, and the button to the chat room.

#include "engine/ui/buttons.h"
#include "engine/ui/input_field.h"
#include "social/chat.h"
#include "ui/controls/single_request.h"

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
  bool TakeIfDue();  // Called once a frame. True when the view must be filled now; the request is then done.

 private:
  bool myIsStale = false;
  float myRest = 0;  // seconds until the next filling is allowed
};

// A list of lines that follows the newest, unless the reader has gone back.
class ChatList : public Component {
 public:
  using Source = Callback<Ref<ChatMessageInfo>(int index)>;

  void ShowChannel(uint32_t channel, const ChatLines& heading = {});  // Follows the channel until the next call.
  // `source` gives the line of each index. While it is empty, the lines are still to come: the list then shows nothing,
  // not even that it has none.
  void Show(int count, Source source);
  void AddLines(int added, int count);  // `count` lines are left: as new ones come, the oldest may go.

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
  SingleRequest myRequest;
};

// The lines of one channel. Above them stand lines that the window adds itself, such as what the room plays.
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

// The lobby's chat button. It opens the chat room, and moves when a new line comes.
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
