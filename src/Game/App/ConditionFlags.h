#pragma once

#include "Engine/Base/VString.h"

#include <set>

// Interface of a set of named flags. Names are case-insensitive, and an empty name is never set.
class ConditionFlags
{
public:
  virtual ~ConditionFlags() = default;
  virtual bool IsFlagSet(std::string_view name, bool normalise = true) const = 0;
  virtual void SetFlag(std::string_view name) = 0;
  virtual void ClearFlag(std::string_view name) = 0;
  virtual void ClearAllFlags() = 0;
  virtual VString GetDisplayName() const = 0;

protected:
  virtual void OnFlagChanged(const char* /*event*/, const VString& /*name*/) {}  // event is "Start" or "Delete"
};

// The storage of a flag scope: a sorted set of lower-case names.
class FlagSet
{
public:
  bool Contains(std::string_view name) const;
  bool Add(std::string_view name);     // false if it was already set or the name is empty
  bool Remove(std::string_view name);  // false if it was not set
  void Clear() { m_Names.clear(); }
  const std::set<VString, VLessI>& GetNames() const { return m_Names; }

private:
  std::set<VString, VLessI> m_Names;
};
