/*
 * Shows the bindings of commands on tabbed pages and starts the capture of a new one.
 * KeyBindingDialog owns the tabs and replaces the page when another tab is chosen. The page lists
 * its commands as rows, and confirming a row opens a HotkeyCaptureDialog, which does the binding
 * and writes the result into the row's value text. Going back is handled by the outer dialog, even
 * though the button for it is on the page.
 */
#include "Engine/Gui/Context.h"
#include "Game/App/GameModule.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/GUI/Controls/Buttons.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/GUI/Menus/Options/HotkeyCaptureDialog.h"
#include "Game/GUI/Menus/Options/OptionRowsDialog.h"
#include "Game/GUI/Menus/Options/TabbedDialog.h"

// A tab of the key bindings. The ID of each row is the name of a command, and "ID_value" shows the command's first
// control.
class KeyBindingPageDialog : public MenuDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;

private:
  void OnMenuTick(float seconds) override;
  void RefreshBindings();
  void HighlightRow(bool isOn);
  void StartCapture(const VString& command);

  MenuNavigator m_Rows;
  // The row that is highlighted now. It is kept apart from the navigator's current item, so that
  // OnMenuTick can notice when the focus has moved.
  VSmartPtr<VDlgControlBase> m_CurrentRow;
};

V_DEFINE_CLASS(KeyBindingPageDialog, VDialog, GameModule);

bool KeyBindingPageDialog::Build(TiXmlElement* element, const char* path, bool write)
{
  if (!VDialog::Build(element, path, write))
    return false;
  // Rows of both templates share one navigator, so the focus moves through them as one list.
  HighlightMenuControl(m_Rows, Items(), "OptionLabel");
  HighlightMenuControl(m_Rows, Items(), "OptionLabelSkillKey");
  m_CurrentRow = m_Rows.GetCurrentItem();
  HighlightRow(true);
  RefreshBindings();
  return true;
}

void KeyBindingPageDialog::RefreshBindings()
{
  for (const VDlgControlBase* row : m_Rows.items)
  {
    const VString& command = row->GetIDName();
    // The row's ID is used as the command name: a row "X" needs a control "X_value" for its text.
    Items().Require(command + "_value").SetTextRaw(GetBindingText(GetInputMap()->GetFirstControl(command)));
  }
}

void KeyBindingPageDialog::HighlightRow(bool isOn)
{
  if (!m_CurrentRow)
    return;
  for (const char* suffix : {"_dash", "_value"})
    SetTextColor(Items().FindItem(m_CurrentRow->GetIDName() + suffix), isOn ? kRowColor_Focused : kRowColor_Dim);
}

void KeyBindingPageDialog::OnMenuTick(float /*seconds*/)
{
  // While a capture waits for input, both back hints are hidden.
  const bool isCapturing = GetContext()->GetModalDialog() != nullptr;
  SetItemVisible(*this, "back_button", !isCapturing && IsMouseActive(*this));
  SetItemVisible(*this, "back", !isCapturing && !IsMouseActive(*this));

  const MenuChoice choice = NavigateMenu(m_Rows, true, false, true);
  if (m_CurrentRow != m_Rows.GetCurrentItem())
  {
    // HighlightRow works on m_CurrentRow, so the old row must be dimmed before the member changes
    // and the new one lit afterwards.
    HighlightRow(false);
    m_CurrentRow = m_Rows.GetCurrentItem();
    HighlightRow(true);
  }
  if (choice.confirmed)
    StartCapture(choice.name);
}

void KeyBindingPageDialog::StartCapture(const VString& command)
{
  // Begin has to follow at once, as the capture doesn't know its command until then. It keeps the
  // value control and updates it on closing, so RefreshBindings isn't needed again.
  if (auto* capture = ShowChildDialog<HotkeyCaptureDialog>("GUI\\Dialogs\\HotkeyCapture.xml"))
    capture->Begin(command, Items().Require(command + "_value"));
}

// The key bindings. New bindings are used and saved immediately, so there is no button to accept them.
class KeyBindingDialog : public TabbedDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;

private:
  void OnMenuTick(float seconds) override;
  void ShowPage(const VString& name);
};

V_DEFINE_CLASS(KeyBindingDialog, VDialog, GameModule);

bool KeyBindingDialog::Build(TiXmlElement* element, const char* path, bool write)
{
  if (!TabbedDialog::Build(element, path, write))
    return false;
  ShowPage("move");
  return true;
}

void KeyBindingDialog::ShowPage(const VString& name)
{
  // The tab's name selects the file: "move" opens KeyBinding_move.xml.
  const VString fileName = FormatString("GUI\\Dialogs\\KeyBinding_%s.xml", name.AsChar());
  SetPage(ShowChildDialog<KeyBindingPageDialog>(fileName.AsChar()));
}

void KeyBindingDialog::OnMenuTick(float /*seconds*/)
{
  // The button is looked up among the page's controls, and there may be no page if its dialog
  // couldn't be shown.
  if (IsTriggered(kTrigger_Back) || (m_Page && TakeButtonClick(m_Page->Items(), "back_button")))
  {
    PlayMenuFeedback(kMenuSound_Cancel);
    ReturnToOptionsDialog("controls");
  }
  else if (const VString tab = NavigateTabs(); !tab.IsEmpty())
  {
    ShowPage(tab);
  }
}
