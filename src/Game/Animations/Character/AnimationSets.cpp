/*
 * Holds what is known about the animation sets and loads the clips that characters share. A fixed
 * table gives the traits of each set, and a second table, read from XML, maps a model's file name
 * to the name of its set and a few settings. LoadAnimationSets has to run before
 * FindAnimationSetEntry can find anything, and FreeAnimationSets empties that table again.
 * Preloading is independent of both: it fills the file cache with clips and state machines, and
 * requests the particle effects named by the clips' text events.
 */
#include "Game/Animations/Character/AnimationSets.h"

#include "Engine/Animation/StateMachine/Instance.h"
#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Files/XmlNumbers.h"
#include "Game/Animations/Character/AnimationQueries.h"
#include "Game/Animations/Character/GrannyFileReader.h"
#include "Game/Animations/Files/GrannyFileCache.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <map>

// The sets, in the order of their numbers

static constexpr AnimationSetTraits kAnimationSets[] = {
    {.name = "AUTO"},
    {.name = "Avatar", .isAvatar = true, .hasRunBlend = false},
    {.name = "Enemy"},
    {.name = "Female", .isCivilian = true},
    {.name = "Male", .isCivilian = true},
    {.name = "Ghoul", .canAimWeapon = false, .strafesWhileAiming = false, .onlyWalksAhead = true},
    {.name = "PistolEnemy"},
    {.name = "SniperEnemy"},
    {.name = "M17Heavy", .strafesWhileAiming = false, .onlyWalksAhead = true, .hasRunBlend = false},
    {.name = "KestorMorvik", .onlyWalksAhead = true, .footsteps = "meta"},
    {.name = "Corvane"},
};

// The number is used directly as an index, so the rows of kAnimationSets must keep the order of
// the enumeration. Inserting a row in the middle would shift the traits of all later sets, whose
// numbers are stored in levels.
const AnimationSetTraits& GetAnimationSetTraits(AnimationSet set)
{
  // Static, because the function returns a reference that must outlive the call.
  static constexpr AnimationSetTraits kUnknown;
  // The conversion to an unsigned type turns a negative number into a huge one, so the single
  // comparison below rejects numbers on both sides of the table.
  const auto index = static_cast<size_t>(set);
  return index < std::size(kAnimationSets) ? kAnimationSets[index] : kUnknown;
}

bool FindAnimationSet(std::string_view name, AnimationSet& set)
{
  // Compares the text of the names, not their addresses. "AUTO" is a row like the others, so it is
  // found too and yields AnimationSet::Auto.
  const auto* found = std::ranges::find(kAnimationSets, name, &AnimationSetTraits::name);
  if (found == std::end(kAnimationSets))
    return false;
  // The distance from the start of the table is the number of the set: "Ghoul" is five rows after
  // the first and gives 5.
  set = static_cast<AnimationSet>(found - std::begin(kAnimationSets));
  return true;
}

// The table of models

static constexpr const char* kAnimationSetsFile = "AnimationSets\\AnimationSets.xml";
// Keyed by the model's file name. A map doesn't move its elements when others are added, so
// pointers to entries stay valid until the table is cleared.
static std::map<VString, AnimationSetEntry> g_AnimationSets;

static void AddAnimationSetEntry(const TiXmlElement& element)
{
  const char* model = element.Attribute("model");
  const char* animset = element.Attribute("animset");
  if (!model || !animset)
    return VisError_cl::Warning("LoadAnimationSets: %s(%d): \"char\" needs \"model\" and \"animset\"; it is ignored",
                                kAnimationSetsFile, element.Row());
  // Only the name is set here. The other members keep the defaults from the header, 60 percent and
  // a LOD, unless an attribute replaces them.
  AnimationSetEntry entry{animset};
  if (const char* hasLod = element.Attribute("hasLod"))
    entry.hasLod = hasLod[0] != '0';
  ReadXmlAttribute(element, "headVocalBlendAmount", entry.headVocalBlendAmount);
  // Keeps the percentage in range whatever the file says: 130 becomes 100 and -5 becomes 0.
  entry.headVocalBlendAmount = std::clamp(entry.headVocalBlendAmount, 0.0f, 100.0f);
  // The first element for a model wins, because emplace doesn't replace an existing key. A later
  // duplicate is dropped without a warning.
  g_AnimationSets.emplace(model, entry);
}

