#pragma once

#include "Engine/Base/Callback.h"
#include "Game/Cutscenes/Node.h"
#include "Game/Cutscenes/NodeRoutines.h"

// A node that loads animation files ahead of time, at the first zone that is loaded after its construction.
class PreCacheNode : public Node, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  PreCacheNode();
  bool IsFinished() override;  // not before its files are there

  virtual bool WantsPreCacheOnZoneLoad() { return true; }
  virtual bool StartPreCache() { return false; }      // true if the node has to wait for its files
  virtual bool IsPreCachePending() { return false; }  // true while it waits

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
};

// A node that plays animations. It begins once their files are there.
class AnimationPreCacheNode : public PreCacheNode
{
public:
  void OnStart() override;
  void OnAbort() override { m_Load.Finish(); }
  bool StartPreCache() override;
  bool IsPreCachePending() override;
  void GetDependencies(VResourceSnapshot& snapshot) override;

protected:
  void SkipPreCache() { m_Load.Finish(); }               // for one that a loaded game finds at work
  virtual std::vector<VString> GetAnimationNames() = 0;  // for any character
  virtual void Begin() = 0;

private:
  std::vector<VString> GetFileNames();

  NodeAnimationLoad m_Load;
};
