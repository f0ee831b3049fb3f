// The two games among the seasonal events: the snowball battle and the card duel.

#include "events/event_requests.h"
#include "events/snow_ball.h"
#include "events/year_monster.h"
#include "server/events.h"
#include "server/social.h"

using Source = DCSourceOperate;

// ---- the snowball battle: one for all players, in which the sample players throw, too

using Scores = Map<int32_t, int32_t>;  // by player
// The state that belongs to a single battle, kept apart from Saved so that Open can swap it as one
// value.
struct SnowBattle {
  SBAreas areas;
  Map<int32_t, Ref<SBPlayer>> players;
  // Balls that wear an area down count here as well, so these sums can differ from the areas'
  // present scores.
  Map<Text, Scores> thrown;        // by the area's name
  Map<int32_t, int64_t> paidDays;  // by player; -1 once he has the final reward
  DESCRIBE(SnowBattle, areas, players, thrown, paidDays)
};

// One battle is open at a time: myEvent, myMap, myHomes and the base part of saved all refer to
// it. A handler must therefore call Open, directly or through AreaOf, before it touches them, as
// the request before may have been for another event.
class SnowBallService : public Service {
  using Rules = Celebration_SnowBall;
  // Three balls fill an area, and it is held in a moment, so that one player alone gets somewhere.
  static constexpr int32_t kBallScore = 100, kFullScore = 300, kHoldMs = 8000, kRivalsEveryMs = 15'000;

 public:
  struct Saved : SnowBattle {
    int32_t event = 0;  // whose battle it is
    // By event id. Open moves a battle out of here when it becomes the current one, so that no
    // battle is kept twice.
    Map<int32_t, SnowBattle> others;
    DESCRIBE_DERIVED(Saved, SnowBattle, event, others)
  } saved;

  int32_t Join(Player& player, const IntArrayRequest& req) {
    Open(RequireRunningEvent(req.ValArray[0], CelebrationType::SnowBall).ID);
    Require(!saved.players.contains(player.Id), ErrCode::SNOW_BALL_SELECT_FACTION_REPEAT);
    // Today counts as paid, so the first daily mail can come on the next day at the earliest.
    saved.paidDays[player.Id] = DateTime::Now().TotalDays();
    return Enter(player.Id).Faction;
  }

  Ref<SnowBallInfoResponse> GetMap(Player& player, const IntArrayRequest& req) {
    // Open checks that the event exists and has the right type, not that it is running, so the map
    // can still be viewed after the end.
    Open(req.ValArray[0]);
    if (!IsOver() && LocalServer::Now() >= myRivalsDue) {
      // The rivals are driven by map requests, not by a timer. The next throw is due 15 seconds
      // from now, so a quiet minute brings one throw and not four.
      myRivalsDue = LocalServer::Now() + kRivalsEveryMs;
      RivalThrows();
    }
    SendDueRewards(player);  // the day or the battle may have ended since he came
    auto rep = New<SnowBallInfoResponse>();
    rep->SNOW_BALL_OCCUPY_SCORE = kFullScore;
    rep->SNOW_BALL_OCCUPY_TIME = kHoldMs;
    rep->IsEnd = IsOver();
    rep->EndTime = myEvent->EndTime.TotalMilliseconds();
    rep->WinFaction = Leader();
    rep->Player->Faction = -1;
    // The response's own player, with faction -1, is the fallback and tells the client that this
    // player has not joined.
    rep->Player = saved.players.Get(player.Id, rep->Player);
    rep->MyRank = RankOf(player.Id);
    for (auto& area : saved.areas) {
      auto& sent = *rep->Areas.emplace_back(New<SBAreaShort>());
      sent.Faction = static_cast<int8_t>(area->Faction);
      sent.Score = area->Score;
      sent.OccTime = area->OccTime;
    }
    return rep;
  }

  Ref<SnowBallAreaInfoResponse> GetArea(Player& player, const IntArrayRequest& req) {
    return Describe(AreaOf(req), player.Id, req.ValArray[3] != 0);
  }

