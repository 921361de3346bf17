#pragma once

#include "Engine/Navigation/PathSearch.h"

// Turns a corridor of neighbouring nodes, from the request's start to its goal, into the request's path: straight legs
// between the corners of obstacles, cut into pieces of at most the subdivision length.
std::vector<SearchPathPoint> MakeTautPath(const NavMeshContainer& mesh, const SearchRequest& request,
                                          std::span<const NavMeshNode* const> corridor, float subdivisionLength);
