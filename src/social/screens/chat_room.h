#pragma once
// The window of the chat room, and the conversation between two players.

#include "social/screens/chat_views.h"

class ChatChannelList;
class CountdownUI;
class ToggleGroupDispatcher;
struct Guild;
struct PlayerBriefInfo;
struct PlayerChatPrivateChatInfo;

// A tab for each kind of channel that is offered, and one for the mail.
class ChatRoomPanel : public Component {
 public:
  void Init(const List<uint32_t>& channelID, bool enableMail);  // opens on the tab where the player left it
  void Init(const List<uint32_t>& channelID, bool enableMail, uint32_t selectChannelId, const Text& defaultText,
            bool selectMail = false);
  void Created() override;
  void Enabled() override;
  COMPONENT(ChatRoomPanel, Component, myList, mySendArea, mySendCountdownUI, myToggleGroup, myMailObj, myChannelList)

 private:
  void ShowTab(Node* tab);
  void RefreshCurrent(uint32_t channelId);
  void RefreshCooldownTime();
  void WorldChannelChanged(uint32_t before, uint32_t now);
  void GuildChanged(const Ref<Guild>& guild);

  Weak<ChatList> myList;
  Weak<ChatSenderUI> mySendArea;
  Weak<CountdownUI> mySendCountdownUI;
  Weak<ToggleGroupDispatcher> myToggleGroup;
  Weak<Node> myMailObj;
  Weak<ChatChannelList> myChannelList;
  List<uint32_t> myChannel;
  uint32_t myCurrentChannel = 0;
  bool mySelectMail = false;
};

// The conversation with one player.
class PrivateChatContent : public Component {
 public:
  Ref<PlayerBriefInfo> myPlayerInfo;
  void Init(const Ref<PlayerBriefInfo>& info);
  void Created() override;
  void Enabled() override;
  COMPONENT(PrivateChatContent, Component, myTitle, myDetailBtn, mySendBtn, myInputField, myList)

 private:
  void ShowAgain();
  void ShowLog();
  void LineCame(const Ref<PlayerChatPrivateChatInfo>& line);
  void Send();

  Weak<Label> myTitle;
  Weak<Button> myDetailBtn, mySendBtn;
  Weak<InputField> myInputField;
  Weak<ChatList> myList;
  CallbackOwner myShown;
  SingleRequest myRequest;
};
