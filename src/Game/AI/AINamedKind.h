#pragma once

#include "Engine/Base/Error.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"

// Base of the kinds of nodes, actions and conditions that behaviour trees ask for by name. The kinds are global objects
// that register themselves before main. When two kinds have the same name, the last one gets it.
template <typename Kind>
class AINamedKind
{
public:
  AINamedKind(const AINamedKind&) = delete;
  AINamedKind& operator=(const AINamedKind&) = delete;

  static const Kind* Find(std::string_view name)  // null if there is none
  {
    const auto found = GetRegistry().kinds.find(name);
    return found == GetRegistry().kinds.end() ? nullptr : static_cast<const Kind*>(found->second);
  }
  static AIVector<AIString> ListNames()  // sorted
  {
    AIVector<AIString> names;
    for (const auto& [name, kind] : GetRegistry().kinds)
      names.push_back(name);
    return names;
  }
  // Called after main has begun, because earlier warnings would not be logged.
  static void WarnOfTakenNames(const char* sort)
  {
    for (const AIString& name : GetRegistry().takenNames)
      VisError_cl::Warning("There are two %ss named %s; only the last is used", sort, name.c_str());
  }

protected:
  explicit AINamedKind(const char* name)
  {
    if (!GetRegistry().kinds.insert_or_assign(name, this).second)
      GetRegistry().takenNames.push_back(name);
  }
  ~AINamedKind() = default;

private:
  struct Registry
  {
    AIMap<AIString, const AINamedKind*> kinds;
    AIVector<AIString> takenNames;
  };
  static Registry& GetRegistry()
  {
    static Registry s_Registry;
    return s_Registry;
  }
};
