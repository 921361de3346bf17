#pragma once

#include "Engine/Base/Types/Type.h"
#include "Engine/Base/VString.h"

class Node;
class VisTypedEngineObject_cl;

// Resolves references in the properties of a cutscene node to objects of class T. The references may be relative to the
// cutscene: "Param1", "Child:", keys, IDs and others. An empty text and "doof" refer to nothing. If reportErrors is
// set, an object of another class is reported in the debug log.
template <typename T>
struct VaelReference
{
  // Returns the object of engineObjectID. Entities are only searched once in each run of the node's cutscene.
  static T* Get(Node& node, bool reportErrors = true);
  static T* Resolve(const VString& text, Node& node, bool reportErrors = true);
};

VisTypedEngineObject_cl* GetNodeObject(Node& node, const VType& type, bool reportErrors);
VisTypedEngineObject_cl* ResolveNodeReference(const VString& text, Node& node, const VType& type, bool reportErrors);

template <typename T>
T* VaelReference<T>::Get(Node& node, bool reportErrors)
{
  return static_cast<T*>(GetNodeObject(node, T::s_Type, reportErrors));
}

template <typename T>
T* VaelReference<T>::Resolve(const VString& text, Node& node, bool reportErrors)
{
  return static_cast<T*>(ResolveNodeReference(text, node, T::s_Type, reportErrors));
}
