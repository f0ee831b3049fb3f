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

// The first of his that he hasn't completed and whose condition he meets; may be none.
Ref<Questionnaire> FindOpenQuestionnaire(const Player& player);

struct OperPlayerGetAllQuestionnaire {  // into the player's record, without their questions
  static void DoOperation(Callback<void()> callback);
};
struct OperPlayerGetQuestionnaire {
  static void DoOperation(int32_t id, Callback<void(const Ref<Questionnaire>&)> callback);
};
struct OperPlayernswerQuestionnaire {  // calls back after an error, too
  static void DoOperation(int32_t id, const List<Ref<Answer>>& answers, Callback<void()> callback);
};

// One question after the other. Leaving early answers nothing, and completes it as well.
class QuestionnairePanel : public Component {
 public:
  Event<> OnClose;
  void Init(const Ref<Questionnaire>& info);
  void Created() override;
  COMPONENT(QuestionnairePanel, Component, myBtn, myBtnText, myQuestionText, myToggleGroup, myInput, myAward, myGrid,
            myCloseBtn, mySelectOptionTemplate, myInputOptionTemplate)

 private:
  void ShowNextQuestion();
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
  int32_t myIndex = 0;  // how many have been shown
  List<Weak<OptionItem>> myOptions;
  List<Ref<Answer>> myAnswers;
};
