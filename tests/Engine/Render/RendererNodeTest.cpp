/*
 * Checks in which order contexts, renderer nodes and post-processing effects are drawn, announced
 * and ended. The loops, handler and effects defined here do no real work: each appends a short
 * mark to g_Story, and a test compares the whole string. A test that has several steps clears the
 * story between them. The last two tests look at pixels instead, to see at which hook colors are
 * copied and whether debug shapes respect a node's own depth.
 */
#include "Engine/Base/Vision.h"
#include "Engine/Render/Overlay/DebugDraw.h"
#include "Engine/Render/PostProcess.h"
#include "tests/Support/WorldFixture.h"

#include <functional>

namespace
{
std::string g_Story;  // events in the order in which they happened

class TellingLoop : public IVisRenderLoop_cl
{
  V_DECLARE_CLASS

public:
  // Writes the context's name first and then runs the function that the context's user data points
  // to. The data must be a std::function<void()> that lives until drawing is over. With it a test
  // can act in the middle of a frame.
  void OnDoRenderLoop(void* userData) override
  {
    g_Story += VisRenderContext_cl::GetCurrentContext()->GetName();
    if (userData)
      (*static_cast<std::function<void()>*>(userData))();
  }
};
V_DEFINE_CLASS(TellingLoop, IVisRenderLoop_cl, Vision::EngineModule);

class TellingHandler : public IVisCallbackHandler_cl
{
public:
  TellingHandler()
  {
    Vision::Callbacks.OnVisibilityPerformed.RegisterCallback(this);
    Vision::Callbacks.OnRendererNodeSwitching.RegisterCallback(this);
    Vision::Callbacks.OnRendererNodeChanged.RegisterCallback(this);
    Vision::Callbacks.OnBeforeRendererNodeDeleted.RegisterCallback(this);
  }
  // All four callbacks arrive here and are told apart by their sender. The last branch stands for
  // OnRendererNodeChanged. For a switch, "node:" is written only if the announced node is already
  // the current one, otherwise "?".
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    if (data->m_pSender == &Vision::Callbacks.OnVisibilityPerformed)
      g_Story += FormatString("(%s)", VisRenderContext_cl::GetCurrentContext()->GetName()).AsChar();
    else if (data->m_pSender == &Vision::Callbacks.OnRendererNodeSwitching)
      g_Story += VisRenderer_cl::GetCurrentNode() == static_cast<VRendererNodeData*>(data)->m_Node ? "node:" : "?";
    else if (data->m_pSender == &Vision::Callbacks.OnBeforeRendererNodeDeleted)
      g_Story += "gone";
    else
      g_Story += FormatString("slot%i", static_cast<VRendererNodeData*>(data)->m_Slot).AsChar();
  }
};

// Marks its start with +, its end with - and each run with !, followed by its priority. The
// overrides set m_IsInitialized themselves.
class TellingEffect : public VPostProcessingBaseComponent
{
  V_DECLARE_CLASS

public:
  TellingEffect() = default;
  // The base class gets the node before the priority is set, so the order of the effects can not
  // be settled at that moment.
  TellingEffect(IVRendererNode* node, float priority) : VPostProcessingBaseComponent(node) { m_Priority = priority; }
  void InitializePostProcessor() override
  {
    g_Story += FormatString("+%g", GetPriority()).AsChar();
    m_IsInitialized = true;
  }
  void DeInitializePostProcessor() override
  {
    g_Story += FormatString("-%g", GetPriority()).AsChar();
    // An effect may still need its node while it shuts down, also when the node itself is being
    // destroyed.
    EXPECT_TRUE(GetNode());
    m_IsInitialized = false;
  }
  void Execute() override { g_Story += FormatString("!%g", GetPriority()).AsChar(); }
};
V_DEFINE_CLASS(TellingEffect, VPostProcessingBaseComponent, Vision::EngineModule);
}

class RendererNodeTest : public WorldFixture
{
protected:
  void SetUp() override
  {
    WorldFixture::SetUp();
    // Takes the main context out of the drawing, so that only the contexts a test adds appear in
    // its story. Its target is still used by AddContext.
    VisRenderer_cl::GetContextContainer().RemoveContext(m_Main);
    g_Story.clear();
  }

  // The context draws into the main context's color target and tells its name when it is drawn.
  // The returned pointer keeps it alive even after the container has let it go.
  VSmartPtr<VisRenderContext_cl> AddContext(IVRenderContextContainer& container, const char* name, float priority)
  {
    const VSmartPtr<VisRenderContext_cl> context = new VisRenderContext_cl;
    context->SetName(name);
    context->SetPriority(priority);
    context->SetRenderTarget(0, m_Main->GetRenderTarget(0));
    context->SetRenderLoop(new TellingLoop);
    container.AddContext(context);
    return context;
  }
};

