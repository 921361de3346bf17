#pragma once

#include <cassert>

// Checks what the caller of a function promises. Only debug and sanitizer builds do so. In the players' build a broken
// promise should do no harm, so functions also cope with the wrong call where they can.
#ifdef VAEL_ASSERTIONS
#define V_ASSERT(condition) assert(condition)
#else
#define V_ASSERT(condition) static_cast<void>(sizeof(!(condition)))
#endif
