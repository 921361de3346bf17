#pragma once

#include "Engine/Base/Color.h"
#include "Engine/Base/Matrix.h"
#include "Engine/Base/Ref.h"

#include <array>
#include <optional>
#include <span>
#include <vector>

class VTextureObject;

struct VWallmarkVertex
{
  hkvVec3 position;
  hkvVec2 texCoord;
};

// A picture on the surfaces of the level: a bullet hole, a footprint, a poster.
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
  int GetTransparency() const { return m_Transparency; }                       // as surfaces have it
  VColorRef GetColor() const;                                                  // with what fading leaves of it
  std::span<const VWallmarkVertex> GetVertices() const { return m_Vertices; }  // three a triangle, in the world

private:
  friend class VWallmarkManager;
  VParticleWallmark() = default;

  hkvVec3 m_Center;
  hkvVec3 m_Normal;
  VSmartPtr<VTextureObject> m_Texture;
  int m_Transparency = 2;
  VColorRef m_Color;
  float m_Age = 0.0f;
  float m_LifeTime = 0.0f;  // 0 and below: endless
  float m_FadeTime = 0.0f;  // at the end of its life
  bool m_IsInScene = true;
  std::vector<VWallmarkVertex> m_Vertices;
};

class VWallmarkManager
{
public:
  static VWallmarkManager& GlobalManager();

  // Column 0 of the matrix is the way that it faces; columns 1 and 2 lead to the middle of its edges. Null when the
  // values aren't finite. Of marks that nobody holds only the newest stay.
  VSmartPtr<VParticleWallmark> CreateWallmark(VTextureObject* texture, int transparency, const hkvVec3& position,
                                              const hkvMat3& rotation, VColorRef color, float lifeTime, float fadeTime);

  // Finds the surface behind a point against the direction, and the matrix for a mark of that size on it, turned by the
  // angle in degrees. The mark lies that far in front. False, untouched, when there is no surface.
  bool TryAlignWallmark(const hkvVec3& position, const hkvVec3& direction, float width, float height, float angle,
                        hkvVec3& markPosition, hkvMat3& markRotation, float distance = 1.0f) const;

  const std::vector<VSmartPtr<VParticleWallmark>>& GetWallmarks() const { return m_Wallmarks; }  // oldest first
  void Update(float seconds);                                                                    // once a frame
  void RemoveAll();

private:
  friend class VParticleWallmark;
  VWallmarkManager() = default;
  void DropOldest();

  std::vector<VSmartPtr<VParticleWallmark>> m_Wallmarks;
};
