// Lets scripts replace the methods of a source file. It stands before the compiler's command:
//
//   hooks [launcher …] clang++ … -DCLIENT_HOOKS … -o panel.cpp.o -c src/ui/panel.cpp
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
  size_t matchingBracket;  // for a bracket, the index of the other one; 0 for anything else
  bool IsName() const { return IsLetter(text[0]) && !std::isdigit(static_cast<unsigned char>(text[0])); }
  bool operator==(std::string_view other) const { return text == other; }
};
using Tokens = std::vector<Token>;

// The index behind a token, and behind all that stands in brackets if it opens them.
size_t Next(const Tokens& tokens, size_t index) { return std::max(index, tokens[index].matchingBracket) + 1; }

// ---- a file as tokens, without comments and preprocessor lines

class File {
 public:
  explicit File(std::string path) : path(std::move(path)) {
    std::ifstream in(this->path, std::ios::binary);
    if (!in) Fail(0, "the file can't be read");
    text.assign(std::istreambuf_iterator<char>(in), {});
    Read();
    tokens.push_back({";", myLine, 0});  // With this, looking one ahead is always safe.
  }
  File(const File&) = delete;

  [[noreturn]] void Fail(int line, const std::string& what) const {
    throw std::runtime_error(path + ":" + std::to_string(line) + ": error: " + what);
  }
  size_t OffsetOf(const Token& token) const { return static_cast<size_t>(token.text.data() - text.data()); }
  // The text from one token up to another, on one line.
  std::string Join(size_t from, size_t to) const {
    std::string joined;
    for (size_t i = from; i < to; ++i) {
      if (!joined.empty() && IsLetter(joined.back()) && IsLetter(tokens[i].text[0])) joined += ' ';
      joined += tokens[i].text;
    }
    return joined;
  }

  std::string path;
  std::string text;
  Tokens tokens;
  std::vector<std::string_view> includes;  // those in quotes
  int methodMacro = 0;                     // the line of a macro that makes a method; 0 when there is none

 private:
  void Read() {
    std::vector<size_t> open;  // brackets, by their indexes
    bool isLineStart = true;
    while (myOffset < text.size()) {
      char c = text[myOffset];
      if (c == '\n') {
        ++myOffset;
        ++myLine;
        isLineStart = true;
      } else if (std::isspace(static_cast<unsigned char>(c)) || c == '\\') {
        ++myOffset;
      } else if (StartsWith("//")) {
        SkipTo("\n");
      } else if (StartsWith("/*")) {
        SkipTo("*/");
        myOffset += 2;
      } else if (c == '#' && isLineStart) {
        ReadDirective(open);
      } else {
        isLineStart = false;
        size_t start = myOffset;
        int line = myLine;
        SkipToken(c);
        tokens.push_back({std::string_view(text).substr(start, myOffset - start), line, 0});
        MatchBracket(open);
      }
    }
    if (!open.empty()) Fail(tokens[open.back()].line, "this bracket is never closed");
  }

  bool StartsWith(std::string_view word) const { return text.compare(myOffset, word.size(), word) == 0; }

  // Goes to the next place of this text, or to the end of the file.
  void SkipTo(const std::string& end) {
    size_t found = std::min(text.find(end, myOffset), text.size());
    myLine += static_cast<int>(std::count(text.begin() + static_cast<std::ptrdiff_t>(myOffset),
                                          text.begin() + static_cast<std::ptrdiff_t>(found), '\n'));
    myOffset = found;
  }

  // Goes behind the token that begins here, with `c`.
  void SkipToken(char c) {
    bool isNumber = IsDigit(c) || (c == '.' && IsDigit(text[myOffset + 1]));
    if (IsLetter(c) || isNumber) return SkipWord(isNumber);
    if (c == '"' || c == '\'') return SkipText(c);
    if (StartsWith("::") || StartsWith("->") || StartsWith("&&"))
      myOffset += 2;
    else if (StartsWith("..."))
      myOffset += 3;
    else
      ++myOffset;
  }
  static bool IsDigit(char c) { return std::isdigit(static_cast<unsigned char>(c)); }

  void SkipWord(bool isNumber) {
    size_t start = myOffset;
    auto belongsToIt = [&](char c) { return IsLetter(c) || (isNumber && (c == '.' || c == '\'')); };
    while (myOffset < text.size() && belongsToIt(text[myOffset])) ++myOffset;
    bool isRawText = !isNumber && text[myOffset] == '"' && text[myOffset - 1] == 'R' && myOffset - start <= 3;
    if (isRawText) SkipRawText();
  }
  void SkipText(char quote) {
    ++myOffset;
    while (myOffset < text.size() && text[myOffset] != quote) {
      if (text[myOffset] == '\n') Fail(myLine, "a text isn't closed");
      if (text[myOffset] == '\\') {  // What follows belongs to the text, be it a quote or the end of the line.
        ++myOffset;
        if (text[myOffset] == '\n') ++myLine;
      }
      ++myOffset;
    }
    ++myOffset;
  }
  void SkipRawText() {  // from the quote behind its R
    size_t open = text.find('(', myOffset);
    SkipTo(")" + text.substr(myOffset + 1, open - myOffset - 1) + "\"");
    myOffset = text.find('"', myOffset) + 1;
  }

