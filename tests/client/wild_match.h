#pragma once
// A match in which anything may happen at any time. The player steers, holds keys, and tries what he sees and what
// stands about; statuses, weapons and foes come to everybody, and links break. The same seed brings the same again.
//
//   struct Brawl : WildMatch {};
//   TEST_F(Brawl, ...) {
//     ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(kBombMatch)));
//     LiveFor(30, [&](double seconds) { … });  // called often while the client hears of all that happens

#include <regex>

#include "core/random_utils.h"
#include "core/time_manager.h"
#include "engine/input.h"
#include "game_server/fixture.h"
#include "game_server/ids.h"
#include "server/game/cast.h"
#include "server/game/fighter.h"
#include "server/game/weapon_body.h"

class WildMatch : public GameServerTest {
 protected:
  size_t Below(size_t count) { return myChance() % count; }
  auto OneOf(const auto& choices) { return choices[Below(std::size(choices))]; }

  // The client has the match, and hears of all that happens there.
  bool IsInTouch() {
    auto* match = games.MatchOf(Me().Id);
    if (!match || !MyGame::Instance() || !MeManager::MainGame()) return false;
    return MainGame().Id == match->game->Id && MainGame().Applyed && !MainGame().End && match->SeatOf(Me().Id)->link &&
           ConnectManager::Instance()->GameStatus == GameConnectStatus::Success;
  }

  void LiveFor(double seconds, const std::function<void(double seconds)>& look = {}) {
    for (int frame = 0; frame * kFrameMs < seconds * 1000; ++frame) {
      auto* match = games.MatchOf(Me().Id);
      if (!match || match->phase != sim::Match::Phase::Playing) break;
      if (frame % 5 == 0 && Hero()) PlayOn();
      if (frame % 20 == 0) Happens(*match);
      Step();
      // Both sides share one clock here, which each late reply of the server would put back.
      TimeManager::HandleServerTime(DateTime::Now().TotalMilliseconds(), /*forceReset=*/true);
      if (frame % 8 == 0 && look && IsInTouch()) look(frame * kFrameMs / 1000.0);
    }
    LetGo();
  }

  // The player steers, holds keys and lets go of them, and touches what he sees once or twice.
  void PlayOn() {
    using enum KeyCode;
    if (myVisit.stepsLeft > 0) return TryWhatIsHere();
    switch (Below(14)) {
      case 0:
      case 1:
      case 2:
        return Steer(Quaternion::Euler(0, static_cast<float>(Below(360)), 0) * Vector3{0, 0, 1});
      case 3:
        return Steer({});
      case 4:
      case 5:
      case 6:
        return Input::SetKeyHeld(K, Below(2));
      case 7:
      case 8:
        return Input::SetKeyHeld(OneOf(std::array{J, U, O, H, I}), Below(2));
      case 9:
        if (auto buttons = ReachedButtons(); !buttons.empty()) Touch(*OneOf(buttons), /*taps=*/1 + Below(2));
        return Input::Release(kFinger);
      default:
        return;
    }
  }
  void LetGo() {
    using enum KeyCode;
    for (auto key : {K, J, U, O, H, I}) Input::SetKeyHeld(key, false);
    Input::Release(kFinger);
    Steer({});
  }

  // What others, and the things of the map, may do to anybody at any time.
  void Happens(sim::Match& match) {
    static constexpr int32_t kStatuses[] = {101, 102, 103, 104, 105, 111, 112, 113, 114, 115, 116, 121,
                                            122, 123, 131, 141, 151, 161, 162, 163, 181, 183, 185, 186,
                                            189, 190, 193, 194, 195, 196, 199, 200, 203, 204, 208};
    auto& fighter = Below(3) ? *OneOf(match.fighters) : MyFighter();
    auto& other = *OneOf(match.fighters);
    if (!fighter.Alive() || !fighter.seat) return;
    switch (Below(11)) {
      case 0:
      case 1:
      case 2:
      case 3: {
        int32_t status = OneOf(kStatuses);
        LogUtils::Info("#{} gets the status {}", fighter.Id(), status);
        fighter.ApplyAction(status, other, other.Pos());
        return;
      }
      case 4: {
        auto& weapons = match.game->WeaponLimitList;
        int32_t weapon = weapons.empty() ? kBall : OneOf(weapons);
        if (weapon == kBall) return;  // The match has its own.
        LogUtils::Info("#{} gets the weapon {}", fighter.Id(), weapon);
        return fighter.ReceiveGear(weapon);
      }
      case 5:
        if (fighter.CanBeMoved()) PutTo(fighter, other.Pos() + Vector3{1, 0, 0});
        return;
      case 6: {
        auto* foe = fighter.NearestFoe(2);
        if (foe && fighter.Can(MyActionType::CatchCharacter)) fighter.CatchByHand(*foe);
        return;
      }
      case 7:
        return fighter.FillAnger();
      case 8:
        if (Below(10) != 0) return;
        LogUtils::Info("the link breaks");
        return server.DropGameConnections();
      case 9:
      case 10:
        return GoToSomething(fighter);
    }
  }

