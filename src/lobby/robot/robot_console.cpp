// The console on the robot's screen: lines that it types out, and lines that the player types.

#include "account/me.h"
#include "account/nickname_manager.h"
#include "account/player_requests.h"
#include "core/illegal_words.h"
#include "engine/ui/input_field.h"
#include "engine/ui/scroll_view.h"
#include "gm/hidden_debug_menu.h"
#include "lobby/robot/robot_screen.h"
#include "lobby/robot_console_manager.h"
#include "protocol/err_code.h"
#include "protocol/player_text.h"
#include "protocol/text_utils.h"
#include "ui/windows/window_manager.h"

class RobotConsole;

// A line that is typed out. Its tail, such as a cursor or three dots, can be typed again and again.
class RobotTalkText : public LobbyRobotScreenUI {
 public:
  Event<bool> OnTalkEnd;  // The line is done. True: the player has entered something.
  Weak<RobotConsole> Console;
  Text myContent;

  virtual void Prepare();
  virtual void Talk();
  virtual void TalkEnd();          // Called when the whole line is typed out.
  void StopRepeat(bool truncate);  // Freezes the line. With `truncate` only the first character of its tail stays.
  void EachFrame() override;
  COMPONENT(RobotTalkText, LobbyRobotScreenUI, myContent, myMultiLanguageKey, myTalkIndex, myTalkLastIndex, myTalkSpeed,
            myTalkLength, myRepeatLastIndex, myRepeatSpeed, myRepeatCount)

 protected:
  void Measure();
  Animator* OwnAnimator() const { return node->Get<Animator>().get(); }

 private:
  bool Type();
  bool TypeTail();
  void Display();
  Text myMultiLanguageKey;
  float myTalkIndex = 0;          // how many characters are shown
  float myTalkLastIndex = 0;      // how many characters of the tail are missing while it is typed, otherwise 0
  float myTalkSpeed = 0;          // characters a second; 0 shows the line at once
  float myRepeatSpeed = 0;        // characters of the tail a second
  int32_t myTalkLength = 0;       // characters before the tail
  int32_t myRepeatLastIndex = 0;  // characters of the tail
  int32_t myRepeatCount = 0;      // how often the tail is typed; 0 is without end
  int32_t myRepeat = 0;           // how often typing it has begun
  float myTime = 0;
  bool myTalkStart = false, myTalkEnd = false;
};

// {0} of its text is the player's name.
class RobotPlayerNameText : public RobotTalkText {
 public:
  COMPONENT(RobotPlayerNameText, RobotTalkText)

 private:
  void Prepare() override;
};

// {0} of its text is what the player types. A tap on the screen gives it the keyboard.
class RobotInputText : public RobotTalkText {
 public:
  void Prepare() override;
  void TalkEnd() override;
  void OnBtnClick(RobotKey key) override;
  void EachFrame() override;
  COMPONENT(RobotInputText, RobotTalkText, myInputField)

 protected:
  void Enter();  // Freezes the line: what the player has typed is entered.
  Weak<InputField> myInputField;
  bool myInput = false, myEntered = false;

 private:
  Text myOriginContent;
};

// Stands beside the input field: its Return is the OK button.
class RobotInputReturn : public Component {
 public:
  void OnReturn();
  MESSAGES(OnReturn)
  COMPONENT(RobotInputReturn, Component)
};

class RobotInputNameText : public RobotInputText {
 public:
  void HandleNameAccepted();  // The player has a name now.
  COMPONENT(RobotInputNameText, RobotInputText, myClickTip)

 private:
  void Prepare() override;
  void EachFrame() override;
  void OnBtnClick(RobotKey key) override;
  void ProposeName();
  void Submit();
  void HandleRefusal(int32_t errCode);
  void TellError(const Text& error);
  Weak<Node> myClickTip;
  bool myNamed = true;  // whether something is typed, for which the OK button is lit
  Text myRefusedName;   // what was typed when the error below the line came
};

