/*
 * Turns text files into a list of console macros and runs the one that the player picks. The
 * constructor loads the general file and then the scene's, and registers for the callback at the
 * end of the scene update. Each callback moves the selection, draws the list and looks for a
 * choice, in this order. Execute and the close trigger both end in Close, which undoes what the
 * constructor changed, while the object itself lives on until its owner deletes it.
 */
#include "Game/GUI/Hud/CheatMenu.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/Overlay/DebugDraw.h"
#include "Engine/Render/Overlay/Draw2D.h"
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Engine/Render/RenderContext.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MenuNavigator.h"
#include "Game/World/VaelGame.h"

namespace
{
// Pixels
constexpr float kCheatRowWidth = 300.0f;
constexpr float kCheatRowHeight = 30.0f;
constexpr float kCheatTitleHeight = 25.0f;
constexpr float kCheatMargin = 10.0f;
constexpr float kCheatTextIndent = 20.0f;
constexpr float kCheatTextSize = 12.0f;  // largest size at which the hint fits the panel

void DrawCheatFrame(const VRectanglef& box, VColorRef color)
{
  DebugDraw2D::Line(box.min.x, box.min.y, box.max.x, box.min.y, color);
  DebugDraw2D::Line(box.max.x, box.min.y, box.max.x, box.max.y, color);
  DebugDraw2D::Line(box.max.x, box.max.y, box.min.x, box.max.y, color);
  DebugDraw2D::Line(box.min.x, box.max.y, box.min.x, box.min.y, color);
}

// Returns a positive value for up.
float ReadCheatDirection()
{
  if (VInput::IsKeyDown(kKey_Up))
    return 1.0f;
  if (VInput::IsKeyDown(kKey_Down))
    return -1.0f;
  // The menu axis counts down as positive, hence the changed sign. The analogue stick is read only
  // if neither the keys nor the axis give a direction.
  const int axis = ReadMenuAxis(kTrigger_MenuY, kTrigger_PadDownHeld, kTrigger_PadUpHeld);
  return axis != 0 ? static_cast<float>(-axis) : GetInputMap()->GetTriggerState(kTrigger_StickY);
}
}

VString ExpandConsoleVariables(const VString& text)
{
  constexpr int kMaxReplacements = 32;  // prevents endless recursion, because a value may refer to its own variable
  constexpr const char* kNameCharacters = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789._";
  std::string expanded(text.View());
  for (int i = 0; i < kMaxReplacements; ++i)
  {
    const size_t start = expanded.find('$');
    if (start == std::string::npos)
      break;
    // The name ends at the first other character or at the end of the text: in "god: $g_god",
    // start is 5 and length is 6. A full stop is a name character, so one directly after a name
    // becomes part of it.
    const size_t length = std::min(expanded.find_first_not_of(kNameCharacters, start + 1), expanded.size()) - start;
    // A "$" without a name ends the expansion, because the search starts from the front again and
    // would find the same sign each time.
    if (length == 1)
      break;
    // The inserted value is searched too, so a variable may refer to another one.
    expanded.replace(start, length, GetConsoleVariableValue(expanded.substr(start + 1, length - 1)).View());
  }
  return expanded;
}

// Life

CheatMenu::CheatMenu() : m_Title("GUI/cheatmenu.txt")
{
  Vision::Callbacks.OnUpdateSceneFinished.RegisterCallback(this);
  if (Avatar* avatar = VaelGame::Get()->m_Avatar)
    avatar->ReturnToIdle();
  m_RaisedMessageLimit = VisMessage_cl::GetMaxLines() < 1;
  if (m_RaisedMessageLimit)
  {
    m_SavedMessageLimit = VisMessage_cl::GetMaxLines();
    VisMessage_cl::SetMaxLines(1);
  }
  m_Panel = new VisScreenMask_cl(VVideoDevice::HasWindow() ? "0,0,0,255.col" : nullptr);
  m_Panel->SetColor({0, 0, 0});

  // The general entries come first and so get the lower number keys. The scene's file adds to them
  // and changes the title only if it has any lines.
  LoadFile(m_Title);
  const VString sceneFile =
      FormatString("GUI/cheatmenu_%s.txt", SplitPathAtSeparator(VaelGame::Get()->m_SceneName).AsChar());
  if (LoadFile(sceneFile))
    m_Title = sceneFile;
}

