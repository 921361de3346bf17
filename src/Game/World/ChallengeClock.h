#pragma once

struct CampaignLevel;

// The clock of a challenge strikes while the time for its last trophy runs out. The last stroke takes that trophy. It
// stops when the last guard falls, and the result follows.
class ChallengeClock
{
public:
  void Update();                 // called in every frame of play
  bool HasStopped() const;       // the time of the level stands still, also while a scene hides this clock
  static bool AreGuardsThere();  // false while the guards of the level are still being loaded

  // Returns how many strokes are left after that time, which includes penalties. Returns 0 for levels without strokes.
  static int CountStrokesLeft(const CampaignLevel* level, float seconds);

  // Moves the clock on, and tells the player by how much and why. The text's "{0}" is the number of seconds.
  static void AddPenalty(const char* causeTextId);

private:
  void Strike();
  void AwaitResult();

  int m_StrokesLeft = 0;
  bool m_IsWon = false;
  float m_SecondsToResult = 0.0f;
};
