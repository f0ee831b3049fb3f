// tools/add_script_hooks.cpp: which methods of a source get a hook, and which heads stop the build.

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <sstream>

namespace {

namespace fs = std::filesystem;

// A file that can't be opened reads as an empty text.
std::string ReadFile(const fs::path& path) {
  std::ifstream in(path);
  return {std::istreambuf_iterator<char>(in), {}};
}

// Runs the real tool on small sources in a folder of its own. The process id in the name keeps
// test programs that run side by side out of each other's files.
struct HooksTool : testing::Test {
  fs::path folder = fs::temp_directory_path() / ("hooks_test_" + std::to_string(getpid()));
  void SetUp() override { fs::create_directories(folder / "inc"); }
  void TearDown() override { fs::remove_all(folder); }
  void Write(const std::string& name, const std::string& text) { std::ofstream(folder / name) << text; }

  // What the tool says, or the hooks that it has set, each with its line.
  std::string Run(const std::string& source) {
    Write("a.cpp", source);
    // The tool is expected next to this test program, whose path Linux gives under /proc/self/exe.
    auto tool = fs::read_symlink("/proc/self/exe").parent_path() / "hooks";
    auto at = folder.string();
    // The command "true" stands where a build has its compiler. It ignores its arguments and
    // succeeds, so a source may use macros and names that nothing declares. What the tool says on
    // its error stream goes to the file "said".
    std::string command = "'" + tool.string() + "' true -DCLIENT_HOOKS -I" + at + "/inc -o " + at + "/out.o -c " + at +
                          "/a.cpp 2> " + at + "/said";
    // A result other than 0 means that the tool refused the source. The message is cut behind the
    // file name, so it begins with the number of the line.
    if (std::system(command.c_str()) != 0) {
      auto said = ReadFile(folder / "said");
      return said.substr(said.find("/a.cpp:") + 7);
    }
    // The copy with the hooks lies beside the object file, under its name without the ending.
    std::istringstream copy(ReadFile(folder / "out"));
    std::string line, found;
    // Counting from -1 gives the third line of the copy the number 1, which is its number in the
    // source.
    for (int number = -1; std::getline(copy, line); ++number) {  // two lines come first
      // One line can hold several hooks. The name is the text between the next two quotes, and the
      // search goes on behind it.
      for (size_t at = 0; (at = line.find("_{0, HookFlags", at)) != line.npos;) {
        size_t name = line.find('"', at) + 1;
        at = line.find('"', name);
        found += std::to_string(number) + " " + line.substr(name, at - name) + "\n";
      }
    }
    return found;
  }
};

TEST_F(HooksTool, FindsEveryMethodOfTheSource) {
  // Far is declared in a header that only a.h includes, so the tool has to follow includes to find
  // it.
  Write("inc/base.h", "class Far { static void Reach(); };\n");
  // The header mixes in what could be taken for a method or hide one: a macro among the members, a
  // default argument with a body, a member that points to a function, overloads and a nested
  // class.
  Write("inc/a.h", R"(
    #include "base.h"
    #define MEMBERS(...)
    template <class T> struct List {};
    class Panel : public Base<Panel, int> {
     public:
      Panel(int count = 3);
      ~Panel();
      static int Count() { return 1; }
      struct Part { void Turn(); };
      MEMBERS(a, b)
      virtual void Refresh(int, const List<int>& items) const;
      static void Refresh();
      bool operator==(const Panel& other) const;
      explicit operator bool() const;
      int Title(std::function<int(int, int)> ask = [](int a, int b) { return a < b; }) const noexcept;
      int (*myFunction)(int);
    };)");
  EXPECT_EQ(Run(R"source(#include "a.h"
REGISTER(Panel)
// void Panel::Comment() {
Panel::Panel(int count)
    : Base{count}, myItems({1, 2}),
      myFunction([](int a) { return a; }) {
}
Panel::~Panel() { const char* text = R"(} void Panel::Text() {)"; char c = '{'; }
void Panel::Refresh(int, const List<int>& items) const {}  void Panel::Refresh() {}
bool Panel::operator==(const Panel& other) const { return 1'000 > 2; }  Panel::operator bool() const { return true; }
void Panel::Part::Turn() {
#if OLD
  if (a) {
#else
  if (b) {
#endif
  }
}
int Panel::sCount = Make(1), Panel::sOther{2};
namespace { struct Own { void Do(); }; void Own::Do() {} }
template <class T> void Shape<T>::Draw() {}
constexpr int Panel::Count() { return 2; }
static int Help(int a) { return a; }
static void MsgPunish(Player& player, const IntMsg& msg) {}
[[gnu::noinline]] auto Far::Reach() -> void {}
#ifdef WIDE
int Panel::Title(std::function<int(int, int)> ask) const noexcept { return 1; }
#else
int Panel::Title(std::function<int(int, int)> ask) const noexcept [[]] { return 2; }
#endif
)source"),
            "6 Panel.Panel(int)\n"
            "8 Panel.~Panel()\n"
            "9 Panel.Refresh(int, List<int>)\n"
            "9 Panel.Refresh()\n"
            "10 Panel.operator==(Panel)\n"
            "10 Panel.operator bool()\n"
            "11 Panel::Part.Turn()\n"
            "20 Own.Do()\n"
            "24 MsgPunish.OnMessage(Player, IntMsg)\n"
            "25 Far.Reach()\n"
            "27 Panel.Count\n"  // which the header defines; with the first method that has its name alone
            "27 Panel.Title(std::function<int(int,int)>)\n"
            "29 Panel.Count\n"
            "29 Panel.Title(std::function<int(int,int)>)\n");
}

// Here the bodies stand inside their classes. Left out are methods without a body, templates,
// constexpr methods, friends, the class local to Turn, the lambda that initializes myAsk and the
// plain function Help. A class in an unnamed namespace has its methods hooked, one in a named
// namespace doesn't. Default arguments don't show in a name: "int b = 2" becomes "int".
TEST_F(HooksTool, FindsThoseWithinTheirClass) {
  EXPECT_EQ(Run(R"source(struct Base { virtual void Show(); };
class Panel final : public Base {
 public:
  explicit Panel(int count) : myCount{count} {}
  ~Panel() {}
  COMPONENT(Panel, Base, myCount)
  const Panel& Self() const { return *this; }
  void Show() override { Run([this] { Hide(); }); }
  static int Add(int a, int b = 2) { return a + b; }
  virtual void Pure() = 0;
  void Elsewhere();
  template <class T>
  void Any(T) {}
  constexpr int Two() const { return 2; }
  friend bool operator<(const Panel&, const Panel&) { return false; }
  struct Part : Base {
    void Turn() { struct Local { void No() {} }; }
  };

 private:
  enum class Kind : int { A, B };
  std::function<int(int)> myAsk = [](int a) { return a; };
  int myCount{3}, myBits : 2;
};
template <class T>
struct Shape { void Draw() {} };
namespace {
struct Own { void Do() {} };
void Help() {}
}  // namespace
namespace named { struct Far { void Do() {} }; }
void Panel::Elsewhere() {}
)source"),
            "4 Panel.Panel(int)\n"
            "5 Panel.~Panel()\n"
            "7 Panel.Self()\n"
            "8 Panel.Show()\n"
            "9 Panel.Add(int, int)\n"
            "17 Panel::Part.Turn()\n"
            "28 Own.Do()\n"
            "32 Panel.Elsewhere()\n");
}

// A head that can't be read must stop the build with its line and a reason, since a method passed
// over in silence would just lack its hook.
TEST_F(HooksTool, StopsAtWhatItCannotRead) {
  const std::pair<const char*, const char*> cases[] = {
      {"\nvoid Lost::Do() {}", "2: error: no included header declares the class Lost\n"},
      {"#define TWO \\\n  1 + \\\n  1\nvoid Lost::Do() {}", "4: error: no included header declares the class Lost\n"},
      {"struct A { void f(); };\nvoid A::g() {}", "2: error: A declares no g\n"},
      {"struct A { void f(int); static void f(char); };\nvoid A::f(long a) {}",
       "2: error: no declaration of f has these types\n"},
      {"struct A { void f(int (&)[2]); };\nvoid A::f(int (&)[2]) {}",
       "2: error: give the parameter int(&)[2] a name\n"},
      {"struct A { auto f(); };\nauto A::f() { return 1; }",
       "2: error: write the result of A::f as a type, without 'inline'\n"},
      {"struct A { void f(); };\nvoid A::f() {\n", "2: error: this bracket is never closed\n"},
      {"struct A { void f(...); };\nvoid A::f(...) {}",
       "2: error: arguments without a type can't be handed to a script\n"},
      {"struct A { int (*f())(); };\nint (*A::f())() { return 0; }", "2: error: give the type of this result a name\n"},
      {"struct A { void f(); };\nHEAD(A, f) {}", "2: error: write this head without a macro\n"},
      {"struct A {\nHEAD(f) {}\n};", "2: error: write this head without a macro\n"},
      {"\n#define GETTER(name) \\\n  int name() const { return 1; }",
       "2: error: write out the methods that this macro makes\n"},
      {"struct A {\nvoid f() QUIET {}\n};", "2: error: the head of this method can't be read\n"},
      {"struct A { void f(); };\nvoid A::f() QUIET {}", "2: error: the head of this method can't be read\n"},
      {"#if A\nvoid A::f() {\n#else\nvoid A::f(int) {\n#endif\n}",
       "3: error: a method must begin and end in the same branch\n"},
  };
  // A source that the tool accepts gives a list of hooks instead, which matches no message.
  // Writing a.cpp anew replaces the source of the round before.
  for (auto [source, message] : cases) EXPECT_EQ(Run(source), message) << source;
}

}  // namespace