struct RobotCommand {
  Text Command;
  Weak<Node> Output;  // its answer, after which the robot moves
  float AnimationDelay = 0;
  Text Animation;
  int32_t AnimLayer = 0;
  DESCRIBE(RobotCommand, Command, Output, AnimationDelay, Animation, AnimLayer)
};

class RobotCommandInputText : public RobotInputText {
 public:
  COMPONENT(RobotCommandInputText, RobotInputText, myCommandList, NextCommandDelay, DebugCommand, DebugCommand_zh_CN)

 private:
  static constexpr std::string_view ExitCommand = "exit", ExitCommand_zh_CN = "退出", DebugParam = "gmparam ";
  void OnBtnClick(RobotKey key) override;
  void HandleCommand(const Text& typed);
  Routine MoveRobot(RobotCommand command);
  List<RobotCommand> myCommandList;
  float NextCommandDelay = 1;
  Text DebugCommand = "qzwtrkl", DebugCommand_zh_CN = "青枫";
};

// Shows its lines one after the other; the earlier ones stay above.
class RobotConsole : public LobbyRobotScreenUI {
 public:
  void Output();
  void OutputResult(const Node& prefab, Callback<void()> callback);
  void LogError(const Text& str, Callback<void()> logEndCallback, bool clear);
  void RemoveError();
  void OutputTip(const Node& prefab);
  void RemoveTip();
  void ExitConsole();
  void OnBtnClick(RobotKey key) override;
  void EachFrame() override;
  COMPONENT(RobotConsole, LobbyRobotScreenUI, myConsoleErrorPrefab, myScrollView, mySlot, myConsoleInterval,
            EndWhileListEnd, ClearErrorWhileOutput, myInteractTipSlot, myInteractTipEffect, Optional, myConsoleList,
            myConsoleSystemPausePrefab)

 private:
  void HandlePlayerUpdate() override;
  RobotTalkText& Say(const Node& prefab, Node& slot, Callback<void(bool input)> onEnd, const Text& content = {});
  void LeaveLine();
  void OnTalkEnd(bool input);
  void SystemPause();
  List<Weak<Node>> myConsoleList;
  Weak<Node> myConsoleErrorPrefab, mySlot, myInteractTipSlot, myInteractTipEffect, myConsoleSystemPausePrefab;
  Weak<ScrollView> myScrollView;
  float myConsoleInterval = 0;  // seconds from a line that has ended by itself to the next one
  bool EndWhileListEnd = true;  // False: after the last line, that line comes again.
  bool ClearErrorWhileOutput = true;
  int32_t myConsoleIndex = 0;
  Weak<RobotTalkText> myTalk, myConsoleError, myConsoleTip;
  bool myEnd = false;  // All lines are done, and any button closes the console.
};

class LobbyRobotScreenTalkState : public StateBehaviour {
 public:
  COMPONENT(LobbyRobotScreenTalkState, StateBehaviour)

 private:
  void OnStateExit(Animator& animator, const Animator::StateInfo&, int) override {
    if (auto text = animator.node->GetAbove<RobotTalkText>()) text->TalkEnd();
  }
};

// Holding all its buttons for a while starts the console for commands.
class RobotConsoleCommandButton : public Component {
 public:
  void Created() override;
  COMPONENT(RobotConsoleCommandButton, Component, myButtons, myStartDelay)

 private:
  List<Weak<RobotButton>> myButtons;
  float myStartDelay = 3;
  int32_t myButtonDownCount = 0;
};

REGISTER_COMPONENT(RobotTalkText)
REGISTER_COMPONENT(RobotPlayerNameText)
REGISTER_COMPONENT(RobotInputText)
REGISTER_COMPONENT(RobotInputReturn)
REGISTER_COMPONENT(RobotInputNameText)
REGISTER_COMPONENT(RobotCommandInputText)
REGISTER_COMPONENT(RobotConsole)
REGISTER_COMPONENT(LobbyRobotScreenTalkState)
REGISTER_COMPONENT(RobotConsoleCommandButton)

// ---- lines

