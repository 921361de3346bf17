// Makes the characters' animations from the texts in data/motion. See docs/motion.md.
//
//   VaelMotion make TEXT DATA                       writes every clip to DATA/Granny/<name>.gr2; fails if one exceeds
//                                                   a limit
//   VaelMotion list DATA TARGET                     writes TARGET/GrannyFiles.csv from the files in DATA/Granny
//   VaelMotion measure TEXT                         prints slip, joint angles and root motion of every clip
//   VaelMotion strips TEXT PICTURE DEGREES CLIP...  draws the clips, seen from the side (0) to the front (90)

#include "Engine/Animation/AnimationFile.h"
#include "Engine/Base/Error.h"
#include "Tools/Common/Parallel.h"
#include "Tools/Common/PictureFiles.h"
#include "Tools/Motion/Checks.h"
#include "Tools/Motion/ClipReader.h"
#include "Tools/Motion/Strips.h"

#include <cstdio>
#include <filesystem>
#include <set>

namespace
{
using namespace Motion;

// Bakes the clips in parallel. A clip that fails only clears the flag, so the remaining clips are
// still made and the caller learns of the failure at the end.
bool MakeClips(const std::vector<Clip>& clips, const std::string& data)
{
  // Atomic because several threads may store it. The threads only ever store false, so their order
  // does not matter.
  std::atomic<bool> succeeded = true;
  ForEachInParallel(static_cast<int>(clips.size()), [&](int index) {
    const Clip& clip = clips[static_cast<size_t>(index)];
    const BakedClip baked(clip, clips);
    // The second condition runs only if the first holds, so a clip beyond the limits is not
    // written, and a file from an earlier run stays as it is.
    if (!CheckMeasurements(clip, Measure(baked)) ||
        !WriteDataFile(data + "/Granny/" + clip.name + ".gr2", MakeAnimationFile(*baked.animation)))
      succeeded = false;
  });
  return succeeded;
}

bool ListFiles(const std::string& data, const std::string& target)
{
  // The set sorts the names, so the list does not depend on the order in which the folder returns
  // its entries.
  std::set<std::string> names;
  std::error_code error;
  // If the folder cannot be opened, the error code is set and the loop sees an empty range,
  // instead of an exception.
  for (const auto& entry : std::filesystem::directory_iterator(data + "/Granny", error))
  {
    if (entry.path().extension() == ".gr2")
      names.insert(entry.path().stem().string());
  }
  if (error)
    VisError_cl::Warning("%s/Granny cannot be read: %s", data.c_str(), error.message().c_str());
  std::string lines;
  for (const std::string& name : names)
    lines += name + "\n";
  // An unreadable folder leaves the old list in place. A readable folder without clips writes an
  // empty list.
  return !error && WriteDataFile(target + "/GrannyFiles.csv", std::vector<uint8_t>(lines.begin(), lines.end()));
}

bool PrintMeasurements(const std::vector<Clip>& clips)
{
  // Runs in the order of the clips and not in parallel, so the lines on the standard output keep
  // that order.
  for (const Clip& clip : clips)
    std::puts(FormatMeasurements(clip, Measure(BakedClip(clip, clips))).c_str());
  return true;
}

bool SaveStrips(const std::vector<Clip>& clips, const char* path, float viewDegrees, std::span<char*> names)
{
  std::vector<const Clip*> chosen;
  for (const char* name : names)
  {
    // Stores the pointer and tests it in one step. An unknown name ends the command before
    // anything is drawn.
    if (chosen.emplace_back(FindClip(clips, name)))
      continue;
    VisError_cl::Warning("There is no clip '%s'", name);
    return false;
  }
  return VSaveImage(path, DrawStrips(chosen, clips, viewDegrees));
}

// Reads the clips and passes them to the action, which is not called if reading fails. The exit
// code is 0 only if both succeed.
template <typename Action>
int RunWithClips(const char* text, Action action)
{
  const std::optional<std::vector<Clip>> clips = ReadClips(text);
  return clips && action(*clips) ? 0 : 1;
}
}

int main(int argumentCount, char** arguments)
{
  VisError_cl::AddCallback([](VisErrorKind, const VString& text) { std::fprintf(stderr, "%s\n", text.AsChar()); });
  const std::string_view command = argumentCount > 1 ? arguments[1] : "";
  // The count includes the program's own name, so a command with two operands has four arguments.
  if (command == "make" && argumentCount == 4)
    return RunWithClips(arguments[2], [&](const auto& clips) { return MakeClips(clips, arguments[3]); });
  if (command == "list" && argumentCount == 4)
    return ListFiles(arguments[2], arguments[3]) ? 0 : 1;
  if (command == "measure" && argumentCount == 3)
    return RunWithClips(arguments[2], PrintMeasurements);
  if (command == "strips" && argumentCount > 5)
  {
    return RunWithClips(arguments[2], [&](const auto& clips) {
      return SaveStrips(clips, arguments[3], std::strtof(arguments[4], nullptr),
                        {arguments + 5, arguments + argumentCount});
    });
  }
  std::fprintf(
      stderr,
      "usage: VaelMotion make TEXT DATA, list DATA TARGET, measure TEXT, or strips TEXT PICTURE DEGREES CLIP...\n");
  // Code 2 tells a wrong call apart from a command that failed, which returns 1.
  return 2;
}
