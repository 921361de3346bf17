#include "Engine/Base/Math/Random.h"

#include <atomic>
#include <cstdint>

// SplitMix64: the shared state is a mere counter, so threads never wait for each other.
static std::atomic<uint64_t> g_RandomCounter{0};
static std::atomic<int (*)()> g_TestSource{nullptr};

void SeedEngineRand(unsigned int seed)
{
  g_RandomCounter = seed;
}

void SetEngineRandSource(int (*source)())
{
  g_TestSource = source;
}

int EngineRand()
{
  if (const auto source = g_TestSource.load(std::memory_order_relaxed))
    return source();
  uint64_t bits = g_RandomCounter.fetch_add(0x9E3779B97F4A7C15u, std::memory_order_relaxed) + 0x9E3779B97F4A7C15u;
  bits = (bits ^ (bits >> 30)) * 0xBF58476D1CE4E5B9u;
  bits = (bits ^ (bits >> 27)) * 0x94D049BB133111EBu;
  return static_cast<int>((bits ^ (bits >> 31)) & kEngineRandMax);
}
