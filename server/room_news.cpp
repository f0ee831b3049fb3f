// What the members of a team's room read in its chat about each other: who has come, who has gone or was put out, whose
// link is lost, and who leads now. Also who hasn't followed an invitation, and who keeps a seat that somebody has asked
// for. A client sends nothing when its player refuses either, so that is told after a while in which nothing has
// happened.

#include "protocol/req_type.h"
#include "server/chat.h"
#include "server/teams.h"
#include "social/chat.h"
#include "teams/records.h"
#include "teams/team.h"

namespace {

class RoomNewsService : public Service {
 public:
  void Started() override {
    RunAfter(ReqType::PLAYER_TEAM_INVITE, [this](const Ref<Team>& team, Call& call) {
      constexpr int64_t kTimeToCome = 15'000;  // ms; a client whose player declines sends nothing
      int32_t guest = call.msg.data.To<PlayerTeamInviteRequest>().TargetPlayerId;
      WriteLater(*team, guest, kTimeToCome, [=] { return !team->FindPlayerInfo(guest) ? "room_not_come" : ""; });
    });
    RunAfter(ReqType::PLAYER_TEAM_KICK, [this](const Ref<Team>&, Call& call) {
      myPutOut.Add(call.msg.data.To<PlayerTeamKickRequest>().TargetPlayerId);
    });
    RunAfter(ReqType::PLAYER_TEAM_ASK_SIT, [this](const Ref<Team>& team, Call& call) {
      // The client asks for 10 seconds, and sends nothing when its player keeps the seat.
      constexpr int64_t kTimeToAnswer = 12'000;  // ms
      auto& req = call.msg.data.To<PlayerTeamSitRequest>();
      auto holder = [=, faction = req.Faction, index = req.Index] {
        auto row = team->GetRow(faction);
        return row ? row->PlayerDict.Get(index) : nullptr;
      };
      // If a robot sat there, the seat is already that of who has asked.
      auto asked = holder();
      if (!asked || asked->PlayerId == call.playerId) return;
      WriteLater(*team, asked->PlayerId, kTimeToAnswer, [=, this, asker = call.playerId] {
        // A request that has ended otherwise is forgotten: the holder has agreed, or the asker sits somewhere else.
        bool isOpen = server->Get<TeamService>().seatRequests.Get(asker).contains(asked->PlayerId);
        return isOpen && holder() == asked ? "room_keeps_seat" : "";
      });
    });
  }

  void Step() override {
    // Whatever has changed since the last step is written into the room's chat. Without a member who is online nobody
    // would read it.
    Map<int32_t, Room> rooms;
    auto& teams = server->Get<TeamService>();
    for (auto& [id, player] : server->Players()) {
      auto team = server->IsOnline(id) ? teams.TeamOf(id) : nullptr;
      if (team && !rooms.contains(team->Id)) rooms[team->Id] = StateOf(*team);
    }
    for (auto& [id, now] : rooms)
      if (auto* before = myRooms.Find(id)) WriteChanges(id, *before, now);
    myRooms = std::move(rooms);
    myPutOut.clear();

    // What may have to be written by now about players who were asked for something.
    auto laterTexts = std::exchange(myLaterTexts, {});
    for (auto& text : laterTexts) {
      if (LocalServer::Now() < text.time)
        myLaterTexts.push_back(std::move(text));
      else if (myRooms.contains(text.teamId))
        WriteInChat(text.teamId, text.playerId, text.findKey());
    }
  }

 private:
  struct Room {
    int32_t leader = 0;
    Set<int32_t> members;
    Set<int32_t> away;  // those of them whose link is lost; their seats are kept for a while
  };
  using FindKey = std::function<const char*()>;  // gives the key of a text, or "" if the player has done what was asked
  struct LaterText {
    int64_t time;
    int32_t teamId;
    int32_t playerId;
    FindKey findKey;
  };

  Room StateOf(const Team& team) const {
    Room room{team.TeamLeaderId, {}, {}};
    for (auto& member : team.Members()) {
      if (member->IsRobot) continue;
      int32_t id = member->PlayerId;
      room.members.Add(id);
      if (!server->IsOnline(id) && !LocalServer::IsSamplePlayer(id)) room.away.Add(id);
    }
    return room;
  }

  void WriteChanges(int32_t teamId, const Room& before, const Room& now) {
    for (int32_t id : now.away)
      if (!before.away.contains(id)) WriteInChat(teamId, id, "room_lost");
    for (int32_t id : now.members) {
      bool wasHere = before.members.contains(id) && !before.away.contains(id);
      if (wasHere || now.away.contains(id)) continue;
      WriteInChat(teamId, id, "room_joined");
      // He has followed his invitation, even if he leaves again soon.
      std::erase_if(myLaterTexts, [&](auto& text) { return text.teamId == teamId && text.playerId == id; });
    }
    for (int32_t id : before.members)
      if (!now.members.contains(id)) WriteInChat(teamId, id, myPutOut.contains(id) ? "room_put_out" : "room_left");
    if (now.leader != before.leader) WriteInChat(teamId, now.leader, "room_leads");
  }

  // After each such request that wasn't refused, runs the step for the team of who has sent it.
  void RunAfter(int32_t reqType, std::function<void(const Ref<Team>& team, Call& call)> step) {
    auto& answer = server->answers.at(reqType);
    answer = [this, usualAnswer = answer, step](Call& call) {
      auto rep = usualAnswer(call);
      auto team = call.errCode == 0 ? server->Get<TeamService>().TeamOf(call.playerId) : nullptr;
      if (team) step(team, call);
      return rep;
    };
  }

  void WriteLater(const Team& team, int32_t playerId, int64_t delay, FindKey findKey) {
    myLaterTexts.push_back({LocalServer::Now() + delay, team.Id, playerId, std::move(findKey)});
  }

  // Writes a text about the player into the room's chat, but nothing for an empty key.
  void WriteInChat(int32_t teamId, int32_t playerId, std::string_view key) {
    auto player = server->FindPlayerToChange(playerId);
    if (player && !key.empty()) AnnounceInChat(*server, ChatChannelManager::GetTeamChannel(teamId), *player, Text(key));
  }

  Map<int32_t, Room> myRooms;  // by team, those with real players: as they were in the last step
  Set<int32_t> myPutOut;       // players whom their leaders have put out since the last step
  std::vector<LaterText> myLaterTexts;
};

}  // namespace

SERVICE(RoomNewsService)
