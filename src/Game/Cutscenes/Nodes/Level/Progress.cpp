/*
 * Cutscene nodes that change what the player has earned or reached: skills, experience, blood
 * points, achievements and the state of the boss fight. The work happens in OnStart, which usually
 * looks up its target anew, such as the avatar or an enemy, and tests it before use. Nodes with a
 * dropdown list also answer an editor's message in MessageFunction, where GetRequestedList yields
 * either the vector to fill or null. The nodes share no state of their own; the results live in
 * the avatar, the enemies, the XP system, Steam and the active AI zone.
 */
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Messages.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/IAIInstance.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/AIZoneMgr.h"
#include "Game/App/Platform/AchievementTracker.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Experience/XPSystem.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneResource.h"

#include <algorithm>

// Nodes that change the player's progress

// Returns the list to fill if an editor asks for the values of the named list, otherwise null.
static std::vector<VString>* GetRequestedList(int message, intptr_t listName, intptr_t values, std::string_view name)
{
  // The meaning of the two integers depends on the message, so it is tested first: listName may
  // only be read as text for VAEL_MSG_DROPDOWN_VALUES. The string_view makes this a comparison of
  // characters, not of addresses.
  const bool isMeant = message == VAEL_MSG_DROPDOWN_VALUES && reinterpret_cast<const char*>(listName) == name;
  return isMeant ? reinterpret_cast<std::vector<VString>*>(values) : nullptr;
}

// Allows or forbids one of the avatar's skills.
class SkillLevelNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&SkillLevelNode::m_Skill>("Skill", "", "Name of the skill to change", "dropdownlist(AvatarSkills)");
    list.Add<&SkillLevelNode::m_Level>("Level", "0", "New skill level.");
  }
  void OnStart() override
  {
    Avatar* avatar = VaelGame::Get()->m_Avatar;
    // The property holds the name without the prefix, so "Cover" looks for the avatar's variable
    // "SkillCover".
    const VString name = kPrefix + m_Skill;
    // The variable is looked up before it is set, so that a misspelt skill shows an error text in
    // the node. SetVariable takes text, hence a level of 1 is passed as "1".
    if (avatar && avatar->GetVariable(name.AsChar()))
      avatar->SetVariable(name.AsChar(), FormatString("%i", m_Level).AsChar());
    else if (avatar)
      AppendErrorText("Skill", FormatString("Unknown avatar skill '%s'", m_Skill.AsChar()));
  }
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override
  {
    Node::MessageFunction(id, paramA, paramB);
    std::vector<VString>* names = GetRequestedList(id, paramA, paramB, "AvatarSkills");
    // The variables belong to the class, not to an object, so the list can be filled without an
    // avatar in the scene.
    const VARIABLE_LIST& variables = *Avatar::s_Type.GetVariables();
    for (int i = 0; names && i < variables.GetCount(); ++i)
    {
      const std::string_view name = variables.Get(i)->GetName();
      // Reverses what OnStart does: "SkillCover" is offered as "Cover". Variables without the
      // prefix are left out.
      if (name.starts_with(kPrefix.View()))
        names->emplace_back(name.substr(kPrefix.View().size()));
    }
  }

private:
  static inline const VString kPrefix = "Skill";
  VString m_Skill;
  int32_t m_Level = 0;
};
V_DEFINE_NODE(SkillLevelNode, Node);

// Makes the avatar learn a skill, if he has enough skill points.
class SkillManagerNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&SkillManagerNode::m_SkillName>(
        "SkillName", "",
        "Name of the skill to learn. Learning a skill will only succeed if the player as sufficient skill points, has "
        "all dependencies, doesn't already know it, ...",
        "dropdownlist(SkillManagerSkills)");
  }
  void OnStart() override
  {
    if (const Avatar* avatar = VaelGame::Get()->m_Avatar)
      avatar->GetSkillManager().LearnSkill(m_SkillName);
  }
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override
  {
    Node::MessageFunction(id, paramA, paramB);
    std::vector<VString>* names = GetRequestedList(id, paramA, paramB, "SkillManagerSkills");
    // The learnable skills come from the avatar's own SkillManager, so the list stays empty while
    // there is no avatar.
    const Avatar* avatar = names ? VaelGame::Get()->m_Avatar : nullptr;
    if (!avatar)
      return;
    for (const SkillManager::LearnableSkill& skill : avatar->GetSkillManager().GetLearnableSkills())
      names->push_back(skill.m_Name);
  }

