// Pictures of the finished data without the game: shows what the files hold.
//
//   VaelPreview DATA FOLDER [NAME]    all fixed views, or those whose name contains the text
//   VaelPreview DATA FILE.png ZONE X/Y/Z YAW PITCH FOV

#include "Engine/Base/Error.h"
#include "Engine/Base/Files.h"
#include "Tools/Preview/Renderer.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace
{
constexpr int kWidth = 1280, kHeight = 720;

// The field of view and the power may be left out, which gives 75 and true. Views of one zone
// stand together because DrawFixedViews builds a new renderer whenever the zone differs from the
// view before.
constexpr PreviewView kViews[] = {
    {"gallery", "gallery", {500, 2000, 172}, 13, -6},
    {"gallery_cases", "gallery", {1730, 1800, 165}, 32, 9},
    {"gallery_upper", "gallery", {900, 2790, 530}, -18, 12},
    {"gallery_dark", "gallery", {500, 2000, 172}, 13, -6, 75, false},
    {"gallery_door", "gallery", {1000, 1500, 165}, 78, 4},
    {"gallery_under", "gallery", {1000, 2800, 160}, 4, 0},
    {"clock", "clock", {3720, 1560, 165}, 40, -18, 85},
    {"clock_door", "clock", {3660, 2300, 165}, -4, -12, 85},
    {"foyer", "foyer", {1560, 130, 170}, 116, 2, 85},
    {"foyer_desk", "foyer", {930, 700, 165}, 140, 12},
    {"foyer_windows", "foyer", {700, 1250, 170}, -52, 4, 80},
    {"garden", "garden", {3540, 1010, 165}, 200, -4, 85},
    {"garden_path", "garden", {2050, 690, 165}, 8, 2, 85},
    {"yard", "yard", {80, -1050, 180}, 44, -6, 80},
    {"yard_start", "yard", {-1100, -1450, 170}, 38, -3, 80},
    {"yard_door", "yard", {980, -420, 165}, 128, 3},
};

bool Save(PreviewRenderer& renderer, const PreviewView& view, const std::string& path)
{
  return VSaveImage(path.c_str(), renderer.Draw(view));
}

// An empty filter takes all views, because strstr finds an empty text at the start of any name. A
// folder or picture that fails turns the result false, but the remaining views are still drawn.
bool DrawFixedViews(const std::string& data, const std::string& folder, const char* filter)
{
  std::unique_ptr<PreviewRenderer> renderer;
  std::string zone;
  bool succeeded = VFileHelper::MkDirRecursive(folder.c_str());
  for (const PreviewView& view : kViews)
  {
    if (!std::strstr(view.name, filter))
      continue;
    // The zone is noted inside the call, so the next view of the same zone reuses the renderer
    // with its loaded models and textures.
    if (zone != view.zone)
      renderer = std::make_unique<PreviewRenderer>(data, zone = view.zone, kWidth, kHeight);
    succeeded &= Save(*renderer, view, folder + "/" + view.name + ".png");
  }
  return succeeded;
}

bool DrawGivenView(char** arguments)
{
  PreviewView view{"",
                   arguments[3],
                   {},
                   static_cast<float>(std::atof(arguments[5])),
                   static_cast<float>(std::atof(arguments[6])),
                   static_cast<float>(std::atof(arguments[7]))};
  // "500/2000/172" gives x 500, y 2000 and z 172.
  std::sscanf(arguments[4], "%f/%f/%f", &view.eye.x, &view.eye.y, &view.eye.z);
  PreviewRenderer renderer(arguments[1], view.zone, kWidth, kHeight);
  return Save(renderer, view, arguments[2]);
}
}

int main(int argumentCount, char** arguments)
{
  // Comes before the first step that can warn, so that the messages of loading reach stderr.
  VisError_cl::AddCallback([](VisErrorKind, const VString& text) { std::fprintf(stderr, "%s\n", text.AsChar()); });
  // The count includes the tool's own name: 3 is DATA FOLDER, 4 adds NAME, and 8 is the form with
  // a given view.
  if (argumentCount != 3 && argumentCount != 4 && argumentCount != 8)
  {
    std::fprintf(stderr, "usage: VaelPreview DATA FOLDER [NAME], or DATA FILE.png ZONE X/Y/Z YAW PITCH FOV\n");
    return 2;
  }
  Vision::File.AddDataDirectory(arguments[1]);
  // Has to precede any PreviewRenderer, whose constructor already makes programs, targets and
  // textures. The tool returns 2 for wrong usage and 1 for a failure.
  if (!PreviewDevice::Initialize())
    return 1;
  const bool succeeded = argumentCount == 8
                             ? DrawGivenView(arguments)
                             : DrawFixedViews(arguments[1], arguments[2], argumentCount == 4 ? arguments[3] : "");
  return succeeded ? 0 : 1;
}
