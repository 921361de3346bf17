#pragma once

#include "Engine/Base/VString.h"

#include <map>

// Command lines that run when a key goes down.
class KeyBindings
{
public:
  // Keys are given by their control names without "CT_KB_", in any case. Returns false for an unknown key.
  bool Bind(const char* keyName, const VString& commandLine);  // replaces the key's binding; an empty line removes it
  void OnKeyDown(int keyCode) const;

  // Number of open key-capture dialogs and text fields; bindings are suspended while it is not 0.
  static inline int s_Hold = 0;

private:
  std::map<int, VString> m_CommandLines;  // by key code
};
