#!/usr/bin/env bash
# Checks every shader against the GLSL standard, because drivers are strict to different degrees. Mesa writes the
# sources to files while the given test program compiles all techniques, first for software drivers and then for GPUs.
set -euo pipefail
sources=$(mktemp -d)
trap 'rm -rf "$sources"' EXIT
export SDL_VIDEODRIVER=offscreen SDL_AUDIODRIVER=dummy MESA_SHADER_DUMP_PATH=$sources
"$1" --gtest_filter='ShaderLibraryTest.*' >/dev/null
force_gl_renderer=GPU "$1" --gtest_filter='ShaderLibraryTest.*' >/dev/null

cd "$sources"
if ! compgen -G 'VS_*' >/dev/null; then
  echo "The driver wrote no shader sources; this check needs Mesa."
  exit 77
fi
for file in VS_*; do mv "$file" "$file.vert"; done
for file in FS_*; do mv "$file" "$file.frag"; done
glslangValidator --quiet ./*.vert ./*.frag
echo "$(find . -type f | wc -l) shaders are valid."
