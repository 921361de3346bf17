#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/Ref.h"

#include <array>
#include <optional>
#include <vector>

class VTextureObject;

// A picture in front of a surface of the level: a bullet hole, a footprint, a poster.
class VParticleWallmark : public VRefTarget
{
public:
  ~VParticleWallmark() override;

  const hkvVec3& GetCenter() const { return m_Center; }
  const hkvVec3& GetNormal() const { return m_Normal; }
  void Remove();                                            // from the scene, at once
  bool IsInScene() const { return m_IsInScene; }            // false after Remove, or when its time is over
  std::optional<std::array<hkvVec3, 6>> m_LightGridColors;  // towards +x, -x, +y, -y, +z and -z; else full bright

  // For renderers
  VTextureObject* GetTexture() const { return m_Texture; }
  int GetTransparency() const { return m_Transparency; }                  // as surfaces have it
  VColorRef GetColor() const;                                             // with what fading leaves of it
  const std::array<hkvVec3, 4>& GetCorners() const { return m_Corners; }  // of the picture: from upper left, clockwise

private:
  friend class VWallmarkManager;
  VParticleWallmark() = default;

  hkvVec3 m_Center;
  hkvVec3 m_Normal;
  std::array<hkvVec3, 4> m_Corners;
  VSmartPtr<VTextureObject> m_Texture;
  int m_Transparency = 0;
  VColorRef m_Color;
  float m_Age = 0.0f;
  float m_LifeTime = 0.0f;  // 0 and below: endless
  float m_FadeTime = 0.0f;  // the last part of its life
  bool m_IsInScene = true;
};

// All marks of the scene. They go with it.
class VWallmarkManager : private IVisCallbackHandler_cl
{
public:
  static VWallmarkManager& GlobalManager();

  // The picture faces along column 0; its middle lies as far from its left edge as column 1 is long, from its upper
  // edge as column 2. Null when the values aren't finite. Of the marks that nobody holds only the newest stay.
  VSmartPtr<VParticleWallmark> CreateWallmark(VTextureObject* texture, int transparency, const hkvVec3& position,
                                              const hkvMat3& rotation, VColorRef color, float lifeTime, float fadeTime);

  // The place and matrix for a mark on the surface that lies at a point across the direction. The mark is turned by the
  // angle in degrees and keeps the distance to the surface. False, untouched, when there is none.
  static bool TryAlignWallmark(const hkvVec3& position, const hkvVec3& direction, float width, float height,
                               float angle, hkvVec3& markPosition, hkvMat3& markRotation, float distance = 1.0f);

  const std::vector<VSmartPtr<VParticleWallmark>>& GetWallmarks() const { return m_Wallmarks; }  // oldest first
  void Update(float seconds);                                                                    // once a frame

private:
  friend class VParticleWallmark;
  VWallmarkManager();
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  void LimitForgottenMarks();

  std::vector<VSmartPtr<VParticleWallmark>> m_Wallmarks;
};