  void ReadDirective(const std::vector<size_t>& open) {
    size_t start = myOffset;
    int firstLine = myLine;
    SkipTo("\n");
    while (myOffset < text.size() && text[myOffset - 1] == '\\') {  // It goes on in the next line.
      ++myOffset;
      ++myLine;
      SkipTo("\n");
    }

    auto directive = std::string_view(text).substr(start, myOffset - start);
    directive.remove_prefix(std::min(directive.find_first_not_of("# \t"), directive.size()));
    if (directive.starts_with("include")) {
      size_t quote = directive.find('"');
      if (quote == directive.npos) return;
      includes.push_back(directive.substr(quote + 1, directive.find('"', quote + 1) - quote - 1));
    } else if (directive.starts_with("define")) {
      if (MakesMethod(directive)) methodMacro = firstLine;
    } else if (directive.starts_with("if")) {
      myBranches.push_back(open.size());
    } else if (directive.starts_with("endif") && !myBranches.empty()) {
      myBranches.pop_back();
    } else if (directive.starts_with("el") && !myBranches.empty() && open.size() != myBranches.back()) {
      // Branches that open or close a block are read only once, so that each bracket is seen once.
      if (myBranches.back() == 0) Fail(firstLine, "a method must begin and end in the same branch");
      SkipOtherBranches();
    }
  }

  // Whether a macro has a brace behind a list of parameters.
  static bool MakesMethod(std::string_view macro) {
    for (size_t brace = macro.find('{'); brace != macro.npos; brace = macro.find('{', brace + 1)) {
      auto head = macro.substr(0, brace);  // without what may stand between its brackets and the body
      while (!head.empty() && (head.back() == '\\' || IsLetter(head.back()) || std::isspace(head.back())))
        head.remove_suffix(1);
      if (head.ends_with(')')) return true;
    }
    return false;
  }

  void SkipOtherBranches() {  // behind the #endif
    for (int depth = 1; depth > 0 && myOffset < text.size();) {
      SkipTo("\n#");
      if (myOffset == text.size()) break;
      ++myOffset;
      ++myLine;
      size_t word = text.find_first_not_of("# ", myOffset);
      if (text.compare(word, 2, "if") == 0) ++depth;
      if (text.compare(word, 5, "endif") == 0) --depth;
    }
    SkipTo("\n");
    myBranches.pop_back();
  }

  // If the last token is a bracket, notes where the other one stands.
  void MatchBracket(std::vector<size_t>& open) {
    constexpr std::string_view kOpening = "([{";
    constexpr std::string_view kClosing = ")]}";
    char c = tokens.back().text[0];
    size_t index = tokens.size() - 1;
    if (kOpening.find(c) != kOpening.npos) open.push_back(index);
    size_t kind = kClosing.find(c);
    if (kind == kClosing.npos) return;
    if (open.empty() || tokens[open.back()].text[0] != kOpening[kind])
      Fail(tokens[index].line, "this bracket was never opened");
    tokens[index].matchingBracket = open.back();
    tokens[open.back()].matchingBracket = index;
    open.pop_back();
  }

  size_t myOffset = 0;  // the present offset in `text`
  int myLine = 1;
  std::vector<size_t> myBranches;  // for each #if, how many brackets were open before it
};

// From an opening angle bracket to the closing one.
size_t SkipAngles(const Tokens& tokens, size_t open) {
  int depth = 0;
  for (size_t i = open;; i = Next(tokens, i)) {
    if (tokens[i] == ";") return i;  // It was no bracket, but a comparison.
    if (tokens[i] == "<") ++depth;
    if (tokens[i] != ">") continue;
    --depth;
    if (depth == 0) return i;
  }
}

// From the colon behind a constructor's head, over each member with its brackets, to the body.
size_t SkipMembers(const Tokens& tokens, size_t colon) {
  size_t i = colon;  // then each comma
  do {
    for (++i; tokens[i] != "(" && tokens[i] != "{" && tokens[i] != ";"; ++i)
      if (tokens[i] == "<") i = SkipAngles(tokens, i);
    i = Next(tokens, i);
    if (tokens[i] == "...") ++i;
  } while (tokens[i] == ",");
  return i;
}

// A class or namespace.
struct Scope {
  std::string name;  // the name, behind that of the scope around it
  size_t body = 0;   // the index of its opening brace; 0 when it is only declared
};

// `start` is the word "class", "struct" or "namespace".
Scope ReadScope(const Tokens& tokens, size_t start, const std::string& outer) {
  size_t i = start + 1;
  while (tokens[i] == "[") i = tokens[i].matchingBracket + 1;  // attributes
  std::string ownName;
  for (; tokens[i].IsName() || tokens[i] == "::"; ++i)
    if (tokens[i] != "final") ownName += tokens[i].text;

  Scope scope{.name = outer};
  if (!outer.empty() && !ownName.empty()) scope.name += "::";
  scope.name += ownName;
  if (tokens[i] == ":")
    while (tokens[i] != "{") ++i;  // Its bases are skipped.
  if (tokens[i] == "{") scope.body = i;
  return scope;
}

