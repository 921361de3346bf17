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
  VString name;                   // may refer to console variables: see ExpandConsoleVariables
  std::vector<VString> commands;  // console command lines
};

// A developer overlay that lists the console macros of "GUI/cheatmenu.txt" and of the scene's own file, and runs the
// chosen one. Owned by the game object, which deletes it once it has closed.
class CheatMenu : public IVisCallbackHandler_cl
{
public:
  CheatMenu();
  ~CheatMenu() override;

  bool LoadFile(const VString& fileName);  // appends its entries; false when it is missing or empty
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;  // the menu's frame
  void Execute(int index);                                          // and close
  bool IsOpen() const { return m_IsOpen; }

  const std::vector<CheatMenuEntry>& GetEntries() const { return m_Entries; }
  const VString& GetTitle() const { return m_Title; }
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
  VString m_Title;  // the name of the last file loaded
  VSmartPtr<VisScreenMask_cl> m_Panel;
  int m_Selection = -1;
  float m_RepeatTimer = 0.0f;  // seconds until the selection may move again
  bool m_RaisedMessageLimit = false;
  int m_SavedMessageLimit = -1;  // of the engine's message list
  bool m_IsOpen = true;
  std::optional<PlayerCameraPause> m_CameraPause{std::in_place};
};

// Replaces each "$name" by the value of that console variable; an unknown name by nothing.
VString ExpandConsoleVariables(const VString& text);
