#include "lobby/questionnaires.h"

#include "account/me.h"
#include "protocol/req_type.h"
#include "ui/dialogs/prompts.h"
#include "ui/err_utils.h"
#include "ui/parts.h"
#include "ui/windows/window_opening.h"

class OptionItem : public Component {
 public:
  Event<OptionItem&, bool> OnSelect;
  Weak<Toggle> myToggle;
  void Init(const Ref<Option>& option);
  bool IsSelect() const { return myToggle->IsOn(); }
  bool HasInput() const { return bool(myInput); }  // The player can add some words to this option.
  int32_t OptionId() const { return myOption->OptionId; }
  Text GetAnswer() const { return myInput ? myInput->GetText() : Text(); }  // absent for an option without a field
  COMPONENT(OptionItem, Component, myToggle, myText, Optional, myInput)

 private:
  void OnToggle(bool value);
  Weak<InputField> myInput;
  Weak<Label> myText;
  Ref<Option> myOption;
};

REGISTER_COMPONENT(OptionItem)
REGISTER_COMPONENT(QuestionnairePanel)

static bool Meets(const Player& player, QuestionnaireConditionType type, int32_t value) {
  switch (type) {
    using enum QuestionnaireConditionType;
    case LevelGreaterEqual:
      return player.Level >= value;
    case LevelEqual:
      return player.Level == value;
    case LevelLessEqual:
      return player.Level <= value;
    case RankGreaterEqual:
      return player.Rank >= value;
    case RankEqual:
      return player.Rank == value;
    case RankLessEqual:
      return player.Rank <= value;
    case PayAmountGreaterEqual:
      return player.PayAmount.ToDouble() >= value;
    case PayAmountLessEqual:
      return player.PayAmount.ToDouble() <= value;
  }
  return false;
}

Ref<Questionnaire> FindOpenQuestionnaire(const Player& player) {
  for (auto& questions : player.AllQuestionnaires) {
    bool isCompleted = player.CompletedQuestionnaires.contains(questions->QuestionnaireId);
    if (!isCompleted && Meets(player, questions->ConditionType, questions->ConditionValue)) return questions;
  }
  return nullptr;
}

void OperPlayerGetAllQuestionnaire::DoOperation(Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_ALL_QUESTIONNAIRE, {}, ErrUtils::ShowErrorUnlessOffline,
                          [=](const PlayerGetAllQuestionnaireResponse& rep) {
                            // Made of the items, the list is there even if the server's is absent. An absent one
                            // would be fetched again.
                            auto& all = rep.QuestionnaireInfos;
                            Me().AllQuestionnaires = {all.begin(), all.end()};
                            callback();
                          });
}

void OperPlayerGetQuestionnaire::DoOperation(int32_t id, Callback<void(const Ref<Questionnaire>&)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_QUESTIONNAIRE, id, ErrUtils::ShowErrorUnlessOffline,
                          [=](const SeriResponse& rep) { callback(rep.myVal.As<Questionnaire>()); });
}

void OperPlayernswerQuestionnaire::DoOperation(int32_t id, const List<Ref<Answer>>& answers,
                                               Callback<void()> callback) {
  auto req = New<PlayerAnswerQuestionnaireRequest>();
  req->QuestionnaireId = id;
  req->Answers = answers;
  auto refused = [=](int32_t errCode) {
    callback();  // The questionnaire closes in any case.
    ShowError(errCode);
  };
  auto taken = [=] {
    callback();
    Me().AnswerQuestionnaire(id);
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_ANSWER_QUESTIONNAIRE, req, refused, taken, /*retryOnce=*/true);
}

void OptionItem::Init(const Ref<Option>& option) {
  myOption = option;
  myText->text = LanguageManager::TextOrItself(option->Content);
  myToggle->OnValueChanged.Add(this, &OptionItem::OnToggle);
  if (myInput) myInput->interactable = false;  // until the player chooses this option
}

void OptionItem::OnToggle(bool value) {
  if (myInput) myInput->interactable = value;
  OnSelect(*this, value);
}

void QuestionnairePanel::Created() {
  myBtn->OnClick.Add(this, &QuestionnairePanel::OnClick);
  myCloseBtn->OnClick.Add(this, &QuestionnairePanel::OnCloseClick);
  node->Get<PopupWindow>()->OnEscapeClickEvent.Add(this, [this](PopupWindow&) { OnCloseClick(); });
  myLineWidth = myGrid->cellSize.x;  // In the template one option fills a line.
}

void QuestionnairePanel::Init(const Ref<Questionnaire>& info) {
  myInfo = info;
  myIndex = 0;
  myAnswers.clear();
  myAward->text = LanguageManager::TextOrItself(info->AwardTip);
  ShowNextQuestion();
}