void RobotTalkText::Prepare() {
  if (!myMultiLanguageKey.empty()) myContent = LanguageManager::GetText(myMultiLanguageKey);
  if (myTalkLength == 0) Measure();  // else the template has set the length
  // A line without a speed isn't typed: it stands there in full from the start.
  if (myTalkSpeed == 0) myTalkIndex = static_cast<float>(myTalkLength);
}

// Counts the characters before the line's tail, such as a cursor. A line without a speed shows them all at once.
void RobotTalkText::Measure() {
  myTalkLength = TextUtils::Length(myContent) - myRepeatLastIndex;
  if (myTalkSpeed == 0) myTalkIndex = static_cast<float>(myTalkLength);
}

void RobotTalkText::Talk() {
  if (auto* animator = OwnAnimator()) return animator->Play("talk");
  myTalkStart = true;
}

void RobotTalkText::TalkEnd() { OnTalkEnd(/*input=*/false); }

// An animator on the node sets itself how much of the line is shown. Without one, Type does.
void RobotTalkText::EachFrame() {
  if (OwnAnimator() || (myTalkStart && Type())) Display();
}

// Goes on typing: first the line without its tail, such as a cursor, then the tail. False once the line has ended.
bool RobotTalkText::Type() {
  if (myTalkIndex < static_cast<float>(myTalkLength)) {
    myTime += FrameTime::delta;
    myTalkIndex = myTime * myTalkSpeed;
    return true;
  }
  // A line whose tail is typed without end is done as soon as the rest stands there.
  if (myRepeatCount <= 0 && !myTalkEnd) {
    myTalkEnd = true;
    TalkEnd();
  }
  bool hasTail = myRepeatLastIndex >= 1;
  return !hasTail || TypeTail();
}

// Types the line's tail, such as three dots, takes it away when it is complete, and types it again: myRepeatCount
// times, or without end. False once the last time is over.
bool RobotTalkText::TypeTail() {
  bool isCompleteOrNew = myTalkLastIndex == 0;
  if (isCompleteOrNew) {
    bool wasLastTime = myRepeatCount >= 1 && myRepeat >= myRepeatCount;
    myTime = 0;
    ++myRepeat;
    if (wasLastTime && !myTalkEnd) {
      myTalkEnd = true;
      myTalkStart = false;
      TalkEnd();
      return false;
    }
    myTalkIndex = static_cast<float>(myTalkLength);  // takes the tail away
  }
  myTime += FrameTime::delta;
  myTalkLastIndex = std::max(0.f, static_cast<float>(myRepeatLastIndex) - myTime * myRepeatSpeed);
  return true;
}

// Shows what is typed by now: myTalkIndex characters or, while the line's tail is typed, all but the myTalkLastIndex
// ones that are missing at its end. The tail, such as a cursor, stands behind the first myTalkLength characters.
void RobotTalkText::Display() {
  int shown = static_cast<int>(myTalkIndex);
  if (myTalkLastIndex > 0) {
    shown = TextUtils::Length(myContent) - static_cast<int>(myTalkLastIndex);
    // When nothing of the tail is missing any more, the next frame shows as much as this one.
    myTalkIndex = static_cast<float>(std::max(shown, myTalkLength));
  }
  // The last Chinese character of a paragraph takes the one before it to the next row if it would stand there alone.
  // While the line grows, a sign without width behind it prevents that, so that nothing jumps to and fro.
  bool isWhole = shown >= TextUtils::Length(myContent);
  node->Get<Label>()->text = Format(isWhole ? "{0}" : "{0}\u200B", TextUtils::Shorten(myContent, std::max(shown, 0)));
}

// Freezes the line. `truncate`: only the first character of its tail stays, as of a blank and a cursor.
void RobotTalkText::StopRepeat(bool truncate) {
  myTalkStart = false;
  int32_t hidden = truncate ? myRepeatLastIndex - 1 : 0;  // characters at the line's end
  myTalkIndex = static_cast<float>(TextUtils::Length(myContent) - hidden);
  myTalkLastIndex = myRepeatSpeed = 0;
  myRepeatLastIndex = 0;
  Display();
}

void RobotPlayerNameText::Prepare() {
  RobotTalkText::Prepare();
  myContent = Format(myContent, Me().Name);
  Measure();
}