 private:
  static constexpr int kFinger = 2;

  static std::vector<Node*> ReachedButtons() {
    static const std::regex leadsAway("Setting|Exit|Leave|Lobby|Report|Chat|Voice|Record|Live");
    std::vector<Node*> reached;
    for (auto* root : World::Roots()) {
      for (auto* button : root->GetAll<Selectable>())
        if (button->IsInteractable() && IsTouchable(*button->node) && !std::regex_search(button->node->name, leadsAway))
          reached.push_back(button->node);
    }
    return reached;
  }
  void Touch(const Node& button, size_t taps) {
    LogUtils::Info("touches {}", button.name);
    Vector2 place = CenterOf(button);
    for (; taps > 0; --taps) {
      Input::Release(kFinger);
      Input::Press(place, kFinger);
    }
  }

  // Puts the fighter to the nearest ground. If he walked on, the next step would take him back to his way, and so would
  // a push on a client that joins now.
  static void PutTo(sim::Fighter& fighter, Vector3 place) {
    fighter.StopAtOnce();
    fighter.EndAction(MyActionType::Knockback);
    fighter.Place(fighter.match.ground.Nearest(place));
    fighter.AnnouncePose();
  }

  // ---- what stands about: places for a bomb, vehicles, counters, levers, crates

  // Each kind of thing is as likely as any other, however many of it there are.
  void GoToSomething(sim::Fighter& fighter) {
    std::map<int32_t, std::vector<sim::Body*>> things;  // by class id
    for (auto* body : fighter.match.All<sim::Body>()) {
      auto* other = dynamic_cast<sim::Fighter*>(body);
      bool isHero = other && other->seat;
      bool isWeapon = dynamic_cast<sim::WeaponBody*>(body) != nullptr;  // Those are found by chance.
      if (!isHero && !isWeapon && !dynamic_cast<sim::Cast*>(body)) things[body->ClassId()].push_back(body);
    }
    if (things.empty() || !fighter.CanBeMoved()) return;
    auto& [classId, bodies] = *std::next(things.begin(), static_cast<ptrdiff_t>(Below(things.size())));
    auto* thing = OneOf(bodies);
    LogUtils::Info("#{} goes to #{} of the class {}", fighter.Id(), thing->Id(), classId);
    PutTo(fighter, thing->Pos());

    if (&fighter == &MyFighter()) {
      LetGo();
      myVisit = {.stepsLeft = 36, .isPatient = Below(2) == 0, .usualButtons = ReachedButtons()};
    } else if (auto* mount = dynamic_cast<sim::Fighter*>(thing)) {
      fighter.Ride(*mount, /*seatIndex=*/-1);
    }
  }

  // The player stands still and tries the buttons that the thing brings. Some have to be held for a while.
  void TryWhatIsHere() {
    int stepsForEach = myVisit.isPatient ? 17 : 4;
    --myVisit.stepsLeft;
    if (myVisit.stepsLeft == 0) return LetGo();
    if (myVisit.stepsLeft % stepsForEach != 0) return;
    auto buttons = ReachedButtons();
    std::erase_if(buttons, [&](auto* button) { return std::ranges::count(myVisit.usualButtons, button) > 0; });
    if (!buttons.empty()) Touch(*OneOf(buttons), /*taps=*/1);
  }

  struct Visit {
    int stepsLeft = 0;  // a sixth of a second each
    bool isPatient = false;
    std::vector<Node*> usualButtons;  // only to be compared, as they may be gone
  };
  Visit myVisit;  // the player's to a thing of the map
  std::mt19937 myChance{static_cast<uint32_t>(RandomUtils::Below(INT32_MAX))};
};
