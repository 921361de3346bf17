/*
 * Keeps the final effects of one node in step with each other. The chain is not stored:
 * GetActiveMembers collects it from the node's components whenever it is needed. When a member
 * joins, leaves or changes its active state, RebuildChain shuts down the members that are running
 * and has the node initialise them again. During that, a derived effect looks up its input and
 * calls CreateTargetContext, where priorities and provided outputs decide whether it draws through
 * the node's output context or its own.
 */
#include "Game/Effects/PostProcess/VaelFinalPostProcessor.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Render/Overlay/DebugDraw.h"
#include "Engine/Render/Textures/Texture.h"
#include "Game/App/GameModule.h"
#include "Game/Rendering/InferredRenderingSystem.h"

#include <algorithm>
#include <utility>

V_DEFINE_ABSTRACT_CLASS(VaelFinalPostProcessor, VPostProcessingBaseComponent, GameModule);
V_REGISTER_VARIABLES(VaelFinalPostProcessor, VaelFinalPostProcessor_BuildVarList, "Vael's Tone Mapper");

// Priority and buffers are set first, because the node reads them when the effect is added.
VaelFinalPostProcessor::VaelFinalPostProcessor(InferredRenderingSystem* node, float priority, int requiredBuffers)
{
  m_Priority = priority;
  m_RequiredBuffers = requiredBuffers;
  if (!node)
    return;
  SetMadeByCode(true);
  node->AddComponent(this);
}

// Nothing to do here: the node holds its effects, so an effect has left the chain before it is destroyed.
VaelFinalPostProcessor::~VaelFinalPostProcessor() = default;

void VaelFinalPostProcessor::VaelFinalPostProcessor_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
}

void VaelFinalPostProcessor::Serialize(VArchive& archive)
{
  uint8_t version = 2;
  archive.Exchange(version, m_IsActive);
  if (archive.IsLoading())
    m_ArchiveVersion = version;
  // Saving uses version 2, so this branch runs only when an older archive is read, which has the
  // node reference at this place. For newer ones, the derived class calls ExchangeNode itself.
  if (version < 2)
    ExchangeNode(archive);
}

// Works in both directions: saving writes the current node, and loading replaces the local
// pointer. The effect is added only if the node that was read isn't its owner already.
void VaelFinalPostProcessor::ExchangeNode(VArchive& archive)
{
  InferredRenderingSystem* node = GetSystem();
  archive.ExchangeReference(node);
  if (node && node != GetOwner())
    node->AddComponent(this);
}

InferredRenderingSystem* VaelFinalPostProcessor::GetSystem() const
{
  return VCast<InferredRenderingSystem>(GetOwner());
}

// Joining and leaving the chain

bool VaelFinalPostProcessor::CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText)
{
  if (!VPostProcessingBaseComponent::CanAttachToObject(object, errorText))
    return false;
  if (VCast<InferredRenderingSystem>(object))
    return true;
  errorText += "Component can only be added to the game's renderer node.";
  return false;
}

void VaelFinalPostProcessor::SetOwner(VisTypedEngineObject_cl* owner)
{
  // The chain is rebuilt twice, because GetOwner names the old node before the call of the base
  // class and the new one after it. Both the members left behind and the new neighbours have to
  // divide their work again.
  if (m_IsActive)
    RebuildChain();
  VPostProcessingBaseComponent::SetOwner(owner);
  if (m_IsActive)
    RebuildChain();
}

void VaelFinalPostProcessor::SetActive(bool active)
{
  if (active == m_IsActive)
    return;
  // The state must change before the chain is rebuilt, because GetActiveMembers asks each member
  // whether it is active.
  VPostProcessingBaseComponent::SetActive(active);
  RebuildChain();
}

void VaelFinalPostProcessor::InitializePostProcessor()
{
  VPostProcessingBaseComponent::InitializePostProcessor();
  // An effect that is already in the chain or inactive stays as it is, so repeated calls do no
  // harm to the flags.
  if (m_IsInChain || !m_IsActive)
    return;
  m_IsInChain = true;
  UpdateIsLast();
}

