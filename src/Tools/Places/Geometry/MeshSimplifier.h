#pragma once

#include "Engine/Scene/Meshes/MeshFile.h"

#include <map>
#include <vector>

// Simplifies the bare shape of a piece of a mesh, across the edges at which normals, texture or baked light are
// interrupted. Each new triangle then takes these from the old patch that it lies in.
class MeshSimplifier
{
public:
  using Indices = std::vector<uint32_t>;  // three vertices of the mesh for each triangle

  MeshSimplifier(VMeshData& mesh, const Indices& piece);

  // The error is in centimetres. A bar or twig that is thinner keeps its thickness. Adds vertices to the mesh.
  Indices Simplify(float error);

private:
  using Place = uint32_t;  // index of a position

  struct Vertex
  {
    uint32_t index;  // in the mesh
    uint32_t patch;  // a vertex that stands for all that hang together with it by common vertices
  };

  void AddCorners();
  void AddPatches();
  uint32_t FindRoot(uint32_t vertex);

  Indices SimplifyShape(float error) const;
  hkvVec3 GetNormalTimesArea(const Place* triangle) const;
  float GetSize(const Indices& triangles) const;

  void Dress(uint32_t* triangle, float error);
  uint32_t FindNearest(uint32_t patch, Place place, const hkvVec3& normal, float error) const;
  float GetMisfit(uint32_t vertex, Place place, const hkvVec3& normal, float error) const;
  uint32_t MoveTo(Place place, uint32_t index);

  VMeshData& m_Mesh;
  const Indices m_Piece;
  std::vector<hkvVec3> m_Positions;
  Indices m_Triangles;  // three places each
  std::vector<Vertex> m_Vertices;
  Indices m_Corners;                  // the triangles' vertices
  std::vector<Indices> m_VerticesAt;  // for each place
  std::vector<Indices> m_Patches;     // vertices by patch
  std::map<std::pair<Place, uint32_t>, uint32_t> m_Moved;
};

// Splits triangles into what hangs together, though it may have several vertices in one place.
std::vector<MeshSimplifier::Indices> SplitIntoPieces(const VMeshData& mesh, const MeshSimplifier::Indices& indices);
