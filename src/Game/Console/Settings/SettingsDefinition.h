#pragma once

#include "Game/Console/Settings/Settings.h"

// Adds the options that a definition file describes, without their values from other files. What can't be used is left
// out with a warning.
void ReadSettingsDefinition(const char* fileName, Settings::OptionMap& options,
                            const std::function<void(const VString& warning)>& warn);
