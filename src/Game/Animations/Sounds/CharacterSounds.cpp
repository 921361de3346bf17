/*
 * Turns the quips and placeholders of animation events into the sounds that suit a character. The
 * file name of the mesh selects a CharacterSoundSet from a fixed table. For a quip, a word from
 * that set completes a text id, and one of the variants in the text table is chosen, avoiding the
 * last one, which the caller's QuipVariants remember. For the hits of a kill, the set supplies the
 * fall sounds and decides between armoured and unarmoured effects. Without a set, quips other than
 * screams give an empty name, and placeholders stay as they are.
 */
#include "Game/Animations/Sounds/CharacterSounds.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Math/Random.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Console/Texts/TextTable.h"

#include <algorithm>

namespace
{
constexpr std::string_view kQuipPrefix = "quip_";

using SoundSetTable = std::map<std::string_view, CharacterSoundSet>;

// The keys are views of string literals, so they remain valid for the whole run. They are compared
// case-sensitively with the mesh name.
SoundSetTable BuildCharacterSoundSets()
{
  const auto armoured = [](const char* voice, const char* body) {
    return CharacterSoundSet{voice, body, "vael/sfx/character/bodyfall_armor", "vael/sfx/character/bodyfall_armor_soft",
                             true};
  };
  const CharacterSoundSet ghoul{"ghoul1", "ghoul", "vael/sfx/character/bodyfall_ghoul",
                                "vael/sfx/character/bodyfall_ghoulsoft"};
  const CharacterSoundSet heavyGhoul{"ghoul1", "hghoul", "vael/sfx/character/bodyfall_hghoul",
                                     "vael/sfx/character/bodyfall_hghoul_soft"};
  return {{"char_clubsecurity01", {"morvsec1"}},
          {"char_clubsecurity02", {"morvsec2"}},
          {"char_jorenhask01", {"jorenhask"}},
          {"char_jorenhask02", {"jorenhask"}},
          {"char_geoforge01", {"gfguard1"}},
          {"char_geoforge02", {"gfguard2"}},
          {"char_dlc1cultist01", {"dlc1cul1"}},
          {"char_dlc1cultist02", {"dlc1cul2"}},
          {"char_dlc1cultist03", {"dlc1cul3"}},
          {"char_dlc1cultist04", {"dlc1cul4"}},
          {"char_ghoul01", ghoul},
          {"char_ghoul02", ghoul},
          {"char_heavyghoul01", heavyGhoul},
          {"char_homeless01", {"gangster1"}},
          {"char_homeless02", {"gangster2"}},
          {"char_homeless03", {"gangster2"}},
          {"char_m17Heavy", armoured("m17h1", "m17h")},
          {"char_m17Light", {"m17l1"}},
          {"char_m17Light02", {"m17l2"}},
          {"char_m17Medium", armoured("m17m1", "m17m")},
          {"char_m17Medium02", armoured("m17m2", "m17m")},
          {"char_museguard01", {"mguard1"}},
          {"char_museguard02", {"mguard2"}},
          {"char_sanctuarysecurity01", {"sancsec1"}},
          {"char_sanctuarysecurity02", {"sancsec2"}},
          {"char_yvra", {"yvra"}},
          {"char_ostro", {"ostro"}},
          {"char_tomtabrin", {"tom"}},
          {"char_lirethfields", {"lireth"}},
          {"char_halvertwins01", {"ansa"}},
          {"char_halvertwins02", {"brita"}},
          {"char_museumdirector", {"corv"}}};
}

int GetRandomIndex(int count)
{
  // The divisor is one more than the largest random value, which keeps the result below the count:
  // with a count of 4, the largest value gives 3.
  return EngineRand() * count / (kEngineRandMax + 1);
}

// Chooses another variant than the last one. The stored value is the count minus the index, so that 0 means that there
// was none yet.
int ChooseVariantIndex(int count, int& stored)
{
  const int previous = count - stored;
  // Draws from one variant fewer and then steps over the previous one. With a count of 3 and a
  // stored 2, the previous index is 1; the draw gives 0 or 1, and 1 becomes 2. A repeated choice
  // needs a count of at least 2, so ChooseQuipLine handles a single variant itself.
  int index = GetRandomIndex(stored == 0 ? count : count - 1);
  if (stored != 0 && index >= previous)
    ++index;
  stored = count - index;
  return index;
}

VString ChooseQuipLine(const GrannyEntity* entity, QuipVariants& lastVariants, const VString& quip,
                       const VString& voice)
{
  // The override replaces whatever word the caller chose, including a body set or "female".
  const VString& word = entity && !entity->GetVoiceOverride().IsEmpty() ? entity->GetVoiceOverride() : voice;
  // The quip "pain" with the word "ghoul" gives "quip_pain_ghoul".
  const VString baseId = FormatString("%s_%s", (VString(kQuipPrefix) + quip).AsChar(), word.AsChar());
  const TextTable& texts = GetGameGlobals()->GetTexts();
  const int count = texts.CountVariants(baseId);
  if (count == 0)
    return "";
  // Variant ids start at 1, the chosen index at 0.
  return texts.MakeVariantId(baseId, count == 1 ? 1 : ChooseVariantIndex(count, lastVariants[quip]) + 1);
}

// The museum's director has no quips of his own, so he repeats lines from his dialogue.
VString ChooseDirectorLine(const VString& quip)
{
  constexpr const char* kLines[] = {"dlg_muse_catacombs_rands_1_corv", "dlg_muse_catacombs_corvane2_1_corv",
                                    "dlg_muse_catacombs_final_2_corv"};
  return quip.BeginsWith("drain") ? "" : kLines[GetRandomIndex(std::size(kLines))];
}

bool IsWordless(const VString& quip)
{
  // These are taken from the body set, so characters with different voices can share them: "m17m1"
  // and "m17m2" both use "m17m". The whole quip must match.
  constexpr std::string_view kCries[] = {"die", "pain", "choke", "drain_start", "drain_loop"};
  return std::ranges::find(kCries, quip.View()) != std::end(kCries);
}
}