TEST_F(RendererNodeTest, ContextsAreDrawnInTheirOrder)
{
  IVRenderContextContainer container;
  // Added out of order on purpose. Lower priorities come first, and the two contexts with 10 keep
  // the order in which they were added. The disabled one would be the first of all.
  const auto late = AddContext(container, "d", 1e8f);
  const auto first = AddContext(container, "a", 10);
  const auto second = AddContext(container, "b", 10);
  const auto off = AddContext(container, "x", 5);
  const auto third = AddContext(container, "c", 20);
  off->SetRenderingEnabled(false);
  container.PerformVisibility();
  container.RenderContexts();
  EXPECT_EQ(g_Story, "abcd");
  EXPECT_TRUE(first->WasRecentlyRendered());
  EXPECT_FALSE(off->WasRecentlyRendered());

  g_Story.clear();
  // Both ends of the range count: 10 takes in "a" and "b", and 20 takes in "c".
  container.RenderContexts(10, 20);
  EXPECT_EQ(g_Story, "abc");

  // A context that is removed while the others are drawn must not be drawn.
  std::function<void()> remove = [&] { container.RemoveContext(third); };
  // While "a" is drawn, "c" is removed from the container that is being gone through, and "d" must
  // still get its turn.
  first->SetUserData(&remove);
  g_Story.clear();
  container.RenderContexts();
  EXPECT_EQ(g_Story, "abd");
}

TEST_F(RendererNodeTest, NodesAreAnnouncedSeenAndDrawn)
{
  const TellingHandler handler;
  const auto shadow = AddContext(VisRenderer_cl::GetContextContainer(), "s", 1);
  VSmartPtr<IVRendererNode> nodes[] = {new IVRendererNode, new IVRendererNode};
  const auto left = AddContext(nodes[0]->GetContextContainer(), "l", 1);
  const auto right = AddContext(nodes[1]->GetContextContainer(), "r", 1);
  // The higher slot is filled first, to show later that nodes are drawn by slot and not in the
  // order they were set. Setting the same node again must not be announced.
  VisRenderer_cl::SetRendererNode(2, nodes[1]);
  VisRenderer_cl::SetRendererNode(1, nodes[0]);
  VisRenderer_cl::SetRendererNode(1, nodes[0]);
  EXPECT_EQ(g_Story, "slot2slot1");

  g_Story.clear();
  DrawFrame([] {
    VisRenderer_cl::RenderContextsOfNoNode();
    VisRenderer_cl::RenderNodes();
  });
  // Each context's visibility is worked out before it is drawn, and each node is announced before
  // either happens to its contexts. The shadow context belongs to no node, so no node is announced
  // for it.
  EXPECT_EQ(g_Story, "(s)snode:(l)lnode:(r)r");
  EXPECT_EQ(VisRenderer_cl::GetCurrentNode(), nullptr);

  g_Story.clear();
  VisRenderer_cl::SetRendererNode(2, nullptr);
  // Drops the test's own pointer. The story gets "gone" at this point only if the slot has already
  // released the node.
  nodes[1] = nullptr;
  EXPECT_EQ(g_Story, "slot2gone");
  VisRenderer_cl::SetRendererNode(1, nullptr);
  // This container outlives the test, so the context must not stay in it.
  VisRenderer_cl::GetContextContainer().RemoveContext(shadow);
}

TEST_F(RendererNodeTest, FramesInsideFramesLeaveTheOuterOneAsItWas)
{
  const VSmartPtr<IVRendererNode> node = new IVRendererNode;
  const VSmartPtr<IVRendererNode> inner = new IVRendererNode;
  const auto outerContext = AddContext(node->GetContextContainer(), "o", 1);
  const auto innerContext = AddContext(inner->GetContextContainer(), "i", 1);
  // Runs while the outer context is being drawn. After the inner node is done, both the current
  // node and the current context must be the outer ones again, or the rest of the outer drawing
  // would go to the wrong place.
  std::function<void()> nest = [&] {
    VisRenderer_cl::RenderNode(*inner);
    EXPECT_EQ(VisRenderer_cl::GetCurrentNode(), node);
    EXPECT_EQ(VisRenderContext_cl::GetCurrentContext(), outerContext);
  };
  outerContext->SetUserData(&nest);
  VisRenderer_cl::RenderNode(*node);
  EXPECT_EQ(g_Story, "oi");
}

