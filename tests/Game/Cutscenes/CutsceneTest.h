#pragma once

#include "Game/Cutscenes/NodeClass.h"
#include "Game/World/ProgramCallbacks.h"
#include "tests/Support/GameTest.h"

// A node that records what happens to it.
class ProbeNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&ProbeNode::m_Outcome>("Outcome", "", "The channel with which it finishes");
    list.Add<&ProbeNode::m_Emits>("Emits", "", "The channel that it emits in its first step");
    list.AddCurve<&ProbeNode::m_Curve>("Curve", "", "", 5);
  }
  void OnStart() override
  {
    Log("+");
    m_StepCount = 0;
    SetOutcomeChannel(m_Outcome);
  }
  void ExecEachFrame() override
  {
    if (++m_StepCount == 1 && !m_Emits.IsEmpty())
      EmitChannel(m_Emits);
  }
  void OnAbort() override { Log("x"); }
  void OnEnd() override { Log("-"); }

  static inline VString s_Log;  // "+1 " for a start, "x1 " for an abort, "-1 " for an end
  VSmartPtr<Curve2D> m_Curve;

private:
  void Log(const char* event) const { s_Log += event + VString(std::to_string(m_NodeId)) + " "; }

  VString m_Outcome;
  VString m_Emits;
  int m_StepCount = 0;
};

// Tests with cutscenes that are loaded from level data.
class CutsceneTest : public GameTest, public IVisCallbackHandler_cl
{
protected:
  CutsceneTest()
  {
    ProbeNode::s_Log = "";
    g_Callbacks.OnCutsceneEnded.RegisterCallback(this);
  }

  // Loads the cutscene "scene" with the given nodes. Properties are attributes: <ProbeNode nodeId='1' ands='2'
  // Length='1'/>
  Cutscene* LoadCutscene(const VString& nodes, const VString& properties = "")
  {
    LoadObjects("<Object class='Cutscene' id='1' key='scene'>" + properties + nodes + "</Object>");
    return Find<Cutscene>("scene");
  }
  Cutscene* StartCutscene(const VString& nodes, const VString& properties = "")
  {
    Cutscene* cutscene = LoadCutscene(nodes, properties);
    RunFrames();  // cutscenes do nothing in their first frame
    cutscene->Start();
    return cutscene;
  }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    ProbeNode::s_Log += static_cast<CutsceneEndedData&>(*data).m_IsCancelled ? "cancelled " : "ended ";
  }
};
