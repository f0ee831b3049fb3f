#pragma once
// Emotes, which players show over their characters, and the calls that they send in a match.

#include "core/callback.h"
#include "core/containers.h"
#include "engine/component.h"
#include "model/match_types.h"

class MyCharacter;
class Picture;
struct Sprite;

struct EmotionInfoManager {
  static void Init();
  static bool IsGif(int32_t emotionId);
};

// Shows the emotes of a match in bubbles over the characters.
class EmotionManager : public Component {
 public:
  static Ref<Sprite> GetSprite(int32_t emotionId);
  static Routine GetSprites(int32_t emotionId, List<Ref<Sprite>>& frames);
  void Started() override;
  COMPONENT(EmotionManager, Component, myEmotionPrefab, myGifEmotionPrefab)

 private:
  void OnEmotion(MyCharacter* character, int32_t emotionId);
  Weak<Node> myEmotionPrefab, myGifEmotionPrefab;
};

// Plays an animated emote again and again.
class GifEmotionItem : public Component {
 public:
  void Init(int32_t emotionId);
  void SetNextSprite();
  void Enabled() override;
  void EachFrame() override;
  COMPONENT(GifEmotionItem, Component, myImage, myFrameInterval)

 private:
  Routine Load();
  Weak<Picture> myImage;
  float myFrameInterval = 0.1f, time = 0;
  int32_t myEmotionId = 0, index = 0;
  List<Ref<Sprite>> mySprites;
  RoutineSlot myLoad;
};

// Puts emotes into the slots of the player's emote panel. Slots are counted from 0. An `emotionId`
// of 0 empties one.
struct OperPlayerCommonEmotion {
  static void SelectCommonEmotion(int32_t index, int32_t emotionId, Callback<void()> callback = {});
  static void SwitchCommonEmotion(int32_t index1, int32_t index2, Callback<void()> callback = {});
};

// Sends a call such as "Help!" to the player's team in a match.
struct OperVoiceMsg {
  static void DoOperation(VoiceMsgType type, Callback<void()> callback = {});
};
