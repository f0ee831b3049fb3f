// The guilds: founding, finding, joining and running them. Sample players found the first ones, and accept whatever
// they are asked.

#include "server/guilds.h"

#include "core/illegal_words.h"
#include "guilds/guild_requests.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/player_text.h"
#include "protocol/source_operate.h"
#include "protocol/text_utils.h"
#include "server/mail.h"
#include "server/names.h"
#include "server/relations.h"
#include "server/rewards.h"
#include "server/sample_replies.h"
#include "server/team_checks.h"

using Role = GuildMemberType;

namespace {

class GuildService : public Service {
 public:
  void Started() override {
    MendMembership();
    FoundSampleGuilds();

    // A sample player who leads a guild admits whoever has waited since the last run.
    for (auto& [id, guild] : saved.Guilds) {
      if (!LocalServer::IsSamplePlayer(guild->CaptainId())) continue;
      for (int32_t applicant : guild->Applicants) AdmitSoon(saved.Guilds.at(id), server->GetPlayerToChange(applicant));
    }
  }

  // The player may have been put out of his guild while he was away.
  void PlayerConnected(Player& player, bool) override {
    server->PushTo(player.Id, MsgType::PLAYER_GUILD_UPDATE, WithRecord(saved.Guilds.Get(player.GuildId)));
  }

  // ---- finding one

  auto Get(const IntRequest& req) { return WithRecord<SeriResponse>(RequireGuild(req.Val)); }

  // The request tells how many guilds to skip. The reply lists the three behind them, so that "Show others" has others
  // even while there are only the sample guilds. After the last guild follows the first again.
  auto Recommend(const IntRequest& req) {
    constexpr int32_t kAtOnce = 3;
    auto rep = Listed([](const Guild&) { return true; });
    auto& guilds = rep->GuildList;
    if (guilds.Count() <= kAtOnce) return rep;
    std::ranges::rotate(guilds, guilds.begin() + std::max(req.Val, 0) % guilds.Count());
    guilds.resize(kAtOnce);
    return rep;
  }

  auto Search(const StringRequest& req) {
    Text key = PlayerText::Trim(req.Val);
    auto rep = Listed([&](const Guild& guild) { return MatchesSearch(key, guild.Id, guild.Name); });
    Require(!rep->GuildList.empty(), ErrCode::GUILD_SEARCH_NO_RESULT);
    return rep;
  }

  auto GetInvitations(Player& player) {
    auto rep = New<ObjListResponse>();
    for (int32_t id : player.GuildInviteList) rep->List.push_back(RequireGuild(id)->CloneBrief());
    return rep;
  }

  // ---- running one. A request about another player carries his id

  auto Create(Player& player, const GuildCreateRequest& req) {
    Require(player.GuildId == 0, ErrCode::PLAYER_ALREADY_IN_A_GUILD);
    CheckName(req.GuildName);
    CheckNoticeAndIcon(req);
    TakeCurrency(player, PlayerItemType::Money, OperPlayerCreateGuild::kCost, DCSourceOperate::CreateGuildCost);
    auto guild = Make(req.GuildName, player);
    ApplySettings(*guild, req);
    // One of the sample players applies, so that the founder sees how that works.
    server->Get<DelayService>().RunSoon([this, guild] {
      constexpr int32_t kApplicant = LocalServer::kFirstSampleId + 3;
      if (server->GetPlayer(kApplicant).GuildId != 0) return;
      guild->Applicants.Add(kApplicant);
      AnnounceGuild(guild);
    });
    return WithRecord<SeriResponse>(guild);
  }

  void Modify(Player& player, const GuildModiferRequest& req) {
    CheckNoticeAndIcon(req);
    ApplySettings(*RequireGuildLedBy(player), req);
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

  // The reply carries the guild if it is open to everybody; else the player has applied, and waits for its leaders.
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
    // A captain can only go as the last member, which ends the guild.
    Require(!guild->IsCaptain(player.Id) || guild->MemberCount == 1, ErrCode::GUILD_NEED_TRANSFER_CAPTAIN);
    Remove(guild, player.Id);
  }

  // A leader lets an applicant in. One who has joined another guild in the meantime is only taken off the list.
  auto Allow(Call& call, Player& player, const IntRequest& req) {
    auto guild = RequireGuildLedBy(player);
    RequireRoom(*guild);  // While the guild is full, the applicant goes on waiting.
    Require(guild->Applicants.erase(req.Val));
    if (server->GetPlayer(req.Val).GuildId == 0) {
      AdmitApplicant(guild, req.Val);
    } else {
      AnnounceGuild(guild);
      call.errCode = ErrCode::PLAYER_ALREADY_IN_A_GUILD;  // The reply still carries the guild.
    }
    return WithRecord<SeriResponse>(guild);
  }