  Ref<SnowBallAreaInfoResponse> Throw(Player& player, const IntArrayRequest& req) {
    auto area = AreaOf(req);
    // AreaOf must come first, as it sets myEvent. This second check is what keeps balls from being
    // thrown after the end.
    auto& cfg = RequireRunningEvent(myEvent->ID, CelebrationType::SnowBall).Config<SnowBallConfig>();
    auto thrower = saved.players.Get(player.Id);
    Require(bool(thrower), ErrCode::SNOW_BALL_PLAYER_NULL);
    if (int32_t errCode = Rules::CanThrow(*area, *myHomes[thrower->Faction], LocalServer::Now())) Refuse(errCode);
    int32_t count = req.ValArray[3];
    TakeItems(player, cfg.SnowBallId, count, Source::Cele_SnowBall);
    Reward won = Empty;
    for (; count > 0; --count) {
      Hit(*area, *thrower);
      // A ball's draws are added up by item, so that several balls end in a single Give.
      for (auto& [id, amount] : DrawReward(player, cfg.OneBallRewardRuleId)) won[id] += amount;
    }
    auto rep = Describe(area, player.Id, true);
    rep->CollectionList = Give(player, won, Source::Cele_SnowBall);
    return rep;
  }

  void PlayerConnected(Player& player, bool) override {
    for (auto& [id, cel] : CelebrationManager::GetAll()) {
      if (cel->Type == CelebrationType::SnowBall) {
        Open(id);
        SendDueRewards(player);
      }
    }
  }

 private:
  // What his faction's areas yield comes by mail once a day, and the final rewards after the end.
  void SendDueRewards(Player& player) {
    // Null for whoever has not joined; the sample players have no entry either, as Enter does not
    // make one.
    auto* paid = saved.paidDays.Find(player.Id);
    // After the end the day no longer matters: a player paid today still gets the final mail, and
    // the -1 then stops any further one.
    if (!paid || *paid == -1 || (!IsOver() && *paid == DateTime::Now().TotalDays())) return;
    auto& cfg = myEvent->Config<SnowBallConfig>();
    auto& thrower = *saved.players.at(player.Id);
    *paid = IsOver() ? -1 : DateTime::Now().TotalDays();
    thrower.TodayScore = 0;
    // Days missed are not made up for: joining on day 10 and coming back on day 13 brings one
    // day's output, from the areas held at that moment.
    Reward due = IsOver() ? Empty : Rules::DailyOutput(Held(thrower.Faction));
    // Counted from 0 and negative without any score. It is taken over all players, the sample ones
    // included.
    int32_t rank = RankOf(player.Id);
    bool isLast = rank < 0 && !cfg.FinalRewards.empty();  // he has joined, and thrown nothing
    if (IsOver()) AddFixedReward(due, isLast ? cfg.FinalRewards.back()[2] : cfg.GetFinalRewardId(rank));
    if (IsOver() && thrower.Faction == Leader()) AddFixedReward(due, cfg.WinFactionRewardId);
    if (due.empty()) return;
    server->Get<MailService>().Send(player.Id, MailSender::System, "mail_snowball",
                                    IsOver() ? "mail_snowball_final" : "mail_snowball_daily", due);
  }

  // Makes the event's battle the current one and throws if there is no such snowball event.
  // Calling it again for the same event costs next to nothing.
  void Open(int32_t celId) {
    auto cel = CelebrationManager::GetInfo(celId);
    Require(cel && cel->Type == CelebrationType::SnowBall, ErrCode::CELEBRATION_NOT_EXIST);
    Const::SNOW_BALL_OCCUPY_TIME = kHoldMs;
    if (std::exchange(myEvent, cel) == cel) return;
    // After a restart myEvent is null while saved.event may already be celId; then the battle
    // stays in place and just the grid is rebuilt.
    if (int32_t before = std::exchange(saved.event, celId); before != 0 && before != celId) {
      // The reference to the base limits the exchange to the battle itself; event and others must
      // stay as they are.
      SnowBattle& battle = saved;
      saved.others[before] = std::exchange(battle, saved.others.Get(celId));
      saved.others.erase(celId);
    }
    Rules::InitAreas(myMap, myHomes, cel->Config<SnowBallConfig>());
    // The saved areas' state is carried over to the new grid by coordinates, and saved.areas now
    // lists the grid's areas. A saved area whose place is gone from the grid is dropped.
    for (auto& was : std::exchange(saved.areas, Rules::AllAreas(myMap))) {
      if (auto area = Rules::GetArea(myMap, was->x, was->y)) {
        area->Faction = was->Faction;
        area->Score = was->Score;
        area->OccTime = was->OccTime;
      }
    }
    if (!saved.players.empty()) return;
    for (int32_t i = 0; i < LocalServer::kSampleCount; ++i) Enter(LocalServer::kFirstSampleId + i);
    for (auto& [id, player] : saved.players) {  // each faction has begun beside its home
      auto& first = *myHomes[player->Faction]->ValidNeighbors[0];
      Hit(first, *player);
      // Backdated by the full holding time, so that a starting area filled by the sample players
      // counts as held at once.
      if (first.OccTime > 0) first.OccTime = LocalServer::Now() - kHoldMs;
    }
  }

