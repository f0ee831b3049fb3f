// Lets scripts replace the methods of a source file. It stands before the compiler's command:
//
//   hooks [launcher …] g++ … -DCLIENT_HOOKS … -o panel.cpp.o -c src/ui/panel.cpp
//
// and hands on the same command for a copy of the source that lies beside the object file. In the copy
// a hook (core/script_hooks.h) follows the opening brace of every method that the source defines, inside or outside of
// its class, on the brace's own line, so that lines, messages and the debugger stay with the source. With
// -DCLIENT_CALLS the methods can only be called by scripts, and those of a namespace without a name not at all. Other
// commands are handed on as they are.
//
// What a class defines in its header can only be called, too. Left alone are templates, constexpr methods and what lies
// in a namespace with a name.
//
// It reads C++ by its tokens, before the compiler does, and knows neither types nor what macros stand for. So a source
// with hooks can't have everything that C++ allows:
//
// - A macro may not make a method, nor a part of a method's head.
// - Parameters have a type (no `...`), and a name when their type is more than a word.
// - The result is written as a type, not as `auto`, `decltype(…)` or behind `inline`.
// - A method is defined with the same words for its types as it is declared with.
// - A method begins and ends in the same branch of an #if.
//
// Whatever it can't read stops the build, with the line and what to write instead. A plugin of the compiler would know
// all of C++, but needs the compiler's own headers, and would have to parse each source twice.

#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <deque>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <memory>
#include <set>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace {

namespace fs = std::filesystem;

bool IsLetter(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; }

template <size_t N>
bool IsOneOf(std::string_view word, const std::array<std::string_view, N>& words) {
  return std::find(words.begin(), words.end(), word) != words.end();
}

struct Token {
  std::string_view text;
  int line;
  size_t matchingBracket;  // of a bracket: the place of the other one
  bool IsName() const { return IsLetter(text[0]) && !std::isdigit(static_cast<unsigned char>(text[0])); }
  bool operator==(std::string_view other) const { return text == other; }
};

// ---- a file as tokens, without comments and preprocessor lines

class File {
 public:
  explicit File(std::string path) : path(std::move(path)) {
    std::ifstream in(this->path, std::ios::binary);
    if (!in) Fail(0, "the file can't be read");
    text.assign(std::istreambuf_iterator<char>(in), {});
    Read();
    tokens.push_back({";", myLine, 0});  // so that looking one ahead is always safe
  }
  File(const File&) = delete;

  [[noreturn]] void Fail(int line, const std::string& what) const {
    throw std::runtime_error(path + ":" + std::to_string(line) + ": error: " + what);
  }
  size_t OffsetOf(const Token& token) const { return static_cast<size_t>(token.text.data() - text.data()); }
  // The text between two places in `tokens`, on one line.
  std::string Join(size_t from, size_t to) const {
    std::string joined;
    for (size_t i = from; i < to; ++i) {
      if (!joined.empty() && IsLetter(joined.back()) && IsLetter(tokens[i].text[0])) joined += ' ';
      joined += tokens[i].text;
    }
    return joined;
  }

  std::string path, text;
  std::vector<Token> tokens;
  std::vector<std::string_view> includes;  // those in quotes
  int methodMacro = 0;                     // the line of a macro that makes a method

 private:
  void Read() {
    std::vector<size_t> open;
    bool lineStart = true;
    while (myAt < text.size()) {
      char c = text[myAt];
      if (c == '\n') {
        ++myAt;
        ++myLine;
        lineStart = true;
      } else if (std::isspace(static_cast<unsigned char>(c)) || c == '\\') {
        ++myAt;
      } else if (text.compare(myAt, 2, "//") == 0) {
        SkipTo("\n");
      } else if (text.compare(myAt, 2, "/*") == 0) {
        SkipTo("*/");
        myAt += 2;
      } else if (c == '#' && lineStart) {
        Directive(open);
      } else {
        lineStart = false;
        size_t start = myAt;
        int line = myLine;
        SkipToken(c);
        tokens.push_back({std::string_view(text).substr(start, myAt - start), line, 0});
        MatchBracket(open);
      }
    }
    if (!open.empty()) Fail(tokens[open.back()].line, "this bracket is never closed");
  }