// ---- input

void RobotInputText::Prepare() {
  RobotTalkText::Prepare();
  // The template's text has a {0} where the player's words will stand. None are typed yet.
  myOriginContent = myContent;
  myContent = Format(myOriginContent, "");
  Measure();
}

void RobotInputText::EachFrame() {
  myContent = Format(myOriginContent, myInputField->GetText());
  if (myInput && !myEntered) Measure();  // Each typed letter changes the line's length.
  RobotTalkText::EachFrame();
}

// The question stands there in full. Now the player can type his answer.
void RobotInputText::TalkEnd() {
  myInput = true;
  if (auto* animator = OwnAnimator()) animator->Play("input");
  myInputField->StartEditing();

  // A window, such as the question that the back key asks, takes the keyboard away.
  auto& windows = *WindowManager::Instance();
  windows.OnWindowChanged.Add(this, [this, &windows] {
    if (!myEntered && !windows.HasWindowPopup()) myInputField->StartEditing();
  });
}

void RobotInputText::OnBtnClick(RobotKey key) {
  if (key == RobotKey::Screen && myInput) myInputField->StartEditing();
}

void RobotInputReturn::OnReturn() { node->GetAbove<RobotInputText>()->OnBtnClick(RobotKey::RB); }

void RobotInputText::Enter() {
  myEntered = true;
  myInputField->StopEditing();
  StopRepeat(/*truncate=*/true);  // The line's tail is a blank and the cursor. This takes the cursor away.
}

void RobotInputNameText::Prepare() {
  RobotInputText::Prepare();
  Console->OutputTip(*myClickTip);
}

// The button that confirms the name is lit only while one is typed.
void RobotInputNameText::EachFrame() {
  RobotInputText::EachFrame();
  // The error was about the refused name, and would be read as one about the name that the player types now.
  if (!myRefusedName.empty() && myInputField->GetText() != myRefusedName) {
    myRefusedName = "";
    Console->RemoveError();
  }

  bool named = !PlayerText::Trim(myInputField->GetText()).empty();
  if (named == myNamed) return;
  myNamed = named;
  RobotLight::Instance()->LightConfirmButton(named);
}

// The lower left button (LB) proposes a name, the lower right one (RB) sends what is typed.
void RobotInputNameText::OnBtnClick(RobotKey key) {
  if (myEntered) return;
  RobotInputText::OnBtnClick(key);
  if (key == RobotKey::LB) ProposeName();
  if (key == RobotKey::RB) Submit();
  if (myInput && !myEntered) myInputField->StartEditing();  // the press has taken the keyboard away
}

void RobotInputNameText::ProposeName() {
  // The server refuses a name that is too long or has a forbidden word, and the player would then read an error for a
  // name that the game itself has proposed. So it draws until one fits; after 60 tries it takes what comes.
  // Nor does it propose the same word twice, as "FistFist".
  constexpr int kDraws = 60;
  auto isUsable = [](const Text& name) {
    std::string_view firstHalf = std::string_view(name).substr(0, name.size() / 2);
    bool isOneWordTwice = name == std::string(firstHalf) + std::string(firstHalf);
    // CheckLength gives an error code, so 0 is good.
    return !isOneWordTwice && !TextUtils::CheckLength(name) && IllegalWordManager::IsValidName(name);
  };
  Text name = NicknameManager::GetRandomName();
  for (int drawn = 1; drawn < kDraws && !isUsable(name); ++drawn) name = NicknameManager::GetRandomName();
  myInputField->SetText(name);
}

void RobotInputNameText::Submit() {
  Text name = PlayerText::Trim(myInputField->GetText());
  if (name.empty()) return;
  if (int errCode = TextUtils::CheckLength(name))
    return TellError(LanguageManager::GetErrTextParam(errCode, {ToText(Const::NAME_MAX_LENGTH)}));
  Me().ChangeName(name, {this, &RobotInputNameText::HandleNameAccepted}, {this, &RobotInputNameText::HandleRefusal});
}

