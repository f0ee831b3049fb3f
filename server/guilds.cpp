// Guilds and challenges. Sample players accept whatever they are asked.

#include "core/illegal_words.h"
#include "guilds/guild_requests.h"
#include "protocol/text_utils.h"
#include "server/account.h"
#include "server/bans.h"
#include "server/game/match.h"
#include "server/rewards.h"
#include "server/social.h"
#include "server/teams.h"

using Role = GuildMemberType;

namespace {

class GuildService : public Service {
 public:
  void Started() override {
    MendMemberships();
    constexpr const char* kNames[] = {"Tumblers", "翻滚军团", "Night Owls", "Crab Club"};
    constexpr const char* kNotices[] = {"We play every night at 8.", "每晚八点开黑！", "Back after midnight.",
                                        "Sideways to victory!"};
    constexpr int32_t kSize = 4, kFirstId = LocalServer::kFirstSampleId + 4;
    for (int32_t n = saved.Guilds.Count(); n < std::ssize(kNames); ++n) {
      auto guild = Make(kNames[n], server->GetPlayer(kFirstId + n * kSize + 1));
      guild->Icon = Format("TeamIcon/{0}", n + 2);
      guild->JoinLimitType = static_cast<GuildJoinLimitType>(n * 2 % 3);
      guild->Notice = kNotices[n];
      for (int32_t i : {0, 2, 3}) Seat(*guild, kFirstId + n * kSize + i, i == 0 ? Role::ViceCaptain : Role::Member);
    }
    for (auto& [id, guild] : saved.Guilds)  // who still waits since the last run
      for (int32_t applicant : guild->Applicants)
        if (LocalServer::IsSamplePlayer(guild->CaptainId()))
          AdmitSoon(saved.Guilds.at(id), server->GetPlayer(applicant));
  }

  // He may have been put out of his guild meanwhile.
  void PlayerConnected(Player& player, bool) override {
    server->PushTo(player.Id, MsgType::PLAYER_GUILD_UPDATE, WithRecord(saved.Guilds.Get(player.GuildId)));
  }

  // ---- finding one

  auto Get(const IntRequest& req) { return WithRecord<SeriResponse>(RequireGuild(req.Val)); }

  auto Recommend(const IntRequest& req) {
    constexpr int32_t kAtOnce = 6;
    return Listed([&, place = 0](const Guild&) mutable { return ++place > req.Val && place - kAtOnce <= req.Val; });
  }

  auto Search(const StringRequest& req) {
    auto rep = Listed([&](const Guild& guild) { return MatchesSearch(req.Val, guild.Id, guild.Name); });
    Require(!rep->GuildList.empty(), ErrCode::GUILD_SEARCH_NO_RESULT);
    return rep;
  }

  auto GetInvitations(Player& player) {
    auto rep = New<ObjListResponse>();
    for (int32_t id : player.GuildInviteList) rep->List.push_back(RequireGuild(id)->CloneBrief());
    return rep;
  }

  // ---- running one

  auto Create(Player& player, const GuildCreateRequest& req) {
    Require(player.GuildId == 0, ErrCode::PLAYER_ALREADY_IN_A_GUILD);
    CheckName(req.GuildName);
    CheckLook(req);
    TakeCurrency(player, PlayerItemType::Money, OperPlayerCreateGuild::kCost, DCSourceOperate::CreateGuildCost);
    auto guild = Make(req.GuildName, player);
    Set(*guild, req);
    server->Get<DelayService>().RunSoon([this, guild] {
      if (int32_t eager = LocalServer::kFirstSampleId + 3; server->GetPlayer(eager).GuildId == 0) {
        guild->Applicants.Add(eager);
        AnnounceGuild(guild);
      }
    });
    return WithRecord<SeriResponse>(guild);
  }

  void Modify(Player& player, const GuildModiferRequest& req) {
    CheckLook(req);
    Set(*RequireGuildLedBy(player), req);
    AnnounceGuild(RequireGuildLedBy(player));
  }

  void Rename(Player& player, const StringRequest& req) {
    auto guild = RequireGuildLedBy(player);
    CheckName(req.Val);
    Require(player.RemoveCollection(OperPlayerChangeGuildName::kCardId, 1, DCSourceOperate::ChangeGuildNameCost),
            ErrCode::PLAYER_NO_GUILD_NAME_CARD);
    guild->Name = req.Val;
    AnnounceGuild(guild);
  }

