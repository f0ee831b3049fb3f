#include "engine/script.h"

#include <gtest/gtest.h>

#include <thread>

#include "core/hotfix.h"
#include "engine/register.h"
#include "engine/world.h"
#include "support/core.h"

// Three classes as the client has them; this file is compiled with hooks.

ENUM(Mood, Calm, Angry = 5)

struct Gift : GSerializable {
  int32_t Count = 0;
  Text Name;
  Vector3 Place;
  List<int32_t> Levels;
  Map<int32_t, Text> Notes;
  Ref<Gift> Inner;
  List<Ref<Gift>> Others;
  RECORD(Gift, GSerializable, Count, Name, Place, Levels, Notes, Inner, Others)
};
static const bool sGift = (RegisterClasses<Gift>(), true);

struct Shop {
  static int Price(int count);
  static int Price(const Text& name);
  static int Twice(int count);
  static bool Parse(std::string_view text, int& number);
  static void Ask(int code, std::function<void(int, const Ref<Gift>&)> callback);
  static Ref<Gift> Best(const List<Ref<Gift>>& gifts);
};

class Panel : public Component {
 public:
  Panel();
  ~Panel() override;
  void Created() override;
  virtual Text Title(Mood mood) const;
  int Sum(const Ref<Gift>& gift, int);
  Routine Blink(int times);
  void SetOther(Panel* other);
  static int sAlive;

  int myCount = 0;
  Weak<Panel> myOther;
  std::string steps;

 private:
  int Secret() const;
  COMPONENT(Panel, Component, myCount, myOther)
};
REGISTER_COMPONENT(Panel)

class WidePanel : public Panel {
 public:
  Text Title(Mood mood) const override;
  COMPONENT(WidePanel, Panel)
};
REGISTER_COMPONENT(WidePanel)

int Panel::sAlive = 0;
int Shop::Price(int count) { return count * 10; }
int Shop::Price(const Text& name) { return static_cast<int>(name.size()); }
int Shop::Twice(int count) { return Price(count) * 2; }
bool Shop::Parse(std::string_view text, int& number) {
  number = static_cast<int>(text.size());
  return true;
}
void Shop::Ask(int code, std::function<void(int, const Ref<Gift>&)> callback) {
  auto gift = New<Gift>();
  gift->Count = code + 1;
  callback(code, gift);
}
Ref<Gift> Shop::Best(const List<Ref<Gift>>& gifts) { return gifts.back(); }

Panel::Panel()
    : myCount(1) {
  ++sAlive;
}
Panel::~Panel() { --sAlive; }
void Panel::Created() { steps += "created "; }
Text Panel::Title(Mood mood) const { return "panel " + std::to_string(static_cast<int>(mood)) + std::to_string(Secret()); }
int Panel::Sum(const Ref<Gift>& gift,
               int) {
  return gift->Count + myCount;
}
Routine Panel::Blink(int times) {
  for (int i = 0; i < times; ++i) {
    steps += "blink ";
    co_await NextFrame();
  }
}
void Panel::SetOther(Panel* other) { myOther = other; }
int Panel::Secret() const { return 7; }
Text WidePanel::Title(Mood mood) const { return "wide " + Panel::Title(mood); }

struct Scripts : testing::Test {
  LuaEnv env;
  Panel* panel = (new Node("Panel"))->Add<Panel>();
  Panel* wide = (new Node("Wide"))->Add<WidePanel>();
  void SetUp() override { env.Global().Set("panel", panel), env.Global().Set("wide", wide); }
  void TearDown() override { World::ShutDown(); }
  void Run(const char* chunk) { env.DoString(chunk, "test"); }
};

TEST_F(Scripts, ReplacesAMethodAndGivesItBack) {
  EXPECT_EQ(Shop::Twice(3), 60);
  Run("hotfix('Shop', 'Price', function(count) return Shop.Price(count) + 1 end)");
  EXPECT_EQ(Shop::Twice(3), 62);
  EXPECT_EQ(Shop::Price("abc"), 4);  // every method of that name
  Run("hotfix('Shop', 'Price', nil)");
  Run("hotfix('Shop', 'Price( int )', function(count) return 7 end)");
  EXPECT_EQ(Shop::Price(1), 7);
  EXPECT_EQ(Shop::Price("abc"), 3);
  Run("assert(Shop.Price('abcd') == 4)");
}
