#pragma once

#include "Game/GUI/GameMode.h"

class VDialog;
class VGUIMainContext;
class VTextureObject;

// The main menu. It owns the full-screen frame, which the title screen also uses, and shows one page in front of it.
// When a page is opened, the previous one fades out.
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

  // Creates the menu context and the frame if they don't exist, and returns both.
  void EnsureMenuContext(VSmartPtr<VGUIMainContext>& context, VSmartPtr<VDialog>& frame);
  // The texture stays loaded until the front end is closed; missing files are ignored.
  void PreloadTexture(const char* name);
  void CloseFrontEnd();  // closes the frame and all pages, and releases the textures

  // Pages. The focus name is the ID of the entry or row to focus on the new page; null selects the first one.
  void ShowPage(const char* fileName, const char* focusName);
  void ShowMainPage(const char* focusName);
  void ShowChaptersPage(bool showsChallenges);
  void ShowLoadPage();
  // A focus name means that the player returns from a sub-dialog; the background then stays the same.
  void ShowOptionsPage(const char* focusName);
  void ShowCredits();

  // Functions for the pages
  bool IsReadyForInput() const;  // true when the title picture has faded out
  void StartNewGame();
  const VString& GetFocusName() const { return m_FocusName; }
  bool ShowsChallenges() const { return m_ShowsChallenges; }
  bool m_IsRefreshRequested = false;  // makes the main page update its entries, and is cleared by that page

private:
  void ShowBackground();
  void FadeOutBackground();
  void FadeOutTitlePicture(bool comesFromTitle);
  void ReloadChangedCampaign();

  VString m_FocusName;
  bool m_ShowsChallenges = false;
  VSmartPtr<VGUIMainContext> m_Context;  // kept when the mode is left
  VSmartPtr<VDialog> m_Frame;
  VSmartPtr<VDialog> m_Page;
  VSmartPtr<VDialog> m_Background;  // background of the pages for loading and options
  std::vector<VSmartPtr<VTextureObject>> m_PreloadedTextures;
};

MainMenuMode* GetCurrentMainMenuMode();  // null if another mode is current
void LoadMenuBackgroundTextures(bool withMainMenuBackground, MainMenuMode& mode);
void StartMenuMusic();  // if the music is already playing, it continues