  auto Enter(Player& player, const IntRequest& req) {
    constexpr int32_t kMostApplicants = 50;
    auto guild = RequireGuild(req.Val);
    Require(guild->JoinLimitType != GuildJoinLimitType::Closed && guild->MemberCount > 0, ErrCode::GUILD_CLOSED);
    Require(player.GuildId == 0, ErrCode::PLAYER_ALREADY_IN_A_GUILD);
    if (guild->JoinLimitType == GuildJoinLimitType::Open) {
      Admit(guild, player.Id);
      return WithRecord<SeriResponse>(guild);
    }
    Require(!guild->Applicants.contains(player.Id), ErrCode::PLAYER_IN_GUILD_APPLICANT);
    Require(guild->Applicants.Count() < kMostApplicants, ErrCode::GUILD_APPLICANT_COUNT_MAX);
    guild->Applicants.Add(player.Id);
    AnnounceGuild(guild);
    if (LocalServer::IsSamplePlayer(guild->CaptainId())) AdmitSoon(guild, player);
    return WithRecord<SeriResponse>(nullptr);
  }

  void Exit(Player& player) {
    auto guild = RequireGuild(player.GuildId);
    Require(!guild->IsCaptain(player.Id) || guild->MemberCount == 1, ErrCode::GUILD_NEED_TRANSFER_CAPTAIN);
    Remove(guild, player.Id);
  }

  auto Allow(Call& call, Player& player, const IntRequest& req) {
    auto guild = RequireGuildLedBy(player);
    RequireRoom(*guild);  // else he goes on waiting
    Require(guild->Applicants.erase(req.Val));
    if (server->GetPlayer(req.Val).GuildId == 0) {
      Admit(guild, req.Val);
    } else {
      AnnounceGuild(guild);
      call.Fail(ErrCode::PLAYER_ALREADY_IN_A_GUILD);
    }
    return WithRecord<SeriResponse>(guild);
  }

  void Decline(Player& player, const IntRequest& req) {
    auto guild = RequireGuildLedBy(player);
    if (guild->Applicants.erase(req.Val)) Write(req.Val, "mail_declined", *guild);
    AnnounceGuild(guild);
  }

  void Transfer(Player& player, const IntRequest& req) {
    auto guild = RequireGuildCaptainedBy(player, req.Val);
    guild->Members[player.Id] = Role::Member;
    guild->Members[req.Val] = Role::Captain;
    AnnounceGuild(guild);
  }

  void SetVice(Player& player, const IntBoolRequest& req) {
    constexpr int32_t kMostVices = 3;
    auto guild = RequireGuildCaptainedBy(player, req.Val);
    auto vices = std::ranges::count_if(guild->Members, [](auto& one) { return one.second == Role::ViceCaptain; });
    Require(!req.ValB || vices < kMostVices, ErrCode::GUILD_VICE_CAPTAIN_COUNT_MAX);
    guild->Members[req.Val] = req.ValB ? Role::ViceCaptain : Role::Member;
    AnnounceGuild(guild);
  }

  void Kick(Player& player, const IntRequest& req) {
    auto guild = RequireGuildLedBy(player)->RoleOf(req.Val) == Role::Member ? RequireGuildLedBy(player)
                                                                            : RequireGuildCaptainedBy(player, req.Val);
    Remove(guild, req.Val);
    Write(req.Val, "mail_kicked", *guild);
  }

  void Invite(Player& player, const IntRequest& req) {
    auto guild = RequireGuild(player.GuildId);
    auto& guest = server->GetPlayer(req.Val);
    Require(guild->CanInvite(player.Id), ErrCode::GUILD_INVITE_NOT_ALLOW);
    Require(guest.GuildId == 0, ErrCode::PLAYER_ALREADY_IN_A_GUILD);
    Require(!server->Get<RelationService>().Blocks(guest.Id, player.Id), ErrCode::PLAYER_BE_SHIELD);
    if (LocalServer::IsSamplePlayer(guest.Id)) return AdmitSoon(guild, guest);
    guest.AddGuildInvite(guild->Id);
    TellInvitations(guest);
  }

