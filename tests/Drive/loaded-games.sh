#!/usr/bin/env bash
# Checks that a loaded game goes on as if nobody had loaded. Scripts are played, and saved every few frames; another
# process loads each of these saves and holds the same controls. The same must happen as without the load:
#   loaded-games.sh DRIVE [INTERVAL FRAMES SCRIPT...]
# DRIVE is the VaelDrive program. FRAMES is how long each loaded game goes on. Thousands of moments:
#   nice tests/Drive/loaded-games.sh build/release/VaelDrive 15 1200 tests/Drive/{play,museum}-*.drive
set -euo pipefail
drive=$1
interval=${2:-200}
frames=${3:-600}
scripts=("${@:4}")
[ ${#scripts[@]} -gt 0 ] || scripts=("$(dirname "$0")/loaded-games.part")
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT

result=0
for script in "${scripts[@]}"; do
  echo "== $script"
  {
    grep '^options ' "$script" || true
    echo "moments $interval"
    echo "play $(realpath "$script")"
  } > "$work/record.drive"
  {
    grep '^opening ' "$script" || true
    printf 'draw off\nframes 60\nrelive %s\n' "$frames"
  } > "$work/relive.drive"
  # Some scripts expect what only holds without the saves. They are tests of their own.
  "$drive" --user "$work/user" "$work/record.drive" > "$work/output" || [ $# -gt 1 ] || { cat "$work/output"; exit 1; }
  "$drive" --user "$work/user" --set Screen.Width=160 --set Screen.Height=90 "$work/relive.drive" > "$work/output" ||
    result=1
  sed -n '/after the load\|moments go on/,$p' "$work/output"
  rm -r "$work/user"
done
exit $result
