#pragma once

class VaelConsole;

// exec, alias, unalias, bind, unbind, help, echo, clear and quit.
void RegisterBuiltInCommands(VaelConsole& console);