  void Decline(Player& player, const IntRequest& req) {
    auto guild = RequireGuildLedBy(player);
    // Only one who still applies gets the mail: another leader may have answered him already.
    if (guild->Applicants.erase(req.Val)) SendMail(req.Val, "mail_declined", *guild);
    AnnounceGuild(guild);
  }

  // The captain makes another member captain.
  void Transfer(Player& player, const IntRequest& req) {
    auto guild = RequireGuildCaptainedBy(player, req.Val);
    guild->Members[player.Id] = Role::Member;
    guild->Members[req.Val] = Role::Captain;
    AnnounceGuild(guild);
    SendMail(req.Val, "mail_captain", *guild);
  }

  // The request names the member, and tells whether he is to be a vice-captain.
  void SetVice(Player& player, const IntBoolRequest& req) {
    constexpr int32_t kMostVices = 3;
    auto guild = RequireGuildCaptainedBy(player, req.Val);
    auto vices = std::ranges::count_if(guild->Members, [](auto& member) { return member.second == Role::ViceCaptain; });
    Require(!req.ValB || vices < kMostVices, ErrCode::GUILD_VICE_CAPTAIN_COUNT_MAX);
    bool isAppointed = req.ValB && guild->RoleOf(req.Val) != Role::ViceCaptain;
    guild->Members[req.Val] = req.ValB ? Role::ViceCaptain : Role::Member;
    AnnounceGuild(guild);
    if (isAppointed) SendMail(req.Val, "mail_vice_captain", *guild);
  }

  // Any leader may put out a plain member, but only the captain a vice-captain. Whoever isn't in the guild has the role
  // Applicant, and the second check refuses to put him out.
  void Kick(Player& player, const IntRequest& req) {
    auto guild = RequireGuildLedBy(player);
    if (guild->RoleOf(req.Val) != Role::Member) RequireGuildCaptainedBy(player, /*memberId=*/req.Val);
    Remove(guild, req.Val);
    SendMail(req.Val, "mail_kicked", *guild);
  }

  void Invite(Player& player, const IntRequest& req) {
    auto guild = RequireGuild(player.GuildId);
    auto& guest = server->GetPlayerToChange(req.Val);
    Require(guild->CanInvite(player.Id), ErrCode::GUILD_INVITE_NOT_ALLOW);
    Require(guest.GuildId == 0, ErrCode::PLAYER_ALREADY_IN_A_GUILD);
    Require(!server->Get<RelationService>().Blocks(guest.Id, player.Id), ErrCode::PLAYER_BE_SHIELD);
    if (LocalServer::IsSamplePlayer(guest.Id)) return AdmitSoon(guild, guest);  // He accepts by himself.
    constexpr int kMostInvitations = 20;  // The guest gets all these guilds in one message.
    bool isInvited = guest.GuildInviteList.contains(guild->Id);
    Require(isInvited || guest.GuildInviteList.Count() < kMostInvitations, ErrCode::GUILD_INVITE_COUNT_MAX);
    guest.AddGuildInvite(guild->Id);
    TellInvitations(guest);
  }

