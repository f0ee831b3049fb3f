// Widgets that show something once they are told, and those that open and close windows.

#include "core/language_manager.h"
#include "engine/camera.h"
#include "engine/draw/camera_view.h"
#include "net/local_event_manager.h"
#include "protocol/enums.h"
#include "ui/controls/choice_fields.h"
#include "ui/controls/press_buttons.h"
#include "ui/controls/toggles.h"
#include "ui/dialogs/delay_dialog.h"
#include "ui/dialogs/prompts.h"
#include "ui/dialogs/rule_panel.h"
#include "ui/effects/effect_lists.h"
#include "ui/effects/gray_ui.h"
#include "ui/layout/screen_fit.h"
#include "ui/texts/picture_text.h"
#include "ui/texts/text_wrap.h"
#include "ui/texts/value_texts.h"
#include "ui/ui_hooks.h"
#include "ui/widgets/debug_tags.h"
#include "ui/widgets/fill_when_shown.h"
#include "ui/widgets/item_widgets.h"
#include "ui/widgets/quality_color.h"
#include "ui/widgets/vector_graphics.h"
#include "ui/windows.h"
#include "ui/windows/tooltips.h"

namespace {

struct SmallWidgets : WindowTest {
  // Reads the JSON as a template, puts a copy into the scene and lets one frame pass, so a test
  // meets the node after its first frame.
  Node* Make(const char* json) {
    auto* node = ReadTemplate(Json::Parse(json), "test")->Copy(scene);
    World::RunFrame(0.01);
    return node;
  }
  std::string heard;
};

TEST_F(SmallWidgets, ButtonsOpenAndCloseWindows) {
  auto* open = Make(
      R"({"use": "Widgets/Button", "rect": {"position": [0, -300]}, "PopupWindowBtn": {"myWindowName": "MessageDialog"}})");
  Tap(*open);
  ASSERT_TRUE(windows->IsWindowPopup("MessageDialog"));
  auto panel = windows->GetTopWindow()->node->Child("Panel");
  // The shape fades within 0.2 seconds, but its effect list lasts 0.3. After 0.25 seconds the
  // picture is therefore invisible and the window still open; after 0.45 it is closed.
  auto* fade = ReadTemplate(Json::Parse(R"({"rect": {"size": [60, 60]}, "Picture": {},
    "UIEffectListPrefab": {"myPrefab": "Shape"}, "CloseWindowFadeBtn": {"myEffect": "."}, "children": [
      {"name": "Shape", "active": false, "rect": {}, "UGUITweenAlpha": {"to": 0, "duration": 0.2, "autoPlay": false},
        "UIEffectList": {"myTime": 0.3, "myTweenerList": ["."]}}]})"),
                            "test")
                   ->Copy(panel.get());
  Tap(*fade);
  Frames(0.25);
  EXPECT_EQ(fade->Get<Picture>()->color.a, 0);
  EXPECT_TRUE(windows->IsWindowPopup("MessageDialog"));
  Frames(0.2);
  EXPECT_FALSE(windows->IsWindowPopup("MessageDialog"));
  Tap(*open);
  // The panel is the one fetched at the first opening, so this part also relies on the window's
  // nodes outliving its closing.
  auto* plain =
      ReadTemplate(Json::Parse(R"({"rect": {"size": [60, 60]}, "Graphic": {}, "CloseWindowBtn": {}})"), "test")
          ->Copy(panel.get());
  Frames(0.3);
  Input::Press({640, 360});
  // A slide of 20 pixels is no tap, even if it ends on the button, so the window has to stay.
  Input::Move({660, 360});  // still on it
  Input::Release();
  EXPECT_TRUE(windows->IsWindowPopup("MessageDialog"));
  Tap(*plain);
  EXPECT_FALSE(windows->IsWindowPopup("MessageDialog"));
}

TEST_F(SmallWidgets, AHeldNodeShowsItsWindow) {
  Make(R"({"rect": {}, "Graphic": {}, "LongPressPanel": {"myWindowName": "MessageDialog", "myPressTime": 0.5}})");
  // The window needs a press of 0.5 seconds: 0.3 is too short and 0.7 is enough. The second that
  // follows the release shows that a short press opens nothing later and that a long one's window
  // closes again.
  for (auto [seconds, shown] : {std::pair{0.3, false}, {0.7, true}}) {
    Input::Press({640, 360});
    Frames(seconds);
    EXPECT_EQ(windows->IsWindowPopup("MessageDialog"), shown);
    Input::Release();
    Frames(1);
    EXPECT_FALSE(windows->IsWindowPopup("MessageDialog"));
  }
}

