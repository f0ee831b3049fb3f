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
    Vector2 local, half;  // within a box with round corners around the origin
    float radius, edge;   // edge: half the blur above 0, the frame's width below
    Pixel color, effect;  // effect: what is added, and grey
    uint8_t textured, shaped, additive, unused;
    bool operator==(const Vertex&) const = default;
  };
  // Shapes that follow each other and can be drawn at once, by a program that does no more than they need.
  struct Batch {
    Ref<Texture> texture;
    uint8_t needs;
    size_t first;  // of the indices
    bool operator==(const Batch&) const = default;
  };
  std::vector<Vertex> vertices;
  std::vector<uint16_t> indices;
  std::vector<Batch> batches;
  Matrix4 projection;
  Ref<Texture> target;
  Rect part;             // of the target, in pixels
  Vector2 pixels{1, 1};  // a unit of the area
  bool inWorld = false;

  bool HasRoomFor(size_t corners) const;
  void Add(std::span<const Vertex> corners, const Ref<Texture>& texture);  // convex; only a textured pen needs one
  void Clear();                                                            // its place stays
  void Draw() const;                                                       // where the last Gpu::SetTarget has led
  bool operator==(const Sheet& other) const;                               // would look the same there
};
