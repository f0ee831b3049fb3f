// All heroes side by side: as cards in a list, or standing on a ring (character_selector.h).

#include "account/me.h"
#include "battle/actions/action_agent.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/my_character.h"
#include "collection/item_state.h"
#include "collection/screens/character_selector.h"
#include "collection/screens/character_unit.h"
#include "engine/layers.h"
#include "engine/physics.h"
#include "model/character_actions.h"
#include "model/character_entity.h"
#include "model/character_info.h"
#include "model/formula.h"
#include "model/game.h"
#include "model/game_entity_manager.h"
#include "net/my_event_manager.h"
#include "ui/parts.h"

class CharacterList : public Component {
 public:
  void Refresh(bool onlyOwned);  // `onlyOwned`: lists only the heroes that the player has
  void Enabled() override;
  COMPONENT(CharacterList, Component, myPrefab, myGrid, InitWhenEnable, myShowActive)

 private:
  Weak<Node> myPrefab, myGrid;
  bool InitWhenEnable = false;
  bool myShowActive = false;  // whether only the player's own heroes are listed
  List<Weak<CharacterUnit>> myObjList;
};

// The window with that list, and a switch to show only the player's own heroes.
class CharacterListPanel : public Component {
 public:
  void OnOpen();
  MESSAGES(OnOpen)
  void Started() override;
  COMPONENT(CharacterListPanel, Component, myList, myToggle)

 private:
  Weak<CharacterList> myList;
  Weak<Toggle> myToggle;
};

REGISTER_COMPONENT(CharacterList)
REGISTER_COMPONENT(CharacterListPanel)
REGISTER_COMPONENT(CharacterSelector)

// Heroes are listed by this, the lowest first: the player's own ones, then the cheap ones, and last those that aren't
// for sale.
static int32_t SortValueOf(const CollectionInfo& hero) {
  constexpr int32_t kBeforeAllOthers = -1'000'000;
  constexpr int32_t kBehindAllPrices = 100'000;
  int32_t price = ItemState::CanBuyNow(hero) ? hero.GetPrice(PlayerItemType::Money) : kBehindAllPrices;
  int32_t group = Me().ExistCollection(hero.Id) ? kBeforeAllOthers : 0;
  return group + price + hero.CharacterId;
}

void CharacterList::Enabled() {
  if (InitWhenEnable) Refresh(myShowActive);
}

void CharacterList::Refresh(bool onlyOwned) {
  myShowActive = onlyOwned;
  Collections heroes;
  if (onlyOwned) {
    for (auto& [id, indexes] : Me().FindCollectionsByType(CollectionType::Character))
      if (auto hero = CollectionManager::GetCollectionInfo(id)) heroes.push_back(hero);
  } else {
    heroes = CollectionManager::GetCollectionsByType(CollectionType::Character);
  }
  Sort(heroes, [](auto& a, auto& b) { return SortValueOf(*a) < SortValueOf(*b); });

  // Cards are used again. Those that are left over are hidden.
  while (myObjList.size() < heroes.size())
    myObjList.push_back(UIUtils::Instantiate(*myPrefab, *myGrid)->Get<CharacterUnit>());
  for (int i = 0; i < myObjList.Count(); ++i) {
    Parts::Show(myObjList[i], heroes.HasIndex(i));
    if (heroes.HasIndex(i)) myObjList[i]->Init(GameEntityManager::GetInfo<CharacterInfo>(heroes[i]->Id), heroes[i]);
  }
}

void CharacterListPanel::Started() {
  if (myToggle) myToggle->OnValueChanged.Add(myList.get(), &CharacterList::Refresh);
}

void CharacterListPanel::OnOpen() { myList->Refresh(myToggle && myToggle->IsOn()); }

// ---- the ring

void CharacterSelector::Started() {
  MyEventManager::OnClickCharacter.Add(this, &CharacterSelector::OnClickCharacter);
  FillRing();
}

// The player may have chosen another hero since he last saw the ring, and can do so on a page above it.
void CharacterSelector::Enabled() {
  MeManager::Instance()->OnPlayerUpdate.Add(this, &CharacterSelector::FollowChoice);
  FollowChoice();
  BringOwnHero();
}

void CharacterSelector::FollowChoice() {
  Me().OnCollectionEquip.Add(this, [this](Player&, CollectionType type, int32_t) {
    // With a costume the player also chooses the hero who wears it.
    bool mayHaveNewHero = type == CollectionType::Character || type == CollectionType::CharacterSkin;
    if (mayHaveNewHero && IsActive()) BringOwnHero();
  });
}

void CharacterSelector::BringOwnHero() {
  // Before Started the ring is empty.
  if (myCharacterPos.empty() || GetCurrentCharacterId() == Me().CharacterClassId) return;
  for (auto& [character, walk] : myCharacterPos) {
    walk.Stop();
    if (character)
      GameObjectManager::Instance()->DestroyGameObject(character->myCharacterEntity()->Id, /*immediate=*/true);
  }
  myCharacterPos.clear();
  FillRing();
}

