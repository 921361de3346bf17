#pragma once

int CountGuardsLeft();  // those whom the player still has to take down in a challenge
