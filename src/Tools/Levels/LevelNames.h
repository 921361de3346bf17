#pragma once

#include "Engine/Base/VString.h"
#include "Game/Console/Texts/TextTable.h"

#include <set>

class VisVariable_cl;

// The names that properties of level objects may refer to, except for those of other objects: texts, animations, sound
// events, textures, other levels, awards and the entries of lists.
class LevelNames
{
public:
  LevelNames();  // reads the data directories

  // Returns what the value should name but doesn't, such as "text". Returns null if the name exists or the property
  // needs none.
  const char* FindFault(const VisVariable_cl& variable, const VString& value) const;

private:
  TextTable m_Texts;
  std::set<VString> m_Awards;  // awards of experience
};

// Returns whether the sound project has every event whose path the value contains, whatever else it says. A property
// whose name ends in "Prefix" only needs events that begin like that.
bool AreSoundsThere(std::string_view property, std::string_view value);
