#pragma once

#include "Engine/Base/VString.h"

#include <map>

// Command lines that run when a key goes down.
class KeyBindings
{
public:
  // Keys by their control names without "CT_KB_", in any letter case. False for an unknown one.
  bool Bind(const char* keyName, const VString& commandLine);  // replaces the key's line; an empty one removes it
  void OnKeyDown(int keyCode) const;

  static inline int s_Hold = 0;  // open capture dialogs and text fields; no line runs while there are any

private:
  std::map<int, VString> m_CommandLines;  // by key code
};