private:
  VString m_SkillName;
};
V_DEFINE_NODE(SkillManagerNode, Node);

// Gives the player experience and skill points.
class XPNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&XPNode::m_SkillPoints>("SkillPoints", "0",
                                     "Amount of free skill points to award the avatar. If you award XP, you may gain "
                                     "additionally skillpoints on top of this value.");
    list.Add<&XPNode::m_XP>("XP", "0",
                            "Amount of XP to award the avatar. You may gain skillpoints as well, if next skill point "
                            "amount is reached. ");
    list.Add<&XPNode::m_ReadXPFromProperty>("ReadXPFromProperty", " ",
                                            "Instead of specifying the amount of XP directly, read it from the given "
                                            "property of the linked engineObjectId. Obviously, this is used in instant "
                                            "kills.",
                                            " ,,XP,XPSilent,XPAlive,Auto");
  }
  void OnStart() override
  {
    Avatar* avatar = VaelGame::Get()->m_Avatar;
    if (!avatar)
      return;
    // The linked enemy is only looked up if the source asks for a kill. If there is none, the node
    // falls back to its own m_XP, as with Source::Node.
    const auto* enemy = m_ReadXPFromProperty >= Source::Kill ? VaelReference<Enemy>::Get(*this) : nullptr;
    if (enemy)
      AwardKill(*avatar, *enemy);
    else if (m_XP != 0)
      avatar->AddExperience("ui_notice_xp_special", m_XP, m_SkillPoints, false);
  }

private:
  // Adds the experience for a kill. Without an instant kill, the node's own experience is used. Civilians, armoured
  // guards and enemies who are still alive give no experience.
  void AwardKill(Avatar& avatar, const Enemy& enemy) const
  {
    const AICharacterType type = enemy.GetCharacterType();
    // This test must come before ShowKillBonusNotice, or a notice could appear for a kill that
    // gives nothing.
    if (type == kAICharacterType_CivGood || type == kAICharacterType_M17Heavy || enemy.GetState() != kEnemyState_Dead)
      return;
    // Experience for an instant kill is added in up to three parts, and parts of 0 are skipped.
    // With a difficulty bonus of 10, a bonus of 20 and a base of 50, the avatar gets 80 in three
    // calls. Only the last call carries m_SkillPoints, so they are not awarded several times.
    const auto kill = VaelGame::Get()->GetXPSystem().ShowKillBonusNotice();
    if (kill && kill->difficultyBonus != 0)
      avatar.AddExperience("ui_notice_xp_kill_bonus_difficulty", kill->difficultyBonus, 0, true);
    if (kill && kill->bonus != 0)
      avatar.AddExperience(kill->noticeTextId, kill->bonus, 0, true);
    const int xp = kill ? kill->baseXP : m_XP;
    if (xp != 0)
      avatar.AddExperience("ui_notice_xp_kill_base", xp, m_SkillPoints, false);
  }

  int32_t m_SkillPoints = 0;
  int32_t m_XP = 0;
  // OnStart compares these by size, so a stored 1 behaves like Node, while 2 and above count as
  // Kill.
  enum class Source : int32_t
  {
    Node = 0,
    Kill = 2  // applies to all higher values, too
  };
  Source m_ReadXPFromProperty = Source::Node;
};
V_DEFINE_NODE(XPNode, Node);

// Gives the player the experience that "Xp.xml" defines for a step of the story.
class XPAwardAliveNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&XPAwardAliveNode::m_Id>("Id", "", "Id for the award points, must match the id in Resources_Common/Xp.xml",
                                      "Awards");
  }
  void OnStart() override { VaelGame::Get()->GetXPSystem().ShowProgressNotice(m_Id); }

private:
  VString m_Id;
};
V_DEFINE_NODE(XPAwardAliveNode, Node);

