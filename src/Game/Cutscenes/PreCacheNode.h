#pragma once

#include "Engine/Base/Callback.h"
#include "Game/Cutscenes/Node.h"
#include "Game/Cutscenes/NodeRoutines.h"

// Base of nodes that load files in advance, when the first zone is loaded after the node was created.
class PreCacheNode : public Node, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  PreCacheNode();
  bool IsFinished() override;  // also waits for the files

  virtual bool WantsPreCacheOnZoneLoad() { return true; }
  virtual bool StartPreCache() { return false; }      // returns true if the node must wait for its files
  virtual bool IsPreCachePending() { return false; }  // true while the node waits for its files

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
};

// Base of nodes that play animations. They begin when their animations are loaded.
class AnimationPreCacheNode : public PreCacheNode
{
public:
  void OnStart() override;
  void OnAbort() override { m_Load.Finish(); }
  bool StartPreCache() override;
  bool IsPreCachePending() override;
  void GetDependencies(VResourceSnapshot& snapshot) override;

protected:
  void SkipPreCache() { m_Load.Finish(); }  // for nodes that were already playing when the game was saved
  // Names of the animations before adaptation to the character's animation set.
  virtual std::vector<VString> GetAnimationNames() = 0;
  virtual void Begin() = 0;

private:
  std::vector<VString> GetFileNames();

  NodeAnimationLoad m_Load;
};
