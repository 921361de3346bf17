#pragma once

class VMeshData;
class VString;

// Creates a plain wooden figure that replaces a character's missing or damaged model file, so that the level stays
// playable. Returns false if the model is no character.
bool MakeStandInFigure(const VString& modelFile, VMeshData& mesh);