TEST_F(SmallWidgets, EmotesShowWhileTheyArePressed) {
  auto* node = Make(R"({"rect": {}, "Graphic": {}, "EmotionBtn": {}, "children": [
    {"name": "Content", "rect": {}}, {"name": "EmotionPanel", "active": false, "rect": {}}]})");
  auto panel = node->Child("EmotionPanel");
  // The first tap opens the panel and leaves it open, the second closes it.
  for (bool shown : {true, false}) {
    Tap(*node);
    EXPECT_EQ(panel->IsActive(), shown);
  }
  Input::Press({640, 360});
  EXPECT_TRUE(panel->IsActive());
  // After a slide of 30 pixels the release is no longer a tap, so the panel that the press has
  // opened closes with it.
  Input::Move({670, 360});
  Input::Release();
  EXPECT_FALSE(panel->IsActive());
}

TEST_F(SmallWidgets, NumbersStandInTheWorld) {
  auto* node = new Node("Price");
  auto* numbers = node->Add<SpriteNumberSetter>();
  List<Ref<Sprite>> digits;
  for (int i = 0; i < 10; ++i) digits.push_back(New<Sprite>(New<Texture>(100, 100)));
  // Writes a member through the class description. The copy takes bare addresses, so the value
  // must have exactly the type of the member: a list of Ref<Sprite> or a Weak<Node>, not something
  // that would merely convert to it.
  auto set = [&](const char* name, const auto& value) {
    auto* member = numbers->GetClass().FindMember(name);
    member->type->copy(&value, member->AddressIn(numbers));
  };
  set("myNumSprites", digits);
  set("myContainer", Weak<Node>(node));
  // The digits are centred around 0, one unit apart. "007" is shown as 7 and leaves a single
  // digit, while a negative number or a word leaves none. No frame runs between Set and the check,
  // so the digits of the text before must be gone at once.
  for (auto [text, places] : {std::pair{"317", "-1 0 1 "}, {"007", "0 "}, {"-3", ""}, {"x", ""}}) {
    numbers->Set(text);
    std::string shown;
    for (auto* child : node->Children()) shown += std::to_string(static_cast<int>(child->LocalPosition().x)) + " ";
    EXPECT_EQ(shown, places) << text;
  }
}

TEST_F(SmallWidgets, DelayedActionsCanBeCancelled) {
  auto show = [this] { DelayDialog::Show([this] { heard += "done "; }, [this] { heard += "cancelled "; }); };
  show();
  Frames(1);
  auto* window = windows->GetTopWindow()->node;
  // The 5 seconds while it is hidden do not count. Shown, it has run for 1 + 1.9 = 2.9 seconds at
  // the first check and 3.3 at the second, and the action has to come between the two.
  window->SetActive(false);  // as a fullscreen one does that covers it
  Frames(5);
  window->SetActive(true);
  Frames(1.9);
  EXPECT_EQ(heard, "");
  Frames(0.4);
  EXPECT_EQ(heard, "done ");
  EXPECT_FALSE(windows->HasWindowPopup());
  show();
  Tap("CancelBtn");
  // Waits longer than the delay, so an action that was only hidden and not cancelled would be
  // heard.
  Frames(4);
  EXPECT_EQ(heard, "done cancelled ");
  show();
  Escape();
  Frames(4);
  EXPECT_EQ(heard, "done cancelled cancelled ");
}

