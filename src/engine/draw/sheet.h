#pragma once
// Flat shapes that a Painter has put together, as they are handed to the graphics processor: all in one stream, with a
// batch for each change of texture.

#include <span>
#include <vector>

#include "engine/draw/texture.h"

struct Sheet {
  struct Vertex {
    Vector3 position;
    Vector2 uv;
    // For boxes with round corners, soft edges or a frame: the place within the box, counted from its middle, and half
    // the size of the box.
    Vector2 local, half;
    float radius;
    float edge;  // above 0 half the width of a soft edge, below 0 the width of a frame
    Pixel color;
    Pixel effect;                                // the colour that is added; its opacity is how grey the shape is
    uint8_t textured, shaped, additive, unused;  // 0 or 1; `shaped` says that the box counts
    bool operator==(const Vertex&) const = default;
  };
  // Shapes that follow each other and are drawn at once, by a program that does no more than they need.
  struct Batch {
    Ref<Texture> texture;
    uint8_t needs;  // bits, see sheet.cpp
    size_t firstIndex;
    bool operator==(const Batch&) const = default;
  };
  std::vector<Vertex> vertices;
  std::vector<uint16_t> indices;
  std::vector<Batch> batches;
  Matrix4 projection;
  Ref<Texture> target;  // empty for the screen
  Rect part;            // of the target, in pixels
  Vector2 pixelsPerUnit{1, 1};
  bool inWorld = false;  // among the bodies of a scene, which may hide the shapes

  bool HasRoomFor(size_t corners) const;
  // Adds a convex shape. The texture may be empty when its vertices aren't textured.
  void Add(std::span<const Vertex> corners, const Ref<Texture>& texture);
  void Clear();                               // removes all shapes
  void Draw() const;                          // into the target that was set last (Gpu::SetTarget)
  bool operator==(const Sheet& other) const;  // whether both would look the same on the same target
};
