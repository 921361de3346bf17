#pragma once

#include "Engine/Base/Types/Type.h"

#include <functional>
#include <optional>

class VaelSaveGame;
class VisTypedEngineObject_cl;

// The order in which a zone's objects are saved and restored. Cutscenes come last because they take hold of the others.
enum class SavingOrder
{
  Scenery,
  Entities,
  Characters,
  Cutscenes
};

// How the world treats the objects of one class. A field that is left empty is inherited from the base class.
template <typename T>
struct ObjectKind
{
  std::function<void(T& object, bool active)> setActive{};                  // when its layer is shown or hidden
  std::function<void(VaelSaveGame& stream, T& object)> exchangeActivity{};  // saves or restores what setActive changes
  std::optional<SavingOrder> savingOrder{};
};

bool RegisterObjectKind(const VType& type, ObjectKind<VisTypedEngineObject_cl> kind);

// Call it from a static initialiser beside the class:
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
