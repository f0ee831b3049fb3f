#include "net/push.h"

#include "net/net_hooks.h"

static std::vector<Push>& Pushes() {
  static std::vector<Push> pushes;
  return pushes;
}

bool Push::Add(const Push& push) { return Pushes().push_back(push), true; }

static void Receive(const Push& push, const NetCore::NetMessage& msg) {
  auto step = [run = push.run, data = msg.data] { Guard([&] { run(data); }); };
  if (push.needs == Push::AppliedGame) {
    if (MeManager::MainGame()) return NetHooks::WhenApplied(MeManager::MainGame(), step);
    LogUtils::Error("MsgGameBase while not in game, msg type: {} msg:{}", msg.data ? msg.data->GetClass().name : "",
                    FormatMsgId(push.code));
  } else if (push.needs == Push::MainPlayer && !MeManager::MainPlayer()) {
    LogUtils::Error("{} while MainPlayer is null", push.name);
  } else {
    step();
  }
}

void Push::RegisterAll(TavNetwork& player, TavNetwork& game) {
  for (auto& push : Pushes())
    (push.ofGame ? game : player).RegisterUsrMessage(push.code, [push](auto& msg) { Receive(push, msg); });
}
