#pragma once
// The road from the lobby into a match, and out of it.

#include "core/callback.h"

struct Game;
struct LobbyStartGameMsg;

struct LobbyManager {
  static void MsgStartGame(const LobbyStartGameMsg& msg);  // links to the game server, which then sends the match
  static void ResumeGame();                                // asks for the start push of the match that he has left
  static void ApplyStartGame(const Ref<Game>& game, int32_t gameHandle, int32_t faction, bool isObserve);
  static void HandleStartGameComplete(int32_t playerId);  // all of it has come: on to its scene

  // For the lobby. Who has only lost his link chooses between going back and giving his seat up.
  static void ShowFailure(int32_t errCode);
  static void ShowUnseenFailure();  // the one that has brought him there

  // The session has left the match when this is called back, whatever the error.
  static void ExitGame(Callback<void(int32_t errCode)> callback = {});
  static void ExitToLobby(Callback<void()> answered = {});  // the same, and then the lobby is entered
  static void ExitObserveGame();
};

struct OperExitObserveGame {  // whatever the reply says, the client forgets the match
  static void DoOperation(Callback<void(int32_t errCode)> callback = {});
};
