// What the session object holds besides its connections.

#include "net/me_session.h"

#include "engine/register_component.h"
#include "session.h"

struct Guild : RefCounted {
  int32_t Id = 0;
};
class MyCharacter : public Component {
 public:
  COMPONENT(MyCharacter, Component)
};
REGISTER_COMPONENT(MyCharacter)

namespace {

struct Me : Session {
  std::string heard;
  Ref<Guild> MakeGuild(int32_t id) {
    auto guild = New<Guild>();
    guild->Id = id;
    return guild;
  }
  MyCharacter* MakeCharacter(const char* name) { return (new Node(name))->Add<MyCharacter>(); }
  static std::string NameOf(const Weak<MyCharacter>& character) { return character ? character->node->name : "none"; }
};

TEST_F(Me, AGuildComesWithItsChat) {
  NetHooks::GuildId = [](const Ref<Guild>& guild) { return guild ? guild->Id : 0; };
  NetHooks::SubscribeGuild = [this](int32_t id, bool subscribe) {
    heard += fmt::format("{}{} ", subscribe ? '+' : '-', id);
  };
  NetHooks::SetGuildId = [this](const Ref<Player>&, int32_t id) { heard += fmt::format("player:{} ", id); };
  me->SetPlayer(New<Player>());
  me->SetGuild(MakeGuild(5));
  me->SetGuild(MakeGuild(5));
  me->SetGuild(MakeGuild(6));
  EXPECT_EQ(std::exchange(heard, {}), "+5 player:5 player:5 -5 +6 player:6 ");
  me->ResetPlayer();
  EXPECT_EQ(heard, "-6 ");
  EXPECT_FALSE(me->GuildChannelSubscribed);
  NetHooks::GuildId = {};
  NetHooks::SubscribeGuild = {};
  NetHooks::SetGuildId = {};
}

TEST_F(Me, AMountIsMovedInPlaceOfThePlayersOwnCharacter) {
  auto *own = MakeCharacter("own"), *mount = MakeCharacter("mount");
  me->OnMoveCharacterChange.Add(this, [this](const Weak<MyCharacter>& before, const Weak<MyCharacter>& now) {
    heard += NameOf(before) + ">" + NameOf(now) + " ";
  });
  me->SetMyCharacter(own);
  me->SetMyMoveCharacter(own);
  me->SetMyMoveCharacter(mount);
  EXPECT_EQ(NameOf(MeSession::MainMoveCharacter()), "mount");
  me->SetMyMoveCharacter(nullptr);
  me->SetMyMoveCharacter(nullptr);
  EXPECT_EQ(heard, "own>mount mount>own ");
  me->SetMyMoveCharacter(mount);
  delete mount->node;
  EXPECT_EQ(NameOf(MeSession::MainMoveCharacter()), "own");
}

TEST_F(Me, TheCameraFollowsTheLastRegistration) {
  auto first = me->FollowEntity(1, 10), second = me->FollowEntity(1, 20);
  EXPECT_EQ(me->GetFollowEntity(1), 20);
  me->UnfollowEntity(second);
  me->UnfollowEntity(second);
  EXPECT_EQ(me->GetFollowEntity(1), 10);
  me->UnfollowEntity(first);
  EXPECT_EQ(me->GetFollowEntity(1), 0);
  EXPECT_EQ(me->GetFollowEntity(2), 0);
}

}  // namespace
