#pragma once
// The road from the lobby into a match, and out of it.

#include "core/callback.h"

struct Game;
struct LobbyStartGameMsg;

struct LobbyManager {
  static void MsgStartGame(const LobbyStartGameMsg& msg);  // connects to the game server, which then sends the match
  static void ResumeGame();  // asks the server to send the start of the match that the player has left
  static void ApplyStartGame(const Ref<Game>& game, int32_t gameHandle, int32_t faction, bool isObserve);
  static void HandleStartGameComplete(int32_t playerId);  // the whole match has been received: enters its scene
  // Tells the player that his match is under way, if the client has just brought him into it by itself.
  static void ExplainReturn();

  // For the lobby. Who has only lost his link chooses between going back and giving his seat up.
  static void ShowFailure(int32_t errCode);
  static void ShowUnseenFailure();  // shows the failure that has brought the player to the lobby, if he hasn't read it

  // The session has left the match when this is called back, unless it goes on and no server could be told.
  static void ExitGame(Callback<void(int32_t errCode)> callback = {});
  // Leaves the match that the player plays or watches, and enters the lobby.
  static void ExitToLobby(Callback<void()> answered = {});
  static void ExitObserveGame();
};

// Whatever the reply says, the client forgets the match, and calls back. It does neither if a new match of the player's
// own has begun meanwhile.
struct OperExitObserveGame {
  static void DoOperation(Callback<void(int32_t errCode)> callback = {});
};
