#pragma once
// A shader as the graphics processor runs it. There is a program for each pass and each set of needs, which does no
// more than that. For SceneDrawer alone, but for FreeAll.

#include "engine/draw/material.h"

struct ShaderProgram {
  enum Variant : uint32_t {  // bits that are put together
    kOutline = 1,            // draws the outline of a body
    kDepth = 2,              // writes only how far away it is
    kShadows = 4,            // takes shadows
    kTextures = 8,
    kHighlights = 16,
    kSaturated = 32,  // changes how colourful all is
    kByCorner = 64,   // computes the colours for each corner, and not for each pixel
    kCount = 128
  };
  static constexpr uint32_t kFirstOfCopy = 5;  // From this attribute on they differ from copy to copy of a mesh.
  // Builds the program when it is first used. One whose code is broken draws in pink.
  static const ShaderProgram& Use(Shader& shader, uint32_t variant);
  // Takes the programs from the driver, which needs more than a megabyte for each. To be called between two scenes:
  // those that the next one uses, too, are built again.
  static void FreeAll();

  struct Uniform {  // a value of the material
    ShaderValues::Value byDefault;
    int location;
  };
  uint32_t name = 0;  // of the program, for OpenGL
  std::vector<Uniform> uniforms;
  // Where the values are that all materials have. The code of the shader tells what they mean.
  int camera, eye, screenHeight, lightDirection, lightColor, ambientColor, shadowMap, shadowStrength, saturation, haze,
      toShadow, shadeColor, sunColor;

  ShaderProgram(const Shader& shader, uint32_t variant);
  ShaderProgram(const ShaderProgram&) = delete;
  ~ShaderProgram();

 private:
  struct Linked;
  static std::shared_ptr<const Linked> Link(const std::string& vertex, const std::string& pixel);
  std::shared_ptr<const Linked> myLinked;  // may be that of other shaders, too; null once FreeAll has taken it
};
