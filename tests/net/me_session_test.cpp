// What the session object holds besides its connections.

#include "net/me_session.h"

#include "session.h"

struct Guild : RefCounted {
  int32_t Id = 0;
};

namespace {

struct Me : Session {
  std::string heard;
  Ref<Guild> MakeGuild(int32_t id) {
    auto guild = New<Guild>();
    guild->Id = id;
    return guild;
  }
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

}  // namespace
