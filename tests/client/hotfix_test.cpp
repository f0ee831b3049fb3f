// What a script of the packages does with the client's own classes, with each kind of value that they pass.

#include <filesystem>
#include <fstream>
#include <set>

#include "account/player.h"
#include "account/player_requests.h"
#include "battle/control/me_manager.h"
#include "engine/ui/graphic.h"
#include "model/formula.h"
#include "net/push.h"
#include "startup/dependence_config.h"
#include "startup/lua_hot_fixer.h"
#include "support/client.h"
#include "support/project.h"
#include "ui/ui_utils.h"
#include "ui/widgets/countdown_ui.h"

namespace {

// Runs Lua scripts in the client's own environment and checks from C++ what their replacements of
// its methods do. Replacements are installed through a wrapper that records them, so that the end
// of a test can take them back. The first tests pass values between scripts and C++ and check
// which names scripts may not replace. The last two collect method names, one from the sources of
// the build and the other from a stored list, and have a generated script try each of them.
struct HotFixes : ClientTest {
  // The module's replacements, which are given back at the end.
  static void Run(const char* script) {
    // This prelude runs before each script, so `installed` is kept if it exists: a test may call
    // Run several times without losing what it has to give back.
    LuaHotFixer::Instance().Env().DoString(R"(
      local install = hotfix
      installed = installed or {}
      function replace(class, method, f) installed[class .. '.' .. method] = {class, method} install(class, method, f) end)",
                                           "replace");
    LuaHotFixer::Instance().Env().DoString(script, "fixes");
  }
  // The names are "Class.Method". Fails with those by which scripts find nothing to replace, one a line.
  static void RequireReplaceable(const std::set<std::string>& names) {
    std::string script = "missing = ''\n";
    for (auto& name : names) {
      // The last dot divides the name, so "A.B.Method" gives the owner "A.B". A name must have a
      // dot: without one the next substr would start behind the end and throw.
      auto owner = name.substr(0, name.rfind('.'));
      auto method = name.substr(owner.size() + 1);
      script +=
          fmt::format("if not pcall(hotfix, '{}', '{}') then missing = missing .. '{}\\n' end\n", owner, method, name);
    }
    Run((script + "assert(missing == '', 'there is nothing to replace by the names\\n' .. missing)").c_str());
  }
  void TearDown() override {
    // Run makes `installed` an empty table where a test replaced nothing, so the loop works there
    // too. Clearing it afterwards keeps one test's names out of the next.
    Run("for _, method in pairs(installed) do hotfix(method[1], method[2], nil) end installed = nil");
  }
};

