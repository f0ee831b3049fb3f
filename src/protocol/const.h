#pragma once
// Numbers and names that many features share.

#include <cstdint>
#include <string_view>

#include "core/containers.h"
#include "core/vector.h"

// Declared with their values by the protocol.
enum class PlayerItemType : int32_t;
enum class PlayerPropType : int32_t;
enum class ImageType : int32_t;

struct Const {
  // ---- routes: the handles of the services behind a connection
  static constexpr int32_t HANDLE_START = 204, LOCAL_LOG_HANDLE = 204, AAA_HANDLE = 210, GM_HANDLE = 211,
                           LQ_HANDLE = 212;

  // ---- matches
  static constexpr float WAIT_COUNT_DOWN_TIME = 10, CHANGE_CHARACTER_TIMEOUT = 30;  // seconds
  static constexpr uint32_t NAV_MASK_PREPARE = 0xFFFFFFEF;
  static constexpr float SOUND_MAX_DIST_SQR = 100;  // Hits are heard up to this distance, squared.
  static constexpr Vector3 STANDARD_TRACK_END_POS = {0, 0, 10};
  static constexpr float STANDARD_TRACK_LENGTH = 10;
  static constexpr int32_t BLACK_MAN_ID = 299;  // the plain model that shows actions
  static constexpr std::string_view REVIEW_STATE = "ReviewState";
  static constexpr int32_t REVIEW_LEVEL = 4;

  static constexpr int32_t WIN_MEDAL = 3, LOSE_MEDAL = 1, MVP_MEDAL = 1;
  static constexpr int32_t WIN_KEY = 2, LOSE_KEY = 0, CHIJI_TOTAL_KEY = 30, CHIJI_MVP_KEY = 2;
  static constexpr int32_t BOSS_WIN_MONEY = 100, BOSS_LOSE_MONEY = 10, BOSS_MVP_MONEY = 100;
  static constexpr int32_t BOSS_WIN_DIAMOND = 0, BOSS_LOSE_DIAMOND = 0, BOSS_MVP_DIAMOND = 0;
  static constexpr int32_t BOSS_WIN_ESSENCES = 200, BOSS_LOSE_ESSENCES = 20, BOSS_MVP_ESSENCES = 200;

  // ---- chests, keys and the shop
  static constexpr int32_t CHEST_NEED_MEDAL = 10;
  static constexpr int32_t KEY_NO_GAIN = 1000;                // keys stop growing here
  static constexpr int32_t KEY_POOL_AWARD_TIMES = 3;          // the pool's keys to the match's own
  static constexpr int32_t NO_KEY_MAX_DAILY_GAME_COUNT = 50;  // later matches of a day give no keys
  static inline const List<Text> DAILY_REWARD_SCHEDULE = {"0 0 0 22 0"};
  static constexpr int32_t REFRESH_DAILY_PRODUCT_COST = 30, REFRESH_DAILY_PRODUCT_TIMES = 1;
  // Diamonds by the store's identifier of their pack; the app's own part of the identifiers is a setting.
  static inline Text IAP_PREFIX;
  static Map<Text, int32_t> IAP_PRODUCT_INFO();

  // ---- the player
  static const Map<PlayerItemType, int32_t> PlayerItemMaxValue;
  static const Map<PlayerPropType, int32_t> DEF_PLAYER_PROP;
  static constexpr int32_t PROTECT_RANK_STAR = 3, HERO_MAX_LEVEL = 30, RECENTLY_MAX = 10;
  static constexpr int32_t MAX_EXCLUDE_BATTLE_TASK = 9, RETURN_ACTIVITY_LAST_DAYS = 30;
  static constexpr int32_t DEF_CHARACTER_ID = 100;
  static constexpr std::string_view DEF_ICON = "PlayerIcon/pi0";
  static inline const List<int32_t> DEF_PLAYER_ICON = {7000, 7001, 7002, 7003, 7004, 7005};
  static constexpr int32_t PLAYER_CHANGE_NAME_CARD_ID = 25004, NAME_MAX_LENGTH = 12;
  static constexpr int32_t SMS_SEND_INTERVALE = 30;  // seconds between two codes for a phone
  static constexpr int32_t SMS_TIMEOUT = 600;        // seconds for which a code can be used
  static constexpr int32_t ID_VERIFY_REWARD = 410;
  static constexpr int32_t MAX_CUSTOM_JOYSTICK = 1;

  // ---- others
  static constexpr int32_t MAX_FOLLOWER = 100, CHAT_LEVEL_LIMIT = 8;
  static inline const List<int32_t> COMPETITION_GAME_END_ADVANCE_GAME_ID = {17, 26, 37};
  static constexpr int32_t COMPETITION_GAME_START_COUNT_DOWN_TIME = 420, COMPETITION_GAME_END_TIME = 480;  // seconds

  // ---- sprays
  static const Map<ImageType, int32_t> MAX_IMAGE;
  static constexpr int32_t MAX_LOCAL_SPRAY = 15, SPRAY_DEPOSIT = 1000, SPRAY_MIN_PRICE = 5, SPRAY_MAX_PRICE = 50;
  static inline const List<int32_t> SUPPORT_RESULUTION = {16, 32, 64};
  static constexpr int32_t DRAW_HISTORY_SIZE = 10;
  static inline const List<Text> DEF_SPRAY = {"remote_spray_def_1.png", "remote_spray_def_2.png"};
  static constexpr std::string_view DEF_SELECT_SPRAY = "remote_spray_def_1.png";
  static constexpr int32_t MAX_OTHERS_SPARY = 20, SPRAY_WALL_MAX = 100;
  static constexpr int64_t BLOCK_SPRAY_TIME = 86'400'000;

  // ---- snowball: the last two are set by the servers' replies
  static constexpr int32_t SNOW_BALL_TOP_DISPLAY_COUNT = 100, SNOW_BALL_TOP_MAX_AREA = 100;
  static constexpr int32_t SNOW_BALL_TOP_MAX_FACTION = 50000;
  static inline int32_t SNOW_BALL_OCCUPY_SCORE = 3000;
  static inline int32_t SNOW_BALL_OCCUPY_TIME = 600'000;  // ms
};
