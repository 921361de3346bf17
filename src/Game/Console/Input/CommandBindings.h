#pragma once

#include "Engine/Media/Input/Input.h"

#include <array>
#include <vector>

// The number of commands to which the player can bind keys and mouse buttons.
inline constexpr int kCommandCount = 24;

int FindCommandIndex(std::string_view commandName);  // kCommandCount if the name is unknown
const char* GetCommandName(int command);

struct ControlBinding
{
  VInputDevice device;
  int control;
  bool operator==(const ControlBinding&) const = default;
};

// The controls of each command. The first one is shown in prompts.
using CommandBindings = std::array<std::vector<ControlBinding>, kCommandCount>;

CommandBindings GetBuiltInBindings();

// Reads bindings from a file in the data directories, if it exists. A line "command=control control ..." replaces that
// command's controls, and an empty list unbinds it. Lines that start with "#" are comments. Unknown names are reported
// with their line and ignored.
void ReadBindings(const char* fileName, CommandBindings& bindings);

// Returns lines for all commands whose bindings differ from those in "from".
VString WriteChangedBindings(const CommandBindings& bindings, const CommandBindings& from);