void LoadAnimationSets()
{
  // The table itself serves as the mark that loading is done, so a file that yields no entries is
  // read again at the next call. A missing file is accepted silently, whereas one that can't be
  // parsed causes a warning.
  if (!g_AnimationSets.empty() || !Vision::File.Exists(kAnimationSetsFile))
    return;
  TiXmlDocument document;
  if (!LoadXml(document, kAnimationSetsFile) || !document.RootElement())
    return VisError_cl::Warning("LoadAnimationSets: %s(%d): %s; every model gets the avatar's animations",
                                kAnimationSetsFile, document.ErrorRow(), document.ErrorDesc());
  for (const TiXmlElement* element = document.RootElement()->FirstChildElement("char"); element;
       element = element->NextSiblingElement("char"))
    AddAnimationSetEntry(*element);
}

// Invalidates every pointer that FindAnimationSetEntry has returned. The next LoadAnimationSets
// reads the file again.
void FreeAnimationSets()
{
  g_AnimationSets.clear();
}

// The result points into the table, which keeps ownership; don't hold it beyond FreeAnimationSets.
const AnimationSetEntry* FindAnimationSetEntry(const VString& modelFile)
{
  const auto found = g_AnimationSets.find(modelFile);
  return found != g_AnimationSets.end() ? &found->second : nullptr;
}

// Preloading

static constexpr const char* kSharedAnimations[] = {"pla_rangecombat",
                                                    "pla_rangecombat_sneak",
                                                    "pla_rangecombat_confuse",
                                                    "pla_rangecombat_massconfuse",
                                                    "pla_rangecombat_confuse_sneak",
                                                    "pla_rangecombat_massconfuse_sneak",
                                                    "ziv_fear_in",
                                                    "ziv_fear_loop",
                                                    "ziv_fear_out",
                                                    "gho_look_hastily_around",
                                                    "mut_punch_left_01",
                                                    "mut_punch_left_02",
                                                    "mut_punch_right_01",
                                                    "mut_punch_right_02",
                                                    "mut_jump",
                                                    "pla_kill_punch_01",
                                                    "pla_kill_punch_02",
                                                    "pla_last_kill_01",
                                                    "pla_remove_battery_01",
                                                    "foe_remove_battery_01",
                                                    "pla_remove_battery_02",
                                                    "foe_remove_battery_02",
                                                    "pla_silentkill_back_breakarm",
                                                    "foe_silentkill_back_breakarm",
                                                    "pla_silentkill_front_knockout",
                                                    "foe_silentkill_front_knockout",
                                                    "pla_silentkill_front_throw_ground",
                                                    "foe_silentkill_front_throw_ground",
                                                    "pla_silentkill_back_choke_arm_bend",
                                                    "foe_silentkill_back_choke_arm_bend",
                                                    "pla_silentkill_right_pull_ground",
                                                    "foe_silentkill_right_pull_ground",
                                                    "pla_silentkill_back_choke_axle",
                                                    "foe_silentkill_back_choke_axle",
                                                    "pla_silentkill_back_choke_stand",
                                                    "foe_silentkill_back_choke_stand",
                                                    "pla_silentkill_front_salto_kick",
                                                    "foe_silentkill_front_salto_kick",
                                                    "pla_lastkill_front_salto_kick",
                                                    "foe_lastkill_front_salto_kick",
                                                    "pla_lastkill_throw",
                                                    "foe_lastkill_throw",
                                                    "pla_drain_back_in",
                                                    "pla_drain_back_loop",
                                                    "pla_drain_back_out",
                                                    "foe_drain_back_in",
                                                    "foe_drain_back_loop",
                                                    "foe_drain_back_out",
                                                    "pla_drain_front_in",
                                                    "pla_drain_front_loop",
                                                    "pla_drain_front_out",
                                                    "foe_drain_front_in",
                                                    "foe_drain_front_loop",
                                                    "foe_drain_front_out",
                                                    "pla_walk_headset",
                                                    "pla_freeze",
                                                    "pla_teleport_in",
                                                    "pla_teleport_out",
                                                    "pla_jump_over_railing",
                                                    "pla_hit_right",
                                                    "pla_hit_left",
                                                    "pla_duck_idle_01",
                                                    "pla_climb_over_railing",
                                                    "pla_dash_pose",
                                                    "pla_open_door_01",
                                                    "foe_walk_headset",
                                                    "foe_pis_melee",
                                                    "foe_rif_melee",
                                                    "pla_melee"};

