/*
 * Culls and draws the render contexts of a frame, both those of the global container and those of
 * the renderer nodes. RenderContextsOfNoNode and RenderNode follow the same path: they set the
 * current node, send the scene's values to the shaders, then run PerformVisibility and
 * RenderContexts on one container. The global container, the node slots, the current node and the
 * ambient colour live in one object behind GetRenderer. Both passes walk a sorted copy of the
 * context list, so callbacks and render loops can change the list meanwhile.
 */
#include "Engine/Render/RenderContainer.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/RenderLoop.h"
#include "Engine/Render/RendererNode.h"
#include "Engine/Render/Shaders/ShaderGlobals.h"
#include "Engine/Scene/SceneManager.h"

#include <algorithm>

namespace
{
struct Renderer
{
  IVRenderContextContainer container;
  VSmartPtr<IVRendererNode> nodes[VisRenderer_cl::kNodeSlots];
  VSmartPtr<IVRendererNode> currentNode;
  hkvVec3 ambientColor;
};

Renderer& GetRenderer()
{
  static auto& renderer = *new Renderer;  // never deleted; nodes are released when their slots are cleared
  return renderer;
}

// Sets the current node, and restores the previous node and context at the end of the scope. Frames may be drawn inside
// of each other.
class CurrentScope
{
public:
  // std::exchange stores the new node and hands back the old one. Both members hold references, so
  // the previous node and context survive until they are restored, even if the inner frame drops
  // them elsewhere.
  explicit CurrentScope(IVRendererNode* node)
      : m_Node(std::exchange(GetRenderer().currentNode, VSmartPtr<IVRendererNode>(node))),
        m_Context(VisRenderContext_cl::GetCurrentContext())
  {}
  ~CurrentScope()
  {
    GetRenderer().currentNode = m_Node;
    // Activating binds the frame buffer again, so it is skipped if the context hasn't changed. If
    // there was no context before, the inner one stays current.
    if (m_Context && m_Context != VisRenderContext_cl::GetCurrentContext())
      m_Context->Activate();
  }
  CurrentScope(const CurrentScope&) = delete;
  CurrentScope& operator=(const CurrentScope&) = delete;

private:
  VSmartPtr<IVRendererNode> m_Node;
  VSmartPtr<VisRenderContext_cl> m_Context;
};

// Sets the values of the scene that every shader may read.
void SendSceneValues()
{
  VShaderGlobals::SetTime(Vision::GetTimer()->GetTime());
  VShaderGlobals::SetAmbientColor(GetRenderer().ambientColor);
  if (const IVisSceneManager_cl* scene = Vision::GetSceneManager())
  {
    const VFogParameters& fog = scene->m_Environment.fog;
    const hkvVec3 color = hkvVec3(fog.color.r, fog.color.g, fog.color.b) / 255.0f;
    // Fog that is switched off is sent with a density of 0. The colour channels are divided by
    // 255, so 51 arrives as 0.2.
    VShaderGlobals::SetFog(color, fog.start, fog.end, fog.isActive ? fog.density : 0.0f);
  }
}
}

// Contexts

void IVRenderContextContainer::AddContext(VisRenderContext_cl* context)
{
  if (context && std::ranges::find(m_Contexts, context, &VSmartPtr<VisRenderContext_cl>::Get) == m_Contexts.end())
    m_Contexts.emplace_back(context);
}

void IVRenderContextContainer::RemoveContext(VisRenderContext_cl* context)
{
  std::erase_if(m_Contexts, [context](const auto& entry) { return entry == context; });
}

bool IVRenderContextContainer::IsDrawn(const VisRenderContext_cl* context) const
{
  return context->IsRenderingEnabled() &&
         std::ranges::find(m_Contexts, context, &VSmartPtr<VisRenderContext_cl>::Get) != m_Contexts.end();
}

std::vector<VSmartPtr<VisRenderContext_cl>> IVRenderContextContainer::GetContextsInOrder() const
{
  std::vector<VSmartPtr<VisRenderContext_cl>> contexts = m_Contexts;
  // Contexts added with the priorities 10, -5 and 10 come out as -5, then the first 10, then the
  // second.
  std::ranges::stable_sort(contexts, {}, [](const auto& context) { return context->GetPriority(); });
  return contexts;
}

