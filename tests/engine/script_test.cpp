/*
 * Checks the bridge between C++ classes and Lua: scripts read and write described members, call
 * methods, listen to events and replace compiled methods through hotfix. The classes at the top
 * are small samples whose results are easy to tell apart, so a number or text shows which body
 * ran. Each test starts with a fresh Lua environment and two panels, runs chunks that assert on
 * the Lua side, then calls the same methods from C++ to see the replacement from there. Inside a
 * replacement, calling the method on the same object reaches the original, which many of the
 * chunks rely on.
 */
#include "engine/script.h"

#include <gtest/gtest.h>

#include <thread>

#include "core/script_hooks.h"
#include "engine/register_component.h"
#include "engine/ui/buttons.h"
#include "engine/ui/slider.h"
#include "engine/world.h"
#include "support/core.h"

// Three classes as the client has them; this file is compiled with hooks.

ENUM(Mood, Calm, Angry = 5)

struct Tree {
  // A tree holds trees through its containers, so a Lua table that contains itself would be
  // converted without end if the depth had no limit.
  List<Map<int32_t, Tree>> Branches;
  DESCRIBE(Tree, Branches)
};

struct Gift : GSerializable {
  int32_t Count = 0;
  Text Name;
  Vector3 Place;
  List<int32_t> Levels;
  Map<int32_t, Text> Notes;
  Set<int32_t> Colors;
  Ref<Gift> Inner;
  List<Ref<Gift>> Others;
  Tree Fir;
  RECORD(Gift, GSerializable, Count, Name, Place, Levels, Notes, Colors, Inner, Others, Fir)
};
// Nothing reads the value; it exists so that the registration runs during static initialization,
// before the tests use Gift.
static const bool sGift = RegisterClasses<Gift>();

struct Shop {
  static inline Event<int, const Ref<Gift>&> OnSold;
  // Two overloads, so that a hotfix can name either both by 'Price' or one by 'Price( int )'.
  static int Price(int count);
  static int Price(const Text& name);
  static int Twice(int count);
  // Lua gets the reference parameter as a second result and doesn't pass it: good, number =
  // Shop.Parse('four').
  static bool Parse(std::string_view text, int& number);
  static void Ask(int code, std::function<void(int, const Ref<Gift>&)> callback);
  static Ref<Gift> Best(const List<Ref<Gift>>& gifts);
  static List<int32_t> Counts(const List<Ref<Gift>>& gifts);
};

struct Range {  // scripts know nothing of it
  // With this constructor there is no default one, so a script that returns nothing leaves no
  // Range to hand back.
  Range(int from, int to) : from(from), to(to) {}
  int from, to;
  // Lets Length notice a value that was lost or emptied on its way through Lua.
  std::string unit = "centimetres, rounded";
};

class Panel : public Component {
 public:
  Panel();
  ~Panel() override;
  void Created() override;
  virtual Text Title(Mood mood) const;
  virtual int Width(float scale);
  bool IsWide() const { return myCount > 10; }
  static std::optional<Mood> MoodOf(std::optional<int> number);
  static Range RangeOf(int from);
  static int Length(Range range);
  // The last parameter is unnamed and unread here, yet a replacement still receives it.
  int Sum(const Ref<Gift>& gift, int);
  Routine Blink(int times);
  void SetOther(Panel* other);
  // Goes up and down in the bodies of the constructor and destructor, and so shows whether those
  // bodies ran.
  static int sAlive;

  MulAction<const Text&> OnRenamed, OnClosed;
  int myCount = 0;
  Weak<Panel> myOther;
  // A log of which original bodies ran. It isn't listed in COMPONENT; the tests read it from C++.
  std::string steps;

 private:
  int Secret() const;

 public:
  COMPONENT(Panel, Component, myCount, myOther)
};
REGISTER_COMPONENT(Panel)

class Counter : public SceneInstance<Counter> {
 public:
  void Created() override;
  int Next() { return ++myCount; }
  COMPONENT(Counter, Component, myCount)

 private:
  int myCount = 0;
};
REGISTER_COMPONENT(Counter)
void Counter::Created() { SetInstance(); }

// Both overrides call Panel's version by its qualified name, so a replacement of Panel's method
// takes part in the result of this class too.
class WidePanel : public Panel {
 public:
  Text Title(Mood mood) const override;
  int Width(float scale) override { return Panel::Width(scale) + 1; }
  COMPONENT(WidePanel, Panel)
};
REGISTER_COMPONENT(WidePanel)

