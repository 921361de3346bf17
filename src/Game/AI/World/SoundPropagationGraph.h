#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"

// How far sounds travel through the level: inside a visibility zone in a straight line, between zones through their
// portals. The AI module owns the only one.
class AISoundPropagationGraph : public IVisCallbackHandler_cl
{
public:
  AISoundPropagationGraph();
  ~AISoundPropagationGraph() override;
  static AISoundPropagationGraph* Get();  // null before the AI has started and after it has ended
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  void Rebuild();  // after a scene has loaded
  // False when the sound does not reach the receiver. The path is shown for the duration in seconds; a negative one
  // shows nothing.
  bool ComputeSoundPath(const hkvVec3& source, const hkvVec3& receiver, float* distance, float drawDuration) const;
};
