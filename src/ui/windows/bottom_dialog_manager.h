#pragma once
#include "core/containers.h"
#include "core/ref.h"
#include "core/table.h"

class Node;

// One line of a figure that talks at the bottom of the screen.
struct DialogText {
  Text myPrefab;          // of the figure, below "BottomDialog/"
  Text myAnim;            // its animation state, if any
  Text myText;            // a key of the texts
  int32_t myTrigger = 0;  // an effect on the figure; none below 1
  DESCRIBE(DialogText, myPrefab, myAnim, myText, myTrigger)
  OPTIONAL_COLUMNS(myAnim, myTrigger)
  COLUMN_NAMES(myPrefab = icon_prefab, myAnim = icon_anim, myText = text, myTrigger = trigger)
};

// What the window "BottomDialog" has on its root.
struct IBottomDialog {
  virtual ~IBottomDialog() = default;
  virtual void Init(const List<DialogText>& lines) = 0;
};

struct BottomDialogManager {
  static constexpr std::string_view CsvFile = "AssetBundles/Config/bottom_dialog.csv";
  static void Init();
  static Node* Popup(int32_t id);  // the window; none for a dialog without lines

 private:
  static Map<int32_t, List<DialogText>> myTexts;
};
