#pragma once

#include "Engine/Base/Types/Type.h"
#include "Engine/Render/RenderState.h"
#include "Engine/Render/Shaders/ShaderConstants.h"

struct VPassProgram;
class VShaderVariant;
class VTextureObject;

// The source of a sampler's texture.
enum class VSamplerTextureKind : uint8_t
{
  None = 0,
  Diffuse = 1,    // the surface's diffuse texture
  Auxiliary = 2,  // the surface's auxiliary texture with the index
  Array = 4,      // the surface's texture array with the index
  Bound = 5,      // the texture set on the pass
  Fixed6 = 6,     // the same as Bound
  Fixed7 = 7,
  Gloss = 8,           // the surface's gloss map; black if there is none
  Normal = 9,          // the surface's normal map; flat if there is none
  ResolvedColor = 10,  // the renderer node's copy of the scene colour
  GBuffer1 = 11,
  GBuffer2 = 12,
  LinearDepth = 13,
  Fixed14 = 14,  // the same as Bound
  Lightmap = 15  // the static mesh's lightmap
};

struct VShaderSampler
{
  VSamplerTextureKind kind = VSamplerTextureKind::Bound;
  uint8_t index = 0;  // used only by some kinds
  VSmartPtr<VTextureObject> texture;
  VSamplerState state;
  bool operator==(const VShaderSampler&) const = default;
};

// Vertex attributes that a mesh provides and a pass reads. kVertexStreams lists their GLSL names.
enum VVertexStreamMask : unsigned int
{
  kStream_Position = 0x10000000,
  kStream_Normal = 0x1,
  kStream_TexCoord = 0x2,
  kStream_Tangent = 0x4,
  kStream_LightCoord = 0x8,
  kStream_Color = 0x10,
  kStream_Instance = 0x20,  // a per-vertex index, used by particles and light tiles
  kStream_BoneIndices = 0x80,
  kStream_BoneWeights = 0x100,
  kStream_Skinning = kStream_BoneIndices | kStream_BoneWeights
};
struct VVertexStreamInfo
{
  VVertexStreamMask mask;
  const char* name;
  int location;  // attribute location in the vertex shader
};
inline constexpr VVertexStreamInfo kVertexStreams[] = {
    {kStream_Position, "VertexPosition", 0},     {kStream_Normal, "VertexNormal", 1},
    {kStream_TexCoord, "VertexTexCoord", 2},     {kStream_Tangent, "VertexTangent", 3},
    {kStream_BoneIndices, "VertexBones", 4},     {kStream_BoneWeights, "VertexWeights", 5},
    {kStream_LightCoord, "VertexLightCoord", 6}, {kStream_Color, "VertexColor", 7},
    {kStream_Instance, "VertexInstance", 8},
};

enum class VDrawnObject
{
  Other = 6,  // a mesh or particles
  Entity = 7
};

enum class VDrawAnswer
{
  Draw = 0,
  Skip = 4
};

// A shader program with its constants, textures and render states. A library may name a subclass for a pass, so that
// the game can add behaviour. Each technique instance has its own pass objects.
class VCompiledShaderPass : public VTypedObject
{
  V_DECLARE_CLASS

public:
  VCompiledShaderPass();
  ~VCompiledShaderPass() override;

  // Life. Derived classes look up their constants and samplers in PostCompileFunction.
  virtual bool PreCompileFunction() { return true; }  // returning false rejects the whole technique
  virtual void PostCompileFunction() {}
  const VString& GetName() const;  // name of the pass in its library; "" for most

  // Sets a constant from one entry of a parameter string. Returns false if neither stage has that constant.
  virtual bool UpdateShaderParam(const char* name, const char* value);
  virtual bool IsEqual(const VCompiledShaderPass& other) const;  // true if both would draw identically
  VSmartPtr<VCompiledShaderPass> Clone() const;                  // makes a copy with its own constants and textures

  // Constants
  IVConstantBuffer& GetConstantBuffer(VShaderStage stage) { return *m_Constants[static_cast<int>(stage)]; }
  const IVConstantBuffer& GetConstantBuffer(VShaderStage stage) const { return *m_Constants[static_cast<int>(stage)]; }

  // Samplers, in declaration order. Changes take effect with the next draw call.
  std::vector<VShaderSampler>& GetSamplers(VShaderStage stage) { return m_Samplers[static_cast<int>(stage)]; }
  int GetSamplerCount(VShaderStage stage) const { return static_cast<int>(m_Samplers[static_cast<int>(stage)].size()); }
  int GetSamplerIndexByName(VShaderStage stage, std::string_view name) const;  // -1 if there is none
  // Sets the texture and makes the sampler Bound. Index -1 is ignored.
  void SetTexture(VShaderStage stage, int sampler, VTextureObject* texture);
  void SetTexture(std::string_view pixelSampler, VTextureObject* texture);  // does nothing if there is no such sampler

  // States
  VBlendState m_Blend;
  VRasterizerState m_Rasterizer;
  VDepthStencilState m_DepthStencil;
  void DisablePixelShader();           // makes the pass draw only depth and stencil
  unsigned int GetStreamMask() const;  // the vertex attributes that the pass reads

  // Called before each object is drawn with the pass.
  using DrawCallback = VDrawAnswer (*)(VCompiledShaderPass& pass, VDrawnObject kind, VTypedObject* object);
  void SetDrawCallback(DrawCallback callback) { m_DrawCallback = callback; }
  VDrawAnswer AskDrawCallback(VDrawnObject kind, VTypedObject* object)
  {
    return m_DrawCallback ? m_DrawCallback(*this, kind, object) : VDrawAnswer::Draw;
  }

  // To draw an object, set its VShaderGlobals, call Apply, bind the surface's textures with BindTexture, and issue the
  // draw call. Apply returns false if the pass can't draw.
  bool Apply(const VSurfaceState* surface = nullptr);
  // Binds a texture for one draw call. Null binds black.
  void BindTexture(VShaderStage stage, int sampler, VTextureObject* texture);
  void BindTexture(VShaderStage stage, int sampler, VTextureObject* texture, const VSamplerState& state);

  // If true, set the object's light-grid colours in VShaderGlobals before Apply.
  bool UsesLightGrid() const;

private:
  friend class VShaderEffectLib;
  void Init(std::shared_ptr<const VShaderVariant> variant);
  VPassProgram* GetProgram() const;
  void SendStates(const VSurfaceState* surface) const;

  std::shared_ptr<const VShaderVariant> m_Variant;  // shared by all instances of this pass
  std::unique_ptr<IVConstantBuffer> m_Constants[kShaderStageCount];
  std::vector<VShaderSampler> m_Samplers[kShaderStageCount];
  DrawCallback m_DrawCallback = nullptr;
  bool m_HasPixelShader = true;
};

// A pass that lights the scene with one light.
class VDynamicLightShader : public VCompiledShaderPass
{
  V_DECLARE_CLASS

public:
  void PostCompileFunction() override;

  VConstantBufferRegister m_LightPosition;        // "LightPosition"
  VConstantBufferRegister m_LightRadius;          // "LightRadius"
  VConstantBufferRegister m_LightAngle;           // "LightAngle"
  VConstantBufferRegister m_LightColor;           // "LightColor"
  VConstantBufferRegister m_ProjectionPlanes[3];  // "ProjPlane0" to "ProjPlane2"
  int m_AttenuationTexture = -1;                  // index of the pixel sampler "AttenuationTexture"
  int m_ProjectionTexture = -1;                   // index of the pixel sampler "ProjectionTexture"
};
