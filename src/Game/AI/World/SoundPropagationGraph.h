#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"

class VisPortal_cl;
class VisVisibilityZone_cl;

// Computes how far sounds travel through the level: in a straight line inside a visibility zone, and through portals
// between zones. AIModule owns the only instance.
class AISoundPropagationGraph : public IVisCallbackHandler_cl
{
public:
  AISoundPropagationGraph();
  ~AISoundPropagationGraph() override;
  static AISoundPropagationGraph* Get();  // null before the AI has started and after it has shut down
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  void Rebuild();  // must be called after a scene has loaded
  // Returns false if the sound does not reach the receiver. The path is drawn for the duration in seconds; a negative
  // duration draws nothing.
  bool ComputeSoundPath(const hkvVec3& source, const hkvVec3& receiver, float* distance, float drawDuration) const;

private:
  // Connects two portals of a visibility zone, between the nearest points of their boxes.
  struct SoundGraphEdge
  {
    int from;
    int to;
    double length;
    hkvVec3 start;
    hkvVec3 end;
  };
  struct SoundGraphNode
  {
    const VisPortal_cl* portal;
    AIVector<SoundGraphEdge> edges;
  };
  struct Way  // the shortest way to a node
  {
    double distance = 0.0;
    const SoundGraphEdge* lastEdge = nullptr;  // null if the search has not reached the node
  };

  void Clear();
  void AddEdges(int from, const VisVisibilityZone_cl& zone);
  AIVector<Way> FindWays(int from) const;
  const VisPortal_cl& GetPortal(int index) const { return *m_Nodes[static_cast<size_t>(index)].portal; }
  bool CollectPortals(const std::vector<VisVisibilityZone_cl*>& zones, std::vector<int>& portals) const;
  void DrawPath(const hkvVec3& source, const hkvVec3& receiver, int from, int to, float duration) const;
  void DrawUnconnectedPortals() const;

  AIMap<const VisPortal_cl*, int> m_PortalIndex;
  AIVector<SoundGraphNode> m_Nodes;                    // one for each portal that joins two zones
  AIVector<const VisPortal_cl*> m_UnconnectedPortals;  // portals that have a zone on one side only
  AIVector<AIVector<float>> m_Distances;               // distances between nodes; 0 if there is no way
};
