#include "Engine/Base/Types/Variables.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Rendering/Shadows/ShadowMapComponent.h"

void Avatar::GetVariableAttributes(const VisVariable_cl& variable, VVariableAttributes& attributes) const
{
  attributes.isHidden = std::string_view(variable.GetName()) == "StartStage";
}

// The list does not copy its texts, so they must be literals.
#define SKILL_HELP(what) \
  "Activation status of skill " what ". Set to 0 to forbid its usage even if player has learnt it."

template <int Avatar::*Member>
static void AddSkillSwitch(VARIABLE_LIST& list, const char* name, const char* helpText)
{
  list.Add<Member>(name, "1", helpText, "Slider(0,1,1)");
}

void Avatar::BuildVariableList(VARIABLE_LIST& list)
{
  GrannyEntity::BuildVariableList(list);
  list.Add<&Avatar::StepHeight>("StepHeight", "60", "Step Height");
  list.Add<&Avatar::BloodPoints>("BloodPoints", "0", "Current amount of blood points");
  list.Add<&Avatar::BloodPointsMax>("BloodPointsMax", "5", "Max amount of blood points");
  list.Add<&Avatar::RegenerationSpeed>("RegenerationSpeed", "10", "Regenerate x Hitpoints per Second.");
  list.Add<&Avatar::HitPointsMaxBase>("HitPointsMaxBase", "100", "Base max hit points.");
  list.Add<&Avatar::StunRetaliation>("StunRetaliation", "100",
                                     "Damage divided by this number is the seconds the avatar is stunned after a hit");
  list.Add<&Avatar::ShakeOnDamage_DurationInMs>("ShakeOnDamage_DurationInMs", "500", "duration of shake in ms");
  list.Add<&Avatar::ShakeOnDamage_RollSpeed>("ShakeOnDamage_RollSpeed", "3",
                                             "roll speed in shakes per secons for shake when receiving damage");
  list.Add<&Avatar::ShakeOnDamage_RollLimit>("ShakeOnDamage_RollLimit", "11.25",
                                             "roll limit in degrees for shake when receiving damage");
  list.Add<&Avatar::ShakeOnDamage_PitchSpeed>("ShakeOnDamage_PitchSpeed", "0",
                                              "pitch speed in shakes per secons for shake when receiving damage");
  list.Add<&Avatar::ShakeOnDamage_PitchLimit>("ShakeOnDamage_PitchLimit", "0",
                                              "pitch limit in degrees for shake when receiving damage");
  list.Add<&Avatar::ShakeOnDamage_YawSpeed>("ShakeOnDamage_YawSpeed", "0",
                                            "yaw speed in shakes per secons for shake when receiving damage");
  list.Add<&Avatar::ShakeOnDamage_YawLimit>("ShakeOnDamage_YawLimit", "0",
                                            "yaw limit in degrees for shake when receiving damage");
  list.Add<&Avatar::ShakeOnDamage_XaxisSpeed>("ShakeOnDamage_XaxisSpeed", "0",
                                              "x axis speed in shakes per secons for shake when receiving damage");
  list.Add<&Avatar::ShakeOnDamage_XaxisLimit>("ShakeOnDamage_XaxisLimit", "0",
                                              "x axis limit in units for shake when receiving damage");
  list.Add<&Avatar::ShakeOnDamage_YaxisSpeed>("ShakeOnDamage_YaxisSpeed", "2",
                                              "y axis speed in shakes per secons for shake when receiving damage");
  list.Add<&Avatar::ShakeOnDamage_YaxisLimit>("ShakeOnDamage_YaxisLimit", "10",
                                              "y axis limit in units for shake when receiving damage");
  list.Add<&Avatar::ShakeOnDamage_ZaxisSpeed>("ShakeOnDamage_ZaxisSpeed", "5",
                                              "z axis speed in shakes per secons for shake when receiving damage");
  list.Add<&Avatar::ShakeOnDamage_ZaxisLimit>("ShakeOnDamage_ZaxisLimit", "15",
                                              "z axis limit in units for shake when receiving damage");
  list.Add<&Avatar::ZoomFovOverwrite>("ZoomFovOverwrite", "0.29", "fov modifier the camera gets applied in zoom mode");
  list.Add<&Avatar::StartStage>("StartStage", "", "Stage, the avatar starts in");
  list.Add<&Avatar::DraggingDistanceMin>("DraggingDistanceMin", "150",
                                         "Min distance to dragged enemy. If the actual distance is below this value, "
                                         "no force will be applied to the dragged enemy but dragging mode will _not_ "
                                         "be stopped. Also this value will affect the force applied to the body.");
  list.Add<&Avatar::DraggingDistanceMax>(
      "DraggingDistanceMax", "300",
      "Max distance to dragged enemy. If the actual distance exceeds this value, dragging will be stopped. Also this "
      "value will affect the force applied to the body.");
  list.Add<&Avatar::DraggingDistanceMaxStart>("DraggingDistanceMaxStart", "200",
                                              "Max distance for enemies to be considered draggable.");
  list.Add<&Avatar::DraggingAvatarSpeedFactor>("DraggingAvatarSpeedFactor", "0.5",
                                               "Factor that's multiplied to the avatars speed while dragging.");
  list.Add<&Avatar::DraggingPowerMin>("DraggingPowerMin", "150", "Power applied to the dragged enemy at min distance");
  list.Add<&Avatar::DraggingPowerMax>("DraggingPowerMax", "500", "Power applied to the dragged enemy at max distance");
  list.Add<&Avatar::CoverSwitchDistanceMin>(
      "CoverSwitchDistanceMin", "150",
      "Min distance the avatar needs to allow a switch cover (ignored if normal differs geratly)");
  list.Add<&Avatar::CoverWalkDistanceMax>("CoverWalkDistanceMax", "400",
                                          "Max distance the avatar will run to a Cover position");
  list.Add<&Avatar::CoverDashDistanceMax>("CoverDashDistanceMax", "200",
                                          "Max distance the avatar will dash into a Cover position");
  list.Add<&Avatar::CoverLTdeltaX>("CoverLTdeltaX", "25", "Delta X used for scattering the rays when pressing LT");
  list.Add<&Avatar::LedgeWalkDistanceMax>("LedgeWalkDistanceMax", "400",
                                          "Max distance the avatar will run to a Ledge position");
  list.Add<&Avatar::UnCoverTimeMS>("UnCoverTimeMS", "250",
                                   "Time in ms the avatar uncovers after the player released the button");
  list.Add<&Avatar::StealthCoverSwitchDistanceMax>("StealthCoverSwitchDistanceMax", "100",
                                                   "Max distance for stealth cover switching");
  AddSkillSwitch<&Avatar::SkillVampireVision>(list, "SkillVampireVision", SKILL_HELP("Vampire Vision"));
  AddSkillSwitch<&Avatar::SkillVampiricRegeneration>(list, "SkillVampiricRegeneration",
                                                     SKILL_HELP("Vampiric Regeneration"));
  AddSkillSwitch<&Avatar::SkillTeleportCover>(
      list, "SkillTeleportCover",
      SKILL_HELP("'teleporting into cover/ledges' (must have SkillCover as well to cover at all)"));
  AddSkillSwitch<&Avatar::SkillCover>(list, "SkillCover", SKILL_HELP("'use cover/ledge'"));
  AddSkillSwitch<&Avatar::SkillConfuse>(list, "SkillConfuse", SKILL_HELP("Confuse"));
  AddSkillSwitch<&Avatar::SkillTeleportInstantKill>(
      list, "SkillTeleportInstantKill",
      SKILL_HELP("'teleporting into an instant kill' (must have SkillInstantKill to be able to instant kill as well)"));
  AddSkillSwitch<&Avatar::SkillInstantKill>(list, "SkillInstantKill", SKILL_HELP("'instant kill'"));
  AddSkillSwitch<&Avatar::SkillDrain>(list, "SkillDrain", SKILL_HELP("'Drain'"));
  AddSkillSwitch<&Avatar::SkillDragcorpse>(list, "SkillDragcorpse", SKILL_HELP("'Dragcorpse'"));
  AddSkillSwitch<&Avatar::SkillSneak>(list, "SkillSneak", SKILL_HELP("'Sneak'"));
  AddSkillSwitch<&Avatar::SkillLedge>(list, "SkillLedge", SKILL_HELP("'Ledge'"));
  AddSkillSwitch<&Avatar::SkillDestroyCorpse>(list, "SkillDestroyCorpse", SKILL_HELP("'DestroyCorpse'"));
  AddSkillSwitch<&Avatar::SkillMultiLeap>(list, "SkillMultiLeap", SKILL_HELP("'MultiLeap'"));
  AddSkillSwitch<&Avatar::SkillRevertAlert>(list, "SkillRevertAlert", SKILL_HELP("'RevertAlert'"));
  AddSkillSwitch<&Avatar::SkillShadow>(list, "SkillShadow", SKILL_HELP("'Shadow'"));
  AddSkillSwitch<&Avatar::SkillShadowLure>(list, "SkillShadowLure", SKILL_HELP("'ShadowLure'"));
  AddSkillSwitch<&Avatar::SkillShadowPath>(list, "SkillShadowPath", SKILL_HELP("'ShadowPath'"));
  AddSkillSwitch<&Avatar::SkillShadowPull>(list, "SkillShadowPull", SKILL_HELP("'ShadowPull'"));
  AddSkillSwitch<&Avatar::SkillShadowShield>(list, "SkillShadowShield", SKILL_HELP("'ShadowShield'"));
  AddSkillSwitch<&Avatar::SkillSpeedBuff>(list, "SkillSpeedBuff", SKILL_HELP("'SpeedBuff'"));
  list.Add<&Avatar::XP>("XP", "0", "Experience points gathered so far.");
  list.Add<&Avatar::UnusedSkillPoints>("UnusedSkillPoints", "0", "Unused skill points.");
  list.Add<&Avatar::XPNeededForSkillPoint>("XPNeededForSkillPoint", "5000",
                                           "How many XP are necessary to get a new unused skill point?");
  list.Add<&Avatar::DamageParticleEffect>("DamageParticleEffect", "",
                                          "particle effect when getting hit (e. g. by bullets)");
  list.Add<&Avatar::MaxMeleeStartDistance>("MaxMeleeStartDistance", "90",
                                           "how close an enemy should be for starting the melee sequence");
  list.Add<&Avatar::MaxMeleeDamageDistance>(
      "MaxMeleeDamageDistance", "150",
      "how close an enemy must be at the time the damage-event to successfuly inflict damage on the player");
  list.Add<&Avatar::MinStimuliForForEnemyAwareness>("MinStimuliForForEnemyAwareness", "2",
                                                    "how many kAIStimulus_AvatarVisible stimuli must an enemy perceive "
                                                    "in a single frame for increasing his awareness");
  list.Add<&Avatar::HPRegenerationDelay>("HPRegenerationDelay", "1",
                                         "Time it takes, to start regeneration after Avatar was hit");
  list.Add<&Avatar::LedgeTeleportOffset_Lookdir>("LedgeTeleportOffset_Lookdir", "-30",
                                                 "Offset for the ledge teleport position in lookdir directionledging");
  list.Add<&Avatar::LedgeTeleportOffset_Z>("LedgeTeleportOffset_Z", "-95",
                                           "Offset for the ledge teleport position in z direction when ledging");
  list.Add<&Avatar::LedgeOverlapTestOffset_Lookdir>(
      "LedgeOverlapTestOffset_Lookdir", "-25",
      "Offset for the ledge overlap test in lookdir directionledging (jump over)");
  list.Add<&Avatar::LedgeOverlapTestOffset_Z>(
      "LedgeOverlapTestOffset_Z", "-150", "Offset for the ledge overlap test in z direction when ledging (jump over)");
  list.Add<&Avatar::LedgeWalkToOffset_Lookdir>(
      "LedgeWalkToOffset_Lookdir", "-150",
      "Offset for the ledge walk to pos (jump over) this accumulates to OverlapTestOffest_Lookdir");
  list.Add<&Avatar::UnLedgeOverlapTestOffset_Look>(
      "UnLedgeOverlapTestOffset_Look", "105",
      "Offset for the ledge overlap test in lookdir direction when unledging (climb over)");
  list.Add<&Avatar::UnLedgeOverlapTestOffset_Z>(
      "UnLedgeOverlapTestOffset_Z", "55",
      "Offset for the ledge overlap test in z direction when unledging (climb over)");
  list.Add<&Avatar::CoverGuiOffset_Z>("CoverGuiOffset_Z", "50", "Offset for the cover gui icon (z axis)");
  list.Add<&Avatar::AvatarSneakSpeedSlow>("AvatarSneakSpeedSlow", "150", "Speed in cm/second");
  list.Add<&Avatar::AvatarSneakSpeedFast>("AvatarSneakSpeedFast", "200", "Speed in cm/second");
}