// The player's own hero stands in the main slot, and others fill the rest.
void CharacterSelector::FillRing() {
  List<int32_t> others;
  for (auto& hero : CollectionManager::GetCollectionsByType(CollectionType::Character))
    if (hero->Id != Me().CharacterClassId) others.push_back(hero->Id);
  myCharacterPos.resize(mySlotList.size());
  int nextOther = 0;
  for (int slot = 0; slot < mySlotList.Count(); ++slot) {
    if (slot == myMainSlotIndex) {
      myCharacterPos[slot].character = Create(Me().CharacterClassId, slot);
    } else if (others.HasIndex(nextOther)) {
      myCharacterPos[slot].character = Create(others[nextOther], slot);
      ++nextOther;
    }
  }
}

// The ring is hidden, and with it the routines end that would have stopped the walking heroes. These stand outside of
// it and would walk on for ever, so they are put onto their slots.
void CharacterSelector::Disabled() {
  for (int slot = 0; slot < myCharacterPos.Count(); ++slot) {
    auto& character = myCharacterPos[slot].character;
    if (!character || !character->myActionAgent->IsCurrentActionType(MyActionType::Move)) continue;
    character->myActionAgent->EndActionByType(MyActionType::Move, /*isBreak=*/true);
    character->SetPosition(mySlotList[slot]->Position());
    character->myMoveAgent->SetRotation(mySlotList[slot]->Rotation());
  }
}

// Makes a hero as he is in a match, though there is none: so he can walk.
MyCharacter* CharacterSelector::Create(int32_t classId, int32_t slot) {
  auto entity = GameEntityManager::CreateGameEntity(classId).As<CharacterEntity>();
  entity->Id = IdAt(slot);
  entity->SetPos(mySlotList[slot]->Position());
  entity->SetRot(mySlotList[slot]->Rotation());
  entity->ActionHandler = New<ActionHandlerCharacter>();
  entity->ActionHandler->Entity = entity.get();
  Formula::CALC_PROP(*entity);
  // A Ptr throws if the hero has no template.
  Ptr character = dynamic_cast<MyCharacter*>(GameObjectManager::Instance()->InstantiateGameObject(*entity));
  character->PlayActions(entity->ActionHandler);
  character->myMoveAgent->InstanceMoveObj();
  character->node->layer = Layers::NumberOf("Character");       // where a SceneInputPanel looks for him
  character->node->Add<BoxCollider>()->size = {1.4f, 4, 1.4f};  // metres, so that a tap hits him easily
  return character.get();
}

int32_t CharacterSelector::GetCurrentCharacterId() const {
  return myCharacterPos[myMainSlotIndex].character->myCharacterEntity()->CharacterInfo()->ClassId;
}

// A tap pushes a hero on, away from the main slot, and all others follow. So the one from the other side comes there.
void CharacterSelector::OnClickCharacter(MyCharacter* character) {
  auto standsOn = [&](int32_t slot) { return myCharacterPos[slot].character.get() == character; };
  if (standsOn(myMainSlotIndex)) return;
  if (standsOn(NextSlotIndex(myMainSlotIndex)))
    Next();
  else
    Prev();
}

// After Next() each hero stands a slot further on, so that the one from the last slot comes to the first.
void CharacterSelector::Next() { Turn(PreSlotIndex(0)); }
void CharacterSelector::Prev() { Turn(NextSlotIndex(0)); }

// The hero in the slot `comesFirst` goes to the first slot, and all others follow in their order.
void CharacterSelector::Turn(int32_t comesFirst) {
  std::rotate(myCharacterPos.begin(), myCharacterPos.begin() + comesFirst, myCharacterPos.end());
  for (int slot = 0; slot < mySlotList.Count(); ++slot)
    if (auto& [character, walk] = myCharacterPos[slot]; character) Run(walk, MoveTo(character, mySlotList[slot]));
}

// Lets a hero walk to the slot, by the same action as in a match, and there turn as the slot does.
Routine CharacterSelector::MoveTo(Weak<MyCharacter> character, Weak<Node> slot) {
  auto entity = character->myCharacterEntity();
  auto move = New<MoveActionEntity>();
  move->StartPos = character->node->Position();
  Vector3 toSlot = slot->Position() - move->StartPos;
  move->Dir = toSlot.Normalized();
  move->Speed = entity->GetSpeed();                        // in fixed point, so Int2Float must convert it
  move->TurnSpeed = entity->GetProp(PropType::TurnSpeed);  // in whole degrees a second
  // Usually there is no match here. But the next one may be about to begin, and then times count from its start.
  move->RelativeStartTime = MeManager::MainGame() ? MeManager::MainGame()->GetRelativeTime() : 0;
  character->myActionAgent->DoAction(move);
  co_await Seconds(toSlot.Length() / Formula::Int2Float(move->Speed));
  // The hero has arrived. His walk has only a direction and no goal, so it would go on until it is broken off.
  character->myActionAgent->EndActionByType(MyActionType::Move, /*isBreak=*/true);
  character->myMoveAgent->Turn(slot->Forward(), static_cast<float>(move->TurnSpeed));
}
