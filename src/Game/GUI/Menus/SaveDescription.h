#pragma once

#include "Engine/Base/VString.h"

class VDialog;
class VWindowBase;
struct SaveSlotInfo;

// Texts about a saved game, for the list and for the description beside it.

VString GetSlotText(const SaveSlotInfo& save);  // the text ID of its level
void ShowSaveStage(VWindowBase& label, const SaveSlotInfo& save);
VString FormatPlayTime(float seconds, const char* separator);  // hours and minutes
bool IsSaveLoadable(const SaveSlotInfo& save);                 // intact, and its level is installed

// Fills a dialog made from "LoadSaveDescription.xml". Without a record it describes an empty slot.
void DescribeSave(VDialog& description, const SaveSlotInfo* save, int slot, bool isSaving);
