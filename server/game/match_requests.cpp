// Answers what players ask for during a match, whatever its mode: to move, strike, throw, pick up, buy and wave. What
// only one mode knows is answered beside that mode's rules. An answer of type int32_t is an error code, or 0 when the
// request has been done. COMMAND names the request that a function answers. A `Fighter&` is whom the player's buttons
// steer now, an `OwnHero` always his hero.

#include "collection/collection_manager.h"
#include "model/game_entity_manager.h"
#include "model/item_entities.h"
#include "model/object_actions.h"
#include "model/weapon_entities.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "server/game/cast.h"
#include "server/game/command.h"
#include "server/game/content_ids.h"
#include "server/game/match_shop.h"
#include "server/game/pickup.h"
#include "server/game/scenery.h"
#include "server/game/weapon_body.h"
#include "sprays/records.h"

namespace sim {

using Type = MyActionType;

static Match& MatchOf(LocalServer& server, const Call& call) {
  auto& games = server.Get<GameService>();
  auto* match = games.MatchOf(call.playerId);
  if (!match) match = games.WatchedBy(call.playerId);
  Require(match, ErrCode::PLAYER_NOT_IN_GAME);
  return *match;
}

Command::Command(LocalServer& server, Call& call)
    : call(call), match(MatchOf(server, call)), seat(*match.SeatOf(call.playerId)) {}

Fighter& Command::RequireHero() {
  Require(match.phase != Match::Phase::Over, ErrCode::GAME_END);
  Require(seat.fighter && seat.fighter->Alive(), ErrCode::CHARACTER_NOT_EXIST);
  seat.fighter->NoteOperation();  // The player isn't idle.
  return *seat.fighter;
}

// Clients could send anything. These refuse what is no number or lies far off the map. Of a rotation they keep only
// where it points on the ground.
Quaternion RequireFinite(Quaternion rot) {
  Require(rot.IsFinite());
  return Facing(Ahead(rot.Normalized()));
}

Vector3 RequireFinite(Vector3 pos) {
  constexpr float kFarthest = 10'000;  // metres
  Require(pos.IsFinite() && pos.Length() < kFarthest);
  return pos;
}

// ---- the way in, and the choice of heroes

// The player's client has loaded the match, and can show the choice of heroes.
static void Ready(Match& match, Seat& seat) { match.StartChoiceTimer(seat); }
COMMAND(GAME_CLIENT_READY, Ready)

// The player opens the choice of heroes, maybe to change the one that he has. In some games the start ends that.
static void StartChoice(Match& match, Seat& seat) {
  Require(!seat.isSpectator, ErrCode::GAME_PLAYER_NOT_EXIST);
  Require(!match.game->Started || !match.info.ChangeCharactorOnlyOnce, ErrCode::GAME_CHANGE_CHARACTER_WHEN_STARTED);
  seat.player->SelectingCharacter = true;
  match.Announce(MsgType::GAME_CHANGE_CHARACTER_START, seat.Id());
}
COMMAND(GAME_CHANGE_CHARACTER_START, StartChoice)

static int32_t Choose(Match& match, Seat& seat, const IntArrayRequest& req) {
  if (req.ValArray.size() != 2) return ErrCode::REQUEST_ERROR;
  int32_t heroOrSkinOrCardId = req.ValArray[0];
  int32_t slot = req.ValArray[1];
  return match.ChooseHero(seat, heroOrSkinOrCardId, slot);
}
COMMAND(GAME_CHANGE_CHARACTER, Choose)

static int32_t EndChoice(Match& match, Seat& seat, const BoolRequest& req) {
  bool confirms = req.Val;
  if (confirms) return match.ConfirmChoice(seat);
  match.CancelNewChoice(seat);
  return 0;
}
COMMAND(GAME_CHANGE_CHARACTER_END, EndChoice)

// ---- the stick

COMMAND(GAME_MOVE, &Fighter::Walk)
COMMAND(GAME_STOP, &Fighter::Stop)

static int32_t Turn(Fighter& fighter, const TurnRequest& req) { return fighter.Mover().Turn(req.Dir); }
COMMAND(GAME_TURN, Turn)

static void StopTurn(Fighter& fighter) { fighter.Mover().StopTurn(); }
COMMAND(GAME_STOP_TURN, StopTurn)

static int32_t Ride(Fighter& fighter, const IntArrayRequest& req) {
  Require(req.ValArray.size() == 2);
  return fighter.Tap([&fighter, mountId = req.ValArray[0], seatIndex = req.ValArray[1]]() -> int32_t {
    constexpr float kReach = 3;  // metres
    auto* mount = dynamic_cast<Fighter*>(fighter.match.Find(mountId));
    if (!mount || Distance(mount->Pos(), fighter.Pos()) >= kReach) return ErrCode::OUT_OF_RANGE;
    return fighter.Ride(*mount, seatIndex);
  });
}
COMMAND(GAME_RIDE, Ride)

static void Dismount(Fighter& fighter) {
  Require(!fighter.mount || fighter.mount->info.RideInfo.CanDrop, ErrCode::CAN_NOT_OPERATE);
  fighter.EndAction(Type::Ride, fighter.EndInfoHere());
}
COMMAND(GAME_RIDE_END, Dismount)

// The mounts that the player can get on now.
static auto NearMounts(Seat& seat) {
  return Filled<GameIntArrayResponse>([&](auto& rep) {
    if (seat.fighter) rep.Val = seat.fighter->nearMounts;
  });
}
COMMAND(GAME_UPDATE_CAN_RIDE, NearMounts)

// ---- the buttons

// Where a button was let go. Its player has aimed himself if he has dragged it; after a tap the server may help him.
// `claimed` is where his client shows the fighter.
static Aim AimOf(Fighter& fighter, Vector3 claimed, Quaternion rot, bool dragged) {
  fighter.AcceptPosition(claimed);
  return {.rot = RequireFinite(rot), .exact = dragged};
}

// For buttons that aim at a place, not only in a direction. The server doesn't correct the aim of who has dragged one.
static Aim AimOf(Fighter& fighter, Vector3 claimed, Vector3 target, bool dragged) {
  fighter.AcceptPosition(claimed);
  Vector3 dir = Towards(fighter.Pos(), RequireFinite(target));
  return {.rot = dir == Vector3() ? fighter.Rot() : Facing(dir), .exact = dragged, .target = target};
}

static int32_t AttackDown(Fighter& fighter, const AttackBtnRequest& req) {
  return fighter.PressAttack(AimOf(fighter, req.Pos, req.Rot, req.Drag));
}
COMMAND(GAME_BTN_ATTACK_DOWN, AttackDown)

static int32_t AttackUp(Fighter& fighter, const AttackBtnRequest& req) {
  return fighter.ReleaseAttack(AimOf(fighter, req.Pos, req.Rot, req.Drag), req.Canceled);
}
COMMAND(GAME_BTN_ATTACK_UP, AttackUp)

static int32_t AttackAimUp(Fighter& fighter, const AttackBtnAimRequest& req) {
  return fighter.ReleaseAttack(AimOf(fighter, req.Pos, req.TargetPos, req.IsDrag), req.Canceled);
}
COMMAND(GAME_BTN_ATTACK_AIM_UP, AttackAimUp)

static int32_t AimedShot(Fighter& fighter, const AimAttackBtnRequest& req) {
  return fighter.AimedShot(AimOf(fighter, req.Pos, req.TargetPos, /*dragged=*/true));
}
COMMAND(GAME_BTN_AIM_ATTACK_UP, AimedShot)

COMMAND(GAME_BTN_AIM_EXIT, &Fighter::StopAiming)

// Some skills begin when their button is pressed, the others when it is let go.
static bool CastsOnPress(const Fighter& fighter, int32_t slot) {
  return fighter.SkillIn(slot) > 0 && SkillOf(fighter.SkillIn(slot)).IsSkillDown;
}

static int32_t TapSkill(Fighter& fighter, int32_t slot, const Aim& aim) {
  return fighter.Tap([=, &fighter] { return fighter.UseSkill(slot, aim); });
}

static int32_t SkillDown(Fighter& fighter, const SkillBtnRequest& req) {
  if (!CastsOnPress(fighter, req.SkillIndex)) return 0;
  return TapSkill(fighter, req.SkillIndex, AimOf(fighter, req.Pos, req.Rot, req.Drag));
}
COMMAND(GAME_BTN_SKILL_DOWN, SkillDown)

// The button of this slot was let go. If it has steered a skill that is running, the others are told that this
// is over. The skill itself goes on, and there is nothing more to do: returns true.
static bool EndSteering(Fighter& fighter, int32_t slot) {
  for (auto* cast : fighter.match.All<Cast>()) {
    if (!cast->IsAimedBy(fighter) || cast->ClassId() != fighter.SkillIn(slot)) continue;
    fighter.match.Announce<AimUpMsg>(MsgType::GAME_SKILL_AIM_UP, [&](auto& msg) { msg.SkillId = cast->Id(); });
    return true;
  }
  return false;
}

static int32_t SkillUp(Fighter& fighter, const SkillBtnRequest& req) {
  if (EndSteering(fighter, req.SkillIndex) || CastsOnPress(fighter, req.SkillIndex)) return 0;
  if (req.Canceled) return ErrCode::SKILL_CANCELED;
  return TapSkill(fighter, req.SkillIndex, AimOf(fighter, req.Pos, req.Rot, req.Drag));
}
COMMAND(GAME_BTN_SKILL_UP, SkillUp)

static int32_t SkillAimUp(Fighter& fighter, const SkillBtnAimRequest& req) {
  if (EndSteering(fighter, req.SkillIndex) || CastsOnPress(fighter, req.SkillIndex)) return 0;
  if (req.Cancel) return ErrCode::SKILL_CANCELED;
  return TapSkill(fighter, req.SkillIndex, AimOf(fighter, req.Pos, req.TargetPos, req.IsDrag));
}
COMMAND(GAME_BTN_SKILL_AIM_UP, SkillAimUp)

static void AimSkill(Fighter& fighter, const AimRequest& req) {
  auto* cast = dynamic_cast<Cast*>(fighter.match.Find(req.SkillId));  // the id of this one cast, not its class id
  Require(cast && cast->IsAimedBy(fighter), ErrCode::ACTION_DISCARD);
  cast->Steer(RequireFinite(req.TargetPos));
}
COMMAND(GAME_SKILL_AIM, AimSkill)

// Only scripts of a client ask for this.
static void EndSkill(Fighter& fighter, const ActionEndRequest& req) {
  auto* action = fighter.FindAction(req.ActionCookie);
  Require(action && action->record.As<SkillActionEntity>(), ErrCode::ACTION_DISCARD);
  fighter.EndAction(req.ActionCookie, req.IsBreak);
}
COMMAND(GAME_END_SKILL, EndSkill)

static void ThrowDown(Fighter& fighter) { fighter.throwPressTime = fighter.match.Now(); }
COMMAND(GAME_BTN_THROW_DOWN, ThrowDown)

// His player has tapped "switch" a while ago, and may not have seen yet that it is done.
static bool HasJustSwitched(const Fighter& fighter) {
  constexpr float kTimeToNotice = 0.4f;  // seconds
  return fighter.match.SecondsSince(fighter.lateSwitchTime) < kTimeToNotice;
}

static int32_t ThrowUp(Fighter& fighter, const AttackBtnRequest& req) {
  // Clients that pick up weapons by themselves send this without a press.
  auto pressTime = std::exchange(fighter.throwPressTime, std::nullopt);
  if (fighter.Doing(Type::Aim)) {  // While he aims, this button ends that.
    fighter.StopAiming();
    return 0;
  }
  if (req.Canceled) return ErrCode::SKILL_CANCELED;
  // Whoever taps several times to pick up something, or to end his aiming, must not throw his weapon away at once. A
  // drag is an aim.
  if (fighter.HasJustPickedUpOrStoppedAiming() && !req.Drag) return ErrCode::ACTION_DISCARD;
  // A client that picks up by itself hasn't seen yet that his hands are full again.
  if (!pressTime && HasJustSwitched(fighter)) return ErrCode::ACTION_DISCARD;
  // The hero has thrown a foe meanwhile, whom he had held for long enough. His weapon must not fly after that one.
  if (pressTime && fighter.HasLetGoSince(*pressTime)) return ErrCode::ACTION_DISCARD;

  Aim aim = AimOf(fighter, req.Pos, req.Rot, req.Drag);
  // After a throw nothing waits: a double tap mustn't pick up something, or throw the next weapon.
  if (!pressTime || fighter.Doing(Type::Throw)) return fighter.ThrowOrPickUp(aim);
  return fighter.Tap([=, &fighter, held = fighter.weapon, tapTime = fighter.match.Now()] {
    if (fighter.weapon != held || fighter.HasLetGoSince(tapTime)) return 0;  // He has lost what he wanted to throw.
    return fighter.ThrowOrPickUp(aim);
  });
}
COMMAND(GAME_BTN_THROW_UP, ThrowUp)

static int32_t SwitchWeapons(Fighter& fighter) {
  // Another tap would put the weapon away again, unless he is throwing it.
  if (HasJustSwitched(fighter) && !fighter.Doing(Type::Throw)) return ErrCode::ACTION_DISCARD;
  return fighter.Tap([&fighter, tapTime = fighter.match.Now()] {
    int32_t error = fighter.SwitchWeapons();
    if (error == 0 && fighter.match.Now() > tapTime) fighter.lateSwitchTime = fighter.match.Now();
    return error;
  });
}
COMMAND(GAME_SWITCH_WEAPON, SwitchWeapons)

// ---- weapons, the bag and stores

// The thing with this id. Refuses when there is none of that kind within his reach.
template <class T>
static T& RequireNear(const Fighter& fighter, int32_t entityId) {
  constexpr float kReach = 2.5f;  // metres
  auto* thing = dynamic_cast<T*>(fighter.match.Find(entityId));
  Require(thing, ErrCode::GAME_ENTITY_NOT_EXIST);
  Require(Distance(thing->Pos(), fighter.Pos()) < kReach, ErrCode::OUT_OF_RANGE);
  return *thing;
}

// The next two are asked for by scripts of a client only: a player takes up things by walking over them or by the
// throw button.
static int32_t PickSpare(Fighter& fighter, const PickWeaponRequest& req) {
  return fighter.PickSpare(RequireNear<WeaponBody>(fighter, req.WeaponId));
}
COMMAND(GAME_PICK_SPARE_WEAPON, PickSpare)

static void PickToBag(OwnHero hero, const PickToBagRequest& req) {
  auto& fighter = hero.fighter;
  Require(fighter.Can(Type::Pick), ErrCode::ACTION_DISCARD);
  Require(req.Index >= 0, ErrCode::BAG_FULL);  // -1 says that the client has found no free cell.
  Require(RequireNear<Pickup>(fighter, req.EntityId).GiveTo(fighter, req.Index), ErrCode::BAG_FULL);
}
COMMAND(GAME_BAG_PICK, PickToBag)

// What lies in this cell of his bag. Refuses an empty one.
static Pickup& InBag(Fighter& fighter, int32_t cell) {
  auto* item = dynamic_cast<Pickup*>(fighter.match.Find(fighter.self.SelectInBag(cell)));
  Require(item, ErrCode::BAG_CELL_EMPTY);
  return *item;
}

static int32_t Use(Fighter& fighter, Pickup& item) {
  // One thing at a time, so that a double tap doesn't waste the second one.
  if (fighter.Doing(Type::TouchItem)) return ErrCode::ITEM_CANNOT_TOUCH;
  if (!fighter.Can(Type::TouchItem)) return ErrCode::ACTION_DISCARD;
  // A charm can't be used: it works as long as it lies in the bag.
  if (item.entity->Info()->EntityType == EntityType::ItemBagPassive) return ErrCode::ITEM_CANNOT_TOUCH;
  bool needsGun = bool(item.entity.As<ItemBulletEntity>());
  bool hasGun = fighter.weapon && fighter.weapon->entity.As<WeaponWithBulletEntity>();
  if (needsGun && !hasGun) return ErrCode::ITEM_CANNOT_TOUCH;
  constexpr float kUseTime = 0.3f;  // seconds
  fighter.StartAction<UseItemActionEntity>(
      [&](auto& it) {
        it.ActionType = Type::TouchItem;  // This record has no type of its own.
        it.Time = kUseTime;
        it.TargetPos = fighter.Pos() + Ahead(fighter.Rot());
        it.EffectId = Ids().UseItem;
      },
      kUseTime);
  item.Use(fighter);
  return 0;
}

static int32_t UseFromBag(OwnHero hero, const IntRequest& req) {
  auto& fighter = hero.fighter;
  int32_t cell = req.Val;
  int32_t wanted = InBag(fighter, cell).Id();
  return fighter.Tap([&fighter, wanted, cell] {
    if (fighter.self.SelectInBag(cell) != wanted) return 0;  // It has left the bag by now.
    return Use(fighter, InBag(fighter, cell));
  });
}
COMMAND(GAME_BAG_CLICK, UseFromBag)

static void DropFromBag(OwnHero hero, const IntRequest& req) {
  int32_t cell = req.Val;
  InBag(hero.fighter, cell).Drop(BehindHim(hero.fighter));
}
COMMAND(GAME_BAG_DROP, DropFromBag)

static int32_t Buy(OwnHero hero, const BuyItemRequest& req) {
  auto* shop = dynamic_cast<Shop*>(hero.fighter.match.Find(req.StoreId));
  if (!shop || !shop->entity.As<ManualStoreEntity>()) return ErrCode::STORE_NOT_EXIST;
  return shop->Sell(hero.fighter, req.GoodsId);
}
COMMAND(GAME_BUY_ITEM, Buy)

// ---- catching and falling by request. The client's own screens ask for none of these, but its scripts can

// Runs a step that starts actions of these types. The reply carries them, so the sender gets no message about them.
static void StartForReply(Seat& seat, const List<MyActionType>& types, const std::function<void()>& step) {
  seat.typesInReply = types;
  // If it fails, the list must be emptied all the same. The error is only logged, so the caller must see to the answer.
  Guard(step);
  seat.typesInReply.clear();
}

static auto CatchCharacter(Seat& seat, Fighter& fighter, const CatchCharacterRequest& req) {
  auto& other = RequireNear<Fighter>(fighter, req.CharacterId);
  Require(!fighter.match.peace && fighter.IsFoeOf(other), ErrCode::CHARACTER_CANNOT_BE_PICKED);
  Require(fighter.info.CanPickCharacter && fighter.Can(Type::CatchCharacter), ErrCode::ACTION_DISCARD);
  int32_t refusal = ErrCode::CHARACTER_CANNOT_BE_PICKED;  // stays if the step fails
  StartForReply(seat, {Type::CatchCharacter, Type::Catched}, [&] { refusal = fighter.CatchByHand(other); });
  RequireNoError(refusal);
  return Filled<CatchCharacterResponse>([&](auto& rep) {
    rep.CatchAction = fighter.Doing(Type::CatchCharacter)->record.As<CatchCharacterActionEntity>();
    rep.CatchedAction = other.Doing(Type::Catched)->record.As<CatchedActionEntity>();
  });
}
COMMAND(GAME_CATCH_CHARACTER, CatchCharacter)

// The fighter lets go of the foe in his hands, without throwing him. With empty hands there is nothing to end, here or
// on the clients.
static void DropCharacter(Fighter& fighter) {
  fighter.match.Announce<DropCharacterMsg>(MsgType::GAME_DROP_CHARACTER,
                                           [&](auto& msg) { msg.CharacterId = fighter.Id(); });
  // Clients end this action by the message above. Its end also ends that of the foe, see Fighter::Catch.
  fighter.EndSilently(Type::CatchCharacter);
}
COMMAND(GAME_DROP_CHARACTER, DropCharacter)

// For a moment the player holds out his empty hands for a weapon that flies by, which WeaponBody::Fly gives to him.
static void CatchWeapon(Fighter& fighter) {
  Require(!fighter.weapon && fighter.Can(Type::CatchWeapon), ErrCode::ACTION_DISCARD);
  fighter.StartAction(New<CatchWeaponActionEntity>(), fighter.info.CatchWeaponTime);
}
COMMAND(GAME_CATCH_WEAPON, CatchWeapon)

// A client asks to let its hero fall. It finds the fall in the reply, and the other clients are told of it. At the end
// all put him back where he fell.
static auto Fall(Seat& seat, Fighter& fighter) {
  constexpr float kLongestFall = 3;  // seconds
  Require(fighter.Can(Type::Move), ErrCode::ACTION_DISCARD);
  auto fall = Filled<FallActionEntity>([&](auto& it) {
    it.StartPos = fighter.Pos();
    it.StartRot = fighter.Rot();
  });
  StartForReply(seat, {Type::Fall},
                [&] { fighter.StartAction(fall, kLongestFall).onEnd = [&fighter](bool) { fighter.AnnouncePose(); }; });
  return Filled<ActionResponse>([&](auto& rep) { rep.Action = fall; });
}
COMMAND(GAME_FALL, Fall)

// The client tells that its hero has landed. The request's EndPos doesn't count, as he comes back to where he fell.
static auto EndFall(Fighter& fighter, const FallEndRequest& req) {
  auto* fall = fighter.FindAction(req.ActionCookie);
  Require(fall && fall->Type() == Type::Fall);
  fighter.EndAction(req.ActionCookie);
  return Filled<ActionEndResponse>([&](auto& rep) { rep.ActionCookie = req.ActionCookie; });
}
COMMAND(GAME_END_FALL, EndFall)

// ---- what is only passed on to the others

static void RequireOwned(Match& match, int32_t playerId, int32_t itemId, CollectionType type) {
  auto item = CollectionManager::GetCollectionInfo(itemId);
  bool isOwned = match.service.server->GetPlayer(playerId).ExistCollection(itemId);
  Require(item && item->CollectionType == type && isOwned, ErrCode::PLAYER_COLLECTION_NOT_OWN);
}

static Fighter& RequireFighter(Seat& seat) {
  Require(seat.fighter, ErrCode::CHARACTER_NOT_EXIST);
  return *seat.fighter;
}

// For what the player's own client shows already.
static void AnnounceToOthers(Match& match, Seat& seat, int32_t type, const Ref<GameMessageData>& msg) {
  // Announce leaves out who has no link.
  auto link = std::exchange(seat.link, nullptr);
  Guard([&] { match.Announce(type, msg); });  // If it fails, he must get his link back all the same.
  seat.link = link;
}

static void Emote(Match& match, Seat& seat, const EmotionRequest& req) {
  RequireOwned(match, seat.Id(), req.EmotionId, CollectionType::Emotion);
  auto& fighter = RequireFighter(seat);
  fighter.NoteOperation();  // The player isn't idle.
  auto msg = Filled<EmotionMsg>([&](auto& it) {
    it.CharacterId = fighter.Id();
    it.EmotionId = req.EmotionId;
  });
  AnnounceToOthers(match, seat, MsgType::GAME_EMOTION, msg);
}
COMMAND(GAME_EMOTION, Emote)

static void Gesture(OwnHero hero, const ExtraAnimationRequest& req) {
  auto& fighter = hero.fighter;
  Require(fighter.Can(Type::Dance), ErrCode::ACTION_DISCARD);
  RequireOwned(fighter.match, fighter.PlayerId(), req.AnimationId, CollectionType::ExtraAnimation);
  // The player gets this, too: his client shows a gesture only when the server has allowed it, but emotes and sprays at
  // once.
  fighter.match.Announce<ExtraAnimationMsg>(MsgType::GAME_EXTRA_ANIMATION, [&](auto& msg) {
    msg.CharacterId = fighter.Id();
    msg.AnimationId = req.AnimationId;
  });
}
COMMAND(GAME_EXTRA_ANIMATION, Gesture)

static void Shout(Match& match, Seat& seat, const VoiceMsgRequest& req) {
  auto& fighter = RequireFighter(seat);
  fighter.NoteOperation();  // The player isn't idle.
  auto msg = Filled<GameVoiceMsg>([&](auto& it) {
    it.CharacterId = fighter.Id();
    it.MsgType = req.MsgType;
  });
  for (auto& other : match.seats)
    if (other.Faction() == seat.Faction()) match.SendTo(&other, MsgType::GAME_VOICE_MSG, msg);
  // In some modes the robots of his side do what he asks for. They ignore a number that stands for no message.
  if (match.phase == Match::Phase::Playing) match.mode->VoiceMessageSent(fighter, VoiceMsgType(req.MsgType));
}
COMMAND(GAME_VOICE_MSG, Shout)

// Also for who lies on the ground, as his own client has shown his spray already.
static void Spray(Match& match, Seat& seat, const SprayRequest& req) {
  auto& fighter = RequireFighter(seat);
  fighter.NoteOperation();  // The player isn't idle.
  auto image = match.service.server->GetPlayer(seat.Id()).GetImageInfo(req.SprayName);
  Require(image && image->ImageType == ImageType::Spray && image->State == ImageState::Pass,
          ErrCode::PLAYER_SPRAY_NOT_PASS);
  auto msg = Filled<SprayMsg>([&](auto& it) {
    it.CharacterId = fighter.Id();
    it.SprayName = req.SprayName;
  });
  AnnounceToOthers(match, seat, MsgType::GAME_SPRAY, msg);
}
COMMAND(GAME_SPRAY, Spray)

// Where a player puts down a toy: as far as the skill of its aim reaches. One without such a skill stands at his feet.
static Vector3 ToyPlace(const Fighter& fighter, int32_t aimSkill, Vector3 target) {
  Vector3 toTarget = Flat(RequireFinite(target) - fighter.Pos());
  float reach = aimSkill > 0 ? SkillOf(aimSkill).MaxAimDist : 0;
  return fighter.match.ground.Nearest(fighter.Pos() + toTarget.Normalized() * std::min(toTarget.Length(), reach));
}

static void AnnounceToy(const Fighter& fighter, int32_t toyId, const Body& body) {
  fighter.match.Announce<UseGameToyMsg>(MsgType::GAME_TOY, [&](auto& msg) {
    msg.PlayerId = fighter.PlayerId();
    msg.ToyId = toyId;
    msg.EntityId = body.Id();
  });
}

static void PlaceToy(OwnHero hero, const UseGameToyRequest& req) {
  auto& fighter = hero.fighter;
  auto& match = fighter.match;
  // Some toys are weapons, which anybody can take up.
  auto toy = GameEntityManager::GetInfo<GameToyInfo>(req.ToyId);
  auto weapon = GameEntityManager::GetInfo<WeaponInfo>(req.ToyId);
  Require(toy || (weapon && weapon->ToyInfo), ErrCode::GAME_TOY_LIMIT_GAME);
  Require(match.service.server->GetPlayer(fighter.PlayerId()).ExistCollection(req.ToyId),
          ErrCode::PLAYER_COLLECTION_NOT_OWN);

  auto& recorder = *match.game->GameToyRecorder;
  if (weapon) {  // He can have only so many of these on the map. Any other toy has a cool-down.
    RequireNoError(recorder.CanUseToy(fighter.PlayerId(), req.ToyId));
    // Clients let it hop from him to where it lies when they hear of it.
    Vector3 place = ToyPlace(fighter, weapon->ToyInfo->SkillId, req.TargetPos);
    auto& arm = match.Add<WeaponBody>(req.ToyId, place, fighter.Rot());
    arm.Hop(fighter, place);
    recorder.UseToy(fighter.PlayerId(), req.ToyId, arm.Id());
    return AnnounceToy(fighter, req.ToyId, arm);
  }

  auto& uses = recorder.UseGameToyDict[fighter.PlayerId()];
  auto* lastUse = uses.Find(req.ToyId);
  Require(!lastUse || match.SecondsSince(*lastUse) >= toy->CD, ErrCode::GAME_TOY_IN_CD);
  uses[req.ToyId] = match.Now();
  AnnounceToy(fighter, req.ToyId, match.Add<Toy>(req.ToyId, ToyPlace(fighter, toy->SkillId, req.TargetPos), fighter));
}
COMMAND(GAME_TOY, PlaceToy)

static void EndIndicate(Match& match, Seat& seat) { match.EndMarks(seat); }
COMMAND(GAME_SKILL_INDICATE_END, EndIndicate)

// All see where he aims, but while he hides only his own side does.
static void Indicate(Seat& seat, Fighter& fighter, const SkillIndicateRequest& req) {
  auto& match = fighter.match;
  // Marks of a character that he steered before, such as a helper, end now.
  if (seat.aimingCharacterId != fighter.Id()) match.EndMarks(seat);
  seat.aimingCharacterId = fighter.Id();
  auto mark = Filled<SkillIndicateMsg>([&](auto& msg) {
    msg.CharacterId = fighter.Id();
    msg.SkillId = req.SkillId;
    msg.IndicateId = req.IndicateId;
    msg.TargetPos = RequireFinite(req.TargetPos);
    msg.TargetRot = RequireFinite(req.TargetRot);
  });

  bool wasShown = fighter.showsAim;
  fighter.showsAim = !fighter.Hidden();
  if (fighter.showsAim) return match.Announce(MsgType::GAME_SKILL_INDICATE, mark);
  if (wasShown) match.Announce(MsgType::GAME_SKILL_INDICATE_END, fighter.Id());
  for (auto& other : match.seats)
    if (other.Faction() == fighter.Faction()) match.SendTo(&other, MsgType::GAME_SKILL_INDICATE, mark);
}
COMMAND(GAME_SKILL_INDICATE, Indicate)

// ---- watching others

// The heroes that somebody may watch; there may be none. Players watch their own side while it lasts, and their rivals
// after that. A side whose heroes will all be back still lasts: meanwhile its players' views stay where they are.
static std::vector<int32_t> WatchableHeroes(const Match& match, int32_t faction) {
  std::vector<int32_t> ownSide;
  std::vector<int32_t> all;
  for (auto* fighter : match.fighters) {
    if (!fighter->seat || !fighter->Alive()) continue;
    all.push_back(fighter->Id());
    if (fighter->Faction() == faction) ownSide.push_back(fighter->Id());
  }
  return ownSide.empty() && match.mode->DeathIsFinal() ? all : ownSide;
}

static auto Observe(Match& match, Seat& seat, const IntArrayRequest& req) {
  Require(!req.ValArray.empty());
  enum Target { Self, NextHero, HeroOfPlayer };
  int32_t target = req.ValArray[0];
  auto ids = WatchableHeroes(match, seat.Faction());
  if (target == Self) {
    seat.observedCharacterId = 0;
  } else if (target == NextHero) {
    Require(!ids.empty(), ErrCode::CHARACTER_NOT_EXIST);
    // The ids ascend, as the match lists its fighters in the order in which they came.
    auto next = std::ranges::upper_bound(ids, seat.observedCharacterId);
    seat.observedCharacterId = next == ids.end() ? ids[0] : *next;
  } else {
    auto* wanted = target == HeroOfPlayer && req.ValArray.size() == 2 ? match.SeatOf(req.ValArray[1]) : nullptr;
    bool canWatch = wanted && wanted->fighter && std::ranges::count(ids, wanted->fighter->Id()) > 0;
    Require(canWatch, ErrCode::CHARACTER_NOT_EXIST);
    seat.observedCharacterId = wanted->fighter->Id();
  }

  match.Announce(MsgType::GAME_SWITCH_OBSERVE, seat.ObservedCharacterMsg());
  return WithValue<IntGameResponse>(seat.observedCharacterId);
}
COMMAND(GAME_OBSERVE_PLAYER, Observe)

// ---- requests that clients send, but that change nothing here

COMMAND(GAME_PING_RECORD, DoNothing)
COMMAND(GAME_SECONDARY_MOVE, DoNothing)
COMMAND(GAME_SECONDARY_MOVE_END, DoNothing)
COMMAND(GAME_BTN_AIM_ATTACK_DOWN, DoNothing)

}  // namespace sim
