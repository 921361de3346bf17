#pragma once

#include "Engine/Base/VString.h"

#include <map>

class GrannyEntity;

// The voice of a character model and the sounds of its body.
struct CharacterSoundSet
{
  VString voiceSet;             // names the spoken lines; "" for none
  VString bodySet = "default";  // names the wordless ones: pain, choking, dying
  VString bodyFallSound = "vael/sfx/character/bodyfall_cloth";
  VString bodyFallSoftSound = "vael/sfx/character/bodyfall_cloth_soft";
  bool armoured = false;
};

const CharacterSoundSet* FindCharacterSoundSet(std::string_view modelName);  // without folder and extension; or null
const CharacterSoundSet* FindCharacterSoundSet(const GrannyEntity* entity);  // null for a model that has no voice

// The variant that each quip used last, by the quip's name without "quip_". Kept by the speaker.
using QuipVariants = std::map<VString, int>;

// The text id of the line that the entity says for "quip_...", never the same variant twice in a row. "" when it has no
// such line. The entity may be null.
VString BuildQuipEventName(const GrannyEntity* entity, QuipVariants& lastVariants, const VString& quipName);

// Replaces the "$IK_" placeholders among the values of an animation event by the sounds and particle files that suit
// the entity's body.
void ResolveIkEventNames(const GrannyEntity* entity, std::map<VString, VString>& parameters);
VString ResolveIkEventName(const CharacterSoundSet& victim, const VString& name);  // other names stay as they are
