#include "spectating/screens/spectator_messages.h"

#include "account/me.h"
#include "account/screens/player_icon.h"
#include "collection/collection_manager.h"
#include "core/random_utils.h"
#include "engine/register_component.h"
#include "protocol/player_text.h"
#include "ui/effects/ugui_tweener.h"
#include "ui/parts.h"

REGISTER_COMPONENT(IBullet)
REGISTER_COMPONENT(BulletMsg)
REGISTER_COMPONENT(AwardMsg)
REGISTER_COMPONENT(BulletScreen)
REGISTER_COMPONENT(ObserveAwardMsg)
REGISTER_COMPONENT(ObserveAwardScreen)

// An item to be shown: one that was used before if there is any, or a new copy of `shape`.
template <class T>
static T& Take(std::deque<Weak<T>>& cache, const Node& shape) {
  if (cache.empty()) return *shape.Copy(shape.Parent())->Get<T>();
  auto item = cache.front();
  cache.pop_front();
  return *item;
}

// ---- the items

void IBullet::Init(int32_t lane) {
  Offset = 0;
  Line = lane;
  MsgLength = myAdditionalLength + static_cast<int32_t>(node->rect->Width());
  TotalLength = MsgLength + myScreen->ScreenWidth;
  // All items have the same speed, however long they are, so that none overtakes another.
  Speed = myScreen->ScreenWidth / std::max(1, myScreen->BulletTime);
  Place();
}

void IBullet::Place() { node->rect->SetPosition({-Offset, static_cast<float>(-Line * myScreen->myLineHeight)}); }

void IBullet::EachFrame() {
  Offset += FrameTime::delta * static_cast<float>(Speed);
  Place();
  if (Offset <= static_cast<float>(TotalLength)) return;
  // It has left the screen, and can be used again.
  node->SetActive(false);
  OnComplete(*this, Line);
}

void BulletMsg::Init(int32_t playerId, const Text& playerIcon, const Text& playerName, const Text& msg, int32_t lane) {
  node->SetActive(true);
  myName->text = PlayerText::CleanName(playerName);
  myText->text = PlayerText::CleanUp(msg, PlayerText::kMaxTitleLength);
  myName->color = myText->color = playerId == Me().Id ? myColor : otherColor;
  myIcon->Init(playerIcon);
  Layout::RebuildNow(node);  // Init reads the node's width.
  IBullet::Init(lane);
}

void BulletMsg::ClearIcon() { myIcon->ClearIconTexture(); }

void AwardMsg::Init(const Text& playerIcon, const Text& playerName, int32_t voucherId, int32_t count,
                    const Text& targetPlayerName, int32_t lane) {
  node->SetActive(true);
  myName->text = PlayerText::CleanName(playerName);
  myName2->text = PlayerText::CleanName(targetPlayerName);
  myIcon->Init(playerIcon);
  auto voucher = CollectionManager::GetCollectionInfo(voucherId);
  myVoucherImage->sprite = voucher ? ResourceManager::LoadSprite(voucher->GetIcon()) : nullptr;
  myCount->text = Format("x{0}", count);
  Parts::Show(myCount, count > 1);
  IBullet::Init(lane);  // It reads the node's width, which is the same for all banners.
}

void AwardMsg::ClearIcon() { myIcon->ClearIconTexture(); }

// ---- the lanes

// Sends a "bullet", a comment or voucher of a spectator, across the screen. `initFun` fills it and starts it in its
// lane.
void BulletScreen::FireMsg(const std::function<void(int32_t, IBullet&)>& initFun) {
  // The first message measures the screen.
  if (MaxLine <= 0) {
    ScreenWidth = static_cast<int32_t>(node->rect->Width());
    MaxLine = static_cast<int32_t>(node->rect->Height()) / std::max(1, myLineHeight);
    if (MaxLine <= 0) return;
    myLastMsgs.resize(MaxLine);
  }
  auto& item = GetBulletMsg();
  int32_t lane = GetLine();
  initFun(lane, item);
  item.OnComplete = {this, &BulletScreen::OnMsgComplete};
  myLastMsgs[lane] = &item;
}

IBullet& BulletScreen::GetBulletMsg() { return Take(myCache, *myItemPrefab); }

// A lane that has room for another item. If there is none, any lane: items then cover each other.
int32_t BulletScreen::GetLine() const {
  List<int32_t> freeLanes;
  for (int32_t step = 0; step < MaxLine; ++step) {
    int32_t lane = (StartLine + step) % MaxLine;
    if (!myLastMsgs[lane] || myLastMsgs[lane]->IsShowAll()) freeLanes.push_back(lane);
  }
  if (freeLanes.empty()) return RandomUtils::Range(0, MaxLine);
  return freeLanes[RandomLine ? RandomUtils::Range(0, freeLanes.Count()) : 0];
}

void BulletScreen::OnMsgComplete(IBullet& item, int32_t lane) {
  item.ClearIcon();
  if (myLastMsgs[lane] == &item) myLastMsgs[lane] = nullptr;
  myCache.push_back(&item);
}

// ---- banners that fade

void ObserveAwardMsg::Init(const Text& playerIcon, const Text& text, Callback<void(ObserveAwardMsg&)> onFinish) {
  myText->text = text;
  myIcon->Init(playerIcon);
  node->SetActive(true);
  // Both begin now, but the template delays the second one while the banner is read.
  for (auto& tween : {myFadein, myFadeout}) {
    tween->ResetToBeginning();
    tween->PlayForward();
  }
  myFadeout->SetOnFinished(this, &ObserveAwardMsg::OnFadeoutFinish);
  OnFinish = std::move(onFinish);
}

void ObserveAwardMsg::OnFadeoutFinish() {
  node->SetActive(false);
  myIcon->ClearIconTexture();  // The next viewer may have no picture, or a slow one.
  OnFinish(*this);
}

void ObserveAwardScreen::FireMsg(const Text& playerIcon, const Text& text) {
  GeAwardMsg().Init(playerIcon, text, {this, &ObserveAwardScreen::OnFinish});
}

ObserveAwardMsg& ObserveAwardScreen::GeAwardMsg() { return Take(myCache, *myItemPrefab); }
void ObserveAwardScreen::OnFinish(ObserveAwardMsg& item) { myCache.push_back(&item); }
