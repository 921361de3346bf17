#pragma once

class Place;

// Warns about parts that float in the air, and about unintended overlaps.
bool CheckPlacement(const Place& place);
