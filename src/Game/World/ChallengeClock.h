#pragma once

struct CampaignLevel;

// The clock of a challenge strikes while the time for its last trophy runs out. The last stroke takes that trophy.
class ChallengeClock
{
public:
  void Update();  // called in every frame of play; does nothing in levels without strokes

  // Returns how many strokes are left after that time, which includes penalties. Returns 0 for levels without strokes.
  static int CountStrokesLeft(const CampaignLevel* level, float seconds);

  // Moves the clock on, and tells the player by how much and why. The text's "{0}" is the number of seconds.
  static void AddPenalty(const char* causeTextId);

private:
  int m_StrokesLeft = 0;
};
