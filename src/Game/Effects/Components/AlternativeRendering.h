#pragma once

#include "Engine/Render/Shaders/Shader.h"
#include "Game/Effects/Components/VaelRenderComponent.h"

class VaelBaseEntity;
class VaelVisibilityCollector;
class VisVisibilityObjectAABox_cl;

// Base of highlights, which draw their owner unlit and through walls, instead of its normal rendering or in addition to
// it. A shown highlight has a visibility box with itself as user data. The renderer calls Render when that box is in
// view.
class AlternativeRendering : public VaelRenderComponent
{
  V_DECLARE_CLASS

public:
  AlternativeRendering();
  ~AlternativeRendering() override;
  static void AlternativeRendering_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;

  // Shows or hides the highlight, depending on m_IsActive and the owner's visibility. Call it after changing either.
  void ApplyState();
  bool IsShown() const { return m_Box; }

  // Called by the renderer, which has set the target and the view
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
  bool m_RenderOriginal = false;  // also draws the owner normally
  bool m_DepthPrePass = false;    // stored in levels like the type ID, but not used
  bool m_PreDepthClear = true;    // tests against the scene's depth
  enum class RenderingType : int32_t
  {
    VampireSight,
    Selection
  };
  RenderingType m_TypeId = RenderingType::VampireSight;
  float m_FarClip = 0.0f;  // 0 uses the owner's far clip distance

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

protected:
  void OnAttach() override;
  void OnDetach() override;
  bool IsValidOwner(VisTypedEngineObject_cl* object) override;

  // Null if there is none.
  static VSmartPtr<VCompiledTechnique> LoadTechnique(const char* name, const VTechniqueConfig& config);
  VaelBaseEntity* GetEntity() const;          // null if there is no owner
  VCompiledShaderPass* GetPass() const;       // first pass of the technique; null if there is none
  VSmartPtr<VCompiledTechnique> m_Technique;  // set by the derived class

private:
  void Start();
  void Stop();
  void CreateBox();
  void UpdateZonesOfBox();
  void CollectCollectors();

  VSmartPtr<VisVisibilityObjectAABox_cl> m_Box;  // null while the highlight is not shown
  bool ownerHidden = false;                      // the highlight has replaced the owner's normal rendering
  std::vector<VSmartPtr<VaelVisibilityCollector>> m_Collectors;  // collectors of all renderer nodes
};