TEST_F(SmallWidgets, EscapeClosesOnePartAtATime) {
  const char* parts = R"({"rect": {"size": [9, 9]}, "name": "Menu", "HidesOnEscape": {}, "children": [
    {"name": "List", "rect": {"size": [9, 9]}, "HidesOnEscape": {}}]})";
  Weak<Node> menu = Make(parts);
  Weak<Node> list = menu->Child("List");
  // The list is closed while the dialog opens and shown again afterwards, which makes it the
  // newest part although it lies below. Escape has to go by what is on top and not by what opened
  // last.
  list->SetActive(false);
  Prompts::Ask({}, "x");
  list->SetActive(true);  // It opens by itself, below the dialog.
  Weak<Node> dialog = windows->GetTopWindow()->node;
  // The references are weak because a closing dialog may take this part with it; the lambda below
  // tests this one before use.
  Weak<Node> partOfDialog = ReadTemplate(Json::Parse(parts), "test")->Copy(dialog.get());
  partOfDialog->Child("List")->SetActive(false);
  Prompts::Tell("a short line");  // It passes by, and is in nobody's way.
  Frames(0.3);
  auto shown = [&] {
    std::string all;
    if (menu->IsActive()) all += "menu ";
    if (list->IsActive()) all += "list ";
    if (windows->IsWindowPopup("ConfirmDialog")) all += "dialog ";
    if (partOfDialog && partOfDialog->IsActive()) all += "part ";
    return all;
  };
  // Each round checks first and then presses Escape, so a string tells what the presses before it
  // have left. The last press finds nothing to close and must do no harm.
  for (auto* left : {"menu list dialog part ", "menu list dialog ", "menu list ", "menu ", ""}) {
    EXPECT_EQ(shown(), left);
    Escape();
  }
}

TEST_F(SmallWidgets, RulesComeInSections) {
  auto panel = RulePanel::Popup("[Old]");
  // Init replaces the section that Popup has shown. Each section gives one label for its title and
  // one for its lines; the carriage returns are dropped, and every line ends with a line feed,
  // even the last, which had none.
  panel->Init("[A]\r\nx\r\ny\r\n[B]\r\nz");
  std::string shown;
  for (auto* label : panel->node->Find("Content")->GetAll<Label>()) shown += label->text + "|";
  EXPECT_EQ(shown, "A|x\ny\n|B|z\n|");
}

TEST_F(SmallWidgets, TooltipsFindRoomBesideTheirTarget) {
  auto* node =
      Make(R"({"rect": {"fill": 0}, "ItemDescMemoManager": {"myItemIconDescObj": "Memo", "myItemTextDescObj": "Memo"},
    "children": [
      {"name": "Target", "rect": {"size": [80, 80], "position": [0, -300]}, "Picture": {}, "RewardItem": {"myIcon": ".", "myAmount": "Amount"},
        "children": [{"name": "Amount", "rect": {}, "Label": {}}]},
      {"name": "Memo", "rect": {}, "ItemDescMemoObj": {"myMemoObj": "Panel", "myMemoObjItem": "Panel", "myPosOrder": [3, 2],
        "myDistanceBetween": 10, "myFadeoutTime": 0.5}, "children": [
        {"name": "Panel", "active": false, "rect": {"size": [300, 200]}, "MemoObjItem": {}, "children": [
          {"name": "Icon", "rect": {}, "Picture": {}}, {"name": "Name", "rect": {}, "Label": {}},
          {"name": "Desc", "rect": {}, "Label": {}}, {"name": "UnderName", "rect": {}, "Label": {}}]}]}]})");
  // Only id 5 is known. Id 4 stands for an item without data, which must log its errors and open
  // no tooltip.
  UiHooks::FindCollection = [](int32_t id) {
    return id == 5 ? std::optional(CollectionLook{.name = "gold_bow", .desc = "memo", .underName = "bow"})
                   : std::nullopt;
  };
  auto tap = [] {
    Input::Press({5, 5});
    Input::Release();
  };
  auto item = node->Child("Target")->Get<RewardItem>();
  auto panel = node->Find("Panel");
  item->SetReward(4, 1);
  item->OnButtonClick();
  EXPECT_FALSE(panel->IsActive());
  // The two calls for id 4 leave two errors.
  EXPECT_EQ(log.Errors(), (std::vector<std::string>{"4 collectionInfo is null", "4 collectionInfo is null"}));
  item->SetReward(5, 12);
  EXPECT_EQ(node->Find("Amount")->Get<Label>()->text, "12");
  item->OnButtonClick();
  tap();  // belongs to the touch that has opened it
  EXPECT_TRUE(panel->IsActive());
  EXPECT_EQ(panel->Child("Name")->Get<Label>()->text, "gold_bow");
  EXPECT_TRUE(panel->Child("UnderName")->IsActive());
  // Half the target, the distance between the two and half the panel: 40 + 10 + 100 = 150.
  EXPECT_NEAR(panel->Position().y - node->Child("Target")->Position().y, 40 + 10 + 100, 0.1);  // above: no room below
  Frames(0.3);
  // This tap starts the fading of 0.5 seconds, so the panel is still there 0.3 seconds later.
  tap();
  Frames(0.3);
  EXPECT_TRUE(panel->IsActive());
  // Centred on x = 600, the panel of 300 would reach to 750. It has to move left until its right
  // edge, the x of corner 2, meets the edge of the canvas.
  node->Child("Target")->rect->SetPosition({600, -300});
  item->OnButtonClick();  // in the middle of its fading
  EXPECT_NEAR(panel->rect->WorldCorners()[2].x, Canvas::Size().x / 2, 0.1) << "it stays on the screen";
  // Longer than the fading would have needed: the new click must have stopped it, or the panel
  // would be gone by now.
  Frames(1);
  EXPECT_TRUE(panel->IsActive());
  tap();
  Frames(1);
  EXPECT_FALSE(panel->IsActive());
  UiHooks::FindCollection = {};
}

