#include "guilds/guild_requests.h"

#include "guilds/records.h"

void OperPlayerGetGuild::DoOperation(int32_t guildId, Callback<void(const Ref<Guild>&)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_GUILD, guildId, ShowError,
                          [=](const SeriResponse& rep) { callback(rep.myVal.As<Guild>()); });
}
