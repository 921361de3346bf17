/*
 * Puts each concrete node class through a whole life: play, cancel, save, dispose, restore, and
 * then cancel or skip. The classes come from the type list of the game module, so a new node class
 * is tested without being named here. Play does the work for one node and calls
 * ExpectThatPlayerHasControl after each way in which the cutscene can end, because a node that
 * blocks something must release it on all of them.
 */
#include "Game/World/Saves/ObjectState.h"
#include "Game/World/Saves/SaveStream.h"
#include "tests/Game/Cutscenes/CutsceneTest.h"

namespace
{
class EveryNodeTest : public CutsceneTest
{
protected:
  static std::vector<const VType*> GetNodeClasses()
  {
    std::vector<const VType*> classes;
    GameModule.ForEachType([&](const VType& type) {
      if (type.IsDerivedFrom(Node::s_Type) && !type.IsAbstract())
        classes.push_back(&type);
    });
    return classes;
  }

  // Returns properties that refer to missing objects.
  static VString GetMissingTargets(const VType& type)
  {
    // Each attribute brings its own leading space, so the result can directly follow another
    // attribute. A reference variable called Target would add " Target='nobody'".
    VString properties;
    for (int i = 0; i < type.GetVariables()->GetCount(); ++i)
    {
      const VisVariable_cl& variable = *type.GetVariables()->Get(i);
      if (std::string_view(variable.GetHints()).starts_with("VaelReference"))
        properties += FormatString(" %s='nobody'", variable.GetName());
    }
    return properties;
  }

  // Serves both directions: an empty stream takes the state in, and one made from saved data gives
  // it back. Reading relies on the same order as writing, first the cutscene and then its nodes,
  // so both cutscenes must be loaded from the same text.
  void ExchangeState(VaelSaveGame& stream, Cutscene& cutscene)
  {
    ExchangeOwnState(stream, cutscene);
    for (Node* node : cutscene.GetGraph().GetNodes())
      ExchangeOwnState(stream, *node);
  }

  void ExpectThatPlayerHasControl()
  {
    for (int kind = 0; kind < kBlockKindCount; ++kind)
      EXPECT_FALSE(GetGame().IsBlocked(static_cast<BlockKind>(kind))) << kind;
    EXPECT_FALSE(GetGame().m_IsSkipBlocked);
    EXPECT_EQ(GetGame().m_TutorialFilter, nullptr);
    if (Vision::GetTimer()->GetSlowMotion())
      RunSeconds(0.6f);  // time for the cutscene to fade out
    EXPECT_FALSE(Vision::GetTimer()->GetSlowMotion());
  }

  // The first frames let the restored nodes run, so that the skip meets a cutscene in progress.
  void PlayAndSkip()
  {
    RunFrames(3);
    GetGame().m_SkipRequest = SkipRequest::Step;
    RunFrames(3);
  }

  void Play(const VString& node)
  {
    GetGameModeManager()->SwitchMode(kGameMode_Play);  // some nodes change the game mode
    Cutscene* cutscene = StartCutscene(node);
    RunFrames(3);
    cutscene->Cancel();  // the cutscene may still be running
    ExpectThatPlayerHasControl();

    cutscene->Start();
    RunFrames(3);
    VaelSaveGame saved;
    // The state has to be taken before the cutscene is disposed of, as the nodes belong to it.
    ExchangeState(saved, *cutscene);
    cutscene->DisposeObject();
    RunFrames();
    ExpectThatPlayerHasControl();

    // Both passes of the loop read the same data, each through a stream of its own that starts at
    // the beginning.
    const auto data = saved.TakeData();
    // Cancelled at once means that the player quits or loads another game.
    for (const bool isCancelledAtOnce : {true, false})
    {
      cutscene = LoadCutscene(node);
      VaelSaveGame restored(data);
      ExchangeState(restored, *cutscene);
      // A node must read exactly what it wrote. Reading more overruns the data, and reading less
      // leaves a rest, which would shift the state of the nodes after it.
      EXPECT_FALSE(restored.HasOverrun());
      EXPECT_EQ(restored.GetRemaining(), 0u);
      if (isCancelledAtOnce)
        cutscene->Cancel();
      else
        PlayAndSkip();
      cutscene->DisposeObject();
      RunFrames();
      ExpectThatPlayerHasControl();
    }
  }
};
}

// Tests every class of nodes with its default values and with missing targets.
TEST_F(EveryNodeTest, StartsSavesSkipsAndEndsWithoutHarm)
{
  for (const VType* type : GetNodeClasses())
  {
    SCOPED_TRACE(type->GetClassName());
    // Covers a node without duration and one that isn't ended by its length, which leaves the
    // ending to Cancel or to the skip.
    for (const char* length : {"0", "-1"})
      Play(FormatString("<%s nodeId='1' Length='%s'/>", type->GetClassName(), length));
    Play(FormatString("<%s nodeId='1' Length='0.1'%s/>", type->GetClassName(), GetMissingTargets(*type).AsChar()));
  }
}
