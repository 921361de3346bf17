#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Scene/TypedEngineObject.h"

class Cutscene;
class GrannyEntity;

// Lets Ilan and the character who talks with him look at each other, as far as their heads turn. Each node of a
// conversation has one of these.
class ConversationLooks
{
public:
  // Call this in every frame. The speaker is null while the player chooses an answer.
  void Update(const Cutscene& cutscene, GrannyEntity* speaker);

private:
  static void Look(GrannyEntity& character, const GrannyEntity& other, hkvVec3& lastTarget);

  VWeakPtr<GrannyEntity> m_Partner;
  bool m_HasSearched = false;  // for somebody to talk to; in a monologue there is nobody
  hkvVec3 m_AvatarTarget;
  hkvVec3 m_PartnerTarget;
};
