#pragma once

#include "Engine/Base/Types/Type.h"
#include "Engine/Base/VString.h"

class Node;
class VisTypedEngineObject_cl;

// Finds the objects of the class T that the properties of a cutscene's node name, relative to that cutscene: "Param1",
// "Child:", keys, IDs and so on. An empty text and "doof" name nothing. With reportErrors, an object of another class
// is mentioned in the debug log.
template <typename T>
struct VaelReference
{
  // The object of engineObjectID. An entity is looked up once a run.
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
