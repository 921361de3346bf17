/*
 * Turns the lines of a text file into labels stacked below the bottom of the screen, and moves
 * them up on every tick until the last one is gone. Build creates all labels at once through
 * AddLines and AddLine, which share the running position y by reference, so an included file
 * continues where the outer one stopped. OnMenuTick then handles input and scrolling, and leaves
 * the page at the end or on request.
 */
#include "Engine/Gui/Context.h"
#include "Engine/Gui/Controls/Controls.h"
#include "Engine/Gui/GuiManager.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Input/VaelTriggers.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Menus/MenuDialog.h"
#include "Game/GUI/Modes/MainMenuMode.h"

// Scrolls the lines of "credits.txt" up the screen, and then returns to the main page. In that file, "**text**" is a
// title, "*text*" a heading, and "{id}" a localised text. The line "[loc_credits]" is replaced by the content of
// "loc_credits.txt".
class CreditsDialog : public MenuDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;

private:
  void OnMenuTick(float seconds) override;
  bool AddLines(const char* fileName, float& y);  // false if the file doesn't exist
  void AddLine(const VString& line, float& y);
  bool ScrollLines(float distance);  // false if all lines have left the screen

  VSmartPtr<VItemContainer> m_Lines;
  bool m_IsFast = false;
};

V_DEFINE_CLASS(CreditsDialog, VDialog, GameModule);

namespace
{
constexpr const char* kCreditsFileName = "credits.txt";

class CreditsLineControl : public VTextLabel
{
public:
  CreditsLineControl(const VString& text, VColorRef color, float scale)
  {
    Text().SetFont(VGUIManager::GlobalManager().LoadFont("proportional_standard"));
    Text().SetText(text);
    Text().SetColor(color);
    Text().SetScale(scale);
    Text().SetAlignment(VTextAlignment::Center, VTextAlignment::Center);
  }
};

struct CreditsStyle
{
  std::string_view marker;  // characters at the beginning and end of the line
  VColorRef color;
  float scale;
};

// The order matters, because a line with "**" also begins with "*". The empty marker fits every
// line, so it must be last, and it guarantees that the search in AddLine finds a style.
constexpr CreditsStyle kCreditsStyles[] = {
    {"**", {185, 91, 113}, 1.4f},
    {"*", {255, 255, 255}, 1.2f},
    {"", {255, 255, 255}, 1.0f},
};

// Replaces only the first ID. In "By {id} now", the braces are at 3 and 6, so the ID is the 2
// characters from 4. Text without a complete pair of braces, or with "{}", is returned unchanged.
VString ReplaceFirstTextId(const VString& text)
{
  const int open = text.Find("{");
  const int close = open < 0 ? -1 : text.Find("}", open);
  if (close <= open + 1)
    return text;
  const VString id = text.Mid(open + 1, close - open - 1);
  return text.Mid(0, open) + GetGameGlobals()->GetTexts().GetText(id) + text.Mid(close + 1);
}
}

bool CreditsDialog::Build(TiXmlElement* element, const char* path, bool write)
{
  if (!VDialog::Build(element, path, write))
    return false;
  m_Lines = &Items().Require<VItemContainer>("credits");
  // Positions are relative to the container, so its own offset is subtracted to reach the bottom
  // edge: with a height of 1080 and a container at 200, the first line starts at 880.
  float y = GetContext()->GetClientSize().y - m_Lines->GetAbsPosition().y;
  AddLines(kCreditsFileName, y);
  return true;
}

bool CreditsDialog::AddLines(const char* fileName, float& y)
{
  std::vector<VString> lines;
  if (!ReadFileLines(fileName, lines))
    return false;
  for (const VString& line : lines)
  {
    if (line != "[loc_credits]")
      AddLine(line, y);
    else if (VString(fileName) == kCreditsFileName)  // prevents the localised file from including itself
      AddLines("loc_credits.txt", y);
  }
  return true;
}

void CreditsDialog::AddLine(const VString& line, float& y)
{
  constexpr float kLineHeight = 35.0f;
  const auto fits = [&line](const CreditsStyle& style) { return line.BeginsWith(style.marker); };
  const CreditsStyle& style = *std::ranges::find_if(kCreditsStyles, fits);
  const int markerLength = static_cast<int>(style.marker.size());
  // Removes the marker from both ends: "**Team**" has 8 characters, and the 4 from index 2 remain.
  // The lower limit of 0 covers lines shorter than two markers, such as a single "*". The end is
  // cut without checking that a marker is there.
  const VString text = line.Mid(markerLength, std::max(0, line.GetLength() - 2 * markerLength));

  auto* control = new CreditsLineControl(ReplaceFirstTextId(text), style.color, style.scale);
  m_Lines->Items().Append(control);
  control->SetPosition({0.0f, y});
  control->SetSize({1920.0f, style.scale * kLineHeight});
  // Larger lines get extra space below them. At scale 1.4 the label is 49 units high and the next
  // one follows after about 58; at scale 1 both are 35.
  y += std::sqrt(style.scale) * style.scale * kLineHeight;
}

void CreditsDialog::OnMenuTick(float seconds)
{
  constexpr float kSpeed = 50.0f;  // units per second
  constexpr float kFastSpeed = 250.0f;
  ShowDeviceHints();
  // No labels exist if the credits file is missing or empty, so the page returns at once.
  if (m_Lines->Items().Count() == 0)
  {
    StartMenuMusic();
    return ReturnToFirstMenuPage(nullptr);
  }
  if (IsBackRequested())
  {
    PlayMenuFeedback(kMenuSound_Cancel);
    return ReturnToFirstMenuPage("credits");
  }
  // Each press switches between the two speeds; the button needn't be held.
  if (IsTriggered(kTrigger_Confirm))
  {
    PlayMenuFeedback(kMenuSound_Select);
    m_IsFast = !m_IsFast;
  }
  if (!ScrollLines((m_IsFast ? kFastSpeed : kSpeed) * seconds))
    ReturnToFirstMenuPage("credits");
}

bool CreditsDialog::ScrollLines(float distance)
{
  // Must not be less than the tallest label, which is 1.4 * 35 = 49 units, or the end would come
  // while the last line is still partly visible.
  constexpr float kLargestHeight = 50.0f;
  const float top = -m_Lines->GetAbsPosition().y - kLargestHeight;  // position above the top of the screen
  bool isAnyLeft = false;
  // The loop has no early exit, because every line has to move even when one is already known to
  // be left.
  for (VDlgControlBase* line : m_Lines->Items())
  {
    line->SetPosition(line->GetPosition() - hkvVec2(0.0f, distance));
    isAnyLeft |= line->GetPosition().y > top;
  }
  return isAnyLeft;
}
