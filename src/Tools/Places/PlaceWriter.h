#pragma once

#include <string>

// Makes the files of a zone: meshes in pieces, baked light, reflections, and the objects that show them, which wait in
// the folder for generated objects until MergeZones puts them into the level's own files.
bool MakePlace(const std::string& placeFile, const std::string& dataFolder, const std::string& objectFolder);

// Model files of lamps and of what "models.xml" names, colour tables.
bool MakeSharedFiles(const std::string& placesFolder, const std::string& dataFolder);

// For each "<zone>.zone" and scene file of the level's folder: writes it to the target folder with the generated
// objects and colours added. A zone without a file of its own gets one.
bool MergeZones(const std::string& levelFolder, const std::string& objectFolder, const std::string& targetFolder);
