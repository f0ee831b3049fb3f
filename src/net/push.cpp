#include "net/push.h"

#include "net/net_hooks.h"

std::vector<Push>& Push::All() {
  static std::vector<Push> pushes;
  return pushes;
}

// A push for a match is held back until that match is applied, which means that its scene is ready. A push that needs a
// match or a player record is dropped if there is none.
void Push::Receive(const Ref<GSerializable>& data) const {
  auto step = [run = run, data] { Guard([&] { run(data); }); };
  if (needs == AppliedGame) {
    if (MeSession::MainGame()) return NetHooks::RunWhenGameApplied(MeSession::MainGame(), step);
    LogUtils::Error("MsgGameBase while not in game, msg type: {} msg:{}", data ? data->GetClass().name : "",
                    FormatMsgId(code));
  } else if (needs == MainPlayer && !MeSession::MainPlayer()) {
    LogUtils::Error("{} while MainPlayer is null", name);
  } else {
    step();
  }
}

void Push::RegisterAll(TavNetwork& player, TavNetwork& game) {
  for (auto& push : All())
    (push.ofGame ? game : player).RegisterUsrMessage(push.code, [push](auto& msg) { push.Receive(msg.data); });
}
