#include "Game/Entities/VaelDoor.h"

#include "Engine/Base/Types/Variables.h"
#include "Game/App/GameModule.h"

V_DEFINE_CLASS(VaelDoor, VaelBaseEntity, GameModule);
V_REGISTER_VARIABLES(VaelDoor, VaelDoor_BuildVarList, "A door that slides or swings");

// TODO(entities): move, link, save and sound the door.
VaelDoor::VaelDoor() = default;
VaelDoor::~VaelDoor() = default;

void VaelDoor::VaelDoor_BuildVarList(VARIABLE_LIST& list)
{
  VaelBaseEntity_BuildVarList(list);
}

void VaelDoor::InitFunction()
{
  VaelBaseEntity::InitFunction();
}

void VaelDoor::DeInitFunction()
{
  VaelBaseEntity::DeInitFunction();
}

void VaelDoor::ThinkFunction() {}

void VaelDoor::Serialize(VArchive& archive)
{
  VaelBaseEntity::Serialize(archive);
}

void VaelDoor::OnVariableValueChanged(VisVariable_cl* variable, const char* text)
{
  VaelBaseEntity::OnVariableValueChanged(variable, text);
}

void VaelDoor::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  VaelBaseEntity::MessageFunction(id, paramA, paramB);
}

void VaelDoor::OnHandleCallback(IVisCallbackDataObject_cl*) {}

void VaelDoor::Open(bool, const hkvVec3*) {}
void VaelDoor::Close(bool) {}
void VaelDoor::Toggle(const hkvVec3*) {}
void VaelDoor::Enable() {}
void VaelDoor::Disable() {}
