#pragma once

#include "Engine/Base/VString.h"
#include "Game/Console/Texts/TextTable.h"

#include <set>

class VisVariable_cl;

// What the properties of level objects may name besides other objects: texts, animations, sound events, textures,
// other levels, awards and the entries of lists.
class LevelNames
{
public:
  LevelNames();  // reads the data directories

  // Returns what the value should be but is not, such as "text". Null if the property names nothing, or something that
  // is there.
  const char* FindFault(const VisVariable_cl& variable, const VString& value) const;

private:
  TextTable m_Texts;
  std::set<VString> m_Awards;  // for experience
};
