#pragma once

// "drive_figure" and "drive_act": scripts put characters into the scene and direct them.
void RegisterFigureCommands();
