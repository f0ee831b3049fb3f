#include "support/content.h"

#include <gtest/gtest.h>

#include "client/register_records.h"
#include "core/config_steps.h"
#include "support/core.h"

// The sample content's tables as their managers read them.
TEST(Content, EveryTableLoads) {
  RegisterAllRecords();
  ProjectContent content;
  LogLines logged;
  ConfigSteps::Run();
  EXPECT_EQ(logged.Errors(), std::vector<std::string>());
}
