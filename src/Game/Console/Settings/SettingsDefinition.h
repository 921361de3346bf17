#pragma once

#include "Game/Console/Settings/Settings.h"

// Adds the options of a definition file, with their defaults. Invalid entries are skipped with a warning.
void ReadSettingsDefinition(const char* fileName, Settings::OptionMap& options,
                            const std::function<void(const VString& warning)>& warn);
