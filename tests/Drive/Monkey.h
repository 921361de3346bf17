#pragma once

#include <map>
#include <random>

// Produces random but plausible input. It uses one device for a while, taps and holds its controls, and moves mouse and
// sticks in strokes. It has its own random numbers, so that the game's random numbers stay the same.
class Monkey
{
public:
  explicit Monkey(unsigned int seed) : m_Random(seed) {}

  void Act();  // injects the input of one frame
  void ReleaseAll();
  static void UndoQuit();  // returns to the title after "Quit" was selected in a menu

private:
  int PickBelow(int limit) { return static_cast<int>(m_Random() % static_cast<unsigned int>(limit)); }
  float PickSigned() { return static_cast<float>(PickBelow(201) - 100) / 100.0f; }  // -1 to 1
  void ReleaseExpired();
  void PressSomething();
  void MoveMouse();

  std::mt19937 m_Random;
  std::map<int, int> m_FramesLeftByControl;  // remaining frames of the controls that are held
  bool m_UsesPad = false;
  int m_StrokeFramesLeft = 0;
  float m_StrokeX = 0.0f;  // mouse counts a frame
  float m_StrokeY = 0.0f;
};
