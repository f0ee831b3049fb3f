// Notices and questionnaires. No request tells the client's language, so what a server writes is the key of a text.

#include "lobby/records.h"
#include "progression/records.h"
#include "protocol/source_operate.h"
#include "server/news.h"

namespace {

constexpr int64_t kDay = 86'400'000;
constexpr int32_t kQuestionnaireId = 1;
constexpr int32_t kQuestionnaireLevel = 6;  // The client offers it to players who have reached this level.

Ref<Notice> MakeNotice(int32_t id, NoticeType type, const Text& title, const Text& content) {
  auto notice = New<Notice>();
  notice->Id = id;
  notice->NoticeType = type;
  notice->Title = title;
  notice->Content = content;
  notice->Duration = 600;  // seconds until it is shown again
  // Notices are made anew for each request, so they run whenever a client asks.
  notice->StartTime = LocalServer::Now() - kDay;
  notice->EndTime = LocalServer::Now() + kDay;
  return notice;
}

// `limit` is how many options one may choose; 0 for questions with one answer.
void AddQuestion(Questionnaire& sheet, QuestionType type, const Text& title, const List<Text>& options,
                 int32_t limit = 0) {
  auto& question = *sheet.Questions.emplace_back(New<Question>());
  question.QuestionId = sheet.Questions.Count();
  question.QuestionType = type;
  question.Title = title;
  question.OptionLimitCount = limit;
  for (auto& content : options) {
    auto& option = *question.Options.emplace_back(New<Option>());
    option.OptionId = question.Options.Count();
    option.Content = content;
  }
  // The last option is "others", beside which the player can write.
  if (type == QuestionType::MultiSelectWithInput) question.Options.back()->OptionType = OptionType::Input;
}

Ref<Questionnaire> MakeQuestionnaire() {
  auto sheet = New<Questionnaire>();
  sheet->QuestionnaireId = kQuestionnaireId;
  sheet->ConditionType = QuestionnaireConditionType::LevelGreaterEqual;
  sheet->ConditionValue = kQuestionnaireLevel;
  sheet->Award = {{PlayerItemType::Diamond, 30}};
  sheet->AwardTip = "survey_award";
  AddQuestion(*sheet, QuestionType::SingleSelect, "survey_like", {"survey_a_lot", "survey_fine", "survey_not_much"});
  AddQuestion(*sheet, QuestionType::MultiSelectWithInput, "survey_best",
              {"survey_heroes", "survey_weapons", "survey_teams", "game_1", "game_4", "game_6", "game_8", "game_11",
               "survey_other"},
              /*limit=*/2);
  AddQuestion(*sheet, QuestionType::Input, "survey_more", /*options=*/{});
  return sheet;
}

class QuestionnaireService : public Service {
  // Veterans and staff are made as if they had played for a while, so they were asked long ago.
  void PlayerCreated(Player& player) override {
    if (player.Level >= kQuestionnaireLevel) player.AnswerQuestionnaire(kQuestionnaireId);
  }
};
SERVICE(QuestionnaireService)

}  // namespace

// A delayed notice scrolls across the screen again and again. One for the lobby opens there by itself, so a newcomer is
// spared it until he has played.
static auto GetNotices(Player& player) {
  auto rep = New<NoticeGetResponse>();
  rep->NoticeList = {MakeNotice(/*id=*/1, NoticeType::Delay, /*title=*/"", "notice_garden")};
  if (player.Level > 1)
    rep->NoticeList.push_back(MakeNotice(/*id=*/2, NoticeType::Lobby, "notice_fair_play", "notice_fair_play_text"));
  return rep;
}
ANSWER(PLAYER_NOTIFICATION_GET, GetNotices)

// Without their questions, which are asked for when a questionnaire opens.
static auto GetAllQuestionnaires() {
  auto rep = New<PlayerGetAllQuestionnaireResponse>();
  rep->QuestionnaireInfos.emplace_back(MakeQuestionnaire())->Questions = Absent;
  return rep;
}
ANSWER_ANYBODY(PLAYER_GET_ALL_QUESTIONNAIRE, GetAllQuestionnaires)

static auto GetQuestionnaire(const IntRequest& req) {
  Require(req.Val == kQuestionnaireId);
  auto rep = New<SeriResponse>();
  rep->myVal = MakeQuestionnaire();
  return rep;
}
ANSWER_ANYBODY(PLAYER_GET_QUESTIONNAIRE, GetQuestionnaire)

static void TakeAnswers(NewsService& news, Player& player, const PlayerAnswerQuestionnaireRequest& req) {
  Require(req.QuestionnaireId == kQuestionnaireId && player.Level >= kQuestionnaireLevel);
  bool isFirstTime = player.AnswerQuestionnaire(req.QuestionnaireId);  // else the player asks again after a lost link
  bool hasDeclined = req.Answers.empty();
  if (!isFirstTime || hasDeclined) return;
  auto sheet = MakeQuestionnaire();
  Reward items;
  for (auto& [type, count] : sheet->Award) items[static_cast<int32_t>(type)] = count;
  news.TellReward(player.Id, items, DCSourceOperate::Questionnaire);
}
ANSWER(PLAYER_ANSWER_QUESTIONNAIRE, TakeAnswers)
