// Rules, a delayed action, and widgets that draw or write something of their own.

#include "engine/template.h"
#include "engine/ui/widgets.h"
#include "engine/world.h"
#include "pictures.h"
#include "ui/dialogs/delay_dialog.h"
#include "ui/dialogs/rule_panel.h"
#include "ui/widgets/countdown_ui.h"

namespace {

// A tree of nodes in the form of a template, with one child for each kind of widget. It is parsed
// only when SmallWidgets is shown, so a mistake in it appears then and not in the build. The two
// polylines differ in flip, and Line has an empty rect because its start and end points are given
// in the widget itself.
constexpr auto kShapes = R"({"rect": {"size": [1000, 560]}, "Picture": {"box": "Panel"}, "children": [
  {"name": "Ring", "rect": {"size": [160, 160], "position": [-380, 140]}, "ImageCircle": {"myLineWidth": 10, "mySegCount": 64,
    "color": "#FFC83D", "myFillIn": true, "myInColor": "#2E6FD8"}},
  {"name": "Step", "rect": {"size": [240, 140], "position": [-140, 140]}, "ImagePolyLine": {"lineWidth": 8, "CornerLength": 40, "color": "#59D35F"}},
  {"name": "Flipped", "rect": {"size": [240, 140], "position": [140, 140]}, "ImagePolyLine": {"lineWidth": 8, "CornerLength": 40, "flip": true}},
  {"name": "Line", "rect": {}, "Picture": {"box": "Plain", "color": "#E8534A"}, "ImageLine": {"myWidth": 8, "myStart": [300, 80, 0], "myEnd": [440, 210, 0]}},
  {"name": "Rich", "rect": {"size": [800, 50], "position": [0, -20]}, "RichTextGenerator": {"size": 32, "color": "#FF8A5C", "text": "奖励 [PlayerItemType/Money] 200 and [PlayerItemType/Diamond] 30"}},
  {"name": "Link", "rect": {"size": [400, 50], "position": [0, -100]}, "Graphic": {}, "Hyperlink": {"myNormalColor": "#7FC4FF"}, "children": [
    {"name": "Link", "rect": {"size": [400, 50]}, "Label": {"text": "What is new in this season?"}},
    {"name": "Underline", "rect": {"size": [400, 50], "position": [0, -3]}, "Label": {"wrap": false}}]},
  {"name": "Count", "rect": {"size": [300, 60], "position": [0, -190]}, "Label": {"role": "Number", "size": 44}, "CountdownUI": {"myText": "."}}]})";

// The layer in which windows open.
void AddWindowLayer() { Assets::Template("Bundles/Prefabs/UI/Common/Windows")->Copy(); }

}  // namespace

PICTURE(RulePanel) {
  // These pictures do not log in, so no scene has brought the layer that windows open in. It has
  // to be there before the popup.
  AddWindowLayer();
  // Chinese and Latin text, short lines and one long paragraph without a break show both given
  // line breaks and wrapping.
  RulePanel::Popup(
      "[积分规则]\n击败一名对手获得 10 分。\n连续击败获得额外奖励，最多 50 分。\n"
      "[Season]\nThe season ends on Sunday at midnight. Whoever is among the first hundred then keeps the golden frame "
      "for all of the next season.\n"
      "[Prizes]\nRank 1: 500 diamonds\nRank 2 to 10: 200 diamonds");
}

PICTURE(DelayDialog) {
  AddWindowLayer();
  // The action is empty: only the dialog is wanted, and nothing happens when the delay is over.
  DelayDialog::Show([] {});
}

PICTURE(SmallWidgets) {
  // Parsed, made into a template and copied under the canvas. Only the copy is part of the world,
  // so the countdown is started on it and not on the template.
  auto* node = ReadTemplate(Json::Parse(kShapes), "shapes")->Copy(World::Find("Canvas").get());
  node->GetBelow<CountdownUI>()->StartCountdown(3725);
}
