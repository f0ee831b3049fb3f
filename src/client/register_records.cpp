/*
 * Hands one function to the app's start, which calls the registration of each subsystem in turn.
 * Code that needs the records earlier can call the same function itself, since repeated calls do
 * nothing.
 */
#include "client/register_records.h"

#include "account/records.h"
#include "analytics/records.h"
#include "battle/terrain/game_grid_terrain.h"
#include "collection/records.h"
#include "engine/app.h"
#include "events/records.h"
#include "gm/records.h"
#include "guilds/records.h"
#include "lobby/records.h"
#include "model/records.h"
#include "net/records.h"
#include "progression/records.h"
#include "protocol/records.h"
#include "shop/records.h"
#include "social/records.h"
#include "spectating/records.h"
#include "sprays/records.h"
#include "teams/records.h"

// The constant exists so that OnStart is called during static initialization.
static const bool sStarts = App::OnStart(App::Records, RegisterAllRecords);

void RegisterAllRecords() {
  // Only the first call does it. Later on, the threads of connections may be reading what was registered.
  static bool areRegistered = false;
  // The flag is a plain bool without a lock, so the first call must be over before other threads
  // can call this.
  if (areRegistered) return;
  areRegistered = true;
  RegisterProtocolRecords();
  RegisterNetRecords();
  RegisterModelRecords();
  RegisterTerrainRecords();
  RegisterAccountRecords();
  RegisterAnalyticsRecords();
  RegisterCollectionRecords();
  RegisterEventsRecords();
  RegisterGMRecords();
  RegisterGuildsRecords();
  RegisterLobbyRecords();
  RegisterProgressionRecords();
  RegisterShopRecords();
  RegisterSocialRecords();
  RegisterSpectatingRecords();
  RegisterSpraysRecords();
  RegisterTeamsRecords();
}
