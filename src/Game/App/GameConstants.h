#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"

#include <array>

// Tuning values from "constants.xml", read once. Missing values keep the defaults below. The XML elements and
// attributes have the members' names. Units are centimetres, seconds and degrees unless noted.
struct GameConstants
{
  void Load();

  struct Camera
  {
    // Depth of field. There are values for normal views, for fast turns of the camera, and for zooming.
    float dof_default_focuspoint = 100.0f;
    float dof_default_focusdepth = 5000.0f;
    float dof_default_focusdepthsecond = 20000.0f;
    float dof_default_blurradius = 4.0f;
    float dof_motion_speedmax_degsec = 90.0f;
    float dof_motion_focuspoint = 0.0f;
    float dof_motion_focusdepth = 0.0f;
    float dof_motion_focusdepthsecond = 5000.0f;
    float dof_motion_blurscale = 1.0f;
    float dof_motion_bluroffsetscale = 0.75f;
    // These values replace those for fast turns while a vision skill is active. -1 keeps a value.
    float dof_skill_nearfocus = -1.0f;
    float dof_skill_focuspoint = -1.0f;
    float dof_skill_focusdepth = -1.0f;
    float dof_skill_focusdepthsecond = -1.0f;
    float dof_skill_speedmax_degsec = -1.0f;
    float dof_skill_blurscale = -1.0f;
    float dof_skill_bluroffsetscale = -1.0f;
    float dof_zoom_depth_factor = 0.5f;
    float dof_zoom_depth_offset = 400.0f;
    float dof_zoom_blurradius = 4.0f;
  } camera;

  struct Footstep
  {
    float historyTimeout = 5.0f;            // lifetime of a footprint
    float suspiciousNoiseRunBoost = 25.0f;  // percent
  } footstep;

  struct Selection
  {
    float highlightFadeInTimeInSeconds = 0.5f;
    float highlightFadeOutTimeInSeconds = 0.25f;
    float iconFadeInTimeInSeconds = 0.5f;
    float iconFadeOutTimeInSeconds = 0.25f;
    float iconDisplayDelayInSeconds = 2.0f;
    int maxOcclusionQueries = 20;
    std::array<float, 4> highlightSelectionColorNear{0.0f, 0.75f, 0.0f, 1.0f};  // red, green, blue, alpha
    std::array<float, 4> highlightSelectionColorFar{0.0f, 0.0f, 0.75f, 1.0f};
    std::array<float, 4> highlightSelectionColorAOE{0.0f, 0.0f, 0.75f, 1.0f};
  } selectionmanager;

  struct ObjectFadeTime
  {
    float enemyShadowBoltFadeOut = 2.0f;
    float weaponFadeOut = 2.0f;
  } objectfadetime;

  struct SecurityCamera
  {
    float apertureAngle = 45.0f;
    float viewDistance = 800.0f;
    float visualizationDistance = 800.0f;
    float pitch = 25.0f;
    float turnSpeed = 20.0f;  // degrees per second
    float turnSpeedTracking = 100000.0f;
    float detectionTime = 2.0f;
    float trajectoryTrackingTime = 3.0f;
    float trackingLostTime = 5.0f;
    VColorRef colorRed{243, 40, 0};
    VColorRef colorYellow{255, 210, 0};
    VColorRef colorGreen{111, 236, 0};
  } securitycamera;

  struct UvLight
  {
    float dps = 5.0f;  // damage per second
    float increase_multiplier = 2.0f;
  } uvlight;

  struct Stomp
  {
    int damageAmount = 1;  // at least 1
    float damageRadius = 0.0f;
    float shakeScreenIntensity = 0.0f;
    float stunDuration = 0.0f;
    VString soundEffect;
    VString particleEffect;
  } morvikJumpStomp, morvikBullrushStomp;

  struct TextureManager
  {
    float TexturePanicModeEnabled = 0.0f;   // on only if it is exactly 1
    float TexturePanicUnloadStart = 20.0f;  // megabytes
    float TexturePanicUnloadEnd = 25.0f;
    float TexturePanicResetAllPanicTextures = 50.0f;
  } textureManager;  // "TextureManager"

  // The attribute "values": minimum, key, ambient and fill factor.
  std::array<float, 4> threedirlighting{0.01f, 8.0f, 12.0f, 1.25f};

  struct Challenge
  {
    int penalty = 10;  // seconds added when somebody sees the player or finds a body
  } challenge;

  struct Dialog
  {
    float upgradeDistance = 1000.0f;  // dialogues beyond this distance are not shown as cinematics
    float upgradeHeight = 250.0f;
    hkvVec3 listenerOffset{0.0f, 0.0f, 150.0f};  // offset of the sound listener from the avatar
  } dialog;
};