TEST_F(SmallWidgets, TooltipsNeedNoListOfSides) {
  auto* node =
      Make(R"({"rect": {"fill": 0}, "ItemDescMemoObj": {"myMemoObj": "Panel", "myMemoObjItem": "Panel"}, "children": [
    {"name": "Target", "rect": {"size": [80, 80]}},
    {"name": "Panel", "active": false, "rect": {"size": [300, 200]}, "MemoObjItem": {}, "children": [
      {"name": "Name", "rect": {}, "Label": {}}, {"name": "Desc", "rect": {}, "Label": {}}]}]})");
  auto panel = node->Child("Panel"), target = node->Child("Target");
  // No distance is set, so the centres are half of each width apart, 40 + 150. The panel also
  // lacks an icon and a line under its name, and neither may cause an error.
  node->Get<ItemDescMemoObj>()->Show(*target, "a", "b", UIUtils::PosType::Right);
  EXPECT_TRUE(panel->IsActive());
  EXPECT_NEAR(panel->Position().x - target->Position().x, 40 + 150, 0.1);
  // Neither the call nor the component names a side this time, and the empty order must be no
  // error either.
  node->Get<ItemDescMemoObj>()->Show(*target, "a", "b");
  EXPECT_TRUE(log.Errors().empty());
}

TEST_F(SmallWidgets, PricesAndQualities) {
  auto* node =
      Make(R"({"rect": {}, "GlobalColors": {"myTypes": ["Text"], "myColors": [{"myColors": ["#FFFFFF", "#0000FF"]}]},
    "QualityColor": {"myColorType": ["Text", "Image"], "myImages": ["Or", "CurDiamondText"], "myObjs": ["OriginMoneyObj", "CurMoneyObj"]},
    "UnlockRewardCost": {"myOrObj": "Or", "myFreeSizes": []}, "children": [
      {"name": "Or", "rect": {}, "Picture": {}}, {"name": "OriginMoneyObj", "rect": {}}, {"name": "CurMoneyObj", "rect": {}},
      {"name": "OriginDiamondObj", "rect": {}}, {"name": "CurDiamondObj", "rect": {}},
      {"name": "OriginDiamondText", "rect": {}, "Label": {}}, {"name": "CurDiamondText", "rect": {}, "Label": {}}]})");
  // Only diamonds have a price. The objects for money must therefore disappear, and so must "Or",
  // which has nothing to stand between.
  UiHooks::FindPrice = [](int32_t, PlayerItemType currency) {
    return currency == PlayerItemType::Diamond ? PriceLook{100, 80, 0.8f} : PriceLook();
  };
  node->Get<UnlockRewardCost>()->Init(1);
  UiHooks::FindPrice = {};
  std::string shown;
  for (auto* child : node->Children())
    if (child->IsActiveSelf()) shown += child->name + " ";
  EXPECT_EQ(shown, "OriginDiamondObj CurDiamondObj OriginDiamondText CurDiamondText ");
  EXPECT_EQ(node->Child("CurDiamondText")->Get<Label>()->text, "80");
  // Entry i of the colour types belongs to entry i of the images, and the quality is the index
  // into the colours of that type. "Or" uses "Text" and gets its colour 1, #0000FF;
  // "CurDiamondText" uses "Image", which has no colours here. Of the two objects only number 1
  // stays active.
  node->Get<QualityColor>()->Init(1);
  EXPECT_EQ(node->Child("Or")->Get<Picture>()->color, Color::Hex(0x0000FF));
  EXPECT_EQ(node->Child("CurDiamondText")->Get<Label>()->color, Color());  // not in the table
  EXPECT_TRUE(node->Child("CurMoneyObj")->IsActive());
  EXPECT_FALSE(node->Child("OriginMoneyObj")->IsActive());
}

