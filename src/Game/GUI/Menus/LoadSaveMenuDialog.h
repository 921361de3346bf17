#pragma once

#include "Game/GUI/Menus/MenuDialog.h"

class LoadSavePage;

// The frame of the load and save menu: title, page arrows, back and delete. It owns one LoadSavePage at a time.
class LoadSaveMenuDialog : public MenuDialog
{
  V_DECLARE_CLASS

public:
  LoadSaveMenuDialog();
  ~LoadSaveMenuDialog() override;

  bool Build(TiXmlElement* element, const char* path, bool write) override;
  void FadeOut() override;
  void OnClosing() override;

  void ShowPage(bool closeImmediately);  // rebuilds the current page; the old one closes or fades out

private:
  void OnMenuTick(float seconds) override;
  bool IsDeleteRequested();
  void DeleteSelected();

  VSmartPtr<LoadSavePage> m_Page;  // null if its file is damaged
  int m_CurrentPage = 0;
  int m_PageCount = 0;
};