// ---- parameters

struct Parameter {
  std::string type;
  std::string name;  // may lack
  size_t end;        // the index behind its last token
};

// Reads the parameter between two indexes.
Parameter ReadParameter(const File& file, size_t start, size_t end) {
  constexpr std::array<std::string_view, 13> kBasicTypes{"int",  "char",    "bool",     "float",  "double",
                                                         "long", "short",   "unsigned", "signed", "void",
                                                         "auto", "wchar_t", "size_t"};
  constexpr std::array<std::string_view, 6> kBeforeType{"const", "volatile", "struct", "class", "enum", "typename"};
  auto& tokens = file.tokens;
  // A declaration may tell the default value, which is left out.
  size_t equals = start;
  while (equals < end && tokens[equals] != "=") equals = Next(tokens, equals);
  end = equals;

  size_t first = start;
  while (tokens[first] == "[") first = tokens[first].matchingBracket + 1;  // attributes
  size_t name = end - 1;
  if (tokens[name] == "...") file.Fail(tokens[name].line, "arguments without a type can't be handed to a script");
  while (name > first && tokens[name] == "]") name = tokens[name].matchingBracket - 1;
  if (tokens[name] == ")") {  // void (*name)(int)
    name = first;
    while (tokens[name] != "(") ++name;
  }
  if (tokens[name] == "(") name = tokens[name].matchingBracket - 1;

  bool isType = !tokens[name].IsName() || IsOneOf(tokens[name].text, kBasicTypes) || tokens[name] == "const" ||
                tokens[name - 1] == "::" || (name == first + 1 && IsOneOf(tokens[first].text, kBeforeType));
  bool isNamed = name > first && !isType;
  if (isNamed) {
    auto type = file.Join(first, name) + file.Join(name + 1, end);
    return {.type = type, .name = std::string(tokens[name].text), .end = end};
  }
  if (name != end - 1) file.Fail(tokens[name].line, "give the parameter " + file.Join(first, end) + " a name");
  return {.type = file.Join(first, end), .name = "", .end = end};
}

// `open` is the bracket before the first one.
std::vector<Parameter> ReadParameters(const File& file, size_t open) {
  std::vector<Parameter> list;
  auto& tokens = file.tokens;
  size_t close = tokens[open].matchingBracket;
  size_t start = open + 1;  // where the present parameter begins
  int openAngles = 0;
  for (size_t i = start; i < close; i = Next(tokens, i)) {
    if (tokens[i] == "<") ++openAngles;
    if (tokens[i] == ">") --openAngles;
    if (tokens[i] != "," || openAngles != 0) continue;
    list.push_back(ReadParameter(file, start, i));
    start = i + 1;
  }
  if (start < close) list.push_back(ReadParameter(file, start, close));
  if (list.size() == 1 && list[0].type == "void") list.clear();
  return list;
}

// The types as scripts name them: without const, references and pointers.
std::string PlainTypes(const std::vector<Parameter>& parameters) {
  constexpr std::string_view kConst = " const";
  std::string plain;
  for (auto& parameter : parameters) {
    if (!plain.empty()) plain += ", ";
    std::string type = " " + parameter.type;
    for (size_t found = type.find(kConst); found != type.npos; found = type.find(kConst))
      type.erase(found, kConst.size());
    for (char c : type) {
      bool isNeededSpace = c == ' ' && !plain.empty() && IsLetter(plain.back());
      if (isNeededSpace || (c != ' ' && c != '&' && c != '*')) plain += c;
    }
  }
  return plain;
}

// ---- declarations: only they tell which methods are static or virtual

struct Declaration {
  const File* file = nullptr;
  size_t open = 0;  // the bracket before its parameters
  bool isStatic = false;
  bool isVirtual = false;
  bool isConst = false;
  bool isTemplate = false;
  bool isWhole = false;  // It stands there with its body.
};
struct ClassEvent {
  std::string name;
  bool isStatic = false;
};
struct Class {
  std::multimap<std::string, Declaration, std::less<>> methods;
  std::vector<std::string> definedInSource;  // the methods that a source defines, in their order
  std::vector<ClassEvent> events;
  bool isHidden = false;  // a template, in a named namespace, or the namespace itself
};

class Classes {
 public:
  Classes(const File& source, const std::vector<std::string>& folders) : myFolders(folders) { Scan(source); }
  // Headers are read in the order of their inclusion, no further than the class needs. Null when none declares it.
  const Class* Find(const std::string& name) {
    while (true) {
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
      bool isNew = myRead.insert(path.lexically_normal()).second;
      if (isNew) Scan(*myFiles.emplace_back(std::make_unique<File>(path)));
      return;
    }
  }
  void Scan(const File& file) {
    for (auto include : file.includes) myNext.push_back({&file, include});
    Scan(file, 0, file.tokens.size(), /*outer=*/"", /*isHidden=*/false);
  }

