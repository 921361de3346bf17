#pragma once

#include "Engine/Scene/Entity.h"
#include "Game/Effects/PostProcess/EffectPass.h"

#include <array>

// Renders its surroundings into a cube map, once or at intervals. Materials find the cube map by its name, which is
// also the entity's key. While it is active, each face has its own render context and renderer node.
class CubeMapHandle_cl : public VisBaseEntity_cl, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  // Life
  CubeMapHandle_cl();
  ~CubeMapHandle_cl() override;
  static void CubeMapHandle_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void InitFunction() override;
  void DeInitFunction() override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Creates the cube map, which will be rendered again. Null and "" stand for "<Cubemap>".
  void SetCubeMapTexture(const char* name, int size);
  VTextureObject* GetCubeMap() const { return m_CubeMap; }  // null if there is none
  bool IsCapturing() const { return m_IsActive; }           // false after the last refresh
  // Returns the cube map with this name if all its faces have been rendered, otherwise null.
  static VTextureObject* FindCapturedCubeMap(std::string_view name);
  static void RefreshZoneOf(const VisTypedEngineObject_cl& light);  // renders the cube maps of its zone again

  int32_t m_iSize = 128;  // pixels
  int32_t m_bUpdate = 0;
  float m_fUpdateInterval = 1.0f;  // seconds
  int32_t m_iUpdateCount = 1000000000;
  float m_fNearClipPlane = 5.0f;  // if it is not above 0, the main context's value is used
  float m_fFarClipPlane = 32000.0f;
  int32_t m_iBlurPasses = 0;
  int32_t m_bGenMipMaps = 0;
  bool m_DrawsOneFacePerRefresh = false;

private:
  class FaceLoop;
  static constexpr int kFaceCount = 6;
  static constexpr unsigned int kAllFaces = (1u << kFaceCount) - 1;
  enum class State
  {
    New,
    Started,
    RenderOnce,  // waits until all faces are rendered
    Finished,
    Periodic,
    Delayed  // finished, but must be rendered again later
  };
  struct Face
  {
    VSmartPtr<VisRenderContext_cl> context;
    VSmartPtr<InferredRenderingSystem> node;
  };

  // Faces
  void Activate();
  void Deactivate();
  void CreateFace(int index);
  void SetRenderedFaces(unsigned int mask);  // one bit for each face
  void RenderFace(int index);

  // Refreshing
  void StepRefresh();
  void StepPeriodicRefresh();
  void BeginRefresh();
  void ForceRefresh();

  // Blur
  void CreateBlurResources();
  void Blur(VisRenderContext_cl& face);

  VString m_TextureName;
  VSmartPtr<VTextureObject> m_CubeMap;
  VSmartPtr<VTextureObject> m_DepthCubeMap;
  std::array<Face, kFaceCount> m_Faces;
  bool m_IsActive = false;
  State m_State = State::New;
  float m_SecondsSinceRefresh = 0.0f;
  int m_RefreshDelay = 0;  // frames
  int m_RefreshCount = 0;  // since the last forced refresh
  int m_CurrentFace = -1;
  unsigned int m_CapturedFaces = 0;

  VSmartPtr<VTextureObject> m_BlurBuffer;
  EffectPass m_BlurPasses[2];  // horizontal and vertical
};
