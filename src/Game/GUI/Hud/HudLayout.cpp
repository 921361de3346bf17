#include "Game/GUI/Hud/HudLayout.h"

#include "Engine/Base/Assert.h"
#include "Engine/Gui/Context.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Gui/ImageStates.h"
#include "Engine/Gui/TextStates.h"
#include "Engine/Render/RenderContext.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Selection/SelectionView.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <cfloat>

// Elements

static void Unite(VRectanglef& box, const VRectanglef& other)
{
  if (other.min == other.max)
    return;
  if (box.min == box.max)
    box = other;
  box.min = {std::min(box.min.x, other.min.x), std::min(box.min.y, other.min.y)};
  box.max = {std::max(box.max.x, other.max.x), std::max(box.max.y, other.max.y)};
}

// Returns the area that the window's visible pictures and texts cover, in client units. Labels are often larger than
// their texts.
static VRectanglef GetPaintedBox(VWindowBase& window)
{
  VRectanglef painted;
  if (!window.IsVisible())
    return painted;
  const VControlState state = window.GetCurrentState();
  const VRectanglef box = window.GetBoundingBox();
  if (const VImageStates* images = window.GetImageStates(); images && (*images)[state].color.a > 0)
    Unite(painted, box);
  if (VTextStates* texts = window.GetTextStates())
    Unite(painted, texts->GetTextBox(state, box));
  if (const VMenuItemCollection* items = window.GetItems())
    for (VDlgControlBase* item : *items)
      Unite(painted, GetPaintedBox(*item));
  return painted;
}

std::vector<HudElement> GetHudElements()
{
  std::vector<HudElement> elements;
  for (IVGUIContext* context : VGUIManager::GlobalManager().GetContexts())
  {
    VGuiTransform transform;
    const bool isOnScreen = context->IsActive() && !context->GetRenderContext();
    if (!isOnScreen || !context->GetPlace(*VisRenderContext_cl::GetMainContext(), transform))
      continue;
    for (VDialog* dialog : context->GetDialogs())
    {
      const VRectanglef box = dialog->IsFadingOut() ? VRectanglef() : GetPaintedBox(*dialog);
      if (box.min != box.max)
        elements.push_back({context, dialog, transform.Apply(box)});
    }
  }
  return elements;
}

bool DoOverlap(const VRectanglef& left, const VRectanglef& right)
{
  return left.min.x < right.max.x && right.min.x < left.max.x && left.min.y < right.max.y && right.min.y < left.max.y;
}

// Placement

static VRectanglef Move(const VRectanglef& box, hkvVec2 way)
{
  return {box.min + way, box.max + way};
}

static bool IsClear(const VRectanglef& box, const std::vector<VRectanglef>& obstacles)
{
  return std::ranges::none_of(obstacles, [&](const VRectanglef& other) { return DoOverlap(box, other); });
}

// True if the box is not farther outside of the picture than before it was moved.
static bool StaysInPicture(float first, float last, float way, float length)
{
  return way == 0.0f || (way < 0.0f ? first + way >= 0.0f : last + way <= length);
}

// Returns the shortest way to a place where the box covers no obstacle, or no way if there is no such place. Of two
// similar ways, the one that is already taken is better, or the box would jump to and fro.
static hkvVec2 FindWayAside(const VRectanglef& box, const std::vector<VRectanglef>& obstacles, hkvVec2 picture,
                            hkvVec2 taken)
{
  constexpr float kCostOfChange = 0.3f;
  if (IsClear(box, obstacles))
    return {};
  std::vector<float> waysX{0.0f}, waysY{0.0f};
  for (const VRectanglef& other : obstacles)
  {
    waysX.insert(waysX.end(), {other.min.x - box.max.x, other.max.x - box.min.x});
    waysY.insert(waysY.end(), {other.min.y - box.max.y, other.max.y - box.min.y});
  }
  hkvVec2 best;
  float lowestCost = FLT_MAX;
  for (const float x : waysX)
    for (const float y : waysY)
    {
      const hkvVec2 way(x, y);
      const float cost = way.GetLength() + kCostOfChange * (way - taken).GetLength();
      if (cost < lowestCost && StaysInPicture(box.min.x, box.max.x, x, picture.x) &&
          StaysInPicture(box.min.y, box.max.y, y, picture.y) && IsClear(Move(box, way), obstacles))
      {
        best = way;
        lowestCost = cost;
      }
    }
  return best;
}

// Makes a jump to another place visible as a quick movement.
static hkvVec2 MoveTowards(hkvVec2 from, hkvVec2 to, float longestStep)
{
  const float distance = (to - from).GetLength();
  return distance <= longestStep ? to : from + (to - from) * (longestStep / distance);
}

// Returns the place of Ilan's head in the picture. It is empty if the camera is so near that nothing could avoid it.
static VRectanglef GetHeadBox(const Avatar& avatar, hkvVec2 picture)
{
  constexpr float kRadius = 16.0f;                  // centimetres
  constexpr float kLargestShare = 0.08f;            // of the picture's height
  constexpr hkvVec3 kAboveNeck(0.0f, 0.0f, 12.0f);  // the bone begins there
  const hkvVec3 head = avatar.GetBonePosition(BONE_HEAD) + kAboveNeck;
  hkvVec2 middle, top;
  float depth = 0.0f;
  if (!ProjectToScreen(head, middle.x, middle.y, depth) ||
      !ProjectToScreen(head + hkvVec3(0.0f, 0.0f, kRadius), top.x, top.y, depth))
    return {};
  const float radius = (top - middle).GetLength();
  if (radius > kLargestShare * picture.y)
    return {};
  return {middle - hkvVec2(radius, radius), middle + hkvVec2(radius, radius)};
}

void KeepHudElementsApart(float seconds)
{
  constexpr float kGap = 0.015f;  // free space between two elements; in heights of the picture, like the speed
  constexpr float kSpeed = 3.0f;  // per second; must be higher than that of objects while the camera turns
  V_ASSERT(VaelGame::Get()->m_Avatar);
  const hkvVec2 picture = GetPictureSize();
  const hkvVec2 gap(kGap * picture.y, kGap * picture.y);

  std::vector<HudElement> elements = GetHudElements();
  // Messages have fixed places, and prompts are more important than markers.
  std::ranges::stable_sort(elements, {}, [](const HudElement& element) { return element.context->GetAnchor(); });
  std::vector<VRectanglef> obstacles = GetAwarenessRadar()->GetArrowBoxes();
  obstacles.push_back(GetHeadBox(*VaelGame::Get()->m_Avatar, picture));
  for (const auto& [context, dialog, box] : elements)
  {
    VRectanglef place = box;
    if (context->GetAnchor() != IVGUIContext::Anchor::None)
    {
      const hkvVec2 taken = context->GetAnchorOffset();
      const VRectanglef unmoved = Move(box, hkvVec2() - taken);
      const hkvVec2 way = FindWayAside(unmoved, obstacles, picture, taken);
      context->SetAnchorOffset(MoveTowards(taken, way, kSpeed * picture.y * seconds));
      place = Move(unmoved, way);
    }
    obstacles.push_back({place.min - gap, place.max + gap});
  }
}
