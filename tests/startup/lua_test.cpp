/*
 * Checks the scrambling of script files and the life of Lua scripts inside the engine. The scripts
 * are given as scrambled texts in TextFiles objects, found by module name through the loader, and
 * run in the one Lua environment that LuaHotFixer holds for the whole process. Because globals and
 * loaded modules outlive a single test, the fixture resets what would disturb the next one. Most
 * results are checked by asserts in Lua itself, where a failed assert comes back through DoString.
 */
#include <gtest/gtest.h>

#include <numeric>

#include "engine/frame_time.h"
#include "engine/world.h"
#include "startup/lua_hot_fixer.h"
#include "startup/scripted_behaviour.h"
#include "startup/simple_encrypt.h"
#include "support/core.h"

namespace {

std::string Scrambled(std::string text) {
  SimpleEncrypt::encode(text);
  return text;
}

TEST(SimpleEncrypt, DecodeUndoesEncodeOfEveryLength) {
  // The lengths lie around the limits: below 4 a quarter is no byte at all and the text stays as
  // it is, 399 gives 99 pairs, and from 400 on the limit of 100 pairs holds.
  for (size_t length : {0, 1, 3, 4, 5, 8, 9, 399, 400, 1000, 1001}) {
    std::string bytes(length, 0);
    std::iota(bytes.begin(), bytes.end(), static_cast<char>(length));
    auto scrambled = Scrambled(bytes);
    EXPECT_EQ(scrambled == bytes, length < 4) << length;
    // With an odd length the middle byte has no partner, so it must stay unchanged.
    if (length % 2 == 1) {
      EXPECT_EQ(scrambled[length / 2], bytes[length / 2]);
    }
    SimpleEncrypt::decode(scrambled);
    EXPECT_EQ(scrambled, bytes) << length;
  }
}

// A quarter of the bytes at each end, and at most 100, are mixed in pairs: a change there reaches both of a pair.
TEST(SimpleEncrypt, MixesTheOuterPairsOnly) {
  // A quarter of 8 and of 9 is 2, and a quarter of 1000 would be 250 but is held at 100. So for
  // 1000 a change of byte 99 shows at byte 900 too, while a change of byte 100 leaves byte 899
  // alone.
  for (auto [length, mixed] : {std::pair{8, 2}, {9, 2}, {1000, 100}}) {
    for (int i = 0; i < length / 2; ++i) {
      std::string plain(static_cast<size_t>(length), 'a'), changed = plain;
      changed[static_cast<size_t>(i)] = '\x9e';
      plain = Scrambled(plain);
      changed = Scrambled(changed);
      auto other = static_cast<size_t>(length - 1 - i);
      EXPECT_EQ(plain[other] != changed[other], i < mixed) << length << " " << i;
    }
  }
}

struct LuaScripts : testing::Test {
  LuaHotFixer& fixer = LuaHotFixer::Instance();
  LogLines lines;
  // The loader is added once per process, as a second one would stay in the shared environment.
  // Forgetting "main" makes the next require run it again instead of giving the loaded module.
  void SetUp() override {  // whatever ran before in this process
    if (fixer.Env().Loaders().empty()) fixer.Env().AddLoader(LuaHotFixer::DecryptLoad);
    fixer.Env().DoString("package.loaded.main = nil", "test");
  }
  void TearDown() override { World::ShutDown(); }
  ScriptedBehaviour* Add(const Text& module) {
    return SceneObjectExtension::AddLuaBehaviour(new Node("Scripted"), module);
  }
};

TEST_F(LuaScripts, InstallsTheModulesOfThePackages) {
  fixer.GC();  // nothing yet
  {
    // The empty set lives to the end of this block, so that Init fails for want of "main" before
    // the real files are set up.
    TextFiles none{};
    EXPECT_THROW(fixer.Init(), ScriptError);
    EXPECT_EQ(lines.Errors(), std::vector<std::string>{"加载lua bytes文件失败:main"});
  }
  // The module name keeps its dot in the file name; it isn't turned into a folder.
  TextFiles files{{"HotFixLua/main.bytes", Scrambled("require('fixes.shop')")},
                  {"HotFixLua/fixes.shop.bytes",
                   Scrambled("installed = setmetatable({}, {__gc = function() collected = true end})")}};
  fixer.Init();
  // This drops the last reference to the table, but its __gc runs only when a collection happens,
  // which the loading of the next scene has to bring about.
  fixer.Env().DoString("assert(installed) installed = nil", "test");
  (new Node("Collector"))->Add<LuaGCWhenLevelLoaded>();
  World::LoadScene("Next", [] {});
  World::RunFrame(0.1);
  fixer.Env().DoString("assert(collected)", "test");
}

TEST_F(LuaScripts, LifeOfAScriptedBehaviour) {
  TextFiles files{{"HotFixLua/door.bytes", Scrambled(R"(
    steps = (UsrData or '') .. (other and other:Name() or '')
    function awake() steps = steps .. ' awake' end
    function start() steps = steps .. ' start' end
    function update() steps = steps .. ' update' end
    function ondestroy() _G.last = steps .. ' end of ' .. self:GetNode():Name() end)")}};
  auto* node = new Node("Door");
  // The script is loaded when the node becomes active, so file, user data and injections have to
  // be set while it is inactive.
  node->SetActive(false);
  auto* door = node->Add<ScriptedBehaviour>();
  door->myLuaFile = "door";
  door->UsrData = "red ";
  door->injections = {{"other", new Node("Key")}};
  node->SetActive(true);
  World::RunFrame(0.1);
  World::RunFrame(0.1);
  node->Destroy();
  World::RunFrame(0.1);
  // "red " and the name of the injected node make "red Key". Three frames give three updates,
  // since the destroyed node still gets the update of its last frame before ondestroy. The
  // variable steps belongs to the script's own environment and must not appear among the globals;
  // last does so because it was written through _G.
  fixer.Env().DoString(
      "assert(last == 'red Key awake start update update update end of Door', last) assert(steps == nil)", "test");
}

TEST_F(LuaScripts, ModuleOfAnAddedBehaviour) {
  TextFiles files{{"HotFixLua/a.bytes", Scrambled("ran = true")}};
  // Puts the behaviour's environment into a global, notes in "seen" whether its script ran there,
  // and returns the name of its module.
  auto ran = [](ScriptedBehaviour* behaviour) {
    LuaHotFixer::Instance().Env().Global().Set("env", behaviour->ScriptEnv());
    LuaHotFixer::Instance().Env().DoString("seen = env.self and (env.ran and 'ran' or 'idle')", "test");
    return behaviour->myLuaFile;
  };
  EXPECT_EQ(ran(Add("a")), "a");
  fixer.Env().DoString("assert(seen == 'ran')", "test");
  EXPECT_EQ(ran((new Node("Idle"))->Add<ScriptedBehaviour>()), "");  // the name was for the first only
  fixer.Env().DoString("assert(seen == 'idle')", "test");

  auto* hidden = new Node("Hidden");
  hidden->SetActive(false);
  // On an inactive node the script can't run yet, so the module name must be kept until the node
  // is switched on.
  auto* late = SceneObjectExtension::AddLuaBehaviour(hidden, "a");
  hidden->SetActive(true);
  ran(late);
  fixer.Env().DoString("assert(seen == 'ran')", "test");

  Add("missing");  // is logged, and the component does nothing
  EXPECT_EQ(lines.Errors().size(), 2u);
  World::RunFrame(0.1);
}

TEST_F(LuaScripts, ScriptsAskWhetherAnObjectIsGone) {
  auto* node = new Node("Gone");
  fixer.Env().Global().Set("node", node);
  fixer.Env().DoString("assert(not node:IsNull()) assert(SceneObjectExtension.IsNull(nil))", "test");
  World::ShutDown();
  // The Lua value outlives the node it stands for, so a script has to ask before it uses one.
  fixer.Env().DoString("assert(node:IsNull() and SceneObjectExtension.IsNull(node))", "test");
}

TEST_F(LuaScripts, HousekeepingIsSharedByAllBehaviours) {
  Add("");
  Add("");
  // 0.6 s after this moment no collection is due, after 1.2 s it is; so the interval lies between
  // the two.
  ScriptedBehaviour::LastGCTime = FrameTime::now;
  World::RunFrame(0.6);
  EXPECT_LT(ScriptedBehaviour::LastGCTime, FrameTime::now);
  World::RunFrame(0.6);
  EXPECT_EQ(ScriptedBehaviour::LastGCTime, FrameTime::now);
}

}  // namespace
