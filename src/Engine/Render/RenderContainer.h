#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Ref.h"

#include <functional>
#include <limits>
#include <vector>

class IVRendererNode;
class VisRenderContext_cl;

// A set of render contexts that are drawn every frame, lowest priority first. Contexts may be added or removed during
// rendering.
class IVRenderContextContainer
{
public:
  void AddContext(VisRenderContext_cl* context);     // ignored if the container has it already
  void RemoveContext(VisRenderContext_cl* context);  // ignored if the container doesn't have it
  int GetContextCount() const { return static_cast<int>(m_Contexts.size()); }
  VisRenderContext_cl* GetContext(int index) const { return m_Contexts[static_cast<size_t>(index)]; }

  // Runs visibility culling for each enabled context and raises OnVisibilityPerformed with that context current.
  void PerformVisibility() const;
  static constexpr float kLowest = std::numeric_limits<float>::lowest();
  static constexpr float kHighest = std::numeric_limits<float>::max();
  // Draws the contexts within the range, both ends included.
  void RenderContexts(float fromPriority = kLowest, float toPriority = kHighest) const;

private:
  bool IsDrawn(const VisRenderContext_cl* context) const;
  // Equal priorities keep their insertion order.
  std::vector<VSmartPtr<VisRenderContext_cl>> GetContextsInOrder() const;
  std::vector<VSmartPtr<VisRenderContext_cl>> m_Contexts;
};

// The data of Vision::Callbacks.OnVisibilityPerformed.
class VRenderContextData : public IVisCallbackDataObject_cl
{
public:
  VRenderContextData(VisCallback_cl* sender, VisRenderContext_cl* context)
      : IVisCallbackDataObject_cl(sender),
        m_Context(context)
  {}
  VisRenderContext_cl* m_Context;  // the same as the current context
};

// The data of OnRendererNodeChanged. OnRendererNodeSwitching and OnBeforeRendererNodeDeleted set only m_Node.
class VRendererNodeData : public IVisCallbackDataObject_cl
{
public:
  VRendererNodeData(VisCallback_cl* sender, IVRendererNode* node, IVRendererNode* oldNode = nullptr, int slot = -1)
      : IVisCallbackDataObject_cl(sender),
        m_Node(node),
        m_OldNode(oldNode),
        m_Slot(slot)
  {}
  IVRendererNode* m_Node;     // the slot's new node, or null
  IVRendererNode* m_OldNode;  // the slot's previous node, or null
  int m_Slot;
};

// Renders the frame: first the global contexts (shadow maps, cube maps), then the renderer nodes.
class VisRenderer_cl
{
public:
  static IVRenderContextContainer& GetContextContainer();  // container of the contexts that belong to no node

  // Renderer nodes. Slots 1 and up are rendered in order; slot 0 only keeps its node alive.
  static constexpr int kNodeSlots = 16;
  static IVRendererNode* GetRendererNode(int slot);             // null if there is none
  static void SetRendererNode(int slot, IVRendererNode* node);  // raises OnRendererNodeChanged if the node differs
  static IVRendererNode* GetCurrentNode();                      // node that is being drawn, or null

  static void RenderContextsOfNoNode();
  static void RenderNodes();
  // Raises OnRendererNodeSwitching, then culls and renders the node's contexts.
  static void RenderNode(IVRendererNode& node);

  // If set, it is called before each context is rendered. It may present a picture.
  static std::function<void()> s_BetweenContexts;

  static const hkvVec3& GetGlobalAmbientColor();  // linear light, 0 to 1 and above
  static void SetGlobalAmbientColor(const hkvVec3& color);

  // Draw order
  enum class Sorting
  {
    None = 0,  // in the order of the culling results
    ByTechniqueAndMesh = 5
  };
  static Sorting s_StaticGeometrySorting;
  static Sorting s_EntitySorting;
};
