#include "Game/App/GameModule.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Input/VaelTriggers.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Menus/Options/OptionsPageDialog.h"
#include "Game/GUI/Menus/Options/TabbedDialog.h"

// The options. Each tab is an OptionsPageDialog. Its changes must be accepted before another tab opens.
class OptionsDialog : public TabbedDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;

private:
  void OnMenuTick(float seconds) override;
  OptionsPageDialog* GetPage() const { return VCast<OptionsPageDialog>(m_Page.Get()); }
  void ShowPage(const VString& name);
  void SwitchPage(const VString& name);  // an empty name closes the options
  void OnPageLeft();
  void CancelPageSwitch();
  void ReturnToMenu() { ReturnToFirstMenuPage("options"); }

  VString m_PageName;
  VString m_PendingPage;
  bool m_PageSwitchPending = false;
};

V_DEFINE_CLASS(OptionsDialog, VDialog, GameModule);

// If the player returns from a sub-dialog, the argument is the row that has opened it. The page also reads the argument
// and focuses that row.
bool OptionsDialog::Build(TiXmlElement* element, const char* path, bool write)
{
  if (!TabbedDialog::Build(element, path, write))
    return false;
  const VString argument = GetMenuArgument();
  ShowPage(argument.IsEmpty() || argument == "controls" ? "gameplay" : "video");
  return true;
}

void OptionsDialog::OnMenuTick(float /*seconds*/)
{
  if (!m_Page || !m_Page->IsVisible() || m_Page->IsFadingOut())
    return OnPageLeft();
  if (m_PageSwitchPending)
  {
    if (GetPage()->m_Finished)  // the page is still open, so the old video mode was restored
      CancelPageSwitch();
    return;
  }
  if (IsTriggered(kTrigger_Back))
    SwitchPage("");
  else if (const VString tab = NavigateTabs(); !tab.IsEmpty())
    SwitchPage(tab);
}

void OptionsDialog::ShowPage(const VString& name)
{
  m_PageName = name;
  m_Tabs.SelectByName(name);
  SetPage(ShowChildDialog<OptionsPageDialog>(FormatString("GUI\\Dialogs\\Options_%s.xml", name.AsChar()).AsChar()));
}

void OptionsDialog::SwitchPage(const VString& name)
{
  m_PendingPage = name;
  m_PageSwitchPending = true;
  GetPage()->m_PendingSubDialog = "";
  GetPage()->m_Finished = false;
  GetPage()->Accept();
}

void OptionsDialog::OnPageLeft()
{
  m_PageSwitchPending = false;
  if (m_PendingPage.IsEmpty())
    ReturnToMenu();
  else
    ShowPage(std::exchange(m_PendingPage, VString()));
}

void OptionsDialog::CancelPageSwitch()
{
  m_PendingPage = "";
  m_PageSwitchPending = false;
  m_Tabs.SelectByName(m_PageName);
}

// Shows the layout of the pad, which can't be changed.
class OptionsControllerPageDialog : public MenuDialog
{
  V_DECLARE_CLASS

private:
  void OnMenuTick(float /*seconds*/) override
  {
    ShowDeviceHints();
    if (!IsBackRequested())
      return;
    PlayMenuFeedback(kMenuSound_Cancel);
    ReturnToOptionsDialog("controls");
  }
};

V_DEFINE_CLASS(OptionsControllerPageDialog, VDialog, GameModule);
