#pragma once

#include "Engine/Render/Shaders/Shader.h"
#include "Game/Effects/Components/VaelRenderComponent.h"

class VaelBaseEntity;
class VaelVisibilityCollector;
class VisVisibilityObjectAABox_cl;

// Base of highlights, which draw their owner unlit and through walls, instead of or on top of its normal rendering.
// While shown, it keeps a visibility box with itself as user data; the renderer calls Render when that box is in view.
class AlternativeRendering : public VaelRenderComponent
{
  V_DECLARE_CLASS

public:
  AlternativeRendering();
  ~AlternativeRendering() override;
  static void AlternativeRendering_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;

  // Shows or hides it according to m_IsActive and the owner's visibility. Call it after changing either.
  void ApplyState();
  bool IsShown() const { return m_Box; }

  // Called by the renderer with its target and view already set
  virtual void Render();
  virtual void DrawOwnerWithPass(VCompiledShaderPass& pass);
  enum VisibilityTypeBits : unsigned int
  {
    kBits_OriginalDepth = 0x10000,
    kBits_NoDepth = 0x20000,
    kBits_UvShell = 0x40000
  };
  virtual unsigned int GetVisibilityTypeBits() const;

  bool m_IsActive = true;
  bool m_RenderOriginal = false;  // draw the owner as usual, too
  bool m_DepthPrePass = false;    // this and the type id are stored but have no effect here
  bool m_PreDepthClear = true;    // tests against the scene's depth
  enum class RenderingType : int32_t
  {
    VampireSight,
    Selection
  };
  RenderingType m_TypeId = RenderingType::VampireSight;
  float m_FarClip = 0.0f;  // 0 uses the owner's

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

protected:
  void OnAttach() override;
  void OnDetach() override;
  bool IsValidOwner(VisTypedEngineObject_cl* object) override;

  static VSmartPtr<VCompiledTechnique> LoadTechnique(const char* name, const VTechniqueConfig& config);  // or null
  VaelBaseEntity* GetEntity() const;          // the owner, or null
  VCompiledShaderPass* GetPass() const;       // the first one of its technique, or null
  VSmartPtr<VCompiledTechnique> m_Technique;  // chosen by the derived class

private:
  void Start();
  void Stop();
  void CreateBox();
  void UpdateZonesOfBox();
  void CollectCollectors();

  VSmartPtr<VisVisibilityObjectAABox_cl> m_Box;  // null while it isn't shown
  bool ownerHidden = false;                      // this component currently controls the owner's visibility
  std::vector<VSmartPtr<VaelVisibilityCollector>> m_Collectors;  // of all renderer nodes
};