TEST_F(HotFixes, AScreenShowsWhatAScriptMakesOfIt) {
  // Inside a replacement, a call by the method's own name must reach the replaced method. If it
  // came back to the script, it would recurse without end, and "Bea" would not get exactly one
  // exclamation mark.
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
  ASSERT_TRUE(EnterLobby());
  ASSERT_TRUE(WaitFor("NameText"));
  EXPECT_EQ(TextOf("NameText"), "Ann 20000 nil");

  bool changed = false;
  MeOnServer().Name = Me().Name = "";  // the first one is free
  OperPlayerChangeName::DoOperation("Bea", [&] { changed = true; });
  EXPECT_TRUE(WaitUntil([&] { return changed; }));
  EXPECT_EQ(MeManager::MainPlayer()->Name, "Bea!");
  // The script sets `heard` before it calls the callback that sets `changed`, so it is there once
  // the wait above has ended.
  Run("assert(heard == 'changed')");

  auto* countdown = FindVisible("NameText")->Add<CountdownUI>();
  LuaHotFixer::Instance().Env().Global().Set("countdown", countdown);
  Run("countdown.myText = countdown:GetNode():GetComponent('Label')");
  countdown->StartCountdown(3);
  // The text is read without a wait, so the script's coroutine has to run up to its first yield
  // within StartCountdown. It ignores the 3 and formats 75 seconds, which is 01:15.
  EXPECT_EQ(TextOf("NameText"), "01:15");
  EXPECT_TRUE(WaitUntil([] { return TextOf("NameText") == "over"; }));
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
  // The script replaces KILL_MONEY and not this method, so the doubling can show here only through
  // a call from one to the other.
  EXPECT_EQ(Formula::KILL_MONEY_ARENA(3, true, 1), 16);
  auto keys = Formula::AWARD_KEY_CHIJI(1, true, true, true, 3, 100);
  EXPECT_EQ(keys.reason, (Map<KeyReason, int32_t>{{KeyReason::Mvp, 1}}));
  EXPECT_GT(keys.total, 0);
  auto attack = static_cast<PropType>(101);
  // The original sum is 1 + 2 = 3, and the script adds 5 to it. Its plain key 101 has to come back
  // as the same PropType.
  EXPECT_EQ(Formula::MergeProp({{attack, 1}}, {{attack, 2}}), (PropMap{{attack, 8}}));
  Formula::Init();
  // For this type the script returns nothing at all, which has to arrive as an empty result.
  EXPECT_FALSE(Formula::SkillType2PropType(SkillType::None, PropExt::Scale));
  EXPECT_TRUE(Formula::SkillType2PropType(SkillType::Gun, PropExt::SpeedScale));
  // Without props the original gives (1, 1, 1). Doubled that is (2, 2, 2), and the added vector
  // raises the middle one to 3.
  EXPECT_EQ(Formula::SKILL_ATTACK_RANGE_SCALE({}), (Vector3{2, 3, 2}));
  EXPECT_EQ(Formula::GET_TIME_OF_DAY_OUT(DateTime{5}, {}), DateTime{10000005});
  Node shape("Shape"), parent("List");
  // The script counts the children after the original call has added the new one, hence "List1"
  // and not "List0".
  EXPECT_EQ(UIUtils::Instantiate(shape, parent)->name, "List1");
}