  void SkipToken(char c) {
    if (IsLetter(c) || (c == '.' && std::isdigit(static_cast<unsigned char>(text[myAt + 1])))) {
      bool number = !IsLetter(c) || std::isdigit(static_cast<unsigned char>(c));
      size_t start = myAt;
      while (myAt < text.size() && (IsLetter(text[myAt]) || (number && (text[myAt] == '.' || text[myAt] == '\''))))
        ++myAt;
      if (!number && text[myAt] == '"' && text[myAt - 1] == 'R' && myAt - start <= 3) SkipRaw();
    } else if (c == '"' || c == '\'') {
      for (++myAt; myAt < text.size() && text[myAt] != c; ++myAt) {
        if (text[myAt] == '\n') Fail(myLine, "a text isn't closed");
        if (text[myAt] == '\\' && text[++myAt] == '\n') ++myLine;
      }
      ++myAt;
    } else if (text.compare(myAt, 2, "::") == 0 || text.compare(myAt, 2, "->") == 0 ||
               text.compare(myAt, 2, "&&") == 0) {
      myAt += 2;
    } else if (text.compare(myAt, 3, "...") == 0) {
      myAt += 3;
    } else {
      ++myAt;
    }
  }
  void SkipRaw() {
    size_t open = text.find('(', myAt);
    SkipTo(")" + text.substr(myAt + 1, open - myAt - 1) + "\"");
    myAt = text.find('"', myAt) + 1;
  }
  void SkipTo(const std::string& end) {
    size_t at = std::min(text.find(end, myAt), text.size());
    myLine += static_cast<int>(std::count(text.begin() + static_cast<std::ptrdiff_t>(myAt),
                                          text.begin() + static_cast<std::ptrdiff_t>(at), '\n'));
    myAt = at;
  }
  void Directive(const std::vector<size_t>& open) {
    size_t start = myAt;
    do {
      ++myAt;
      SkipTo("\n");
    } while (myAt < text.size() && text[myAt - 1] == '\\');
    auto line = std::string_view(text).substr(start, myAt - start);
    line.remove_prefix(std::min(line.find_first_not_of("# \t"), line.size()));
    if (line.starts_with("include")) {
      size_t quote = line.find('"');
      if (quote != line.npos) includes.push_back(line.substr(quote + 1, line.find('"', quote + 1) - quote - 1));
    } else if (line.starts_with("define")) {
      for (size_t brace = 0; (brace = line.find('{', brace + 1)) != line.npos;) {
        auto head = line.substr(0, brace);  // without what may stand between its brackets and the body
        while (!head.empty() && (head.back() == '\\' || IsLetter(head.back()) || std::isspace(head.back())))
          head.remove_suffix(1);
        if (head.ends_with(')')) methodMacro = myLine;
      }
    } else if (line.starts_with("if")) {
      myBranches.push_back(open.size());
    } else if (line.starts_with("endif") && !myBranches.empty()) {
      myBranches.pop_back();
    } else if (line.starts_with("el") && !myBranches.empty() && open.size() != myBranches.back()) {
      // Branches that open or close a block are read only once, so that each bracket is seen once.
      if (myBranches.back() == 0) Fail(myLine, "a method must begin and end in the same branch");
      for (int depth = 1; depth > 0 && myAt < text.size();) {
        SkipTo("\n#");
        if (myAt == text.size()) break;
        ++myAt;
        ++myLine;
        size_t word = text.find_first_not_of("# ", myAt);
        if (text.compare(word, 2, "if") == 0) ++depth;
        if (text.compare(word, 5, "endif") == 0) --depth;
      }
      SkipTo("\n");
      myBranches.pop_back();
    }
  }
  void MatchBracket(std::vector<size_t>& open) {
    char c = tokens.back().text[0];
    size_t at = tokens.size() - 1;
    if (c == '(' || c == '[' || c == '{') open.push_back(at);
    if (c != ')' && c != ']' && c != '}') return;
    constexpr std::string_view kOpening = "([{", kClosing = ")]}";
    if (open.empty() || tokens[open.back()].text[0] != kOpening[kClosing.find(c)])
      Fail(tokens[at].line, "this bracket was never opened");
    tokens[at].matchingBracket = open.back();
    tokens[open.back()].matchingBracket = at;
    open.pop_back();
  }

  size_t myAt = 0;
  int myLine = 1;
  std::vector<size_t> myBranches;  // of each #if, how many brackets were open before it
};

size_t SkipAngles(const std::vector<Token>& tokens, size_t open) {  // to the closing one
  int depth = 0;
  for (size_t i = open;; i = std::max(i, tokens[i].matchingBracket) + 1) {
    if (tokens[i] == "<") ++depth;
    if (tokens[i] == ">" && --depth == 0) return i;
    if (tokens[i] == ";") return i;
  }
}

