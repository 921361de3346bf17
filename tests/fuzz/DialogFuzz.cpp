#include "Engine/Gui/Atlas.h"
#include "Engine/Gui/Controls/Controls.h"
#include "tests/Support/GuiFixture.h"

static void LayOutTexts(VWindowBase& window)
{
  if (VTextStates* texts = window.GetTextStates())
    texts->GetLayout(window.GetCurrentState(), window.GetSize().x).GetSize();
  if (const VMenuItemCollection* items = window.GetItems())
    for (VDlgControlBase* item : *items)
      LayOutTexts(*item);
}

// The input is a dialog file, the template file, a font file and the atlas at the same time. Each reader uses its own
// elements.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  static GuiWorld& world = *new GuiWorld;
  for (const char* name : {"Fuzz.xml", "GUI/Templates.xml", "GUI/Fonts/fuzz.xml", "Textures/GuiAtlas.xml"})
    world.m_Files.Write(name, std::string_view(reinterpret_cast<const char*>(data), size));

  VGUIManager& manager = VGUIManager::GlobalManager();
  manager.InitGuiAtlas();
  manager.SetMouseMode(true, false, false);
  manager.SetGlyphSource([](char32_t sign) { return sign % 2 ? VGuiSign{"pad_a", {}} : VGuiSign{{}, "Key"}; });
  if (const VSmartPtr<VDialog> dialog = world.m_Context->ShowDialog("Fuzz.xml"))
  {
    world.Tick();
    LayOutTexts(*dialog);
    world.m_Context->SetClientSize(size % 2 ? 2560.0f : 1920.0f, 1080.0f);
    dialog->FadeOutAndDelete();
    world.Tick();
  }
  manager.DeInit();
  return 0;
}
