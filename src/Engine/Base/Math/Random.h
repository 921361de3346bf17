#pragma once

inline constexpr int kEngineRandMax = 32767;

// The program's one source of random numbers, 0 to kEngineRandMax, usable from any thread.
int EngineRand();
void SeedEngineRand(unsigned int seed);     // the same seed gives the same sequence
void SetEngineRandSource(int (*source)());  // for tests: gives the numbers from now on; null for the program's own
