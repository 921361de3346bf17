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
  Map target;          // the map to which the shadow fades; without texture unless a fade is running
  float blend = 0.0f;  // weight of the target, 0 to 1
};

// How an editor shows a variable.
struct VVariableAttributes
{
  bool isHidden = false;
  bool isReadOnly = false;
};

// Gives a light a shadow. Contains the settings of the designer and, while shadows are enabled, the shadow maps.
// ShadowMapManager enables the shadow and chooses its resolution.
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
    kMode_Esm = 8,  // the only mode that the light passes support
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
  void Initialize() override;  // registers the component with the manager
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;
  virtual void GetVariableAttributes(const VisVariable_cl& variable, VVariableAttributes& attributes);
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;  // called when the renderer has changed

  // Shadow maps
  virtual bool InitializeShadows();  // if this fails, the light has no shadow
  virtual void DeInitializeShadows();
  virtual bool ReinitializeShadows();  // returns false and does nothing unless the component is initialised
  virtual bool IsInitialized() const { return m_IsInitialized; }
  bool IsActive() const { return m_IsActive; }                    // the light is visible, so its maps are updated
  VShadowMapLevelSet* GetLevelSet() const { return m_LevelSet; }  // null if there is none

  // Functions for the light passes
  virtual void RenderShadowMapNow();  // renders maps that are still empty; call it before drawing the light
  virtual VLightShadow GetShadow() const;
  virtual VisMeshBuffer_cl* GetVolumeMesh() const { return m_VolumeMesh; }  // null before the initialisation
  virtual void GetVolumePrimitiveRange(int& first, int& count) const;

  // The component's light
  VisLightSource_cl* GetLight() const { return m_Light; }  // null if there is none; the next two functions need a light
  virtual VisLightType GetShadowLightType() const;
  virtual float GetShadowProjectionAngle() const;
  IVRendererNode* GetRendererNode() const;  // node whose view determines the shadow; null if there is none

  // Settings with side effects
  void SetShadowMappingMode(int mode);
  virtual void SetBiasArray(std::span<const float> values);
  virtual void SetBias(int view, float value);

  // Basic
  bool m_Enabled = false;       // set according to the player's shadow setting
  int32_t m_ShadowMapSize = 0;  // VShadowMapLevelSet calculates the size of each level from this one
  float m_NearClip = 0.0f;
  float m_FadeOutStart = 0.0f;  // distance from the camera; -1 stands for slightly more than the light's radius
  float m_FadeOutEnd = 0.0f;

  // Settings for modes other than ESM
  bool m_UseQuarterSizeShadowTexture = false;
  float m_SampleRadius = 0.0f;
  float m_SampleRadiusScaleWithDistance = 0.0f;
  std::array<float, kMaxViews> m_Bias{};
  std::array<float, kMaxViews> m_SlopeScaled{};
  bool m_FrontFacingShadows = false;  // if set, front faces cast shadows instead of back faces
  VColorRef m_AmbientColor;
  float m_ShadowBoxExtrudeMultiplier = 0.0f;

  // Settings for ESM
  int32_t m_EsmBlurCount = 0;  // number of blur rounds
  float m_EsmStrength = 0.0f;
  float m_EsmDepthScale = 0.0f;  // how quickly the light decreases behind an object, relative to the light's radius
  float m_EsmDepthBias = 0.0f;   // in world units
  hkvVec3 m_EsmBlurDirection;
  hkvVec3 m_EsmBlurAmount;  // number of blur passes along x and y in each round

  // Misc
  int32_t m_ShadowMappingMode = kMode_Esm;
  int32_t m_GeometryTypes = 0;  // kinds of geometry that cast shadows
  bool m_UseSurfaceSpecificShadowShaders = false;
  int32_t m_FilterBitmask = 0;  // objects only cast a shadow if their bitmask shares a bit with this one
  bool m_IsStatic = false;      // only uses the coarsest map, which is rendered once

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
  bool m_IsRegistered = false;  // the component is registered with the manager
  bool m_IsInitialized = false;
  bool m_IsActive = false;
  bool m_IsVisibleThisFrame = false;
  bool m_IsWaiting = false;  // the first map is not rendered yet; until then, the light stays off
  bool m_IsStale = false;    // objects were loaded after the maps were rendered
};

float GetShadowDistanceFadeFactor();  // factor for the shadow fade distances, from the player's settings
