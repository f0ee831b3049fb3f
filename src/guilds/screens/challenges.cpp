#include "guilds/screens/challenges.h"

#include "core/to_number.h"
#include "guilds/screens/guild_screens.h"
#include "model/game_manager.h"
#include "net/push.h"
#include "protocol/player_text.h"
#include "social/screens/player_row.h"
#include "startup/my_scene_manager.h"
#include "teams/records.h"
#include "teams/screens/game_cards.h"
#include "teams/screens/invitations.h"
#include "teams/team_manager.h"
#include "ui/dialogs/prompts.h"
#include "ui/err_utils.h"
#include "ui/windows/second_tap_cover.h"
#include "ui/windows/window_name.h"

using W = WindowName;

static constexpr int64_t kSecondsToAnswer = 15;

// ---- the challenger

void ChallengePanel::Created() {
  myBtn->OnClick.Add(this, [this] {
    // The team for the duel or the guild match isn't founded yet. It will end the one in which the player is now.
    ConfirmTeamChange(/*teamId=*/0, /*inviterId=*/0, {this, [this] { myRequest.Run([this] { SendChallenge(); }); }});
  });
  myCancelBtn->OnClick.Add(this, &ChallengePanel::CancelChallenge);
  MeManager::Instance()->OnPlayerStatusUpdate.Add(this, &ChallengePanel::Enabled);
}

// A player can have only one challenge open. While he waits for its answer, the button cancels it.
void ChallengePanel::Enabled() {
  bool waits = MeManager::Instance()->HasPlayerStatus(myStatus);
  // One button lies where the other did. A second quick tap must not take back what the first has done.
  SecondTapCover::ShowInSamePlace(*myBtn->node, !waits, *myCancelBtn->node, waits);
}

void ChallengePanel::CancelChallenge() {
  if (myStatus == PlayerStatus::InChallenge)
    OperPlayerSoloChallengeCancel::DoOperation();
  else
    OperPlayerGuildChallengeCancel::DoOperation();
}

void ChallengePanel::SetTarget(int32_t id, const Text& name) {
  myTargetId = id;
  myTargetName->text = PlayerText::CleanName(name);
}

// Each toggle's node is named after what it stands for: the id of a game, or a number of players.
int32_t ChallengePanel::GetChosenNumber(int32_t fallback) const {
  auto* chosen = myToggles->ChosenToggle();
  return chosen ? ToNumber<int32_t>(chosen->node->name).value_or(0) : fallback;
}

// Returns what is to be done once the server has taken the challenge: the player waits for the answer from then on, and
// the window closes.
Callback<void()> ChallengePanel::WaitingStarter() {
  return [status = myStatus, close = Prompts::WindowCloser(*this)] {
    auto until = New<PlayerStatusParam>();
    until->dateTime = TimeManager::GetDateTime().AddMilliseconds(kSecondsToAnswer * 1000);
    MeManager::Instance()->SetPlayerStatus(status, until);
    close();
  };
}

void SoloChallengePanel::SendChallenge() {
  int32_t gameClassId = GetChosenNumber(/*fallback=*/0);
  if (!GameManager::GetGameInfo(gameClassId)) return;  // The player hasn't chosen a game.
  OperPlayerSoloChallenge::DoOperation(gameClassId, myTargetId, myLiveToggle->IsOn(), WaitingStarter());
}

// Five fight for each guild, unless the player chooses another number.
void GuildChallengePanel::SendChallenge() {
  OperPlayerGuildChallenge::DoOperation(myTargetId, GetChosenNumber(/*fallback=*/5), myLiveToggle->IsOn(),
                                        WaitingStarter());
}

// On a window in which the challenger waits. It closes when the time for an answer is over, or when the team for the
// duel is dismissed.
class SoloChallengWaitPanel : public Component {
 public:
  void OnOpen();
  MESSAGES(OnOpen)
  COMPONENT(SoloChallengWaitPanel, Component)

 private:
  void CloseAsRefused();
};

void SoloChallengWaitPanel::OnOpen() {
  // No answer is a refusal. A second more, as the answer may still be on its way.
  After(kSecondsToAnswer + 1, [this] { CloseAsRefused(); });
  // The server has made a team for the duel, and has now ended it. `key` is the text that tells why. With `immediate`
  // there will be no duel. Otherwise the team ends because its match begins, which soon covers this window.
  TeamManager::Instance()->OnDismissed.Add(this, [this](const Text& key, bool immediate) {
    if (!IsActive()) return;
    if (!key.empty()) Prompts::Tell(key);
    StopRoutines();  // The wait for an answer is over.
    if (immediate)
      CloseAsRefused();
    else
      After(3, Prompts::WindowCloser(*this));  // time to read why
  });
}

void SoloChallengWaitPanel::CloseAsRefused() {
  Prompts::CloseWindowOf(*this);
  WindowManager::Instance()->Close(W::SOLO_CHALLENGE_PANEL);
  Prompts::Tell("对方拒绝了你的挑战");
}

