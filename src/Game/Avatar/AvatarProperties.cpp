/*
 * Publishes the avatar's tuning values, skill switches, experience and blood as named variables,
 * and passes the skill switches through the save stream. Avatar::BuildVariableList hands each
 * member to Add, which takes type and owner from a pointer to the member; AddPermission is a
 * shortcut for the 0/1 switches. The accessor that Add registers goes through GetPart to reach the
 * owning struct inside a given avatar. A value set by name therefore lands directly in that
 * struct, with no setter in between. SkillPermissions::ExchangeState handles the switches alone,
 * in an order of its own.
 */
#include "Engine/Base/Types/Variables.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Rendering/Shadows/ShadowMapComponent.h"
#include "Game/World/Saves/SaveStream.h"

// Hides StartStage alone. The name is compared as text and must match the one given in
// BuildVariableList; a rename there alone would make the variable visible. isHidden is written in
// both cases, so it replaces whatever the caller had set.
void Avatar::GetVariableAttributes(const VisVariable_cl& variable, VVariableAttributes& attributes) const
{
  attributes.isHidden = std::string_view(variable.GetName()) == "StartStage";
}

// A macro, because the list doesn't copy the texts, so they must be literals.
#define SKILL_HELP(what) \
  "Activation status of skill " what ". Set to 0 to forbid its usage even if player has learnt it."

// Finds the struct that owns a member by its type alone, so Add needn't be told where the avatar
// keeps it.
template <typename Part>
static Part& GetPart(Avatar& avatar)
{
  // The branches that don't match are dropped at compile time. With a plain if, every return would
  // have to bind to Part& and the function wouldn't compile. The last branch serves BloodSupply; a
  // further struct needs its own branch before it, or the build stops because m_Blood has the
  // wrong type.
  if constexpr (std::is_same_v<Part, AvatarProperties>)
    return avatar.m_Properties;
  else if constexpr (std::is_same_v<Part, SkillPermissions>)
    return avatar.m_Permissions;
  else if constexpr (std::is_same_v<Part, ExperienceAccount>)
    return avatar.m_Experience;
  else
    return avatar.m_Blood;
}

// Registers one member. From an argument such as &BloodSupply::BloodPoints follow the owner
// BloodSupply and the type int, so a call can't state a type that disagrees with the field. The
// default text repeats the initializer in the struct, and the two must stay equal, or the starting
// value would depend on which of them was applied last. Levels find the value by its name, so a
// rename cuts off those that set the old one.
template <auto Member>
static void Add(VARIABLE_LIST& list, const char* name, const char* defaultText, const char* helpText,
                const char* hints = "")
{
  using Pointer = VMemberPointer<decltype(Member)>;
  using Value = typename Pointer::Type;
  // The lambda captures nothing, because Member is fixed at compile time. It gets the avatar with
  // each call, so one registration serves all avatars. The cast is unchecked and right only for
  // objects that really are avatars.
  const VMemberAccess access = [](VTypedObject& avatar) -> void* {
    return &(GetPart<typename Pointer::Owner>(static_cast<Avatar&>(avatar)).*Member);
  };
  // The size is that of the member itself: for a VString it counts the string object, not the
  // characters of its text.
  list.Add(
      VisVariable_cl::NewVariable(name, helpText, VVariableTypeOf<Value>, access, defaultText, sizeof(Value), hints));
}

// Accepts only int members of SkillPermissions, so a tuning value passed here by mistake doesn't
// compile.
template <int SkillPermissions::*Member>
static void AddPermission(VARIABLE_LIST& list, const char* name, const char* helpText)
{
  // The default of 1 allows the skill, as the initializers in the struct do. The slider is a hint
  // for whoever displays the variable; nothing here forces a value into the range from 0 to 1.
  Add<Member>(list, name, "1", helpText, "Slider(0,1,1)");
}

