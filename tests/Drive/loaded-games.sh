#!/usr/bin/env bash
# Checks that a loaded game continues exactly like the original. Plays scripts, and saves every few frames. Another
# process loads each of these saves and uses the same controls. The same events must happen as without the load:
#   loaded-games.sh DRIVE [INTERVAL FRAMES SCRIPT...]
# DRIVE is the VaelDrive program. Each loaded game continues for FRAMES. This tests thousands of moments:
#   nice tests/Drive/loaded-games.sh build/release/VaelDrive 15 1200 tests/Drive/{play,museum}-*.drive
# Only controls, console lines and the places where the driver puts Ilan are played again. Differences after the driver has
# moved a guard itself, after drive_guard or after drive_set come from that, and not from the load.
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
  # Some scripts have expectations that are wrong while the game is saved all the time. They are also tested separately.
  "$drive" --user "$work/user" "$work/record.drive" > "$work/output" || [ $# -gt 1 ] || { cat "$work/output"; exit 1; }
  "$drive" --user "$work/user" --set Screen.Width=160 --set Screen.Height=90 "$work/relive.drive" > "$work/output" ||
    result=1
  sed -n '/after the load\|moments go on/,$p' "$work/output"
  rm -r "$work/user"
done
exit $result
