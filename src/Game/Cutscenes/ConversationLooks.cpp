#include "Game/Cutscenes/ConversationLooks.h"

#include "Game/Animations/GrannyEntity.h"
#include "Game/App/MathHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/Node.h"
#include "Game/World/VaelGame.h"

#include <utility>

// Returns the first character other than the avatar who has a line in the cutscene, or null.
static GrannyEntity* FindPartner(const Cutscene& cutscene, const GrannyEntity& avatar)
{
  for (Node* node : cutscene.GetGraph().GetNodes())
  {
    if (std::string_view(node->GetTypeId()->GetClassName()) != "DialogTake")
      continue;
    auto* speaker = VaelReference<GrannyEntity>::Get(*node, false);
    if (speaker && speaker != &avatar)
      return speaker;
  }
  return nullptr;
}

void ConversationLooks::Update(const Cutscene& cutscene, GrannyEntity* speaker)
{
  constexpr float kFarthest = 600.0f;
  Avatar* avatar = VaelGame::Get()->m_Avatar;
  if (!avatar || !avatar->IsAlive())
    return;
  if (speaker && speaker != avatar)
    m_Partner = speaker;
  else if (!std::exchange(m_HasSearched, true))
    m_Partner = FindPartner(cutscene, *avatar);
  GrannyEntity* partner = m_Partner.Get();
  if (!partner || partner->GetPosition().GetDistanceTo(avatar->GetPosition()) > kFarthest)
    return;
  Look(*avatar, *partner, m_AvatarTarget);
  Look(*partner, *avatar, m_PartnerTarget);
}

// A node that lets the character look at something else has priority. It shows by a target that isn't the last one.
void ConversationLooks::Look(GrannyEntity& character, const GrannyEntity& other, hkvVec3& lastTarget)
{
  constexpr float kReach = 75.0f;  // degrees
  if (character.m_Look.m_LookState == LookState::Looking && character.m_Look.m_LookTarget != lastTarget)
    return;
  if (Flatten(other.GetPosition() - character.GetPosition()).GetAngleBetween(character.GetDirection()) > kReach)
    return;
  lastTarget = other.GetBonePosition(BONE_HEAD);
  character.LookAt(lastTarget);
}
