#pragma once

struct CampaignLevel;

// The clock of a challenge strikes while the time for its last trophy runs out. The last stroke takes that trophy.
class ChallengeClock
{
public:
  void Update();  // called in every frame of play; does nothing in levels without strokes

  // Returns how many strokes are left after that time, which includes penalties. Returns 0 for levels without strokes.
  static int CountStrokesLeft(const CampaignLevel* level, float seconds);

private:
  int m_StrokesLeft = 0;
};