  // Notes what is declared between two indexes, in the class `outer`.
  void Scan(const File& file, size_t from, size_t to, const std::string& outer, bool isHidden) {
    auto& tokens = file.tokens;
    size_t start = from;  // where the present declaration begins
    for (size_t i = from; i < to; ++i) {
      auto& token = tokens[i];
      if (token == ";" || token == ":") {
        start = i + 1;
      } else if ((token == "Event" || token == "MulAction") && tokens[i + 1] == "<" && !outer.empty()) {
        i = NoteEvents(tokens, i, tokens[start] == "static", myClasses[outer]);
      } else if (token == "template") {
        i = SkipAngles(tokens, i + 1);
      } else if (token == "enum") {
        while (tokens[i + 1] != ";" && tokens[i + 1] != "{") ++i;
      } else if (token == "namespace" || token == "class" || token == "struct") {
        auto [name, body] = ReadScope(tokens, i, outer);
        if (body == 0) continue;
        bool isNamedSpace = token == "namespace" && name != outer;
        bool isInnerHidden = isHidden || isNamedSpace || tokens[start] == "template";
        if (name != outer) myClasses[name].isHidden = isInnerHidden;
        Scan(file, body + 1, tokens[body].matchingBracket, name, isInnerHidden);
        i = tokens[body].matchingBracket;
        start = i + 1;
      } else if (token == "{") {
        i = token.matchingBracket;
        start = i + 1;
      } else if (token == "(") {
        size_t end = SkipSuffixes(tokens, token.matchingBracket + 1);
        if (!outer.empty() && i > start && tokens[i - 1].IsName()) NoteMethod(file, start, i, end, outer);
        i = end - 1;
        if (tokens[end] != ":") continue;
        i = SkipMembers(tokens, end) - 1;  // The body follows.
        start = i;
      }
    }
  }

  // Notes the events of one declaration. Gives the index of its last token.
  static size_t NoteEvents(const Tokens& tokens, size_t type, bool isStatic, Class& owner) {
    size_t i = SkipAngles(tokens, type + 1) + 1;
    for (; tokens[i] != ";" && tokens[i] != "("; ++i)
      if (tokens[i].IsName()) owner.events.push_back({std::string(tokens[i].text), isStatic});
    return i - 1;
  }

  // From the end of a method's parameters over words like "const" and "noexcept(…)".
  static size_t SkipSuffixes(const Tokens& tokens, size_t i) {
    constexpr std::array<std::string_view, 6> kSuffixes{"const", "noexcept", "override", "final", "&", "&&"};
    while (IsOneOf(tokens[i].text, kSuffixes)) {
      bool hasBrackets = tokens[i + 1] == "(";
      i = hasBrackets ? tokens[i + 1].matchingBracket + 1 : i + 1;
    }
    return i;
  }

  // The declaration goes from `start` to `end`, and `open` is the bracket before its parameters.
  void NoteMethod(const File& file, size_t start, size_t open, size_t end, const std::string& outer) {
    auto& tokens = file.tokens;
    auto has = [&](size_t from, size_t to, std::string_view word) {
      return std::any_of(tokens.begin() + from, tokens.begin() + to, [&](auto& token) { return token == word; });
    };
    std::string name(tokens[open - 1].text);
    size_t close = tokens[open].matchingBracket;
    bool isTemplate = has(start, open, "template") || has(start, open, "operator");
    bool isBuilder = outer.ends_with(name);
    auto& owner = myClasses[outer];
    if (open > start + 1 && tokens[end] == ";" && !isTemplate && !isBuilder && !has(start, open, "="))
      owner.definedInSource.push_back(name);
    owner.methods.insert({name,
                          {.file = &file,
                           .open = open,
                           .isStatic = has(start, open, "static"),
                           .isVirtual = has(start, open, "virtual") || has(close, end, "override"),
                           .isConst = has(close, end, "const"),
                           .isTemplate = isTemplate,
                           .isWhole = tokens[end] == "{"}});
  }

  std::vector<std::string> myFolders;
  std::map<std::string, Class> myClasses;
  std::set<std::string> myRead;  // paths
  std::vector<std::unique_ptr<File>> myFiles;
  std::deque<std::pair<const File*, std::string_view>> myNext;  // files, and what they include
};

// ---- methods

struct Insertion {
  size_t offset;  // where in the source it is put
  std::string text;
};

class Source {
 public:
  Source(const File& file, Classes& classes, bool callsOnly)
      : myFile(file), myTokens(file.tokens), myClasses(classes), myCallsOnly(callsOnly) {}

  std::vector<Insertion> Hooks() {
    if (myFile.methodMacro != 0) myFile.Fail(myFile.methodMacro, "write out the methods that this macro makes");
    ReadDeclarations(0, myTokens.size(), /*owner=*/"");
    return std::move(myHooks);
  }

