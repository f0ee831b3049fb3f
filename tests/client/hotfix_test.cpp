// What a script of the packages does with the client's own classes, with each kind of value that they pass.

#include "account/player.h"
#include "account/player_requests.h"
#include "engine/ui/graphic.h"
#include "model/formula.h"
#include "net/me_manager.h"
#include "startup/lua_hot_fixer.h"
#include "support/client.h"
#include "ui/ui_utils.h"
#include "ui/widgets/countdown_ui.h"

namespace {

struct HotFixes : ClientTest {
  // The module's replacements, which are given back at the end.
  static void Run(const char* script) {
    LuaHotFixer::Instance().Env().DoString(R"(
      local install = hotfix
      installed = installed or {}
      function replace(class, method, f) installed[class .. '.' .. method] = {class, method} install(class, method, f) end)",
                                           "replace");
    LuaHotFixer::Instance().Env().DoString(script, "fixes");
  }
  void TearDown() override {
    Run("for _, method in pairs(installed) do hotfix(method[1], method[2], nil) end installed = nil");
  }
};

TEST_F(HotFixes, AScreenShowsWhatAScriptMakesOfIt) {
  Run(R"(
    replace('PlayerNameEditorText', 'HandlePlayerUpdate', function(self)
      self:HandlePlayerUpdate()
      local player = MeManager.Instance():Player()
      self.myNameText.text = player.Name .. ' ' .. player.ItemDict[1] .. ' ' .. tostring(MeManager.MainGame())
    end)
    replace('OperPlayerChangeName', 'DoOperation', function(name, callback, onError)
      OperPlayerChangeName.DoOperation(name .. '!', function() heard = 'changed' callback() end, onError)
    end)
    replace('CountdownUI', 'Count', function(self)
      self.myText.text = self:ConvertTimeString(75)
      coroutine.yield(1)
      self.myText.text = 'over'
    end))");
  ASSERT_TRUE(EntersLobby());
  ASSERT_TRUE(Sees("NameText"));
  EXPECT_EQ(TextOf("NameText"), "Ann 20000 nil");

  bool changed = false;
  MeOnServer().Name = Me().Name = "";  // the first one is free
  OperPlayerChangeName::DoOperation("Bea", [&] { changed = true; });
  EXPECT_TRUE(Until([&] { return changed; }));
  EXPECT_EQ(MeManager::MainPlayer()->Name, "Bea!");
  Run("assert(heard == 'changed')");

  auto* countdown = Seen("NameText")->Add<CountdownUI>();
  LuaHotFixer::Instance().Env().Global().Set("countdown", countdown);
  Run("countdown.myText = countdown:GetNode():GetComponent('Label')");
  countdown->StartCountdown(3);
  EXPECT_EQ(TextOf("NameText"), "01:15");
  EXPECT_TRUE(Until([] { return TextOf("NameText") == "over"; }));
}

TEST_F(HotFixes, RulesOfTheMatchTakeAndGiveEveryKindOfValue) {
  Run(R"(
    replace('Formula', 'KILL_MONEY', function(level, killer, hp) return 2 * Formula.KILL_MONEY(level, killer, hp) end)
    replace('Formula', 'AWARD_KEY_CHIJI', function(...)
      local keys = Formula.AWARD_KEY_CHIJI(...)
      return {total = keys.total + 1, reason = {[2] = 1}}
    end)
    replace('Formula', 'MergeProp', function(source, target)
      local sum = Formula.MergeProp(source, target)
      sum[101] = (sum[101] or 0) + 5
      return sum
    end)
    replace('Formula', 'SkillType2PropType', function(type, ext)
      if type > 0 then return Formula.SkillType2PropType(type, ext) end
    end)
    replace('Formula', 'SKILL_ATTACK_RANGE_SCALE', function(props)
      return Formula.SKILL_ATTACK_RANGE_SCALE(props) * 2 + Vector3(0, 1, 0)
    end)
    replace('Formula', 'GET_TIME_OF_DAY_OUT', function(time, kind) return time + 10000000 end)
    replace('UIUtils', 'Instantiate', function(shape, parent, resize)
      local made = UIUtils.Instantiate(shape, parent, resize)
      made:SetName(parent:Name() .. #parent:Children())
      return made
    end))");
  EXPECT_EQ(Formula::KILL_MONEY_ARENA(3, true, 1), 16);
  auto keys = Formula::AWARD_KEY_CHIJI(1, true, true, true, 3, 100);
  EXPECT_EQ(keys.reason, (Map<KeyReason, int32_t>{{KeyReason::Mvp, 1}}));
  EXPECT_GT(keys.total, 0);
  auto attack = static_cast<PropType>(101);
  EXPECT_EQ(Formula::MergeProp({{attack, 1}}, {{attack, 2}}), (PropMap{{attack, 8}}));
  Formula::Init();
  EXPECT_FALSE(Formula::SkillType2PropType(SkillType::None, PropExt::Scale));
  EXPECT_TRUE(Formula::SkillType2PropType(SkillType::Gun, PropExt::SpeedScale));
  EXPECT_EQ(Formula::SKILL_ATTACK_RANGE_SCALE({}), (Vector3{2, 3, 2}));
  EXPECT_EQ(Formula::GET_TIME_OF_DAY_OUT(DateTime{5}, {}), DateTime{10000005});
  Node shape("Shape"), parent("List");
  EXPECT_EQ(UIUtils::Instantiate(shape, parent)->name, "List1");
}

// A record's methods are the rules that the servers know as well; and nothing leads to the device's files.
TEST_F(HotFixes, WhatStaysAsItIs) {
  Run(R"(
    for _, name in ipairs {'Player.Award', 'Game.GameStart', 'GameManager.Init', 'TimeManager.GetTime', 'TavNetwork.Send'} do
      local class, method = name:match('(.*)%.(.*)')
      assert(not pcall(hotfix, class, method, function() end), name)
    end
    assert(MeManager and not ABUtil and not ABCaching and not AssetPackage and not Signature and not CredentialStore)
    assert(not Files and not KeyValueStore))");
}

}  // namespace