void VaelFinalPostProcessor::DeInitializePostProcessor()
{
  // Clears the flag before RebuildChain, which shuts down the other members by this same function.
  // With members A and B, A clears its flag and shuts down B; B's own rebuild then finds nobody
  // left in the chain, and the recursion ends.
  if (!std::exchange(m_IsInChain, false))
    return;
  RebuildChain();
  VPostProcessingBaseComponent::DeInitializePostProcessor();
}

void VaelFinalPostProcessor::RebuildChain()
{
  InferredRenderingSystem* node = GetSystem();
  if (!node)
    return;
  const std::vector<VaelFinalPostProcessor*> members = GetActiveMembers();
  // The flag is tested anew for each member, since shutting down one of them has usually taken the
  // later ones out of the chain, too.
  for (VaelFinalPostProcessor* member : members)
    if (member->m_IsInChain)
      member->DeInitializePostProcessor();
  // IsLast depends on the whole set of members, so each of them is updated, not only the one that
  // caused the change.
  for (VaelFinalPostProcessor* member : members)
    member->UpdateIsLast();
  node->MarkPostProcessorsDirty();
}

// Dividing the work

std::vector<VaelFinalPostProcessor*> VaelFinalPostProcessor::GetActiveMembers() const
{
  std::vector<VaelFinalPostProcessor*> members;
  if (!GetOwner())
    return members;
  for (IVObjectComponent* component : GetOwner()->GetComponents())
    if (auto* member = VCast<VaelFinalPostProcessor>(component); member && member->IsActive())
      members.push_back(member);
  return members;
}

std::vector<VaelFinalPostProcessor*> VaelFinalPostProcessor::GetOtherMembers() const
{
  std::vector<VaelFinalPostProcessor*> members = GetActiveMembers();
  std::erase(members, this);
  return members;
}

void VaelFinalPostProcessor::UpdateIsLast()
{
  // Only a higher priority counts. Members with the same highest priority are all last, and so is
  // a member without others.
  m_IsLast = std::ranges::none_of(GetOtherMembers(), [this](auto* other) { return other->m_Priority > m_Priority; });
}

// A later member that writes the full image forces this one into a texture, unless ForceFinal is
// set. An effect with Composite follows the member it blends over. Example: A has FullImage and
// priority 10, B has only Composite and priority 20. A finds no later full image and draws into
// the output, and so B does the same. Without A, B would get false.
bool VaelFinalPostProcessor::RendersToFinalTarget() const
{
  if (Provides(ForceFinal))
    return true;
  for (const VaelFinalPostProcessor* other : GetOtherMembers())
  {
    if (!other->Provides(FullImage))
      continue;
    if (other->m_Priority > m_Priority)
      return false;
    if (Provides(Composite) && other->RendersToFinalTarget())
      return true;
  }
  return Provides(FullImage);
}

int VaelFinalPostProcessor::CollectRequiredInputs() const
{
  int bits = 0;
  for (const VaelFinalPostProcessor* other : GetOtherMembers())
    bits |= other->GetRequiredInputs();
  return bits;
}

VTextureObject* VaelFinalPostProcessor::FindInputProvider(int bits) const
{
  // The order is that of adding, not of priority. The search ends at the first provider, even if
  // its texture is null.
  for (const VaelFinalPostProcessor* other : GetOtherMembers())
    if (other->Provides(bits))
      return other->GetOutputTexture(bits);
  return nullptr;
}

// Contexts

void VaelFinalPostProcessor::CreateTargetContext()
{
  // The effect must have a node here; callers check this beforehand.
  InferredRenderingSystem& node = *GetSystem();
  VisRenderContext_cl& output = *node.GetReferenceContext();
  m_RendersToFinal = RendersToFinalTarget();
  output.GetSize(m_Width, m_Height);
  // Must be set before CreateOwnContext, which uses it as the render target of the new context.
  m_RenderTarget = output.GetRenderTarget(0);

  // The output must not draw anything itself any more.
  output.SetRenderLoop(nullptr);
  output.SetVisibilityCollector(nullptr);

  m_OwnContext = CreateOwnContext(output);
  // The own context is added even if the effect draws through the output, because it carries the
  // render loop that belongs to this effect.
  node.GetContextContainer().AddContext(m_OwnContext);
  SetTargetContext(m_RendersToFinal ? &output : m_OwnContext.Get());
}

