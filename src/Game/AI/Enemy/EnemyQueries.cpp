/*
 * Looks up enemies by text, and the cutscenes and brain components that apply to them.
 */
#include "Game/AI/Enemy/EnemyQueries.h"

#include "Game/AI/Enemy/Enemy.h"
#include "Game/Entities/Components/BrainHooks.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/References/ShapeInfo.h"

Enemy* FindEnemyByReference(const char* text)
{
  if (auto* enemy = VCast<Enemy>(ResolveObjectReference(text)))
    return enemy;
  // A text that is no reference to an enemy is tried as a name, which can yield several
  // references; the first that resolves to an enemy wins.
  for (const VString& reference : GetShapeInfo().Load(text))
  {
    if (auto* enemy = VCast<Enemy>(ResolveObjectReference(reference.AsChar())))
      return enemy;
  }
  return nullptr;
}

Cutscene* FindBrainHookCutscene(const VisBaseEntity_cl& entity, Hook hook)
{
  for (IVObjectComponent* component : entity.GetComponents())
  {
    if (const auto* own = VCast<BrainSpecialization>(component); own && own->m_Hook == hook)
      return own->GetCutscene();
  }
  const std::vector<BrainSpecialization*>& global = BrainSpecialization::GetGlobal();
  // The search runs backwards, so of two global entries for the same hook the later one in the
  // list wins.
  const auto latest =
      std::find_if(global.rbegin(), global.rend(), [hook](auto* entry) { return entry->m_Hook == hook; });
  return latest == global.rend() ? nullptr : (*latest)->GetCutscene();
}

void SetBrainSpecializationsEnabled(const char* componentID, bool enabled)
{
  for (BrainSpecialization* specialization : BrainSpecialization::GetGlobal())
  {
    if (specialization->GetComponentIDText() == componentID)
      specialization->Activated = enabled;
  }
}