// From the colon behind a constructor's head, over each member with its brackets, to the body.
size_t SkipMembers(const std::vector<Token>& tokens, size_t at) {
  do {
    for (++at; !(tokens[at] == "(") && !(tokens[at] == "{") && !(tokens[at] == ";"); ++at)
      if (tokens[at] == "<") at = SkipAngles(tokens, at);
    at = std::max(at, tokens[at].matchingBracket) + 1;
    if (tokens[at] == "...") ++at;
  } while (tokens[at] == ",");
  return at;
}

// The name and body of the class or namespace that begins here; none without a body.
struct Scope {
  std::string name;  // with that of the one around it
  size_t body = 0;
};
Scope ReadScope(const std::vector<Token>& tokens, size_t at, const std::string& outer) {
  Scope scope{outer};
  for (++at; tokens[at] == "[";) at = tokens[at].matchingBracket + 1;
  for (size_t first = at; tokens[at].IsName() || tokens[at] == "::"; ++at)
    if (!(tokens[at] == "final"))
      scope.name += (at == first && !outer.empty() ? "::" : "") + std::string(tokens[at].text);
  if (tokens[at] == ":")
    while (!(tokens[at] == "{")) ++at;
  if (tokens[at] == "{") scope.body = at;
  return scope;
}

// ---- parameters

struct Parameter {
  std::string type, name;  // the name may lack
  size_t end;              // behind its last token
};

std::vector<Parameter> ReadParameters(const File& file, size_t open) {
  constexpr std::array<std::string_view, 13> basic{"int",      "char",   "bool", "float", "double",  "long",  "short",
                                                   "unsigned", "signed", "void", "auto",  "wchar_t", "size_t"};
  constexpr std::array<std::string_view, 6> before{"const", "volatile", "struct", "class", "enum", "typename"};
  std::vector<Parameter> list;
  auto& tokens = file.tokens;
  size_t close = tokens[open].matchingBracket, start = open + 1;
  int angles = 0;
  for (size_t i = start; i <= close; ++i) {
    if (i < close && tokens[i].matchingBracket > i)
      i = tokens[i].matchingBracket;
    else if (tokens[i] == "<")
      ++angles;
    else if (tokens[i] == ">")
      --angles;
    if ((i < close && !(tokens[i] == "," && angles == 0)) || i == start) continue;
    size_t end = i, equals = start;
    while (equals < end && !(tokens[equals] == "="))
      equals = tokens[equals].matchingBracket > equals ? tokens[equals].matchingBracket + 1 : equals + 1;
    end = equals;  // a declaration may tell what it takes by default
    size_t first = start, name = end - 1;
    if (tokens[name] == "...") file.Fail(tokens[name].line, "arguments without a type can't be handed to a script");
    while (tokens[first] == "[") first = tokens[first].matchingBracket + 1;  // attributes
    while (name > first && tokens[name] == "]") name = tokens[name].matchingBracket - 1;
    if (tokens[name] == ")")  // void (*name)(int)
      for (name = first; !(tokens[name] == "("); ++name) {
      }
    if (tokens[name] == "(") name = tokens[name].matchingBracket - 1;
    bool named = name > first && tokens[name].IsName() && !IsOneOf(tokens[name].text, basic) &&
                 tokens[name] != "const" && tokens[name - 1] != "::" &&
                 !(name == first + 1 && IsOneOf(tokens[first].text, before));
    if (!named && name != end - 1)
      file.Fail(tokens[name].line, "give the parameter " + file.Join(first, end) + " a name");
    list.push_back({file.Join(first, named ? name : end) + (named ? file.Join(name + 1, end) : ""),
                    named ? std::string(tokens[name].text) : "", end});
    start = i + 1;
  }
  if (list.size() == 1 && list[0].type == "void") list.clear();
  return list;
}

// The types as scripts name them: without const, references and pointers.
std::string PlainTypes(const std::vector<Parameter>& parameters) {
  std::string plain;
  for (auto& parameter : parameters) {
    if (!plain.empty()) plain += ", ";
    std::string type = " " + parameter.type;
    for (size_t at; (at = type.find(" const")) != type.npos;) type.erase(at, 6);
    for (char c : type)
      if (c != '&' && c != '*' && (c != ' ' || (!plain.empty() && IsLetter(plain.back())))) plain += c;
  }
  return plain;
}

// ---- declarations: only they tell which methods are static or virtual

struct Declared {
  const File* file;
  size_t open;  // the bracket of its parameters
  bool isStatic, isVirtual, isConst, isTemplate;
  bool isWhole;  // with its body
};
struct Class {
  std::multimap<std::string, Declared, std::less<>> methods;
  std::vector<std::string> definedInSource;          // those that a source defines, in their order
  std::vector<std::pair<std::string, bool>> events;  // and whether they are static
  bool hidden = false;                               // a template, in a named namespace, or the namespace itself
};