TEST_F(SmallWidgets, PagesKeepTheirTags) {
  auto& label = *Make(R"({"rect": {"size": [400, 60]}, "Label": {"size": 20}})")->Get<Label>();
  // Two lines fit on a page. Tags still open at the end of a page are closed there, the innermost
  // first, and opened again at the start of the next, so each page can be shown on its own. The
  // carriage return is dropped, and the last line gets a line feed.
  auto pages = UGUITextWrapWithWhitespace::GetWrapPages("a\n<color=#FF0000>b<b>b\r\nc</b>\nd</color>\ne", label);
  EXPECT_EQ(pages,
            (List<Text>{"a\n<color=#FF0000>b<b>b\n</b></color>", "<color=#FF0000><b>c</b>\nd</color>\n", "e\n"}));
  // A closing tag that was never opened and a tag left open on the last page both stay as they
  // are.
  pages = {"</i>a", "<b>b"};
  UGUITextWrapWithWhitespace::ProcessPageTag(pages);
  EXPECT_EQ(pages, (List<Text>{"</i>a", "<b>b"}));
  // The breaks must fall between the letters and never inside a tag, so the line still begins and
  // ends with whole tags.
  Text line = UGUITextWrapWithWhitespace::WrapLine("<b>wwwwwwwwww</b>", label, 100, 10);
  EXPECT_GE(std::count(line.begin(), line.end(), '\n'), 1);
  EXPECT_TRUE(line.starts_with("<b>w") && line.ends_with("w</b>")) << line;
}

