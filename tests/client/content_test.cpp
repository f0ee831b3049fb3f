#include "support/content.h"

#include <gtest/gtest.h>

#include "client/register_records.h"
#include "collection/collection_manager.h"
#include "core/config_steps.h"
#include "support/core.h"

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