class Classes {
 public:
  Classes(const File& source, const std::vector<std::string>& folders) : myFolders(folders) { Scan(source); }
  // Headers are read in the order of their inclusion, no further than the class needs.
  const Class* Find(const std::string& name) {
    for (;;) {
      if (auto found = myClasses.find(name); found != myClasses.end()) return &found->second;
      if (myNext.empty()) return nullptr;
      auto [from, include] = myNext.front();
      myNext.pop_front();
      Open(*from, include);
    }
  }

 private:
  void Open(const File& from, std::string_view include) {
    auto folders = myFolders;
    folders.push_back(fs::path(from.path).parent_path());
    for (auto& folder : folders) {
      auto path = fs::path(folder) / include;
      if (!fs::exists(path)) continue;
      if (!mySeen.insert(path.lexically_normal()).second) return;
      return Scan(*myFiles.emplace_back(std::make_unique<File>(path)));
    }
  }
  void Scan(const File& file) {
    for (auto include : file.includes) myNext.push_back({&file, include});
    Scan(file, 0, file.tokens.size(), "", false);
  }

  void Scan(const File& file, size_t from, size_t to, const std::string& outer, bool hidden) {
    auto& tokens = file.tokens;
    size_t start = from;  // of the present declaration
    for (size_t i = from; i < to; ++i) {
      auto& token = tokens[i];
      if (token == ";" || token == ":") {
        start = i + 1;
      } else if ((token == "Event" || token == "MulAction") && tokens[i + 1] == "<" && !outer.empty()) {
        bool isStatic = tokens[start] == "static";
        for (i = SkipAngles(tokens, i + 1) + 1; !(tokens[i] == ";") && !(tokens[i] == "("); ++i)
          if (tokens[i].IsName()) myClasses[outer].events.emplace_back(tokens[i].text, isStatic);
        --i;
      } else if (token == "template") {
        i = SkipAngles(tokens, i + 1);
      } else if (token == "enum") {
        while (!(tokens[i + 1] == ";") && !(tokens[i + 1] == "{")) ++i;
      } else if (token == "namespace" || token == "class" || token == "struct") {
        auto [name, body] = ReadScope(tokens, i, outer);
        if (body == 0) continue;
        bool inner = hidden || (token == "namespace" && name != outer) || tokens[start] == "template";
        if (name != outer) myClasses[name].hidden = inner;
        Scan(file, body + 1, tokens[body].matchingBracket, name, inner);
        i = tokens[body].matchingBracket;
        start = i + 1;
      } else if (token == "{") {
        i = token.matchingBracket;
        start = i + 1;
      } else if (token == "(") {
        size_t end = token.matchingBracket + 1;
        while (IsOneOf(tokens[end].text, kMethodSuffixes))
          end = std::max(end, tokens[end + 1] == "(" ? tokens[end + 1].matchingBracket : 0) + 1;
        if (!outer.empty() && i > start && tokens[i - 1].IsName()) {
          auto has = [&](size_t first, size_t last, std::string_view word) {
            return std::any_of(tokens.begin() + first, tokens.begin() + last, [&](auto& t) { return t == word; });
          };
          bool isTemplate = has(start, i, "template") || has(start, i, "operator");
          bool isBuilder = outer.ends_with(tokens[i - 1].text);
          if (i > start + 1 && tokens[end] == ";" && !isTemplate && !isBuilder && !has(start, i, "="))
            myClasses[outer].definedInSource.emplace_back(tokens[i - 1].text);
          myClasses[outer].methods.insert({std::string(tokens[i - 1].text),
                                           {&file, i, has(start, i, "static"),
                                            has(start, i, "virtual") || has(token.matchingBracket, end, "override"),
                                            has(token.matchingBracket, end, "const"), isTemplate, tokens[end] == "{"}});
        }
        i = end - 1;
        if (tokens[end] == ":") i = start = SkipMembers(tokens, end) - 1;
      }
    }
  }

  static constexpr std::array<std::string_view, 6> kMethodSuffixes{"const", "noexcept", "override", "final", "&", "&&"};

  std::vector<std::string> myFolders;
  std::map<std::string, Class> myClasses;
  std::set<std::string> mySeen;
  std::vector<std::unique_ptr<File>> myFiles;
  std::deque<std::pair<const File*, std::string_view>> myNext;
};

// ---- methods

struct Insertion {
  size_t place;
  std::string text;
};

