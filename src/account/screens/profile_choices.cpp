// Where the player chooses his name, his head and his gender.

#include "account/me.h"
#include "account/player_requests.h"
#include "account/screens/photos.h"
#include "account/screens/player_icon.h"
#include "protocol/const.h"
#include "protocol/player_text.h"
#include "social/screens/change_name_panel.h"
#include "ui/controls/toggles.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/dialogs/confirm_panel.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/tween_kinds.h"
#include "ui/parts.h"
#include "ui/player_ui_base.h"

// The two toggles of the gender. myGender is the one that is on.
class SelectGender : public Component {
 public:
  GenderType myGender = GenderType::Female;
  void Created() override;
  COMPONENT(SelectGender, Component, myGenderList, myGender)

 private:
  void ToggleChanged(Node* toggled);
  List<Weak<Node>> myGenderList;  // in the order of the genders
};

// The window in which a new player chooses his name and his gender.
class EnterNamePanel : public ConfirmPanel {
 public:
  void ConfirmBtnClickHandler() override;
  void Enabled() override;
  COMPONENT(EnterNamePanel, ConfirmPanel, myInputField, myBlinkTween, myGenderSelector)

 private:
  Weak<InputField> myInputField;
  Weak<UGUITweenController> myBlinkTween;
  Weak<SelectGender> myGenderSelector;
};

// The player's name. If the template has an input field, a tap on the name lets him change it.
class PlayerNameEditorText : public PlayerUIBase {
 public:
  void Created() override;
  COMPONENT(PlayerNameEditorText, PlayerUIBase, myNameText, Optional, myInputField)

 private:
  void HandlePlayerUpdate() override;
  void OnClick(Node&);
  void HandleNameChanged(const Text& typed);
  void HandleOnNameChanged();
  Weak<Label> myNameText;
  Weak<InputField> myInputField;
};

// One of the heads that come with the client.
class PlayerIconItem : public PlayerUIBase {
 public:
  void Fill(const Text& iconName);
  COMPONENT(PlayerIconItem, PlayerUIBase, myImage, mySelectedObj, myBtn)

 private:
  void HandlePlayerUpdate() override;
  void HandleOnIconChanged();
  Weak<RemoteIcon> myImage;
  Weak<Node> mySelectedObj;
  Weak<Button> myBtn;
  Text myIconName;
};

class SelectIconPanel : public PlayerUIBase {
 public:
  void Created() override;
  void Enabled() override;
  COMPONENT(SelectIconPanel, PlayerUIBase, myIconItemPrefab, myPhotoItemPrefab, myAddBtn, myIconSlot)

 private:
  void HandlePlayerUpdate() override;
  void RefreshImage();
  Weak<Node> myIconItemPrefab, myPhotoItemPrefab, myAddBtn, myIconSlot;
  List<Weak<PhotoSelectObj>> myImageList;
};

class SexToggleObject : public ToggleObject {
 public:
  void Init() override;
  void Enabled() override;
  void OnValueChanged(bool value) override;
  COMPONENT(SexToggleObject, ToggleObject, Sex)

 private:
  void Instance_OnPlayerUpdate();
  GenderType Sex = GenderType::Female;
};

// Offers the gender that the player doesn't have.
class ChooseSexBox : public Component {
 public:
  void Enabled() override;
  COMPONENT(ChooseSexBox, Component, myFemale, myMale, myCloseBtn)

 private:
  Weak<Button> myFemale, myMale, myCloseBtn;
};

REGISTER_COMPONENT(SelectGender)
REGISTER_COMPONENT(EnterNamePanel)
REGISTER_COMPONENT(PlayerNameEditorText)
REGISTER_COMPONENT(PlayerIconItem)
REGISTER_COMPONENT(SelectIconPanel)
REGISTER_COMPONENT(SexToggleObject)
REGISTER_COMPONENT(ChooseSexBox)

// ---- the name

void SelectGender::Created() {
  node->Get<ToggleGroupDispatcher>()->myToggleChangedEvent.Add(this, &SelectGender::ToggleChanged);
}

void SelectGender::ToggleChanged(Node* toggled) {
  int gender = myGenderList.IndexOf(toggled);
  if (gender >= 0) myGender = static_cast<GenderType>(gender);
}

void EnterNamePanel::Enabled() {
  // The field becomes active only after the window.
  After(0, [this] { myInputField->StartEditing(); });
}

void EnterNamePanel::ConfirmBtnClickHandler() {
  Text name = PlayerText::Trim(myInputField->GetText());
  if (name.empty() || !OperPlayerChangeName::CheckLength(name)) return myBlinkTween->BeginPlay();
  auto refused = [this](int32_t errCode) {
    MessageDialog::Popup(errCode);
    myBlinkTween->BeginPlay();
  };
  Me().ChangeName(name, Prompts::WindowCloser(*this), {this, refused});
  // This doesn't wait for the name. If that is refused, the window stays open, and the next try sends both again.
  Me().ChangeGender(myGenderSelector->myGender);
}

