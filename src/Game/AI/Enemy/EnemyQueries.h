#pragma once

class Cutscene;
class Enemy;
class VisBaseEntity_cl;
enum Hook : int;

Enemy* FindEnemyByReference(const char* text);  // accepts object references and names; may be null

// Returns the cutscene that the level's designers have chosen for a hook, or null. A choice for this enemy takes
// precedence over one for all enemies.
Cutscene* FindBrainHookCutscene(const VisBaseEntity_cl& entity, Hook hook);
// Affects the components that apply to all enemies.
void SetBrainSpecializationsEnabled(const char* componentID, bool enabled);
