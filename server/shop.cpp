#include "server/service.h"
static auto GetActivities() { return New<ActivityGetResponse>(); }
ANSWER(PLAYER_GET_ACTIVITY, GetActivities)
