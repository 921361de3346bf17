/*
 * Provides console commands that place characters in a scene and direct them.
 * RegisterFigureCommands creates the commands. A line of drive_act goes to DirectFigure, which
 * finds the character and looks up the action in kFigureActions, then calls its function with the
 * figure and the whole line's arguments. Some actions outlast the call: goto leaves a steerer on
 * the figure, teleport leaves a job in the game's list, and watchfeet collects what drive_feet
 * reports later.
 */
#include "tests/Drive/FigureCommands.h"

#include "Engine/Physics/CollisionGroups.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/Animations/TeleportEffect.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/World/JobList.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"
#include "tests/Drive/DriveConsole.h"
#include "tests/Drive/FootWatch.h"
#include "tests/Drive/OddPlaces.h"
#include "tests/Drive/Troupe.h"

#include <algorithm>

namespace
{
// Reads three successive words, so the next free argument is first + 3: a vector that begins at 3
// takes 3, 4 and 5, and a yaw follows at 6.
hkvVec3 GetVectorArgument(const ConsoleArgs& args, int first)
{
  return {args.GetFloat(first), args.GetFloat(first + 1), args.GetFloat(first + 2)};
}

void SpawnFigure(const ConsoleArgs& args)
{
  // The name is only the middle of the path: "guard" becomes Assets/char/char_guard.model.
  const VString model = FormatString("Assets/char/char_%s.model", args.GetString(2));
  GrannyEntity* figure = Troupe::Get().Add(args.GetString(1), model, GetVectorArgument(args, 3));
  if (!figure)
    return ConsolePrint("drive_figure: there is no %s", model.AsChar());
  figure->SetOrientation({args.GetFloat(6), 0.0f, 0.0f});
}

void SendTroupe(const ConsoleArgs& args)
{
  // A row length of 0 or less is raised to 1, so that each row has room for a figure.
  Troupe::Get().SendTo(GetVectorArgument(args, 1), std::max(1, args.GetInt(4)), args.GetFloat(5));
}

// Actions. Their own arguments begin with the fourth word.

void GoTo(GrannyEntity& figure, const ConsoleArgs& args)
{
  // The steerer is added at the first goto and reused by later ones, so a new target replaces the
  // old one on the same component.
  if (!GetSteerer(&figure))
    figure.AddComponent(new VaelSteerer);
  // The speed is optional. "drive_act KEY goto 1 2 3" has six words, with indices 0 to 5, so only
  // a count above 6 means that word 6 exists; otherwise the speed is 1.
  GetSteerer(&figure)->MoveTo(GetVectorArgument(args, 3), args.GetCount() > 6 ? args.GetFloat(6) : 1.0f);
}

// Controls a teleport effect like the avatar: disappear, fly for a moment, appear at the target.
class TeleportJob : public TimedJob
{
public:
  // The effect starts to vanish at once, before the first Step.
  TeleportJob(GrannyEntity& figure, const hkvVec3& target)
      : m_Figure(&figure),
        m_Target(target),
        m_Effect(&figure, &figure, false)
  {
    m_Effect.StartVanish();
  }

