#pragma once

class Place;

// Warns about parts that hang in the air, or stand in each other without being meant to.
bool CheckPlacement(const Place& place);
