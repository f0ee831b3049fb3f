#pragma once
// What screens do with nodes and texts. Lists first: a list shows one row for each item, all of them copies of a hidden
// one.
//
//   UIUtils::FillList(*myMailItem, mails, [](MailItem& row, const Ref<Mail>& mail) { row.Init(mail); });
//   UIUtils::FillList(*myLine, texts, [](Node& row, const Text& text) { row.Get<Label>()->text = text; });

#include "core/callback.h"
#include "core/format.h"
#include "engine/node.h"
#include "engine/ui/layout.h"
#include "ui/lists/child_list_ui.h"
#include "ui/texts/time_span.h"

class Button;
class GridGroup;
class Label;
class Picture;
class RawImage;
struct Sprite;
struct TextStyle;
enum class PlayerItemType : int32_t;

// The point of a rectangle that stays where it is.
ENUM(SizeAnchor, Center, TopLeft, TopCenter, TopRight, LeftCenter, RightCenter, BottomLeft, BottomCenter, BottomRight,
     Custom)

struct UIUtils {
  // ---- nodes
  // A copy in the middle of its parent, in its own size; with `resize` in that of the parent.
  static Node* Instantiate(const Node& shape, Node& parent, bool resize = false);
  static Node* Attach(Node& node, Node& parent, bool resize = false);
  // The same with a template below "Bundles/Prefabs/" once it is loaded, unless the parent has gone by then.
  static void InstantiateAsync(std::string_view path, Node& parent, Callback<void(Node&)> callback = {});
  template <class T>
  static T* GetOrAdd(Node& node) {
    return node.GetOrAdd<T>();
  }
  static void SetLayer(Node& node, std::string_view layer);  // with all below it
  static void SetLayer(Node& node, int32_t layer);
  static void EnableButton(Button& button, bool enable);  // one with a GrayUI looks it, too

  // ---- children
  static void DestroyChildren(Node& node);
  template <class F>
  static void DestroyChildren(Node& parent, F match) {
    for (auto* child : std::vector(parent.Children()))
      if (match(*child)) child->Destroy();
  }
  template <class F>
  static void SortChildren(Node& parent, F isBefore) {
    auto children = parent.Children();
    std::sort(children.begin(), children.end(), [&](Node* a, Node* b) { return isBefore(*a, *b); });
    for (auto* child : children) child->SetAsLastSibling();
  }

  // What FillList does, for a shape that may lie elsewhere than in the list `parent`. Calls initChild(child, index,
  // item) for each item of a list or a map, with the child that is to show it. Children that are there are used again;
  // those left over are hidden, or destroyed when that is asked for.
  template <class Items, class F>
  static void InitListItems(const Items& data, Node& parent, Node& childTemplate, bool deleteRedundantChildren,
                            F initChild) {
    Rows rows(parent, childTemplate, data.empty());
    // A list is read by index, and a map, which has no type Items, from a copy: initChild may change them.
    if constexpr (requires {
                    data[0];
                    typename Items::Items;
                  }) {
      for (size_t i = 0; i < data.size(); ++i) initChild(rows.Next(), static_cast<int>(i), data[i]);
    } else {
      int index = 0;
      for (auto& entry : Items(data)) initChild(rows.Next(), index++, entry);
    }
    rows.End(deleteRedundantChildren && !data.empty());  // Without data the template may be among those left over.
  }
  // Calls fill(row, item) for each item of a list or a map. `shape` is the hidden row, which lies in the list itself,
  // or a component of it: then `fill` gets that component of each row.
  template <class Items, class F>
  static void FillList(Node& shape, const Items& data, F fill) {
    InitListItems(data, *shape.Parent(), shape, /*deleteRedundantChildren=*/false,
                  [&](Node& row, int, auto& item) { fill(row, item); });
  }
  template <class Row, class Items, class F>
  static void FillList(Row& shape, const Items& data, F fill) {
    FillList(*shape.node, data, [&](Node& row, auto& item) { fill(*row.Get<Row>(), item); });
  }
  // The same for a list whose template names its rows.
  template <class Items, class F>
  static void FillList(ChildListUI& list, const Items& data, F fill) {
    list.Clear();
    for (auto& item : data) fill(*list.Instantiate(), item);
  }