 private:
  void ReadDeclarations(size_t from, size_t to, const std::string& owner) {
    while (from < to) from = ReadDeclaration(from, owner);
  }

  // Reads one declaration at the top of the file or of the class `owner`, and gives the index behind it.
  size_t ReadDeclaration(size_t start, const std::string& owner) {
    auto& first = myTokens[start];
    if (first == "}") return start + 1;  // It has closed extern "C" or a namespace without a name.
    if (first == "extern" && myTokens[start + 2] == "{") return start + 3;
    if (first == "namespace" && myTokens[start + 1] == "{" && !myCallsOnly) return start + 2;
    if (myTokens[start + 1] == ":") return start + 2;  // public: and the like
    if (first == "class" || first == "struct") {
      auto scope = ReadScope(myTokens, start, owner);
      if (scope.body != 0) {
        size_t end = myTokens[scope.body].matchingBracket;
        ReadDeclarations(scope.body + 1, end, scope.name);
        return end + 1;
      }
    }

    bool isLeftAlone = first == "template" || first == "namespace" || first == "friend";
    bool isMethod = false;  // A head was seen, and only its body may follow.
    for (size_t i = first == "template" ? SkipAngles(myTokens, start + 1) + 1 : start;; ++i) {
      auto& token = myTokens[i];
      if (token == ";") return i + 1;
      if (token == "constexpr" || token == "consteval") isLeftAlone = true;
      if (token == "operator")
        while (myTokens[i + 1] != "(") ++i;  // its name may be an equals sign
      if (token == "=") {
        while (myTokens[i] != ";") i = Next(myTokens, i);
        return i + 1;
      }
      if (token == "{" && isMethod) myFile.Fail(token.line, "the head of this method can't be read");
      if (token == "{") return token.matchingBracket + 1;  // It was the brace of a namespace, class, list or variable.
      if (token == "[") i = token.matchingBracket;
      if (token != "(") continue;

      bool isMemberMacro = i == start + 1 && !owner.empty() && !IsBuilder(owner, first.text);
      if (isMemberMacro) {
        if (myTokens[token.matchingBracket + 1] == "{") myFile.Fail(token.line, "write this head without a macro");
        return token.matchingBracket + 1;
      }
      bool isCallOperator = myTokens[i - 1] == "operator";  // Its name has brackets, too.
      size_t open = isCallOperator ? token.matchingBracket + 1 : i;
      size_t next = myTokens[open].matchingBracket + 1;
      if (BeginsTail(next)) return ReadFunction(start, open, isLeftAlone, owner);
      bool isMacro = i == start + 1 && myTokens[next] != ";" && myTokens[next] != "," && myTokens[i + 1] != "*";
      if (isMacro) return token.matchingBracket + 1;  // without a semicolon
      bool isInClass = myTokens[i - 2] == "::" || (!owner.empty() && myTokens[next] != ">");
      if (!isLeftAlone && i > start + 1 && myTokens[i - 1].IsName() && isInClass) isMethod = true;
      i = myTokens[open].matchingBracket;
    }
  }

  // Whether what stands here can follow on a method's parameters, up to its body.
  bool BeginsTail(size_t index) const {
    constexpr std::array<std::string_view, 12> kTail{"{",  ":",   "const",    "noexcept", "override", "final",
                                                     "->", "try", "volatile", "requires", "&",        "&&"};
    bool isAttribute = myTokens[index] == "[" && myTokens[index + 1] == "[";
    return isAttribute || IsOneOf(myTokens[index].text, kTail);
  }

  // What stands between a method's parameters and its body.
  struct Tail {
    bool isConst = false;
    bool neverThrows = false;
    std::string result;  // the type behind an arrow; empty without one
    size_t body = 0;     // the index of the opening brace, or of the semicolon when there is no body
  };
  Tail ReadTail(size_t open) const {
    Tail tail;
    size_t result = 0;
    size_t i = myTokens[open].matchingBracket + 1;
    for (; myTokens[i] != "{" && myTokens[i] != ";" && myTokens[i] != ":"; ++i) {
      if (myTokens[i] == "const" && result == 0) tail.isConst = true;
      if (myTokens[i] == "noexcept") tail.neverThrows = true;
      if (myTokens[i] == "->") result = i + 1;
      if (myTokens[i] == "(" || myTokens[i] == "[") i = myTokens[i].matchingBracket;
    }
    if (result != 0) tail.result = myFile.Join(result, i);
    tail.body = myTokens[i] == ":" ? SkipMembers(myTokens, i) : i;
    return tail;
  }

  // The name of a function or method, with an index of its first token; `open` is the bracket behind it.
  size_t FindName(size_t start, size_t open, bool isLeftAlone, const std::string& inside) const {
    size_t name = open - 1;
    for (size_t i = start; i < open; ++i)
      if (myTokens[i] == "operator") name = i;
    auto& token = myTokens[name];
    if (token == ")") myFile.Fail(token.line, "give the type of this result a name");
    bool isMacro = name == start && !isLeftAlone && inside.empty() && !token.text.starts_with("TEST");
    if (isMacro) myFile.Fail(token.line, "write this head without a macro");
    bool isDestructor = name > start && myTokens[name - 1] == "~";
    return isDestructor ? name - 1 : name;
  }

