#pragma once

// Registers "drive_figure" and "drive_act", with which scripts create characters and control them.
void RegisterFigureCommands();
