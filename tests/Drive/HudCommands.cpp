/*
 * Gives drive scripts console commands that put texts, choices and damage on the play screen, use
 * skills, open dialog files and print the avatar's state. RegisterHudCommands ties each command
 * name to its handler, which finds the first argument after the name at index 1. HudWatch works
 * apart from the handlers: the first "drive_hud watch" creates it, from then on it measures
 * overlaps after each scene update, and later calls print its running count.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Gui/Context.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MessageBoxDialog.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/GUI/Modes/PlayGameMode.h"
#include "Game/GUI/Modes/SkillMenuMode.h"
#include "Game/GUI/Modes/SkillRingMode.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"
#include "tests/Drive/DriveConsole.h"
#include "tests/Support/HudElements.h"
#include "tests/Support/ScreenTexts.h"

#include <algorithm>

namespace
{
// Finds elements of the play screen with fixed places that cover each other for longer than a moment.
class HudWatch : public IVisCallbackHandler_cl
{
public:
  // The first call creates the watch and thereby starts it, so the first report says 0 overlaps. A
  // script has to call it once before the scenes that it wants to check.
  static HudWatch& Get()
  {
    static HudWatch watch;
    return watch;
  }
  void Report() const { ConsolePrint("The HUD had %i overlaps", m_Count); }

private:
  HudWatch() { Vision::Callbacks.OnUpdateSceneFinished.RegisterCallback(this); }

  // The watch registers for a single callback, so the data need not be examined to tell callbacks
  // apart.
  void OnHandleCallback(IVisCallbackDataObject_cl*) override
  {
    // Returning here leaves m_Overlaps as it is: while another screen is open, the times stand
    // still and continue afterwards.
    if (!GetCurrentGameMode<PlayGameMode>() || !GetGUIIngame()->IsVisible())
      return;
    // Collects the pairs of this frame alone. A pair that doesn't overlap now is missing from the
    // new map, so its time starts from zero when it overlaps again.
    std::map<VString, float> overlaps;
    for (const auto& [lower, upper] : GetHudOverlaps())
      Count(overlaps, *lower, *upper);
    m_Overlaps = std::move(overlaps);
  }

  static VString GetName(const VDialog& dialog)
  {
    return VPathHelper::GetFilenameNoExt(dialog.GetFileName().AsChar());
  }
  static std::string GetTexts(VDialog& dialog)
  {
    VString texts;
    AppendVisibleTexts(dialog, texts);
    // Cuts the line breaks at the end, so "Health\n12\n" becomes "Health/12". If there is no other
    // character, find_last_not_of returns npos, and npos + 1 wraps to 0, which gives an empty
    // line.
    std::string line(texts.View().substr(0, texts.View().find_last_not_of('\n') + 1));
    std::ranges::replace(line, '\n', '/');
    return line;
  }

  void Count(std::map<VString, float>& overlaps, VDialog& lower, VDialog& upper)
  {
    constexpr float kLongMoment = 0.3f;  // seconds
    const VString pair = GetName(lower) + " and " + GetName(upper);
    // A new pair gets 0 seconds here. The entry that this adds to the old map doesn't last,
    // because the caller replaces the whole map after counting.
    const float before = m_Overlaps[pair];
    const float now = before + Vision::GetTimer()->GetUnslowedTimeDifference();
    // True just in the frame that crosses the limit, so a lasting overlap is counted and printed
    // once. With frames of 0.2 s, the step from 0.2 to 0.4 counts, and the one from 0.4 to 0.6
    // doesn't.
    if (before < kLongMoment && now >= kLongMoment)
    {
      ++m_Count;
      ConsolePrint("The HUD's %s cover each other: \"%s\" and \"%s\"", pair.AsChar(), GetTexts(lower).c_str(),
                   GetTexts(upper).c_str());
    }
    overlaps[pair] = now;
  }

  // The key names the lower dialog first, so the same two dialogs in the opposite order have a
  // time of their own.
  std::map<VString, float> m_Overlaps;  // seconds for each pair
  int m_Count = 0;
};

// The word at index 1 chooses the operation. The rest is either joined to one text, spaces
// included, or read as separate values from index 2 on.
void OperateHud(const ConsoleArgs& args)
{
  GUIIngame& hud = *GetGUIIngame();
  const VString operation = args.GetString(1);
  const VString text = args.JoinFrom(2);
  Avatar* avatar = VaelGame::Get()->m_Avatar;
  // This test must stay first, because the branches for "hurt" and "award" use the avatar without
  // asking again.
  if (!avatar && (operation == "hurt" || operation == "award"))
    ConsolePrint("%s: there is no avatar", args.GetString(0));
  else if (operation == "event")
    hud.m_Notices.ShowEventText(text);
  else if (operation == "subtitle")
    hud.m_Conversation.ShowSubtitle(text);
  else if (operation == "tutorial")
    hud.m_Lessons.ShowTutorialMessage(text, "");
  else if (operation == "lesson")
  {
    // Both screens that can show a lesson get the text, so it doesn't matter which of them the
    // script opens.
    FindSkillMenuMode()->SetInfoText(text.AsChar());
    GetGameModeManager()->FindSkillRingMode()->SetInfoText(text.AsChar());
  }
  else if (operation == "choice")
    hud.m_Conversation.ShowPlayerChoice({args.GetString(2), args.GetString(3), args.GetString(4), args.GetString(5)},
                                        0x3F);
  else if (operation == "ask")
    MessageBoxDialog::Show(GetMainGUIContext(), text, MessageBoxMode::YesNo, false);
  else if (operation == "goal")
    VaelGame::Get()->UpdateMissionGoalPosition("drive", "", {args.GetFloat(2), args.GetFloat(3), args.GetFloat(4)});
  else if (operation == "hurt")
    avatar->m_Health.StartDamageOverTime(args.GetFloat(2), args.GetFloat(3));
  else if (operation == "award")
    avatar->AddExperience("ui_notice_xp_special", args.GetInt(2), 0, false);
  else if (operation == "challenge")
    VaelGame::Get()->m_ChallengeMode = args.GetInt(2) != 0;
  else if (operation == "reset")
    hud.Reset();
  else if (operation == "watch")
    HudWatch::Get().Report();
  else
    ConsolePrint("%s: there is no operation \"%s\"", args.GetString(0), operation.AsChar());
}

void OperateSkills(const ConsoleArgs& args)
{
  const Avatar& avatar = *VaelGame::Get()->m_Avatar;
  const SkillManager& skills = avatar.GetSkillManager();
  // Without an argument, or if GetSkill finds nothing, no skill is used and the command just
  // prints the state below.
  if (Skill* skill = args.GetCount() > 1 ? skills.GetSkill(args.GetString(1)) : nullptr)
    skill->TryActivate(VCast<VisBaseEntity_cl>(ResolveObjectReference(args.GetString(2))));
  // Each name brings its own leading space, which is why the format below has none after
  // "active:".
  VString active;
  for (const std::unique_ptr<Skill>& skill : skills.GetSkills())
    if (skill->m_bActive)
      active += " " + skill->m_Id;
  const IVTimer& timer = *Vision::GetTimer();
  const Skill* inHand = skills.GetSelectedSkill();
  ConsolePrint("blood %i, active:%s, time %.2f, in hand: %s", avatar.m_Blood.BloodPoints,
               active.IsEmpty() ? " none" : active.AsChar(), timer.GetSlowMotion() ? timer.GetSlowMotionScale() : 1.0f,
               inHand ? inHand->m_Id.AsChar() : "none");
}

void PrintHealth(const ConsoleArgs&)
{
  const Avatar& avatar = *VaelGame::Get()->m_Avatar;
  // The game stores the damage, not the remaining points: with 30 damage of 100, this prints
  // "health 70 of 100".
  ConsolePrint("health %.0f of %.0f", avatar.GetMaxHitPoints() - avatar.m_Health.m_fDamageTaken,
               avatar.GetMaxHitPoints());
}

void ShowDialogFile(const ConsoleArgs& args)
{
  const VSmartPtr<IVGUIContext> context = GetMainGUIContext();
  if (args.GetCount() < 2)
    return context->CloseAllDialogs();
  VDialog* dialog = context->ShowDialog(FormatString("GUI\\Dialogs\\%s.xml", args.GetString(1)).AsChar());
  if (!dialog)
    return;
  dialog->FadeIn();
  // Takes the arguments in pairs of item and text. A last item without a text is ignored: with
  // five arguments, the pair at 2 and 3 is set, and the one at 4 is left out.
  for (int i = 2; i + 1 < args.GetCount(); i += 2)
    dialog->Items().Require(args.GetString(i)).SetText(args.GetString(i + 1));
}
}

// The handlers for skills and health need an avatar from their first line on, and are registered
// as AvatarCommand. OperateHud also has operations that work without one, so it checks for itself.
void RegisterHudCommands()
{
  new AvatarCommand(
      "drive_skills",
      "[SKILL TARGET]: use that skill on the target, without a control; then tell the avatar's blood, the "
      "active skills, the speed of time and the skill in hand",
      OperateSkills);
  new AvatarCommand("drive_health", "print the avatar's hit points", PrintHealth);
  new ConsoleCommand("drive_hud",
                     "event TEXT | subtitle TEXT | tutorial ID | lesson ID | choice ID... | ask ID | goal X Y Z | "
                     "hurt DAMAGE SECONDS | award XP | challenge 0/1 | reset | "
                     "watch: tell how often elements have covered each other since the first call",
                     OperateHud);
  new ConsoleCommand("drive_dialog", "NAME [ITEM TEXT]...: open a dialog file; without a name close them all",
                     ShowDialogFile);
}
