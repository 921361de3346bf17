#pragma once

#include <string>

// Generates a zone's meshes, lightmap and reflections. The objects that show them are written to objectFolder, for
// MergeZones to add to the level's files.
bool MakePlace(const std::string& placeFile, const std::string& dataFolder, const std::string& objectFolder);

// Generates the lamp models, the models of "models.xml", the sky and the grading tables.
bool MakeSharedFiles(const std::string& placesFolder, const std::string& dataFolder);

// Copies each "<zone>.zone" and scene file of the level to the target folder, adding the generated objects and colours.
// A zone without a file gets a new one.
bool MergeZones(const std::string& levelFolder, const std::string& objectFolder, const std::string& targetFolder);