class Source {
 public:
  Source(const File& file, Classes& classes, bool callsOnly)
      : myFile(file), myTokens(file.tokens), myClasses(classes), myCallsOnly(callsOnly) {}

  std::vector<Insertion> Hooks() {
    if (myFile.methodMacro != 0) myFile.Fail(myFile.methodMacro, "write out the methods that this macro makes");
    Declarations(0, myTokens.size(), "");
    return std::move(myHooks);
  }

 private:
  void Declarations(size_t from, size_t to, const std::string& owner) {
    while (from < to) from = Declaration(from, owner);
  }

  // Reads one declaration at the top of the file or of a class, and gives the place behind it.
  size_t Declaration(size_t start, const std::string& owner) {
    auto& first = myTokens[start];
    if (first == "}") return start + 1;  // of extern "C" or a namespace without a name
    if (first == "extern" && myTokens[start + 2] == "{") return start + 3;
    if (first == "namespace" && myTokens[start + 1] == "{" && !myCallsOnly) return start + 2;
    if (myTokens[start + 1] == ":") return start + 2;  // public: and the like
    if (first == "class" || first == "struct") {
      if (auto scope = ReadScope(myTokens, start, owner); scope.body != 0) {
        size_t end = myTokens[scope.body].matchingBracket;
        Declarations(scope.body + 1, end, scope.name);
        return end + 1;
      }
    }
    bool alone = first == "template" || first == "namespace" || first == "friend", isMethod = false;
    for (size_t i = first == "template" ? SkipAngles(myTokens, start + 1) + 1 : start;; ++i) {
      auto& token = myTokens[i];
      if (token == ";") return i + 1;
      if (token == "constexpr" || token == "consteval") alone = true;
      if (token == "operator")
        while (!(myTokens[i + 1] == "(")) ++i;  // its name may be an equals sign
      if (token == "=") {
        while (!(myTokens[i] == ";")) i = std::max(i, myTokens[i].matchingBracket) + 1;
        return i + 1;
      }
      if (token == "{" && isMethod) myFile.Fail(token.line, "the head of this method can't be read");
      if (token == "{") return token.matchingBracket + 1;  // of a namespace, class, list or variable
      if (token == "[") i = token.matchingBracket;
      if (!(token == "(")) continue;

      if (i == start + 1 && !owner.empty() && !IsBuilder(owner, first.text)) {  // a macro among the members
        if (myTokens[token.matchingBracket + 1] == "{") myFile.Fail(token.line, "write this head without a macro");
        return token.matchingBracket + 1;
      }
      size_t open = i;
      if (myTokens[i - 1] == "operator") open = token.matchingBracket + 1;
      auto& next = myTokens[myTokens[open].matchingBracket + 1];
      constexpr std::array<std::string_view, 12> tail{"{",  ":",   "const",    "noexcept", "override", "final",
                                                      "->", "try", "volatile", "requires", "&",        "&&"};
      bool isAttribute = next == "[" && (&next)[1] == "[";
      if (IsOneOf(next.text, tail) || isAttribute) return Function(start, open, alone, owner);
      if (i == start + 1 && next.text != ";" && next.text != "," && myTokens[i + 1] != "*")
        return token.matchingBracket + 1;  // a macro without semicolon
      isMethod |= !alone && i > start + 1 && myTokens[i - 1].IsName() &&
                  (myTokens[i - 2] == "::" || (!owner.empty() && next != ">"));
      i = myTokens[open].matchingBracket;
    }
  }