void PlayerNameEditorText::Created() {
  if (!myInputField) return;
  UGUIEventListener::Get(*myNameText->node).onClick.Add(this, &PlayerNameEditorText::OnClick);
  myInputField->OnEndEdit.Add(this, &PlayerNameEditorText::HandleNameChanged);
}

void PlayerNameEditorText::HandlePlayerUpdate() {
  Me().OnNameChanged.Add(this, &PlayerNameEditorText::HandleOnNameChanged);
  HandleOnNameChanged();
}

void PlayerNameEditorText::HandleOnNameChanged() { myNameText->text = Me().Name; }

void PlayerNameEditorText::OnClick(Node&) {
  Parts::Show(myInputField, true);
  myInputField->SetText(Me().Name);
  myInputField->StartEditing();
}

void PlayerNameEditorText::HandleNameChanged(const Text& typed) {
  Parts::Show(myInputField, false);
  if (!IsActive()) return;  // The player has left the page while he was typing.
  Text name = PlayerText::Trim(typed);
  if (name == Me().Name || !OperPlayerChangeName::CheckLength(name)) return;
  // A new name costs a card. Who only touches something else beside the field doesn't want to pay for that.
  if (!Me().ExistCollection(Const::PLAYER_CHANGE_NAME_CARD_ID)) return ChangeNamePanel::OpenWithoutCard(name);
  Prompts::Ask([name] { Me().ChangeName(name, /*success=*/{}, ShowError); }, "change_player_name", name);
}

// ---- the head

void PlayerIconItem::Fill(const Text& iconName) {
  myIconName = iconName;
  myImage->Init(iconName);
  myBtn->OnClick.Add(this, [this] { Me().ChangeIcon(myIconName); });
  HandleOnIconChanged();
}

void PlayerIconItem::HandlePlayerUpdate() {
  Me().OnIconChanged.Add(this, &PlayerIconItem::HandleOnIconChanged);
  HandleOnIconChanged();
}

void PlayerIconItem::HandleOnIconChanged() { mySelectedObj->SetActive(Me().Icon == myIconName); }

void SelectIconPanel::Created() {
  for (int32_t id : Me().ActivePlayerIconIds) {
    auto* item = UIUtils::Instantiate(*myIconItemPrefab, *myIconSlot);
    // The files are numbered by the last three digits of the icons' ids.
    item->name = Format("pi{0}", id % 1000);
    item->Get<PlayerIconItem>()->Fill("PlayerIcon/" + item->name);
  }
  for (int32_t i = 0; i < Const::MAX_IMAGE.at(ImageType::Photo); ++i)
    myImageList.push_back(UIUtils::Instantiate(*myPhotoItemPrefab, *myIconSlot)->Get<PhotoSelectObj>());
}

void SelectIconPanel::Enabled() { RefreshImage(); }

void SelectIconPanel::HandlePlayerUpdate() {
  Me().OnRemoteImageUpdate.Add(this, &SelectIconPanel::RefreshImage);
  // A photo may have passed its review while the link was down.
  if (IsActive()) RefreshImage();
}

// The player's photos stand behind the heads that come with the client, and after them the button that adds one.
void SelectIconPanel::RefreshImage() {
  auto photos = Me().GetImageList(ImageType::Photo);
  for (int i = 0; i < myImageList.Count(); ++i) {
    Parts::Show(myImageList[i], photos.HasIndex(i));
    if (photos.HasIndex(i)) myImageList[i]->Fill(photos[i]);
  }
  myAddBtn->SetActive(photos.size() < myImageList.size());
  myAddBtn->SetAsLastSibling();
}

// ---- the gender

void SexToggleObject::Init() {
  MeManager::Instance()->OnPlayerUpdate.Add(this, &SexToggleObject::Instance_OnPlayerUpdate);
  Instance_OnPlayerUpdate();
}

// The player may have changed it elsewhere while the window was closed.
void SexToggleObject::Enabled() { Instance_OnPlayerUpdate(); }

void SexToggleObject::Instance_OnPlayerUpdate() {
  if (auto& player = MeManager::MainPlayer()) myToggle->SetOn(player->Gender == Sex);
}

void SexToggleObject::OnValueChanged(bool value) {
  if (value && Me().Gender != Sex) Me().ChangeGender(Sex);
}

void ChooseSexBox::Enabled() {
  for (auto [button, gender] : {std::pair(myFemale, GenderType::Female), std::pair(myMale, GenderType::Male)}) {
    Parts::Show(button, Me().Gender != gender);
    button->OnClick.Add(this, [this, chosen = gender] {
      Me().ChangeGender(chosen);
      node->SetActive(false);
    });
  }
  myCloseBtn->OnClick.Add(this, [this] { node->SetActive(false); });
}