class PlainPanel : public Panel {  // has no method of its own
 public:
  COMPONENT(PlainPanel, Panel)
};
REGISTER_COMPONENT(PlainPanel)

class Boss : public SceneInstance<Boss> {
 public:
  void Created() override { SetInstance(); }
  COMPONENT(Boss, Component)
};
REGISTER_COMPONENT(Boss)

int Panel::sAlive = 0;
int Panel::Width(float scale) { return static_cast<int>(scale * 10); }
std::optional<Mood> Panel::MoodOf(std::optional<int> number) {
  if (!number) return std::nullopt;
  // The number isn't checked against the enumeration; 5 gives Angry.
  return static_cast<Mood>(*number);
}
Range Panel::RangeOf(int from) { return Range(from, from + 5); }
int Panel::Length(Range range) { return range.unit.empty() ? 0 : range.to - range.from; }
int Shop::Price(int count) { return count * 10; }
int Shop::Price(const Text& name) { return static_cast<int>(name.size()); }
// Calls Price from C++, which shows that a replacement also reaches compiled callers.
int Shop::Twice(int count) { return Price(count) * 2; }
bool Shop::Parse(std::string_view text, int& number) {
  // Takes the length and not the value: 'four' gives 4.
  number = static_cast<int>(text.size());
  return true;
}
void Shop::Ask(int code, std::function<void(int, const Ref<Gift>&)> callback) {
  auto gift = New<Gift>();
  // One more than the code, so that the receiver can tell the two arguments apart.
  gift->Count = code + 1;
  callback(code, gift);
}
// An empty list throws here, and the script sees that as an error with the text 'outside of 0
// items'.
Ref<Gift> Shop::Best(const List<Ref<Gift>>& gifts) { return gifts.back(); }
List<int32_t> Shop::Counts(const List<Ref<Gift>>& gifts) {
  List<int32_t> counts;
  for (auto& gift : gifts) counts.push_back(gift->Count);
  return counts;
}

Panel::Panel() : myCount(1) { ++sAlive; }
Panel::~Panel() { --sAlive; }
void Panel::Created() { steps += "created "; }
Text Panel::Title(Mood mood) const {
  // The first digit is the mood and the second comes from the private method: Angry gives "panel
  // 57".
  return "panel " + std::to_string(static_cast<int>(mood)) + std::to_string(Secret());
}
int Panel::Sum(const Ref<Gift>& gift, int) { return gift->Count + myCount; }
// Logs before each wait, so two blinks take two waits, and the routine ends when it is resumed
// after the second.
Routine Panel::Blink(int times) {
  for (int i = 0; i < times; ++i) {
    steps += "blink ";
    co_await NextFrame();
  }
}
void Panel::SetOther(Panel* other) { myOther = other; }
int Panel::Secret() const { return 7; }
Text WidePanel::Title(Mood mood) const { return "wide " + Panel::Title(mood); }

// Scripts see this free function as a class MsgGiftAdd with a method OnMessage.
static void MsgGiftAdd(Panel& panel, const Gift& gift) { panel.myCount += gift.Count; }

struct Scripts : testing::Test {
  LuaEnv env;
  Panel* panel = (new Node("Panel"))->Add<Panel>();
  Panel* wide = (new Node("Wide"))->Add<WidePanel>();
  void SetUp() override {
    env.Global().Set("panel", panel);
    env.Global().Set("wide", wide);
  }
  // Runs while env still exists, since the panels' destructors may have replacements written in
  // Lua.
  void TearDown() override { World::ShutDown(); }
  // The name "test" turns up in the text of script errors, where a test looks for it.
  void Run(const char* chunk) { env.DoString(chunk, "test"); }
};

TEST_F(Scripts, ReplacesAMethodAndGivesItBack) {
  EXPECT_EQ(Shop::Twice(3), 60);
  Run("hotfix('Shop', 'Price', function(count) return Shop.Price(count) + 1 end)");
  // Price gives 30 + 1, and Twice doubles that to 62.
  EXPECT_EQ(Shop::Twice(3), 62);
  EXPECT_EQ(Shop::Price("abc"), 4);  // every method of that name
  Run("hotfix('Shop', 'Price', nil)");
  // With the parameter types in the name only that overload is replaced; the text one keeps
  // returning the length.
  Run("hotfix('Shop', 'Price( int )', function(count) return 7 end)");
  EXPECT_EQ(Shop::Price(1), 7);
  EXPECT_EQ(Shop::Price("abc"), 3);
  Run("assert(Shop.Price('abcd') == 4)");
}

