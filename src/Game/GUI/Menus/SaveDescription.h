#pragma once

#include "Engine/Base/VString.h"

class VDialog;
class VWindowBase;
struct SaveSlotInfo;

// Texts about saved games, for the list and for the description next to it.

VString GetSlotText(const SaveSlotInfo& save);  // text ID of the level
void ShowSaveStage(VWindowBase& label, const SaveSlotInfo& save);
VString FormatPlayTime(float seconds, const char* separator);  // hours and minutes
bool IsSaveLoadable(const SaveSlotInfo& save);                 // true if the file is intact and its level is installed

// Fills a dialog that was created from "LoadSaveDescription.xml". If save is null, describes an empty slot.
void DescribeSave(VDialog& description, const SaveSlotInfo* save, int slot, bool isSaving);
