#pragma once

// The console's "avatar_" switches.
struct AvatarSwitches
{
  bool godMode = false;                // damage never takes him below half of his hit points
  bool regenerateBloodPoints = false;  // one in each frame
  bool showBoneNames = false;
  bool noForceFeedback = false;  // camera shakes leave the pad still
  bool noCameraShake = false;
  bool showAxes = false;
  bool noStun = false;
  bool ledgeShowDebugCapsule = false;  // the overlap tests at ledges draw their capsule
};
extern AvatarSwitches g_AvatarSwitches;
