#pragma once
// Many small pictures in few textures, so that a whole screen is drawn at once.

#include "engine/draw/texture.h"

// Finds room for small rectangles in a large one, in rows.
class RectanglePacker {
 public:
  RectanglePacker(int width, int height) : myWidth(width), myHeight(height) {}
  bool Add(int width, int height, int& x, int& y);
  int Top() const { return myTop; }

 private:
  struct Row {
    int y, height, used;
  };
  int myWidth, myHeight, myTop = 0;
  std::vector<Row> myRows;
};

// A sprite for each picture. The textures that they share are no larger than needed; large pictures get their own.
std::vector<Ref<Sprite>> PackAtlas(const std::vector<Bitmap>& pictures);
