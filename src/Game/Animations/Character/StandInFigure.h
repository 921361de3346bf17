#pragma once

class VMeshData;
class VString;

// Makes a plain wooden figure in place of a character's model file that is missing or damaged, so that the level can
// still be played. False for models of other things.
bool MakeStandInFigure(const VString& modelFile, VMeshData& mesh);
