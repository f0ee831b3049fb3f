#pragma once
// Questions that the server has for some players, with a reward.

#include "core/callback.h"
#include "core/event.h"
#include "engine/component.h"
#include "lobby/records.h"

class Button;
class GridGroup;
class InputField;
class Label;
class OptionItem;
class ToggleGroup;

// The player's first questionnaire that he hasn't completed and whose condition he meets; null if there is none.
Ref<Questionnaire> FindOpenQuestionnaire(const Player& player);

// Fetches the list of all questionnaires into the player's record. Their questions are still missing.
struct OperPlayerGetAllQuestionnaire {
  static void DoOperation(Callback<void()> callback);
};
// Fetches one questionnaire with its questions.
struct OperPlayerGetQuestionnaire {
  static void DoOperation(int32_t id, Callback<void(const Ref<Questionnaire>&)> callback);
};
// Sends the player's answers, for which he gets the reward. `callback` runs after an error as well.
struct OperPlayernswerQuestionnaire {
  static void DoOperation(int32_t id, const List<Ref<Answer>>& answers, Callback<void()> callback);
};

// The window that shows one question after the other. If the player leaves it early, no answers are sent and he gets no
// reward, and the questionnaire counts as completed all the same.
class QuestionnairePanel : public Component {
 public:
  Event<> OnClose;
  void Init(const Ref<Questionnaire>& info);
  void Created() override;
  COMPONENT(QuestionnairePanel, Component, myBtn, myBtnText, myQuestionText, myToggleGroup, myInput, myAward, myGrid,
            myCloseBtn, mySelectOptionTemplate, myInputOptionTemplate)

 private:
  void ShowNextQuestion();
  void ShowOptions();
  void OnSelectItem(OptionItem& item, bool value);
  Ref<Answer> ReadAnswer() const;
  void OnClick();
  void OnCloseClick();
  void Send(const List<Ref<Answer>>& answers);
  Weak<Button> myBtn, myCloseBtn;
  Weak<Label> myBtnText, myQuestionText, myAward;
  Weak<ToggleGroup> myToggleGroup;
  Weak<InputField> myInput;
  Weak<GridGroup> myGrid;
  float myLineWidth = 0;
  Weak<Node> mySelectOptionTemplate, myInputOptionTemplate;
  Ref<Questionnaire> myInfo;
  Ref<Question> myQuestion;
  int32_t myIndex = 0;  // number of the question that is shown, from 1 on
  List<Weak<OptionItem>> myOptions;
  List<Ref<Answer>> myAnswers;
};
