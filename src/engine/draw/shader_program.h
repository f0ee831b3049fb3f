#pragma once
// A shader as the graphics processor runs it, for one pass and with no more than that needs. For Stage alone.

#include "engine/draw/material.h"

struct ShaderProgram {
  enum Variant : uint32_t {
    kOutline = 1,
    kDepth = 2,
    kShadows = 4,
    kTextures = 8,
    kHighlights = 16,
    kSaturated = 32,
    kCount = 64
  };
  static constexpr uint32_t kFirstOfCopy = 5;  // the attributes from here on are those of each copy of a mesh
  static const ShaderProgram& Use(Shader& shader, uint32_t variant);  // a broken one draws in pink

  struct Uniform {
    ShaderValues::Value value;
    int location;
  };
  uint32_t name = 0;
  std::vector<Uniform> uniforms;
  int camera, eye, screenHeight, lightDirection, lightColor, ambientColor, shadowMap, shadowStrength, saturation, haze,
      toShadow, shadeColor, sunColor;

  ShaderProgram(const Shader& shader, uint32_t variant);
  ShaderProgram(const ShaderProgram&) = delete;
  ~ShaderProgram();
};