  size_t Function(size_t start, size_t open, bool alone, const std::string& inside) {
    size_t close = myTokens[open].matchingBracket, body = close + 1, result = 0;
    bool quiet = false, isConst = false;
    for (; !(myTokens[body] == "{") && !(myTokens[body] == ";") && !(myTokens[body] == ":"); ++body) {
      if (myTokens[body] == "const" && result == 0) isConst = true;
      if (myTokens[body] == "noexcept") quiet = true;
      if (myTokens[body] == "->") result = body + 1;
      if (myTokens[body] == "(" || myTokens[body] == "[") body = myTokens[body].matchingBracket;
    }
    if (myTokens[body] == ";") return body + 1;
    size_t resultEnd = body;
    if (myTokens[body] == ":") body = SkipMembers(myTokens, body);
    if (!(myTokens[body] == "{"))
      myFile.Fail(myTokens[open].line, "the list before the constructor's body can't be read");
    size_t end = myTokens[body].matchingBracket + 1;

    // Class::Name or Class::operator==, back from the bracket.
    size_t name = open - 1;
    for (size_t i = start; i < open; ++i)
      if (myTokens[i] == "operator") name = i;
    if (myTokens[name] == ")") myFile.Fail(myTokens[name].line, "give the type of this result a name");
    if (name == start && !alone && inside.empty() && !myTokens[name].text.starts_with("TEST"))
      myFile.Fail(myTokens[name].line, "write this head without a macro");
    if (name > start && myTokens[name - 1] == "~") --name;
    size_t owner = name;
    while (owner > start + 1 && myTokens[owner - 1] == "::" && myTokens[owner - 2].IsName()) owner -= 2;
    bool isFunction = inside.empty() && (name == start || myTokens[name - 1] != "::");
    // The handler of a push is a function that stands for a class of its name.
    bool isHandler = isFunction && name > start && myTokens[name].text.starts_with("Msg");
    if (alone || (isFunction && !isHandler) || (!isFunction && inside.empty() && myTokens[name - 2] == ">")) return end;

    Method method;
    method.line = myTokens[name].line;
    method.parameters = ReadParameters(myFile, open);
    method.isConst = isConst;
    method.quiet = quiet;
    method.waits = IsRoutine(body);
    method.result = result != 0 ? myFile.Join(result, resultEnd) : "";
    if (isHandler) {
      method.owner = myTokens[name].text;
      method.name = "OnMessage";
      method.isStatic = method.isHandler = true;
    } else {
      method.owner = inside.empty() ? myFile.Join(owner, name - 1) : inside;
      method.name = myFile.Join(name, open);
      auto* found = myClasses.Find(method.owner);
      if (!found) myFile.Fail(method.line, "no included header declares the class " + method.owner);
      if (found->hidden) return end;
      method.isBuilder = method.name[0] == '~' || IsBuilder(method.owner, method.name);
      if (method.name[0] == '~') method.quiet = true;
      if (!method.isBuilder) FindDeclaration(*found, method);
      if (ClaimClass(*found, method)) method.parts = found;
      if (myTokens[name] == "operator" && myTokens[name + 1].IsName()) method.result = myFile.Join(name + 1, open);
    }
    if (method.isBuilder) method.result = "void";
    if (method.result.empty()) method.result = Result(start, owner);
    for (auto& parameter : method.parameters) {
      if (parameter.name.empty()) {
        parameter.name = "given" + std::to_string(&parameter - method.parameters.data()) + "_";
        auto& last = myTokens[parameter.end - 1];
        myHooks.push_back({myFile.OffsetOf(last) + last.text.size(), " " + parameter.name});
      }
    }
    // Within its class a method that only scripts call would be left out.
    if (!inside.empty() && !method.isBuilder && !method.isVirtual)
      myHooks.push_back({myFile.OffsetOf(myTokens[start]), "[[gnu::used]] "});
    myHooks.push_back({myFile.OffsetOf(myTokens[body]) + 1, MethodHook(method)});
    return end;
  }

  static bool IsBuilder(const std::string& owner, std::string_view name) {
    return name == std::string_view(owner).substr(owner.rfind(':') + 1);
  }

  // One method speaks for its class, so that only one source does: the first that has its name alone.
  struct Method;
  bool ClaimClass(const Class& owner, const Method& method) {
    for (auto& name : owner.definedInSource)
      if (owner.methods.count(name) == 1) return name == method.name;
    return mySeen.insert(method.owner).second;
  }

  struct Method {
    std::string owner, name, result;
    std::vector<Parameter> parameters;
    const Class* parts = nullptr;  // what else its class has, with the first of its methods
    int line = 0;
    bool isConst = false, isStatic = false, isVirtual = false, quiet = false, waits = false;
    bool isBuilder = false;  // a constructor or destructor
    bool isHandler = false;
  };

  std::string Result(size_t from, size_t to) {
    constexpr std::array<std::string_view, 3> passed{"static", "virtual", "extern"};
    while (from < to && (IsOneOf(myTokens[from].text, passed) || myTokens[from] == "["))
      from = std::max(from, myTokens[from].matchingBracket) + 1;
    auto text = myFile.Join(from, to);
    if (text.empty() || text == "auto" || myTokens[from] == "inline" || myTokens[from] == "decltype")
      myFile.Fail(myTokens[to].line, "write the result of " + myFile.Join(to, to + 3) + " as a type, without 'inline'");
    return text;
  }

