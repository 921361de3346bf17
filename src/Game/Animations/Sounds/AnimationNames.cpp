/*
 * Sorts animation names into sets by their prefixes, and finds the counterpart of a name in
 * another set by swapping one word. A swapped name is used only if GrannyFileCache lists it;
 * otherwise the caller gets its own name back.
 */
#include "Game/Animations/Sounds/AnimationNames.h"

#include "Game/Animations/Files/GrannyFileCache.h"
#include "Game/Animations/GrannyEntity.h"

static constexpr size_t kNamePrefixLength = 4;  // length of "foe_" and "ziv_"

AnimationSet AnimationSetOfName(std::string_view name)
{
  // The length test also protects the substr below and the replace in AdaptAnimationName, since no
  // swap starts from the avatar's set.
  if (name.size() < kNamePrefixLength || name.starts_with("pla"))
    return AnimationSet::Avatar;
  if (name.starts_with("gho"))
    return AnimationSet::Ghoul;

  const std::string_view rest = name.substr(kNamePrefixLength);
  if (name.starts_with("foe") && rest.starts_with("pis_"))
    return AnimationSet::PistolEnemy;
  // "female" contains "male", so the first search finds both words and the second tells them
  // apart.
  if (name.starts_with("ziv") && rest.find("male") != rest.npos)
    return rest.find("female") != rest.npos ? AnimationSet::Female : AnimationSet::Male;
  return AnimationSet::Enemy;
}

VString AdaptAnimationName(const VString& name, AnimationSet set)
{
  // Replaces as many characters as the old word has, without comparing them, because some names have another word
  // there.
  constexpr struct
  {
    AnimationSet from, to;
    std::string_view oldWord, newWord;
  } kSwaps[] = {{AnimationSet::PistolEnemy, AnimationSet::Enemy, "pis", "rif"},
                {AnimationSet::Enemy, AnimationSet::PistolEnemy, "rif", "pis"},
                {AnimationSet::Male, AnimationSet::Female, "male", "female"},
                {AnimationSet::Female, AnimationSet::Male, "female", "male"}};

  for (const auto& swap : kSwaps)
  {
    if (swap.to != set || swap.from != AnimationSetOfName(name))
      continue;
    std::string adapted(name.View());
    // "foe_rif_walk" becomes "foe_pis_walk", and "ziv_male_walk" becomes "ziv_female_walk".
    adapted.replace(kNamePrefixLength, swap.oldWord.size(), swap.newWord);
    if (GrannyFileCache::IsListed(adapted))
      return adapted;
  }
  return name;
}

VString AdaptAnimationName(const VString& name, const GrannyEntity* entity)
{
  return entity ? AdaptAnimationName(name, entity->GetAnimationSet()) : name;
}
