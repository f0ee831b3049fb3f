#pragma once
// Conversations between the player and one other player. In a line, `From` is who wrote it. `Sender` is, despite its
// name, who gets it.

#include "core/callback.h"
#include "engine/world.h"
#include "social/records.h"

// There is one from the login scene on. The callbacks come on success only.
class ChatPrivateManager : public SceneInstance<ChatPrivateManager> {
 public:
  using Line = Ref<PlayerChatPrivateChatInfo>;

  bool IsInit = false;                // The server has told how many lines are unread.
  Map<int32_t, int32_t> UnreadCount;  // number of unread lines by the other player's id
  MulAction<> OnInit;
  MulAction<const Line&> OnRecieve, OnSend;
  MulAction<int32_t> OnRead;

  void GetMesssageLog(int32_t playerId, Callback<void()> callback);  // Loads earlier lines, if that wasn't done before.
  const List<Line>& GetMessage(int32_t playerId) const;              // the oldest first
  void SendMsg(int32_t playerId, const Text& content, Callback<void()> callback);
  bool AddMessage(const Line& info);  // false if the line is there already
  void RecieveMsg(const Line& msg);
  void ReadMsg(int32_t playerId);
  void OnLoseRelation(int32_t player);

  int32_t GetUnreadCount(int32_t playerId) const { return std::max(UnreadCount.Get(playerId), 0); }
  bool HasUnread(int32_t playerId) const { return GetUnreadCount(playerId) > 0; }
  bool HasUnread() const { return !UnreadCount.empty(); }
  // In spite of their names, these tell how many players of that list have written lines that are unread.
  int32_t HasFollowerUnread() const { return CountUnread(FriendState::Follower); }
  int32_t HasBothFollowerUnread() const { return CountUnread(FriendState::Both); }
  int32_t HasFansUnread() const { return CountUnread(FriendState::Fans); }
  int32_t HasGuildUnread() const;  // members of the player's guild

  void Created() override;
  void Started() override;
  COMPONENT(ChatPrivateManager, Component)

 private:
  void Reset();
  int32_t CountUnread(FriendState list) const;

  Map<int32_t, List<Line>> MessageDict;  // lines by the other player's id, the oldest first
  Set<int32_t> HasGetMessageLog;         // players whose earlier lines are loaded
  CallbackOwner mySession;               // Replies that were asked for with an earlier player record are dropped.
};

struct OperPlayerChatPrivateSend {
  static void DoOperation(int32_t id, const Text& content, Callback<void(const ChatPrivateManager::Line&)> callback);
};

struct OperPlayerChatPrivateQuery {
  static void DoOperation(int32_t player, Callback<void(const PlayerChatPrivateQueryResponse&)> callback);
};

struct OperPlayerChatPrivateQueryUnread {
  static void DoOperation(Callback<void(const Map<int32_t, int32_t>&)> callback);
};

struct OperPlayerChatPrivateRead {
  static void DoOperation(int32_t playerId, Callback<void()> callback);
};