  void FindDeclaration(const Class& owner, Method& method) {
    auto [first, last] = owner.methods.equal_range(method.name);
    if (first == last) {
      if (method.name.starts_with("operator")) return;
      myFile.Fail(method.line, method.owner + " declares no " + method.name);
    }
    bool alike = std::all_of(first, last, [&](auto& other) {
      return other.second.isStatic == first->second.isStatic && other.second.isVirtual == first->second.isVirtual;
    });
    for (auto at = first; at != last; ++at) {
      if (alike || PlainTypes(ReadParameters(*at->second.file, at->second.open)) == PlainTypes(method.parameters)) {
        method.isStatic = at->second.isStatic;
        method.isVirtual = at->second.isVirtual;
        return;
      }
    }
    myFile.Fail(method.line, "no declaration of " + method.name + " has these types");
  }

  // Whether a body is that of a routine; those of its lambdas don't count.
  bool IsRoutine(size_t body) {
    for (size_t i = body + 1; i < myTokens[body].matchingBracket; ++i) {
      if (myTokens[i].text.starts_with("co_")) return true;
      auto& before = myTokens[i - 1];
      if (!(myTokens[i] == "[") || (before.IsName() && before != "return") || before == ")" || before == "]") continue;
      for (i = myTokens[i].matchingBracket + 1;
           !(myTokens[i] == "{") && !(myTokens[i] == ";") && !(myTokens[i] == ",");)
        i = std::max(i, myTokens[i].matchingBracket) + 1;
      if (myTokens[i] == "{") i = myTokens[i].matchingBracket;
    }
    return false;
  }

  // The events of a class, and the methods that its header defines.
  std::string ClassHooks(const std::string& owner, const Class& parts) const {
    std::string text;
    for (auto& [name, isStatic] : parts.events) {
      auto event = owner + "::" + name;
      text += "HOOK_EVENT static constinit HookEvent " + name + "_{\"" + name + "\", &typeid(" + owner + "), " +
              (isStatic ? "&" + event + ", 0" : "nullptr, offsetof(" + owner + ", " + name + ")") +
              ", &HookEventKind<decltype(" + event + ")>::type}; ";
    }
    for (auto& [name, method] : parts.methods) {
      auto [first, last] = parts.methods.equal_range(name);
      if (!method.isWhole || method.file == &myFile || IsBuilder(owner, name) ||
          std::any_of(first, last, [](auto& other) { return other.second.isTemplate; }))
        continue;
      std::string types, self = method.isStatic ? "" : "static_cast<" + owner + "*>(call_.self)->";
      for (auto& parameter : ReadParameters(*method.file, method.open))
        types += (types.empty() ? "" : ", ") + parameter.type;
      if (types.find("auto") != types.npos) continue;
      std::string given = name + "(static_cast<decltype(a_)>(a_)...)", run = self + owner + "::" + given;
      if (method.isVirtual) run = "call_.exact ? " + run + " : " + self + given;
      text += "{ using Head_ = decltype(HookHead<" + types + ">::" + (method.isConst ? "Const" : "Of") + "(&" + owner +
              "::" + name + ")); HOOK static constinit HookMethod own_{0, HookFlags<" + owner +
              "> | HookMethod::CallsOnly" + (method.isStatic ? " | HookMethod::Static" : "") + ", \"" + owner + "." +
              name + "\", &typeid(" + owner +
              "), Head_::types, []([[maybe_unused]] HookCall& call_) __attribute__((cold)) "
              "{ Head_::Call([&](auto&&... a_) -> decltype(auto) { return " +
              run + "; }, call_); }}; } ";
    }
    return text;
  }