const CharacterSoundSet* FindCharacterSoundSet(std::string_view modelName)
{
  // Built on the first call and not changed afterwards, so callers may keep the returned pointers.
  static const SoundSetTable kSets = BuildCharacterSoundSets();
  const auto found = kSets.find(modelName);
  return found != kSets.end() ? &found->second : nullptr;
}

const CharacterSoundSet* FindCharacterSoundSet(const GrannyEntity* entity)
{
  if (!entity || !entity->GetMesh())
    return nullptr;
  return FindCharacterSoundSet(VPathHelper::GetFilenameNoExt(entity->GetMesh()->GetFilename().AsChar()));
}

VString BuildQuipEventName(const GrannyEntity* entity, QuipVariants& lastVariants, const VString& quipName)
{
  if (!quipName.BeginsWith(kQuipPrefix))
    return "";
  const VString quip = quipName.View().substr(kQuipPrefix.size());
  // Handled before the lookup of the set, so a character whose mesh isn't in the table can scream
  // too. Without an entity, the male scream is used.
  if (quip == "scream")
    return ChooseQuipLine(entity, lastVariants, quip,
                          entity && entity->GetAnimationSet() == AnimationSet::Female ? "female" : "male");

  const CharacterSoundSet* set = FindCharacterSoundSet(entity);
  if (!set)
    return "";
  if (set->voiceSet == "corv")
    return ChooseDirectorLine(quip);
  // The variant is remembered under the replacement quip, so both quips together avoid repeating a
  // line.
  if (quip == "guardkilled" && set->voiceSet.BeginsWith("m17"))
    return ChooseQuipLine(entity, lastVariants, "hostile_see_corpse", set->voiceSet);
  return ChooseQuipLine(entity, lastVariants, quip, IsWordless(quip) ? set->bodySet : set->voiceSet);
}

void SelectAcousticEnvironment(const VString& ground)
{
  constexpr const char* kRooms[] = {"_outs", "_room", "_hall", "_corr", "_stai", "_bath"};
  // The first match in the order of the array wins. Ground without a match leaves the current
  // environment as it is.
  const auto room = std::ranges::find_if(kRooms, [&](const char* name) { return ground.Find(name, 1) >= 0; });
  // Skips the underscore: "_hall" selects "hall".
  if (room != std::end(kRooms))
    VSoundManager::GlobalManager().SetEnvironment(*room + 1);
}

VString ResolveIkEventName(const CharacterSoundSet& victim, const VString& name)
{
  constexpr struct
  {
    const char *placeholder, *unarmoured, *armoured;
  } kHits[] = {{"$IK_CONTACT", "particles\\part_bloodsplatter.xml", "particles\\part_helmethit.xml"},
               {"$IK_KNOCKOUT", "vael/sfx/character/silentkill_front_knockout_punch",
                "vael/sfx/character/silentkill_front_knockout_punch_m17"},
               {"$IK_BREAKARM", "vael/sfx/character/silentkill_back_breakarm_hit",
                "vael/sfx/character/silentkill_back_breakarm_m17"},
               {"$IK_SALTOKICK", "vael/sfx/character/lastkill_front_salto_kick",
                "vael/sfx/character/lastkill_front_salto_kick_m17"},
               {"$IK_PUNCH", "vael/sfx/character/pla_kill_punch", "vael/sfx/character/pla_kill_punch_m17"}};

  // The two fall sounds come from the set itself, because they differ by body and not just by
  // armour; a ghoul has its own.
  if (name == "$IK_FALLNORM")
    return victim.bodyFallSound;
  if (name == "$IK_FALLSOFT")
    return victim.bodyFallSoftSound;
  for (const auto& hit : kHits)
    if (name == hit.placeholder)
      return victim.armoured ? hit.armoured : hit.unarmoured;
  // A name that is no placeholder passes through unchanged, so all parameters of an event can be
  // sent through here.
  return name;
}

void ResolveIkEventNames(const GrannyEntity* entity, std::map<VString, VString>& parameters)
{
  const InstantKillManager& kills = GetInstantKillManager();
  // During a kill the victim's body decides, even if the clip that raised the event belongs to
  // another character.
  const CharacterSoundSet* set = FindCharacterSoundSet(kills.IsRunning() ? kills.m_pVictim.Get() : entity);
  if (!set)
    return;
  // Replaces only the values; the keys stay.
  for (auto& [key, value] : parameters)
    value = ResolveIkEventName(*set, value);
}
