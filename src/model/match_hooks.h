#pragma once
// What the match asks of the parts above it. Their owners fill in their lines when the client starts; one
// that nobody has filled does nothing.

#include "core/callback.h"
#include "core/ref.h"
#include "model/weapon_kit.h"

struct ChestRewardData;
struct GameGridTerrain;

struct MatchHooks {
  // progression and collection
  static inline Callback<int32_t()> MainPlayerLevel;
  static inline Callback<int32_t(int32_t classId)> GetGameLimit;  // what opens a kind of match: a level, or a rank
  static inline Callback<void(int32_t classId, const List<Ref<ChestRewardData>>&)> AwardOnGameComplete;
  static inline Callback<void(const List<Ref<ChestRewardData>>&)> Punish;  // for how he has played
  static inline Callback<void(int32_t id)> NotifyCommonEmoji;              // the player has used it
  static inline Callback<Ptr<const WeaponKit>(int32_t id)> FindWeaponKit;

  // battle: the cells over the ground. The first may be called by a link's thread.
  using GridTerrain = Ref<GameGridTerrain>;
  static inline Callback<void(const GridTerrain&, int32_t gameClassId)> PrepareGridTerrain;
  static inline Callback<void(const GridTerrain&)> ApplyGridTerrain, ClearGridTerrainListener;
};
