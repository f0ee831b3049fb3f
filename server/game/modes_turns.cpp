// The modes in which the next one steps in for who has fallen, until a side has nobody left.

#include "model/game_modes.h"
#include "server/game/mode.h"

namespace sim {
namespace {

class InTurn : public Mode {
 public:
  using Mode::Mode;

  void FighterDied(Fighter& dead, Fighter* killer) override {
    constexpr float kPause = 3;
    if (!dead.seat) return Mode::FighterDied(dead, killer);
    if (killer && killer->seat) Award(*killer, 1);
    AddScore(1 - dead.Faction(), 1);
    ++myComing[dead.Faction()];
    match.After(HasNext(*dead.seat) ? kPause : 0, [this, &seat = *dead.seat] {
      --myComing[seat.Faction()];
      if (auto* next = Replace(seat))
        next->AddStatus(MyActionType::Invincible, match.info.AppearInvisible);
      else if (Survivors(seat.Faction()) + myComing[seat.Faction()] == 0)
        match.Finish(1 - seat.Faction());
    });
  }

 private:
  virtual bool HasNext(const Seat&) const { return true; }  // if not, nobody is waited for
  virtual Fighter* Replace(Seat& fallen) = 0;               // none when there is nobody left
  Map<int32_t, int32_t> myComing;                           // by faction
};

class SoloInTurn : public ModeOf<GameSoloInTurn, GameInfoSoloInTurn, InTurn> {
 public:
  using ModeOf::ModeOf;
  int32_t HeroCount() const override { return info.PlayerCharacterCount; }

 private:
  bool HasNext(const Seat& seat) const override { return seat.lineUp.HasIndex(seat.data->DieCount); }
  Fighter* Replace(Seat& seat) override {
    auto turn = static_cast<size_t>(seat.data->DieCount);
    return HasNext(seat) ? &match.SpawnHero(seat, seat.lineUp[turn], StartOf(seat)) : nullptr;
  }
};
MODE(SoloInTurn)

class GuildInTurn : public ModeOf<GameGuildInTurn, GameInfoGuildInTurn, InTurn> {
 public:
  using ModeOf::ModeOf;

  void SpawnFighters() override {
    for (int32_t faction : {0, 1})
      for (int32_t i = 0; i < info.PlayerCountInFight; ++i) EnterNext(faction);
  }

 private:
  Fighter* Replace(Seat& fallen) override { return EnterNext(fallen.Faction()); }

  // By their places, as the clients show the queue.
  Fighter* EnterNext(int32_t faction) {
    Seat* next = nullptr;
    for (auto& seat : match.seats)
      if (seat.Faction() == faction && !seat.fighter && (!next || seat.indexInFaction < next->indexInFaction))
        next = &seat;
    return next ? &match.SpawnHero(*next) : nullptr;
  }
};
MODE(GuildInTurn)

}  // namespace
}  // namespace sim
