/*
 * Keeps one console command line for each key and executes it when the key goes down, unless
 * s_Hold blocks it.
 */
#include "Game/Console/KeyBindings.h"

#include "Engine/Media/Input/Input.h"
#include "Game/Console/ConsoleRecord.h"

bool KeyBindings::Bind(const char* keyName, const VString& commandLine)
{
  const int controlCode = GetControlCode("CT_KB_" + VString(keyName).ToUpper());
  if (controlCode == kControl_None)
    return false;
  const int keyCode = controlCode - kControl_KeyboardOffset;
  // An empty command line removes the binding, so OnKeyDown finds nothing for this key.
  if (commandLine.IsEmpty())
    m_CommandLines.erase(keyCode);
  else
    m_CommandLines[keyCode] = commandLine;
  return true;
}

void KeyBindings::OnKeyDown(int keyCode) const
{
  const auto line = m_CommandLines.find(keyCode);
  if (s_Hold == 0 && line != m_CommandLines.end())
    ExecuteCommandLine(line->second.AsChar());
}