  SBPlayer& Enter(int32_t playerId) {
    auto& player = *(saved.players[playerId] = New<SBPlayer>());
    player.PlayerId = playerId;
    // The new player is already in the map and is counted, too: with three homes the first four to
    // enter get factions 1, 2, 0 and 1.
    player.Faction = saved.players.Count() % myHomes.Count();
    return player;
  }

  // A ball first wears down what another faction has built up.
  void Hit(SBArea& area, SBPlayer& thrower) {
    if (area.Score == 0) area.Faction = thrower.Faction;
    area.Score = std::min(area.Score + (area.Faction == thrower.Faction ? kBallScore : -kBallScore), kFullScore);
    if (area.Score == 0) area.Faction = -1;
    // The holding time runs from the ball that fills the area. Further balls of the same faction
    // leave it alone, and dropping below full clears it. A rival area at 200 takes two balls to
    // become neutral and three more to fill.
    area.OccTime = area.Score < kFullScore ? 0 : area.OccTime > 0 ? area.OccTime : LocalServer::Now();
    thrower.Score += kBallScore;
    thrower.TodayScore += kBallScore;
    saved.thrown[SnowBallConfig::GetName(area.x, area.y)][thrower.PlayerId] += kBallScore;
  }

  void RivalThrows() {
    auto& rival = *saved.players.at(LocalServer::kFirstSampleId + RandomUtils::Range(0, LocalServer::kSampleCount));
    // Areas his faction has already filled are left out, since a ball would not change them.
    // Without a target the throw is skipped.
    SBAreas targets;
    for (auto& area : saved.areas)
      if (Rules::CanThrow(*area, *myHomes[rival.Faction], LocalServer::Now()) == 0 &&
          (area->Faction != rival.Faction || area->Score < kFullScore))
        targets.push_back(area);
    if (!targets.empty()) Hit(*targets[RandomUtils::Below(targets.Count())], rival);
  }

  Ref<SBArea> AreaOf(const IntArrayRequest& req) {
    Open(req.ValArray[0]);
    auto area = Rules::GetArea(myMap, req.ValArray[1], req.ValArray[2]);
    Require(bool(area), ErrCode::SNOW_BALL_INVALID_X_Y);
    return area;
  }

  Ref<SnowBallAreaInfoResponse> Describe(const Ref<SBArea>& area, int32_t playerId, bool withTop) const {
    auto rep = New<SnowBallAreaInfoResponse>();
    rep->Area = area;
    rep->HasTopData = withTop;
    if (!withTop) return rep;
    auto scores = saved.thrown.Get(SnowBallConfig::GetName(area->x, area->y));
    rep->TopPlayerIds = Ranked(scores);
    for (int32_t id : rep->TopPlayerIds) rep->TopScores.push_back(scores.at(id));
    rep->MyRank = rep->TopPlayerIds.IndexOf(playerId);
    rep->MyScore = scores.Get(playerId);
    return rep;
  }

  // Best first, without those who have no score; equal scores keep the map's order. From 7: 200,
  // 3: 500, 9: 0 comes 3, 7.
  static List<int32_t> Ranked(const Scores& scores) {
    List<int32_t> ids = Empty;
    for (auto& [id, score] : scores)
      if (score > 0) ids.push_back(id);
    std::ranges::stable_sort(ids, std::greater(), [&](int32_t id) { return scores.at(id); });
    return ids;
  }
  int32_t RankOf(int32_t playerId) const {
    Scores scores;
    for (auto& [id, player] : saved.players) scores[id] = player->Score;
    return Ranked(scores).IndexOf(playerId);
  }
  bool IsOver() const { return DateTime::Now() >= myEvent->EndTime; }
  // The clock stops at the event's end, so asking later does not let further holding time count.
  SBAreas Held(int32_t faction) const {
    return Rules::AreasOccupiedBy(myMap, faction, std::min(LocalServer::Now(), myEvent->EndTime.TotalMilliseconds()));
  }
  // With equal numbers the earlier home wins, and so does the first one while nobody holds
  // anything.
  int32_t Leader() const {
    return std::ranges::max(myHomes, {}, [&](auto& home) { return Held(home->Faction).size(); })->Faction;
  }

