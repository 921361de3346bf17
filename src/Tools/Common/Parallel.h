#pragma once

#include <functional>

// Calls the function with 0 to count - 1 on all cores and returns when all calls have ended. May be nested.
void ForEachInParallel(int count, const std::function<void(int index)>& function);