  auto AnswerInvitation(Player& player, const IntBoolRequest& req) {
    bool isInvited = player.RemoveGuildInvite(req.Val);
    TellInvitations(player);  // it is gone, also when he can't get in any more
    Require(isInvited, ErrCode::GUILD_NOT_EXIST);
    Require(!req.ValB || player.GuildId == 0, ErrCode::PLAYER_ALREADY_IN_A_GUILD);
    if (req.ValB) Admit(RequireGuild(req.Val), player.Id);
    return WithRecord<SeriResponse>(RequireGuild(req.Val));
  }

  Ref<Guild> RequireGuild(int32_t id) {
    Require(saved.Guilds.contains(id), ErrCode::GUILD_NOT_EXIST);
    return saved.Guilds.at(id);
  }

  Ref<Guild> RequireGuildLedBy(const Player& player) {
    Require(RequireGuild(player.GuildId)->IsLeader(player.Id), ErrCode::PLAYER_NOT_GUILD_CAPTAIN);
    return RequireGuild(player.GuildId);
  }

  struct Saved {
    SavedMap<int32_t, Ref<Guild>> Guilds;
    DESCRIBE(Saved, Guilds)
  } saved;

 private:
  // A guild and its members name each other. If a damaged record had to be left out, only one side may do so.
  void MendMemberships() {
    for (auto& [id, player] : server->Players()) {
      auto* guild = saved.Guilds.Read(player->GuildId);
      if (player->GuildId != 0 && !(guild && guild->Members.contains(id))) server->GetPlayer(id).GuildId = 0;
    }
    for (auto& entry : saved.Guilds) {
      auto guild = saved.Guilds.at(entry.first);
      for (int32_t member : guild->MemberIds()) {
        auto* player = server->Players().Read(member);
        if (!player || player->GuildId != guild->Id) guild->Members.erase(member);
      }
      guild->MemberCount = guild->Members.Count();
      if (guild->CaptainId() == 0 && !guild->Members.empty()) guild->Members.begin()->second = Role::Captain;
    }
  }

  // By its captain, about another member.
  Ref<Guild> RequireGuildCaptainedBy(const Player& player, int32_t memberId) {
    auto guild = RequireGuild(player.GuildId);
    Require(guild->IsCaptain(player.Id), ErrCode::PLAYER_NOT_GUILD_CAPTAIN);
    Require(guild->IsMember(memberId) && memberId != player.Id, ErrCode::PLAYER_NOT_IN_GUILD);
    return guild;
  }

  void CheckName(const Text& name) {
    if (int32_t errCode = Guild::CheckName(name)) Refuse(errCode);
    for (auto& [id, guild] : saved.Guilds)
      Require(guild->MemberCount == 0 || guild->Name != name, ErrCode::GUILD_NAME_DUPLICATE);
  }

  static void CheckLook(const auto& req) {
    constexpr int kLongestNotice = 45;
    constexpr size_t kLongestIcon = 50;
    Require(TextUtils::Length(req.GuildNotice) <= kLongestNotice, ErrCode::GUILD_NOTIC_TOO_LONG);
    Require(IllegalWordManager::IsValidName(req.GuildNotice), ErrCode::GUILD_NOTIC_ILLEGAL);
    Require(req.GuildIcon.size() <= kLongestIcon);
  }

  static void Set(Guild& guild, const auto& req) {
    guild.Icon = req.GuildIcon;
    guild.Notice = req.GuildNotice;
    guild.JoinLimitType = static_cast<GuildJoinLimitType>(std::clamp(req.JoinLimitType, 0, 2));
    guild.AllowChallenge = req.AllowChallenge;
    guild.AllowMemberInvite = req.AllowMemberInvite;
  }

  Ref<GuildListResponse> Listed(std::function<bool(const Guild&)> wanted) {
    auto rep = New<GuildListResponse>();
    for (auto& [id, guild] : saved.Guilds)
      if (guild->MemberCount > 0 && wanted(*guild)) rep->GuildList.push_back(guild->CloneBrief());
    return rep;
  }

  Ref<Guild> Make(const Text& name, const Player& founder) {
    auto guild = New<Guild>();
    guild->Id = 1001 + saved.Guilds.Count();
    guild->Name = name;
    guild->CreatePlayerId = founder.Id;
    guild->CreateTime = DateTime::Now();
    Seat(*guild, founder.Id, Role::Captain);
    return saved.Guilds[guild->Id] = guild;
  }

