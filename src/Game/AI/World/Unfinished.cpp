// TODO(ai): delete this file once guards have bodies of their own for these.

#include "Game/AI/AIKnowledge.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/World/Search/AICovers.h"

[[gnu::weak]] void Enemy::SetActive(bool, bool) {}
[[gnu::weak]] Weapon* Enemy::GetWeapon() const
{
  return nullptr;
}
[[gnu::weak]] AICoverSpotLink& AICoverSpotLink::operator=(AICoverSpot* spot)
{
  m_Node.LinkTo(spot ? &spot->referrers : nullptr);
  return *this;
}
