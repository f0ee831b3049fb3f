#include "social/emotions.h"

#include "account/me.h"
#include "battle/objects/my_character.h"
#include "battle_ui/hud/bubbles.h"
#include "core/config_steps.h"
#include "core/table.h"
#include "model/records.h"
#include "net/local_event_manager.h"
#include "net/my_event_manager.h"
#include "protocol/req_type.h"

REGISTER_COMPONENT(EmotionManager)
REGISTER_COMPONENT(GifEmotionItem)

namespace {

struct EmotionInfo {
  bool IsGif = false;
  DESCRIBE(EmotionInfo, IsGif)
};
Table<int32_t, EmotionInfo> sEmotions;

// The server takes two numbers as a map with a single entry.
Ref<IntDictRequest> Pair(int32_t key, int32_t value) {
  auto request = New<IntDictRequest>();
  request->Dict[key] = value;
  return request;
}

}  // namespace

CONFIG_STEP(EmotionInfoManager)
void EmotionInfoManager::Init() { sEmotions.Load("AssetBundles/Config/emotion.csv", "id"); }

bool EmotionInfoManager::IsGif(int32_t emotionId) {
  auto row = sEmotions.Find(emotionId);
  return row && row->IsGif;
}

Ref<Sprite> EmotionManager::GetSprite(int32_t emotionId) {
  return ResourceManager::LoadSprite(Format("Emotion/{0}", emotionId));
}

Routine EmotionManager::GetSprites(int32_t emotionId, List<Ref<Sprite>>& frames) {
  return ResourceManager::LoadSpritesAsync(Format("GifEmotion/{0}", emotionId), frames);
}

void EmotionManager::Started() {
  if (auto events = LocalEventManager::Instance()) events->OnEmotion.Add(this, &EmotionManager::OnEmotion);
}

void EmotionManager::OnEmotion(MyCharacter* character, int32_t emotionId) {
  bool animated = EmotionInfoManager::IsGif(emotionId);
  auto& emote = *(animated ? myGifEmotionPrefab : myEmotionPrefab)->Copy();
  emote.SetActive(true);  // An animated emote loads its pictures only while it is active.
  if (animated)
    emote.Get<GifEmotionItem>()->Init(emotionId);
  else
    emote.Get<Picture>()->sprite = GetSprite(emotionId);
  // The emote is a copy already, so the bubble needs no further one.
  BubbleDialogManager::Instance()->PopupComplexDialog(emote, *character->node, /*instantiate=*/false);
}

void GifEmotionItem::Init(int32_t emotionId) {
  myEmotionId = emotionId;
  index = 0;
  time = 0;
  mySprites.clear();
  if (IsActive()) Run(myLoad, Load());
}

// A hidden item can't load, so Init has left that to this.
void GifEmotionItem::Enabled() {
  if (myEmotionId != 0 && mySprites.empty()) Run(myLoad, Load());
}

Routine GifEmotionItem::Load() {
  co_await EmotionManager::GetSprites(myEmotionId, mySprites);
  SetNextSprite();
}

void GifEmotionItem::EachFrame() {
  if (myLoad.IsRunning()) return;
  time += FrameTime::delta;
  if (time < myFrameInterval) return;
  time = 0;
  SetNextSprite();
}

void GifEmotionItem::SetNextSprite() {
  if (mySprites.empty()) return;
  index %= mySprites.Count();
  myImage->sprite = mySprites[index++];
}

void OperPlayerCommonEmotion::SelectCommonEmotion(int32_t index, int32_t emotionId, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_SELECT_COMMON_EMOTION, Pair(index, emotionId), ShowError, [=] {
    Me().SetCommonEmotion(index, emotionId);
    MyEventManager::OnCommonEmotionUpdate();
    callback();
  });
}

// No event is raised here: the player still has the same emotions at hand, only in other places.
void OperPlayerCommonEmotion::SwitchCommonEmotion(int32_t index1, int32_t index2, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_SWITCH_COMMON_EMOTION, Pair(index1, index2), ShowError, [=] {
    Me().SwitchCommonEmotion(index1, index2);
    callback();
  });
}

void OperVoiceMsg::DoOperation(VoiceMsgType type, Callback<void()> callback) {
  auto request = New<VoiceMsgRequest>();
  request->MsgType = type;
  GameNetUtils::GameRPC(ReqType::GAME_VOICE_MSG, request, IgnoreError, callback);
}
