/*
 * Checks scroll views by playing fingers and a wheel on them and reading where the content and the
 * height of the view end up. Snap holds a row of five elements, one of which is to stand in the
 * middle; Views opens a view of a chosen type around a content of a given size, with an optional
 * companion on the same node. A test moves the input, lets frames run and then compares positions.
 * That order matters, because springs and glides need many frames to settle, and a finger stays
 * down after Drag until it is released.
 */
#include "lists.h"
#include "ui/lists/extendable_height_scroll_rect.h"
#include "ui/lists/pinchable_scroll_rect.h"
#include "ui/lists/scroll_companions.h"
#include "ui/lists/scroll_layout_rect.h"
#include "ui/lists/snap_center_scroll_rect.h"
#include "ui/ui_hooks.h"

namespace {

// ---- one element in the middle

struct Snap : ListTest {
  Snap() {
    list = Make(
        R"({"rect": {"size": [400, 200]}, "Graphic": {}, "children": [{"name": "Content", "rect": {"size": [1000, 200]}}],
      "SnapCenterScrollRect": {"myViewport": ".", "myMoveDir": "Horizon"}})");
    // Element i stands at 200 * i - 400, so it is in the middle of the view when the content is at
    // 400 - 200 * i: 400 for the first, 0 for element 2 and -400 for the last. The positions the
    // tests expect follow from this.
    for (int i = 0; i < 5; ++i) {
      auto* element = new Node(std::to_string(i), list->Child("Content").get());
      NodeRect::Of(*element).Set({.position = {static_cast<float>(i) * 200 - 400, 0}, .size = {200, 200}});
    }
    snap = list->Get<SnapCenterScrollRect>().get();
    snap->OnCenter = [this](Node& element) { centered += element.name + " "; };
    // The handler is already set here, yet the tests start with an empty string: centring by index
    // is not reported.
    snap->CenterOn(2, /*force=*/true);
  }
  float ContentX() const { return list->Child("Content")->LocalPosition().x; }
  Node* list;
  SnapCenterScrollRect* snap;
  std::string centered;
};

TEST_F(Snap, SettlesOnTheElementNearestToItsGlide) {
  // At -130 element 2 is 130 away from the middle and element 3 only 70, so the release has to
  // carry the content on to -200. Nothing is reported while the finger is down.
  Drag(*list, {-130, 0}, 20);
  EXPECT_NEAR(ContentX(), -130, 0.1);
  EXPECT_EQ(centered, "");
  Input::Release();
  Frames(100);
  EXPECT_NEAR(ContentX(), -200, 1);
  EXPECT_EQ(centered, "3 ");
  // With the content at -200, element 2 covers -300 to -100 from the middle, so a press at -150
  // hits it.
  Input::Press(Middle(*list) + Vector2{-150, 0});  // a click on its neighbour
  Input::Release();
  Frames(100);
  EXPECT_NEAR(ContentX(), 0, 1);
  EXPECT_EQ(centered, "3 2 ");
  // The first element is centred at 400, and a drag by 600 from 0 goes beyond that.
  Drag(*list, {600, 0}, 20);
  EXPECT_LT(ContentX(), 590);  // beyond the first one it resists
  EXPECT_GT(ContentX(), 400);
  Input::Release();
  Frames(100);
  EXPECT_EQ(centered, "3 2 0 ");
  snap->CenterOn(2, /*force=*/false);  // This works from the edge as well, where the spring has stopped.
  Frames(100);
  EXPECT_NEAR(ContentX(), 0, 1);
}

