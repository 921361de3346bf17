/*
 * Converts points of the world to pixels and tests where they lie in the picture. Projection and
 * picture size both come from GetSelectionView, so they refer to the same view.
 * IsBlockedFromCamera works in the world instead, with a ray from the main camera.
 */
#include "Game/Avatar/Selection/SelectionView.h"

#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/RenderSetup.h"

static const VisRenderContext_cl& GetSelectionView()
{
  const InferredRenderingSystem* node = GetVaelApp() ? GetVaelApp()->GetRenderSetup().GetMainRendererNode() : nullptr;
  // Without a main renderer node, the main context stands in, so callers get a view in either
  // case.
  return node ? *node->GetViewContext() : *VisRenderContext_cl::GetMainContext();
}

hkvVec2 GetPictureSize()
{
  int x = 0, y = 0, width = 0, height = 0;
  GetSelectionView().GetViewport(x, y, width, height);
  return {static_cast<float>(width), static_cast<float>(height)};
}

bool ProjectToScreen(const hkvVec3& point, float& x, float& y, float& depth)
{
  return GetSelectionView().Project(point, x, y, &depth);
}

float GetSquaredDistanceToScreenCenter(float x, float y)
{
  // Stays squared to save the root: in a picture of 1280 by 720, the point (643, 364) gives 9 + 16
  // = 25. Limits must be squared too.
  const hkvVec2 distance = hkvVec2(x, y) - GetPictureSize() * 0.5f;
  return distance.Dot(distance);
}

bool IsOnScreen(float x, float y, float border)
{
  const hkvVec2 size = GetPictureSize();
  // The edges count as inside. A border of 0.1 at 1280 by 720 accepts x from 128 to 1152 and y
  // from 72 to 648.
  return x >= border * size.x && x <= (1.0f - border) * size.x && y >= border * size.y && y <= (1.0f - border) * size.y;
}

bool IsInPicture(const hkvVec3& point)
{
  float x = 0.0f, y = 0.0f, depth = 0.0f;
  // The projection must succeed first, since a point behind the camera has no usable pixel
  // position.
  return ProjectToScreen(point, x, y, depth) && IsOnScreen(x, y, 0.0f);
}

bool IsBlockedFromCamera(const hkvVec3& point)
{
  // Any hit within the mask counts, including one on a shape at the point itself. A physics scene
  // must exist.
  return vPhysXModule::Get()
      ->GetNxScene()
      ->raycastClosestShape(GetMainCamera()->GetPosition(), point, {.mask = kCollisionMask_Selection})
      .has_value();
}
