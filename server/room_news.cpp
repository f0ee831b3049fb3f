// What the members of a room read in its chat of what the others do: who has come, gone, or leads now, and who hasn't
// followed an invitation or keeps his seat. Refusing either sends nothing, so that shows only after a while.

#include "model/team.h"
#include "protocol/req_type.h"
#include "server/social.h"
#include "server/teams.h"
#include "social/chat.h"
#include "teams/records.h"

namespace {

class RoomNewsService : public Service {
 public:
  void Started() override {
    Follow(ReqType::PLAYER_TEAM_INVITE, [this](const Ref<Team>& team, Call& call) {
      constexpr int64_t kTimeToCome = 15'000;
      int32_t guest = call.msg.data.To<PlayerTeamInviteRequest>().TargetPlayerId;
      Expect(*team, guest, kTimeToCome, [=] { return !team->FindPlayerInfo(guest) ? "room_not_come" : ""; });
    });
    Follow(ReqType::PLAYER_TEAM_ASK_SIT, [this](const Ref<Team>& team, Call& call) {
      constexpr int64_t kTimeToAnswer = 12'000;  // ms; the question stays for 10 s
      auto& req = call.msg.data.To<PlayerTeamSitRequest>();
      auto holder = [=, faction = req.Faction, index = req.Index] {
        auto row = team->GetRow(faction);
        return row ? row->PlayerDict.Get(index) : nullptr;
      };
      if (auto asked = holder(); asked && asked->PlayerId != call.playerId)
        Expect(*team, asked->PlayerId, kTimeToAnswer, [=] { return holder() == asked ? "room_keeps_seat" : ""; });
    });
  }

  void Step() override {
    Map<int32_t, Room> rooms;
    auto& teams = server->Get<TeamService>();
    for (auto& [id, player] : server->Players())
      if (auto team = server->IsOnline(id) ? teams.TeamOf(id) : nullptr; team && !rooms.contains(team->Id))
        rooms[team->Id] = Look(*team);
    for (auto& [id, now] : rooms)
      if (auto* before = myRooms.Find(id)) Compare(id, *before, now);
    myRooms = std::move(rooms);

    for (auto& due : std::exchange(myExpected, {})) {
      if (LocalServer::Now() < due.until)
        myExpected.push_back(std::move(due));
      else if (myRooms.contains(due.teamId))
        Tell(due.teamId, due.playerId, due.news());
    }
  }

 private:
  struct Room {
    int32_t leader = 0;
    Set<int32_t> members;
  };
  struct Expected {
    int64_t until;
    int32_t teamId, playerId;
    std::function<const char*()> news;  // none if he has done as was asked
  };

  static Room Look(const Team& team) {
    Room room{team.TeamLeaderId, {}};
    for (auto& member : team.Members())
      if (!member->IsRobot) room.members.Add(member->PlayerId);
    return room;
  }

  void Compare(int32_t teamId, const Room& before, const Room& now) {
    for (int32_t id : now.members)
      if (!before.members.contains(id)) Tell(teamId, id, "room_joined");
    for (int32_t id : before.members)
      if (!now.members.contains(id)) Tell(teamId, id, "room_left");
    if (now.leader != before.leader) Tell(teamId, now.leader, "room_leads");
  }

  void Follow(int32_t reqType, std::function<void(const Ref<Team>& team, Call& call)> granted) {
    auto& answer = server->answers.at(reqType);
    answer = [this, usual = answer, granted](Call& call) {
      auto rep = usual(call);
      auto team = call.errCode == 0 ? server->Get<TeamService>().TeamOf(call.playerId) : nullptr;
      if (team) granted(team, call);
      return rep;
    };
  }

  void Expect(const Team& team, int32_t playerId, int64_t time, std::function<const char*()> news) {
    myExpected.push_back({LocalServer::Now() + time, team.Id, playerId, std::move(news)});
  }

  void Tell(int32_t teamId, int32_t playerId, std::string_view key) {
    auto player = server->FindPlayer(playerId);
    if (player && !key.empty()) AnnounceInChat(*server, ChatChannelManager::GetTeamChannel(teamId), *player, Text(key));
  }

  Map<int32_t, Room> myRooms;  // those of real players, as they were
  std::vector<Expected> myExpected;
};

}  // namespace

SERVICE(RoomNewsService)
