#pragma once
// Smooths the edges of bodies in a finished picture. Without a graphics card this takes far less time than to draw each
// pixel several times.
//
// The pixels of a slanted edge form stairs: straight pieces, each of them one pixel beside the last. Near the ends of a
// piece the pixels get some of the colour from the other side of the edge.

#include <span>

#include "engine/draw/bitmap.h"

// Whoever smooths only a part of a picture needs so many pixels around it, for it to look as in the whole picture.
constexpr int kEdgeReach = 12;
void SmoothEdges(std::span<Pixel> picture, int width);