  std::string MethodHook(const Method& m) {
    std::string types, arguments, unset, copies, given, call = "nullptr";
    for (size_t i = 0; i < m.parameters.size(); ++i) {
      auto& [type, name, end] = m.parameters[i];
      types += "&HookTypeOf<decltype(" + name + ")>::type, ";
      auto argument = (i ? ", " : "") + ("HookArgument<decltype(" + name + ")>(");
      arguments += argument + "call_.arguments[" + std::to_string(i) + "])";
      unset += argument + "nullptr)";
      // What fits a register is copied, so that the method itself may keep it there.
      bool plain = type.ends_with("*") || IsOneOf(type, kPlain);
      if (plain) copies += "auto copy" + std::to_string(i) + "_ = " + name + "; ";
      given += "(void*)&" + (plain ? "copy" + std::to_string(i) + "_" : name) + ", ";
    }
    std::string type = m.isHandler ? "void" : m.owner, result;
    if (!m.isBuilder) {
      std::string self, run = m.isHandler ? m.owner : m.owner + "::" + m.name;
      if (!m.isStatic) self = "static_cast<" + std::string(m.isConst ? "const " : "") + m.owner + "*>(call_.self)->";
      // Within the method the result's type may need another name than before it.
      if (m.result != "void")
        result = "using Result_ = decltype(" + std::string(m.isStatic ? "" : "this->") + run + "(" + unset + ")); ";
      run = self + run + "(" + arguments + ")";
      if (m.isVirtual) run = "call_.exact ? " + run + " : " + self + m.name + "(" + arguments + ")";
      if (m.result != "void") run = "auto&& result_ = " + run + "; call_.GiveResult(&result_)";
      call = "[]([[maybe_unused]] HookCall& call_) __attribute__((cold)) { " + run + "; }";
    }
    std::string text = "{" + (m.parts ? ClassHooks(m.owner, *m.parts) : "") + result, flags = "HookFlags<" + type + ">";
    if (m.isStatic) flags += " | HookMethod::Static";
    if (m.quiet) flags += " | HookMethod::NeverThrows";
    if (myCallsOnly) flags += " | HookMethod::CallsOnly";
    std::string resultType = m.result == "void" ? "void" : "Result_";
    text += "static HookType* const types_[] = {&HookTypeOf<" + resultType + ">::type, " + types +
            "nullptr}; HOOK static constinit HookMethod hook_{0, " + flags + ", \"" + m.owner + "." + m.name + "(" +
            PlainTypes(m.parameters) + ")\", &typeid(" + type + "), types_, " + call + "}; ";
    if (myCallsOnly) return text + "}";
    text += "if (HOOKED(" + type + ", hook_) && hook_.IsReplaced()) [[unlikely]] { " + copies;
    if (!given.empty()) text += "void* given_[] = {" + given + "}; ";
    std::string run = "hook_.Call<" + resultType + ">(" + (m.isStatic ? "nullptr" : "this") +
                      (given.empty() ? ", nullptr)" : ", given_)");
    if (m.waits)
      text += "co_await " + run + "; co_return; ";
    else if (m.result == "void")
      text += run + "; return; ";
    else
      text += "return " + run + "; ";
    return text + "}}";
  }
  static constexpr std::array<std::string_view, 12> kPlain{"int",     "bool",     "float",    "double",
                                                           "int32_t", "uint32_t", "int64_t",  "uint64_t",
                                                           "size_t",  "uint8_t",  "uint16_t", "int16_t"};

  const File& myFile;
  const std::vector<Token>& myTokens;
  Classes& myClasses;
  bool myCallsOnly;
  std::set<std::string> mySeen;  // classes
  std::vector<Insertion> myHooks;
};

void WriteCopy(const File& source, std::vector<Insertion> hooks, const std::string& path) {
  std::sort(hooks.begin(), hooks.end(), [](auto& a, auto& b) { return a.place < b.place; });
  std::ofstream out(path, std::ios::binary);
  // Relative, so that all checkouts share the compiler's cache.
  out << "#include \"core/script_hooks.h\"\n#line 1 \"" << fs::proximate(source.path).string() << "\"\n";
  size_t copiedSize = 0;
  for (auto& hook : hooks) {
    out << std::string_view(source.text).substr(copiedSize, hook.place - copiedSize) << hook.text;
    copiedSize = hook.place;
  }
  out << std::string_view(source.text).substr(copiedSize);
  if (!out.flush()) source.Fail(0, "no copy of it can be written to " + path);
}

}  // namespace

int main(int count, char** words) try {
  std::vector<std::string> command, folders;
  std::string object;
  size_t source = 0;
  bool hooks = false, calls = false;
  for (int i = 1; i < count; ++i) {
    std::string_view word = words[i];
    if (word == "-DCLIENT_HOOKS") {
      hooks = true;
      continue;
    }
    if (word == "-DCLIENT_CALLS") {
      calls = true;
      continue;
    }
    if (word.starts_with("-I")) folders.emplace_back(word.substr(2));
    if (word == "-o" && i + 1 < count) object = words[i + 1];
    command.emplace_back(word);
    if (word == "-c") source = command.size();
  }
  if ((hooks || calls) && source != 0 && command[source].ends_with(".cpp") && object.ends_with(".o")) {
    File file(command[source]);
    Classes classes(file, folders);
    auto copy = object.substr(0, object.size() - 2);
    WriteCopy(file, Source(file, classes, !hooks).Hooks(), copy);
    command.insert(command.end(), {"-iquote", fs::path(file.path).parent_path()});
    command[source] = copy;
  }
  std::vector<char*> rest;
  for (auto& word : command) rest.push_back(word.data());
  rest.push_back(nullptr);
  execvp(rest[0], rest.data());
  std::perror(rest[0]);
  return 127;
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
