#pragma once

class VaelConsole;

// Registers exec, alias, unalias, bind, unbind, help, echo, clear and quit.
void RegisterBuiltInCommands(VaelConsole& console);
