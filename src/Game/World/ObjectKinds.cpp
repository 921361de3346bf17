/*
 * Keeps a table from engine types to object kinds and applies it to objects. A lookup walks from
 * the object's class up through its base classes and stops at the first one that defines the
 * wanted field, so a class can override one field and inherit the others.
 */
#include "Game/World/ObjectKinds.h"

#include "Engine/Scene/TypedEngineObject.h"

#include <unordered_map>

namespace
{
using AnyObjectKind = ObjectKind<VisTypedEngineObject_cl>;

std::unordered_map<const VType*, AnyObjectKind>& GetObjectKinds()
{
  // Created on first use, because kinds are registered by static initialisers in other files,
  // whose order is not fixed.
  static std::unordered_map<const VType*, AnyObjectKind> kinds;
  return kinds;
}

// Returns the field of the object's class or of the nearest base class that defines it; null if none does.
template <typename Field>
const Field* FindKindField(const VisTypedEngineObject_cl& object, Field AnyObjectKind::*field)
{
  for (const VType* type = object.GetTypeId(); type; type = type->GetBase())
  {
    const auto found = GetObjectKinds().find(type);
    // This tests whether the function or the optional is set, so a saving order of Scenery counts
    // as defined although its value is 0.
    if (found != GetObjectKinds().end() && found->second.*field)
      return &(found->second.*field);
  }
  return nullptr;
}
}

bool RegisterObjectKind(const VType& type, AnyObjectKind kind)
{
  // The first registration of a type stays; a second one is ignored and returns false.
  return GetObjectKinds().emplace(&type, std::move(kind)).second;
}

void SetObjectActive(VisTypedEngineObject_cl* object, bool active)
{
  if (const auto* setActive = object ? FindKindField(*object, &AnyObjectKind::setActive) : nullptr)
    (*setActive)(*object, active);
}

void ExchangeActivity(VaelSaveGame& stream, VisTypedEngineObject_cl& object)
{
  if (const auto* exchange = FindKindField(object, &AnyObjectKind::exchangeActivity))
    (*exchange)(stream, object);
}

SavingOrder GetSavingOrder(const VisTypedEngineObject_cl& object)
{
  const auto* order = FindKindField(object, &AnyObjectKind::savingOrder);
  return order ? **order : SavingOrder::Scenery;
}
