#pragma once

#include "Engine/Base/Math/Bounds.h"
#include "Engine/Base/Tasks.h"
#include "Game/Rendering/Lights/LitRegion.h"

#include <array>
#include <span>
#include <vector>

struct TiledLightRecord : LightValues
{
  LitRegion region;  // calculated by the culling task
};

using LightBatch = std::span<const TiledLightRecord* const>;

// The lights of one type. The values for the tile test are in separate arrays, so that the compiler can vectorise it.
struct LightTestList
{
  static constexpr int kCapacity = 200;  // a multiple of kBlockSize
  static constexpr int kBlockSize = 8;

  int count = 0;
  std::array<TiledLightRecord, kCapacity> lights;
  std::array<hkvVec3, kCapacity> centers;  // of the lights' bounding spheres, in world space
  std::array<float, kCapacity> x = {};     // in camera space
  std::array<float, kCapacity> y = {};
  std::array<float, kCapacity> z = {};
  std::array<float, kCapacity> radius = {};
};

// A screen tile, as an infinite pyramid with its apex at the camera. Camera space has x right, y down and z forward.
struct LightTile
{
  LitRegion region;                   // the tile's pixels at any depth
  std::array<hkvVec3, 4> sidePlanes;  // outward unit normals: left, top, right, bottom
  std::array<hkvVec3, 4> cornerRays;  // unit vectors: top left, top right, bottom right, bottom left

  LightBatch points;  // the lights that touch the tile
  LightBatch spots;
};

// Assigns lights to screen tiles on a worker thread. The main thread fills the lists and schedules the task. It must
// wait for the task before it reads the tiles or calls any other function.
class TileLightCullingTask : public VThreadedTask
{
public:
  static constexpr int kMaxPoints = 196;
  static constexpr int kMaxSpots = 196;
  static constexpr int kMaxDirectionals = 32;
  // Limit for all lights together; spotlights are dropped first, then point lights.
  static constexpr int kMaxLights = 256;

  // Sizes are in pixels and angles in degrees. The last column and row may extend past the screen.
  void SetGridParameters(int renderWidth, int renderHeight, int tileWidth, int tileHeight, float fovX, float fovY);
  const LitView& GetView() const { return m_View; }
  int GetTilesAcross() const { return m_TilesAcross; }
  int GetTilesDown() const { return m_TilesDown; }

  // Collect the frame's lights. Lights beyond the capacity are dropped.
  void BeginFrame(const hkvMat4& worldToCamera);
  void AddPoint(const LightValues& light, float range);
  void AddSpot(const LightValues& light, float range);
  void AddDirectional(const LightValues& light);

  void Run() override;

  // Results
  std::span<const LightTile> GetTiles() const { return m_Tiles; }    // row by row
  LightBatch GetDirectionals() const { return m_DirectionalBatch; }  // these affect every tile
  bool m_AreResultsReady = false;                                    // the caller must reset it after drawing

private:
  void RebuildGrid();
  void ComputeTileFrusta();
  void PlaceInView(LightTestList& list, LitRegion (LitView::*findRegion)(const LightValues&) const) const;
  LightBatch FindLights(const LightTile& tile, const LightTestList& list);

  LitView m_View;
  int m_TileWidth = 0;
  int m_TileHeight = 0;
  int m_TilesAcross = 0;
  int m_TilesDown = 0;
  std::vector<LightTile> m_Tiles;
  std::vector<const TiledLightRecord*> m_Entries;  // kMaxLights entries for each tile
  size_t m_EntryCount = 0;

  LightTestList m_Points;
  LightTestList m_Spots;
  std::array<TiledLightRecord, kMaxDirectionals> m_Directionals;
  int m_DirectionalCount = 0;
  LightBatch m_DirectionalBatch;
};

// Returns the bounding sphere of a spotlight's cone.
hkvBoundingSphere GetSpotSphere(const LightValues& light, float range);
