/*
 * Connects texts from levels and callers with cutscenes, enemies and node properties. Parameters
 * arrive as key and value pairs or as numbered texts, and are held in maps that the enemy lookup
 * and ApplyNodeParams search by name. ApplyNodeParams copies values from the cutscene's map into
 * its nodes, whereas SetVariable reaches a node or component directly through a name with dots.
 * CollectNodeReferences walks the graph, so that each node can add the entities it needs.
 */
#include "Game/Cutscenes/CutsceneParameters.h"

#include "Engine/Base/Types/Variables.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/Node.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>

CutsceneParameterMap BuildCutsceneParamMap(std::span<const VString, kCutsceneParamCount> params, const VString& pairs)
{
  CutsceneParameterMap map;
  TokenizeString(pairs.AsChar(), map);
  for (int i = 0; i < kCutsceneParamCount; ++i)
  {
    if (!params[static_cast<size_t>(i)].IsEmpty())
      map[FormatString("Param%i", i + 1)] = params[static_cast<size_t>(i)];
  }
  return map;
}

int GetParamNumber(const VString& name)
{
  constexpr std::string_view kStart = "Param";
  const int number = name.BeginsWith(kStart) ? ParseInt(name.View().substr(kStart.size())) : 0;
  // "Param6" exceeds the limit of 5 and gives 0, and a negative number is raised to 0. After
  // testing for more than 0, a caller can therefore use number - 1 as an index.
  return number <= kCutsceneParamCount ? std::max(0, number) : 0;
}

// References

Cutscene* ResolveCutsceneReference(const char* text, Cutscene* relativeTo)
{
  return VCast<Cutscene>(ResolveObjectReference(text, relativeTo));
}

Cutscene* ResolveQualifiedCutsceneReference(const char* text)
{
  return VCast<Cutscene>(ResolveQualifiedObjectReference(text));
}

void ReadCutsceneReference(VSmartPtr<Cutscene>& cutscene)
{
  VString text;
  SaveGameExchangeString(text);
  cutscene = ResolveQualifiedCutsceneReference(text.AsChar());
}

static VisTypedEngineObject_cl* FindChildByKey(const VisObject3D_cl& parent, const VString& key)
{
  for (int i = 0; i < parent.GetNumChildren(); ++i)
  {
    if (parent.GetChild(i)->HasObjectKey(key, true))
      return parent.GetChild(i);
  }
  return nullptr;
}

Enemy* ResolveEnemyReference(const Node& node, const CutsceneParameterMap& parameters)
{
  const auto parameter = parameters.find(node.m_EngineObjectID);
  const VString& text = parameter == parameters.end() ? node.m_EngineObjectID : parameter->second;
  if (text.IsEmpty())
    return nullptr;
  int64_t id = 0;
  VisTypedEngineObject_cl* object = nullptr;
  // A nonzero number is a unique ID. Other texts are keys, which are looked up among the
  // cutscene's direct children first.
  if (ParseInt64(text, id) && id != 0)
    object = VisTypedEngineObject_cl::GetObjectByUniqueID(id);
  else if (const Cutscene* cutscene = node.GetCutscene())
    object = FindChildByKey(*cutscene, text);
  // An ID without an object gives null and isn't tried as a key.
  if (!object && id == 0)
    object = FindObjectsByKey(text);
  return VCast<Enemy>(object);
}

// Parameters of a cutscene

void Cutscene::OnVariableValueChanged(VisVariable_cl* variable, const char* text)
{
  VisBaseEntity_cl::OnVariableValueChanged(variable, text);
  const VString name = variable->GetName();
  if (name == "Params")
  {
    // Without this, keys that the new text lacks could survive from the old one.
    m_ParameterMap.clear();
    TokenizeString(text, m_ParameterMap);
  }
  else if (const int number = GetParamNumber(name); number > 0)
    m_Params[number - 1] = text;
}

void Cutscene::ApplyNodeParams()
{
  for (Node* node : m_Graph.GetNodes())
  {
    CutsceneParameterMap replacements;
    TokenizeString(node->m_NodeParams.AsChar(), replacements);
    for (const auto& [property, parameter] : replacements)
    {
      // With "Length=Param1" in the node and the value "5" for Param1, Length is set to "5". A
      // parameter that isn't in the map sets the property to an empty text.
      const auto value = m_ParameterMap.find(parameter);
      node->SetVariable(property.AsChar(), value == m_ParameterMap.end() ? "" : value->second.AsChar());
    }
  }
  for (int i = 0; i < kCutsceneParamCount; ++i)
  {
    const auto value = m_ParameterMap.find(FormatString("Param%i", i + 1));
    if (value != m_ParameterMap.end())
      m_Params[i] = value->second;
  }
}

void Cutscene::CollectNodeReferences(EntitySet& entities, const CutsceneParameterMap& extraParameters)
{
  if (!m_CapturesEnemies || m_IsCollecting)
    return;
  m_IsCollecting = true;  // prevents an endless recursion if cutscenes start each other in a circle
  CutsceneParameterMap parameters = BuildCutsceneParamMap(m_Params, "");
  // insert doesn't replace existing keys, so a non-empty numbered text wins over m_ParameterMap,
  // which wins over extraParameters.
  parameters.insert(m_ParameterMap.begin(), m_ParameterMap.end());
  parameters.insert(extraParameters.begin(), extraParameters.end());
  for (Node* node : m_Graph.GetNodes())
    node->CollectReferences(entities, parameters);
  m_IsCollecting = false;
}

// Names with dots: "<node>.<property>", "<class>.<property>" or "<anything>.<node id>.<property>"

static VTypedObject* FindPart(const Cutscene& cutscene, const VString& name)
{
  const std::vector<Node*> nodes = cutscene.GetGraph().GetNodes();
  const auto named = std::ranges::find(nodes, name, &Node::m_NodeName);
  if (named != nodes.end())
    return *named;
  // Reached only if no node has this name. The class name may omit its ending: "Door" also finds a
  // component of class DoorNode.
  for (const VString& className : {name, name + "Node"})
  {
    for (IVObjectComponent* component : cutscene.GetComponents())
    {
      if (className == component->GetTypeId()->GetClassName())
        return component;
    }
  }
  return nullptr;
}

bool Cutscene::SetVariable(const char* name, const char* text)
{
  const VString full(name);
  const int firstDot = full.Find(".");
  if (firstDot < 0)
    return VisBaseEntity_cl::SetVariable(name, text);
  const int secondDot = full.Find(".", firstDot + 1);
  // In "Door.Length" the dots are at 4 and -1, so the part is "Door" and the property starts at 5.
  // In "x.12.Length" they are at 1 and 4, so node 12 is searched and "x" is ignored.
  VTypedObject* part = secondDot < 0 ? FindPart(*this, full.Mid(0, firstDot))
                                     : m_Graph.FindNode(ParseInt(full.Mid(firstDot + 1, secondDot - firstDot - 1)));
  const VString property = full.Mid(std::max(firstDot, secondDot) + 1);
  // Without a matching part, the base class gets the whole name, dots included.
  return part ? part->SetVariable(property.AsChar(), text) : VisBaseEntity_cl::SetVariable(name, text);
}
