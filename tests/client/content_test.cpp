#include "support/content.h"

#include <gtest/gtest.h>

#include "client/register_records.h"
#include "collection/collection_manager.h"
#include "core/config_steps.h"
#include "model/match_hooks.h"
#include "startup/local_text.h"
#include "support/client.h"
#include "ui/ui_hooks.h"

// The sample content's tables as their managers read them.
TEST(Content, EveryTableLoads) {
  RegisterAllRecords();
  ProjectContent content;
  LogLines logged;
  ConfigSteps::Run();
  EXPECT_EQ(logged.Errors(), std::vector<std::string>());

  // Putting on a character's plain look takes its skin off.
  for (auto& character : CollectionManager::GetCollectionsByType(CollectionType::Character))
    EXPECT_EQ(character->CharacterId, character->Id);
}

struct WholeClient : ClientTest {};

// Reading one logs the components, members, nodes and assets that it names in vain.
TEST_F(WholeClient, EveryTemplateCanBeReadAndHasItsTexts) {
  ASSERT_TRUE(EntersLobby());
  int count = 0;
  for (auto* folder : {"Bundles/Prefabs/", "Scenes/"})
    for (auto& path : ResourcesManager::Instance().PathsBelow(folder)) {
      auto found = Template::Find(path);
      ASSERT_TRUE(found) << path;
      ++count;
      for (auto* text : found->Root()->GetAll<LocalText>(true))
        EXPECT_TRUE(text->key.empty() || LanguageManager::HasText(text->key)) << path << ": " << text->key;
    }
  EXPECT_GT(count, 50);
}

TEST_F(WholeClient, EveryTextHasBothLanguages) {
  ASSERT_TRUE(EntersLobby());
  for (auto& [key, row] : LanguageManager::Dict)
    for (auto* language : {"zh_CN", "en_US"}) EXPECT_FALSE(row.AsWritten(language).empty()) << key << ' ' << language;
}

#define HOOK_OF(name) {#name, bool(name)}
TEST_F(WholeClient, EveryHookOfTheLayersIsFilled) {
  ASSERT_TRUE(EntersLobby());
  const std::pair<const char*, bool> hooks[] = {HOOK_OF(NetHooks::ServerIp),
                                                HOOK_OF(NetHooks::ServerPort),
                                                HOOK_OF(NetHooks::ServerAcc),
                                                HOOK_OF(NetHooks::Version),
                                                HOOK_OF(NetHooks::DeviceId),
                                                HOOK_OF(NetHooks::DeviceData),
                                                HOOK_OF(NetHooks::Login),
                                                HOOK_OF(NetHooks::LoginByCookie),
                                                HOOK_OF(NetHooks::LoginByPlayerId),
                                                HOOK_OF(NetHooks::SaveCookie),
                                                HOOK_OF(NetHooks::ClearCookie),
                                                HOOK_OF(NetHooks::ClearAllCookie),
                                                HOOK_OF(NetHooks::PlayerName),
                                                HOOK_OF(NetHooks::ReportRole),
                                                HOOK_OF(NetHooks::PlayerCame),
                                                HOOK_OF(NetHooks::SetGuildId),
                                                HOOK_OF(NetHooks::GuildId),
                                                HOOK_OF(NetHooks::SubscribeGuild),
                                                HOOK_OF(NetHooks::CanReconnect),
                                                HOOK_OF(NetHooks::WhenApplied),
                                                HOOK_OF(NetHooks::ShowError),
                                                HOOK_OF(MatchHooks::MainPlayerLevel),
                                                HOOK_OF(MatchHooks::GetGameLimit),
                                                HOOK_OF(MatchHooks::AwardOnGameComplete),
                                                HOOK_OF(MatchHooks::Punish),
                                                HOOK_OF(MatchHooks::NotifyCommonEmoji),
                                                HOOK_OF(MatchHooks::FindWeaponKit),
                                                HOOK_OF(MatchHooks::ApplyGridTerrain),
                                                HOOK_OF(MatchHooks::ClearGridTerrainListener),
                                                HOOK_OF(UiHooks::RaiseFrameRate),
                                                HOOK_OF(UiHooks::RestoreFrameRate),
                                                HOOK_OF(UiHooks::Logout),
                                                HOOK_OF(UiHooks::FindCollection),
                                                HOOK_OF(UiHooks::FindPrice),
                                                HOOK_OF(UiHooks::FindSkillIcon),
                                                HOOK_OF(UiHooks::ShowCollectionItem),
                                                HOOK_OF(UiHooks::SetObserveAwardQuiet)};
  for (auto& [name, filled] : hooks) EXPECT_TRUE(filled) << name;
}
