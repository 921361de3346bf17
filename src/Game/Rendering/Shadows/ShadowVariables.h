#pragma once

#include "Engine/Base/Types/Variables.h"

#include <algorithm>
#include <initializer_list>
#include <string_view>

// Helpers for the variable lists of the shadow components.

// Sets the editor category of variables that are added while this object exists.
class VariableCategory
{
public:
  explicit VariableCategory(const char* name) { VisVariable_cl::s_szActiveCategory = name; }
  ~VariableCategory() { VisVariable_cl::s_szActiveCategory = nullptr; }
  VariableCategory(const VariableCategory&) = delete;
  VariableCategory& operator=(const VariableCategory&) = delete;
};

// Adds one float of an array as a variable.
template <auto Array, size_t Index>
void AddElement(VARIABLE_LIST& list, const char* name, const char* defaultText, const char* helpText)
{
  using Owner = typename VMemberPointer<decltype(Array)>::Owner;
  const VMemberAccess access = [](VTypedObject& object) -> void* {
    return &(static_cast<Owner&>(object).*Array)[Index];
  };
  list.Add(VisVariable_cl::NewVariable(name, helpText, VULPTYPE_FLOAT, access, defaultText, sizeof(float)));
}

inline bool IsOneOf(std::string_view name, std::initializer_list<std::string_view> names)
{
  return std::ranges::find(names, name) != names.end();
}