  struct Method {
    std::string owner;
    std::string name;
    std::string result;
    std::vector<Parameter> parameters;
    const Class* describedClass = nullptr;  // This method's hook also tells the events and other methods of its class.
    int line = 0;
    bool isConst = false;
    bool isStatic = false;
    bool isVirtual = false;
    bool neverThrows = false;
    bool isRoutine = false;
    bool isBuilder = false;  // a constructor or destructor
    bool isHandler = false;  // It handles a push.
  };

  // Sets the hook of the function or method whose declaration begins at `start`, and gives the index behind it. `open`
  // is the bracket before its parameters, and `inside` the class in whose body it stands, if it does.
  size_t ReadFunction(size_t start, size_t open, bool isLeftAlone, const std::string& inside) {
    Tail tail = ReadTail(open);
    if (myTokens[tail.body] == ";") return tail.body + 1;
    if (myTokens[tail.body] != "{")
      myFile.Fail(myTokens[open].line, "the list before the constructor's body can't be read");
    size_t end = myTokens[tail.body].matchingBracket + 1;

    size_t name = FindName(start, open, isLeftAlone, inside);
    bool isFunction = inside.empty() && (name == start || myTokens[name - 1] != "::");
    // The handler of a push is a function that stands for a class of its name.
    bool isHandler = isFunction && name > start && myTokens[name].text.starts_with("Msg");
    bool isOfTemplate = !isFunction && inside.empty() && myTokens[name - 2] == ">";
    if (isLeftAlone || isOfTemplate || (isFunction && !isHandler)) return end;

    size_t owner = name;  // where the name of its class begins, as in Panel::Part::Turn
    while (owner > start + 1 && myTokens[owner - 1] == "::" && myTokens[owner - 2].IsName()) owner -= 2;

    Method method;
    method.line = myTokens[name].line;
    method.parameters = ReadParameters(myFile, open);
    method.isConst = tail.isConst;
    method.neverThrows = tail.neverThrows;
    method.isRoutine = IsRoutine(tail.body);
    method.result = tail.result;
    if (isHandler) {
      method.owner = myTokens[name].text;
      method.name = "OnMessage";
      method.isStatic = true;
      method.isHandler = true;
    } else {
      method.owner = inside.empty() ? myFile.Join(owner, name - 1) : inside;
      method.name = myFile.Join(name, open);
      auto* found = myClasses.Find(method.owner);
      if (!found) myFile.Fail(method.line, "no included header declares the class " + method.owner);
      if (found->isHidden) return end;
      bool isDestructor = method.name[0] == '~';
      method.isBuilder = isDestructor || IsBuilder(method.owner, method.name);
      if (isDestructor) method.neverThrows = true;
      if (!method.isBuilder) FindDeclaration(*found, method);
      if (ClaimClass(*found, method)) method.describedClass = found;
      bool convertsToType = myTokens[name] == "operator" && myTokens[name + 1].IsName();
      if (convertsToType) method.result = myFile.Join(name + 1, open);
    }
    if (method.isBuilder) method.result = "void";
    if (method.result.empty()) method.result = ReadResult(start, owner);

    NameParameters(method);
    // Within its class a method that only scripts call would be left out.
    if (!inside.empty() && !method.isBuilder && !method.isVirtual)
      myHooks.push_back({myFile.OffsetOf(myTokens[start]), "[[gnu::used]] "});
    myHooks.push_back({myFile.OffsetOf(myTokens[tail.body]) + 1, MethodHook(method)});
    return end;
  }

  static bool IsBuilder(const std::string& owner, std::string_view name) {
    return name == std::string_view(owner).substr(owner.rfind(':') + 1);
  }

  // One method speaks for its class, so that only one source does: the first that has its name alone.
  bool ClaimClass(const Class& owner, const Method& method) {
    for (auto& name : owner.definedInSource)
      if (owner.methods.count(name) == 1) return name == method.name;
    return myClaimed.insert(method.owner).second;
  }

  // The result that stands before a method's name.
  std::string ReadResult(size_t from, size_t to) {
    constexpr std::array<std::string_view, 3> kPassed{"static", "virtual", "extern"};
    while (from < to && (IsOneOf(myTokens[from].text, kPassed) || myTokens[from] == "[")) from = Next(myTokens, from);
    auto text = myFile.Join(from, to);
    if (text.empty() || text == "auto" || myTokens[from] == "inline" || myTokens[from] == "decltype")
      myFile.Fail(myTokens[to].line, "write the result of " + myFile.Join(to, to + 3) + " as a type, without 'inline'");
    return text;
  }

  // Gives names to the parameters that have none, so that the hook can hand them on.
  void NameParameters(Method& method) {
    for (size_t i = 0; i < method.parameters.size(); ++i) {
      auto& parameter = method.parameters[i];
      if (!parameter.name.empty()) continue;
      parameter.name = "given" + std::to_string(i) + "_";
      auto& last = myTokens[parameter.end - 1];
      myHooks.push_back({myFile.OffsetOf(last) + last.text.size(), " " + parameter.name});
    }
  }

