#pragma once

#include "Game/GUI/Controls/MenuNavigator.h"
#include "Game/GUI/Menus/MenuDialog.h"

// Base of the options and the key bindings: a row of tabs (template "OptionPanel") over a page that is a dialog of its
// own. The page fades out and closes with this dialog.
class TabbedDialog : public MenuDialog
{
public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;
  void FadeOut() override;
  void OnClosing() override { FadeOut(); }

protected:
  void SetPage(VDialog* page);  // the old one fades out; the focused tab becomes the current one
  VString NavigateTabs();       // the ID of a tab that the player has turned to, else empty

  MenuNavigator m_Tabs;
  VSmartPtr<VDialog> m_Page;  // null if its file is damaged

private:
  VSmartPtr<VDlgControlBase> m_CurrentTab;
};
