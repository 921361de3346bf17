#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Ref.h"

#include <limits>
#include <vector>

class IVRendererNode;
class VisRenderContext_cl;

// Views that are drawn each frame, lower priorities first. Contexts and containers may change while it draws: contexts
// that have gone are left out.
class IVRenderContextContainer
{
public:
  void AddContext(VisRenderContext_cl* context);     // no effect when it is here
  void RemoveContext(VisRenderContext_cl* context);  // no effect when it isn't
  int GetContextCount() const { return static_cast<int>(m_Contexts.size()); }
  VisRenderContext_cl* GetContext(int index) const { return m_Contexts[static_cast<size_t>(index)]; }

  // Finds out what the enabled contexts see and raises OnVisibilityPerformed for each, with that context current.
  void PerformVisibility() const;
  static constexpr float kLowest = std::numeric_limits<float>::lowest();
  static constexpr float kHighest = std::numeric_limits<float>::max();
  void RenderContexts(float fromPriority = kLowest, float toPriority = kHighest) const;  // both included

private:
  bool IsDrawn(const VisRenderContext_cl* context) const;
  std::vector<VSmartPtr<VisRenderContext_cl>> GetContextsInOrder() const;  // of equal priorities the older one first
  std::vector<VSmartPtr<VisRenderContext_cl>> m_Contexts;
};

// What Vision::Callbacks.OnVisibilityPerformed carries.
class VRenderContextData : public IVisCallbackDataObject_cl
{
public:
  VRenderContextData(VisCallback_cl* sender, VisRenderContext_cl* context)
      : IVisCallbackDataObject_cl(sender),
        m_Context(context)
  {}
  VisRenderContext_cl* m_Context;  // the current one, too
};

// What OnRendererNodeChanged carries; OnRendererNodeSwitching and OnBeforeRendererNodeDeleted have the node alone.
class VRendererNodeData : public IVisCallbackDataObject_cl
{
public:
  VRendererNodeData(VisCallback_cl* sender, IVRendererNode* node, IVRendererNode* oldNode = nullptr, int slot = -1)
      : IVisCallbackDataObject_cl(sender),
        m_Node(node),
        m_OldNode(oldNode),
        m_Slot(slot)
  {}
  IVRendererNode* m_Node;     // now in the slot, or null
  IVRendererNode* m_OldNode;  // before it, or null
  int m_Slot;
};

// Draws the frame: first the contexts of no node (shadows, cube maps), then the nodes.
class VisRenderer_cl
{
public:
  static IVRenderContextContainer& GetContextContainer();  // of no node

  // Nodes. Slots from 1 on are drawn in their order; slot 0 only keeps its node.
  static constexpr int kNodeSlots = 16;
  static IVRendererNode* GetRendererNode(int slot);             // or null
  static void SetRendererNode(int slot, IVRendererNode* node);  // raises OnRendererNodeChanged when that is another one
  static IVRendererNode* GetCurrentNode();                      // the one that is being drawn, or null

  static void RenderContextsOfNoNode();
  static void RenderNodes();
  static void RenderNode(IVRendererNode& node);  // raises OnRendererNodeSwitching, then visibility and all its contexts

  static const hkvVec3& GetGlobalAmbientColor();  // linear light, 0 to 1 and above
  static void SetGlobalAmbientColor(const hkvVec3& color);

  // In which order things are drawn
  enum class Sorting
  {
    None = 0,  // as they were found
    ByTechniqueAndMesh = 5
  };
  static Sorting s_StaticGeometrySorting;
  static Sorting s_EntitySorting;
};