  // Takes over from the method's declaration whether it is static or virtual.
  void FindDeclaration(const Class& owner, Method& method) {
    auto [first, last] = owner.methods.equal_range(method.name);
    if (first == last) {
      if (method.name.starts_with("operator")) return;
      myFile.Fail(method.line, method.owner + " declares no " + method.name);
    }
    bool areAlike = std::all_of(first, last, [&](auto& other) {
      return other.second.isStatic == first->second.isStatic && other.second.isVirtual == first->second.isVirtual;
    });
    for (auto candidate = first; candidate != last; ++candidate) {
      auto& declaration = candidate->second;
      if (!areAlike && PlainTypes(ReadParameters(*declaration.file, declaration.open)) != PlainTypes(method.parameters))
        continue;
      method.isStatic = declaration.isStatic;
      method.isVirtual = declaration.isVirtual;
      return;
    }
    myFile.Fail(method.line, "no declaration of " + method.name + " has these types");
  }

  // Whether a body is that of a routine; those of its lambdas don't count.
  bool IsRoutine(size_t body) {
    for (size_t i = body + 1; i < myTokens[body].matchingBracket; ++i) {
      if (myTokens[i].text.starts_with("co_")) return true;
      auto& before = myTokens[i - 1];
      bool isIndex = (before.IsName() && before != "return") || before == ")" || before == "]";
      bool isLambda = myTokens[i] == "[" && !isIndex;
      if (!isLambda) continue;
      i = myTokens[i].matchingBracket + 1;
      while (myTokens[i] != "{" && myTokens[i] != ";" && myTokens[i] != ",") i = Next(myTokens, i);
      if (myTokens[i] == "{") i = myTokens[i].matchingBracket;
    }
    return false;
  }

  // ---- what is written behind a method's opening brace; core/script_hooks.h has the classes and macros of it

