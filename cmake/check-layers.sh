#!/usr/bin/env bash
# Checks every #include below src against the dependency rules in docs/architecture.md.
set -euo pipefail
cd "$(dirname "$(readlink -f "$0")")/../src"

grep -rnE --include='*.h' --include='*.cpp' '^#include "' Engine Game | awk -F'[:"]' '
  function under(path, folder) { return index(path, folder "/") == 1 }
  function refuse(reason) { printf "src/%s:%d: must not include %s: %s\n", file, $2, included, reason; failed = 1 }

  # Returns the position of a game file in the order of layers. The longest matching folder counts.
  function layer(path,    folder, best) {
    best = ""
    for (folder in layers)
      if (under(path, "Game/" folder) && length(folder) > length(best))
        best = folder
    return best == "" ? -1 : layers[best]
  }

  BEGIN {
    ground = layers["App"] = layers["Console"] = layers["AI/local/AIMemory"] = 0
    count = split("World AI/World/Jobs Rendering Effects Entities Animations AI Avatar Cutscenes GUI App/Program", order, " ")
    for (i = 1; i <= count; ++i)
      layers[order[i]] = i
    roof = count
    split("Cutscenes/Nodes AI/Actions AI/BehaviorTree/Conditions AI/BehaviorTree/Decorators GUI/Menus", closed, " ")
  }

  {
    file = $1
    included = $4
    isHeader = file ~ /\.h$/
    if (under(file, "Engine/Base") && !under(included, "Engine/Base"))
      refuse("Engine/Base includes only itself")
    else if (under(included, "Engine"))
      next
    else if (under(file, "Engine"))
      refuse("the engine includes only the engine")
    else if (layer(file) < 0 || layer(included) < 0)
      refuse("this folder is in no layer of the game")
    else if (layer(included) == roof && layer(file) != roof) {
      if (isHeader || included != "Game/App/Program/VaelApp.h")
        refuse("only VaelApp.h may be taken from App/Program, and only in .cpp files")
    }
    else if (layer(file) == ground && layer(included) != ground)
      refuse("App and Console include only the engine and each other")
    else if (isHeader && layer(included) > layer(file))
      refuse("a header names the layers above it by forward declaration")
    else if (layer(file) != roof)
      for (i in closed) {
        parent = closed[i]
        sub(/\/[^\/]*$/, "", parent)
        if (under(included, "Game/" closed[i]) && !under(file, "Game/" parent))
          refuse(closed[i] " is private to " parent)
      }
  }

  END { exit failed }'

# Each line describes a library: the folders that may include it, then its headers.
grep -rnE --include='*.h' --include='*.cpp' '^#include <' Engine Game | awk -F'[:<>]' '
  BEGIN {
    allow("Engine/Media/Input Engine/Render/Device", "SDL")
    allow("Engine/Render/Device", "epoxy/")
    allow("Engine/Render/Images", "png")
    allow("Engine/Render/Overlay", "ft2build")
    allow("Engine/Media/Sound", "AL/ sndfile")
    allow("Engine/Media/Video", "libav libsw")
    allow("Engine/Physics/Bullet", "bt Bullet LinearMath/")
    allow("Engine/Base/Files Engine/Gui", "tinyxml")
    allow("Engine/Base/Files Engine/Render/Images Game/World/Saves", "zlib")
  }

  function allow(places, headers,    names, i) {
    count = split(headers, names, " ")
    for (i = 1; i <= count; ++i)
      folders[names[i]] = places
  }

  {
    for (library in folders)
      if (index($4, library) == 1) {
        isAllowed = 0
        count = split(folders[library], places, " ")
        for (i = 1; i <= count; ++i)
          isAllowed += index($1, places[i] "/") == 1
        if (!isAllowed) {
          printf "src/%s:%d: <%s> is only for %s\n", $1, $2, $4, folders[library]
          failed = 1
        }
      }
  }

  END { exit failed }'
