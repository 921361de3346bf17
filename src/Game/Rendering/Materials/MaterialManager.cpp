/*
 * Keeps the material definitions of all files and the renderer node that shader passes are bound
 * to. The end of start-up loads the files and registers the callbacks that follow the renderer
 * node. When a suitable node is switched to, it is passed to each registered pass; a pass
 * registered later gets it at once.
 */
#include "Game/Rendering/Materials/MaterialManager.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/RendererNode.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Game/Rendering/Materials/MaterialFile.h"
#include "Game/Rendering/Materials/VaelCompiledShaderPass.h"
#include "Game/Rendering/RenderCallbacks.h"

static MaterialManager* g_MaterialManager = nullptr;

MaterialManager::MaterialManager()
{
  g_MaterialManager = this;
}

MaterialManager::~MaterialManager()
{
  g_MaterialManager = nullptr;
}

MaterialManager* MaterialManager::Get()
{
  return g_MaterialManager;
}

// Definitions

void MaterialManager::LoadAll()
{
  constexpr int kLastAddOn = 20;
  m_Definitions.clear();
  LoadFile("materialsvael.xml");
  for (int number = 1; number <= kLastAddOn; ++number)
    if (const VString fileName = FormatString("materialsvael_dlc%i.xml", number);
        Vision::File.Exists(fileName.AsChar()))
      LoadFile(fileName.AsChar());
  // Must come after the files are read, so that the surfaces get shaders from the new definitions.
  // Listeners are told last, when both are done.
  if (IVisShaderProvider_cl* provider = IVisShaderProvider_cl::GetCurrent())
  {
    provider->ResetAllModels(0);
    provider->ResetStaticMeshes(0);
  }
  OnMaterialsReloaded.TriggerCallbacks();
}

void MaterialManager::LoadFile(const char* fileName)
{
  for (const MaterialEntry& entry : ReadMaterialFile(fileName))
  {
    // Indices start at 1: the first definition finds an empty map and gets 0 + 1.
    entry.definition->m_DefinitionIndex = static_cast<int>(m_Definitions.size()) + 1;
    m_Definitions[entry.prefix] = entry.definition;
    for (const VString& synonym : entry.synonyms)
      m_Synonyms[synonym] = entry.prefix;
  }
}

const SurfaceMaterial* MaterialManager::FindDefinition(const VString& prefix) const
{
  const auto definition = m_Definitions.find(prefix);
  return definition == m_Definitions.end() ? nullptr : definition->second.Get();
}

const VString& MaterialManager::ResolveSynonym(const VString& name) const
{
  // One step only: a synonym of a synonym is not followed. The result may refer to the argument,
  // which must therefore outlive it.
  const auto synonym = m_Synonyms.find(name);
  return synonym == m_Synonyms.end() ? name : synonym->second;
}

// Shader passes

void MaterialManager::RegisterShaderPass(VaelCompiledShaderPass& pass)
{
  m_ShaderPasses.insert(&pass);
  if (m_Node)
    pass.BindRendererNode(*m_Node);
}

void MaterialManager::SetNode(IVRendererNode* node)
{
  // A node of another type is ignored, and the passes stay bound to the previous one.
  if (node == m_Node || !VCast<DeferrishlyRendererNode>(node))
    return;
  m_Node = node;
  for (VaelCompiledShaderPass* pass : m_ShaderPasses)
    pass->BindRendererNode(*node);
}

// Any sender without a branch here counts as the end of start-up and loads everything again, so a
// newly registered callback needs its own branch.
void MaterialManager::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  // The cast fits only the two node callbacks, so it waits until the sender is known.
  const auto getNode = [data] { return static_cast<VRendererNodeData*>(data)->m_Node; };
  if (data->m_pSender == &Vision::Callbacks.OnRendererNodeSwitching)
    SetNode(getNode());
  else if (data->m_pSender == &Vision::Callbacks.OnBeforeRendererNodeDeleted)
    m_Node = getNode() == m_Node ? nullptr : m_Node;
  else if (data->m_pSender == &RendererDeInitializedCallback)
    m_Node = nullptr;
  else
    OnStartUpComplete();
}

void MaterialManager::OnStartUpComplete()
{
  LoadAll();
  Vision::Callbacks.OnRendererNodeSwitching.RegisterCallback(this);
  Vision::Callbacks.OnBeforeRendererNodeDeleted.RegisterCallback(this);
  RendererDeInitializedCallback.RegisterCallback(this);
}
