#include "Game/GUI/Menus/Options/TabbedDialog.h"

#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/MenuHelpers.h"

bool TabbedDialog::Build(TiXmlElement* element, const char* path, bool write)
{
  if (!VDialog::Build(element, path, write))
    return false;
  m_Tabs.marker = &Items().Require("selection");
  m_Tabs.pageMode = true;
  m_Tabs.highlightMode = MenuNavigator::kHighlight_Blink;
  HighlightMenuControl(m_Tabs, Items(), "OptionPanel");
  return true;
}

void TabbedDialog::FadeOut()
{
  VDialog::FadeOut();
  SetPage(nullptr);
}

void TabbedDialog::SetPage(VDialog* page)
{
  if (m_Page)
    m_Page->FadeOutAndDelete();
  m_Page = page;
  m_CurrentTab = m_Tabs.GetCurrentItem();
}

VString TabbedDialog::NavigateTabs()
{
  SetItemVisible(*this, "help_prevnext", !IsMouseActive(*this));
  NavigateMenu(m_Tabs, false, false, true);
  const VSmartPtr<VDlgControlBase> tab = m_Tabs.GetCurrentItem();
  return tab && tab != m_CurrentTab ? tab->GetIDName() : VString();
}
