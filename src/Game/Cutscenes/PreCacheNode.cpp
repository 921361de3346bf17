/*
 * Loads files ahead of their use and makes nodes wait for them. The constructor registers for the
 * zone callback, which starts the load. AnimationPreCacheNode also requests it in OnStart and
 * begins at once if nothing is pending; otherwise IsFinished polls the load until Begin can run.
 */
#include "Game/Cutscenes/PreCacheNode.h"

#include "Engine/Base/Types/Variables.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/Animations/Sounds/AnimationNames.h"
#include "Game/App/GameModule.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/World/ProgramCallbacks.h"

V_DEFINE_CLASS(PreCacheNode, Node, GameModule);
V_REGISTER_VARIABLES(PreCacheNode, Node_BuildVarList, "Base node component", kNodeListFlags, "Node");

PreCacheNode::PreCacheNode()
{
  g_Callbacks.OnAfterZoneLoaded.RegisterCallback(this);
}

bool PreCacheNode::IsFinished()
{
  return Node::IsFinished() && !IsPreCachePending();
}

void PreCacheNode::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  if (data->m_pSender != &g_Callbacks.OnAfterZoneLoaded)
    return;
  // Deregistered first, so that later zones do not start the load again.
  g_Callbacks.OnAfterZoneLoaded.DeregisterCallback(this);
  if (WantsPreCacheOnZoneLoad())
    StartPreCache();
}

// Nodes that play animations

void AnimationPreCacheNode::OnStart()
{
  if (!StartPreCache())
    Begin();
}

std::vector<VString> AnimationPreCacheNode::GetFileNames()
{
  std::vector<VString> names = GetAnimationNames();
  const auto* character = VaelReference<GrannyEntity>::Get(*this, false);
  for (VString& name : names)
    name = AdaptAnimationName(name, character);
  return names;
}

bool AnimationPreCacheNode::StartPreCache()
{
  return m_Load.Start(*this, GetFileNames());
}

// More than a query: the call that finds the load complete also begins the node. Finish comes
// before Begin so that the next poll finds no started load and does not begin twice.
bool AnimationPreCacheNode::IsPreCachePending()
{
  if (!m_Load.IsStarted())
    return false;
  if (m_Load.IsPending())
    return true;
  m_Load.Finish();
  Begin();
  return false;
}

void AnimationPreCacheNode::GetDependencies(VResourceSnapshot& snapshot)
{
  PreCacheNode::GetDependencies(snapshot);
  for (const VString& name : GetFileNames())
    AddAnimationDependency(*this, name, snapshot);
}
