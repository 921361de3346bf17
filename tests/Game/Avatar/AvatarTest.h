/*
 * Spawns the avatar, attaches the player's camera to the game and turns key names into injected
 * input, which takes effect when frames are run.
 */
#pragma once

#include "Game/Avatar/Avatar.h"
#include "tests/Support/CharacterTest.h"

// Puts an avatar on a floor. The tests control it with keys.
class AvatarTest : public CharacterTest
{
protected:
  AvatarTest()
  {
    m_Scenery.AddFloor();
    m_Avatar = static_cast<Avatar*>(SpawnCharacter<Avatar>({}, kPlayerModel));
    GetGame().AttachPlayerCamera();
    RunFrames(2);
  }

  static void Press(std::initializer_list<const char*> controls, float value = 1.0f)
  {
    for (const char* control : controls)
      VInput::InjectControl(GetControlCode(control), value);
  }
  static void Release(std::initializer_list<const char*> controls) { Press(controls, 0.0f); }
  // The key is held for one frame so that it is noticed, then released for the next tap.
  void ToggleSneaking()
  {
    Press({"CT_KB_LCTRL"});
    RunFrames();
    Release({"CT_KB_LCTRL"});
  }

  Avatar* m_Avatar;
};