CheatMenu::~CheatMenu()
{
  Close();
}

// Doesn't delete the menu, because it may be called from the menu's own callback.
void CheatMenu::Close()
{
  // Makes a second call do nothing, as when the destructor runs after Execute has already closed
  // the menu.
  if (!std::exchange(m_IsOpen, false))
    return;
  Vision::Callbacks.OnUpdateSceneFinished.DeregisterCallback(this);
  m_CameraPause.reset();
  // Restores the limit only if it is still the 1 set by the constructor, so that a value set in
  // the meantime, for example by a command from the menu, survives.
  if (m_RaisedMessageLimit && VisMessage_cl::GetMaxLines() == 1)
    VisMessage_cl::SetMaxLines(m_SavedMessageLimit);
  m_Panel = nullptr;
}

// A line such as "=Heal" starts an entry, and the lines after it are its commands until the next
// "=". Empty lines and lines that start with "#" are skipped. A file of nothing but comments still
// returns true.
bool CheatMenu::LoadFile(const VString& fileName)
{
  std::vector<VString> lines;
  ReadFileLines(fileName.AsChar(), lines);
  CheatMenuEntry entry;
  // Stores the entry read so far and starts an empty one. An entry without a name has no commands
  // either, because the first command would have named it, so nothing is lost by dropping it.
  const auto finishEntry = [&] {
    if (!entry.name.IsEmpty())
      m_Entries.push_back(entry);
    entry = {};
  };
  for (const VString& text : lines)
  {
    std::string_view line = text;
    if (line.starts_with('\r'))
      line.remove_prefix(1);
    if (line.ends_with('\r'))
      line.remove_suffix(1);
    if (line.starts_with('='))
    {
      finishEntry();
      entry.name = line.substr(1);
    }
    else if (!line.empty() && !line.starts_with('#'))
    {
      if (entry.name.IsEmpty())
        entry.name = "unknown";
      entry.commands.emplace_back(line);
    }
  }
  // No "=" follows the last entry, so it must be stored here.
  finishEntry();
  return !lines.empty();
}

// Frame

void CheatMenu::OnHandleCallback(IVisCallbackDataObject_cl* /*data*/)
{
  if (VaelGame::Get()->modalCount > 0)  // a message box is open and gets the keys
    return m_Panel->SetVisible(false);
  if (IsTriggered(kTrigger_CloseCheatMenu))
    return Close();
  Navigate();
  Draw();
  // Must come last: Execute closes the menu and releases the panel that Draw uses.
  if (const int chosen = FindChosenEntry(); chosen >= 0)
    Execute(chosen);
}

void CheatMenu::Navigate()
{
  constexpr float kThreshold = 0.2f;
  constexpr float kRepeatTime = 0.1f;
  // Ignores the input while the timer runs, so a held key moves the selection about ten times a
  // second instead of once a frame.
  const float direction = m_RepeatTimer > 0.0f ? 0.0f : ReadCheatDirection();
  const int previous = m_Selection;
  // The list doesn't wrap. The selection starts at -1, so the first step down reaches entry 0, and
  // up does nothing there.
  if (direction > kThreshold && m_Selection > 0)
    --m_Selection;
  else if (direction < -kThreshold && m_Selection < GetEntryCount() - 1)
    ++m_Selection;
  if (m_Selection != previous)
    m_RepeatTimer = kRepeatTime;
  m_RepeatTimer -= Vision::GetTimer()->GetTimeDifference();
}

