// The modes in which a fresh hero steps in for each one who falls, until a side has nobody left: Tag Duel (SoloInTurn),
// where each player brings several heroes, and Guild Relay (GuildInTurn), where each side is a queue of players. The
// header of their base class, mode.h, tells when each method is called.

#include "model/game_modes.h"
#include "server/game/mode.h"

namespace sim {
namespace {

class InTurn : public Mode {
 public:
  using Mode::Mode;

  void FighterDied(Fighter& dead, Fighter* killer) override {
    if (!dead.seat) return Mode::FighterDied(dead, killer);  // It was a helper. Only heroes have a seat.
    if (killer && killer->seat && killer->IsFoeOf(dead)) Award(*killer, 1);  // the player's own score
    AddScore(/*faction=*/1 - dead.Faction(), 1);  // the score of the other side, whoever has felled him
    ++myReplacementsDue[dead.Faction()];
    // The next hero comes in the fallen one's place, after a count-down that clients show. A side without one, and with
    // nobody left in the match, has lost. With 0 seconds this still waits until the blow that has felled him is over:
    // it may hit others, too, and the end of the match would spare them.
    match.After(HasNext(*dead.seat) ? float{kSecondsToEnter} : 0, [this, &seat = *dead.seat] {
      --myReplacementsDue[seat.Faction()];
      auto* next = Replace(seat);
      bool isSideLeft = next || Survivors(seat.Faction()) + myReplacementsDue[seat.Faction()] > 0;
      // In spite of its name, AppearInvisible is the time in seconds for which nobody can hurt him.
      if (next) next->AddStatus(MyActionType::Invincible, match.info.AppearInvisible);
      if (!isSideLeft) match.Finish(1 - seat.Faction());
    });
  }

 private:
  // false: nobody comes after him, and his side needn't wait.
  virtual bool HasNext(const Seat& fallen) const = 0;
  virtual Fighter* Replace(Seat& fallen) = 0;  // Brings on the next hero. Null when there is none left.
  Map<int32_t, int32_t> myReplacementsDue;     // how many fallen ones still lie there, by faction
};

class SoloInTurn : public ModeOf<GameSoloInTurn, GameInfoSoloInTurn, InTurn> {
 public:
  using ModeOf::ModeOf;
  int32_t HeroCount() const override { return info.PlayerCharacterCount; }

 private:
  // The heroes come in the order of the line-up, so the number of the fallen is the index of the next one.
  // DieCount includes the hero who has just fallen.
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

  void LineUp() override {
    for (int32_t faction : {0, 1})
      for (int32_t i = 0; i < info.PlayerCountInFight; ++i) EnterNext(faction);
  }

 private:
  bool HasNext(const Seat& fallen) const override { return NextOf(fallen.Faction()) != nullptr; }
  Fighter* Replace(Seat& fallen) override {
    auto* next = EnterNext(fallen.Faction());
    if (next) match.ShowTitle(*next->seat);  // Those who fight first have shown theirs at the start.
    return next;
  }

  // The players of a side come in the order of their seats, as the clients show the queue.
  // Null when all of them have had their turn.
  Seat* NextOf(int32_t faction) const {
    Seat* next = nullptr;
    for (auto& seat : match.seats) {
      if (seat.Faction() != faction || seat.fighter) continue;  // Who has a fighter has had his turn.
      if (!next || seat.indexInFaction < next->indexInFaction) next = &seat;
    }
    return next;
  }
  Fighter* EnterNext(int32_t faction) {
    auto* next = NextOf(faction);
    return next ? &match.SpawnHero(*next) : nullptr;
  }
};
MODE(GuildInTurn)

}  // namespace
}  // namespace sim
