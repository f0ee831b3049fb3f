#include "support/content.h"

#include <gtest/gtest.h>

#include "client/register_records.h"
#include "collection/collection_manager.h"
#include "core/config_steps.h"
#include "startup/local_text.h"
#include "support/client.h"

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