// ---- the challenged

// The player is only asked while he is in the lobby or reads a result.
bool ChallengeAcceptPanel::IsBetweenMatches() {
  auto& scenes = *MySceneManager::Instance();
  return World::SceneName() == scenes.LobbyScene() || World::SceneName() == scenes.GameCompleteScene();
}

void ChallengeAcceptPanel::Created() {
  myAcceptBtn->OnClick.Add(this, [this] { AnswerOnce(true); });
  myRefuseBtn->OnClick.Add(this, [this] { Prompts::CloseWindowOf(*this); });
}

void ChallengeAcceptPanel::ShowChallenge(int32_t challengerId, const Text& what, bool isLive) {
  // Refuses the challenge that was shown until now. One of the same player is over: he can have only one open.
  if (challengerId != myPlayerId) AnswerOnce(false);
  myPlayerId = challengerId;
  myResponse = false;  // The new challenge has no answer yet.
  myTime = TimeManager::GetTime();
  myGameText->text = what;
  myLiveObj->SetActive(isLive);
}

// Closing the window is a refusal, too. It must not follow an answer that the player has given.
void ChallengeAcceptPanel::AnswerOnce(bool accept) {
  if (myResponse) return;
  myResponse = true;
  Answer(myPlayerId, accept);
}

void ChallengeAcceptPanel::OnClose() { AnswerOnce(false); }

void ChallengeAcceptPanel::Destroyed() {
  if (!World::IsShuttingDown()) AnswerOnce(false);
}

// Counts down on the button that refuses. When the time is over the window closes, which is a refusal.
void ChallengeAcceptPanel::EachFrame() {
  if (myResponse) return;
  int64_t left = kSecondsToAnswer - (TimeManager::GetTime() - myTime) / 1000;
  if (left < 0) return Prompts::CloseWindowOf(*this);
  myRefuseTimeText->text = Format("({0})", left);
}

class SoloChallengAcceptPanel : public ChallengeAcceptPanel {
 public:
  void Init(const Ref<PlayerBriefInfo>& playerInfo, int32_t gameClassId, bool isLive);
  COMPONENT(SoloChallengAcceptPanel, ChallengeAcceptPanel, myPlayer)

 private:
  void Answer(int32_t challengerId, bool accept) override;
  Weak<PlayerRow> myPlayer;
};

void SoloChallengAcceptPanel::Init(const Ref<PlayerBriefInfo>& playerInfo, int32_t gameClassId, bool isLive) {
  ShowChallenge(playerInfo->Id, GameName(gameClassId), isLive);
  myPlayer->Show(playerInfo);
}

void SoloChallengAcceptPanel::Answer(int32_t challengerId, bool accept) {
  if (!accept) return OperPlayerSoloChallengeResponse::DoOperation(challengerId, /*accept=*/false);
  // After a success there is nothing to do here: the server begins the duel at once.
  // By the time of the reply the window may already ask about the challenge of somebody else.
  auto answered = [=, this, close = Prompts::WindowCloser(*this)](const Ref<ResponseData>& rep, int32_t errCode) {
    if (errCode == 0) return;
    if (challengerId == myPlayerId) close();
    ErrUtils::ShowBanWindow(errCode, rep);  // for all other errors, too: their usual text
  };
  OperPlayerSoloChallengeResponse::DoOperation(challengerId, /*accept=*/true, {this, answered});
}

class GuildChallengAcceptPanel : public ChallengeAcceptPanel {
 public:
  void Init(const Ref<Guild>& guild, int32_t playerCount, bool isLive, int32_t playerId);
  COMPONENT(GuildChallengAcceptPanel, ChallengeAcceptPanel, myGuild)

 private:
  void Answer(int32_t challengerId, bool accept) override;
  Weak<GuildInfoUI> myGuild;
};

void GuildChallengAcceptPanel::Init(const Ref<Guild>& guild, int32_t playerCount, bool isLive, int32_t playerId) {
  ShowChallenge(playerId, LanguageManager::GetText("guild_challenge_msg", playerCount), isLive);
  myGuild->Init(guild);
}

void GuildChallengAcceptPanel::Answer(int32_t challengerId, bool accept) {
  OperPlayerGuildChallengeResponse::DoOperation(challengerId, accept);
  if (accept) Prompts::CloseWindowOf(*this);
}

// ---- pushes

// A minor whose play time is over isn't challenged, also not while he verifies his age above that dialog. The challenge
// gets no answer, and ends when its time is over.
static bool IsChildWarned() {
  auto windows = WindowManager::Instance();
  return windows && windows->FindOpen(W::CHILD_PROTECT_DIALOG);
}

