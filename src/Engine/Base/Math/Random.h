#pragma once

inline constexpr int kEngineRandMax = 32767;

// Returns a random number from 0 to kEngineRandMax. All random numbers of the program come from here. Callable from any
// thread.
int EngineRand();
void SeedEngineRand(unsigned int seed);     // the same seed gives the same sequence
void SetEngineRandSource(int (*source)());  // for tests: replaces the generator; null restores it
