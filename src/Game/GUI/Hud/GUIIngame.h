#pragma once

#include "Engine/Gui/Dialog.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <array>
#include <deque>
#include <map>

class ScreenMaskHandle;
class VSoundObject;
class VisBaseEntity_cl;
class VisScreenMask_cl;

// The heads-up display. Its dialogs are opened in the main GUI context when they are first needed, and stay open.
// VaelGame owns it. Times are real time, without slow motion.
class GUIIngame : public IVisCallbackHandler_cl
{
public:
  static constexpr int kChoiceCount = 6;

  // Life
  GUIIngame();
  ~GUIIngame() override;
  void Update();  // called once a frame in play mode
  void Reset();   // called when a scene is loaded or unloaded
  void SetVisible(bool visible, bool keepBloodPoints = false);
  bool IsVisible() const { return m_IsVisible; }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Messages
  // Notices are shown one after the other; a text that is already queued is ignored.
  void QueueNotice(const VString& textId);
  // Adds a line above the current ones, or shows it after them if there are many. An empty text fades all lines out.
  // Event texts and the experience bar wait while the HUD is hidden.
  void ShowEventText(const VString& text);
  void AddChallengePenalty();             // adds to the time of a challenge, and tells the player
  int ShowSubtitle(const VString& text);  // returns the ID of the subtitle
  void ShowMessageBox(const VString& textId);
  // Must be called in every frame; a null owner removes the hint.
  void ShowDebugHint(const void* owner, const VString& text);
  void HideEventText();  // also hides the experience bar
  // A subtitle waits while a menu stops the world. It would shine through it.
  void PauseSubtitle();
  void ResumeSubtitle();
  void SetHudOffset(float y);  // moves the event text and the experience bar out of the letterbox bars
  VDialog* GetSubtitleDialog() const { return m_SubtitleDialog; }
  int m_SubtitleId = 0;

  // Tutorial
  int ShowTutorialMessage(const VString& textId, const VString& text);  // returns the ID of the message
  void HideTutorialMessage();
  VDialog* GetTutorialDialog() const { return m_TutorialDialog; }
  int m_TutorialMessageId = 0;  // 0 if there is no message

  // Player choice
  // If bit i of the mask is set, entry i can be selected. Returns the index of the entry for the current difficulty, or
  // -1.
  int ShowPlayerChoice(const std::array<VString, kChoiceCount>& textIds, int enableMask);
  std::vector<VRectanglef> GetPlayerChoiceTextBoxes() const;  // zero for entries that can't be selected
  void SetPlayerChoiceSelection(float radians, int index);    // angle clockwise from the top; index -1 selects nothing
  void ClosePlayerChoice();

  // Bars
  void SetProgressBar(float fraction);
  void FadeOutProgressBar();
  void SetXpProgress(float value);

  // Blood points and selected skill
  void UpdateBloodPoints(bool force);  // shows the blood points if they have changed, or in any case if force is set
  void EndForcedBloodPoints();         // hides them again where they are only shown by force
  void ReloadBloodPoints();
  void FadeRefreshSkillIcon();
  void FlickerSkillIcon();
  void FlashBloodPointSlots();  // called if an action needs more blood points than the avatar has

  // Quick slots of the pad's cross; shown while the player selects one
  void ShowSkillSelector(int quickSlot);                            // 1 to 4 for right, down, left and up
  int GetSkillSelectorSlot() const { return m_SkillSelectorSlot; }  // -1 if there is none
  void OnSkillSelectorClosed(const VDialog& dialog);

  void ShowHitDirection(const hkvVec3& attacker);

  // Mission markers, by the name of their goal. VaelGame sets the positions.
  struct MissionMarker
  {
    hkvVec3 position;
    VSmartPtr<IVGUIContext> context;  // null until the marker is shown for the first time
  };
  void SetMissionMarker(const VString& name, const hkvVec3& position);
  void RemoveMissionMarker(const VString& name);
  void ClearMissionMarkers();
  const std::map<VString, MissionMarker>& GetMissionMarkers() const { return m_MissionMarkers; }

  float m_DamageFlash = 0.0f;  // seconds; set by Avatar when he is hit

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
  void PauseRewards();
  void ResumeRewards();
  void HideDamageFeedback();
  void CloseProgressBar();
  void ShowWaitingEventTexts(VDialog& dialog);
  void UpdateEventText(float seconds);
  void UpdateHintPlace(float seconds);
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
  void UpdateDyingSound(float intensity);  // 0 for no sound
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
  float m_SecondsToCount = 0.0f;  // until the guards who are left in a challenge are counted again
  int m_GuardCount = 0;
  std::vector<HitIndicator> m_HitIndicators;
  VSmartPtr<VSoundObject> m_DyingSound;
  VSmartPtr<VisScreenMask_cl> m_DamageMask;
  std::map<VString, MissionMarker> m_MissionMarkers;

  std::vector<DialogRef> m_PausedRewards;  // event texts and experience that the player hasn't seen to the end
  bool m_IsSubtitlePaused = false;
  DialogRef m_EventTextDialog;
  float m_EventTextTimer = 0.0f;
  int m_EventLineCount = 0;
  std::deque<VString> m_WaitingEventTexts;
  DialogRef m_TutorialDialog;
  int m_LastTutorialMessageId = 0;
  float m_SecondsHintInWay = 0.0f;  // for how long the message has covered an opponent
  DialogRef m_SubtitleDialog;
  DialogRef m_NoticeDialog;
  std::deque<VString> m_Notices;  // IDs of the texts; the first one is being shown
  float m_NoticeTimer = 0.0f;
  const void* m_DebugHintOwner = nullptr;
  VSmartPtr<ScreenMaskHandle> m_DebugHintMask;

  DialogRef m_ChoiceDialog;
  VString m_LastLine;  // the last subtitle, which an answer is chosen to
  float m_LastLineTime = 0.0f;
  std::array<VWindowWeakPtr<VDlgControlBase>, kChoiceCount> m_ChoiceControls;
  VTransform2D m_SelectorTransform;
  VString m_IconSkillId;  // ID of the selected skill that is shown; "" for none
  int m_ChosenIndex = -1;

  DialogRef m_ProgressDialog;
  VWindowWeakPtr<VDlgControlBase> m_ProgressBar;
  hkvVec2 m_ProgressBarSize;  // size of the full bar
  DialogRef m_XpDialog;
};

GUIIngame* GetGUIIngame();  // returns VaelGame's HUD; null if there is no game

// Covers the lower part of an area, in proportion to the remaining time. If no time is left, hides the overlay.
void ShowCooldown(VDlgControlBase& overlay, const VDlgControlBase& area, float secondsLeft, float totalSeconds);

void OpenPdaMode(const VString& pageName);

extern bool g_HideBloodMask;         // "gui_hideBloodMask"
extern bool g_NoHitpointRegenSound;  // "gui_noHitpointRegenSound"
void RegisterGUIIngameConsole();
