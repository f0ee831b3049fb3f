#pragma once
// Puts many small pictures into few textures, so that a whole screen can be drawn at once.

#include "engine/draw/texture.h"

// Finds room for small rectangles in a large one. They lie in rows.
class RectanglePacker {
 public:
  RectanglePacker(int width, int height) : myWidth(width), myHeight(height) {}
  bool Add(int width, int height, int& x, int& y);  // sets x and y; false when there is no room
  int Top() const { return myTop; }                 // how high the rows are together

 private:
  struct Row {
    int y, height;
    int used;  // its width so far
  };
  int myWidth, myHeight, myTop = 0;
  std::vector<Row> myRows;
};

// A sprite for each picture. The textures that they share are no larger than needed; large pictures get their own.
// `readAgain` reads the picture with that index once more, for a texture that was freed meanwhile (see
// Texture::ReadAgainBy). Without it the textures are never freed.
std::vector<Ref<Sprite>> PackAtlas(std::vector<Bitmap> pictures,
                                   const std::function<Bitmap(size_t index)>& readAgain = nullptr);