void IVRenderContextContainer::PerformVisibility() const
{
  for (const VSmartPtr<VisRenderContext_cl>& context : GetContextsInOrder())
  {
    if (!IsDrawn(context) || !context->Activate())
      continue;
    if (VisionVisibilityCollector_cl* collector = context->GetVisibilityCollector())
      collector->Update(*context);
    VRenderContextData data(&Vision::Callbacks.OnVisibilityPerformed, context);
    Vision::Callbacks.OnVisibilityPerformed.TriggerCallbacks(&data);
  }
}

void IVRenderContextContainer::RenderContexts(float fromPriority, float toPriority) const
{
  for (const VSmartPtr<VisRenderContext_cl>& context : GetContextsInOrder())
  {
    // Tested just before each context's turn, because an earlier one may have removed or disabled
    // it, while the sorted copy still holds it.
    if (!IsDrawn(context) || context->GetPriority() < fromPriority || context->GetPriority() > toPriority)
      continue;
    if (VisRenderer_cl::s_BetweenContexts)
    {
      // The callback runs without a current node. The scope ends before Render, so the node is
      // back by the time the context is drawn.
      const CurrentScope scope(nullptr);
      VisRenderer_cl::s_BetweenContexts();
    }
    context->Render();
  }
}

// Nodes

std::function<void()> VisRenderer_cl::s_BetweenContexts;

IVRenderContextContainer& VisRenderer_cl::GetContextContainer()
{
  return GetRenderer().container;
}

IVRendererNode* VisRenderer_cl::GetRendererNode(int slot)
{
  return GetRenderer().nodes[slot];
}

void VisRenderer_cl::SetRendererNode(int slot, IVRendererNode* node)
{
  // These references keep both nodes alive during the callbacks, whose data holds plain pointers.
  // The slot already contains the new node when the event is raised. The slot number is not
  // checked and must be from 0 to kNodeSlots - 1.
  const VSmartPtr<IVRendererNode> newNode = node;
  const VSmartPtr<IVRendererNode> oldNode = std::exchange(GetRenderer().nodes[slot], newNode);
  if (oldNode == newNode)
    return;
  VRendererNodeData data(&Vision::Callbacks.OnRendererNodeChanged, node, oldNode, slot);
  Vision::Callbacks.OnRendererNodeChanged.TriggerCallbacks(&data);
}

IVRendererNode* VisRenderer_cl::GetCurrentNode()
{
  return GetRenderer().currentNode;
}

void VisRenderer_cl::RenderContextsOfNoNode()
{
  const CurrentScope scope(nullptr);
  SendSceneValues();
  GetContextContainer().PerformVisibility();
  GetContextContainer().RenderContexts();
}

void VisRenderer_cl::RenderNodes()
{
  // The local reference keeps the node alive if its slot is cleared or refilled while it is drawn.
  for (int slot = 1; slot < kNodeSlots; ++slot)
    if (const VSmartPtr<IVRendererNode> node = GetRendererNode(slot))
      RenderNode(*node);
}

void VisRenderer_cl::RenderNode(IVRendererNode& node)
{
  const CurrentScope scope(&node);
  SendSceneValues();
  VRendererNodeData data(&Vision::Callbacks.OnRendererNodeSwitching, &node);
  Vision::Callbacks.OnRendererNodeSwitching.TriggerCallbacks(&data);
  node.GetContextContainer().PerformVisibility();
  node.GetContextContainer().RenderContexts();
}

const hkvVec3& VisRenderer_cl::GetGlobalAmbientColor()
{
  return GetRenderer().ambientColor;
}

void VisRenderer_cl::SetGlobalAmbientColor(const hkvVec3& color)
{
  GetRenderer().ambientColor = color;
}

VisRenderer_cl::Sorting VisRenderer_cl::s_StaticGeometrySorting = Sorting::None;
VisRenderer_cl::Sorting VisRenderer_cl::s_EntitySorting = Sorting::None;