TEST_F(SmallWidgets, PicturesTakeRoomInTexts) {
  auto* node = Make(R"({"rect": {}, "RichTextGenerator": {"size": 30, "text": "abcd"}})");
  auto text = node->Get<RichTextGenerator>();
  float plain = text->PrintedWidth();
  text->text = "ab[coin]cd";
  // A picture takes a square of the font size, here 30, and its name takes no room.
  EXPECT_NEAR(text->PrintedWidth(), plain + 30, 2);
  // Without the closing bracket this is no picture but plain text, which must be kept.
  text->text = "ab[coin";
  EXPECT_LT(text->PrintedWidth(), plain + 60);
  EXPECT_EQ(text->text, "ab[coin");
  // The limit holds for the widest line. Chinese text without spaces, pictures and English words
  // have to break together; the lower bound of 100 rules out that everything is broken into tiny
  // lines.
  text->myMaxLineWidth = 200;
  text->text = "奖励 [coin] for all of you\nand 更多的奖励 [coin] [coin] for us";
  EXPECT_GT(text->PrintedWidth(), 100);
  EXPECT_LE(text->PrintedWidth(), 200);
  auto mixed =
      Make(R"({"rect": {}, "MixedText": {"size": 30, "text": "[[x]", "myAtlasData": "none"}})")->Get<MixedText>();
  auto same = Make(R"({"rect": {}, "Label": {"size": 30, "text": "[[x]"}})")->Get<Label>();
  EXPECT_EQ(mixed->PrintedWidth(), same->PreferredWidth());  // unknown names stay as they are written
  mixed->text = same->text = R"(["size":40])";
  EXPECT_EQ(mixed->PrintedWidth(), same->PreferredWidth());  // and so do brackets without a name
}

TEST_F(SmallWidgets, Shapes) {
  auto* node = Make(R"({"rect": {}, "ImageCircle": {"myLineWidth": 4, "mySegCount": 1000, "myFillIn": true},
    "ImagePolyLine": {"lineWidth": 2}, "ImageLine": {"myWidth": 6}})");
  auto ring = node->Get<ImageCircle>()->Build({0, 0, 100, 60});
  // The 1000 segments are cut to 256. Each has a point on the outer and one on the inner edge, in
  // turn, and the filling has 256 points of its own from index 512 on.
  ASSERT_EQ(ring.points.size(), 3u * 256);
  // The radius is half the shorter side, 60 / 2 = 30, and the line of 4 lies inside it: 30 - 4 =
  // 26.
  EXPECT_FLOAT_EQ(ring.points[0].position.x, 30);
  EXPECT_FLOAT_EQ(ring.points[1].position.x, 26);
  EXPECT_FLOAT_EQ(ring.points[512].position.x, 26);
  // The ring needs two triangles for each segment, 512 in all, and the filling of 256 points needs
  // 256 - 2 = 254.
  EXPECT_EQ(ring.indices.size(), 3u * (512 + 254));
  auto line = node->Get<ImagePolyLine>()->Build({0, 0, 200, 100});
  EXPECT_EQ(line.points.size(), 30u);
  // Points joined in a strip make two triangles fewer than there are points: 30 - 2 = 28.
  EXPECT_EQ(line.indices.size(), 3u * 28);
  node->Get<ImageLine>()->SetLine({0, 0, 0}, {100, 0, 0});
  // The line is a rectangle whose own y axis runs along it: 6 wide, 100 long, centred halfway
  // between the ends and turned until its up direction is +x.
  EXPECT_EQ(node->rect->Size(), (Vector2{6, 100}));
  EXPECT_EQ(node->LocalPosition(), (Vector3{50, 0, 0}));
  EXPECT_NEAR((node->LocalRotation() * Vector3{0, 1, 0}).x, 1, 1e-5);
}

TEST_F(SmallWidgets, FitTheScreen) {
  auto json = R"({"rect": {"fill": 0}, "IphoneXBounds": {"yIpx": 30, "yTopIpx": 0}, "children": [
    {"name": "Place", "rect": {}, "FitScreenPosition": {"myMaxRatioPos": [100, 50, 0]}},
    {"name": "Choice", "rect": {}, "IpadSpecialUI": {"myIpadObjs": ["Ipad"], "myNormalObjs": ["Normal"]}, "children": [
      {"name": "Ipad", "rect": {}}, {"name": "Normal", "rect": {}}]}]})";
  struct Case {
    int width, height;
    float left, bottom, top, place;
    bool tablet;
  };
  auto* unfolded = Make(json);  // stays when the screen gets another shape
  // Place follows the ratio of the sides, from 0 at 4:3 to its full 100 at 2436:1125. For 1280 x
  // 720 that is (1.778 - 1.333) / (2.165 - 1.333) = 0.534, thus 53.4. The margins, in pixels over
  // the screen size, are there on the first screen only.
  for (auto& [width, height, left, bottom, top, place, tablet] :
       {Case{2436, 1125, 75 / 2436.f, 30 / 1125.f, 1, 100, false},
        {1280, 720, 0, 0, 1, 53.4f, false},
        {1024, 768, 0, 0, 1, 0, true}}) {
    Screen::Resize(width, height);
    Frames(1);
    // The node made before the loop has to follow every change of the screen, just as a new one
    // starts with the right values.
    EXPECT_FLOAT_EQ(unfolded->rect->Get().anchorMin.x, left);
    auto* node = Make(json);
    auto& data = node->rect->Get();
    EXPECT_FLOAT_EQ(data.anchorMin.x, left);
    EXPECT_FLOAT_EQ(data.anchorMin.y, bottom);
    EXPECT_FLOAT_EQ(data.anchorMax.y, top);
    EXPECT_NEAR(node->Child("Place")->rect->Position().x, place, 0.1);
    EXPECT_EQ(node->Find("Ipad")->IsActive(), tablet);
    EXPECT_EQ(node->Find("Normal")->IsActive(), !tablet);
  }
}

