/*
 * Plugs a software gamepad into SDL for as long as the object lives. The test presses buttons and
 * moves axes through the joystick handle, and SDL reports rumble back through a callback that
 * stores the strength.
 */
#pragma once

#include <SDL.h>

// A virtual pad of SDL with motors. VInput finds it in its next update.
class VirtualPad
{
public:
  VirtualPad()
  {
    SDL_VirtualJoystickDesc description = {};
    description.version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION;
    description.type = SDL_JOYSTICK_TYPE_GAMECONTROLLER;
    description.naxes = SDL_CONTROLLER_AXIS_MAX;
    description.nbuttons = SDL_CONTROLLER_BUTTON_MAX;
    // One bit for each button, and below for each axis: six axes give (1 << 6) - 1 = 63.
    description.button_mask = (1u << SDL_CONTROLLER_BUTTON_MAX) - 1;
    description.axis_mask = (1u << SDL_CONTROLLER_AXIS_MAX) - 1;
    description.name = "Pad";
    description.userdata = this;
    // The callback gets this object back through userdata. It keeps the strength of the first
    // motor and ignores the second.
    description.Rumble = [](void* pad, Uint16 strong, Uint16) {
      static_cast<VirtualPad*>(pad)->m_Strength = strong;
      return 0;
    };
    m_Index = SDL_JoystickAttachVirtualEx(&description);
    m_Joystick = SDL_JoystickOpen(m_Index);
  }
  ~VirtualPad()
  {
    Unplug();
    SDL_JoystickClose(m_Joystick);
  }
  // SDL holds the address of this object, so a copy would not receive the rumble and would detach
  // the same pad again.
  VirtualPad(const VirtualPad&) = delete;
  VirtualPad& operator=(const VirtualPad&) = delete;

  void SetButton(SDL_GameControllerButton button, bool isDown)
  {
    SDL_JoystickSetVirtualButton(m_Joystick, button, isDown);
  }
  void SetAxis(SDL_GameControllerAxis axis, Sint16 value) { SDL_JoystickSetVirtualAxis(m_Joystick, axis, value); }
  void Unplug()
  {
    if (m_Index >= 0)
      SDL_JoystickDetachVirtual(m_Index);
    // Makes a second call do nothing, so the destructor can follow a test that has already
    // unplugged the pad.
    m_Index = -1;
  }
  int GetStrength() const { return m_Strength; }  // strength of the motors

private:
  int m_Index = -1;
  int m_Strength = 0;
  SDL_Joystick* m_Joystick = nullptr;
};
