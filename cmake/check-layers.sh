#!/usr/bin/env bash
# Checks every #include below src against the dependency rule in docs/architecture.md.
set -euo pipefail
cd "$(dirname "$(readlink -f "$0")")/../src"

grep -rnE --include='*.h' --include='*.cpp' '^#include "' Engine Game | awk -F'[:"]' '
  function under(path, folder) { return index(path, folder "/") == 1 }
  function refuse(reason) { printf "src/%s:%d: must not include %s: %s\n", file, $2, included, reason; failed = 1 }

  # The position of a game file in the order of layers. The longest matching folder counts.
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
