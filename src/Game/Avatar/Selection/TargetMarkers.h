#pragma once

#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/Entities/Cover/CoverFinder.h"

#include <array>

class Avatar;
class NoticePreview;

// Actions that the player can do at the target, as bits.
enum TargetMarkerFlag : uint32_t
{
  kTarget_Cover = 0x1,  // teleport into this cover
  kTarget_CoverSwitch = 0x2,
  kTarget_Lure = 0x4,
  kTarget_Ledge = 0x8,
  kTarget_Ground = 0x10
};

// The place to which the player would leap, dash or throw a lure, and the particle effects that mark it. Times are in
// seconds, on the clock of SelectionManager.
class TargetMarkers
{
public:
  // The markers exist only while a scene is loaded
  void Load();
  void Release();
  void SetAlpha(float alpha);  // 0 hides them
  bool m_IsEnabled = true;

  // The target
  void SetTarget(uint32_t flags, const CoverCandidate& target, float time);
  void ClearTarget(float time);  // the marker fades out
  void ForgetTarget();
  bool IsLeapShown() const;                                     // a mark of a leap is in the picture, if only faintly
  const CoverCandidate& GetTarget() const { return m_Target; }  // check isValid before using it
  uint32_t GetFlags() const { return m_Flags; }
  bool GetCoverSide() const { return m_CoverSide; }

  // Each frame
  void UpdateLure(bool wouldEnemyReact);
  void Update(Avatar& avatar, NoticePreview& preview, const hkvVec3& behindLedge, float time);
  void BlinkLure() { m_LureBlinkTime = 0.8f; }  // shows that a lure was refused
  bool WouldEnemyReactToLure() const { return m_WouldEnemyReactToLure; }

private:
  enum Kind
  {
    kMarker_Cover,
    kMarker_Position,
    kMarker_SwitchCover,
    kMarker_Ledge,
    kMarker_Eye,
    kMarker_Ear,
    kMarker_LureBeacon,
    kMarker_LureUnheard,
    kMarkerCount
  };
  struct Marker
  {
    VSmartPtr<VisBaseEntity_cl> model;  // the particles start on its surface; null for icons
    VSmartPtr<VisParticleEffect_cl> effect;
  };

  float GetAlpha(float time) const;
  void ShowWhileAiming(Avatar& avatar, NoticePreview& preview, const hkvVec3& behindLedge, float alpha);
  void ShowOtherwise(Avatar& avatar, NoticePreview& preview, float alpha);
  void ShowLure(float alpha);
  void ShowTargetMarker(Kind kind, const hkvVec3& position, const hkvVec3* normal, float alpha);
  void ShowFacingMarker(Kind kind, const hkvVec3& position, float alpha);
  // Shows icons of an ear and an eye above the position.
  void ShowNotice(int notice, const hkvVec3& position, float alpha);
  void Hide(Kind kind);

  std::array<Marker, kMarkerCount> m_Markers;
  uint32_t m_Flags = 0;
  CoverCandidate m_Target;
  bool m_CoverSide = false;
  float m_SinceTime = 0.0f;    // time when the target appeared
  float m_ChangedTime = 0.0f;  // time when the target was last set or cleared
  uint32_t m_LastShownFlags = 0;

  bool m_WouldEnemyReactToLure = false;
  float m_LureBlinkTime = 0.0f;   // seconds until the blinking ends
  float m_LureBlinkPhase = 0.0f;  // seconds until the icon is switched on or off
  bool m_IsLureBlinkVisible = false;
};
