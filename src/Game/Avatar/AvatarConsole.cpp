/*
 * Registers the avatar's console commands and debug switches. RegisterConsoleCommands sets up the
 * switches first, then the commands; those that take an avatar go through Register, which looks it
 * up anew whenever the command runs and hands it to a plain function. In the arguments, index 0 is
 * the command's name, so the count is one more than the number of parameters. PrintPosition writes
 * a line that Beam can read back, so the two must keep the same order of parameters.
 */
#include "Engine/Media/Input/Input.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Platform/CrashReport.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/AvatarSwitches.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/StageTable.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <csignal>
#include <cstdlib>
#include <stdexcept>

// One set for the whole program, reset by RegisterSwitches; the landing test in
// Avatar::TryClimbOverRailing reads it too.
AvatarSwitches g_AvatarSwitches;

namespace
{
// Health and blood

void ChangeBloodPoints(Avatar& avatar, const ConsoleArgs& args)
{
  if (args.GetCount() < 2)
    return DebugPrint("usage: %s <no. of blood points>\n", args.GetString(0));
  const int amount = args.GetInt(1);
  // A negative amount removes points: -3 calls RemoveBloodPoints(3), and the message then speaks
  // of an increase by -3.
  if (amount >= 0)
    avatar.AddBloodPoints(amount, false);
  else
    avatar.RemoveBloodPoints(-amount);
  DebugPrint("blood points for Avatar increased by %i\n", amount);
}

void Damage(Avatar& avatar, const ConsoleArgs& args)
{
  avatar.ApplyDamage({}, args.GetFloat(1), false, true);
  if (args.GetCount() > 2)
    avatar.m_Health.StartDamageOverTime(args.GetFloat(1), args.GetFloat(2));
}

void Speak(Avatar& avatar, const ConsoleArgs& args)
{
  auto* cutscene = VCast<Cutscene>(ResolveQualifiedObjectReference("Effect_DialogTake"));
  if (!cutscene)
    return;
  const VString text = args.GetCount() > 1
                           ? VString(args.GetString(1))
                           : GetGameGlobals()->GetTexts().GetRandomVariantId("dlg_muse_siege_securequips_mguard1");
  cutscene->SpawnWithParams({{"Dialog", text}, {"Param1", FormatObjectReference(&avatar)}}, &avatar);
}

// Position

// Returns an unset vector if there is no target.
hkvVec3 FindBeamTarget(const ConsoleArgs& args, const hkvVec3& start)
{
  // "beam" has a count of 1, "beam key" 2 and "beam 1 2 3" 4. Two parameters, a count of 3, fit
  // neither form and give an unset vector.
  if (args.GetCount() == 1)
    return start;
  if (args.GetCount() > 3)
    return {args.GetFloat(1), args.GetFloat(2), args.GetFloat(3)};
  const VisObject3D_cl* object = args.GetCount() == 2 ? FindObject3DByKey(args.GetString(1)) : nullptr;
  return object ? object->GetPosition() : hkvVec3::Unset();
}

// beam [<object> | <x> <y> <z> [<zone> [<child layer>]]]. Without a target, the command returns to the start position.
// If no zone is given, it enters the zone at the target.
void Beam(Avatar& avatar, const ConsoleArgs& args, const hkvVec3& start)
{
  ZoneSceneManager* zones = ZoneSceneManager::Get();
  const hkvVec3 target = FindBeamTarget(args, start);
  // In "beam 1 2 3 hall upper", parameter 4 is "hall" and 5 is "upper". The child layer is set
  // before ApplyLayer is called on the stage of that name, and ApplyLayer runs only if a child
  // layer was given.
  SetStageChildLayer(args.GetString(4), args.GetString(5));
  if (VaelStageState* stage = args.GetCount() > 5 ? GetStageTable().GetStage(args.GetString(4)) : nullptr)
    stage->ApplyLayer();
  // A named zone wins over the one at the target. The zone is entered before the avatar is placed;
  // with an unset target, the avatar stays where it is.
  if (args.GetCount() > 4)
    zones->EnterZone(zones->FindZoneByName(args.GetString(4)));
  else if (target.IsValid())
    zones->EnterZone(zones->FindZoneAtPosition(target));
  if (target.IsValid())
    avatar.PlaceAt(target);
}

// Prints the position as a "beam" command that leads there.
void PrintPosition(Avatar& avatar, const ConsoleArgs& args)
{
  const VisObject3D_cl* object = args.GetCount() > 1 ? FindObject3DByKey(args.GetString(1)) : &avatar;
  if (!object)
    return;
  const hkvVec3& position = object->GetPosition();
  // Position (1, 2, 3) on the stage "hall" gives "beam 1.00 2.00 3.00 hall", rounded to
  // hundredths. The stage's name serves as Beam's zone parameter.
  VString line = FormatString("beam %.2f %.2f %.2f", position.x, position.y, position.z);
  const auto* zone = static_cast<const ZoneResource*>(object->GetParentZone());
  const VaelStageState* stage = GetStageOfZone(zone ? zone : ZoneSceneManager::Get()->GetCurrentZone());
  if (stage)
    line += " " + stage->GetName() + (stage->m_ChildLayer.IsEmpty() ? VString() : " " + stage->m_ChildLayer);
  DebugPrint("%s", line.AsChar());
  VInput::SetClipboardText(line.AsChar());
}

// Errors for testing the crash report

void LeakMemory(const ConsoleArgs& args)
{
  constexpr size_t kMebibyte = 1 << 20;
  // std::max turns a negative amount into 0; cast to size_t, it would become a huge one. The
  // multiplication is done in size_t, as 2048 * 1048576 is 2147483648, one more than a 32-bit int
  // holds.
  const int megabytes = args.GetCount() > 1 ? std::max(args.GetInt(1), 0) : 100;
  [[maybe_unused]] const void* leak = malloc(static_cast<size_t>(megabytes) * kMebibyte);
}

void ThrowException(const ConsoleArgs& args)
{
  constexpr unsigned int kReportId = 9001;
  const char* text = args.GetCount() > 1 ? args.GetString(1) : "test exception";
  // The comment has to be set before the dump is written in order to go into it. The exception
  // isn't caught here, so it leaves the command's handler.
  SteamAPI_SetMiniDumpComment(text);
  SteamAPI_WriteMiniDump(kReportId);
  throw std::runtime_error(text);
}

void RegisterSwitches()
{
  using Switches = AvatarSwitches;
  // A pointer to member names a field without an object, so that each row can pick its field of
  // g_AvatarSwitches in the loop below.
  constexpr struct
  {
    bool Switches::*value;
    const char* name;
    const char* helpText;
  } kSwitches[] = {
      {&Switches::godMode, "avatar_godMode", "invincibility for all Avatar instances"},
      {&Switches::regenerateBloodPoints, "avatar_regenerateBloodPoints",
       "have blood points regenerate automatically over a short period"},
      {&Switches::showBoneNames, "avatar_showBoneNames", "draw bones names of avatar skeleton"},
      {&Switches::noForceFeedback, "avatar_noForceFeedback", "skip force feedback when receiving damage"},
      {&Switches::noCameraShake, "avatar_noCameraShake", "don't shake the camera when receiving damage"},
      {&Switches::showAxes, "avatar_showAxes", "draw debug axes at the avatar position"},
      {&Switches::noStun, "avatar_noStun", ""},
      {&Switches::ledgeShowDebugCapsule, "avatar_ledgeShowDebugCapsule", "Show capsule of avatar for overlap test..."},
  };
  g_AvatarSwitches = {};
  for (const auto& row : kSwitches)
    new ConsoleBoolVariable(g_AvatarSwitches.*row.value, row.name, row.helpText);
}

// A command that does nothing if there is no avatar.
struct AvatarCommand
{
  const char* name;
  const char* helpText;
  void (*run)(Avatar& avatar, const ConsoleArgs& args);
};

void Register(std::initializer_list<AvatarCommand> commands)
{
  // run is copied because the lambda outlives the list: the array behind an initializer_list ends
  // with the call of Register, and a captured reference to command would dangle.
  for (const AvatarCommand& command : commands)
    new ConsoleCommand(command.name, command.helpText, [run = command.run](const ConsoleArgs& args) {
      if (Avatar* avatar = VaelGame::Get()->m_Avatar)
        run(*avatar, args);
    });
}
}

