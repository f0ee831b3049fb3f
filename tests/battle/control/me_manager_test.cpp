// Which character the player commands, and which one the camera follows.

#include "battle/control/me_manager.h"

#include <gtest/gtest.h>

#include "battle/objects/my_character.h"
#include "engine/world.h"

namespace {

// The manager sits on a node of its own, and the world is shut down after each test, as the tests
// make nodes with new and mostly leave them undeleted.
struct MeCharacters : testing::Test {
  MeManager* me = (new Node("Session"))->Add<MeManager>();
  std::string heard;
  ~MeCharacters() override { World::ShutDown(); }
  // It stays switched off, and so needs none of its parts.
  static MyCharacter* MakeCharacter(const char* name) {
    auto* node = new Node(name);
    // Done before the component is added, so that it isn't added to an active node.
    node->SetActive(false);
    return node->Add<MyCharacter>();
  }
  static std::string NameOf(const Weak<MyCharacter>& character) { return character ? character->node->name : "none"; }
};

TEST_F(MeCharacters, AMountIsMovedInPlaceOfThePlayersOwnCharacter) {
  auto *own = MakeCharacter("own"), *mount = MakeCharacter("mount");
  me->OnMoveCharacterChange.Add(this, [this](const Weak<MyCharacter>& before, const Weak<MyCharacter>& now) {
    heard += NameOf(before) + ">" + NameOf(now) + " ";
  });
  me->SetMyCharacter(own);
  me->SetMyMoveCharacter(own);
  me->SetMyMoveCharacter(mount);
  EXPECT_EQ(NameOf(MeManager::MainMoveCharacter()), "mount");
  // The first null puts the player's own character back in command; the second changes nothing and
  // so isn't heard.
  me->SetMyMoveCharacter(nullptr);
  me->SetMyMoveCharacter(nullptr);
  EXPECT_EQ(heard, "own>mount mount>own ");
  me->SetMyMoveCharacter(mount);
  // The manager isn't told of this, yet it must fall back to the own character.
  delete mount->node;
  EXPECT_EQ(NameOf(MeManager::MainMoveCharacter()), "own");
}

TEST_F(MeCharacters, TheCameraFollowsTheLastRegistration) {
  auto first = me->FollowEntity(1, 10), second = me->FollowEntity(1, 20);
  EXPECT_EQ(me->GetFollowEntity(1), 20);
  me->UnfollowEntity(second);
  // A second try with a spent handle must not take away the older registration, 10.
  me->UnfollowEntity(second);
  EXPECT_EQ(me->GetFollowEntity(1), 10);
  me->UnfollowEntity(first);
  EXPECT_EQ(me->GetFollowEntity(1), 0);
  EXPECT_EQ(me->GetFollowEntity(2), 0);
}

}  // namespace
