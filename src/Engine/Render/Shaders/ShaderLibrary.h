#pragma once

#include "Engine/Render/Shaders/ShaderPass.h"
#include "Engine/Render/Textures/Texture.h"

#include <functional>
#include <optional>

// The parsed content of a ".ShaderLib" file. docs/shaders.md describes the format.

struct VCodeBlock
{
  VString name;
  std::string text;
  VString file;
  int firstLine = 1;
};

// The condition after "if=": "TAG", "!TAG" or "TAG=value".
struct VShaderCondition
{
  VString text;  // "" is always true
};

struct VConstantDeclaration
{
  VString name;
  VString count;  // array length, as a number or as the name of a tag with the number
  std::vector<float> defaults;
  VShaderStage stage = VShaderStage::Pixel;
  bool isPerObject = false;     // a pixel constant that software drivers get through the vertex stage
  bool isInBothStages = false;  // a vertex constant that the pixel stage may read too
  VShaderCondition condition;
};

struct VSamplerDeclaration
{
  VString name;
  VString count;
  VTextureType textureType = VTextureType::Flat;
  VSamplerTextureKind kind = VSamplerTextureKind::Bound;
  int index = 0;
  VSamplerState state;
  VShaderStage stage = VShaderStage::Pixel;
  VShaderCondition condition;
};

struct VInputDeclarations
{
  VString name;
  std::vector<VConstantDeclaration> constants;
  std::vector<VSamplerDeclaration> samplers;
};

struct VPassDeclaration
{
  VString name;
  VString vertexCode;
  VString pixelCode;  // "" draws depth and stencil only
  VString className = "VCompiledShaderPass";
  VString defines;  // additional tags
  VBlendState blend;
  VRasterizerState rasterizer;
  VDepthStencilState depthStencil;
  bool takesBlendFromSurface = false;
  bool takesCullingFromSurface = false;
  bool takesDepthWriteFromSurface = false;
  bool hasLightGrid = false;
  VInputDeclarations inputs;
  VString file;
  int line = 0;
};

struct VTechniqueDeclaration
{
  VString name;
  VString tags;  // a configuration must have all of these tags
  bool isEffect = false;
  int passType = 1;
  std::vector<VPassDeclaration> passes;
};

struct VShaderLibraryText
{
  std::vector<VCodeBlock> code;
  std::vector<VInputDeclarations> inputs;
  std::vector<VTechniqueDeclaration> techniques;

  const VCodeBlock* FindCode(std::string_view name) const;  // last block of that name, or null
};

inline bool VIsNameLetter(char letter)  // true for characters allowed in GLSL identifiers
{
  const char lower = VLowerAscii(letter);
  return (lower >= 'a' && lower <= 'z') || (letter >= '0' && letter <= '9') || letter == '_';
}

// Returns the text of an included file, or nullopt if it is missing. The parser skips invalid lines with a warning.
using VReadShaderText = std::function<std::optional<std::string>(const char* fileName)>;
VShaderLibraryText VParseShaderLibrary(std::string_view text, const char* fileName,
                                       const VReadShaderText& readIncluded);
