// Leaks are looked for as soon as the tests are over: at the program's end the graphics driver stops its
// threads, and the sanitizer can stumble over one that just goes.

#ifdef __SANITIZE_ADDRESS__
#include <gtest/gtest.h>
#include <sanitizer/lsan_interface.h>

namespace {

struct Leaks : testing::Environment {
  void TearDown() override { __lsan_do_leak_check(); }
};
[[maybe_unused]] auto* sLeaks = testing::AddGlobalTestEnvironment(new Leaks);

}  // namespace
#endif