  // Returns true when nothing is left to do, because the effect is done or the figure no longer
  // exists.
  bool Step(float seconds) override
  {
    // Must come before the update, since the effect was created for this figure and the figure may
    // be deleted while the job is waiting.
    if (!m_Figure)
      return true;
    m_Effect.Update();
    // The time is subtracted only while the phase is Gone, because the right side isn't evaluated
    // otherwise. With steps of 0.1 seconds, the 0.2 seconds are used up in the second step of that
    // phase, and the figure moves while it is invisible.
    if (m_Effect.GetPhase() == TeleportPhase::Gone && (m_FlightTime -= seconds) <= 0.0f)
    {
      m_Effect.StartAppear();
      m_Figure->TeleportTo(m_Target, true, true);
    }
    return m_Effect.GetPhase() == TeleportPhase::Done;
  }

private:
  // Weak, because the job doesn't own the figure and may outlive it.
  VWeakPtr<GrannyEntity> m_Figure;
  hkvVec3 m_Target;
  TeleportEffect m_Effect;
  // Time left until the figure appears; it doesn't include the vanishing.
  float m_FlightTime = 0.2f;  // seconds
};

void Teleport(GrannyEntity& figure, const ConsoleArgs& args)
{
  // The command returns immediately; the job carries out the teleport over the following frames.
  VaelGame::Get()->GetJobs().AddJob(new TeleportJob(figure, GetVectorArgument(args, 3)));
}

void LookAtPoint(GrannyEntity& figure, const ConsoleArgs& args)
{
  figure.LookAt(GetVectorArgument(args, 3));
  // Set after LookAt, so that this duration is the one that counts and the gaze lasts long enough
  // to be observed.
  figure.m_Look.m_fLookTimeLeft = 60.0f;
}

void PrintWhereabouts(GrannyEntity& figure, const ConsoleArgs& args)
{
  const hkvVec3& position = figure.GetPosition();
  // The first match wins. A sleeping ragdoll is tested before an enabled one, so a body at rest
  // lies rather than falls, and both go before the steerer, which may still be busy.
  const char* doing = figure.IsRagdollAsleep()    ? "lies"
                      : figure.IsRagdollEnabled() ? "falls"
                      : figure.IsSteererBusy()    ? "walks"
                                                  : "stands";
  // Both casts give null for other kinds of figures, so their additions to the line are tested
  // before use.
  const auto* enemy = VCast<Enemy>(&figure);
  const auto* avatar = VCast<Avatar>(&figure);
  ConsolePrint("%s %s at %.0f %.0f %.0f, ankles at %.0f and %.0f, in %s%s%s", args.GetString(1), doing, position.x,
               position.y, position.z, figure.GetBonePosition(BONE_LEFT_FOOT).z,
               figure.GetBonePosition(BONE_RIGHT_FOOT).z, figure.GetCurrentStatePath().AsChar(),
               enemy && enemy->GetState() == kEnemyState_Confused ? ", confused" : "",
               avatar && avatar->WantsToSneak() ? ", sneaking" : "");
}

// Tells how flat a body lies: hips, chest, head, knees and hands in centimetres above the floor below them.
void PrintHeights(GrannyEntity& figure, const ConsoleArgs& args)
{
  // Reaches 300 cm down; a floor further below isn't found.
  constexpr hkvVec3 kDown(0, 0, -300);
  const auto getHeight = [&](BoneIndices bone) {
    const hkvVec3 position = figure.GetBonePosition(bone);
    // Starts at the bone itself, so the height is 0 if the trace leaves the point unchanged. With
    // a bone at 112 and a floor at 100, the result is 12.
    hkvVec3 floor = position;
    AITraceLine(position, position + kDown, &floor, kCollisionMask_Geometry);
    return position.z - floor.z;
  };
  ConsolePrint("%s has hips %.0f, chest %.0f, head %.0f, knees %.0f %.0f, hands %.0f %.0f cm above the floor%s",
               args.GetString(1), getHeight(BONE_HIPS), getHeight(BONE_SPINE2), getHeight(BONE_HEAD),
               getHeight(BONE_LEFT_LEG), getHeight(BONE_RIGHT_LEG), getHeight(BONE_LEFT_HAND),
               getHeight(BONE_RIGHT_HAND), OddPlaces::IsPierced(figure) ? ", and something in it" : "");
}

void Confuse(GrannyEntity& figure, const ConsoleArgs& args)
{
  // Figures that aren't enemies are ignored without a message, as in the other actions for enemies
  // only.
  if (auto* enemy = VCast<Enemy>(&figure))
    enemy->SetConfused(args.GetFloat(3), false);
}

// Makes the figure stand guard at X Y Z and look in the direction YAW.
void TakePost(GrannyEntity& figure, const ConsoleArgs& args)
{
  auto* enemy = VCast<Enemy>(&figure);
  if (!enemy)
    return;
  // The path and the current walk are dropped first, or they could lead the enemy away from the
  // new post.
  enemy->SetPatrolPath(nullptr);
  enemy->StopSteerer();
  enemy->TeleportTo(GetVectorArgument(args, 3), true, true);
  enemy->SetOrientation({args.GetFloat(6), 0.0f, 0.0f});
  // Takes position and direction from the enemy himself, so it must follow the teleport and the
  // turn; earlier, it would record the old post.
  enemy->SetGuardPosition(enemy->GetPosition(), enemy->GetDirection(), false);
}

void SetHitPoints(GrannyEntity& figure, const ConsoleArgs& args)
{
  // Writes the number directly; nothing here handles a death if it is 0.
  if (auto* enemy = VCast<Enemy>(&figure))
    enemy->m_HitPoints = args.GetInt(3);
}

void Vanish(GrannyEntity& figure, const ConsoleArgs&)
{
  if (auto* enemy = VCast<Enemy>(&figure))
  {
    // Set before Kill, so that it is already in place when the death is handled.
    enemy->m_VanishOnDeath = true;
    enemy->Kill(true, hkvVec3::Unset(), nullptr);
  }
}

// Connects the word after the object with its function. The lambdas capture nothing and therefore
// convert to plain function pointers. Names must be unique, because the search stops at the first
// match.
constexpr struct FigureAction
{
  const char* name;
  void (*run)(GrannyEntity& figure, const ConsoleArgs& args);
} kFigureActions[] = {
    {"goto", GoTo},
    {"teleport", Teleport},
    {"look", LookAtPoint},
    {"watchfeet", [](GrannyEntity& figure, const ConsoleArgs&) { FootWatch::Get().Start(figure); }},
    {"where", PrintWhereabouts},
    {"heights", PrintHeights},
    {"aim", [](GrannyEntity& figure, const ConsoleArgs& args) { figure.AimAt(GetVectorArgument(args, 3), 0.0f); }},
    {"turn",
     [](GrannyEntity& figure, const ConsoleArgs& args) { figure.TurnTowards(GetVectorArgument(args, 3), true); }},
    {"fall", [](GrannyEntity& figure,
                const ConsoleArgs& args) { figure.HitRagdollActor(GetVectorArgument(args, 3), "Spine2"); }},
    {"play",
     [](GrannyEntity& figure, const ConsoleArgs& args) { figure.PlayAnimation(AnimPlayRequest(args.GetString(3))); }},
    {"state", [](GrannyEntity& figure, const ConsoleArgs& args) { figure.GoToStateByPath(args.GetString(3)); }},
    {"draw", [](GrannyEntity& figure, const ConsoleArgs&) { figure.DrawWeapon(); }},
    {"sneak", [](GrannyEntity& figure, const ConsoleArgs&) { figure.SetMoveType(MOVE_SNEAK); }},
    {"confuse", Confuse},
    {"guard", TakePost},
    {"vanish", Vanish},
    {"hitpoints", SetHitPoints},
    {"footprints", [](GrannyEntity& figure, const ConsoleArgs&) { figure.SetFootprintsVisible(true); }},
};

void DirectFigure(const ConsoleArgs& args)
{
  // The cast gives null for an object that isn't a character, which the check below reports.
  auto* figure = VCast<GrannyEntity>(ResolveObjectReference(args.GetString(1)));
  // The string_view makes the search compare characters; two const char pointers would be compared
  // by address.
  const auto action = std::ranges::find(kFigureActions, std::string_view(args.GetString(2)), &FigureAction::name);
  // One message covers a wrong object and a wrong action. The iterator may be dereferenced only
  // after this check.
  if (!figure || action == std::end(kFigureActions))
    return ConsolePrint("drive_act: there is no character '%s' with an action '%s'", args.GetString(1),
                        args.GetString(2));
  action->run(*figure, args);
}
}

void RegisterFigureCommands()
{
  // The order of the words in the help text must match the indices that SpawnFigure reads: KEY is
  // 1, NAME 2, the position 3 to 5 and YAW 6.
  new SceneCommand("drive_figure", "KEY NAME X Y Z YAW: spawn a character with the model char_NAME", SpawnFigure);
  new SceneCommand("drive_troupe", "X Y Z ROW SPEED: send all figures to stand there in rows of that length",
                   SendTroupe);
  // Reports on figures for which the action watchfeet was given before.
  new SceneCommand("drive_feet", "report on the feet that drive_act has been watching",
                   [](const ConsoleArgs&) { FootWatch::Get().Report(); });
  // DirectFigure doesn't read this text, so a new entry in kFigureActions must be added here by
  // hand.
  new SceneCommand(
      "drive_act",
      "OBJECT ACTION: goto X Y Z [SPEED], look X Y Z, aim X Y Z, turn X Y Z, fall X Y Z (an impulse), "
      "play CLIP, state PATH, draw, sneak, teleport X Y Z, footprints, watchfeet, where, heights; enemies only: "
      "confuse SECONDS, guard X Y Z YAW (a new post), vanish (die in shadow), hitpoints N",
      DirectFigure);
}
