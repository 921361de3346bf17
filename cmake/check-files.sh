#!/usr/bin/env bash
# Compiles every file below src, tests and bench on its own, with g++ and with clang, but makes no programs. The release
# build compiles the files of a directory in batches, where one file can rely on the includes of another.
#   cmake/check-files.sh [PATTERN]    checks only the files whose path matches the regular expression
set -euo pipefail
cd "$(dirname "$(readlink -f "$0")")/.."
. cmake/prepare.sh
install_packages
pattern=${1:-.}

# A .cpp file includes its own header first, which checks that header. These headers come first in no file.
list_other_headers() {
  comm -13 \
    <(find src tests bench -name '*.cpp' -exec awk -F'"' 'FNR == 1 { seen = 0 } /^#include/ && !seen++ { print $2 }' {} + | sort -u) \
    <(find src tests bench -name '*.h' | sed 's|^src/||' | sort)
}

# Writes one command a line.
list_commands() {
  local folder=build/files/$1
  cmake --preset debug -B "$folder" -DCMAKE_CXX_COMPILER="$1" -DVAEL_CCACHE= > /dev/null
  local commands
  commands=$(ninja -C "$folder" -t commands | sed -nE "s| -MD .* -c $PWD/(.*)$| -fsyntax-only \1|p")
  echo "$commands"

  # The fuzzers belong to no target of this build. They and the headers take the flags of a benchmark.
  local flags
  flags=$(sed -n 's| bench/StartBench.cpp$||p' <<< "$commands")
  find tests/fuzz -name '*.cpp' | sed "s|^|$flags |"
  list_other_headers | sed "s|.*|$flags -include & -x c++ /dev/null|"
}

# Shows the messages of one command without those of its neighbours between them.
run() {
  local output
  output=$(eval "$1" 2>&1) && return
  echo "$output"
  return 1
}
export -f run

for compiler in g++ clang++; do
  list_commands $compiler
done | grep -E -- "$pattern" | xargs -d '\n' -P "$(nproc)" -I {} bash -c 'run "$1"' bash {}
