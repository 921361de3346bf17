#pragma once

class Cutscene;
class Enemy;
class VisBaseEntity_cl;
enum Hook : int;

Enemy* FindEnemyByReference(const char* text);  // also by its name in the scene; or null

// The cutscene that designers want an enemy to play at a hook. The enemy's own wish counts more than one that holds for
// all. May be null.
Cutscene* FindBrainHookCutscene(const VisBaseEntity_cl& entity, Hook hook);
void SetBrainSpecializationsEnabled(const char* componentID, bool enabled);  // of those that hold for all