// The first name is free. If the server asks for a name card all the same, the player has a name already, and only the
// reply that accepted it was lost. So the client fetches that name.
void RobotInputNameText::HandleRefusal(int32_t errCode) {
  auto known = [this](const Ref<PlayerBriefInfo>& info) {
    auto& player = Me();
    if (!info || info->Name.empty()) return;
    player.Name = info->Name;
    player.OnNameChanged();
    HandleNameAccepted();
  };
  if (errCode == ErrCode::PLAYER_NO_CHANGE_NAME_CARD) return OperPlayerGetInfo::DoOperation(Me().Id, {this, known});
  TellError(LanguageManager::GetErrText(errCode));
}

void RobotInputNameText::TellError(const Text& error) {
  myRefusedName = myInputField->GetText();
  Console->LogError(error, {}, /*clear=*/true);
}

// Goes on to the next line. Both the reply and the new record after a reconnect may call this.
void RobotInputNameText::HandleNameAccepted() {
  if (!myEntered) {
    Enter();
    OnTalkEnd(/*input=*/true);
  }
}

// The lower left button (LB) deletes the last letter, the lower right one (RB) enters the command.
void RobotCommandInputText::OnBtnClick(RobotKey key) {
  if (myEntered) return;
  RobotInputText::OnBtnClick(key);
  Text typed = myInputField->GetText();
  if (key == RobotKey::LB && !typed.empty())
    myInputField->SetText(TextUtils::Shorten(typed, TextUtils::Length(typed) - 1));
  if (key == RobotKey::LB && myInput) myInputField->StartEditing();
  if (key != RobotKey::RB) return;
  HandleCommand(typed);  // If its handler throws, the steps below are left out, and the line can be entered again.
  Enter();
  OnTalkEnd(/*input=*/true);  // Nobody hears this if HandleCommand has gone on to another line already.
}

// Carries out a command. Unless that closes the console, Console->Output() then gives the player an empty line for the
// next one.
void RobotCommandInputText::HandleCommand(const Text& typed) {
  Text line = typed;
  for (char& letter : line) letter = letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter - 'A' + 'a') : letter;
  if (line == ExitCommand || line == ExitCommand_zh_CN) return Console->ExitConsole();
  if (line == DebugCommand || line == DebugCommand_zh_CN) {
    HiddenDebugMenu::Show();
    return Console->ExitConsole();
  }
  // What follows "gmparam" is for other parts of the client, which have registered for its first word.
  if (line.starts_with(DebugParam)) {
    RobotConsoleManager::Instance()->FireConsoleEvent(line.substr(DebugParam.size()));
    return Console->Output();
  }
  auto command = std::ranges::find(myCommandList, line, &RobotCommand::Command);
  if (command == myCommandList.end())
    Console->LogError(LanguageManager::GetText("console_command_error", typed), {Console.get(), &RobotConsole::Output},
                      /*clear=*/false);
  else if (command->Output)
    Console->OutputResult(*command->Output, {this, [this, answered = *command] { Run(MoveRobot(answered)); }});
  else
    Console->Output();
}

// The answer to the command is typed out. The robot moves to it, and then the next command can be typed.
Routine RobotCommandInputText::MoveRobot(RobotCommand command) {
  co_await Seconds(command.AnimationDelay);
  if (!command.Animation.empty()) RobotAnimator::Instance()->PlayAnimation(command.Animation, command.AnimLayer);
  co_await Seconds(NextCommandDelay);
  Console->Output();
}

// ---- the page

// Called when the page opens, and with each new record of the player. After a reconnect the record may tell that a name
// was taken, though no reply did.
void RobotConsole::HandlePlayerUpdate() {
  auto* naming = dynamic_cast<RobotInputNameText*>(myTalk.get());
  if (naming && !Me().Name.empty())
    naming->HandleNameAccepted();
  else
    Output();
}

void RobotConsole::EachFrame() { myScrollView->SetNormalizedPosition({0, 0}); }

