#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"
#include "Engine/Gui/Rectangle.h"
#include "Game/Avatar/Camera/CameraManager.h"

#include <optional>

class VisScreenMask_cl;

struct CheatMenuEntry
{
  VString name;                   // may contain names of console variables; see ExpandConsoleVariables
  std::vector<VString> commands;  // command lines for the console
};

// A menu for developers. It lists the console macros in "GUI/cheatmenu.txt" and in the scene's own file, and executes
// the selected one. VaelGame owns the menu and deletes it after it was closed.
class CheatMenu : public IVisCallbackHandler_cl
{
public:
  CheatMenu();
  ~CheatMenu() override;

  bool LoadFile(const VString& fileName);  // adds the entries of the file; false if the file is missing or empty
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;  // updates the menu once a frame
  void Execute(int index);                                          // also closes the menu
  bool IsOpen() const { return m_IsOpen; }

  const std::vector<CheatMenuEntry>& GetEntries() const { return m_Entries; }
  int GetSelection() const { return m_Selection; }

private:
  void Close();
  void Navigate();
  void Draw() const;
  int FindChosenEntry() const;
  int GetEntryCount() const { return static_cast<int>(m_Entries.size()); }
  hkvVec2 GetOrigin() const;
  VRectanglef GetRow(int index) const;

  std::vector<CheatMenuEntry> m_Entries;
  VString m_Title;  // name of the last file that was loaded
  VSmartPtr<VisScreenMask_cl> m_Panel;
  int m_Selection = -1;
  float m_RepeatTimer = 0.0f;  // seconds until the selection can move again
  bool m_RaisedMessageLimit = false;
  int m_SavedMessageLimit = -1;  // original length of the engine's message list
  bool m_IsOpen = true;
  std::optional<PlayerCameraPause> m_CameraPause{std::in_place};
};

// Replaces each "$name" by the value of the console variable with this name, or by nothing if there is none.
VString ExpandConsoleVariables(const VString& text);
