#pragma once

#include "Engine/Media/Input/Input.h"

#include <array>
#include <vector>

// What the player can bind keys and mouse buttons to.
inline constexpr int kCommandCount = 24;

int FindCommandIndex(std::string_view commandName);  // kCommandCount when it is no command
const char* GetCommandName(int command);

struct ControlBinding
{
  VInputDevice device;
  int control;
  bool operator==(const ControlBinding&) const = default;
};

// For each command its controls, the one that texts show first.
using CommandBindings = std::array<std::vector<ControlBinding>, kCommandCount>;

CommandBindings GetBuiltInBindings();

// From a file of the data directories, if it is there. Each line "command=control control ..." replaces that command's
// controls; none behind the "=" leave it unbound. Lines that begin with "#" are notes. What is unknown is reported with
// its place and changes nothing.
void ReadBindings(const char* fileName, CommandBindings& bindings);

// The lines that turn the second bindings into the first.
VString WriteChangedBindings(const CommandBindings& bindings, const CommandBindings& from);