  // The events of a class, and the methods that its header defines.
  std::string ClassHooks(const std::string& owner, const Class& described) const {
    std::string text;
    for (auto& [name, isStatic] : described.events) {
      auto event = owner + "::" + name;
      text += "HOOK_EVENT static constinit HookEvent " + name + "_{\"" + name + "\", &typeid(" + owner + "), " +
              (isStatic ? "&" + event + ", 0" : "nullptr, offsetof(" + owner + ", " + name + ")") +
              ", &HookEventKind<decltype(" + event + ")>::type}; ";
    }
    for (auto& [name, method] : described.methods) {
      auto [first, last] = described.methods.equal_range(name);
      bool hasTemplate = std::any_of(first, last, [](auto& other) { return other.second.isTemplate; });
      if (!method.isWhole || method.file == &myFile || IsBuilder(owner, name) || hasTemplate) continue;
      std::string types;
      for (auto& parameter : ReadParameters(*method.file, method.open))
        types += (types.empty() ? "" : ", ") + parameter.type;
      if (types.find("auto") != types.npos) continue;

      std::string self = method.isStatic ? "" : "static_cast<" + owner + "*>(call_.self)->";
      std::string given = name + "(static_cast<decltype(a_)>(a_)...)";
      std::string run = self + owner + "::" + given;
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

  // The hook of a method, and the check whether a script replaces it.
  std::string MethodHook(const Method& method) {
    // The parameters in the forms in which the text below needs them.
    std::string types;      // for `types_`
    std::string arguments;  // what a script gives, for a call of the method
    std::string unset;      // the same without values, to ask for the result's type
    std::string copies;     // What fits a register is copied, so that the method itself may keep it there.
    std::string given;      // for `given_`, which the script gets
    for (size_t i = 0; i < method.parameters.size(); ++i) {
      auto& [type, name, end] = method.parameters[i];
      std::string number = std::to_string(i);
      types += "&HookTypeOf<decltype(" + name + ")>::type, ";
      std::string argument = (i > 0 ? ", " : "") + ("HookArgument<decltype(" + name + ")>(");
      arguments += argument + "call_.arguments[" + number + "])";
      unset += argument + "nullptr)";
      bool fitsRegister = type.ends_with("*") || IsOneOf(type, kNumberTypes);
      if (fitsRegister) copies += "auto copy" + number + "_ = " + name + "; ";
      given += "(void*)&" + (fitsRegister ? "copy" + number + "_" : name) + ", ";
    }

    // How a script calls the method.
    bool isVoid = method.result == "void";
    std::string call = "nullptr";
    std::string resultAlias;  // Within the method the result's type may need another name than before it.
    if (!method.isBuilder) {
      std::string self;
      if (!method.isStatic)
        self = "static_cast<" + std::string(method.isConst ? "const " : "") + method.owner + "*>(call_.self)->";
      std::string function = method.isHandler ? method.owner : method.owner + "::" + method.name;
      if (!isVoid)
        resultAlias = "using Result_ = decltype(" + std::string(method.isStatic ? "" : "this->") + function + "(" +
                      unset + ")); ";
      std::string run = self + function + "(" + arguments + ")";
      if (method.isVirtual) run = "call_.exact ? " + run + " : " + self + method.name + "(" + arguments + ")";
      if (!isVoid) run = "auto&& result_ = " + run + "; call_.GiveResult(&result_)";
      call = "[]([[maybe_unused]] HookCall& call_) __attribute__((cold)) { " + run + "; }";
    }

    std::string ownerType = method.isHandler ? "void" : method.owner;
    std::string resultType = isVoid ? "void" : "Result_";
    std::string flags = "HookFlags<" + ownerType + ">";
    if (method.isStatic) flags += " | HookMethod::Static";
    if (method.neverThrows) flags += " | HookMethod::NeverThrows";
    if (myCallsOnly) flags += " | HookMethod::CallsOnly";
    std::string text = "{";
    if (method.describedClass) text += ClassHooks(method.owner, *method.describedClass);
    text += resultAlias + "static HookType* const types_[] = {&HookTypeOf<" + resultType + ">::type, " + types +
            "nullptr}; HOOK static constinit HookMethod hook_{0, " + flags + ", \"" + method.owner + "." + method.name +
            "(" + PlainTypes(method.parameters) + ")\", &typeid(" + ownerType + "), types_, " + call + "}; ";
    if (myCallsOnly) return text + "}";

    std::string object = method.isStatic ? "nullptr" : "this";
    text += "if (HOOKED(" + ownerType + ", hook_) && hook_.IsReplaced(" + object + ")) [[unlikely]] { " + copies;
    if (!given.empty()) text += "void* given_[] = {" + given + "}; ";
    std::string run = "hook_.Call<" + resultType + ">(" + object + (given.empty() ? ", nullptr)" : ", given_)");
    if (method.isRoutine)
      text += "co_await " + run + "; co_return; ";
    else if (isVoid)
      text += run + "; return; ";
    else
      text += "return " + run + "; ";
    return text + "}}";
  }
  static constexpr std::array<std::string_view, 12> kNumberTypes{"int",     "bool",     "float",    "double",
                                                                 "int32_t", "uint32_t", "int64_t",  "uint64_t",
                                                                 "size_t",  "uint8_t",  "uint16_t", "int16_t"};

  const File& myFile;
  const Tokens& myTokens;
  Classes& myClasses;
  const bool myCallsOnly;           // Scripts can call the methods, but not replace them.
  std::set<std::string> myClaimed;  // the classes that ClaimClass has given to a method here
  std::vector<Insertion> myHooks;
};

void WriteCopy(const File& source, std::vector<Insertion> hooks, const std::string& path) {
  std::sort(hooks.begin(), hooks.end(), [](auto& a, auto& b) { return a.offset < b.offset; });
  std::ofstream out(path, std::ios::binary);
  // Relative, so that all checkouts share the compiler's cache.
  out << "#include \"core/script_hooks.h\"\n#line 1 \"" << fs::proximate(source.path).string() << "\"\n";
  size_t copiedSize = 0;
  for (auto& hook : hooks) {
    out << std::string_view(source.text).substr(copiedSize, hook.offset - copiedSize) << hook.text;
    copiedSize = hook.offset;
  }
  out << std::string_view(source.text).substr(copiedSize);
  if (!out.flush()) source.Fail(0, "no copy of it can be written to " + path);
}

}  // namespace

int main(int count, char** words) try {
  std::vector<std::string> command;  // the compiler's
  std::vector<std::string> folders;
  std::string object;
  size_t source = 0;  // the index of its path in `command`; 0 when nothing is compiled
  bool setsHooks = false;
  bool setsCalls = false;
  for (int i = 1; i < count; ++i) {
    std::string_view word = words[i];
    if (word == "-DCLIENT_HOOKS") {
      setsHooks = true;
      continue;
    }
    if (word == "-DCLIENT_CALLS") {
      setsCalls = true;
      continue;
    }
    if (word.starts_with("-I")) folders.emplace_back(word.substr(2));
    if (word == "-o" && i + 1 < count) object = words[i + 1];
    command.emplace_back(word);
    if (word == "-c") source = command.size();
  }

  if ((setsHooks || setsCalls) && source != 0 && command[source].ends_with(".cpp") && object.ends_with(".o")) {
    File file(command[source]);
    Classes classes(file, folders);
    auto copy = object.substr(0, object.size() - 2);
    WriteCopy(file, Source(file, classes, /*callsOnly=*/!setsHooks).Hooks(), copy);
    // The copy is as old as the source. Were it newer than the beginning of this command, each build would compile it.
    fs::last_write_time(copy, fs::last_write_time(file.path));
    command.insert(command.end(), {"-iquote", fs::path(file.path).parent_path()});
    command[source] = copy;
  }

  std::vector<char*> arguments;
  for (auto& word : command) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  execvp(arguments[0], arguments.data());
  std::perror(arguments[0]);
  return 127;
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