  Ref<CelebrationInfo> myEvent;
  SBGrid myMap;
  // Indexed by faction, so a home's position must equal its Faction.
  SBAreas myHomes;
  int64_t myRivalsDue = 0;
};
SERVICE(SnowBallService)
ANSWER(PLAYER_SNOW_BALL_SELECT_FACTION, &SnowBallService::Join)
ANSWER(PLAYER_SNOW_BALL_GET_INFO, &SnowBallService::GetMap)
ANSWER(PLAYER_SNOW_BALL_GET_AREA_INFO, &SnowBallService::GetArea)
ANSWER(PLAYER_SNOW_BALL_THROW_BALL, &SnowBallService::Throw)

// ---- the card duel

namespace {

// One player's game, for the time of a request.
struct Duel {
  Duel(LocalServer& server, Player& player, int32_t celId)
      : server(server), player(player), cel(RequireRunningEvent(celId, CelebrationType::YearMonster)) {}

  void Begin() {
    WeightRandomSelector monsters;
    for (auto& monster : cfg.Monsters) monsters.Add(monster.Rate);
    game->InitTime = LocalServer::Now();
    game->Me = Enter(cfg.Me);
    game->Monster = Enter(cfg.Monsters[monsters.SelectIndexByWeight()]);
  }

  // Begin sets Me and Monster together, so the check for Me covers both. A card already played
  // leaves its slot empty and is refused like a slot out of range.
  YearMonsterCard& CardAt(int32_t slot) {
    Require(bool(game->Me), ErrCode::YEAR_MONSTER_PLAY_CARD_NOT_EXIST);
    Require(!game->Me->Dead, ErrCode::YEAR_MONSTER_PLAY_SELF_DEAD);
    Require(!game->Monster->Dead, ErrCode::YEAR_MONSTER_PLAY_MONSTER_DEAD);
    Require(game->Me->Cards.HasIndex(slot) && !game->Me->Cards[slot]->IsEmpty(),
            ErrCode::YEAR_MONSTER_PLAY_CARD_NOT_EXIST);
    return *game->Me->Cards[slot];
  }

  // After the player's last card of a round the monster plays its one, and both get new ones.
  void Turn(YearMonsterCard& card) {
    Play(false, card);
    if (game->Monster->Dead) {
      auto& prize = *RewardConfigManager::GetReward(cfg.GetCharCfg(game->Monster->Id)->RewardId);
      told->CollectionList = GiveByPush(server, player, prize, Source::Cele_YearMonster);
    } else if (game->Me->EmptyCardCount() >= cfg.Me.ActionCount) {
      // The number tells whose round it is: 0 the player's, 1 the monster's.
      told->Add(YMStep::ClearAllCards, {0});
      told->Add(YMStep::RoundEnd, {0});
      told->Add(YMStep::RoundStart, {1});
      Play(true, *game->Monster->Cards[0]);
      if (game->Me->Dead) return;
      // Deal clears the hand that card belongs to, so card must not be used from here on.
      Deal(*game->Me);
      Deal(*game->Monster);
      told->Add(YMStep::RoundEnd, {1});
      told->Add(YMStep::RoundStart, {0});
    }
  }

  void Keep() { SaveEventState(server, player, cel, game); }

  LocalServer& server;
  Player& player;
  const CelebrationInfo& cel;
  // This and game are initialized from cel and must stay declared after it.
  const YearMonsterConfig& cfg = cel.Config<YearMonsterConfig>();
  Ref<PlayerYearMonsterInfo> game = EventState<PlayerYearMonsterInfo>(player, cel);
  Ref<YearMonsterCardPlayResponse> told = New<YearMonsterCardPlayResponse>();

 private:
  Ref<YearMonsterCharacter> Enter(const YearMonsterCharConfig& settings) {
    auto side = New<YearMonsterCharacter>();
    side->Id = settings.Id;
    side->Hp = settings.Hp;
    Deal(*side);
    return side;
  }