  void Seat(Guild& guild, int32_t playerId, GuildMemberType role) {
    guild.Members[playerId] = role;
    guild.MemberCount = guild.Members.Count();
    guild.Applicants.erase(playerId);
    server->GetPlayer(playerId).GuildId = guild.Id;
  }

  static void RequireRoom(const Guild& guild) {
    Require(guild.MemberCount > 0, ErrCode::GUILD_NOT_EXIST);
    Require(guild.MemberCount < Guild::kMaxMembers, ErrCode::GUILD_MEMBER_COUNT_MAX);
  }

  void Admit(const Ref<Guild>& guild, int32_t playerId) {
    RequireRoom(*guild);
    Seat(*guild, playerId, Role::Member);
    AnnounceGuild(guild);
  }

  // Who can't be taken in any more waits no longer.
  void AdmitSoon(const Ref<Guild>& guild, Player& player) {
    server->Get<DelayService>().RunSoon([this, guild, &player] {
      guild->Applicants.erase(player.Id);
      bool fits = player.GuildId == 0 && guild->MemberCount > 0 && guild->MemberCount < Guild::kMaxMembers;
      fits ? Admit(guild, player.Id) : AnnounceGuild(guild);
    });
  }

  void Remove(const Ref<Guild>& guild, int32_t playerId) {
    guild->Members.erase(playerId);
    guild->MemberCount = guild->Members.Count();
    server->GetPlayer(playerId).GuildId = 0;
    server->PushTo(playerId, MsgType::PLAYER_GUILD_UPDATE, WithRecord(nullptr));
    AnnounceGuild(guild);
  }

  void AnnounceGuild(const Ref<Guild>& guild) {
    for (int32_t id : guild->MemberIds()) server->PushTo(id, MsgType::PLAYER_GUILD_UPDATE, WithRecord(guild));
  }

  void Write(int32_t playerId, const std::string& key, const Guild& guild) {
    server->Get<MailService>().Send(playerId, MailSender::System, key, key + "_text\n— " + guild.Name);
  }

  void TellInvitations(const Player& player) {
    auto msg = New<IntListMsg>();
    msg->ValList = {player.GuildInviteList.begin(), player.GuildInviteList.end()};
    server->PushTo(player.Id, MsgType::PLAYER_GUILD_INVITE_UPDATE, msg);
  }
};

class ChallengeService : public Service {
 public:
  void Started() override { server->Get<GameService>().OnMatchCreated.Add(this, &ChallengeService::EndOf); }

  void Solo(Player& player, const IntArrayRequest& req) {
    auto& target = server->GetPlayer(req.ValArray[1]);
    Require(target.Id != player.Id && !target.RefuseChallenge, ErrCode::PLAYER_SOLO_CHALLENGE_REFUSE);
    server->Get<TeamService>().Make(req.ValArray[0], GameListType::Solo);  // refuses an unknown game
    auto msg = New<PlayerChallengeMsg>();
    msg->PlayerInfo = server->Get<AccountService>().Brief(player);
    msg->GameClassId = req.ValArray[0];
    msg->IsLive = req.ValArray[2];
    Send(player, {target.Id, msg->GameClassId, 0, msg->IsLive}, MsgType::PLAYER_BE_CHALLENGED, msg);
  }

  void OfGuild(Player& player, GuildService& guilds, const IntArrayRequest& req) {
    constexpr int32_t kGuildGame = 14, kMostASide = 5;
    auto target = guilds.RequireGuild(req.ValArray[0]);
    Require(target->AllowChallenge && target->Id != player.GuildId && target->MemberCount > 0 &&
                !server->GetPlayer(target->CaptainId()).RefuseChallenge,
            ErrCode::PLAYER_GUILD_CHALLENGE_REFUSE);
    auto msg = New<PlayerGuildChallengeMsg>();
    msg->Guild = guilds.RequireGuildLedBy(player);
    msg->PlayerId = player.Id;
    msg->IsLive = req.ValArray[2];
    msg->PlayerCount = std::clamp(req.ValArray[1], 1, kMostASide);
    Send(player, {target->CaptainId(), kGuildGame, msg->PlayerCount, msg->IsLive}, MsgType::PLAYER_BE_GUILD_CHALLENGED,
         msg);
  }