  // ---- pictures
  static Text GetPlayerItemSpriteName(PlayerItemType type, int32_t count);  // more of it looks like more
  static Text GetPlayerItemSpriteName(PlayerItemType type);
  static Ref<Sprite> GetPlayerItemSprite(PlayerItemType type, int32_t count);
  static void SetSpriteAsync(Picture& image, std::string_view icon);
  static void SetRawImageAsync(RawImage& image, std::string_view texture);

  // ---- sizes and places
  static void SetSize(Node& node, Vector2 size, SizeAnchor align = SizeAnchor::Center);
  // As large as its children need, across the lines that it fills.
  static void UpdateGridSize(GridGroup& grid, SizeAnchor align, Vector2 minSize = {});
  static void UpdateGridSize(GridGroup& grid, size_t cells, SizeAnchor align, Vector2 minSize);
  // What lies between a frame's edges and its content, and the frame's own limits; a maximum of 0 is none.
  struct Margins {
    float left = 0, right = 0, top = 0, bottom = 0;
    Vector2 min, max;
  };
  static void SetOutterSizeByInner(Node& outer, Node& inner, SizeAnchor align, const Margins& frame);
  static void SetOutterHeightByInner(Node& outer, Node& inner, SizeAnchor align, const Margins& frame);
  static void SetOutterWidthByInner(Node& outer, Node& inner, SizeAnchor align, const Margins& frame);
  // Beside a target, centred on that side of it and `distance` away.
  enum class PosType { Left, Right, Above, Below };
  static void Align(Node& source, const Node& target, PosType posType, float distance);
  // The place of a user interface over a point of the world, as the main camera sees it.
  static Vector3 WorldToUIPos(Vector3 wPos);

  // ---- sizes of texts that aren't laid out yet; tags don't count, and lines end only where the text says so
  static Vector2 CalculatePrintedSize(const Label& text);
  static Vector2 CalculatePrintedSize(std::string_view text, float finalLineHeight, float finalSpacingX,
                                      const TextStyle& style);
  static float GetGlyphWidth(char32_t ch, const TextStyle& style);  // up to the next letter; 0 when no font has it
  static Text StripSymbols(std::string_view text);                  // the text without its tags

  // ---- tags, for labels with markup; a colour is six hexadecimal digits
  static Text BorderText(std::string_view text);
  static Text EncodeColor(Color c);
  static Text ColorPre(std::string_view color);
  static Text ColorPre(Color c);
  static Text ColorPost() { return "</color>"; }
  static Text ColorText(std::string_view color, std::string_view text);
  static Text ColorText(Color c, std::string_view text);
  static uint32_t ColorToInt(Color c);  // red in the highest byte, then green, blue and alpha
  static Text DecimalToHex(uint32_t num);

  // ---- times and lists
  static TimeSpan SecondToSpan(double sec);
  // The hours and minutes of `span`, each with the word for it.
  static Text SpanToString(TimeSpan span, std::string_view hour, std::string_view minute);
  static Text DayToString(int32_t day);  // the name of a day of the week; 0 is Sunday
  static Text DayListToString(const List<int32_t>& list, std::string_view link);
  template <class T>
  static Text ListToString(const List<T>& list, std::string_view link) {
    return Join(list, link, [](const T& item) { return ToText(item); });
  }

 private:
  // Hands out the children of a list one after the other.
  class Rows {
   public:
    Rows(Node& parent, Node& shape, bool empty);
    Node& Next();
    void End(bool destroy);

   private:
    Node &myParent, &myShape;
    size_t myNext = 0;
  };
  static void Wrap(Node& outer, Node& inner, SizeAnchor align, const Margins& frame, bool width, bool height);
  template <class T, class F>
  static Text Join(const List<T>& list, std::string_view link, F toText) {
    Text joined = Empty;
    for (size_t i = 0; i < list.size(); ++i) joined += (i > 0 ? std::string(link) : "") + toText(list[i]);
    return joined;
  }
};
