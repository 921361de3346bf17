#pragma once

#include "Engine/Base/VString.h"

VString WriteNodeTable();  // returns the text of docs/nodes.md: all classes of cutscene nodes with their properties