// Each entry ties a name to a field. A new field needs an entry here before it can be set by name,
// and its default has to be written both here and in the struct.
void Avatar::BuildVariableList(VARIABLE_LIST& list)
{
  // Adds the variables of the base class, which would otherwise be missing from the avatar's list.
  GrannyEntity::BuildVariableList(list);
  Add<&AvatarProperties::StepHeight>(list, "StepHeight", "60", "Step Height");
  // Both blood values live in BloodSupply, so the accessor reaches them through the last branch of
  // GetPart. They are registered independently: the list doesn't compare the current amount with
  // the maximum.
  Add<&BloodSupply::BloodPoints>(list, "BloodPoints", "0", "Current amount of blood points");
  Add<&BloodSupply::BloodPointsMax>(list, "BloodPointsMax", "5", "Max amount of blood points");
  // With the defaults, 10 points per second on a base of 100 make 10 seconds from empty to full,
  // not counting the delay set by HPRegenerationDelay.
  Add<&AvatarProperties::RegenerationSpeed>(list, "RegenerationSpeed", "10", "Regenerate x Hitpoints per Second.");
  Add<&AvatarProperties::HitPointsMaxBase>(list, "HitPointsMaxBase", "100", "Base max hit points.");
  Add<&AvatarProperties::StunRetaliation>(
      list, "StunRetaliation", "100", "Damage divided by this number is the seconds the avatar is stunned after a hit");
  // Every axis of the shake has a speed and a limit. By default only roll, y and z have values
  // other than 0. In 500 ms, 3 cycles per second give 1.5 roll cycles, 2 give one cycle along y,
  // and 5 give 2.5 along z. A change of the duration therefore also changes how many swings fit
  // in.
  Add<&AvatarProperties::ShakeOnDamage_DurationInMs>(list, "ShakeOnDamage_DurationInMs", "500",
                                                     "duration of shake in ms");
  Add<&AvatarProperties::ShakeOnDamage_RollSpeed>(list, "ShakeOnDamage_RollSpeed", "3",
                                                  "roll speed in shakes per secons for shake when receiving damage");
  Add<&AvatarProperties::ShakeOnDamage_RollLimit>(list, "ShakeOnDamage_RollLimit", "11.25",
                                                  "roll limit in degrees for shake when receiving damage");
  Add<&AvatarProperties::ShakeOnDamage_PitchSpeed>(list, "ShakeOnDamage_PitchSpeed", "0",
                                                   "pitch speed in shakes per secons for shake when receiving damage");
  Add<&AvatarProperties::ShakeOnDamage_PitchLimit>(list, "ShakeOnDamage_PitchLimit", "0",
                                                   "pitch limit in degrees for shake when receiving damage");
  Add<&AvatarProperties::ShakeOnDamage_YawSpeed>(list, "ShakeOnDamage_YawSpeed", "0",
                                                 "yaw speed in shakes per secons for shake when receiving damage");
  Add<&AvatarProperties::ShakeOnDamage_YawLimit>(list, "ShakeOnDamage_YawLimit", "0",
                                                 "yaw limit in degrees for shake when receiving damage");
  Add<&AvatarProperties::ShakeOnDamage_XaxisSpeed>(list, "ShakeOnDamage_XaxisSpeed", "0",
                                                   "x axis speed in shakes per secons for shake when receiving damage");
  Add<&AvatarProperties::ShakeOnDamage_XaxisLimit>(list, "ShakeOnDamage_XaxisLimit", "0",
                                                   "x axis limit in units for shake when receiving damage");
  Add<&AvatarProperties::ShakeOnDamage_YaxisSpeed>(list, "ShakeOnDamage_YaxisSpeed", "2",
                                                   "y axis speed in shakes per secons for shake when receiving damage");
  Add<&AvatarProperties::ShakeOnDamage_YaxisLimit>(list, "ShakeOnDamage_YaxisLimit", "10",
                                                   "y axis limit in units for shake when receiving damage");
  Add<&AvatarProperties::ShakeOnDamage_ZaxisSpeed>(list, "ShakeOnDamage_ZaxisSpeed", "5",
                                                   "z axis speed in shakes per secons for shake when receiving damage");
  Add<&AvatarProperties::ShakeOnDamage_ZaxisLimit>(list, "ShakeOnDamage_ZaxisLimit", "15",
                                                   "z axis limit in units for shake when receiving damage");
  // A factor and not an angle, despite the name: 0.29 turns a field of view of 60 degrees into
  // 17.4.
  Add<&AvatarProperties::ZoomFovOverwrite>(list, "ZoomFovOverwrite", "0.29",
                                           "fov modifier the camera gets applied in zoom mode");
  // GetVariableAttributes looks for this exact name in order to hide the entry.
  Add<&AvatarProperties::StartStage>(list, "StartStage", "", "Stage, the avatar starts in");
  // The dragging distances belong together. A drag may begin at up to 200 cm and ends beyond 300,
  // which leaves 100 cm of slack, so that a drag begun at the limit doesn't break off at once.
  // Keep the minimum below the starting distance and that below the maximum.
  Add<&AvatarProperties::DraggingDistanceMin>(
      list, "DraggingDistanceMin", "150",
      "Min distance to dragged enemy. If the actual distance is below this value, "
      "no force will be applied to the dragged enemy but dragging mode will _not_ "
      "be stopped. Also this value will affect the force applied to the body.");
  Add<&AvatarProperties::DraggingDistanceMax>(
      list, "DraggingDistanceMax", "300",
      "Max distance to dragged enemy. If the actual distance exceeds this value, dragging will be stopped. Also this "
      "value will affect the force applied to the body.");
  Add<&AvatarProperties::DraggingDistanceMaxStart>(list, "DraggingDistanceMaxStart", "200",
                                                   "Max distance for enemies to be considered draggable.");
  Add<&AvatarProperties::DraggingAvatarSpeedFactor>(list, "DraggingAvatarSpeedFactor", "0.5",
                                                    "Factor that's multiplied to the avatars speed while dragging.");
  // The two powers belong to the two ends of the distance range: 150 at DraggingDistanceMin and
  // 500 at DraggingDistanceMax, so a body that lags behind is pulled harder.
  Add<&AvatarProperties::DraggingPowerMin>(list, "DraggingPowerMin", "150",
                                           "Power applied to the dragged enemy at min distance");
  Add<&AvatarProperties::DraggingPowerMax>(list, "DraggingPowerMax", "500",
                                           "Power applied to the dragged enemy at max distance");
  Add<&AvatarProperties::CoverSwitchDistanceMin>(
      list, "CoverSwitchDistanceMin", "150",
      "Min distance the avatar needs to allow a switch cover (ignored if normal differs geratly)");
  Add<&AvatarProperties::CoverWalkDistanceMax>(list, "CoverWalkDistanceMax", "400",
                                               "Max distance the avatar will run to a Cover position");
  Add<&AvatarProperties::CoverDashDistanceMax>(list, "CoverDashDistanceMax", "200",
                                               "Max distance the avatar will dash into a Cover position");
  Add<&AvatarProperties::CoverLTdeltaX>(list, "CoverLTdeltaX", "25",
                                        "Delta X used for scattering the rays when pressing LT");
  Add<&AvatarProperties::LedgeWalkDistanceMax>(list, "LedgeWalkDistanceMax", "400",
                                               "Max distance the avatar will run to a Ledge position");
  Add<&AvatarProperties::UnCoverTimeMS>(list, "UnCoverTimeMS", "250",
                                        "Time in ms the avatar uncovers after the player released the button");
  Add<&AvatarProperties::StealthCoverSwitchDistanceMax>(list, "StealthCoverSwitchDistanceMax", "100",
                                                        "Max distance for stealth cover switching");
  AddPermission<&SkillPermissions::SkillVampireVision>(list, "SkillVampireVision", SKILL_HELP("Vampire Vision"));
  AddPermission<&SkillPermissions::SkillVampiricRegeneration>(list, "SkillVampiricRegeneration",
                                                              SKILL_HELP("Vampiric Regeneration"));
  // This switch and SkillCover are stored separately, and neither changes the other here. With
  // this one at 1 and SkillCover at 0, both values stay as they are, so code that asks about
  // teleporting into cover has to look at both.
  AddPermission<&SkillPermissions::SkillTeleportCover>(
      list, "SkillTeleportCover",
      SKILL_HELP("'teleporting into cover/ledges' (must have SkillCover as well to cover at all)"));
  AddPermission<&SkillPermissions::SkillCover>(list, "SkillCover", SKILL_HELP("'use cover/ledge'"));
  AddPermission<&SkillPermissions::SkillConfuse>(list, "SkillConfuse", SKILL_HELP("Confuse"));
  // Depends on SkillInstantKill in the same way as SkillTeleportCover depends on SkillCover.
  AddPermission<&SkillPermissions::SkillTeleportInstantKill>(
      list, "SkillTeleportInstantKill",
      SKILL_HELP("'teleporting into an instant kill' (must have SkillInstantKill to be able to instant kill as well)"));
  AddPermission<&SkillPermissions::SkillInstantKill>(list, "SkillInstantKill", SKILL_HELP("'instant kill'"));
  AddPermission<&SkillPermissions::SkillDrain>(list, "SkillDrain", SKILL_HELP("'Drain'"));
  AddPermission<&SkillPermissions::SkillDragcorpse>(list, "SkillDragcorpse", SKILL_HELP("'Dragcorpse'"));
  AddPermission<&SkillPermissions::SkillSneak>(list, "SkillSneak", SKILL_HELP("'Sneak'"));
  AddPermission<&SkillPermissions::SkillLedge>(list, "SkillLedge", SKILL_HELP("'Ledge'"));
  AddPermission<&SkillPermissions::SkillDestroyCorpse>(list, "SkillDestroyCorpse", SKILL_HELP("'DestroyCorpse'"));
  AddPermission<&SkillPermissions::SkillMultiLeap>(list, "SkillMultiLeap", SKILL_HELP("'MultiLeap'"));
  AddPermission<&SkillPermissions::SkillRevertAlert>(list, "SkillRevertAlert", SKILL_HELP("'RevertAlert'"));
  AddPermission<&SkillPermissions::SkillShadow>(list, "SkillShadow", SKILL_HELP("'Shadow'"));
  AddPermission<&SkillPermissions::SkillShadowLure>(list, "SkillShadowLure", SKILL_HELP("'ShadowLure'"));
  AddPermission<&SkillPermissions::SkillShadowPath>(list, "SkillShadowPath", SKILL_HELP("'ShadowPath'"));
  AddPermission<&SkillPermissions::SkillShadowPull>(list, "SkillShadowPull", SKILL_HELP("'ShadowPull'"));
  AddPermission<&SkillPermissions::SkillShadowShield>(list, "SkillShadowShield", SKILL_HELP("'ShadowShield'"));
  AddPermission<&SkillPermissions::SkillSpeedBuff>(list, "SkillSpeedBuff", SKILL_HELP("'SpeedBuff'"));
  // Setting XP by name grants no skill points, since only Avatar::AddExperience converts one into
  // the other. An avatar that is given 4800 here gets its first point when it gains another 200 at
  // the default price.
  Add<&ExperienceAccount::XP>(list, "XP", "0", "Experience points gathered so far.");
  Add<&ExperienceAccount::UnusedSkillPoints>(list, "UnusedSkillPoints", "0", "Unused skill points.");
  // Read it through GetSkillPointPrice, which replaces values below 1 by 5000 and so keeps
  // AddExperience from dividing by zero.
  Add<&ExperienceAccount::XPNeededForSkillPoint>(list, "XPNeededForSkillPoint", "5000",
                                                 "How many XP are necessary to get a new unused skill point?");
  Add<&AvatarProperties::DamageParticleEffect>(list, "DamageParticleEffect", "",
                                               "particle effect when getting hit (e. g. by bullets)");
  Add<&AvatarProperties::MaxMeleeStartDistance>(list, "MaxMeleeStartDistance", "90",
                                                "how close an enemy should be for starting the melee sequence");
  Add<&AvatarProperties::MaxMeleeDamageDistance>(
      list, "MaxMeleeDamageDistance", "150",
      "how close an enemy must be at the time the damage-event to successfuly inflict damage on the player");
  // Avatar::m_Properties holds this as a count, not a strength. AvatarStimuli::Create attaches one
  // such stimulus to each bone in its list, so at 2 the sight of a single bone isn't enough.
  Add<&AvatarProperties::MinStimuliForForEnemyAwareness>(
      list, "MinStimuliForForEnemyAwareness", "2",
      "how many kAIStimulus_AvatarVisible stimuli must an enemy perceive "
      "in a single frame for increasing his awareness");
  Add<&AvatarProperties::HPRegenerationDelay>(list, "HPRegenerationDelay", "1",
                                              "Time it takes, to start regeneration after Avatar was hit");
  // The signs of the ledge offsets matter: -30 lies against the look direction, and the -95 of the
  // next entry lies below the reference point.
  Add<&AvatarProperties::LedgeTeleportOffset_Lookdir>(
      list, "LedgeTeleportOffset_Lookdir", "-30", "Offset for the ledge teleport position in lookdir directionledging");
  Add<&AvatarProperties::LedgeTeleportOffset_Z>(list, "LedgeTeleportOffset_Z", "-95",
                                                "Offset for the ledge teleport position in z direction when ledging");
  Add<&AvatarProperties::LedgeOverlapTestOffset_Lookdir>(
      list, "LedgeOverlapTestOffset_Lookdir", "-25",
      "Offset for the ledge overlap test in lookdir directionledging (jump over)");
  Add<&AvatarProperties::LedgeOverlapTestOffset_Z>(
      list, "LedgeOverlapTestOffset_Z", "-150",
      "Offset for the ledge overlap test in z direction when ledging (jump over)");
  Add<&AvatarProperties::LedgeWalkToOffset_Lookdir>(
      list, "LedgeWalkToOffset_Lookdir", "-150",
      "Offset for the ledge walk to pos (jump over) this accumulates to OverlapTestOffest_Lookdir");
  Add<&AvatarProperties::UnLedgeOverlapTestOffset_Look>(
      list, "UnLedgeOverlapTestOffset_Look", "105",
      "Offset for the ledge overlap test in lookdir direction when unledging (climb over)");
  Add<&AvatarProperties::UnLedgeOverlapTestOffset_Z>(
      list, "UnLedgeOverlapTestOffset_Z", "55",
      "Offset for the ledge overlap test in z direction when unledging (climb over)");
  Add<&AvatarProperties::CoverGuiOffset_Z>(list, "CoverGuiOffset_Z", "50", "Offset for the cover gui icon (z axis)");
  // Both sneaking speeds are int members, unlike most lengths and speeds here, so their default
  // texts must be whole numbers.
  Add<&AvatarProperties::AvatarSneakSpeedSlow>(list, "AvatarSneakSpeedSlow", "150", "Speed in cm/second");
  Add<&AvatarProperties::AvatarSneakSpeedFast>(list, "AvatarSneakSpeedFast", "200", "Speed in cm/second");
}

// Runs for both saving and loading, so one list defines the order for both and they can't drift
// apart.
void SkillPermissions::ExchangeState()
{
  // The stream gets bare integers without names, so the position alone tells which skill a value
  // belongs to. SkillConfuse comes eleventh here but fifth in the struct; sorting this list to
  // match would load older saves into the wrong switches. An entry inserted or removed shifts
  // everything read after it. The list holds pointers because loading has to write to the members
  // themselves.
  for (int* permission : {&SkillVampireVision,
                          &SkillVampiricRegeneration,
                          &SkillTeleportCover,
                          &SkillCover,
                          &SkillTeleportInstantKill,
                          &SkillInstantKill,
                          &SkillDrain,
                          &SkillDragcorpse,
                          &SkillSneak,
                          &SkillLedge,
                          &SkillConfuse,
                          &SkillDestroyCorpse,
                          &SkillMultiLeap,
                          &SkillRevertAlert,
                          &SkillShadow,
                          &SkillShadowLure,
                          &SkillShadowPath,
                          &SkillShadowPull,
                          &SkillShadowShield,
                          &SkillSpeedBuff})
    SaveGameExchangeInt(*permission);
}
