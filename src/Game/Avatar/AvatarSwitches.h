#pragma once

// The switches of the console whose names begin with "avatar_".
struct AvatarSwitches
{
  bool godMode = false;                // damage leaves at least half of the hit points
  bool regenerateBloodPoints = false;  // adds one blood point per frame
  bool showBoneNames = false;
  bool noForceFeedback = false;  // no vibration of the gamepad when the camera shakes
  bool noCameraShake = false;
  bool showAxes = false;
  bool noStun = false;
  bool ledgeShowDebugCapsule = false;  // draws the capsules of the overlap tests at ledges
};
extern AvatarSwitches g_AvatarSwitches;
