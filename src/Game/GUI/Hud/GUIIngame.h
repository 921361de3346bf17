#pragma once

#include "Engine/Gui/Dialog.h"

#include <array>
#include <deque>
#include <map>

class ScreenMaskHandle;
class VSoundObject;
class VisScreenMask_cl;

// The heads-up display. Its dialogs open in the main GUI context on first need and are then kept. The game object owns
// it. Timers run in real time.
class GUIIngame : public IVisCallbackHandler_cl
{
public:
  static constexpr int kChoiceCount = 6;

  // Life
  GUIIngame();
  ~GUIIngame() override;
  void Update();  // once per frame, by the play mode
  void Reset();   // when a scene is loaded or unloaded
  void SetVisible(bool visible, bool keepBloodPoints = false);
  bool IsVisible() const { return m_IsVisible; }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Messages
  void QueueNotice(const VString& textId);  // shown one at a time; an id that is already queued is dropped
  void ShowEventText(const VString& text);  // on top of the lines still shown; an empty text fades them out
  int ShowSubtitle(const VString& text);    // returns the running subtitle id
  void ShowMessageBox(const VString& textId);
  void ShowDebugHint(const void* owner, const VString& text);  // in every frame; a null owner removes it
  void HideEventText();                                        // and the experience bar
  void SetHudOffset(float y);  // moves the event text and the experience bar clear of the letterbox
  VDialog* GetSubtitleDialog() const { return m_SubtitleDialog; }
  int m_SubtitleId = 0;

  // Tutorial
  int ShowTutorialMessage(const VString& textId, const VString& text);  // returns the running message id
  void HideTutorialMessage();
  VDialog* GetTutorialDialog() const { return m_TutorialDialog; }
  int m_TutorialMessageId = 0;  // 0 while no message is pending

  // Player choice
  // Bit i of the mask enables entry i. Returns the entry of the current difficulty, if there is one, else -1.
  int ShowPlayerChoice(const std::array<VString, kChoiceCount>& textIds, int enableMask);
  std::vector<VRectanglef> GetPlayerChoiceTextBoxes() const;  // all zero for an entry that cannot be picked
  void SetPlayerChoiceSelection(float radians, int index);    // clockwise from up; -1 selects nothing
  void ClosePlayerChoice();

  // Bars
  void SetProgressBar(float fraction);
  void FadeOutProgressBar();
  void SetXpProgress(float value);

  // Blood points and the selected skill
  void UpdateBloodPoints(bool force);  // shows the row when it has changed; force also shows a hidden one
  void FadeOutBloodPoints();
  void ReloadBloodPoints();
  void FadeRefreshSkillIcon();
  void FlickerSkillIcon();
  void FlashBloodPointSlots();  // when an action needs more than the avatar has

  // The quick slots of the pad's cross, while the player chooses one
  void ShowSkillSelector(int quickSlot);                            // 1 to 4: right, down, left, up
  int GetSkillSelectorSlot() const { return m_SkillSelectorSlot; }  // -1 for none
  void OnSkillSelectorClosed(const VDialog& dialog);

  void ShowHitDirection(const hkvVec3& attacker);

  // Mission markers, by goal name. The game object writes the positions.
  struct MissionMarker
  {
    hkvVec3 position;
    VSmartPtr<IVGUIContext> context;  // null until the marker is first shown
  };
  void SetMissionMarker(const VString& name, const hkvVec3& position);
  void RemoveMissionMarker(const VString& name);
  void ClearMissionMarkers();
  const std::map<VString, MissionMarker>& GetMissionMarkers() const { return m_MissionMarkers; }

  float m_DamageFlash = 0.0f;  // seconds; set by the avatar when it is hit

private:
  using DialogRef = VWindowWeakPtr<VDialog>;

  struct HitIndicator
  {
    VSmartPtr<ScreenMaskHandle> mask;
    float remainingSeconds;
  };

  static VDialog* OpenOnFirstNeed(DialogRef& dialog, const char* fileName);
  VDialog* OpenBelowLetterbox(DialogRef& dialog, const char* fileName) const;
  void HideElements();
  void HideDamageFeedback();
  void CloseProgressBar();
  void UpdateEventText(float seconds);
  void UpdateNotices(float seconds);

  // GUIIngameGauges.cpp
  void UpdateBloodPointSlot(int slot, int points, int capacity);
  bool IsBloodHidden() const;
  void UpdateSkillIcon();
  void UpdateShadowLeapGauge();
  void UpdateShadowLeapHelp();
  void UpdateDamageOverTimeGauge();

  // GUIIngameDamage.cpp
  void UpdateHitIndicators(float seconds);
  void UpdateDamageMask(float seconds);
  void CreateDamageMask();
  void UpdateDyingSound(float intensity);  // 0 for silence
  void StopDyingSound();

  // GUIIngameMarkers.cpp
  void UpdateMissionMarkers();
  void UpdateChallengePanel();

  bool m_IsVisible = false;
  float m_HudOffset = 0.0f;

  int m_SkillSelectorSlot = -1;
  VSmartPtr<VDialog> m_SkillSelectorDialog;
  DialogRef m_BloodPointsDialog;
  int m_LastBloodPoints = -1;
  int m_LastBloodCapacity = -1;
  DialogRef m_ShadowLeapDialog;
  VSmartPtr<VDialog> m_ShadowLeapHelpDialog;
  DialogRef m_DamageOverTimeDialog;
  VSmartPtr<VDialog> m_ChallengeDialog;
  float m_SecondsToCount = 0.0f;  // until it counts the enemies again
  std::vector<HitIndicator> m_HitIndicators;
  VSmartPtr<VSoundObject> m_DyingSound;
  VSmartPtr<VisScreenMask_cl> m_DamageMask;
  std::map<VString, MissionMarker> m_MissionMarkers;

  DialogRef m_EventTextDialog;
  float m_EventTextTimer = 0.0f;
  DialogRef m_TutorialDialog;
  DialogRef m_SubtitleDialog;
  DialogRef m_NoticeDialog;
  std::deque<VString> m_Notices;  // text ids; the front one is being shown
  float m_NoticeTimer = 0.0f;
  const void* m_DebugHintOwner = nullptr;
  VSmartPtr<ScreenMaskHandle> m_DebugHintMask;

  DialogRef m_ChoiceDialog;
  std::array<VWindowWeakPtr<VDlgControlBase>, kChoiceCount> m_ChoiceControls;
  VTransform2D m_SelectorTransform;
  VString m_IconSkillId;  // of the gift that is shown in hand; "" for none
  int m_ChosenIndex = -1;

  DialogRef m_ProgressDialog;
  VWindowWeakPtr<VDlgControlBase> m_ProgressBar;
  hkvVec2 m_ProgressBarSize;  // when full
  DialogRef m_XpDialog;
};

GUIIngame* GetGUIIngame();  // the game object's; null without one

// Covers the part of an area that corresponds to the time left, from below. Without a time left it hides the overlay.
void ShowCooldown(VDlgControlBase& overlay, const VDlgControlBase& area, float secondsLeft, float totalSeconds);

void OpenPdaMode(const VString& pageName);

extern bool g_HideBloodMask;         // "gui_hideBloodMask"
extern bool g_NoHitpointRegenSound;  // "gui_noHitpointRegenSound"
void RegisterGUIIngameConsole();
