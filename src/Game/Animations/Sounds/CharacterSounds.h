#pragma once

#include "Engine/Base/VString.h"

#include <map>

class GrannyEntity;

// The sets of sounds that a character model uses.
struct CharacterSoundSet
{
  VString voiceSet;             // set of spoken lines; "" for none
  VString bodySet = "default";  // set of wordless sounds: pain, choking, dying
  VString bodyFallSound = "vael/sfx/character/bodyfall_cloth";
  VString bodyFallSoftSound = "vael/sfx/character/bodyfall_cloth_soft";
  bool armoured = false;
};

// Takes the name without folder and extension; null if there is none.
const CharacterSoundSet* FindCharacterSoundSet(std::string_view modelName);
const CharacterSoundSet* FindCharacterSoundSet(const GrannyEntity* entity);  // null if the model has no voice

// The variant that was last used of each quip, indexed by the quip's name without "quip_". The speaker stores it.
using QuipVariants = std::map<VString, int>;

// Returns the text ID of the line that the entity says for "quip_...", or "" if it has no such line. Never returns the
// same variant twice in a row. The entity may be null.
VString BuildQuipEventName(const GrannyEntity* entity, QuipVariants& lastVariants, const VString& quipName);

// Selects the reverb of the room that the avatar stands in. The name of the ground tells it, as in "wood_hall".
void SelectAcousticEnvironment(const VString& ground);

// Replaces "$IK_" placeholders in the values of an animation event by the names of sounds and particle files that fit
// the entity's body.
void ResolveIkEventNames(const GrannyEntity* entity, std::map<VString, VString>& parameters);
VString ResolveIkEventName(const CharacterSoundSet& victim, const VString& name);  // returns other names unchanged
