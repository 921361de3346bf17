#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Matrix.h"
#include "Game/World/VaelComponent.h"

#include <array>
#include <span>

class IVRendererNode;
class VShadowMapLevelSet;
class VTextureObject;
class VisLightSource_cl;
class VisMeshBuffer_cl;
enum class VisLightType : int32_t;

// The shadow data that a light's shader needs.
struct VLightShadow
{
  struct Map
  {
    VTextureObject* texture = nullptr;
    // World-to-texture matrices, before the perspective divide; one for each of the 1 to 4 views.
    std::span<const hkvMat4> matrices;
  };
  Map current;
  Map target;          // the map being faded to; has no texture unless a fade is running
  float blend = 0.0f;  // 0 to 1 towards the target
};

// How an editor shows a variable.
struct VVariableAttributes
{
  bool isHidden = false;
  bool isReadOnly = false;
};

// Gives a light a shadow. It holds the designer's settings and, while shadows are enabled, the shadow maps.
// ShadowMapManager enables it and chooses its resolution.
class IVShadowMapComponent : public VaelComponent, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  static constexpr int kMaxViews = 4;
  enum Mode : int32_t
  {
    kMode_Pcf4 = 0,
    kMode_Pcss16 = 5,
    kMode_Chs = 7,
    kMode_Esm = 8,  // the only mode that the light passes use
    kMode_Linear = 9,
    kMode_Debug = 10
  };
  enum GeometryType : int32_t
  {
    kGeometry_Terrain = 1,
    kGeometry_StaticMeshes = 2,
    kGeometry_Entities = 4
  };

  // Life
  IVShadowMapComponent();
  ~IVShadowMapComponent() override;
  static void IVShadowMapComponent_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void Initialize() override;  // registers with the manager
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;
  virtual void GetVariableAttributes(const VisVariable_cl& variable, VVariableAttributes& attributes);
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;  // the renderer has changed

  // Shadow maps
  virtual bool InitializeShadows();  // on failure the light has no shadow
  virtual void DeInitializeShadows();
  virtual bool ReinitializeShadows();  // returns false and does nothing unless it is initialised
  virtual bool IsInitialized() const { return m_IsInitialized; }
  bool IsActive() const { return m_IsActive; }  // its light is visible, so its maps are kept up to date
  VShadowMapLevelSet* GetLevelSet() const { return m_LevelSet; }  // or null

  // For the light passes
  virtual void RenderShadowMapNow();  // renders any map that is still empty; call it before drawing the light
  virtual VLightShadow GetShadow() const;
  virtual VisMeshBuffer_cl* GetVolumeMesh() const { return m_VolumeMesh; }  // null before it is initialised
  virtual void GetVolumePrimitiveRange(int& first, int& count) const;

  // Its light
  VisLightSource_cl* GetLight() const { return m_Light; }  // or null; the next two need one
  virtual VisLightType GetShadowLightType() const;
  virtual float GetShadowProjectionAngle() const;
  IVRendererNode* GetRendererNode() const;  // the node whose view it follows, or null

  // Settings with side effects
  void SetShadowMappingMode(int mode);
  virtual void SetBiasArray(std::span<const float> values);
  virtual void SetBias(int view, float value);

  // Basic
  bool m_Enabled = false;       // follows the player's shadow setting
  int32_t m_ShadowMapSize = 0;  // the base size, from which VShadowMapLevelSet derives each level's
  float m_NearClip = 0.0f;
  float m_FadeOutStart = 0.0f;  // camera distance; -1 means slightly beyond the light's radius
  float m_FadeOutEnd = 0.0f;

  // Modes other than ESM
  bool m_UseQuarterSizeShadowTexture = false;
  float m_SampleRadius = 0.0f;
  float m_SampleRadiusScaleWithDistance = 0.0f;
  std::array<float, kMaxViews> m_Bias{};
  std::array<float, kMaxViews> m_SlopeScaled{};
  bool m_FrontFacingShadows = false;  // front faces cast shadows instead of back faces
  VColorRef m_AmbientColor;
  float m_ShadowBoxExtrudeMultiplier = 0.0f;

  // ESM
  int32_t m_EsmBlurCount = 0;  // number of blur rounds
  float m_EsmStrength = 0.0f;
  float m_EsmDepthScale = 0.0f;  // how sharply light falls off behind a caster, relative to the light's radius
  float m_EsmDepthBias = 0.0f;   // in world units
  hkvVec3 m_EsmBlurDirection;
  hkvVec3 m_EsmBlurAmount;  // blur passes in each round, along x and y

  // Misc
  int32_t m_ShadowMappingMode = kMode_Esm;
  int32_t m_GeometryTypes = 0;  // the kinds of geometry that cast shadows
  bool m_UseSurfaceSpecificShadowShaders = false;
  int32_t m_FilterBitmask = 0;  // a caster's bitmask must share a bit with it
  bool m_IsStatic = false;      // uses only its coarsest map, rendered once

protected:
  void OnAttach() override;
  void OnDetach() override;
  virtual VisMeshBuffer_cl* ChooseVolumeMesh() const;

private:
  friend class ShadowMapManager;
  void LeaveManager();
  void CheckDebugMode();
  void OnRendererNodeChanged(const IVRendererNode* oldNode, IVRendererNode* newNode);

  VisLightSource_cl* m_Light = nullptr;
  VWeakPtr<IVRendererNode> m_RendererNode;
  VSmartPtr<VShadowMapLevelSet> m_LevelSet;
  VSmartPtr<VisMeshBuffer_cl> m_VolumeMesh;
  bool m_IsRegistered = false;  // with the manager
  bool m_IsInitialized = false;
  bool m_IsActive = false;
  bool m_IsVisibleThisFrame = false;
  bool m_IsWaiting = false;  // its first map is still queued; the light stays dark until then
  bool m_IsStale = false;    // casters have been loaded since its maps were rendered
};

float GetShadowDistanceFadeFactor();  // the player's scale for shadow fade distances
