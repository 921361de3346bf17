#pragma once

#include "Engine/Animation/Transform.h"

#include <cstdint>
#include <utility>
#include <vector>

class GStateInstance;

// What the nodes of an instance play, for saved games: everything on which their next steps depend. Before a record is
// restored, the nodes and clips that were added at run time have to be added again.
class GStatePlaybackRecord
{
public:
  uint32_t layout = 0;  // a hash of the tree's nodes
  std::vector<float> numbers;

  void Exchange(float& number);
  void Exchange(int& number);
  void Exchange(bool& flag);
  template <typename First, typename Second, typename... More>
  void Exchange(First& first, Second& second, More&... more)
  {
    Exchange(first);
    Exchange(second);
    (Exchange(more), ...);
  }

private:
  friend void GStateSavePlayback(GStateInstance& instance, GStatePlaybackRecord& record);
  friend bool GStateRestorePlayback(GStateInstance& instance, GStatePlaybackRecord& record);

  bool m_IsReading = false;
  size_t m_Position = 0;
};

void GStateSavePlayback(GStateInstance& instance, GStatePlaybackRecord& record);
// Returns false, and changes nothing, when the record belongs to another tree.
bool GStateRestorePlayback(GStateInstance& instance, GStatePlaybackRecord& record);
