#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Shaders/ShaderLibrary.h"
#include "Engine/Render/Shaders/ShaderProgram.h"

// A linked program with its uniform locations and the values last uploaded to them.
struct VPassProgram
{
  struct Uniform
  {
    int location;
    int firstRegister;
    int count;
  };

  std::unique_ptr<VShaderProgram> program;
  std::vector<Uniform> constants[kShaderStageCount];  // only the active uniforms
  std::vector<float> sentValues[kShaderStageCount];
  unsigned int sentVersions[kShaderStageCount] = {};  // versions of the constant buffers at the last upload
  unsigned int usedSamplers[kShaderStageCount] = {};  // a bit for each sampler
  unsigned int streamMask = 0;

  struct ObjectValue
  {
    int location = -1;
    unsigned int sentVersion = 0;
  };
  ObjectValue world;
  ObjectValue fadeAlpha;
  ObjectValue lightGrid;
};

// One pass of a technique, compiled for one set of tags. Shared by all instances of the pass; its programs are compiled
// on first use.
class VShaderVariant
{
public:
  VShaderVariant(const VShaderLibraryText& library, const VTechniqueDeclaration& technique,
                 const VPassDeclaration& pass, const VTechniqueConfig& config);

  const VPassDeclaration& GetDeclaration() const { return m_Pass; }
  const std::shared_ptr<const VShaderConstantTable>& GetTable(VShaderStage stage) const
  {
    return m_Tables[static_cast<int>(stage)];
  }
  const std::vector<VShaderSampler>& GetSamplers(VShaderStage stage) const  // samplers with their initial settings
  {
    return m_Samplers[static_cast<int>(stage)];
  }
  VTextureType GetSamplerType(VShaderStage stage, int sampler) const
  {
    return m_SamplerTypes[static_cast<int>(stage)][static_cast<size_t>(sampler)];
  }

  // Warns once and returns null if compilation fails. Without a pixel stage only depth and stencil are written.
  VPassProgram* GetProgram(bool hasPixelStage) const;

private:
  struct DeclaredSampler
  {
    const VSamplerDeclaration* declaration;
    int count;
  };
  struct Slot
  {
    std::unique_ptr<VPassProgram> program;
    int failedGeneration = -1;  // the OpenGL context in which compilation failed
  };

  void AddConstants(VShaderConstantTable (&tables)[kShaderStageCount]);
  void AddSamplers(VShaderConstantTable (&tables)[kShaderStageCount]);
  std::unique_ptr<VPassProgram> Compile(bool hasPixelStage) const;
  std::string DeclareInputs(VShaderStage stage, bool hasPixelStage) const;
  void FindInputs(VPassProgram& program) const;

  const VShaderLibraryText& m_Library;
  const VTechniqueDeclaration& m_Technique;
  const VPassDeclaration& m_Pass;
  VTechniqueConfig m_Config;  // includes the pass's own defines
  std::shared_ptr<const VShaderConstantTable> m_Tables[kShaderStageCount];
  std::vector<VShaderSampler> m_Samplers[kShaderStageCount];
  std::vector<VTextureType> m_SamplerTypes[kShaderStageCount];
  std::vector<DeclaredSampler> m_DeclaredSamplers[kShaderStageCount];
  mutable Slot m_Programs[2];
};

// The per-object values set through VShaderGlobals, with version counters to detect changes.
struct VObjectValues
{
  hkvMat4 world;
  hkvVec4 fadeAlpha{1, 1, 1, 1};
  hkvVec4 lightGrid[6];
  unsigned int worldVersion = 1;
  unsigned int fadeAlphaVersion = 1;
  unsigned int lightGridVersion = 1;
};
const VObjectValues& VGetObjectValues();
void VSendViewValues();  // uploads the values if they have changed
bool VIsViewMirrored();
inline constexpr const char* kViewBlockName = "ViewValues";
inline constexpr unsigned int kViewBlockBinding = 0;
extern const char* const kViewBlockText;  // GLSL declaration of the view's uniform block
