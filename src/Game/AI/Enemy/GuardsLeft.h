#pragma once

class Enemy;

// The guards whom the player still has to take down in a challenge. Somebody in a takedown that is sure to succeed no
// longer counts, so that the player sees the effect of his blow at once.
bool IsGuardLeft(const Enemy& enemy);
int CountGuardsLeft();
