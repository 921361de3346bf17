#pragma once

#include "Game/GUI/Menus/MenuDialog.h"

class LoadSavePage;

// The frame of the menu for loading and saving: title, page arrows, and buttons for going back and deleting. It
// contains one LoadSavePage at a time.
class LoadSaveMenuDialog : public MenuDialog
{
  V_DECLARE_CLASS

public:
  LoadSaveMenuDialog();
  ~LoadSaveMenuDialog() override;

  bool Build(TiXmlElement* element, const char* path, bool write) override;
  void FadeOut() override;
  void OnClosing() override;

  void ShowPage(bool closeImmediately);  // creates the current page again; the old one closes immediately or fades out

private:
  void OnMenuTick(float seconds) override;
  bool IsDeleteRequested();
  void DeleteSelected();

  VSmartPtr<LoadSavePage> m_Page;  // null if the file is damaged
  int m_CurrentPage = 0;
  int m_PageCount = 0;
};