TEST_F(Snap, CentresByIndexWithoutAWord) {
  snap->CenterOn(4, /*force=*/false);
  // An index without an element is ignored, even with force, and must not stop the way to element
  // 4.
  snap->CenterOn(-1, /*force=*/true);
  Frames(100);
  EXPECT_NEAR(ContentX(), -400, 1);
  // With the elements gone, index 0 stands for nothing. Neither CenterOn nor a drag of the empty
  // content may report an element or log an error.
  list->Child("Content")->DestroyChildren();
  snap->SetDirty();
  snap->CenterOn(0, /*force=*/false);
  Drag(*list, {50, 0});
  Input::Release();
  Frames(20);
  EXPECT_EQ(centered, "");
  EXPECT_TRUE(log.Errors().empty());
}

TEST_F(Snap, OneFingerMovesIt) {
  Drag(*list, {-130, 0}, 20);
  Vector2 other = Middle(*list) + Vector2{150, 0};
  // A second finger lands while the first still holds the content at -130; its 60 pixels must not
  // be added.
  Input::Press(other, 1);
  Input::Move(other - Vector2{60, 0}, 1);
  Input::Release(1);
  EXPECT_NEAR(ContentX(), -130, 0.1);
  // A normal release at -130 would settle on element 3, as in the first test. Hiding the view
  // drops the drag, so the content returns to 0, where element 2 is centred.
  list->SetActive(false);  // hidden under the finger
  Input::Release();
  list->SetActive(true);
  Frames(100);
  EXPECT_NEAR(ContentX(), 0, 1);
}

// ---- views that grow or zoom

struct Views : ListTest {
  // A view 400 high around a content of that size.
  template <class T>
  T* Open(Vector2 content, const char* members, const char* companion = "") {
    // The companion is put straight before "children", so its text must end with a comma of its
    // own, while the members are the whole JSON object of the view. Braces that belong to the JSON
    // are doubled for fmt.
    list = Make(
        fmt::format(R"({{"rect": {{"anchor": "Bottom", "size": [300, 400]}}, "Graphic": {{}}, "{}": {}, {} "children": [
        {{"name": "Content", "rect": {{"anchor": "Top", "size": [{}, {}]}}}}, {{"name": "Sign", "rect": {{}}}}]}})",
                    T::DescribedName, members, companion, content.x, content.y));
    World::RunFrame(0.02);
    return list->Get<T>().get();
  }
  float Height() const { return list->rect->Height(); }
  // Becomes larger as the content moves up, which is as the view shows what lies further down.
  float Scrolled() const { return list->Child("Content")->rect->Position().y; }
  Node* list;
};

TEST_F(Views, AnExtendableListGrowsBeforeItScrolls) {
  auto* view = Open<ExtendableHeightScrollRect>({300, 1000}, R"({"myExtendHeight": 200})");
  // Without inertia the content stops where the finger leaves it, so each drag has a result that
  // can be computed.
  view->inertia = false;
  auto drag = [&](float by) {
    Drag(*list, {0, by});
    Input::Release();
  };
  // The view may grow from 400 to 400 + 200. The first drag uses 150 of that, and the second has
  // only 50 left to grow, so the rest of it scrolls.
  drag(150);
  EXPECT_NEAR(Height(), 550, 1);
  EXPECT_NEAR(Scrolled(), 0, 1);
  drag(100);
  EXPECT_NEAR(Height(), 600, 1);
  EXPECT_NEAR(Scrolled(), 50, 15);  // what is left of the step that reached the limit is lost
  view->SetNormalizedPosition({0, 1});
  // Without resistance the height would fall to 600 - 120 = 480, so it must stay above that.
  drag(-120);  // against the resistance of the end
  EXPECT_LT(Height(), 560);
  EXPECT_GT(Height(), 480);
  drag(-600);
  EXPECT_EQ(Height(), 400);
  drag(150);
  view->ResetHeight();
  EXPECT_EQ(Height(), 400);
  // A content of 300 fits into the 400 of the view, so there is nothing to grow for.
  list->Child("Content")->rect->SetHeight(300);
  drag(150);
  EXPECT_EQ(Height(), 400);
}

