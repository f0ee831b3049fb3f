// The card duel, a seasonal event: each player fights a monster of his own with cards, which are dealt anew in each
// round.

#include "events/event_requests.h"
#include "events/year_monster.h"
#include "progression/task_data.h"
#include "protocol/err_code.h"
#include "protocol/source_operate.h"
#include "server/events.h"
#include "server/tasks.h"

using Source = DCSourceOperate;

namespace {

// One player's game, for the time of a request.
struct Duel {
  Duel(LocalServer& server, Player& player, int32_t celId)
      : server(server), player(player), cel(RequireRunningEvent(celId, CelebrationType::YearMonster)) {}

  // Starts the player's game anew, against a monster that is drawn.
  void Begin() {
    WeightRandomSelector monsters;
    for (auto& monster : cfg.Monsters) monsters.Add(monster.Rate);
    game->InitTime = LocalServer::Now();
    game->Me = MakeSide(cfg.Me);
    game->Monster = MakeSide(cfg.Monsters[monsters.SelectIndexByWeight()]);
  }

  // Refuses the request unless the player can use a card in this slot.
  YearMonsterCard& CardAt(int32_t slot) {
    Require(bool(game->Me), ErrCode::YEAR_MONSTER_PLAY_CARD_NOT_EXIST);
    Require(!game->Me->Dead, ErrCode::YEAR_MONSTER_PLAY_SELF_DEAD);
    Require(!game->Monster->Dead, ErrCode::YEAR_MONSTER_PLAY_MONSTER_DEAD);
    Require(game->Me->Cards.HasIndex(slot) && !game->Me->Cards[slot]->IsEmpty(),
            ErrCode::YEAR_MONSTER_PLAY_CARD_NOT_EXIST);
    return *game->Me->Cards[slot];
  }

  // Plays a card of the player's. In a round he plays `ActionCount` of them. Then the monster plays its first card, and
  // both are dealt new ones.
  void Turn(YearMonsterCard& card) {
    Play(kPlayer, card);
    if (game->Monster->Dead) {
      auto& prize = *RewardConfigManager::GetReward(cfg.GetCharCfg(game->Monster->Id)->RewardId);
      steps->CollectionList = GiveByPush(server, player, prize, Source::Cele_YearMonster);
      return;
    }

    int32_t playedCards = game->Me->EmptyCardCount();  // A played card leaves its slot empty.
    if (playedCards < cfg.Me.ActionCount) return;
    steps->Add(YMStep::ClearAllCards, {kPlayer});
    steps->Add(YMStep::RoundEnd, {kPlayer});
    steps->Add(YMStep::RoundStart, {kMonster});
    Play(kMonster, *game->Monster->Cards[0]);
    if (game->Me->Dead) return;
    Deal(*game->Me);
    Deal(*game->Monster);
    steps->Add(YMStep::RoundEnd, {kMonster});
    steps->Add(YMStep::RoundStart, {kPlayer});
  }

  void Save() { SaveEventState(server, player, cel, game); }

  LocalServer& server;
  Player& player;
  const CelebrationInfo& cel;
  const YearMonsterConfig& cfg = cel.Config<YearMonsterConfig>();
  Ref<PlayerYearMonsterInfo> game = EventState<PlayerYearMonsterInfo>(player, cel);
  // The steps that the client then replays.
  Ref<YearMonsterCardPlayResponse> steps = New<YearMonsterCardPlayResponse>();

 private:
  enum Side : int32_t { kPlayer, kMonster };  // as the steps name them

  // The player or the monster, with full health and the cards of the first round.
  Ref<YearMonsterCharacter> MakeSide(const YearMonsterCharConfig& settings) {
    auto side = New<YearMonsterCharacter>();
    side->Id = settings.Id;
    side->Hp = settings.Hp;
    Deal(*side);
    return side;
  }

  // Deals a new hand. The first `ActionCount` cards need no task, so that every round can be played to its end.
  void Deal(YearMonsterCharacter& side) {
    auto& settings = *cfg.GetCharCfg(side.Id);
    side.Cards.clear();
    while (side.Cards.Count() < settings.CardCount) {
      WeightRandomSelector pool;
      for (int32_t id : settings.CardPool) {
        auto& card = *YearMonsterManager::GetCardCfg(id);
        bool mustBePlayable = side.Cards.Count() < settings.ActionCount;
        pool.Add(mustBePlayable && card.TaskClassId > 0 ? 0 : card.Rate);
      }
      auto& drawn = *YearMonsterManager::GetCardCfg(settings.CardPool[pool.SelectIndexByWeight()]);
      // The card holds the number of the player's task, without which he can't play it unless he pays for it.
      auto task = std::ranges::find_if(player.Tasks, [&](auto& it) { return it->TaskClassId == drawn.TaskClassId; });
      int32_t taskId = task == player.Tasks.end() ? 0 : (*task)->TaskId;
      side.Cards.emplace_back(New<YearMonsterCard>())->Set(drawn.Id, taskId, /*isPaidFor=*/false);
    }
  }