// Gives blood points to the avatar or to an enemy. If the points are taken from another enemy, that one is empty
// afterwards.
class BloodPointsNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&BloodPointsNode::m_Mode>("Mode", "Increment",
                                       "Whether to add/subtract or to set the blood points to the given amount. "
                                       "Negative amounts for 'Increment' can be used.",
                                       "Increment/Set");
    list.Add<&BloodPointsNode::m_Amount>(
        "Amount", "0", "How many blood points to change/set. For 'Increment', this can be negative as well.");
    list.Add<&BloodPointsNode::m_TransferSource>(
        "TransferSource", "", "If mode is set to Transfer, the Enemy where the blood points come from.",
        "VaelReference(Enemy)");
  }
  void OnStart() override
  {
    auto* source = VaelReference<Enemy>::Resolve(m_TransferSource, *this, false);
    const int points = m_Amount + (source ? source->m_BloodPoints : 0);
    // The avatar is tried first, and an enemy is only looked for if the node is not linked to him.
    // An enemy with 5 points who gets 50 ends with 55 in increment mode and with 50 in set mode.
    if (auto* avatar = VaelReference<Avatar>::Get(*this, false))
      ChangeAvatar(*avatar, points);
    else if (auto* enemy = VaelReference<Enemy>::Get(*this, false))
      enemy->m_BloodPoints = points + (m_Mode == Mode::Increment ? enemy->m_BloodPoints : 0);
    // Has to come after the points were read above; emptied earlier, the source would have nothing
    // to give.
    if (source)
      source->m_BloodPoints = 0;
  }

private:
  enum class Mode : int32_t
  {
    Increment,
    Set
  };

  // In increment mode, the avatar gets the points of one drain, which depend on his skills.
  void ChangeAvatar(Avatar& avatar, int points) const
  {
    // Set mode turns the wanted total into a difference, because the avatar's methods take
    // changes: from 50 points to 30 is -20, which becomes RemoveBloodPoints(20). The cast drops
    // the fraction of a skill value, so 12.7 gives 12.
    const int change = m_Mode == Mode::Set ? points - avatar.m_Blood.BloodPoints
                                           : static_cast<int>(avatar.GetSkillManager().GetValue("drain_amount"));
    if (change >= 0)
      avatar.AddBloodPoints(change, true);
    else
      avatar.RemoveBloodPoints(-change);
  }

  Mode m_Mode = Mode::Increment;
  int32_t m_Amount = 0;
  VString m_TransferSource;
};
V_DEFINE_NODE(BloodPointsNode, Node);

class AwardAchievementNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&AwardAchievementNode::m_AchievementString>("AchievementString", "", "String id of the achievement",
                                                         "dropdownlist(Achievements)");
  }
  void OnStart() override
  {
    // Null if the Steam API is not initialised; the node then awards nothing.
    ISteamUserStats* statistics = SteamUserStats();
    if (!statistics)
      return;
    // SetAchievement only changes the local copy. StoreStats sends it to Steam, so it has to
    // follow.
    statistics->SetAchievement(m_AchievementString.AsChar());
    statistics->StoreStats();
  }
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override
  {
    Node::MessageFunction(id, paramA, paramB);
    std::vector<VString>* names = GetRequestedList(id, paramA, paramB, "Achievements");
    if (!names)
      return;
    for (const TrackedStatistic& statistic : AchievementTracker::GetStatistics())
      names->emplace_back(statistic.apiName);
  }

private:
  VString m_AchievementString;
};
V_DEFINE_NODE(AwardAchievementNode, Node);

// Marks its object as a terminal that the player has hacked in the boss's zone.
class BossfightBunkerTerminalhackNode : public Node
{
  V_DECLARE_CLASS

public:
  void OnStart() override
  {
    auto* terminal = GetObject<VisBaseEntity_cl>();
    // The hack counts for the zone that owns this cutscene; the terminal's own position is not
    // consulted. If the cutscene has no ZoneResource as parent, nothing is recorded.
    const auto* zone = VCast<ZoneResource>(GetCutscene()->GetParentZone());
    if (!terminal || !zone || !AIZoneMgr::Get())
      return;
    if (AIZone* active = AIZoneMgr::Get()->FindActiveZone(zone->GetZoneName().AsChar()))
      active->AddHackedTerminal(terminal);
  }
};
V_DEFINE_NODE(BossfightBunkerTerminalhackNode, Node);

// Makes the boss abort his attack.
class BossfightBunkerResetMorvikNode : public Node
{
  V_DECLARE_CLASS

public:
  void OnStart() override
  {
    const auto* boss = GetObject<Enemy>();
    if (boss && boss->GetAI())
      boss->GetAI()->AbortForCutscene();
  }
};
V_DEFINE_NODE(BossfightBunkerResetMorvikNode, Node);
