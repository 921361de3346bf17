/*
 * Keeps a strength value and the size of its node's output, and takes part in loading, saving and
 * the editor's variable list. Initialisation reads the size once; no rendering function is
 * overridden.
 */
#include "Engine/Base/Error.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Render/PostProcess.h"
#include "Game/App/GameModule.h"

// Stores the film-grain strength of a scene, but draws nothing. Only created by its class name.
class FilmGrain : public VPostProcessingBaseComponent
{
  V_DECLARE_CLASS

public:
  static void FilmGrain_BuildVarList(VARIABLE_LIST& list)
  {
    IVObjectComponent_BuildVarList(list);
    list.Add<&FilmGrain::Strength>("Strength", "0.09", "Film grain effect strength", "Slider(0,1)");
  }

  void Serialize(VArchive& archive) override
  {
    uint8_t version = 0;
    IVRendererNode* node = GetNode();
    // The order of these values and the node is the archive format. The version is stored but not
    // tested.
    archive.Exchange(version, m_IsActive, Strength);
    archive.ExchangeReference(node);
    // A loaded component has to be attached to its node again; when saving, it already belongs to
    // it.
    if (archive.IsLoading() && node)
      node->AddComponent(this);
  }

  void InitializePostProcessor() override
  {
    // Skips repeated calls and inactive components without the warning below.
    if (m_IsInitialized || !m_IsActive)
      return;
    if (!GetNode() || !GetNode()->GetReferenceContext())
      return VisError_cl::Warning("FilmGrain postprocessor requires an active renderer node");
    GetNode()->GetReferenceContext()->GetSize(m_Width, m_Height);
    m_IsInitialized = true;
  }

  void DeInitializePostProcessor() override { m_IsInitialized = false; }

private:
  float Strength = 0.09f;
  int m_Width = 0;  // width of the node's output in pixels
  int m_Height = 0;
};

V_DEFINE_CLASS(FilmGrain, VPostProcessingBaseComponent, GameModule);
V_REGISTER_VARIABLES(FilmGrain, FilmGrain_BuildVarList, "Film grain effect");