TEST_F(SmallWidgets, MarkersPointToWhatIsOutOfSight) {
  auto* node = Make(R"({"rect": {"size": [1280, 720]}, "ScreenSideUI": {}, "children": [
    {"name": "Taken", "rect": {"fill": 0}, "children": [{"name": "Buttons", "rect": {"anchor": "BottomRight", "size": [400, 200]}}]},
    {"name": "UI", "rect": {"size": [60, 40]}, "children": [{"name": "Tip", "rect": {}}]}]})");
  auto marker = node->Child("UI");
  auto* exit = new Node("Exit");
  auto* camera = new Node("Camera");  // at the origin, looking along z
  camera->tag = "MainCamera";
  camera->Add<Camera>();
  World::RunFrame(0.01);
  EXPECT_FALSE(marker->IsActive());  // The marker follows nothing yet.
  // Set only after a frame without a target, which the marker has to survive while staying hidden.
  node->Get<ScreenSideUI>()->myFollow = exit;
  struct Case {
    Vector3 exit;
    bool shown;
    Vector2 marker;
    float tip;  // degrees from straight up, to the left
  };
  // The marker is 60 x 40 on a screen of 1280 x 720, so its centre gets no further than 610 and
  // 340. The way to {100, -20, 10} meets the right edge at y = -640 * 0.2 = -128. The buttons
  // cover x from 240 and y up to -160, so a marker above them stands at -160 + 20 = -140 and one
  // beside them at 240 - 30 = 210.
  for (auto& [place, shown, expected, tip] : {Case{{1, 1, 10}, false, {}, 0},
                                              {{100, 0, 10}, true, {610, 0}, 270},
                                              {{-100, 0, -10}, true, {-610, 0}, 90},  // behind, to the left
                                              {{0, 100, 10}, true, {0, 340}, 0},
                                              {{100, -20, 10}, true, {610, -128}, 258.7f},
                                              {{100, -40, 10}, true, {610, -140}, 247.3f},     // above the buttons
                                              {{60, -100, 10}, true, {210, -340}, 210.9f}}) {  // beside them
    exit->SetPosition(place);
    World::RunFrame(0.01);
    EXPECT_EQ(marker->IsActive(), shown) << place.x;
    // A hidden marker has no place worth checking, so the values in its case are fillers.
    if (!shown) continue;
    EXPECT_NEAR(marker->LocalPosition().x, expected.x, 0.5);
    EXPECT_NEAR(marker->LocalPosition().y, expected.y, 0.5);
    // The remainder compares angles around the circle: 359.9 and 0 differ by 0.1. The tip points
    // from the marker itself to the thing; for {100, -40, 10} the angle from the middle of the
    // screen would be 248.2 and not 247.3.
    EXPECT_NEAR(std::remainder(marker->Child("Tip")->LocalRotation().EulerAngles().z - tip, 360.f), 0, 0.5) << place.x;
  }

  // The thing swings to and fro where the marker fits equally well above the buttons and beside them.
  for (float x : {138, 146, 138, 146}) {
    // The last case above has left the marker beside the buttons, and it must keep that side
    // instead of jumping at each swing, so this loop depends on running after that one.
    exit->SetPosition({x, -100, 10});
    World::RunFrame(0.01);
    EXPECT_NEAR(marker->LocalPosition().x, 210, 0.5) << x;
  }
}