void QuestionnairePanel::ShowNextQuestion() {
  for (auto& item : std::exchange(myOptions, {})) {
    item->myToggle->SetGroup(nullptr);  // Destroy takes effect after the frame. Until then it would count in the group.
    item->node->Destroy();
  }

  myQuestion = myInfo->Questions[myIndex];
  ++myIndex;
  myBtnText->text = LanguageManager::GetText(myIndex == myInfo->Questions.Count() ? "确定" : "下一题");
  myQuestionText->text =
      Format("{0}/{1}.{2}", myIndex, myInfo->Questions.Count(), LanguageManager::TextOrItself(myQuestion->Title));

  // The player either writes an answer or chooses among options.
  bool isWritten = myQuestion->QuestionType == QuestionType::Input;
  myInput->SetText("");
  Parts::Show(myInput, isWritten);
  Parts::Show(myToggleGroup, !isWritten);
  if (!isWritten) ShowOptions();
}

void QuestionnairePanel::ShowOptions() {
  constexpr size_t kMostInOneColumn = 8;
  int32_t columns = myQuestion->Options.size() <= kMostInOneColumn ? 1 : 2;
  myGrid->constraintCount = columns;
  myGrid->cellSize.x =
      (myLineWidth - static_cast<float>(columns - 1) * myGrid->spacing.x) / static_cast<float>(columns);

  auto type = myQuestion->QuestionType;
  bool isSingleChoice = type == QuestionType::SingleSelect || type == QuestionType::SingleSelectWithInput;
  for (auto& option : myQuestion->Options) {
    Node& shape = option->OptionType == OptionType::Input ? *myInputOptionTemplate : *mySelectOptionTemplate;
    auto item = shape.Copy(shape.Parent())->Get<OptionItem>();
    item->node->name = Format("Option{0}", option->OptionId);
    item->node->SetActive(true);
    item->Init(option);
    if (isSingleChoice) item->myToggle->SetGroup(myToggleGroup.get());
    item->OnSelect.Add(this, &QuestionnairePanel::OnSelectItem);
    myOptions.push_back(item);
  }
}

// Takes back a choice that is one too many. Within a group the new choice replaces the old one by itself.
void QuestionnairePanel::OnSelectItem(OptionItem& item, bool value) {
  int32_t limit = myQuestion->OptionLimitCount;
  if (value && limit > 0 && !item.myToggle->Group() && ReadAnswer()->SelectOptions.Count() > limit)
    item.myToggle->SetOn(false);
}

Ref<Answer> QuestionnairePanel::ReadAnswer() const {
  auto answer = New<Answer>();
  answer->QuestionId = myQuestion->QuestionId;
  answer->SelectOptions = Empty;
  answer->OtherAnswer = std::string(myInput->GetText());
  // The servers get the options without a field of their own first, whatever their order on the screen.
  for (bool withInput : {false, true}) {
    for (auto& item : myOptions) {
      if (item->HasInput() != withInput) continue;
      if (item->IsSelect()) answer->SelectOptions.push_back(item->OptionId());
      if (!item->GetAnswer().empty()) answer->OtherAnswer = item->GetAnswer();
    }
  }
  return answer;
}

// The player goes on to the next question, or after the last one sends all answers.
void QuestionnairePanel::OnClick() {
  auto answer = ReadAnswer();
  int32_t limit = myQuestion->OptionLimitCount;
  if (answer->SelectOptions.empty() && answer->OtherAnswer.empty()) return Prompts::Tell("回答问题后才能继续");
  if (limit > 0 && answer->SelectOptions.Count() > limit) return Prompts::Tell("最多选择{0}项", limit);
  // A second press before the server has replied must not add the last answer again.
  if (std::ranges::none_of(myAnswers, [&](auto& given) { return given->QuestionId == answer->QuestionId; }))
    myAnswers.push_back(answer);
  if (myIndex < myInfo->Questions.Count())
    ShowNextQuestion();
  else
    Send(myAnswers);
}

void QuestionnairePanel::OnCloseClick() {
  Text question = LanguageManager::GetText("questionnaire_leave", myInfo->Questions.Count()) + "\n" +
                  LanguageManager::GetText("questionnaire_leave_lost");
  // Some words of the question are coloured, which the ordinary ConfirmDialog doesn't show.
  WindowManager::Open<ConfirmDialog>("QuestionnaireLeaveDialog")
      ->Init(question, {this, [this] { Send(Absent); }}, /*cancelCallback=*/{});
}

// Absent answers mean that the player leaves early: he gets nothing, and isn't asked again.
void QuestionnairePanel::Send(const List<Ref<Answer>>& answers) {
  auto end = [this] {
    OnClose();
    Prompts::CloseWindowOf(*this);
  };
  OperPlayernswerQuestionnaire::DoOperation(myInfo->QuestionnaireId, answers, {WindowOpening::UntilClosed(*this), end});
}
