#pragma once

#include "Game/GUI/Controls/MenuNavigator.h"
#include "Game/GUI/Menus/MenuDialog.h"

// Base of the options and the key bindings: a row of tabs (template "OptionPanel") above a page, which is a separate
// dialog. The page fades out and closes together with this dialog.
class TabbedDialog : public MenuDialog
{
public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;
  void FadeOut() override;
  void OnClosing() override { FadeOut(); }

protected:
  void SetPage(VDialog* page);  // fades out the old page; the focused tab becomes the current one
  VString NavigateTabs();       // returns the ID of a tab that the player has selected, or ""

  MenuNavigator m_Tabs;
  VSmartPtr<VDialog> m_Page;  // null if the file is damaged

private:
  VSmartPtr<VDlgControlBase> m_CurrentTab;
};