int CheatMenu::FindChosenEntry() const
{
  constexpr int kNumberKeyCount = 9;
  hkvVec2 mouse;
  VInput::GetMousePosition(mouse.x, mouse.y);
  const bool isMouseDown = VInput::GetControlValue(CT_MOUSE_LEFT_BUTTON) != 0.0f;
  for (int i = 0; i < GetEntryCount(); ++i)
  {
    const VRectanglef row = GetRow(i);
    const bool isUnderMouse = mouse.x > row.min.x && mouse.x < row.max.x && mouse.y > row.min.y && mouse.y < row.max.y;
    // Relies on consecutive key codes: entry 0 belongs to key 1 and entry 8 to key 9. Later
    // entries have no key. A key or click wins over the selected entry.
    if ((i < kNumberKeyCount && VInput::IsKeyDown(kKey_0 + 1 + i)) || (isMouseDown && isUnderMouse))
      return i;
  }
  const bool isAccepted =
      IsTriggered(kTrigger_ActivateSkill) || IsTriggered(kTrigger_Kill) || IsTriggered(kTrigger_Confirm);
  // Before the first move, m_Selection is -1, which also means that nothing was chosen.
  return isAccepted && m_Selection < GetEntryCount() ? m_Selection : -1;
}

void CheatMenu::Execute(int index)
{
  // The loop refers to m_Entries, so a command must not add entries to this menu or delete it. An
  // index out of range throws an exception in at().
  for (const VString& command : m_Entries.at(static_cast<size_t>(index)).commands)
    ExecuteCommandLine(command.AsChar());
  Close();
}

// Drawing

hkvVec2 CheatMenu::GetOrigin() const
{
  int width = 0;
  int height = 0;
  VisRenderContext_cl::GetMainContext()->GetSize(width, height);
  // The title height counts twice, which leaves 25 pixels above and below the rows and so centres
  // them: five entries give 5 * 30 + 50 = 200.
  const float menuHeight = static_cast<float>(GetEntryCount()) * kCheatRowHeight + 2.0f * kCheatTitleHeight;
  return {static_cast<float>(width / 2) - kCheatRowWidth * 0.5f, static_cast<float>(height / 2) - menuHeight * 0.5f};
}

// Used for drawing and for the mouse test, so that both agree. Row 2 starts 25 + 2 * 30 = 85
// pixels below the origin.
VRectanglef CheatMenu::GetRow(int index) const
{
  return VRectanglef::FromSize(
      GetOrigin() + hkvVec2(0.0f, kCheatTitleHeight + kCheatRowHeight * static_cast<float>(index)),
      {kCheatRowWidth, kCheatRowHeight});
}

void CheatMenu::Draw() const
{
  const VColorRef white = ColorFromFloats(1.0f, 1.0f, 1.0f, 1.0f);
  const VColorRef yellow = ColorFromFloats(1.0f, 1.0f, 0.0f, 1.0f);
  const hkvVec2 origin = GetOrigin();
  const hkvVec2 margin(kCheatMargin, kCheatMargin);
  // Without entries, the row with index -1 ends 25 pixels below the origin, so the frame encloses
  // just the title.
  const VRectanglef frame{origin - margin, GetRow(GetEntryCount() - 1).max + margin};
  m_Panel->SetVisible(true);
  m_Panel->SetPos(frame.min.x, frame.min.y);
  m_Panel->SetTargetSize(frame.GetSize().x, frame.GetSize().y);
  DrawCheatFrame(frame, white);

  const float textX = origin.x + kCheatTextIndent;
  DebugDraw2D::Text(textX, origin.y - 7.0f, FormatString("Cheat menu '%s'", m_Title.AsChar()), white, kCheatTextSize);
  DebugDraw2D::Text(textX, origin.y + 7.0f, "(up/down to select, accept with blue X)", white, kCheatTextSize);
  for (int i = 0; i < GetEntryCount(); ++i)
  {
    const VRectanglef row = GetRow(i);
    const VString name = ExpandConsoleVariables(m_Entries[static_cast<size_t>(i)].name);
    DrawCheatFrame(row, white);
    DebugDraw2D::Text(textX, row.GetCenter().y - 6.0f, FormatString("%i  - %s", i + 1, name.AsChar()), white,
                      kCheatTextSize);
    // One pixel smaller on each side, so that the white frame of the row stays visible.
    if (i == m_Selection)
      DrawCheatFrame({row.min + hkvVec2(1.0f, 1.0f), row.max - hkvVec2(1.0f, 1.0f)}, yellow);
  }
}
