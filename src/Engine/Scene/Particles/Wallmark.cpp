/*
 * Keeps flat rectangular marks in one global list in order of creation. TryAlignWallmark traces
 * for a surface and has MakeRotation build a matrix whose columns carry the picture's size;
 * CreateWallmark turns that matrix into four corners. Update ages the marks, and a mark leaves the
 * list through Remove, whether it expires, is recycled or the world is torn down.
 */
#include "Engine/Scene/Particles/Wallmark.h"

#include "Engine/Base/Vision.h"
#include "Engine/Render/Textures/Texture.h"
#include "Engine/Scene/Meshes/CollisionToolkit.h"

#include <algorithm>
#include <cmath>

constexpr int kMaxForgottenMarks = 256;

VParticleWallmark::~VParticleWallmark() = default;

void VParticleWallmark::Remove()
{
  // The list may hold the last reference, so this one keeps the object alive until the erase has
  // finished.
  const VSmartPtr<VParticleWallmark> self(this);
  m_IsInScene = false;
  std::erase_if(VWallmarkManager::GlobalManager().m_Wallmarks, [this](const auto& mark) { return mark.Get() == this; });
}

VColorRef VParticleWallmark::GetColor() const
{
  const float remaining = m_LifeTime - m_Age;
  VColorRef color = m_Color;
  // With a lifetime of 10, a fade of 2 and an age of 9, 1 second remains and an alpha of 200
  // becomes 100.
  if (m_LifeTime > 0.0f && remaining < m_FadeTime)
    color.a = static_cast<uint8_t>(static_cast<float>(color.a) * remaining / m_FadeTime);
  return color;
}

VWallmarkManager& VWallmarkManager::GlobalManager()
{
  // The manager is never deleted, so it needs no deregistration and no destructor runs at exit.
  static VWallmarkManager& manager = *new VWallmarkManager;
  return manager;
}

VWallmarkManager::VWallmarkManager()
{
  Vision::Callbacks.OnWorldDeInit.RegisterCallback(this);
}

void VWallmarkManager::OnHandleCallback(IVisCallbackDataObject_cl*)
{
  // Remove shortens the list, which ends the loop, and also tells outside holders that their mark
  // is gone.
  while (!m_Wallmarks.empty())
    m_Wallmarks.back()->Remove();
}

VSmartPtr<VParticleWallmark> VWallmarkManager::CreateWallmark(VTextureObject* texture, int transparency,
                                                              const hkvVec3& position, const hkvMat3& rotation,
                                                              VColorRef color, float lifeTime, float fadeTime)
{
  const hkvVec3& toLeft = rotation.GetColumn(1);
  const hkvVec3& toUpper = rotation.GetColumn(2);
  // One non-finite component makes the sum non-finite, so a single check covers all four vectors.
  if (!(position + rotation.GetColumn(0) + toLeft + toUpper).IsValid())
    return nullptr;
  VSmartPtr<VParticleWallmark> mark(new VParticleWallmark);
  mark->m_Center = position;
  mark->m_Normal = rotation.GetColumn(0).GetNormalized();
  mark->m_Corners = {position + toLeft + toUpper, position - toLeft + toUpper, position - toLeft - toUpper,
                     position + toLeft - toUpper};
  mark->m_Texture = texture;
  mark->m_Transparency = transparency;
  mark->m_Color = color;
  mark->m_LifeTime = lifeTime;
  mark->m_FadeTime = fadeTime;
  m_Wallmarks.push_back(mark);
  LimitForgottenMarks();
  return mark;
}

void VWallmarkManager::LimitForgottenMarks()
{
  // A count of 1 means that only the list holds the mark. The mark just created is also held by
  // CreateWallmark, so it can't be chosen here.
  const auto isForgotten = [](const VSmartPtr<VParticleWallmark>& mark) { return mark->GetRefCount() == 1; };
  if (std::ranges::count_if(m_Wallmarks, isForgotten) > kMaxForgottenMarks)
    (*std::ranges::find_if(m_Wallmarks, isForgotten))->Remove();
}

hkvMat3 VWallmarkManager::MakeRotation(const hkvVec3& direction, float width, float height, float angle)
{
  // The helper axis must not be parallel to the direction, or the cross product would be zero. For
  // (0, 0, 1) it is the x axis, which makes up (0, 1, 0).
  const hkvVec3 other = std::abs(direction.x) > 0.5f ? hkvVec3(0, 1, 0) : hkvVec3(1, 0, 0);
  const hkvVec3 up = direction.Cross(other).GetNormalized();
  const hkvVec3 toUpper = up * (height * 0.5f);
  const hkvVec3 toLeft = direction.Cross(up) * (width * 0.5f);
  const float cosine = std::cos(angle / kDegreesPerRadian);
  const float sine = std::sin(angle / kDegreesPerRadian);
  return {direction, toLeft * cosine + toUpper * sine, toUpper * cosine - toLeft * sine};
}

bool VWallmarkManager::TryAlignWallmark(const hkvVec3& position, const hkvVec3& direction, float width, float height,
                                        float angle, hkvVec3& markPosition, hkvMat3& markRotation, float distance)
{
  constexpr float kReach = 20.0f;  // cm on both sides of the point
  // The trace runs from in front of the point to behind it, so the point may lie slightly inside
  // the surface.
  const hkvVec3 reach = direction.GetNormalized() * kReach;
  VisTraceLineInfo_t surface;
  if (VisCollisionToolkit_cl::TraceStaticMeshes(position + reach, position - reach, surface))
    return false;
  markPosition = surface.point + surface.normal * distance;
  markRotation = MakeRotation(surface.normal, width, height, angle);
  return true;
}

void VWallmarkManager::Update(float seconds)
{
  // Remove erases the current element, so going backwards keeps the remaining indices valid.
  for (size_t i = m_Wallmarks.size(); i-- > 0;)
  {
    VParticleWallmark& mark = *m_Wallmarks[i];
    mark.m_Age += seconds;
    if (mark.m_LifeTime > 0.0f && mark.m_Age >= mark.m_LifeTime)
      mark.Remove();
  }
}
