#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"

#include <map>

class Avatar;

// Judges in every frame what the player's camera shows of the avatar, and counts the frames in which it fails him.
class ViewWatch : private IVisCallbackHandler_cl
{
public:
  static ViewWatch& Get();

  void Start(bool tells);  // resets all counts; if tells is set, each failure is printed when it begins
  void Report() const;     // prints the counts as shares of the frames

private:
  enum class Fault
  {
    CoversPicture,   // the avatar hides more than a sixth of the picture; where he is half transparent, half of that
    Faded,           // he is less than half opaque
    Gone,            // no part of him is in the picture
    OutOfPicture,    // his head or his chest is out of the picture, or behind a wall
    OnTheRight,      // he stands on the right of the picture, although he isn't in cover
    FacesWall,       // walls or furniture right before the camera fill more than a third of the picture
    HidesAim,        // he stands before the middle of the picture
    HidesOpponent,   // the avatar hides somebody who fights him nearby
    HiddenTakedown,  // neither his victim's head nor chest can be seen
    InSolid,         // the camera touches something solid, or has passed its surface
    Jump,            // the camera has moved beside the avatar without a cause
    Dart,            // he has moved through a tenth of the picture within a sixtieth of a second
    Flip,            // he has changed from one half of the picture to the other
    Swing            // the view has turned fast although the player doesn't touch it
  };
  struct Kind
  {
    const char* name;
    bool isEvent = false;  // counted by the minute, and not as a share of the frames
  };
  struct Count
  {
    int frames = 0;  // in which it could have happened
    int faults = 0;
  };
  static const std::map<Fault, Kind> kKinds;

  ViewWatch();
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  void JudgeAvatar(const Avatar& avatar);
  void JudgeSide(const Avatar& avatar);
  void JudgeRoom();
  void JudgePlace(const Avatar& avatar, float seconds);
  void JudgeFight(const Avatar& avatar);
  void JudgeTakedown(const Avatar& avatar);
  void JudgeMotion(const Avatar& avatar, float seconds);
  void JudgePlaceInPicture(const Avatar& avatar, float seconds);
  void Note(Fault fault, bool hasFailed);

  bool m_IsOn = false;
  bool m_Tells = false;
  int m_Frames = 0;
  float m_Seconds = 0.0f;
  std::map<Fault, Count> m_Counts;
  std::map<Fault, int> m_FaultyFrames;  // frames in succession

  hkvVec3 m_LastEye = hkvVec3::Unset();     // place of the camera
  hkvVec3 m_LastOffset = hkvVec3::Unset();  // from the avatar to the camera
  hkvVec3 m_LastPlace;                      // of the avatar
  bool m_IsPlaced = false;                  // he was placed elsewhere in the last frame
  hkvVec2 m_LastPlaceInPicture;             // -1 at its right and lower edge .. 1 at the others
  float m_Side = 0.0f;                      // half of the picture in which he is: 1 for the left, -1 for the right
  float m_LastYaw = 0.0f;                   // degrees
  float m_HandRestSeconds = 0.0f;           // time since the player has turned the view
};

void RegisterViewCommands();
