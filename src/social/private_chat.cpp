#include "social/private_chat.h"

#include "account/me.h"
#include "core/value_in.h"
#include "guilds/records.h"
#include "net/push.h"
#include "protocol/player_text.h"
#include "protocol/req_type.h"
#include "social/friends_manager.h"
#include "ui/err_utils.h"

REGISTER_COMPONENT(ChatPrivateManager)

void ChatPrivateManager::Created() { SetInstance(); }

void ChatPrivateManager::Started() {
  MeManager::Instance()->OnPlayerUpdate.Add(this, &ChatPrivateManager::Reset);
  Reset();
}

void ChatPrivateManager::Reset() {
  UnreadCount.clear();
  MessageDict.clear();
  HasGetMessageLog.clear();
  IsInit = false;
  auto* session = mySession.NewOwner();
  if (!MeManager::MainPlayer()) return;
  auto counted = [this](const Map<int32_t, int32_t>& counts) {
    for (auto [partner, count] : counts) UnreadCount[partner] = count;
    IsInit = true;
    OnInit();  // FriendsManager now loads its lists, in which players with unread lines come first.
  };
  OperPlayerChatPrivateQueryUnread::DoOperation({session, counted});
}

void ChatPrivateManager::GetMesssageLog(int32_t playerId, Callback<void()> callback) {
  if (HasGetMessageLog.contains(playerId)) return callback();
  auto fetched = [this, playerId, callback](const PlayerChatPrivateQueryResponse& rep) {
    HasGetMessageLog.Add(playerId);
    for (auto& line : rep.MsgLog) AddMessage(line);
    callback();
  };
  OperPlayerChatPrivateQuery::DoOperation(playerId, {mySession.CurrentOwner(), fetched});
}

const List<ChatPrivateManager::Line>& ChatPrivateManager::GetMessage(int32_t playerId) const {
  return ValueIn(MessageDict, playerId);
}

bool ChatPrivateManager::AddMessage(const Line& info) {
  // `From` has written the line, and `Sender`, in spite of its name, gets it. The conversation is kept under the other
  // player.
  auto& lines = MessageDict[info->From == Me().Id ? info->Sender : info->From];
  if (std::ranges::any_of(lines, [&](auto& line) { return line->Id == info->Id; })) return false;
  info->Content = PlayerText::CleanUp(info->Content, PlayerText::kMaxLineLength);
  lines.insert(std::ranges::upper_bound(lines, info->Time, {}, [](auto& line) { return line->Time; }), info);
  return true;
}

void ChatPrivateManager::SendMsg(int32_t playerId, const Text& content, Callback<void()> callback) {
  auto sent = [this, callback](const Line& line) {
    AddMessage(line);
    OnSend(line);
    callback();
  };
  OperPlayerChatPrivateSend::DoOperation(playerId, content, {mySession.CurrentOwner(), sent});
}

void ChatPrivateManager::RecieveMsg(const Line& msg) {
  AddMessage(msg);
  UnreadCount[msg->From] = ClampTo<int32_t>(int64_t{UnreadCount.Get(msg->From)} + 1);
  OnRecieve(msg);
}

// Tells the server that the player has seen all lines of the other one. Despite its name, OnLoseRelation then only
// forgets how many were unread.
void ChatPrivateManager::ReadMsg(int32_t playerId) {
  if (HasUnread(playerId)) {
    OperPlayerChatPrivateRead::DoOperation(playerId,
                                           {mySession.CurrentOwner(), [this, playerId] { OnLoseRelation(playerId); }});
  }
}

// No line of that player waits any more: they were read, or the two have nothing to do with each other now.
void ChatPrivateManager::OnLoseRelation(int32_t player) {
  UnreadCount.erase(player);
  OnRead(player);
}

int32_t ChatPrivateManager::CountUnread(FriendState list) const {
  auto unread = [this](auto& item) { return UnreadCount.contains(item->PlayerId); };
  return static_cast<int32_t>(std::ranges::count_if(FriendsManager::Instance()->ListOf(list), unread));
}

// Players without unread lines have no entry in UnreadCount.
int32_t ChatPrivateManager::HasGuildUnread() const {
  auto guild = MeManager::MainGuild();
  auto ofGuild = [&](auto& entry) { return guild && guild->IsMember(entry.first); };
  return static_cast<int32_t>(std::count_if(UnreadCount.begin(), UnreadCount.end(), ofGuild));
}

// ---- requests and pushes

static void LogQueryError(int32_t errCode) { LogUtils::Error("OperPlayerChatPrivateQueryError:{}", errCode); }

void OperPlayerChatPrivateSend::DoOperation(int32_t id, const Text& content,
                                            Callback<void(const ChatPrivateManager::Line&)> callback) {
  auto request = New<PlayerChatPrivateSendRequest>();
  request->Sender = id;  // in spite of its name, who gets the line
  request->Content = content;
  // ShowBanWindow also shows refusals for other reasons than a ban.
  GameNetUtils::PlayerRPC(ReqType::PLAYER_CHAT_PRIVATE_SEND, request, ErrUtils::ShowBanWindow,
                          [=](const PlayerChatPrivateSendResponse& rep) { callback(rep.Info); });
}

void OperPlayerChatPrivateQuery::DoOperation(int32_t player,
                                             Callback<void(const PlayerChatPrivateQueryResponse&)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_CHAT_PRIVATE_QUERY, player, LogQueryError, callback);
}

void OperPlayerChatPrivateQueryUnread::DoOperation(Callback<void(const Map<int32_t, int32_t>&)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_CHAT_PRIVATE_QUERY_UNREAD, {}, LogQueryError,
                          [=](const IntDictResponseData& rep) { callback(rep.Dict); });
}

void OperPlayerChatPrivateRead::DoOperation(int32_t playerId, Callback<void()> callback) {
  auto log = [](int32_t errCode) { LogUtils::Error("OperPlayerChatPrivateReadError:{}", errCode); };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_CHAT_PRIVATE_READ, playerId, log, callback);
}

static void MsgPlayerRecievePrivateMsg(Player&, const PlayerChatPrivateRecieveMsg& msg) {
  ChatPrivateManager::Instance()->RecieveMsg(msg.Info);
}
PLAYER_PUSH(PLAYER_PRIVATE_CHAT_RECIEVE, MsgPlayerRecievePrivateMsg)

// Comes when the player has blocked the other one. His unread lines then no longer count.
static void MsgPlayerLoseRelationships(Player&, const IntMsg& msg) {
  ChatPrivateManager::Instance()->OnLoseRelation(msg.Val);
}
PLAYER_PUSH(PLAYER_LOSE_RELATIONSHIPS, MsgPlayerLoseRelationships)
