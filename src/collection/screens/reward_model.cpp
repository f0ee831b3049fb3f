#include "collection/screens/reward_model.h"

#include "engine/animator.h"
#include "lobby/extra_animation_manager.h"
#include "lobby/ui_models.h"

REGISTER_COMPONENT(RewardModel)

static bool IsPose(const CollectionInfo& info) {
  using enum CollectionType;
  return List{WinAction, LoseAction, MVPAction}.contains(info.CollectionType);
}

bool RewardModel::Init(const CollectionInfo& info) {
  myActionTrigger.End(/*immediate=*/true);
  myInfo = &info;
  // Poses and emotes have no model of their own. A plain figure acts them out.
  bool needsFigure = IsPose(info) || info.CollectionType == CollectionType::ExtraAnimation;
  auto& view = *node->Get<ModelView>();
  view.Clear();
  bool shown = myTypes.contains(info.CollectionType) && view.Show(needsFigure ? Const::BLACK_MAN_ID : info.Id);
  // The model's own lights would replace those of the scene.
  if (shown) view.Model()->SetForceUseGlobalLight(true);
  node->SetActive(shown);
  return shown;
}

void RewardModel::Play() {
  auto& model = node->Get<ModelView>()->Model();
  if (!model) return;
  if (myInfo->CollectionType == CollectionType::Character || myInfo->CollectionType == CollectionType::CharacterSkin)
    model->GetAnimator()->CrossFade("complete", /*seconds=*/0);  // a new one cheers
  if (IsPose(*myInfo)) myActionTrigger = CompleteActionManager::PlayCompleteAction(*model->node, myInfo->Id);
  if (myInfo->CollectionType == CollectionType::ExtraAnimation)
    model->GetAnimator()->CrossFade(ExtraAnimationManager::GetAnimationName(myInfo->Id), /*seconds=*/0);
}

void RewardModel::TurnBy(ModelViewer& viewer) {
  if (auto& view = *node->Get<ModelView>(); view.Model()) viewer.Init(*view.Model()->node, &view.Slot());
}

void RewardModel::Disabled() { myActionTrigger.End(/*immediate=*/true); }