  // The request names the guild, and tells whether the player accepts.
  auto AnswerInvitation(Player& player, const IntBoolRequest& req) {
    bool isInvited = player.RemoveGuildInvite(req.Val);
    TellInvitations(player);  // The invitation is gone, also when he can't get in any more.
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
  void FoundSampleGuilds() {
    const char* names[] = {InServersLanguage("Tumblers", "翻滚军团"), InServersLanguage("Roly Polies", "不倒翁"),
                           InServersLanguage("Night Owls", "夜猫子"), InServersLanguage("Crab Club", "螃蟹俱乐部")};
    const char* notices[] = {InServersLanguage("We play every night at 8.", "每晚八点开黑！"),
                             InServersLanguage("Beginners are welcome.", "欢迎新手！"),
                             InServersLanguage("Back after midnight.", "午夜以后见。"),
                             InServersLanguage("Sideways to victory!", "横着走向胜利！")};
    constexpr int32_t kMembers = 4;                                    // the members of each of these guilds
    constexpr int32_t kFirstMember = LocalServer::kFirstSampleId + 4;  // The first four sample players are in none.

    // Only on a new server. Later these guilds are there, and players' guilds come behind them.
    for (int32_t n = saved.Guilds.Count(); n < std::ssize(names); ++n) {
      int32_t first = kFirstMember + n * kMembers;
      auto guild = Make(names[n], /*founder=*/server->GetPlayerToChange(first + 1));
      guild->Icon = Format("TeamIcon/{0}", n + 2);
      guild->JoinLimitType = static_cast<GuildJoinLimitType>(n * 2 % 3);  // Each kind is there.
      guild->Notice = notices[n];
      AddMember(*guild, first, Role::ViceCaptain);
      AddMember(*guild, first + 2, Role::Member);
      AddMember(*guild, first + 3, Role::Member);
    }
  }

  // A player and his guild can contradict each other after a crash, or when one of them comes from an older copy. The
  // guild's list then counts, as far as the players agree: whom it doesn't list is free to join another, and it loses
  // members who are in another one.
  void MendMembership() {
    for (auto& [id, player] : server->Players()) {
      auto guild = saved.Guilds.Read(player->GuildId);
      if (player->GuildId != 0 && (!guild || !guild->IsMember(id))) server->GetPlayerToChange(id).GuildId = 0;
    }

    for (auto& entry : saved.Guilds) {
      int32_t id = entry.first;
      auto guild = saved.Guilds.at(id);
      for (int32_t memberId : guild->MemberIds()) {
        auto member = server->FindPlayerToChange(memberId);
        if (member && member->GuildId == 0) member->GuildId = id;
        if (!member || member->GuildId != id) guild->Members.erase(memberId);
      }
      guild->MemberCount = guild->Members.Count();
      // If the captain isn't a member any more, the first of the others takes his place.
      bool hasCaptain = guild->MemberCount == 0 || guild->IsMember(guild->CaptainId());
      if (!hasCaptain) guild->Members[guild->MemberIds()[0]] = Role::Captain;
    }
  }

  // For what the captain does about another member.
  Ref<Guild> RequireGuildCaptainedBy(const Player& player, int32_t memberId) {
    auto guild = RequireGuild(player.GuildId);
    Require(guild->IsCaptain(player.Id), ErrCode::PLAYER_NOT_GUILD_CAPTAIN);
    Require(guild->IsMember(memberId) && memberId != player.Id, ErrCode::PLAYER_NOT_IN_GUILD);
    return guild;
  }

  void CheckName(const Text& name) {
    RequireVisibleName(name, ErrCode::GUILD_NAME_EMPTY, ErrCode::GUILD_NAME_ILLEGAL);
    RequireNoError(Guild::CheckName(name));
    for (auto& [id, guild] : saved.Guilds)
      Require(guild->MemberCount == 0 || guild->Name != name, ErrCode::GUILD_NAME_DUPLICATE);  // 0: It has ended.
  }

  // `req` is the form for a new guild, or that for the settings of one.
  static void CheckNoticeAndIcon(const auto& req) {
    constexpr int kLongestNotice = 45;   // characters
    constexpr size_t kLongestIcon = 50;  // bytes
    Require(TextUtils::Length(req.GuildNotice) <= kLongestNotice, ErrCode::GUILD_NOTIC_TOO_LONG);
    Require(IllegalWordManager::IsValidName(req.GuildNotice), ErrCode::GUILD_NOTIC_ILLEGAL);
    Require(req.GuildIcon.size() <= kLongestIcon);
  }

  // What the form for a new guild and that for its settings have in common.
  static void ApplySettings(Guild& guild, const auto& req) {
    guild.Icon = req.GuildIcon;
    guild.Notice = req.GuildNotice;
    guild.JoinLimitType = static_cast<GuildJoinLimitType>(std::clamp(req.JoinLimitType, 0, 2));
    guild.AllowChallenge = req.AllowChallenge;
    guild.AllowMemberInvite = req.AllowMemberInvite;
  }

  // The guilds that still have members and for which `wanted` is true, without their lists of members.
  Ref<GuildListResponse> Listed(std::function<bool(const Guild&)> wanted) {
    auto rep = New<GuildListResponse>();
    for (auto& [id, guild] : saved.Guilds)
      if (guild->MemberCount > 0 && wanted(*guild)) rep->GuildList.push_back(guild->CloneBrief());
    return rep;
  }

  // Guilds that all have left stay in the list without members, so that no id comes again.
  Ref<Guild> Make(const Text& name, const Player& founder) {
    constexpr int32_t kFirstId = 1001;
    auto guild = New<Guild>();
    guild->Id = kFirstId;
    for (auto& [id, other] : saved.Guilds) guild->Id = std::max(guild->Id, id + 1);
    guild->Name = name;
    guild->CreatePlayerId = founder.Id;
    guild->CreateTime = DateTime::Now();
    AddMember(*guild, founder.Id, Role::Captain);
    return saved.Guilds[guild->Id] = guild;
  }

  // Makes the player a member, whatever the guild's rules are.
  void AddMember(Guild& guild, int32_t playerId, GuildMemberType role) {
    guild.Members[playerId] = role;
    guild.MemberCount = guild.Members.Count();
    guild.Applicants.erase(playerId);
    server->GetPlayerToChange(playerId).GuildId = guild.Id;
  }

  static void RequireRoom(const Guild& guild) {
    Require(guild.MemberCount > 0, ErrCode::GUILD_NOT_EXIST);
    Require(guild.MemberCount < Guild::kMaxMembers, ErrCode::GUILD_MEMBER_COUNT_MAX);
  }

  // Makes the player a member, and tells all of them. Refuses the request when the guild is full.
  void Admit(const Ref<Guild>& guild, int32_t playerId) {
    RequireRoom(*guild);
    AddMember(*guild, playerId, Role::Member);
    AnnounceGuild(guild);
  }

  // The player has waited for this, and may have gone on playing meanwhile.
  void AdmitApplicant(const Ref<Guild>& guild, int32_t playerId) {
    Admit(guild, playerId);
    SendMail(playerId, "mail_admitted", *guild);
  }

  // A sample captain admits the player, unless that is no longer possible. Either way he waits no longer.
  void AdmitSoon(const Ref<Guild>& guild, Player& player) {
    server->Get<DelayService>().RunSoon([this, guild, &player] {
      guild->Applicants.erase(player.Id);
      bool fits = player.GuildId == 0 && guild->MemberCount > 0 && guild->MemberCount < Guild::kMaxMembers;
      if (fits)
        AdmitApplicant(guild, player.Id);
      else
        AnnounceGuild(guild);
    });
  }

  void Remove(const Ref<Guild>& guild, int32_t playerId) {
    guild->Members.erase(playerId);
    guild->MemberCount = guild->Members.Count();
    server->GetPlayerToChange(playerId).GuildId = 0;
    server->PushTo(playerId, MsgType::PLAYER_GUILD_UPDATE, WithRecord(nullptr));  // null: He is in no guild now.
    AnnounceGuild(guild);
    TakeOutOfGuildTeam(playerId);
  }

  // Only members may play in a match between guilds. Whoever waits for one in a team loses his seat with his guild.
  void TakeOutOfGuildTeam(int32_t playerId) {
    auto& teams = server->Get<TeamService>();
    auto team = teams.TeamOf(playerId);
    if (!team || team->GameType != GameListType::Guild || team->Status != TeamStatus::Idle) return;
    server->PushTo(playerId, MsgType::TEAM_MEMBER_KICK, WithPlayerId<TeamKickMsg>(playerId));  // tells him so
    teams.RemovePlayer(playerId, TeamPlayerLeaveReason::OperTeamLeave, /*wasTold=*/true);
  }

  void AnnounceGuild(const Ref<Guild>& guild) {
    for (int32_t id : guild->MemberIds()) server->PushTo(id, MsgType::PLAYER_GUILD_UPDATE, WithRecord(guild));
  }

  // Sends mail about the guild. `key` names its title; the text has the same key with "_text" behind it.
  void SendMail(int32_t playerId, const std::string& key, const Guild& guild) {
    server->Get<MailService>().Send(playerId, MailSender::System, key, key + "_text\n— " + guild.Name);
  }

  void TellInvitations(const Player& player) {
    auto msg = New<IntListMsg>();
    msg->ValList = {player.GuildInviteList.begin(), player.GuildInviteList.end()};
    server->PushTo(player.Id, MsgType::PLAYER_GUILD_INVITE_UPDATE, msg);
  }
};

}  // namespace

Ref<Guild> GuildOf(LocalServer& server, const Player& player) {
  return server.Get<GuildService>().saved.Guilds.Get(player.GuildId);
}
Ref<Guild> RequireGuild(LocalServer& server, int32_t guildId) {
  return server.Get<GuildService>().RequireGuild(guildId);
}
Ref<Guild> RequireGuildLedBy(LocalServer& server, const Player& player) {
  return server.Get<GuildService>().RequireGuildLedBy(player);
}
bool IsOfGuild(LocalServer& server, int32_t playerId, int32_t guildId) {
  return guildId > 0 && server.GetPlayer(playerId).GuildId == guildId;
}

SERVICE(GuildService)
ANSWER(PLAYER_CREATE_GUILD, &GuildService::Create)
ANSWER_ANYBODY(PLAYER_GET_GUILD, &GuildService::Get)
ANSWER_ANYBODY(PLAYER_GET_RECOMMEND_GUILDS, &GuildService::Recommend)
ANSWER_ANYBODY(PLAYER_SEARCH_GUILD, &GuildService::Search)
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