VSmartPtr<VisRenderContext_cl> VaelFinalPostProcessor::CreateOwnContext(const VisRenderContext_cl& output)
{
  VSmartPtr<VisRenderContext_cl> context = new VisRenderContext_cl;
  context->SetName("VaelFinalPostProcessor");
  context->SetPriority(m_Priority);
  context->SetRenderFlags(output.GetRenderFlags());
  context->SetRenderTarget(0, m_RenderTarget);
  context->SetDepthStencilTarget(output.GetDepthStencilTarget());
  context->SetCamera(output.GetCamera());
  SyncContextView(*GetSystem(), *context);
  context->SetUserData(this);
  context->SetRenderLoop(new PostProcessRenderLoop_cl(this));
  return context;
}

void VaelFinalPostProcessor::ReleaseTargetContext()
{
  // The effect may have lost its node already; then only the references are dropped. The context
  // leaves the container while m_OwnContext still refers to it.
  if (InferredRenderingSystem* node = GetSystem())
    node->GetContextContainer().RemoveContext(m_OwnContext);
  SetTargetContext(nullptr);
  m_OwnContext = nullptr;
  m_RenderTarget = nullptr;
}

void VaelFinalPostProcessor::SetFOV(float fovX, float fovY)
{
  VPostProcessingBaseComponent::SetFOV(fovX, fovY);
  // The own context exists only between CreateTargetContext and ReleaseTargetContext. Changes made
  // at other times reach just the base class here.
  if (m_OwnContext)
    m_OwnContext->SetFOV(fovX, fovY);
}

void VaelFinalPostProcessor::SetClipPlanes(float nearPlane, float farPlane)
{
  VPostProcessingBaseComponent::SetClipPlanes(nearPlane, farPlane);
  if (m_OwnContext)
    m_OwnContext->SetClipPlanes(nearPlane, farPlane);
}

void VaelFinalPostProcessor::SetCustomProjectionMatrix(const hkvMat4& projection)
{
  VPostProcessingBaseComponent::SetCustomProjectionMatrix(projection);
  if (m_OwnContext)
    m_OwnContext->SetCustomProjection(projection);
}

// Overlays

void VaelFinalPostProcessor::ExecuteDrawDebug()
{
  // Debug drawings would otherwise become part of the cube map.
  if (GetSystem()->DrawsCubeFace())
    return;
  const VPerformanceMarker marker("ExecuteDrawDebug");
  VisRenderLoopHelper_cl::RenderProfiling(2);
  VDebugDraw::DrawInScene();
}

void VaelFinalPostProcessor::ExecuteSceneFinished()
{
  const VPerformanceMarker marker("ExecuteSceneFinished");
  // The flags are those of the current context, so the caller must activate its target context
  // first.
  const int flags = VisRenderContext_cl::GetCurrentContext()->GetRenderFlags();
  if (flags & VisRenderContext_cl::kRender_Profiling)
    VisRenderLoopHelper_cl::RenderProfiling(1);
  // This hook also runs for cube faces, whereas screen masks, GUI and debug texts are left out
  // there. The order of the calls puts the GUI above the masks and the debug drawings on top.
  VisionRenderLoop_cl::TriggerRenderHook(kHook_BeforeScreenMasks);
  if (GetSystem()->DrawsCubeFace())
    return;
  if (flags & VisRenderContext_cl::kRender_ScreenMasks)
    VisRenderLoopHelper_cl::RenderScreenMasks();
  VisionRenderLoop_cl::TriggerRenderHook(kHook_Gui);
  VDebugDraw::DrawOverScene();
}