TEST_F(Views, AListFollowsOneFinger) {
  Open<ScrollView>({300, 3000}, R"({"inertia": false})");
  Drag(*list, {0, 100});
  Vector2 other = Middle(*list) + Vector2{50, -150};
  Input::Press(other, 1);
  Input::Move(other + Vector2{0, 80}, 1);
  World::RunFrame(0.02);
  EXPECT_NEAR(Scrolled(), 100, 0.1);
  Input::Move(Middle(*list) + Vector2{0, 120});
  World::RunFrame(0.02);
  EXPECT_NEAR(Scrolled(), 110, 0.1);
  Input::Release();
  // This step only hands the content over and does not move it. Of the second finger's way just
  // the 30 from 90 to 120 count: 110 + 30 = 140.
  Input::Move(other + Vector2{0, 90}, 1);  // now that one has it
  Input::Move(other + Vector2{0, 120}, 1);
  World::RunFrame(0.02);
  EXPECT_NEAR(Scrolled(), 140, 0.1);
}

TEST_F(Views, TwoFingersZoomAroundThePlaceBetweenThem) {
  auto* view = Open<PinchableScrollRect>({2000, 2000}, R"({"horizontal": true, "_maxZoom": 3})");
  view->movement = ScrollMovement::Unrestricted;
  auto content = list->Child("Content");
  Vector2 middle = Middle(*list) + Vector2{40, 30}, apart{50, 0};
  // Remembers which spot of the content lies under the middle of the fingers, measured from its
  // lower left corner in its own units, so the zoom does not change the number.
  Vector2 place = content->rect->ScreenToLocal(middle) - content->rect->Area().Min();
  Input::Press(middle - apart, 1);
  Input::Press(middle + apart, 2);
  World::RunFrame(0.02);
  // The fingers go from 100 to 200 apart, which makes the zoom 200 / 100 = 2.
  Input::Move(middle - apart * 2, 1);
  Input::Move(middle + apart * 2, 2);
  Frames(100);
  EXPECT_NEAR(view->CurrentZoom(), 2, 1e-3);
  EXPECT_NEAR(content->LocalScale().x, 2, 0.01);
  Vector2 now = content->rect->ScreenToLocal(middle) - content->rect->Area().Min();
  EXPECT_NEAR(now.x, place.x, 0.5);
  EXPECT_NEAR(now.y, place.y, 0.5);
  // Now they are 1100 apart, 11 times the start, so _maxZoom has to cut the zoom to 3.
  Input::Move(middle + apart * 20, 2);
  World::RunFrame(0.02);
  EXPECT_EQ(view->CurrentZoom(), 3);
  Input::Release(1);
  Input::Release(2);
  Frames(2);
  Input::Press(middle, 1);
  // The distance at the start is 0 here, and a ratio to it would not be finite.
  Input::Press(middle, 2);  // on one place
  World::RunFrame(0.02);
  Input::Move(middle + Vector2{1, 0}, 2);
  Frames(2);
  EXPECT_TRUE(std::isfinite(view->CurrentZoom()));
}

TEST_F(Views, TheWheelZoomsWithoutScrolling) {
  auto* view = Open<PinchableScrollRect>({2000, 2000}, R"({"horizontal": true})");
  Vector2 pixel = Middle(*list) + Vector2{40, 30};
  auto& content = *list->Child("Content")->rect;
  Vector2 place = content.ScreenToLocal(pixel) - content.Area().Min();
  Input::Move(pixel);
  Input::Scroll({0, 2});
  Frames(100);
  EXPECT_NEAR(view->CurrentZoom(), 1.2f, 1e-3);
  Vector2 after = content.ScreenToLocal(pixel) - content.Area().Min();
  EXPECT_LT((after - place).Length(), 0.5f);
  Input::Move({5, 5});
  Input::Scroll({0, 2});  // over something else
  Frames(2);
  EXPECT_NEAR(view->CurrentZoom(), 1.2f, 1e-3);
}

// ---- companions