TEST_F(SmallWidgets, ValuesAreSeen) {
  auto* node = Make(
      R"({"rect": {}, "GridProgress": {"mySlot": "Cells", "myItemPrefab": "Cell"}, "SliderColor": {"mySlider": "Slider",
    "myImage": "Fill", "myStartColor": "#FF0000", "myMiddleColor": "#00FF00", "myEndColor": "#0000FF"},
    "ImageProgressUI": {"myProgressImage": "Fill", "myProgressMin": 0.2, "myProgressMax": 0.7},
    "InputFieldExt": {"myPlaceHolder": "Hint", "myInputField": "Name"}, "IconPrefab": {"myPrefab": "Cell"}, "children": [
      {"name": "Cell", "active": false, "rect": {}}, {"name": "Cells", "rect": {}}, {"name": "Fill", "rect": {}, "Picture": {}},
      {"name": "Slider", "rect": {}, "Slider": {"min": 10, "max": 20, "value": 15}}, {"name": "Hint", "rect": {}},
      {"name": "Name", "use": "Widgets/InputField"},
      {"name": "Buy", "use": "Widgets/Button", "SelectableUIExt": {}, "GrayUI": {}}]})");
  auto cells = node->Child("Cells");
  // Goes up and down, so cells must be added as well as removed, and removed at once, since no
  // frame runs before they are counted.
  for (int count : {3, 5, 1, 0}) {
    node->Get<GridProgress>()->SetProgress(count);
    EXPECT_EQ(cells->Children().size(), static_cast<size_t>(count));
  }
  auto fill = node->Child("Fill")->Get<Picture>();
  // The value is held between 0 and 1 and then spread over 0.2 to 0.7: 0.5 gives 0.2 + 0.5 * 0.5 =
  // 0.45.
  for (auto [value, amount] : {std::pair{-1.f, 0.2f}, {0.5f, 0.45f}, {2.f, 0.7f}}) {
    node->Get<ImageProgressUI>()->SetValue(value);
    EXPECT_FLOAT_EQ(fill->fillAmount, amount);
  }
  // The slider runs from 10 to 20, so 15 is its middle and has to show the middle colour unmixed.
  for (auto [value, color] : {std::pair{10.f, 0xFF0000u}, {15.f, 0x00FF00u}, {20.f, 0x0000FFu}}) {
    node->Child("Slider")->Get<Slider>()->SetValue(value);
    EXPECT_EQ(fill->color, Color::Hex(color)) << value;
  }
  for (auto* name : {"a", ""}) {
    node->Child("Name")->Get<InputField>()->SetText(name);
    EXPECT_EQ(node->Child("Hint")->IsActive(), !*name);
  }
  size_t before = node->Children().size();
  // Hiding comes first, before there is a copy to hide. Showing it twice must use the same copy,
  // so only one child is added.
  for (bool shown : {false, true, false, true}) node->Get<IconPrefab>()->SetVisible(shown);
  EXPECT_EQ(node->Children().size(), before + 1);
  EXPECT_TRUE(node->Children().back()->IsActive());
  auto buy = node->Child("Buy");
  buy->Get<SelectableUIExt>()->Enable(false, /*setGray=*/true);
  EXPECT_FALSE(buy->Get<Button>()->IsInteractable());
  EXPECT_TRUE(buy->Get<GrayUI>()->Gray());
}

TEST_F(SmallWidgets, TipsComeInTurn) {
  LanguageManager::Dict = {{"splash_tip_1", {}}, {"other", {}}, {"splash_tip_2", {}}};
  // The stored index is beyond the two tips and has to lead back to the first. After that each new
  // node takes the next one, starting over at the end, and the key "other" is no tip and is passed
  // over.
  KeyValueStore::SetInt("last_splash_tip_index", 7);
  for (auto* key : {"splash_tip_1", "splash_tip_2", "splash_tip_1"})
    EXPECT_EQ(Make(R"({"rect": {}, "Label": {}, "RandomTip": {"myText": "."}})")->Get<Label>()->text,
              LanguageManager::GetText(key));
  LanguageManager::Dict = {};
}

TEST_F(SmallWidgets, ServersPinTagsOverThings) {
  auto* events = (new Node("Events"))->Add<LocalEventManager>();
  auto* node =
      Make(R"({"rect": {"fill": 0}, "DebugTagManager": {"mySlot": ".", "myTagPanelPrefab": "Panel"}, "children": [
    {"name": "Panel", "active": false, "rect": {}, "FreeSizeCol": {}, "DebugTagPanel": {"mySlot": ".", "myItemPrefab": "Item", "myFreeSize": "."},
      "children": [{"name": "Item", "active": false, "rect": {}, "DebugTagItem": {}, "children": [
        {"name": "TagText", "rect": {}, "Label": {}}, {"name": "MsgText", "rect": {}, "Label": {}}]}]}]})");
  auto *one = new Node("One"), *two = new Node("Two");
  // Each node gets a panel of its own with one item for each tag. The last event repeats a tag of
  // the first node, so it changes the message in place: "idle" becomes "hides", still ahead of
  // "hp".
  for (auto& [who, tag, msg] :
       {std::tuple{one, "ai", "idle"}, {one, "hp", "3"}, {two, "ai", "runs"}, {one, "ai", "hides"}})
    events->OnDebugTag(who, tag, msg);
  std::string shown;
  for (auto* label : node->GetAll<Label>()) shown += label->text + " ";
  EXPECT_EQ(shown, "ai hides hp 3 ai runs ");
}

}  // namespace
