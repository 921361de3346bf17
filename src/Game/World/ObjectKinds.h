#pragma once

#include "Engine/Base/Types/Type.h"

#include <functional>
#include <optional>

class VaelSaveGame;
class VisTypedEngineObject_cl;

// The order in which the objects of a zone are saved and restored. Cutscenes come last, because they refer to the
// others.
enum class SavingOrder
{
  Scenery,
  Entities,
  Characters,
  Cutscenes
};

// Defines how zone layers and saved games treat the objects of a class. Empty fields are inherited from the base class.
template <typename T>
struct ObjectKind
{
  std::function<void(T& object, bool active)> setActive{};  // called when the object's layer is shown or hidden
  // Saves or restores the state that setActive changes.
  std::function<void(VaelSaveGame& stream, T& object)> exchangeActivity{};
  std::optional<SavingOrder> savingOrder{};
};

bool RegisterObjectKind(const VType& type, ObjectKind<VisTypedEngineObject_cl> kind);

// Registers an object kind. Call this from a static initialiser in the file of the class:
//   static const bool s_IsDoorKindRegistered = RegisterObjectKind<VaelDoor>({.setActive = ...});
template <typename T>
bool RegisterObjectKind(const ObjectKind<T>& kind)
{
  ObjectKind<VisTypedEngineObject_cl> untyped{.savingOrder = kind.savingOrder};
  if (kind.setActive)
    untyped.setActive = [call = kind.setActive](auto& object, bool active) { call(static_cast<T&>(object), active); };
  if (kind.exchangeActivity)
    untyped.exchangeActivity = [call = kind.exchangeActivity](VaelSaveGame& stream, auto& object) {
      call(stream, static_cast<T&>(object));
    };
  return RegisterObjectKind(T::s_Type, std::move(untyped));
}

// Shows and starts an object, or hides and stops it. The object may be null.
void SetObjectActive(VisTypedEngineObject_cl* object, bool active);
void ExchangeActivity(VaelSaveGame& stream, VisTypedEngineObject_cl& object);
SavingOrder GetSavingOrder(const VisTypedEngineObject_cl& object);
