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

// The shadow of a light as its shaders read it.
struct VLightShadow
{
  struct Map
  {
    VTextureObject* texture = nullptr;
    // One a view, 1 to 4 of them: from the world to texture coordinates and depth, before the division by w.
    std::span<const hkvMat4> matrices;
  };
  Map current;
  Map target;          // of another resolution, while the shadow changes to it; else without texture
  float blend = 0.0f;  // 0 to 1 towards the target
};

// How an editor shows a variable.
struct VVariableAttributes
{
  bool isHidden = false;
  bool isReadOnly = false;
};

// Gives a light a shadow: holds what designers set and, while shadows are on, the light's shadow maps. The
// ShadowMapManager switches it on and off and chooses its resolution.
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
    kMode_Esm = 8,  // the one that lights are drawn with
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
  void Initialize() override;  // joins the manager
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;
  virtual void GetVariableAttributes(const VisVariable_cl& variable, VVariableAttributes& attributes);
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;  // the renderer has changed

  // Shadow maps
  virtual bool InitializeShadows();  // false: the light stays without shadow
  virtual void DeInitializeShadows();
  virtual bool ReinitializeShadows();  // false, without effect, when it isn't initialised
  virtual bool IsInitialized() const { return m_IsInitialized; }
  bool IsActive() const { return m_IsActive; }                    // its light is seen, so its maps are kept up to date
  VShadowMapLevelSet* GetLevelSet() const { return m_LevelSet; }  // or null

  // For the lights
  virtual void RenderShadowMapNow();  // before the light is drawn with it: draws maps that are still empty
  virtual VLightShadow GetShadow() const;
  virtual VisMeshBuffer_cl* GetVolumeMesh() const { return m_VolumeMesh; }  // null before it is initialised
  virtual void GetVolumePrimitiveRange(int& first, int& count) const;

  // Its light
  VisLightSource_cl* GetLight() const { return m_Light; }  // or null; the next two need one
  virtual VisLightType GetShadowLightType() const;
  virtual float GetShadowProjectionAngle() const;
  IVRendererNode* GetRendererNode() const;  // whose view it serves; or null

  // Settings that need more than a store
  void SetShadowMappingMode(int mode);
  virtual void SetBiasArray(std::span<const float> values);
  virtual void SetBias(int view, float value);

  // Basic
  bool m_Enabled = false;       // the player's setting decides
  int32_t m_ShadowMapSize = 0;  // VShadowMapLevelSet makes texels of it
  float m_NearClip = 0.0f;
  float m_FadeOutStart = 0.0f;  // distances from the camera; -1: a little more than the light reaches
  float m_FadeOutEnd = 0.0f;

  // Modes other than ESM
  bool m_UseQuarterSizeShadowTexture = false;
  float m_SampleRadius = 0.0f;
  float m_SampleRadiusScaleWithDistance = 0.0f;
  std::array<float, kMaxViews> m_Bias{};
  std::array<float, kMaxViews> m_SlopeScaled{};
  bool m_FrontFacingShadows = false;  // the sides that face the light cast; else those that face away
  VColorRef m_AmbientColor;
  float m_ShadowBoxExtrudeMultiplier = 0.0f;

  // ESM
  int32_t m_EsmBlurCount = 0;  // rounds
  float m_EsmStrength = 0.0f;
  float m_EsmDepthScale = 0.0f;  // how fast light dies behind a caster, over the light's radius
  float m_EsmDepthBias = 0.0f;   // in the world
  hkvVec3 m_EsmBlurDirection;
  hkvVec3 m_EsmBlurAmount;  // passes of a round along x and along y

  // Misc
  int32_t m_ShadowMappingMode = kMode_Esm;
  int32_t m_GeometryTypes = 0;  // what casts
  bool m_UseSurfaceSpecificShadowShaders = false;
  int32_t m_FilterBitmask = 0;  // casters share a bit with it
  bool m_IsStatic = false;      // never gets more than its coarsest map, which is drawn once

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
  bool m_IsWaiting = false;  // for its turn to be drawn for the first time; its light is dark until then
  bool m_IsStale = false;    // casters have come into the world since its maps were drawn
};

float GetShadowDistanceFadeFactor();  // scales the distances at which shadows fade; a setting of the player