// Adds a line at the end of `slot`, and begins to type it. `onEnd` is called when it stands there in full.
RobotTalkText& RobotConsole::Say(const Node& prefab, Node& slot, Callback<void(bool)> onEnd, const Text& content) {
  auto& line = *UIUtils::Instantiate(prefab, slot)->Get<RobotTalkText>();
  line.Console = this;
  if (!content.IsAbsent()) line.myContent = content;  // else the template has its own text
  line.OnTalkEnd.Add(this, std::move(onEnd));
  line.Prepare();
  line.Talk();
  return line;
}

// The present line gives way to another one. Should it still end, or the pause after it, that must not bring the next
// line a second time.
void RobotConsole::LeaveLine() {
  if (ClearErrorWhileOutput) RemoveError();
  if (myTalk) myTalk->OnTalkEnd.Clear();
  StopRoutines();
}

// Types out the present line of the list below the earlier ones.
void RobotConsole::Output() {
  if (!myConsoleList.HasIndex(myConsoleIndex)) return;
  LeaveLine();
  myTalk = &Say(*myConsoleList[myConsoleIndex], *mySlot, {this, &RobotConsole::OnTalkEnd});
}

void RobotConsole::OutputResult(const Node& prefab, Callback<void()> callback) {
  Say(prefab, *mySlot, [callback](bool /*input*/) { callback(); });
}

void RobotConsole::LogError(const Text& str, Callback<void()> logEndCallback, bool clear) {
  if (clear) RemoveError();
  myConsoleError = &Say(*myConsoleErrorPrefab, *mySlot, [logEndCallback](bool /*input*/) { logEndCallback(); }, str);
}

void RobotConsole::RemoveError() {
  if (myConsoleError) myConsoleError->node->Destroy();
}

// `input`: the line has ended because the player entered something. Then the next one follows without a pause.
void RobotConsole::OnTalkEnd(bool input) {
  RemoveTip();
  ++myConsoleIndex;
  if (myConsoleIndex < myConsoleList.Count()) {
    if (input || myConsoleInterval <= 0) return Output();
    return After(myConsoleInterval, [this] { Output(); });
  }
  if (!EndWhileListEnd) {
    myConsoleIndex = myConsoleList.Count() - 1;  // The last line comes again with the next Output.
    return;
  }
  if (myConsoleSystemPausePrefab)
    SystemPause();
  else
    ExitConsole();
}

// The last line has ended. The page stays open, so that the player can read it, and a tip asks for a button.
void RobotConsole::SystemPause() {
  LeaveLine();
  OutputTip(*myConsoleSystemPausePrefab);
  myEnd = true;  // Now any button closes the console.
}

// Tells beside the lines what the player can do now, such as to press a button.
void RobotConsole::OutputTip(const Node& prefab) {
  RemoveTip();
  RobotLight::Instance()->AddScreenEffect(*node, myInteractTipEffect);
  myConsoleTip = &Say(prefab, *myInteractTipSlot, /*onEnd=*/{});
}

void RobotConsole::RemoveTip() {
  if (!myConsoleTip) return;
  RobotLight::Instance()->RemoveScreenEffect(*node);
  myConsoleTip->node->Destroy();
  myConsoleTip = nullptr;
}

void RobotConsole::ExitConsole() {
  RemoveTip();
  if (myTalk) myTalk->OnTalkEnd.Clear();  // A line that is still typed must not bring the next one.
  Root->ExitConsole();
}

void RobotConsole::OnBtnClick(RobotKey key) {
  if (myEnd) return ExitConsole();
  if (myTalk) myTalk->OnBtnClick(key);
}

void RobotConsoleCommandButton::Created() {
  for (auto& button : myButtons) {
    button->OnTouchDown.Add(this, [this] {
      ++myButtonDownCount;
      // All of them are held. If one is let go before the delay is over, the console stays closed.
      if (myButtonDownCount == myButtons.Count())
        After(myStartDelay, [] { LobbyRobotScreenUIRoot::Instance()->StartCommand(); });
    });
    button->OnTouchUp.Add(this, [this] {
      --myButtonDownCount;
      StopRoutines();  // ends the wait for the console
    });
  }
}