  Ref<TeamResponse> Respond(Player& player, const IntBoolRequest& req) {
    auto rep = New<TeamResponse>();
    bool open = myOpen.contains(req.Val) && myOpen.at(req.Val).target == player.Id;
    Require(open || !req.ValB, ErrCode::PLAYER_SOLO_CHALLENGE_CANCELED);
    Require(!req.ValB || server->Get<GameService>().ResumableClassId(player.Id) == 0, ErrCode::PLAYER_IN_GAME);
    auto& teams = server->Get<TeamService>();
    Require(!req.ValB || !teams.IsBlockedByTournament(player.Id), ErrCode::PLAYER_IN_COMPETITION);
    Require(!req.ValB || !teams.IsBlockedByTournament(req.Val), ErrCode::TARGET_PLAYER_IN_COMPETITION);
    if (open) rep->Team = EndChallenge(req.Val, req.ValB);
    return rep;
  }

  void Cancel(Player& player) {
    if (auto* open = myOpen.Find(player.Id))
      server->PushTo(open->target, open->playersPerGuild > 0 ? MsgType::PLAYER_GUILD_CHALLENGE_CANCELED
                                                             : MsgType::PLAYER_CHALLENGE_CANCELED);
    myOpen.erase(player.Id);
  }

  void PlayerDisconnected(Player& player) override { Cancel(player); }

  void Step() override {
    for (auto& [challenger, challenge] : Map(myOpen))
      if (LocalServer::Now() >= challenge.end) EndChallenge(challenger, false);
    auto& teams = server->Get<TeamService>();
    for (auto& team : List(myTeams)) {
      if (LocalServer::Now() < team->CreateTime + team->AutoStartTime) continue;
      myTeams.Remove(team);
      if (teams.Find(team->Id) && team->Status == TeamStatus::Idle && !Guard([&] { teams.StartMatch(team); }))
        teams.Dismiss(team, "team_dismissed");
    }
  }

 private:
  struct Challenge {
    int32_t target = 0, gameClassId = 0;
    int32_t playersPerGuild = 0;  // players of each guild; 0 between two players
    bool isLive = false;
    int64_t end = LocalServer::Now() + 20'000;  // when it counts as refused
  };

  // Whoever goes into another match waits for no answer any more. To his client that is as if it had come.
  void EndOf(sim::Match& match) {
    for (auto& seat : match.seats)
      if (auto* open = myOpen.Find(seat.Id())) {
        TellAnswer(seat.Id(), *open, true);
        Cancel(server->GetPlayer(seat.Id()));
      }
  }

  void TellAnswer(int32_t challenger, const Challenge& challenge, bool accepted) {
    server->PushTo(challenger,
                   challenge.playersPerGuild == 0
                       ? (accepted ? MsgType::PLAYER_SOLO_CHALLENGE_ACCEPT : MsgType::PLAYER_SOLO_CHALLENGE_REFUSE)
                       : (accepted ? MsgType::PLAYER_GUILD_CHALLENGE_ACCEPT : MsgType::PLAYER_GUILD_CHALLENGE_REFUSE));
  }

  void Send(Player& player, Challenge challenge, int32_t msgType, const Ref<GSerializable>& msg) {
    auto& teams = server->Get<TeamService>();
    Require(server->Get<GameService>().ResumableClassId(player.Id) == 0, ErrCode::PLAYER_IN_GAME);
    Require(!teams.IsBlockedByTournament(player.Id), ErrCode::PLAYER_IN_COMPETITION);
    Require(!teams.IsBlockedByTournament(challenge.target), ErrCode::TARGET_PLAYER_IN_COMPETITION);
    Require(server->Get<AccountService>().StatusOf(challenge.target)->Online, ErrCode::AAA_PLAYER_NOT_EXIST);
    Require(!myOpen.contains(player.Id), ErrCode::PLAYER_IN_SOLO_CHALLENGE);
    Require(!server->Get<RelationService>().Blocks(challenge.target, player.Id), ErrCode::PLAYER_BE_SHIELD);
    Require(!IsBannedFromMatches(*server, challenge.target), challenge.playersPerGuild > 0
                                                                 ? ErrCode::PLAYER_GUILD_CHALLENGE_BAN_GAME
                                                                 : ErrCode::PLAYER_SOLO_CHALLENGE_BAN_GAME);
    myOpen[player.Id] = challenge;
    server->PushTo(challenge.target, msgType, msg);
    server->Get<DelayService>().RunSoon([this, id = player.Id] {
      if (LocalServer::IsSamplePlayer(myOpen.Get(id).target)) EndChallenge(id, true);
    });
  }

