/*
 * Stores the message texts passed to an error callback that is registered for the object's
 * lifetime.
 */
#pragma once

#include "Engine/Base/Error.h"

#include <vector>

// Collects the program's errors and warnings while it exists.
class HeardErrors
{
public:
  HeardErrors() : m_Id(VisError_cl::AddCallback([this](VisErrorKind, const VString& text) { m_Texts.push_back(text); }))
  {}
  ~HeardErrors() { VisError_cl::RemoveCallback(m_Id); }
  // The callback captures this, so a copy would hear nothing itself and would remove the same id a
  // second time.
  HeardErrors(const HeardErrors&) = delete;
  HeardErrors& operator=(const HeardErrors&) = delete;

  const std::vector<VString>& GetTexts() const { return m_Texts; }
  void Forget() { m_Texts.clear(); }

private:
  std::vector<VString> m_Texts;
  int m_Id;
};