TEST_F(HotFixes, WhatTheManagersAnswerCanBeRead) {
  ASSERT_TRUE(EnterLobby());
  Run(R"(
    WeaponDependenceManager.Init()
    assert(WeaponDependenceManager.GetDependence(311).myObjList[1] == 311)
    assert(NumericalManager.CalcLevelByExp(130, '').level == 1)
    assert(NumericalManager.GetMinMaxLevel('').min == 0)
    assert(BattleRewardManager.GetReward(1, 0).Reward[1] == 200)
    assert(BattleRewardManager.GetRewards(0)[1].Level == 1)
    local noOperate = 4
    assert(AccusationManager.GetRule('', noOperate).WarnVal == 20)
    assert(GameChiji{_ClassID = 8}:GetSafeCircle(0).radius == 54)
    assert(GameInfoTeamArena():SafeAreaAt(0, 0).started == false)
    local signIn, player = CelebrationManager.GetInfo(601), MeManager.Instance():Player()
    assert(#SpriteProxyListConfig.Instance().SpriteProxyList > 0)
    assert(#Celebration_SignInReward.CalcProgresses(Celebration_Common.Now(), signIn, player).statuses == 10)

    local weapon = DependenceConfig.Instance().WeaponDependenceList[1]
    weapon.EntityList = {312}
    DependenceConfig.Init())");
  // Lists start at 1 in Lua, so this is the entry that the script changed. It did so before
  // calling DependenceConfig.Init(), and the lookup by ClassId must show the new list.
  int32_t mended = DependenceConfig::Instance()->WeaponDependenceList[0].ClassId;
  EXPECT_EQ(DependenceConfig::WeaponDependenceDict.at(mended).EntityList, List<int32_t>{312});
}

// A record's methods are the rules that the servers know as well; and nothing leads to the device's files.
TEST_F(HotFixes, WhatStaysAsItIs) {
  // These attempts call hotfix directly. The wrapper records a name before it installs anything,
  // so TearDown would later call hotfix for a name that is refused.
  Run(R"(
    for _, name in ipairs {'Player.Award', 'Game.GameStart', 'GameManager.Init', 'TimeManager.GetTime', 'TavNetwork.Send'} do
      local class, method = name:match('(.*)%.(.*)')
      assert(not pcall(hotfix, class, method, function() end), name)
    end
    assert(MeManager and not ABUtil and not ABCaching and not AssetPackage and not Signature and not CredentialStore)
    assert(not Files and not KeyValueStore))");
}

// The methods that a source defines, as "Class.Method", read from its lines as the house's format leaves them. Passed
// over are templates, named namespaces and heads of more than one line.
class MethodFinder {
 public:
  static List<std::string> MethodsOf(const std::string& path) {
    MethodFinder finder;
    std::ifstream in(path);
    for (std::string line; std::getline(in, line);) finder.Read(line);
    return finder.myFound;
  }

 private:
  struct Class {
    // The column of the class's head. A closing brace at this column or left of it ends the class,
    // and the heads of its members stand two columns further in.
    size_t indent;
    std::string name;  // empty for a template
  };

  // Takes the lines in their order, since each may change the state for the next. Only lines at
  // the exact column of heads are examined: in a class at column 0 that is column 2, so bodies at
  // column 4 are passed over.
  void Read(const std::string& line) {
    // A blank line has no such character; the minimum then gives its length, and substr an empty
    // text instead of an exception.
    size_t indent = std::min(line.find_first_not_of(' '), line.size());
    auto text = std::string_view(line).substr(indent);
    if (indent == 0 && text.starts_with("namespace ")) myIsInNamedSpace = text != "namespace {";
    // The end is known by the closing comment that the format demands, not by counting braces.
    if (text.starts_with("}  // namespace")) myIsInNamedSpace = false;
    while (!myClasses.empty() && text.starts_with("}") && indent <= myClasses.back().indent) myClasses.pop_back();
    // Kept before the next line overwrites it, because "template <" stands on the line above the
    // head that it belongs to. Both must come before the early return, or the state would go
    // stale.
    bool isOfTemplate = myLastLineWasTemplate;
    myLastLineWasTemplate = text.starts_with("template <");

    size_t indentOfHeads = myClasses.empty() ? 0 : myClasses.back().indent + 2;
    if (myIsInNamedSpace || indent != indentOfHeads) return;
    bool opensClass = text.ends_with("{") && (text.starts_with("class ") || text.starts_with("struct "));
    if (text.find('(') == text.npos) {
      if (opensClass) EnterClass(text, indent, isOfTemplate);
    } else if (!isOfTemplate && IsHead(text)) {
      NoteMethod(text);
    }
  }

  void EnterClass(std::string_view text, size_t indent, bool isTemplate) {
    text.remove_prefix(text.find(' ') + 1);
    auto name = Dotted(text.substr(0, text.find(' ')));
    if (!myClasses.empty()) name = myClasses.back().name + "." + name;
    // In a template the outer name is empty, so an inner class gets a name such as ".Inner". The
    // leading dot marks it as part of a template. It is still pushed, to keep the columns right.
    bool isOfTemplate = name[0] == '.';
    myClasses.push_back({indent, isTemplate || isOfTemplate ? "" : name});
  }

  // Whether a method's body begins behind the line's first pair of brackets.
  static bool IsHead(std::string_view text) {
    size_t open = text.find('(');
    if (text.starts_with("friend ") || text.starts_with("template <")) return false;
    // A word that isn't found gives npos, which is never below `open`, so only words before the
    // bracket count.
    if (text.find("constexpr ") < open || text.find("operator") < open) return false;

    // Counting the depth finds the right bracket even for a default argument such as `F(int a =
    // G())`. If the line ends first, the head goes on below and is passed over.
    size_t close = open;
    for (int depth = 0; close < text.size(); ++close) {
      if (text[close] == '(') ++depth;
      if (text[close] == ')') --depth;
      if (depth == 0) break;
    }
    if (close == text.size()) return false;
    auto rest = text.substr(close + 1);
    // Each word is taken off once and in this order, so " const override {" leaves " {". What then
    // starts with ";" or " = 0" is no body.
    for (std::string_view word : {" const", " noexcept", " override", " final"})
      if (rest.starts_with(word)) rest.remove_prefix(word.size());
    return rest.starts_with(" {") || rest.starts_with(" : ");
  }

  void NoteMethod(std::string_view head) {
    size_t open = head.find('(');
    // For "const Text& Player::Name(" this finds the "&" or the space behind it, whichever is
    // last. A constructor's "Foo(" has neither: npos + 1 wraps to 0, and the name starts with the
    // line.
    size_t beforeName = head.find_last_of(" *&", open);
    std::string name(head.substr(beforeName + 1, open - beforeName - 1));
    if (!myClasses.empty()) {
      if (!myClasses.back().name.empty()) myFound.push_back(myClasses.back().name + "." + name);
      return;
    }
    // Outside a class the name must carry its class. One that starts in lower case, or has ">"
    // before the last colons as in "List<T>::Add", is dropped.
    size_t colons = name.rfind("::");
    if (colons == name.npos) {
      if (name.starts_with("Msg")) myFound.push_back(name + ".OnMessage");  // the handler of a push
    } else if (std::isupper(name[0]) && name[colons - 1] != '>') {
      myFound.push_back(Dotted(name));
    }
  }

  static std::string Dotted(std::string_view qualified) {
    std::string name(qualified);
    for (size_t colons = name.find("::"); colons != name.npos; colons = name.find("::")) name.replace(colons, 2, ".");
    return name;
  }

  std::vector<Class> myClasses;  // those around the present line, the innermost last
  bool myIsInNamedSpace = false;
  bool myLastLineWasTemplate = false;
  List<std::string> myFound;
};

TEST_F(HotFixes, EveryMethodOfTheClientCanBeReplaced) {
  // The build's own list has two lines for each source: its command, and then its path.
  constexpr std::string_view kBeforePath = "\"file\": \"";
  std::ifstream commands(std::filesystem::read_symlink("/proc/self/exe").parent_path() / "compile_commands.json");
  // Overloads yield the same name several times; the set keeps one.
  std::set<std::string> names;
  bool hasHooks = false;
  for (std::string line; std::getline(commands, line);) {
    // Remembered from the command's line until the path's line that follows it.
    if (line.find("\"command\"") != line.npos) hasHooks = line.find("-DCLIENT_HOOKS") != line.npos;
    size_t key = line.find(kBeforePath);
    if (!hasHooks || key == line.npos || line.find("/src/") == line.npos) continue;
    size_t start = key + kBeforePath.size();
    for (auto& name : MethodFinder::MethodsOf(line.substr(start, line.rfind('"') - start))) names.insert(name);
  }
  // An empty set would pass the check below, so a missing build list or a scan that finds too
  // little has to fail here.
  EXPECT_GT(names.size(), 5000u);
  for (auto& push : Push::All()) names.insert(fmt::format("{}.OnMessage", push.name));

  // The methods of records can only be called. Others of that kind are those that headers define: their names are
  // without types.
  Set<std::string> records;
  for (auto& method : HookMethod::All()) {
    bool isOfHeader = !strchr(method.name, '(');
    if ((method.flags & HookMethod::CallsOnly) && !isOfHeader)
      records.Add(std::string(method.name, strchr(method.name, '.')));
  }

  // One such method is enough to take out all names of its class.
  std::erase_if(names, [&](auto& name) { return records.contains(name.substr(0, name.rfind('.'))); });
  RequireReplaceable(names);
}

// Scripts in the field name the client's methods, odd spellings included. If this fails after a renaming, take the old
// name back: the scripts can't follow.
TEST_F(HotFixes, MethodsKeepTheNamesThatScriptsKnow) {
  std::ifstream list(ProjectPath("tests/client/methods_known_to_scripts.txt"));
  std::set<std::string> names;
  for (std::string name; std::getline(list, name);) names.insert(name);
  // A list that can't be read gives no names, and without this the test would pass on nothing.
  EXPECT_GT(names.size(), 4000u);
  RequireReplaceable(names);
}

}  // namespace
