#include "Game/Cutscenes/PreCacheNode.h"

#include "Engine/Base/Types/Variables.h"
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
  g_Callbacks.OnAfterZoneLoaded.DeregisterCallback(this);
  if (WantsPreCacheOnZoneLoad())
    StartPreCache();
}
