#pragma once

#include "Engine/Base/VString.h"

#include <map>

// Command lines that are executed when a key is pressed.
class KeyBindings
{
public:
  // Keys are identified by their control names without "CT_KB_", ignoring case. These functions return false for an
  // unknown key.
  bool Bind(const char* keyName, const VString& commandLine);
  void OnKeyDown(int keyCode) const;

  // Number of open key-capture dialogs and text fields. While it is above 0, bindings are ignored.
  static inline int s_Hold = 0;

private:
  std::map<int, VString> m_CommandLines;  // by key code
};
