#pragma once

#include "Engine/Scene/Entity.h"
#include "Game/App/ConditionFlags.h"

// The condition flags of the scene ("_scene") or of a zone. They are saved with the game.
class ConditionManager : public VisBaseEntity_cl, public ConditionFlags
{
  V_DECLARE_CLASS

public:
  explicit ConditionManager(const VString& name = "");

  static ConditionManager* GetSceneConditionManager();  // created on first use; only null if there is no game object
  static void DisposeSceneConditionManager();           // called when the scene is unloaded
  // Finds the manager of the scene or of a zone by its name; null if there is none.
  static ConditionManager* Find(std::string_view name);

  bool IsFlagSet(std::string_view name, bool normalise = true) const override;
  void SetFlag(std::string_view name) override;
  void ClearFlag(std::string_view name) override;
  void ClearAllFlags() override { m_Flags.Clear(); }
  VString GetDisplayName() const override { return m_Name; }
  FlagSet& GetFlags() { return m_Flags; }
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

private:
  VString m_Name;
  FlagSet m_Flags;
};

void RegisterConditionConsole();  // registers the command "cm_set"
