#pragma once

#include "Game/GUI/GameMode.h"

class VDialog;
class VGUIMainContext;
class VTextureObject;

// The main menu. It owns the full-screen frame, which it shares with the title screen, and shows one page in front of
// it. Showing a page fades the previous one out.
class MainMenuMode : public GameMode
{
  V_DECLARE_CLASS

public:
  MainMenuMode();
  ~MainMenuMode() override;

  // Game mode
  void ProcessInput() override;
  void Update() override;
  void OnEnter() override;
  void OnLeave(GameMode* next) override;

  // Creates the menu context and opens the frame unless they exist, and hands both to the caller.
  void EnsureMenuContext(VSmartPtr<VGUIMainContext>& context, VSmartPtr<VDialog>& frame);
  void PreloadTexture(const char* name);  // stays loaded until the front end closes; the file may be absent
  void CloseFrontEnd();                   // closes frame and pages and releases the textures

  // Pages. The focus name is the ID of the entry or row that the new page focuses; null for its first.
  void ShowPage(const char* fileName, const char* focusName);
  void ShowMainPage(const char* focusName);
  void ShowChaptersPage(bool showsChallenges);
  void ShowLoadPage();
  void ShowOptionsPage(const char* focusName);  // with a name: back from a sub-dialog, over the same background
  void ShowCredits();

  // For the pages
  bool IsReadyForInput() const;  // the title picture has faded out
  void StartNewGame();
  const VString& GetFocusName() const { return m_FocusName; }
  bool ShowsChallenges() const { return m_ShowsChallenges; }
  bool m_IsRefreshRequested = false;  // asks the main page to re-evaluate its entries; the page clears it

private:
  void ShowBackground();
  void FadeOutBackground();
  void FadeOutTitlePicture(bool comesFromTitle);
  void ReloadChangedCampaign();

  VString m_FocusName;
  bool m_ShowsChallenges = false;
  VSmartPtr<VGUIMainContext> m_Context;  // kept between visits
  VSmartPtr<VDialog> m_Frame;
  VSmartPtr<VDialog> m_Page;
  VSmartPtr<VDialog> m_Background;  // behind the load and options pages
  std::vector<VSmartPtr<VTextureObject>> m_PreloadedTextures;
};

MainMenuMode* GetCurrentMainMenuMode();  // null while another mode is current
void LoadMenuBackgroundTextures(bool withMainMenuBackground, MainMenuMode& mode);
void StartMenuMusic();  // continues without a restart when it already plays
