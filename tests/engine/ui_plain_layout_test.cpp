/*
 * Checks layouts that are built from nothing but the member list of a component class. The
 * component classes at the top exist to be read by PlainLayout::Make, which turns a class into a
 * shape; the tests copy that shape below a canvas and run a frame before they look at it. They
 * then follow the members of the copied component to the nodes that were made for them. The last
 * test needs no world, because Caption works on the name alone.
 */
#include <gtest/gtest.h>

#include "engine/register.h"
#include "engine/ui/plain_layout.h"
#include "engine/ui/widgets.h"
#include "engine/world.h"

namespace {

class HoldButton : public Button {
 public:
  COMPONENT(HoldButton, Button)
};
REGISTER_COMPONENT(HoldButton)
class CellGrid : public GridGroup {
 public:
  COMPONENT(CellGrid, GridGroup)
};
REGISTER_COMPONENT(CellGrid)
class Effect : public Component {
 public:
  float strength = 1;
  COMPONENT(Effect, Component, strength)
};
REGISTER_COMPONENT(Effect)
class MailItem : public Component {
 public:
  Weak<Label> mySubject;
  Weak<HoldButton> myOpenBtn;
  COMPONENT(MailItem, Component, mySubject, myOpenBtn)
};
REGISTER_COMPONENT(MailItem)

// One member of every kind that windows have.
class MailWindow : public Component {
 public:
  Weak<Label> myTitle, myCountText, mySendText;
  Weak<Button> mySendBtn;
  Weak<HoldButton> myHoldBtn;
  Weak<Toggle> myUnreadToggle;
  Weak<Slider> myVolumeSlider;
  Weak<InputField> mySearchField;
  Weak<DropDown> mySortDropDown;
  Weak<ScrollView> myScroll;
  Weak<CellGrid> myGrid;
  Weak<MailItem> myMailItem;
  Weak<Node> myRewardSlot, myMailItemPrefab, myEmptyObj;
  Weak<Picture> myBg, myIcon;
  Weak<RawImage> myPhoto;
  Weak<Effect> myEffect;
  Weak<Animator> myAnimator;
  Weak<ToggleGroup> myTabs;
  Weak<MailWindow> myOther;  // of its own kind: no end of panels
  List<Weak<Picture>> myStars;
  List<Weak<Toggle>> myPages;
  Ref<Sprite> mySprite;
  int32_t myNumber = 3;
  COMPONENT(MailWindow, Component, myTitle, myCountText, mySendText, mySendBtn, myHoldBtn, myUnreadToggle,
            myVolumeSlider, mySearchField, mySortDropDown, myScroll, myGrid, myMailItem, myRewardSlot, myMailItemPrefab,
            myEmptyObj, myBg, myIcon, myPhoto, myEffect, myAnimator, myTabs, myOther, myStars, myPages, mySprite,
            myNumber)
};
REGISTER_COMPONENT(MailWindow)

struct PlainLayouts : testing::Test {
  void SetUp() override {
    canvas = new Node("Canvas");
    canvas->Add<Canvas>();
  }
  void TearDown() override { World::ShutDown(); }
  Node* canvas;
};

// Runs for both values of the flag of Make, so a layout that isn't a window must fill its members
// as well.
TEST_F(PlainLayouts, EveryMemberFindsItsNode) {
  for (bool window : {true, false}) {
    auto shape = PlainLayout::Make(ClassOf<MailWindow>(), window);
    auto* copy = &*shape->Copy(canvas)->Get<MailWindow>();
    World::Frame(0.1);
    for (auto& member : copy->GetClass().Members()) {
      // Members without links, such as the plain number myNumber, have no node to find.
      if (!member.type->hasLinks) continue;
      int found = 0;
      // The callback has no captures, so the counter travels as a void pointer and each link that
      // is set adds one to it.
      member.type->links(
          member.In(copy), [](WeakBase& link, void* found) { *static_cast<int*>(found) += bool(link); }, &found);
      // A list must hold at least three set links, since one sample would not show how its entries
      // follow each other. A single link must be set once.
      EXPECT_GE(found, member.type->kind == ValueKind::List ? 3 : 1) << member.name;
    }
    EXPECT_EQ(copy->mySendText->node->Parent(), copy->mySendBtn->node);
    EXPECT_EQ(copy->mySendText->text, "Send");
    EXPECT_EQ(copy->myAnimator->node, copy->node);
    EXPECT_FALSE(copy->myMailItemPrefab->IsActive());
    EXPECT_TRUE(copy->myMailItemPrefab->Get<MailItem>()->myOpenBtn);  // known by its name only
    EXPECT_TRUE(copy->myMailItemPrefab->GetAbove<ScrollView>());
  }
}

TEST_F(PlainLayouts, WindowsFitTheScreenAndAreTouched) {
  auto shape = PlainLayout::Make(ClassOf<MailWindow>(), true);
  auto window = shape->Copy(canvas)->Get<MailWindow>();
  World::Frame(0.1);
  auto& frame = *window->node->Child("Frame")->rect;
  EXPECT_LE(frame.Height(), 720);
  EXPECT_LE(frame.Width(), 1280);
  auto* button = window->mySendBtn->node;
  // A button's caption is its first child and lies over it. If the caption is touchable it is what
  // the pointer finds, otherwise the button itself.
  EXPECT_EQ(Pointers::Under(Canvas::ToScreen(button->Position())),
            button->Children()[0]->Get<Label>()->touchable ? button->Children()[0] : button);
}

TEST(PlainLayout, CaptionsAreReadable) {
  // Prefix and suffix are cut only where something remains, so myText stays Text. A digit after
  // Panel keeps it from being a suffix: Panel1 survives.
  for (auto [name, caption] : {std::pair{"myConfirmBtn", "Confirm"},
                               {"TeamInvitePanel", "Team Invite"},
                               {"myBuyVIPBtn", "Buy VIP"},
                               {"myText", "Text"},
                               {"ENTER_CODE", "ENTER CODE"},
                               {"mySprayListPanel1", "Spray List Panel1"}})
    EXPECT_EQ(PlainLayout::Caption(name), caption);
}

}  // namespace