  // An attack hits the other side, any other card helps the side that plays it. A target's defence stops as much of an
  // attack as it can.
  void Play(Side side, YearMonsterCard& card) {
    auto& played = *YearMonsterManager::GetCardCfg(card.Id);
    card.SetEmpty();
    steps->Add(YMStep::Play, {side, played.Id});
    bool attacks = played.Type < YearMonsterSkillType::Defence;  // The kinds of attacks come first.
    Side otherSide = side == kPlayer ? kMonster : kPlayer;
    Side targetSide = attacks ? otherSide : side;
    auto& target = targetSide == kMonster ? *game->Monster : *game->Me;

    if (attacks) {
      int32_t blocked = std::min(target.Def, played.Value);
      target.Def -= blocked;
      target.Hp = std::max(target.Hp - (played.Value - blocked), 0);
      target.Dead = target.Hp == 0;
    } else if (played.Type == YearMonsterSkillType::Defence) {
      target.Def += played.Value;
    } else {
      target.Hp = std::min(target.Hp + played.Value, cfg.GetCharCfg(target.Id)->Hp);
    }
    // `AddHp` also tells of a better defence.
    steps->Add(attacks ? YMStep::SubHp : YMStep::AddHp, {targetSide, played.Value, target.Hp, target.Def});
  }
};

}  // namespace

// Some cards can only be played once their task is done, or for diamonds. Against each new monster that begins anew.
static void RenewCardTasks(LocalServer& server, Player& player, const YearMonsterConfig& cfg) {
  Set<int32_t> tasks = Empty;
  for (int32_t card : cfg.Me.CardPool) tasks.Add(YearMonsterManager::GetCardCfg(card)->TaskClassId);
  server.Get<EventService>().RenewTasks(player, tasks);
  server.Get<TaskService>().SendTasks(player);
}

// Begins a new duel, or returns false if the old one goes on. A beaten monster is followed by another one only when the
// day on which its duel began is over. Whoever has lost may try again at once.
static bool BeginDuel(LocalServer& server, Player& player, const IntArrayRequest& req) {
  int32_t eventId = req.ValArray[0];
  int32_t operation = req.ValArray[1];
  Duel duel(server, player, eventId);
  auto& game = *duel.game;
  if (operation == OperPlayerYearMonsterInit::Restart) {
    Require(game.Me && game.Me->Dead, ErrCode::YEAR_MONSTER_INIT_NOT_DEAD);
  } else if (game.Me) {
    bool isOfToday = Celebration_YearMonster::IsSameDay(DateTime::Now(), TimeManager::ToDateTime(game.InitTime));
    if (!game.Monster->Dead || isOfToday) return false;
    RenewCardTasks(server, player, duel.cfg);  // The cards are dealt next, and each holds the number of its task.
  }
  duel.Begin();
  duel.Save();
  return true;
}
ANSWER(PLAYER_YEAR_MONTER_INIT, BeginDuel)

// The client replays the steps that the reply tells.
static auto PlayCard(LocalServer& server, Player& player, const IntArrayRequest& req) {
  int32_t eventId = req.ValArray[0];
  int32_t slot = req.ValArray[1];
  Duel duel(server, player, eventId);
  auto& card = duel.CardAt(slot);
  Require(Celebration_YearMonster::CanPlay(player, card), ErrCode::YEAR_MONSTER_PLAY_CARD_NOT_AVAILABLE);
  duel.Turn(card);
  duel.Save();
  return duel.steps;
}
ANSWER(PLAYER_YEAR_MONTER_PLAY, PlayCard)

// Pays for a card that can't be played yet because its task isn't done.
static void BuyCard(LocalServer& server, Player& player, const IntArrayRequest& req) {
  int32_t eventId = req.ValArray[0];
  int32_t slot = req.ValArray[1];
  Duel duel(server, player, eventId);
  auto& card = duel.CardAt(slot);
  Require(!Celebration_YearMonster::CanPlay(player, card));
  TakeCurrency(player, PlayerItemType::Diamond, YearMonsterManager::GetCardCfg(card.Id)->Diamond,
               Source::Cele_YearMonster);
  card.Ava = true;  // He can play it now, whatever its task says.
  duel.Save();
}
ANSWER(PLAYER_YEAR_MONTER_BUY_CARD, BuyCard)
