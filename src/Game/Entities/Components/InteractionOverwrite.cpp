#include "Game/Entities/Components/InteractionOverwrite.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Game/App/GameModule.h"

V_DEFINE_CLASS(InteractionOverwrite, VaelComponent, GameModule);
V_REGISTER_VARIABLES(InteractionOverwrite, InteractionOverwrite_BuildVarList,
                     "Starts a cutscene when the player interacts with its owner");

InteractionOverwrite* GetInteractionOverwrite(const VisTypedEngineObject_cl* object)
{
  return object ? object->FindComponent<InteractionOverwrite>() : nullptr;
}

void InteractionOverwrite::InteractionOverwrite_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
}

// TODO(cutscenes): read, save and start the cutscene.
void InteractionOverwrite::Serialize(VArchive& archive)
{
  VaelComponent::Serialize(archive);
}

void InteractionOverwrite::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  VaelComponent::MessageFunction(id, paramA, paramB);
}

void InteractionOverwrite::Perform(const char*) {}
void InteractionOverwrite::OnAttach() {}
void InteractionOverwrite::OnDetach() {}