TEST_F(Scripts, ReplacementHasItsObjectAndDescribedMembers) {
  Run(R"(
    hotfix('Panel', 'Sum', function(self, gift, more)
      self.myCount = self.myCount + more
      self.myOther = self
      assert(self.myOther == self and self == panel)
      gift.Count = gift.Count * 2
      return self:Sum(gift, 0) + 1000
    end))");
  auto gift = New<Gift>();
  gift->Count = 4;
  // myCount becomes 1 + 5 = 6 and the gift's Count 4 x 2 = 8. The original adds them to 14, and
  // the script adds 1000.
  EXPECT_EQ(panel->Sum(gift, 5), 1000 + 8 + 6);
  EXPECT_EQ(panel->myOther, panel);
}

TEST_F(Scripts, ValuesOfEveryKind) {
  // Lists count from 1 as in Lua, and reading past the end gives nil. Setting a map's key to nil
  // removes it. A set can be written as keys with true or false, where false leaves the key out,
  // or as a plain list of its items. Records keep their identity, so the same Gift reached by two
  // paths compares equal and a change through one shows in the other. A fraction given to an
  // integer member is cut off: 2.9 becomes 2.
  Run(R"(
    local gift = Gift{Count = 3, Name = 'hat', Place = Vector3(1, 2, 3), Levels = {5, 6}, Notes = {[7] = 'seven'}}
    assert(gift.Name == 'hat' and #gift.Levels == 2 and gift.Levels[2] == 6 and gift.Notes[7] == 'seven')
    assert(gift.Place + Vector3(1, 0, 0) == Vector3(2, 2, 3) and (gift.Place * 2).z == 6)
    assert(gift.Inner == nil and gift.Levels[3] == nil and gift.Notes[8] == nil)
    assert(Gift({Count = 8}, {}).Count == 8)     -- further arguments don't count

    table.insert(gift.Levels, 9)                 -- lists are the client's own
    table.remove(gift.Levels, 1)
    assert(table.concat({gift.Levels[1], gift.Levels[2]}, ' ') == '6 9' and #gift.Levels == 2)
    for i, level in ipairs(gift.Levels) do gift.Levels[i] = level + i end
    assert(gift.Levels[2] == 11)

    gift.Notes[1], gift.Notes[7] = 'one', nil
    local seen = {}
    for key, note in pairs(gift.Notes) do seen[#seen + 1] = key .. note end
    assert(#seen == 1 and seen[1] == '1one')

    gift.Colors = {[3] = true, [4] = false}
    assert(gift.Colors[3] and not gift.Colors[4] and #gift.Colors == 1)
    gift.Colors = {4, 5}
    assert(gift.Colors[4] and gift.Colors[5] and #gift.Colors == 2)

    gift.Inner = Gift{Count = 4}
    gift.Inner.Inner = gift.Inner
    gift.Others = {gift.Inner, Gift()}
    assert(gift.Others[1] == gift.Inner and gift.Others[1].Inner.Count == 4)
    gift.Inner.Inner = nil
    assert(Shop.Best({gift, gift.Inner}) == gift.Inner and Shop.Best(gift.Others).Count == 0)
    local counts = Shop.Counts({Gift{Count = 5}, gift})
    counts[1] = counts[1] + 1
    assert(#counts == 2 and counts[1] == 6 and counts[2] == 3)
    gift.Count = 2.9
    assert(gift.Count == 2)

    assert(panel:Title(5) == 'panel 57')         -- enumerations are numbers
    local good, number = Shop.Parse('four')
    assert(good == true and number == 4)
  )");
}

TEST_F(Scripts, WhatIsNotDescribedIsPassedOn) {
  // Range is unknown to scripts, so Lua just carries it as a value. It must survive a garbage
  // collection and being passed twice, which fails if the first call moves the string out of it.
  Run(R"(
    assert(not panel:IsWide())                   -- a method of the header
    assert(not Counter.Instance())
    panel:GetNode():AddComponent('Counter')
    assert(Counter.Instance():Next() == 1 and Counter.Instance().myCount == 1)
    assert(Panel.MoodOf(5) == 5 and Panel.MoodOf(nil) == nil)
    local range = Panel.RangeOf(3)
    collectgarbage()
    assert(Panel.Length(range) == 5 and Panel.Length(range) == 5)
    hotfix('Panel', 'MoodOf', function(number) return number and number - 1 end)
    hotfix('Panel', 'RangeOf', function(from) return Panel.RangeOf(from * 2) end)
    hotfix('Panel', 'Length', function(range) return Panel.Length(range) * 100 end))");
  // The replacement takes one off, 6 - 1 = 5, which is Angry. An empty optional arrives as nil,
  // and nil becomes an empty optional again.
  EXPECT_EQ(Panel::MoodOf(6), Mood::Angry);
  EXPECT_EQ(Panel::MoodOf(std::nullopt), std::nullopt);
  EXPECT_EQ(Panel::RangeOf(4).from, 8);
  // The original gives 4 - 1 = 3, and the script makes it 300.
  EXPECT_EQ(Panel::Length(Range(1, 4)), 300);
  Run("hotfix('Panel', 'RangeOf', function() end)");
  EXPECT_THROW(Panel::RangeOf(1), std::exception);  // there is no empty one
}

TEST_F(Scripts, CallsGoToTheActualClassUnlessTheClassIsNamed) {
  // With a colon the call is virtual; with the class name in front it runs exactly that class's
  // method, even for an object of a derived class.
  Run("assert(wide:Title(0) == 'wide panel 07' and Panel.Title(wide, 0) == 'panel 07')");
  // The replaced one is reached through the class that overrides it, and calls its original.
  Run("hotfix('Panel', 'Title', function(self, mood) return 'new ' .. self:Title(mood) end)");
  // WidePanel's override calls Panel::Title, which is replaced. There self:Title must reach
  // Panel's original and not the override again, or the two would call each other without end.
  EXPECT_EQ(wide->Title(Mood::Angry), "wide new panel 57");
  EXPECT_EQ(panel->Title(Mood::Calm), "new panel 07");
  Run("hotfix('Panel', 'Width', function(self, scale) return self:Width(scale * 2) end)");
  // Panel's replacement doubles the scale to 6 and gets 60 from the original; the override adds 1.
  EXPECT_EQ(wide->Width(3), 61);
  // For another object the replacement counts, also while it runs.
  Run("hotfix('Panel', 'Title', function(self, mood) return self == panel and panel:Title(0) .. wide:Title(1) or "
      "'other' end)");
  // For panel itself the original answers "panel 07". For wide the override runs and asks the
  // replacement again, now with another self, which gives "other".
  EXPECT_EQ(panel->Title(Mood::Calm), "panel 07wide other");
}

TEST_F(Scripts, FindTheInstanceOfAClass) {
  Run("assert(Boss.Instance() == nil)");
  // Handed over as a plain Component; it must still equal what Boss.Instance() returns, so objects
  // are compared by identity and not by the type they were passed as.
  env.Global().Set("boss", static_cast<Component*>((new Node("Boss"))->Add<Boss>()));
  // Panel isn't a SceneInstance, so asking for its instance is an error and not nil.
  Run("assert(Boss.Instance() == boss and not pcall(function() return Panel.Instance() end))");
}

TEST_F(Scripts, ConstructorsAndDestructors) {
  Run("count = 0 hotfix('Panel', 'Panel', function(self) self.myCount = 50 end) hotfix('Panel', '~Panel', "
      "function(self) count = count + self.myCount end)");
  // Compared with its earlier value, because the fixture's two panels are counted already.
  int alive = Panel::sAlive;
  auto* made = (new Node("Made"))->Add<Panel>();
  EXPECT_EQ(made->myCount, 50);
  // The body of the constructor was replaced, so its ++sAlive didn't run.
  EXPECT_EQ(Panel::sAlive, alive);
  World::ShutDown();
  // The replaced destructor ran for three panels, the derived one included: 1 + 1 + 50 = 52.
  Run("assert(count == 52) hotfix('Panel', '~Panel', nil)");
}

TEST_F(Scripts, CallbacksPassBothWays) {
  // Ask passes 4 and a gift with a Count of 5, which makes 405. In the replacement the C++
  // callback is a function that Lua can call more than once, and nil arrives as an empty Ref.
  Run(R"(
    Shop.Ask(4, function(code, gift) got = code * 100 + gift.Count end)
    assert(got == 405)
    hotfix('Shop', 'Ask', function(code, callback) callback(code + 1, nil) callback(code, Gift{Count = 1}) end))");
  std::string heard;
  Shop::Ask(1, [&](int code, const Ref<Gift>& gift) { heard += std::to_string(code) + (gift ? "gift " : "none "); });
  EXPECT_EQ(heard, "2none 1gift ");
}

TEST_F(Scripts, RoutinesWaitOnBothSides) {
  Run(R"(
    hotfix('Panel', 'Blink', function(self, times)
      self.myCount = 10
      coroutine.yield()
      self.myCount = 20
      coroutine.yield(self:Blink(times))         -- the original, until it is over
      self.myCount = 30
      coroutine.yield(1.5)
      self.myCount = 40
    end))");
  panel->Run(panel->Blink(2));
  std::string counts;
  // Reads the count before each frame. The 10 is there at once, as the first step runs without
  // waiting for a frame. The second 20 begins the original, whose two waits and end keep the
  // script at 20 for three readings. Then 1.5 seconds at 0.5 a frame give three times 30.
  for (int i = 0; i < 9; ++i) {
    counts += std::to_string(panel->myCount) + " ";
    World::RunFrame(0.5);
  }
  EXPECT_EQ(counts, "10 20 20 20 30 30 30 40 40 ");
  EXPECT_EQ(panel->steps, "created blink blink ");
}

TEST_F(Scripts, FailuresEndTheStepThatCalled) {
  Run("hotfix('Shop', 'Price', function(count) error('broken') end) hotfix('Panel', '~Panel', function() error('late') "
      "end)");
  try {
    Shop::Twice(1);
    // Reached if the error got lost between Lua and the compiled caller.
    FAIL();
  } catch (const ScriptError& error) {
    EXPECT_NE(std::string(error.what()).find("test"), std::string::npos);
    EXPECT_NE(std::string(error.what()).find("broken"), std::string::npos);
  }
  // What the client throws is an error of the script, with its text.
  Run("hotfix('Shop', 'Price') local ok, why = pcall(Shop.Best, {}) assert(not ok and why:find('outside of 0 items'))");
  LogLines lines;  // nothing may be thrown from a destructor
  World::ShutDown();
  // One error for each of the fixture's two panels: the first failure doesn't keep the second from
  // being destroyed.
  ASSERT_EQ(lines.Errors().size(), 2u);
  EXPECT_NE(lines.Errors()[0].find("late"), std::string::npos);
}

TEST_F(Scripts, WhatIsGoneOrWrongIsAnErrorOfTheScript) {
  // The last argument of find turns patterns off, so the dot in 'Panel.Refresh' is an ordinary
  // character. Self-containing tables must end with an error about depth instead of overflowing
  // the stack. Taking levels out of a record keeps that record alive after the list that held it
  // is emptied.
  Run(R"(
    local function fails(f, text)
      local ok, why = pcall(f)
      assert(not ok and why:find(text, 1, true), tostring(why))
    end
    fails(function() hotfix('Panel', 'Refresh', print) end, 'there is no method Panel.Refresh')
    fails(function() panel.myCont = 1 end, 'Panel has no member myCont')
    fails(function() panel.myOther = Gift() end, 'Panel expected')
    fails(function() panel.Sum(Gift(), Gift(), 1) end, 'needs its object first')
    fails(function() panel:Sum(panel, 1) end, 'Gift expected')
    fails(function() Gift{Levels = {1, 'x'}} end, 'a number expected')
    fails(function() Gift().Levels[3] = 1 end, 'item 3 of a list with 0')
    local class = {}
    class.__index = class                        -- it holds itself
    fails(function() Gift().Count = class end, 'nested too deeply')
    local tree = {}
    tree.Branches = {{tree}}
    fails(function() Gift().Fir = tree end, 'nested too deeply')
    local gift = Gift{Others = {Gift{Levels = {1}}}}
    local levels = gift.Others[1].Levels
    gift.Others = nil
    assert(levels[1] == 1)                       -- a record is kept by what is taken from it
    hotfix('Shop', 'Best', function(gifts) kept = gifts return gifts[1] end))");
  auto gift = New<Gift>();
  // The list lasts only for the call, while the script stores it in kept. The gift itself is a Ref
  // and can be returned.
  EXPECT_EQ(Shop::Best({gift}), gift);
  EXPECT_THROW(Run("return #kept"), ScriptError);  // the list was the caller's
  // The script keeps its variable after the object has gone. Writing to it must be an error, while
  // tostring still has to work so that messages can name it.
  Run("old = panel");
  World::ShutDown();
  EXPECT_THROW(Run("old.myCount = 1"), ScriptError);
  Run("assert(tostring(old) == 'a destroyed object')");
}

TEST_F(Scripts, NoWayOut) {
  // Scripts have no functions for files, processes or the environment. Precompiled chunks are
  // refused but source text still loads. A false from getmetatable is what Lua returns when the
  // metatable's __metatable field is false, which also keeps scripts from exchanging it.
  Run(R"(
    assert(not io and not os.execute and not os.remove and not os.getenv and not dofile and not loadfile)
    assert(not package.loadlib and not debug.getregistry and not debug.setmetatable and not pcall(require, 'io'))
    assert(not load(string.dump(function() end)) and load('return 1')() == 1)
    assert(getmetatable(panel) == false and getmetatable(Gift().Levels) == false))");
}

// A class that only inherits a method can have it replaced for its own objects.
TEST_F(Scripts, AnInheritedMethodIsReplacedForItsHeirsAlone) {
  // Clears the log first, so that the result holds just what this one call wrote.
  auto steps = [](Panel* changed) {
    changed->steps.clear();
    changed->Created();
    return changed->steps;
  };
  // WidePanel doesn't define Created, so self:Created() runs the body it inherits from Panel.
  Run("hotfix('WidePanel', 'Created', function(self) self:Created() self.myCount = 9 end)");
  EXPECT_EQ(steps(wide), "created ");
  EXPECT_EQ(wide->myCount, 9);
  EXPECT_EQ(steps(panel), "created ");
  EXPECT_EQ(panel->myCount, 1);
  Run("hotfix('Panel', 'Created', function(self) self.myCount = 5 end)");
  // Empty, because this replacement never calls the original.
  EXPECT_EQ(steps(panel), "");
  EXPECT_EQ(panel->myCount, 5);
  // WidePanel's own replacement still applies, and its call goes to Panel's original and not to
  // Panel's replacement.
  EXPECT_EQ(steps(wide), "created ");
  Run("hotfix('Panel', 'Created', nil)");
  EXPECT_EQ(steps(panel), "created ");
  EXPECT_EQ(steps(wide), "created ");
  EXPECT_EQ(wide->myCount, 9);
  Run("hotfix('PlainPanel', 'Width', function(self, scale) return self:Width(scale) + self.myCount end)");
  // 2 x 10 from the inherited method and 1 from myCount.
  EXPECT_EQ((new Node("Plain"))->Add<PlainPanel>()->Width(2), 21);
  EXPECT_EQ(panel->Width(2), 20);
  // Set to 0 first: if the replacement were still there, it would put the 9 back.
  Run("wide.myCount = 0 hotfix('WidePanel', 'Created', nil)");
  EXPECT_EQ(steps(wide), "created ");
  EXPECT_EQ(wide->myCount, 0);
}

TEST_F(Scripts, OtherThreadsRunTheMethodsThemselves) {
  Run("hotfix('Shop', 'Price', function() return -1 end)");
  int other = 0;
  // A Lua state can't be used by two threads at once, so a hooked method runs its compiled body on
  // another thread. The join comes before the result is read.
  std::thread([&] { other = Shop::Price(1); }).join();
  EXPECT_EQ(other, 10);
  EXPECT_EQ(Shop::Price(1), -1);
}

TEST_F(Scripts, ModulesComeFromTheLoaders) {
  // An empty result means that this loader doesn't know the module. The text it returns is run as
  // a chunk, whose ... holds the name given to require.
  env.AddLoader([](const std::string& module) -> std::optional<std::string> {
    if (module != "a.b") return {};
    return "return {name = ...}";
  });
  Run("assert(require('a.b').name == 'a.b') local ok, why = pcall(require, 'c') assert(why:find(\"no package has the "
      "script 'c'\"))");
}

TEST_F(Scripts, SceneObjectsHaveExtensions) {
  // Roots counts from 1 and follows the order of creation, so the second is the fixture's Wide
  // node. Once it has a parent it is no longer a root.
  Run(R"(
    local node = panel:GetNode()
    node:SetName('Shop')
    node:SetLocalPosition(Vector3(1, 2, 3))
    local button = node:AddComponent('Button')
    button.OnClick:Add(function() clicks = (clicks or 0) + 1 end)
    World.Roots()[2]:SetParent(node, true)
    assert(#node:Children() == 1 and node:Children()[1]:Parent() == node)
    assert(node:Name() == 'Shop' and node:LocalPosition().y == 2 and node:GetComponent('Button') == button)
    assert(World.Find('Shop') == node and node:GetComponent('Slider') == nil and node:Parent() == nil)
    node:AddComponent('Slider'):Destroy()
    assert(node:GetComponent('Slider') == nil))");
  panel->node->Get<Button>()->Click();
  Run("assert(clicks == 1)");
  panel->node->SetActive(false);
  Run("assert(not panel:GetNode():IsActive()) panel:GetNode():SetActive(true)");
  EXPECT_TRUE(panel->node->IsActive());
}

TEST_F(Scripts, AssetsPassFromOneComponentToAnother) {
  auto *icon = panel->node->Add<Picture>(), *other = wide->node->Add<Picture>();
  icon->sprite = New<Sprite>();
  env.Global().Set("icon", icon);
  env.Global().Set("other", other);
  // Both components hold the same sprite; clearing one leaves the other's reference alone. A Gift
  // is refused, as the member keeps its type.
  Run(R"(
    assert(other.sprite == nil)
    other.sprite = icon.sprite
    assert(other.sprite == icon.sprite)
    icon.sprite = nil
    assert(not pcall(function() other.sprite = Gift() end)))");
  EXPECT_TRUE(other->sprite);
  EXPECT_FALSE(icon->sprite);
}

TEST_F(Scripts, TypedContainers) {
  // The element type is given as text and is enforced on insertion. A class such as Gift becomes
  // Ref<Gift> inside a list, a new array is filled with zeros, and an unknown name is an error.
  Run(R"(
    local list = ScriptTypeUtils.NewList('int')
    table.insert(list, 5)
    assert(#list == 1 and not pcall(table.insert, list, 'x'))
    assert(#ScriptTypeUtils.NewArray('float', 3) == 3 and ScriptTypeUtils.NewArray('float', 3)[3] == 0)
    local notes = ScriptTypeUtils.NewDic('int', 'string')
    notes[3] = 'three'
    assert(Gift{Notes = notes}.Notes[3] == 'three')
    assert(ScriptTypeUtils.MakeGenericListType('Gift') == 'List<Ref<Gift>>')
    assert(#ScriptTypeUtils.NewList('Gift') == 0 and not pcall(ScriptTypeUtils.NewList, 'Nothing'))
    assert(#ScriptTypeUtils.NewList('Map<int, Tree>') == 0))");
}

TEST_F(Scripts, EventsOfClassesAndObjects) {
  // The listener on OnClosed belongs to wide and ends with it. OnRenamed has the same type but
  // must stay silent, so its handler would fail if the two were mixed up. The global remove keeps
  // the local sold for a later chunk, because Remove needs the same function.
  Run(R"(
    local function sold(count, gift) heard = (heard or '') .. count .. (gift.Name or '') end
    Shop.OnSold:Add(sold)
    Shop.OnSold:Add(sold)                        -- held once
    Shop.OnSold(2, Gift{Name = 'hat'})
    panel.OnClosed:Add(function(text) heard = heard .. text end, wide)
    panel.OnRenamed:Add(function() error('another event') end)
    remove = function() Shop.OnSold:Remove(sold) end)");
  // This gift has no name, so just the 3 is added to what was heard.
  Shop::OnSold(3, New<Gift>());
  panel->OnClosed(" closed");
  wide->node->Destroy();
  World::RunFrame(0.1);
  panel->OnClosed(" again");  // the listener has gone with its object
  // OnSold is static and outlives this test's Lua environment, so its listener has to go before
  // the end.
  Run("remove()");
  EXPECT_EQ(Shop::OnSold.Count(), 0u);
  Run("assert(heard == '2hat3 closed', heard)");
}

TEST_F(Scripts, HandlersOfPushesAreClassesOfTheirOwn) {
  Run("hotfix('MsgGiftAdd', 'OnMessage', function(panel, gift) MsgGiftAdd.OnMessage(panel, gift) panel.myCount = "
      "panel.myCount * 2 end)");
  Gift gift;
  gift.Count = 4;
  // The original makes it 1 + 4 = 5 and the script doubles that to 10; both work on the caller's
  // panel and not on a copy.
  MsgGiftAdd(*panel, gift);
  EXPECT_EQ(panel->myCount, 10);
}