void Avatar::RegisterConsoleCommands()
{
  RegisterSwitches();
  Register({
      {"Avatar_IncBloodPoints", "add a desired no. of blood points to all Avatar instances", ChangeBloodPoints},
      {"Avatar_PlayAnimation", "Play Animation on Avatar",
       [](Avatar& avatar, const ConsoleArgs& args) { avatar.PlayAnimation(AnimPlayRequest(args.GetString(1))); }},
      {"beam",
       "Beam the avatar to a specific point. Pass the ObjectKey of a (loaded!) entity object or the coordinates as "
       "three floats (separated by space).",
       [](Avatar& avatar, const ConsoleArgs& args) { Beam(avatar, args, avatar.m_vStartPosition); }},
      {"pos",
       "Prints the position of the Avatar or any given object. Under Windows, it copies the position into your "
       "clipboard.",
       PrintPosition},
  });
  // This command and the two that throw are registered directly, so they also work without an
  // avatar.
  new ConsoleCommand("leak_memory",
                     "Allocates 100MB (or the amount given as first parameter). Nice to test for LAA-problems.",
                     LeakMemory);
  // raise sends a signal, not a C++ exception, so no catch block can stop it.
  new ConsoleCommand("throw_exception", "Cause a structured exception. Nice to test Steam minidump feature.",
                     [](const ConsoleArgs&) { std::raise(SIGSEGV); });
  new ConsoleCommand(
      "throw_exception2",
      "Manually write a dump with some test information, and terminate. Nice to test Steam minidump feature.",
      ThrowException);
  // The lambdas capture nothing, as they must convert to the plain function pointer in
  // AvatarCommand. The two cover finder commands ignore the avatar but still do nothing without
  // one.
  Register({
      {"Avatar_SetFaceVocal", "Set vocal #",
       [](Avatar& avatar, const ConsoleArgs& args) {
         avatar.SetFaceVocal(static_cast<LipShape>(args.GetInt(1)), false);
       }},
      {"Avatar_SetFaceMood", "Set mood #",
       [](Avatar& avatar, const ConsoleArgs& args) {
         avatar.SetMood(static_cast<Mood>(args.GetInt(1)), false, false);
       }},
      {"Avatar_Damage", "Damages the avatar (damage, number of hits)", Damage},
      {"Avatar_Die", "Kills the avatar", [](Avatar& avatar, const ConsoleArgs&) { avatar.Die(hkvVec3::Unset()); }},
      {"Avatar_Speak", "Make the avatar say somethin", Speak},
      {"xp", "Display the amount of XP the avatar has",
       [](Avatar& avatar, const ConsoleArgs&) {
         DebugPrint("XP: %i, SkillPoints: %i", avatar.m_Experience.XP, avatar.m_Experience.UnusedSkillPoints);
       }},
      {"coverfinder_editorsampling_calc", "Perform editor sampling (new calculation)",
       [](Avatar&, const ConsoleArgs&) { VaelGame::Get()->GetCoverFinder().CalculateEditorSampling(); }},
      {"coverfinder_editorsampling_load", "Load last saved editor sampling",
       [](Avatar&, const ConsoleArgs&) { VaelGame::Get()->GetCoverFinder().LoadEditorSampling(); }},
  });
}
