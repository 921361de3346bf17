#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/Ref.h"

#include <array>
#include <optional>
#include <vector>

class VTextureObject;

// A flat decal on a level surface, such as a bullet hole, a footprint or a poster.
class VParticleWallmark : public VRefTarget
{
public:
  ~VParticleWallmark() override;

  const hkvVec3& GetCenter() const { return m_Center; }
  const hkvVec3& GetNormal() const { return m_Normal; }
  void Remove();                                  // removes the mark from the scene at once
  bool IsInScene() const { return m_IsInScene; }  // false after Remove, or once it has expired
  // Ambient light along +x, -x, +y, -y, +z and -z; unlit if empty.
  std::optional<std::array<hkvVec3, 6>> m_LightGridColors;

  // For renderers
  VTextureObject* GetTexture() const { return m_Texture; }
  int GetTransparency() const { return m_Transparency; }                  // a surface transparency type
  VColorRef GetColor() const;                                             // colour with the fade-out
  const std::array<hkvVec3, 4>& GetCorners() const { return m_Corners; }  // clockwise from the upper left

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
  float m_LifeTime = 0.0f;  // if not above 0, the mark stays forever
  float m_FadeTime = 0.0f;  // seconds of the fade at the end of the lifetime
  bool m_IsInScene = true;
};

// Owns the scene's wall marks and clears them when the scene is unloaded.
class VWallmarkManager : private IVisCallbackHandler_cl
{
public:
  static VWallmarkManager& GlobalManager();

  // Returns the matrix of a mark that faces a unit vector, its picture rotated by the angle in degrees. Column 0 is
  // that direction; columns 1 and 2 lead from the middle to the picture's left and upper edge.
  static hkvMat3 MakeRotation(const hkvVec3& direction, float width, float height, float angle);

  // Returns null for non-finite values. Marks that nothing else references are recycled, oldest first.
  VSmartPtr<VParticleWallmark> CreateWallmark(VTextureObject* texture, int transparency, const hkvVec3& position,
                                              const hkvMat3& rotation, VColorRef color, float lifeTime, float fadeTime);

  // Finds the surface near a position that faces the direction, and returns the position and matrix of a mark on it,
  // rotated by the angle in degrees and offset by the distance. Returns false if there is no such surface.
  static bool TryAlignWallmark(const hkvVec3& position, const hkvVec3& direction, float width, float height,
                               float angle, hkvVec3& markPosition, hkvMat3& markRotation, float distance = 1.0f);

  const std::vector<VSmartPtr<VParticleWallmark>>& GetWallmarks() const { return m_Wallmarks; }  // oldest first
  void Update(float seconds);  // call this once a frame

private:
  friend class VParticleWallmark;
  VWallmarkManager();
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  void LimitForgottenMarks();

  std::vector<VSmartPtr<VParticleWallmark>> m_Wallmarks;
};