// Returns the particle file that an animation event will start, or "".
static VString GetEventParticleEffect(const VString& text)
{
  constexpr std::string_view kEffectCutscene = "cutscene:Effect_Particle";
  constexpr std::string_view kEffectKey = "Effect=";
  const GameConstants& constants = GetGameGlobals()->GetConstants();
  // These two events don't name a file. Their effect comes from the game's constants, so it has to
  // be looked up there to be preloaded.
  if (text == "MutJumpStomp")
    return constants.morvikJumpStomp.particleEffect;
  if (text == "MutBullrushStomp")
    return constants.morvikBullrushStomp.particleEffect;
  // The search starts one character behind the prefix, past the separator. If the text is shorter
  // than that, find simply reports no match, so no length check is needed before it.
  const size_t key = text.View().find(kEffectKey, kEffectCutscene.size() + 1);
  if (!text.BeginsWith(kEffectCutscene) || key == std::string_view::npos)
    return {};
  const std::string_view value = text.View().substr(key + kEffectKey.size());
  // The value ends at the next semicolon or, without one, at the end of the text, because substr
  // accepts npos as a length. "cutscene:Effect_Particle;Effect=a.xml;x" has its key at 25 and its
  // value at 32, which gives "a.xml".
  return value.substr(0, value.find(';'));
}

void PreloadAnimationWithEffects(const char* name)
{
  // Reading the text entries is also what brings the clip into the cache, so this loop does useful
  // work even for a clip without effects.
  for (const TextTrackEntry& entry : GetAnimationTextTrackEntries(name))
  {
    const VString effect = GetEventParticleEffect(entry.text);
    // A "$IK" placeholder is replaced by a file only during the kill.
    if (!effect.IsEmpty() && !effect.BeginsWith("$IK"))
      VaelGame::Get()->PreloadParticleEffect(effect.AsChar());
  }
}

// Keeps the file's bytes and every clip that it names in the cache. Each character parses its own copy.
static void PreloadStateMachine(const char* path)
{
  // The character info is needed only for as long as it takes to find the clips that it refers to.
  GStateCharacterInfo* info = GrannyFileCache::LoadCharacterInfo(nullptr, path, nullptr);
  if (!info)
    return;
  if (Vision::File.Exists("GrannyFiles.csv"))  // without a catalogue no clip can be found
    GStateBindCharacterFileReferences(*info, GrannyFileCache::GetFileInfoFromPath, nullptr);
  // Balances the load above, and has to happen whether or not the references were bound.
  GrannyFileCache::ReleaseCharacterInfo(info);
}

void PreloadSharedAnimations()
{
  // The order matters here. The reader callback is installed before any Granny file is opened,
  // permanent mode is on before the first file enters the cache, and the catalogue is there before
  // clips are looked up by name.
  GrannySetDefaultFileReaderOpenCallback(OpenGrannyFileReader);
  GrannyFileCache::SetPermanentMode(true);
  GrannyFileCache::LoadCatalogue();
  std::ranges::for_each(kSharedAnimations, PreloadAnimationWithEffects);
  for (const char* path :
       {kCharacterMachineFile, kCutsceneCharacterMachineFile, kHeadMachineFile, kSimpleObjectMachineFile})
    PreloadStateMachine(path);
  // Ends the permanent mode, so that files loaded later by levels and characters aren't kept in
  // the same way.
  GrannyFileCache::SetPermanentMode(false);
}