  // The first cards need no task, so that every round can be played.
  void Deal(YearMonsterCharacter& side) {
    auto& settings = *cfg.GetCharCfg(side.Id);
    // Just the hand is replaced; Hp and any Def left over carry on into the next round.
    for (side.Cards.clear(); side.Cards.Count() < settings.CardCount;) {
      WeightRandomSelector pool;
      for (int32_t id : settings.CardPool) {
        auto& card = *YearMonsterManager::GetCardCfg(id);
        // With ActionCount 3 and CardCount 5, cards bound to a task have weight 0 for the first
        // three draws and their Rate for the last two. They are still added, so that the selected
        // index fits CardPool.
        pool.Add(card.TaskClassId > 0 && side.Cards.Count() < settings.ActionCount ? 0 : card.Rate);
      }
      auto& drawn = *YearMonsterManager::GetCardCfg(settings.CardPool[pool.SelectIndexByWeight()]);
      auto task = std::ranges::find_if(player.Tasks, [&](auto& one) { return one->TaskClassId == drawn.TaskClassId; });
      side.Cards.emplace_back(New<YearMonsterCard>())
          ->Set(drawn.Id, task == player.Tasks.end() ? 0 : (*task)->TaskId, false);
    }
  }

  void Play(bool byMonster, YearMonsterCard& card) {
    auto& played = *YearMonsterManager::GetCardCfg(card.Id);
    card.SetEmpty();
    told->Add(YMStep::Play, {byMonster, played.Id});
    // An attack hits the other side, anything else helps the one who plays it: the monster's
    // attack gives true != true, so the player is the target. This relies on the attacking types
    // standing before Defence in the enum.
    bool attacks = played.Type < YearMonsterSkillType::Defence, onMonster = attacks != byMonster;
    auto& target = onMonster ? *game->Monster : *game->Me;
    if (attacks) {
      // Defence is used up first: 50 against Def 30 and Hp 100 leaves Def 0 and Hp 80.
      int32_t blocked = std::min(target.Def, played.Value);
      target.Def -= blocked;
      target.Hp = std::max(target.Hp - (played.Value - blocked), 0);
      target.Dead = target.Hp == 0;
    } else if (played.Type == YearMonsterSkillType::Defence) {
      target.Def += played.Value;
    } else {
      target.Hp = std::min(target.Hp + played.Value, cfg.GetCharCfg(target.Id)->Hp);
    }
    // Value is the card's full value, even if part of it was blocked or cut off at the limit; the
    // target's new Hp and Def follow it. Defence cards are told as AddHp, too.
    told->Add(attacks ? YMStep::SubHp : YMStep::AddHp, {onMonster, played.Value, target.Hp, target.Def});
  }
};

}  // namespace

// A beaten monster is followed by another one the next day; who has lost may try again at once.
static bool BeginDuel(LocalServer& server, Player& player, const IntArrayRequest& req) {
  Duel duel(server, player, req.ValArray[0]);
  auto& game = *duel.game;
  // A restart needs a lost duel. Otherwise false leaves the stored game as it is, while the
  // monster lives or if the duel began today; a player without a game goes straight to Begin.
  if (req.ValArray[1] == OperPlayerYearMonsterInit::Restart)
    Require(game.Me && game.Me->Dead, ErrCode::YEAR_MONSTER_INIT_NOT_DEAD);
  else if (game.Me && (!game.Monster->Dead ||
                       Celebration_YearMonster::IsSameDay(DateTime::Now(), TimeManager::ToDateTime(game.InitTime))))
    return false;
  duel.Begin();
  duel.Keep();
  return true;
}
ANSWER(PLAYER_YEAR_MONTER_INIT, BeginDuel)

static auto PlayCard(LocalServer& server, Player& player, const IntArrayRequest& req) {
  Duel duel(server, player, req.ValArray[0]);
  auto& card = duel.CardAt(req.ValArray[1]);
  Require(Celebration_YearMonster::CanPlay(player, card), ErrCode::YEAR_MONSTER_PLAY_CARD_NOT_AVAILABLE);
  duel.Turn(card);
  duel.Keep();
  return duel.told;
}
ANSWER(PLAYER_YEAR_MONTER_PLAY, PlayCard)

static void BuyCard(LocalServer& server, Player& player, const IntArrayRequest& req) {
  Duel duel(server, player, req.ValArray[0]);
  auto& card = duel.CardAt(req.ValArray[1]);
  // A card that can be played already is not sold.
  Require(!Celebration_YearMonster::CanPlay(player, card));
  TakeCurrency(player, PlayerItemType::Diamond, YearMonsterManager::GetCardCfg(card.Id)->Diamond,
               Source::Cele_YearMonster);
  // Buying does not play the card; the client still has to send the play request for it.
  card.Ava = true;
  duel.Keep();
}
ANSWER(PLAYER_YEAR_MONTER_BUY_CARD, BuyCard)
