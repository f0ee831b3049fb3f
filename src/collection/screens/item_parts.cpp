#include "collection/screens/item_parts.h"

#include "collection/screens/item_views.h"
#include "engine/animator.h"
#include "lobby/extra_animation_manager.h"
#include "lobby/ui_models.h"

REGISTER_COMPONENT(RewardModel)

Text ItemParts::NameInSentence(PlayerItemType currency) {
  Text key = Format("in_sentence.{0}", NameOf(currency));
  return LanguageManager::HasText(key) ? LanguageManager::GetText(key) : Name(currency);
}

void ItemParts::ShowIcon(const Weak<Picture>& part, const Text& sprite) {
  if (!sprite.empty()) Parts::SetSprite(part, sprite);
}

void ItemParts::ShowFirst(Node& slot, Ptr<const Map<int32_t, int32_t>> reward) {
  slot.DestroyChildren();
  if (reward && !reward->empty())
    CollectionItemManager::Instance()->ShowIn(slot, reward->begin()->first, reward->begin()->second);
}

Node* ItemParts::ShowCopy(const Weak<Node>& shape, const Weak<Node>& slot) {
  if (!shape || !slot) return nullptr;
  auto* effect = UIUtils::Instantiate(*shape, *slot);
  effect->SetActive(true);
  return effect;
}

void ItemParts::Remove(const Weak<Node>& part) {
  if (part) {
    part->SetActive(false);
    part->Destroy();
  }
}

List<Ref<ChestRewardData>> ItemParts::SingleReward(int32_t id, int32_t amount) {
  auto line = New<ChestRewardData>();
  line->Id = id;
  line->Amount = amount;
  return {line};
}

// ---- as a model

static bool IsPose(const CollectionInfo& info) {
  using enum CollectionType;
  return List{WinAction, LoseAction, MVPAction}.contains(info.CollectionType);
}

bool RewardModel::Init(const CollectionInfo& info) {
  myActionTrigger.End(true);
  myInfo = &info;
  bool isActed = IsPose(info) || info.CollectionType == CollectionType::ExtraAnimation;
  auto& view = *node->Get<ModelView>();
  view.Clear();
  bool shown = myTypes.contains(info.CollectionType) && view.Show(isActed ? Const::BLACK_MAN_ID : info.Id);
  if (shown) view.Model()->SetForceUseGlobalLight(true);
  node->SetActive(shown);
  return shown;
}

void RewardModel::Play() {
  auto& model = node->Get<ModelView>()->Model();
  if (!model) return;
  if (myInfo->CollectionType == CollectionType::Character || myInfo->CollectionType == CollectionType::CharacterSkin)
    model->GetAnimator()->CrossFade("complete", 0);  // a new one cheers
  if (IsPose(*myInfo)) myActionTrigger = CompleteActionManager::PlayCompleteAction(*model->node, myInfo->Id);
  if (myInfo->CollectionType == CollectionType::ExtraAnimation)
    model->GetAnimator()->CrossFade(ExtraAnimationManager::GetAnimationName(myInfo->Id), 0);
}

void RewardModel::TurnBy(ModelViewer& viewer) {
  if (auto& view = *node->Get<ModelView>(); view.Model()) viewer.Init(*view.Model()->node, &view.Slot());
}

void RewardModel::Disabled() { myActionTrigger.End(true); }
