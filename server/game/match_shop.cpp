#include "server/game/match_shop.h"

#include "model/game_entity_manager.h"
#include "model/item_info.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "server/game/pickup.h"
#include "server/game/scenery.h"
#include "server/game/weapon_body.h"

namespace sim {

Shop::Shop(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : BodyOf(match, classId, pos, rot) {
  if (auto counter = entity.As<ManualStoreEntity>()) {
    counter->Enable = true;
    counter->ProductDict = counter->ManualStoreInfo()->ProductDict;
    // The base class works each price out. The counter's own GetPrice reads it from here.
    for (int32_t goods : info.EntityIdList) counter->PriceDict[goods] = counter->StoreEntity::GetPrice(goods);
  } else {
    if (auto* opposite = OppositePad()) myDeliveries = opposite->myDeliveries;
    TakeDelivery();
  }
}

// The sides of a map begin at opposite ends, and its middle is at 0. So what one side has at (x, z), the other has at
// (-x, -z).
Shop* Shop::OppositePad() const {
  constexpr float kTolerance = 0.5f;  // metres
  for (auto* shop : match.All<Shop>())
    if (shop != this && shop->ClassId() == ClassId() && Distance(shop->Pos(), Pos() * -1) < kTolerance) return shop;
  return nullptr;
}

// ---- what it offers

// What a pad offers now; 0 for nothing. Some pads have its class id in their record, the others its index in the list.
int32_t Shop::CurrentGoods() const {
  if (auto pad = entity.As<AutoStoreInTypeEntity>()) return pad->GoodsClassId;
  int32_t index = entity.To<AutoStoreEntity>().GoodsIndex;
  return info.EntityIdList.HasIndex(index) ? info.EntityIdList[static_cast<size_t>(index)] : 0;
}

// Draws what a pad offers next: from a catalog of things that several pads share, or from its own list. WeightPostfix
// names the column of Config/entity_weight.csv by which the catalog is drawn.
int32_t Shop::DrawGoods() const {
  auto* inType = dynamic_cast<const AutoStoreInTypeInfo*>(&info);
  if (inType && inType->Catalog > 0) return DrawFromCatalog(match, inType->Catalog, inType->WeightPostfix);
  return match.RandomId(info.EntityIdList, entity.To<AutoStoreEntity>().AutoStoreInfo()->EntityWeightList);
}

void Shop::TakeDelivery() {
  if (myDeliveriesTaken == myDeliveries->size()) myDeliveries->push_back(DrawGoods());
  int32_t goods = (*myDeliveries)[myDeliveriesTaken];
  ++myDeliveriesTaken;
  entity.To<AutoStoreEntity>().GoodsIndex = info.EntityIdList.IndexOf(goods);  // -1 for what comes from a catalog
  if (auto pad = entity.As<AutoStoreInTypeEntity>()) pad->GoodsClassId = goods;
  myOfferTime = match.Now();
}

void Shop::ChangeGoods() {
  TakeDelivery();
  if (auto pad = entity.As<AutoStoreInTypeEntity>()) {
    match.Announce<StoreInTypeUpdateGoodsMsg>(MsgType::GAME_STORE_IN_TYPE_UPDATE_GOODS, [&](auto& msg) {
      msg.EntityId = Id();
      msg.GoodsId = pad->GoodsClassId;
    });
    return;
  }
  match.Announce<StoreUpdateGoodsMsg>(MsgType::GAME_STORE_UPDATE_GOODS, [&](auto& msg) {
    msg.EntityId = Id();
    msg.GoodsIndex = entity.To<AutoStoreEntity>().GoodsIndex;
  });
}

void Shop::RestockPads(Match& match) {
  auto pads = match.All<Shop>();
  std::erase_if(pads, [](Shop* shop) { return !shop->entity.As<AutoStoreEntity>(); });
  // All lists are emptied before the first pad is filled, as two opposite pads share one.
  for (auto* pad : pads) {
    pad->myDeliveries->clear();
    pad->myDeliveriesTaken = 0;
  }
  for (auto* pad : pads) pad->ChangeGoods();
}

void Shop::SetOpen(bool open) {
  auto& counter = entity.To<ManualStoreEntity>();
  counter.Enable = open;
  if (open) counter.RelativeLastOpenTime = match.Now();
  match.Announce(open ? MsgType::GAME_ENABLE_STORE : MsgType::GAME_DISABLE_STORE, Id());
}

// ---- selling

int32_t Shop::Sell(Fighter& buyer, int32_t goodsId) {
  auto counter = entity.As<ManualStoreEntity>();
  if (!buyer.Alive() || !myVisits.contains(&buyer)) return ErrCode::PLAYER_NOT_IN_STORE;
  if (counter && !counter->Enable) return ErrCode::STORE_DISABLE;
  bool isOffered = counter ? info.EntityIdList.contains(goodsId) : goodsId > 0 && goodsId == CurrentGoods();
  if (!isOffered) return ErrCode::GOODS_NOT_FOUND;
  if (int32_t error = self.CanBuy(buyer.self, goodsId)) return error;

  int32_t price = self.GetPrice(goodsId);
  buyer.self.SetMoney(buyer.self.Money() - price);
  match.Announce<BuyMsg>(MsgType::GAME_BUY, [&](auto& msg) {
    msg.CharacterId = buyer.Id();
    msg.EntityId = Id();
    msg.GoodsId = goodsId;
    msg.Money = price;
  });
  buyer.ReceiveGear(goodsId);
  myVisits[&buyer].hasBought = true;
  if (!counter) Clear();  // A pad has only this one thing.
  return 0;
}

// Empties a pad. The next delivery fills it.
void Shop::Clear() {
  entity.To<AutoStoreEntity>().GoodsIndex = -1;
  if (auto pad = entity.As<AutoStoreInTypeEntity>()) pad->GoodsClassId = 0;
  myOfferTime = match.Now();
}

// What a fighter is sold without asking for it; 0 for nothing. A pad sells in no other way. At a counter players choose
// themselves, and only robots are served so.
int32_t Shop::GoodsFor(const Fighter& buyer) const {
  if (!buyer.seat) return 0;
  if (auto counter = entity.As<ManualStoreEntity>()) return counter->Enable && buyer.robot ? NeedOf(buyer) : 0;
  int32_t goods = CurrentGoods();
  if (goods == 0) return 0;

  // Whoever holds a weapon is only sold one of another kind, and only if the old one can go to his back.
  bool isWeapon = bool(GameEntityManager::GetInfo<WeaponInfo>(goods));
  bool hasRoom =
      !isWeapon || !buyer.weapon || (!buyer.spareWeapon && buyer.CanCarryTwo() && buyer.weapon->ClassId() != goods);
  return hasRoom && self.CanBuy(buyer.self, goods) == 0 ? goods : 0;  // CanBuy returns an error code, 0 for none.
}

// How much a robot needs something; 0: not at all. A weapon comes first, then what heals it, what it can wear, and what
// makes it angry.
static int32_t UrgencyOf(int32_t goods, const Fighter& robot) {
  if (GameEntityManager::GetInfo<WeaponInfo>(goods)) return robot.weapon ? 0 : 4;
  if (GameEntityManager::GetInfo<AccessoryInfo>(goods)) return ReplacesWornAccessory(robot, goods) ? 0 : 2;
  auto item = GameEntityManager::GetInfo<ItemPassiveBuffInfo>(goods);
  if (!item) return 0;
  if (item->Hp > 0) return robot.self.HpPercent() < 0.7f ? 3 : 0;
  bool isCalm = robot.self.Anger < robot.self.GetProp(PropType::MaxAnger) / 3;
  return item->Anger > 0 && isCalm ? 1 : 0;
}

// What a robot needs most; 0 if it has it all or too little money.
int32_t Shop::NeedOf(const Fighter& robot) const {
  List<int32_t> wanted = Empty;  // all that it needs equally
  int32_t mostUrgency = 0;
  for (int32_t goods : info.EntityIdList) {
    int32_t urgency = UrgencyOf(goods, robot);
    // In spite of its name CanBuy returns an error code, 0 when the robot can buy it.
    if (urgency == 0 || urgency < mostUrgency || self.CanBuy(robot.self, goods) != 0) continue;
    if (urgency > mostUrgency) wanted.clear();
    mostUrgency = urgency;
    wanted.push_back(goods);
  }
  if (wanted.empty()) return 0;
  // Robots that need the same things don't all want the same one, and each changes its mind after a while.
  constexpr int32_t kMillisecondsToChange = 10'000;
  return wanted[static_cast<size_t>(robot.Id() + match.Now() / kMillisecondsToChange) % wanted.size()];
}

// ---- each step, and robots

void Shop::Step() {
  auto* pad = dynamic_cast<const AutoStoreInfo*>(&info);
  if (pad) {
    // An empty pad waits for its delivery. A full one offers something else now and then, unless the interval is 0.
    bool isEmpty = CurrentGoods() == 0;
    float interval = isEmpty ? pad->DeliveryInterval : pad->RefreshInterval;
    if ((isEmpty || interval > 0) && match.SecondsSince(myOfferTime) >= interval) ChangeGoods();
  }

  // A copy, since what somebody buys may take effect at once, and an effect can remove a fighter.
  for (auto* fighter : std::vector(match.fighters)) {
    // With a Faction below 0 the shop serves all sides.
    bool isServed = fighter->seat && fighter->Alive() && (info.Faction < 0 || info.Faction == fighter->Faction());
    bool isInside = isServed && Touches(*info.PhyInfo, Pos(), Rot(), fighter->Pos());
    if (isInside != myVisits.contains(fighter)) NoteVisitor(*fighter, isInside);
    if (!isInside) continue;
    bool mayBuy = !pad || !myVisits[fighter].hasBought;  // A pad sells him one thing, until he comes again.
    int32_t goods = mayBuy ? GoodsFor(*fighter) : 0;
    if (goods > 0) Sell(*fighter, goods);
  }
}

// A fighter has come or gone. The clients of players open and close the menu of a counter then.
void Shop::NoteVisitor(Fighter& fighter, bool isInside) {
  if (isInside)
    myVisits[&fighter] = {};
  else
    myVisits.erase(&fighter);
  if (!entity.As<ManualStoreEntity>()) return;
  match.SendTo(fighter.seat, isInside ? MsgType::GAME_ENTER_STORE : MsgType::GAME_LEAVE_STORE,
               Filled<StoreMenuMsg>([&](auto& msg) {
                 msg.CharacterId = fighter.Id();
                 msg.StoreId = Id();
               }));
}

float Shop::Appeal(const Fighter& robot) const {
  // The number is how many metres the robot would walk to the shop.
  bool needsSomething = !robot.weapon || robot.self.HpPercent() < 0.5f;
  return needsSomething && GoodsFor(robot) > 0 ? 10 : 0;
}

}  // namespace sim
