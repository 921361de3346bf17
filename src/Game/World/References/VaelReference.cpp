/*
 * Turns the reference texts of cutscene nodes into engine objects and returns null for an object
 * of another type than the requested one. Entities found through a node's own ID are kept in the
 * node, so later calls skip the search.
 */
#include "Game/World/References/VaelReference.h"

#include "Engine/Scene/Entity.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/Node.h"
#include "Game/World/References/ObjectReference.h"

static VisTypedEngineObject_cl* CheckType(VisTypedEngineObject_cl* object, const VType& type, const VString& text,
                                          Node& node, bool reportErrors)
{
  if (!object || object->IsOfType(type))
    return object;
  if (reportErrors)
    node.AppendErrorText("", FormatString("Parameter '%s' is not a %s", text.AsChar(), type.GetClassName()));
  return nullptr;
}

VisTypedEngineObject_cl* ResolveNodeReference(const VString& text, Node& node, const VType& type, bool reportErrors)
{
  return CheckType(ResolveObjectReference(text.AsChar(), node.GetCutscene()), type, text, node, reportErrors);
}

VisTypedEngineObject_cl* GetNodeObject(Node& node, const VType& type, bool reportErrors)
{
  // The type is checked again, because this caller may ask for another class than the one that
  // filled the cache.
  if (node.m_CachedObject)
    return CheckType(node.m_CachedObject.Get(), type, node.m_EngineObjectID, node, reportErrors);
  VisTypedEngineObject_cl* object = ResolveNodeReference(node.m_EngineObjectID, node, type, reportErrors);
  if (VCast<VisBaseEntity_cl>(object))
    node.m_CachedObject = object;
  return object;
}