TEST_F(Views, AViewGrowsAsItIsScrolledAway) {
  auto* view =
      Open<ScrollView>({300, 1000}, "{}", R"("ScrollViewExtend": {"myScrollRect": ".", "myExtendHeight": 200},)");
  // The steps build on each other. After the third the content is at 100; moving it by -180 would
  // leave it at -80, so the view gives back 80 of its height, 600 - 80 = 520, and the content is
  // at 0 again.
  struct Step {
    float moved, height, scrolled;
  } steps[] = {{150, 550, 0}, {100, 600, 0}, {100, 600, 100}, {-180, 520, 0}, {-500, 400, 0}};
  for (auto& [moved, height, scrolled] : steps) {
    auto& content = *list->Child("Content")->rect;
    content.SetPosition(content.Position() + Vector2{0, moved});
    // Hardly any time passes, so the view's own spring or glide cannot blur the positions.
    World::RunFrame(0.0001);
    EXPECT_NEAR(Height(), height, 0.5) << moved;
    EXPECT_NEAR(Scrolled(), scrolled, 0.5) << moved;
  }
  EXPECT_FALSE(view->IsDragging());
}

TEST_F(Views, ASignTellsOfMoreBeyondTheEnd) {
  // Position 1 is the start of the list and 0 its end, so each sign is hidden only at its own
  // side.
  struct Case {
    const char* side;
    float position;
    bool shown;
  } cases[] = {{"Start", 1, false}, {"Start", 0.5f, true}, {"End", 1, true}, {"End", 0, false}};
  for (auto& [side, position, shown] : cases) {
    auto companion = fmt::format(R"("ScrollSideSign": {{"myRect": ".", "mySide": "{}", "myContent": "Sign"}},)", side);
    auto* view = Open<ScrollView>({300, 1000}, "{}", companion.c_str());
    view->SetNormalizedPosition({0, position});
    World::RunFrame(0.02);
    EXPECT_EQ(list->Child("Sign")->IsActive(), shown) << side << position;
  }
}

TEST_F(Views, MovingViewsAreDrawnMoreOften) {
  std::string heard;
  UiHooks::RaiseFrameRate = [&](int32_t) { heard += "raise "; };
  UiHooks::RestoreFrameRate = [&](int32_t) { heard += "restore "; };
  auto* view = Open<ScrollView>({300, 1000}, "{}", R"("ScrollRectFrameAdjuster": {"myRect": "."},)");
  Frames(60);  // the first position counts as a movement
  EXPECT_EQ(std::exchange(heard, {}), "raise restore ");
  // The moves follow each other before the view counts as resting, so the rate is raised once for
  // all three and not restored in between.
  for (float scrolled : {0.9f, 0.8f, 0.7f}) {
    view->SetNormalizedPosition({0, scrolled});
    Frames(20);
  }
  EXPECT_EQ(heard, "raise ");
  Frames(60);
  EXPECT_EQ(std::exchange(heard, {}), "raise restore ");
  view->SetNormalizedPosition({0, 0});
  World::RunFrame(0.02);
  // Hiding a view that still moves has to restore the rate at once, since no frame runs before the
  // check.
  list->SetActive(false);
  EXPECT_EQ(heard, "raise restore ");
  // The hooks hold a reference to the local string and must not outlive it.
  UiHooks::RaiseFrameRate = UiHooks::RestoreFrameRate = nullptr;
}

// ---- along one axis

TEST_F(Views, AScrollLayoutRectMovesAlongItsAxisOnly) {
  Open<ScrollLayoutRect>({2000, 1000}, R"({"ScrollAxis": "Vertical"})");
  // The content is 2000 wide in a view of 300, so it has room to move sideways; only the axis
  // keeps x at 0.
  Drag(*list, {200, 100});
  EXPECT_NEAR(Scrolled(), 100, 0.1);
  EXPECT_EQ(list->Child("Content")->rect->Position().x, 0);
}

}  // namespace