TEST_F(RendererNodeTest, EffectsLiveWithTheirNode)
{
  VSmartPtr<IVRendererNode> node = new IVRendererNode;
  const VSmartPtr<TellingEffect> late = new TellingEffect(node, 3);
  const VSmartPtr<TellingEffect> early = new TellingEffect(node, 1);
  const VSmartPtr<TellingEffect> off = new TellingEffect(node, 2);
  off->SetActive(false);
  node->InitializeRenderer();
  node->InitializePostProcessors();
  // The effects start by priority, although the later one was created first. The inactive one is
  // left alone.
  EXPECT_EQ(g_Story, "+1+3");

  const auto context = AddContext(node->GetContextContainer(), "", 1);
  // Replaces the telling loop, so that drawing the node runs this effect and the story gets its
  // mark.
  context->SetRenderLoop(new PostProcessRenderLoop_cl(early));
  g_Story.clear();
  VisRenderer_cl::RenderNode(*node);
  early->SetActive(false);
  VisRenderer_cl::RenderNode(*node);
  off->SetActive(true);
  early->SetActive(true);
  // Once the node is initialized, switching takes effect at once: -1 comes right after the first
  // frame, the second frame runs nothing, and the effects then start in the order they were
  // activated, not by priority.
  EXPECT_EQ(g_Story, "!1-1+2+1");

  g_Story.clear();
  node->RemoveComponent(late);
  EXPECT_EQ(g_Story, "-3");
  g_Story.clear();
  // The test's pointers keep the effects alive beyond their node. They end by priority, and their
  // pointer to the node is cleared afterwards.
  node = nullptr;  // the effects can still find the node when they are told about its end
  EXPECT_EQ(g_Story, "-1-2");
  EXPECT_EQ(early->GetNode(), nullptr);
}

TEST_F(RendererNodeTest, CopiesColorsAtTheirHook)
{
  // The copy belongs to hook 0x100, so neither the color at hook 0x80 nor the one cleared
  // afterwards may end up in it.
  VBufferResolver resolver(m_Main, 0x100);
  ASSERT_TRUE(resolver.Initialize());
  const auto clear = [](float red) { VisRenderLoopHelper_cl::Clear(1, 1, {red, 0, 0, 1}); };
  DrawFrame([&] {
    clear(0.25f);
    VisionRenderLoop_cl::TriggerRenderHook(0x80);
    clear(0.5f);
    VisionRenderLoop_cl::TriggerRenderHook(0x100);
    clear(1.0f);
  });
  std::vector<uint8_t> pixels(static_cast<size_t>(kWidth * kHeight * 4));
  resolver.GetTexture()->GetDeviceTexture()->ReadLevel(0, pixels.data());
  // The first byte is the red of the first pixel: 0.5 * 255 = 127.5, rounded to 128.
  EXPECT_EQ(pixels[0], 128);
}

TEST_F(RendererNodeTest, DebugShapesHideBehindTheScene)
{
  // A node that draws the scene into its own targets, like nodes with several steps.
  class SceneNode : public IVRendererNode
  {
  public:
    explicit SceneNode(VTextureObject* depth) : m_Depth(depth) {}
    // Hands out the depth that the scene was drawn with. The final context draws into another
    // target, so the shapes need this one to be hidden correctly.
    VTextureObject* GetDepthStencilTarget() const override { return m_Depth; }
    VSmartPtr<VTextureObject> m_Depth;
  };
  const VSmartPtr<SceneNode> node =
      new SceneNode(VTextureObject::Create("Depth", kWidth, kHeight, VTextureFormat::DepthStencil));
  const VSmartPtr<VisRenderContext_cl> scene = new VisRenderContext_cl;
  scene->SetRenderTarget(0, VTextureObject::Create("Color", kWidth, kHeight, VTextureFormat::Color32));
  scene->SetDepthStencilTarget(node->m_Depth);
  scene->SetCamera(m_Main->GetCamera());
  scene->SetFOV(90);
  scene->SetVisibilityCollector(m_Main->GetVisibilityCollector());
  scene->SetRenderLoop(new VisionRenderLoop_cl);
  node->GetContextContainer().AddContext(scene);
  const VSmartPtr<VisRenderContext_cl> final = AddContext(node->GetContextContainer(), "", 1);
  std::function<void()> drawShapes = [] {
    // At distance 300 the line runs past both edges of the picture, so without the box it would
    // fill the whole row.
    VDebugDraw::Line({300, -500, 0}, {300, 500, 0}, {255, 255, 0}, true, 3);
    VDebugDraw::DrawInScene();
  };
  final->SetUserData(&drawShapes);
  // The box stands nearer than the line, at 200, and reaches from the middle to beyond the left
  // edge. The line must therefore start at column 160 and run to the right edge.
  AddStatic(kRed, {{{200, 0, -50}, {210, 500, 50}}});  // hides the left half
  DrawFrame([&] { VisRenderer_cl::RenderNode(*node); });
  const Area area = FindColor({255, 255, 0});
  EXPECT_NEAR(area.left, 160, 1);
  EXPECT_EQ(area.right, kWidth - 1);

  // The shapes are kept for further nodes until the end of the frame. Then they must not be drawn again.
  DrawFrame([] { VDebugDraw::Draw(); });
  EXPECT_EQ(FindColor({255, 255, 0}).count, 0);
}
