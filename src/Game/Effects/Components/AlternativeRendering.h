#pragma once

#include "Engine/Render/Shaders/Shader.h"
#include "Game/Effects/Components/VaelRenderComponent.h"

class VaelBaseEntity;
class VaelVisibilityCollector;
class VisVisibilityObjectAABox_cl;

// Draws its owner in a way of its own, in place of the usual one or over it, so that it can be seen through walls and
// without light. While that is shown, a box with the component as user data tells the renderer when it can be seen; the
// renderer then calls Render.
class AlternativeRendering : public VaelRenderComponent
{
  V_DECLARE_CLASS

public:
  AlternativeRendering();
  ~AlternativeRendering() override;
  static void AlternativeRendering_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;

  // Shows or hides it by m_IsActive and by the owner's visibility. Whoever changes one of them calls this.
  void ApplyState();
  bool IsShown() const { return m_Box; }

  // For the renderer, with the target and the view that it wants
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
  bool m_DepthPrePass = false;    // this and the type are carried for their users
  bool m_PreDepthClear = true;    // against the depth of the scene
  enum class RenderingType : int32_t
  {
    VampireSight,
    Selection
  };
  RenderingType m_TypeId = RenderingType::VampireSight;
  float m_FarClip = 0.0f;  // 0: the owner's

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

protected:
  void OnAttach() override;
  void OnDetach() override;
  bool IsValidOwner(VisTypedEngineObject_cl* object) override;

  static VSmartPtr<VCompiledTechnique> LoadTechnique(const char* name, const VTechniqueConfig& config);  // or null
  VaelBaseEntity* GetEntity() const;          // the owner, or null
  VCompiledShaderPass* GetPass() const;       // the first one of its technique, or null
  VSmartPtr<VCompiledTechnique> m_Technique;  // what it draws with; derived classes choose it

private:
  void Start();
  void Stop();
  void CreateBox();
  void UpdateZonesOfBox();
  void CollectCollectors();

  VSmartPtr<VisVisibilityObjectAABox_cl> m_Box;                  // null while it isn't shown
  bool ownerHidden = false;                                      // the owner's visibility is this component's business
  std::vector<VSmartPtr<VaelVisibilityCollector>> m_Collectors;  // of all renderer nodes
};
