#!/usr/bin/env bash
# Plays the story with a pad. Saves, quits and continues at every goal, which is between the paragraphs of the parts.
# The progress must be restored. The arguments are the VaelDrive program and an optional seed.
set -euo pipefail
parts=$(dirname "$(readlink -f "$0")")/campaign
drive=$1
seed=${2:-1}
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT

awk -v RS= -v folder="$work" '{ printf "%s\n", $0 > sprintf("%s/goal-%02d", folder, NR) }' \
  <(for part in museum undercroft rooftop attic; do cat "$parts/$part.part"; echo; done)
cp "$parts"/*.part "$work"

earned=
for goal in "$work"/goal-*; do
  start=return
  [ -n "$earned" ] || start=title
  last=$(ls "$work"/goal-* | tail -1)
  {
    echo "options --set Screen.Width=640 --set Screen.Height=360 --set Graphics.Preset=low"
    printf 'opening on\ndraw off\n'
    echo "play $start.part"
    cat "$goal"
    [ "$goal" = "$last" ] || echo "play leave.part"
  } > "$work/part.drive"
  head -1 "$goal"
  "$drive" --user "$work/user" --seed "$seed" "$work/part.drive" > "$work/output" || { cat "$work/output"; exit 1; }
  if [ -n "$earned" ] && [ "$(grep -m1 '^XP:' "$work/output")" != "$earned" ]; then
    echo "He has lost what he had earned: $earned" >&2
    cat "$work/output"
    exit 1
  fi
  earned=$(grep '^XP:' "$work/output" | tail -1)
done

for deed in NOCTURNE UNDERCROFT ROOFTOP ATTIC CREDITS; do
  grep -qr "^achieved=ACHIEVEMENT_$deed$" --include=statistics.cfg "$work/user" && continue
  echo "$deed is not among his achievements" >&2
  exit 1
done