  Ref<Team> EndChallenge(int32_t challenger, bool accepted) {
    constexpr int32_t kTimeToGather = 90'000;
    auto challenge = myOpen.at(challenger);
    auto [target, gameClassId, side, isLive, end] = challenge;
    auto& teams = server->Get<TeamService>();
    myOpen.erase(challenger);
    TellAnswer(challenger, challenge, accepted);
    if (!accepted) return nullptr;
    if (auto crossed = myOpen.Get(target); crossed.target == challenger) {  // they have challenged each other
      TellAnswer(target, crossed, true);
      myOpen.erase(target);
    }
    if (side == 0) {
      server->Get<GameService>().CreateMatch({.gameClassId = gameClassId,
                                              .seats = {{challenger, 0}, {target, 1}},
                                              .listType = GameListType::Solo,
                                              .fillWithRobots = false,
                                              .isHidden = !isLive});
      teams.RemovePlayer(challenger);
      teams.RemovePlayer(target);
      return nullptr;
    }
    auto team = myTeams.emplace_back(teams.Make(gameClassId, GameListType::Guild));
    team->AutoStartTime = kTimeToGather;
    team->IsPublicLive = isLive;
    for (auto& row : team->RowList) row->PlayerCount = side;
    teams.AddLeader(team, server->GetPlayer(challenger), 0);
    teams.AddPlayer(team, server->GetPlayer(target), 1);
    return team;
  }

  Map<int32_t, Challenge> myOpen;  // by challenger
  List<Ref<Team>> myTeams;         // that start by themselves
};

}  // namespace

Ref<Guild> GuildOf(LocalServer& server, const Player& player) {
  return server.Get<GuildService>().saved.Guilds.Get(player.GuildId);
}

static void RefuseChallenges(Player& player, const BoolRequest& req) { player.RefuseChallenge = req.Val; }

SERVICE(GuildService)
ANSWER(PLAYER_CREATE_GUILD, &GuildService::Create)
ANSWER(PLAYER_GET_GUILD, &GuildService::Get)
ANSWER(PLAYER_GET_RECOMMEND_GUILDS, &GuildService::Recommend)
ANSWER(PLAYER_SEARCH_GUILD, &GuildService::Search)
ANSWER(PLAYER_MODIFER_GUILD, &GuildService::Modify)
ANSWER(PLAYER_ENTER_GUILD, &GuildService::Enter)
ANSWER(PLAYER_EXIT_GUILD, &GuildService::Exit)
ANSWER(PLAYER_ALLOW_ENTER_GUILD, &GuildService::Allow)
ANSWER(PLAYER_REFUSE_ENTER_GUILD, &GuildService::Decline)
ANSWER(PLAYER_TRANSFER_GUILD_CAPTAIN, &GuildService::Transfer)
ANSWER(PLAYER_KICKOUT_GUILD, &GuildService::Kick)
ANSWER(PLAYER_SET_VICE_CAPTAIN, &GuildService::SetVice)
ANSWER(PLAYER_CHANGE_GUILD_NAME, &GuildService::Rename)
ANSWER(PLAYER_GET_GUILD_INVITE_LIST, &GuildService::GetInvitations)
ANSWER(PLAYER_GUILD_INVITE, &GuildService::Invite)
ANSWER(PLAYER_GUILD_INVITE_RESPONSE, &GuildService::AnswerInvitation)

SERVICE(ChallengeService)
ANSWER(PLAYER_CHALLENGE, &ChallengeService::Solo)
ANSWER(PLAYER_GUILD_CHALLENGE, &ChallengeService::OfGuild)
ANSWER(PLAYER_CHALLENGE_RESPONSE, &ChallengeService::Respond)
ANSWER(PLAYER_GUILD_CHALLENGE_RESPONSE, &ChallengeService::Respond)
ANSWER(PLAYER_CANCEL_CHALLENGE, &ChallengeService::Cancel)
ANSWER(PLAYER_GUILD_CANCEL_CHALLENGE, &ChallengeService::Cancel)
ANSWER(PLAYER_REFUSE_CHALLENGE, RefuseChallenges)