static void MsgPlayerSoloChallenge(Player&, const PlayerChallengeMsg& msg) {
  if (IsChildWarned()) return;
  if (!ChallengeAcceptPanel::IsBetweenMatches())  // A player in a match refuses without being asked.
    return OperPlayerSoloChallengeResponse::DoOperation(msg.PlayerInfo->Id, /*accept=*/false);
  WindowManager::Open<SoloChallengAcceptPanel>()->Init(msg.PlayerInfo, msg.GameClassId, msg.IsLive);
}
PLAYER_PUSH(PLAYER_BE_CHALLENGED, MsgPlayerSoloChallenge)

static void MsgPlayerGuildChallenge(Player&, const PlayerGuildChallengeMsg& msg) {
  if (IsChildWarned()) return;
  if (!ChallengeAcceptPanel::IsBetweenMatches())  // A player in a match refuses without being asked.
    return OperPlayerGuildChallengeResponse::DoOperation(msg.PlayerId, /*accept=*/false);
  WindowManager::Open<GuildChallengAcceptPanel>()->Init(msg.Guild, msg.PlayerCount, msg.IsLive, msg.PlayerId);
}
PLAYER_PUSH(PLAYER_BE_GUILD_CHALLENGED, MsgPlayerGuildChallenge)

// Another player has taken his challenge back. `question` is the window that asks the player about it.
static void WithdrawChallenge(PlayerStatus status, std::string_view why, std::string_view question) {
  auto windows = WindowManager::Instance();
  // While the player is asked, he may also wait for the answer to a challenge of his own. That one goes on.
  bool isAsked = windows && windows->FindOpen(question);
  // If he isn't asked, the news is taken to be about his own challenge, so he no longer waits.
  if (!isAsked) MeManager::Instance()->CancelPlayerStatus(status);
  if (!windows) return;
  windows->Close(question);
  Prompts::Tell(why);
}

static void MsgPlayerSoloChallengeCanceled(Player&) {
  WithdrawChallenge(PlayerStatus::InChallenge, "对方取消了对您的挑战", W::SOLO_CHALLENGE_ACCEPT_PANEL);
}
PLAYER_PUSH(PLAYER_CHALLENGE_CANCELED, MsgPlayerSoloChallengeCanceled)

static void MsgPlayerGuildChallengeCanceled(Player&) {
  WithdrawChallenge(PlayerStatus::InGuildChallenge, "对方取消了对您的战队挑战", W::GUILD_CHALLENGE_ACCEPT_PANEL);
}
PLAYER_PUSH(PLAYER_GUILD_CHALLENGE_CANCELED, MsgPlayerGuildChallengeCanceled)

// The player's own challenge has got its answer, so he no longer waits. `why` is the key of what he reads, if anything.
static void EndChallenge(PlayerStatus status, std::string_view why = {}) {
  MeManager::Instance()->CancelPlayerStatus(status);
  if (WindowManager::Instance() && !why.empty()) Prompts::Tell(why);
}

static void MsgPlayerSoloChallengeRefuse(Player&) { EndChallenge(PlayerStatus::InChallenge, "对方拒绝了你的挑战"); }
PLAYER_PUSH(PLAYER_SOLO_CHALLENGE_REFUSE, MsgPlayerSoloChallengeRefuse)

static void MsgPlayerGuildChallengeRefuse(Player&) {
  EndChallenge(PlayerStatus::InGuildChallenge, "对方拒绝了你的战队挑战");
}
PLAYER_PUSH(PLAYER_GUILD_CHALLENGE_REFUSE, MsgPlayerGuildChallengeRefuse)

// The player's duel is about to begin. Challenges that he has got meanwhile are refused by closing their windows.
static void Accepted(PlayerStatus status) {
  EndChallenge(status);
  if (auto windows = WindowManager::Instance())
    for (auto window : {W::SOLO_CHALLENGE_ACCEPT_PANEL, W::GUILD_CHALLENGE_ACCEPT_PANEL}) windows->Close(window);
}

static void MsgPlayerSoloChallengeAccept(Player&) { Accepted(PlayerStatus::InChallenge); }
PLAYER_PUSH(PLAYER_SOLO_CHALLENGE_ACCEPT, MsgPlayerSoloChallengeAccept)

static void MsgPlayerGuildChallengeAccept(Player&) { Accepted(PlayerStatus::InGuildChallenge); }
PLAYER_PUSH(PLAYER_GUILD_CHALLENGE_ACCEPT, MsgPlayerGuildChallengeAccept)

REGISTER_COMPONENT(ChallengePanel)
REGISTER_COMPONENT(SoloChallengePanel)
REGISTER_COMPONENT(GuildChallengePanel)
REGISTER_COMPONENT(ChallengeAcceptPanel)
REGISTER_COMPONENT(SoloChallengWaitPanel)
REGISTER_COMPONENT(SoloChallengAcceptPanel)
REGISTER_COMPONENT(GuildChallengAcceptPanel)
