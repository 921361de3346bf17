#pragma once

#include "Engine/Base/Math/Bounds.h"
#include "Engine/Base/Tasks.h"
#include "Game/Rendering/Lights/LitRegion.h"

#include <array>
#include <span>
#include <vector>

struct TiledLightRecord : LightValues
{
  LitRegion region;  // found by the culling task
};

using LightBatch = std::span<const TiledLightRecord* const>;

// Lights of one kind. What the test of the tiles needs stands in arrays of its own, so that the processor can work on
// several lights at once.
struct LightTestList
{
  static constexpr int kCapacity = 200;  // whole blocks of kBlockSize
  static constexpr int kBlockSize = 8;

  int count = 0;
  std::array<TiledLightRecord, kCapacity> lights;
  std::array<hkvVec3, kCapacity> centers;  // of the spheres that the lights reach, in the world
  std::array<float, kCapacity> x = {};     // in camera space
  std::array<float, kCapacity> y = {};
  std::array<float, kCapacity> z = {};
  std::array<float, kCapacity> radius = {};
};

// A part of the screen, as a pyramid of endless height with its tip in the camera. Camera space: x right, y down, z
// forward.
struct LightTile
{
  LitRegion region;                   // its pixels, at any distance
  std::array<hkvVec3, 4> sidePlanes;  // normals of length 1, outwards: left, top, right, bottom
  std::array<hkvVec3, 4> cornerRays;  // of length 1: top left, top right, bottom right, bottom left

  LightBatch points;  // that reach it
  LightBatch spots;
};

// Finds out which lights reach which tile of the screen, on a worker thread. The main thread fills the lists, schedules
// the task, and waits for it before it reads the tiles or calls anything here again.
class TileLightCullingTask : public VThreadedTask
{
public:
  static constexpr int kMaxPoints = 196;
  static constexpr int kMaxSpots = 196;
  static constexpr int kMaxDirectionals = 32;
  static constexpr int kMaxLights = 256;  // of all kinds; spots are left out first, then points

  // Sizes in pixels, angles in degrees. The last column and row may reach over the border of the picture.
  void SetGridParameters(int renderWidth, int renderHeight, int tileWidth, int tileHeight, float fovX, float fovY);
  const LitView& GetView() const { return m_View; }
  int GetTilesAcross() const { return m_TilesAcross; }
  int GetTilesDown() const { return m_TilesDown; }

  // The lights of a frame. Those that find no room are left out.
  void BeginFrame(const hkvMat4& worldToCamera);
  void AddPoint(const LightValues& light, float range);
  void AddSpot(const LightValues& light, float range);
  void AddDirectional(const LightValues& light);

  void Run() override;

  // Results
  std::span<const LightTile> GetTiles() const { return m_Tiles; }    // row by row
  LightBatch GetDirectionals() const { return m_DirectionalBatch; }  // which reach all of them
  bool m_AreResultsReady = false;                                    // cleared by whoever has drawn them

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
  std::vector<const TiledLightRecord*> m_Entries;  // room for kMaxLights a tile
  size_t m_EntryCount = 0;

  LightTestList m_Points;
  LightTestList m_Spots;
  std::array<TiledLightRecord, kMaxDirectionals> m_Directionals;
  int m_DirectionalCount = 0;
  LightBatch m_DirectionalBatch;
};

// Around everything that a spotlight reaches.
hkvBoundingSphere GetSpotSphere(const LightValues& light, float range);
